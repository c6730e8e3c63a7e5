import { dict, dictById, entries, getIn, type Path } from "@model/data";
import { expect, test, vi } from "vitest";
import "./mutate";
import "./remote-data";
import { type AppEvent, event, handle } from "../loop/events";
import { applyToState } from "../state/app-state";
import { setAt } from "../state/set-at";
import { testSystem } from "../test-system";
import { query, question } from "../views/queries";
import { action } from "./mutations";
import type { RemoteRequest } from "./remote-data";

declare module "../loop/events" {
  interface Events {
    ":test/ask": null;
    ":test/follow": { readonly name: string; readonly [added: string]: unknown };
  }
}
declare module "../views/queries" {
  interface Queries {
    ":test/record": () => unknown;
  }
}
declare module "./mutations" {
  interface Mutations {
    ":test/act": (value: string) => object;
  }
}

const path: Path = [":scripts", "s1"];
const follow = (name: string): AppEvent => event(":test/follow", { name });

/** A client whose clock, service and cache the test moves by hand. */
function client() {
  let now = 1_000_000;
  const system = testSystem({ now: () => now });
  const request: RemoteRequest = { path, remote: question(":test/record"), "max-age": 5000 };
  const sent = () => system.effects.filter(([key]) => key === "http").length;
  const reply = (kind: "then" | "on-error", value: unknown) => {
    const [id, payload] = (system.effect("http") as Record<string, AppEvent>)[kind]!;
    system.dispatch([id, { ...(payload as object), reply: value }] as unknown as AppEvent);
  };
  return {
    system,
    sent,
    reply,
    wait: (milliseconds: number) => {
      now += milliseconds;
    },
    fetch: (more: Partial<RemoteRequest> = {}) =>
      system.dispatch(event(":remote/fetch", { ...request, ...more })),
    cacheHas: (data: unknown) => {
      const asked = system.effect("cache/load") as readonly {
        readonly path: Path;
        readonly then: AppEvent;
      }[];
      system.dispatch(event(":cache/loaded", { ...asked[0]!, data }));
    },
    answer: (record: unknown) => reply("then", dict([[path, record]])),
    followed: () =>
      system
        .events()
        .filter(([id]) => id === ":test/follow")
        .map(([, payload]) => (payload as { name: string }).name),
    title: () => getIn(system.state, [...path, ":title"]),
  };
}

test.each([
  ["on its way", false],
  ["answered", true],
])(
  "two fetches that a save has crossed, which is %s, don't bring the old title back, and are repeated by one",
  (_, isAnswered) => {
    vi.useFakeTimers();
    const { system, fetch, answer, title, sent } = client();
    system.dispatch(
      event(":remote/loaded", { "pushed-updates": dict([[path, { id: "s1", title: "New" }]]) }),
    );
    fetch({ "force?": true });
    const save = { action: action(":test/act", "New"), queue: path };
    system.dispatch(event(":mutate", save));
    if (isAnswered) system.dispatch(event(":mutate/done", save));
    const reply = dict([[path, { id: "s1", title: "Old" }]]);
    const loaded = event(":remote/loaded", { path, remote: question(":test/record"), reply });
    system.dispatch(loaded);
    system.dispatch(loaded);
    expect(title()).toBe("New");

    if (!isAnswered) system.dispatch(event(":mutate/done", save));
    const before = sent();
    vi.runAllTimers();
    vi.useRealTimers();
    expect(sent()).toBe(before + 1);
    answer({ id: "s1", title: "A co-writer's" });
    expect(title()).toBe("A co-writer's");
  },
);

test("lists keep what is still being saved in one of their records, and take all the rest", () => {
  const { system } = client();
  const lists = (title: string, label: string, name: string) =>
    dict<Path, unknown>([
      [
        [":scripts/stale"],
        dictById([
          { id: "s1", title },
          { id: "s2", title: name },
        ]),
      ],
      [[":folders", "f"], { id: "f", label, "parent-id": name }],
    ]);
  system.dispatch(event(":remote/loaded", { "pushed-updates": lists("New", "Mine", "old") }));
  for (const queue of [path, [":folders", "f", ":label"], [":scripts", "gone"]] as const)
    system.dispatch(event(":mutate", { action: action(":test/act", "New"), queue }));
  system.dispatch(event(":remote/loaded", { path: [":desk"], reply: lists("Old", "Theirs", "new") }));
  const shown = ([at, id]: Path) => getIn(system.state, [at!, id!]);
  expect(shown([":scripts/stale", "s1"])).toMatchObject({ title: "New" });
  expect(shown([":scripts/stale", "s2"])).toMatchObject({ title: "new" });
  expect(shown([":scripts/stale", "gone"])).toBeUndefined();
  expect(shown([":folders", "f"])).toMatchObject({ label: "Mine", "parent-id": "new" });
});

test("two views read the cache once, fetch once and are told together", () => {
  const { system, fetch, cacheHas, answer, followed, sent, title } = client();
  fetch({ then: follow("A") });
  fetch({ then: follow("B") });
  expect([system.effects.length, sent()]).toEqual([1, 0]);
  // What an earlier run knew is shown, but never counts as fresh.
  cacheHas({ title: "Cached", "remote/fetched-at": 999_999 });
  expect([title(), sent(), followed()]).toEqual(["Cached", 1, []]);
  answer({ title: "New" });
  expect(title()).toBe("New");
  expect(followed().sort()).toEqual(["A", "B"]);
  expect(getIn(system.effect("cache-write"), [":content", path, ":title"])).toBe("New");
});

query(":test/record", () => ({ remote: question(":test/record"), path, "max-age": 0 }));

test("a view that its answer draws again doesn't ask for the next one", async () => {
  const app = client();
  const draw = async () => void (await app.system.subscribe(question(":test/record")));
  await draw();
  app.cacheHas(null);
  app.wait(300);
  app.answer({ title: "First" });
  await draw();
  expect(app.sent()).toBe(1);
  app.wait(65);
  await draw();
  expect(app.sent()).toBe(2);
});

test("a handler asks for a query's data by its name", () => {
  handle(":test/ask", () => ({ subscribe: [{ route: question(":test/record"), "force?": true }] }));
  const app = testSystem({ run: ["subscribe"] });
  app.dispatch(event(":test/ask"));
  expect(app.effect("http")).toMatchObject({ params: { query: [":test/record"] } });
});

test("fresh data is not fetched again, old or forced data is", () => {
  const { fetch, cacheHas, answer, followed, sent, wait } = client();
  fetch();
  cacheHas(null);
  answer({ title: "One" });
  wait(4999);
  fetch({ then: follow("at once") });
  expect([sent(), followed()]).toEqual([1, ["at once"]]);
  fetch({ "force?": true });
  expect(sent()).toBe(2);
  answer({ title: "Two" });
  wait(5000);
  fetch();
  expect(sent()).toBe(3);
});

test("after a failure there is a pause, and the cached value stays", () => {
  const { fetch, cacheHas, reply, followed, sent, title, wait } = client();
  fetch({ "on-error": follow("first") });
  cacheHas({ title: "Cached" });
  reply("on-error", { status: 0 });
  wait(500);
  fetch({ "on-error": follow("second") });
  expect([title(), sent(), followed()]).toEqual(["Cached", 1, ["first", "second"]]);
  wait(800);
  fetch();
  expect(sent()).toBe(2);
});

test.each([
  ["asked for again", { status: 0 }, 2],
  ["asked for again when the line broke in the middle of the answer", { status: 200 }, 2],
  ["left alone when the service refused it", { status: 422 }, 1],
])("what failed before the line came back is %s", (_, failure, times) => {
  const { system, fetch, cacheHas, reply, sent } = client();
  const lineIs = (isOpen: boolean) => {
    applyToState(system.system, [setAt([":env-info", ":channel", ":connected?"], isOpen)]);
    system.dispatch(event(":remote/line-changed"));
  };
  fetch();
  cacheHas(null);
  reply("on-error", failure);
  lineIs(false);
  expect(sent()).toBe(1);
  lineIs(true);
  lineIs(true);
  expect(sent()).toBe(times);
});

test("a record that is pushed while it is fetched doesn't make anybody wait for ever", () => {
  const { system, fetch, cacheHas, answer, followed } = client();
  fetch();
  cacheHas(null);
  fetch({ then: follow("waiting") });
  system.dispatch(event(":remote/loaded", { "pushed-updates": dict([[path, { title: "Pushed" }]]) }));
  answer({ title: "Fetched" });
  expect(followed()).toEqual(["waiting"]);
});

test("only a confirmed account is kept for the next start", () => {
  const { system } = client();
  const arrive = (account: object) =>
    system.dispatch(event(":remote/loaded", { "pushed-updates": dict([[[":current-account"], account]]) }));
  arrive({ id: "a1" });
  expect(system.effect("storage")).toBeUndefined();
  arrive({ id: "a1", "confirmed-at": 1 });
  expect(getIn(system.effect("storage"), [":items", "current-account"])).toEqual({
    id: "a1",
    "confirmed-at": 1,
  });
});

test("an action keeps its status, shows that it works and brings its records", () => {
  const { system, reply, followed } = client();
  const status = () => getIn(system.state, [":edit", ":mutations", ":test/act"]);
  system.dispatch(
    event(":mutate", { action: action(":test/act", "x"), "working-notice": true, then: follow("done") }),
  );
  expect(status()).toEqual({ "pending?": true });
  reply("then", {
    id: "new",
    "state-updates": dict([[path, { title: "Made" }]]),
    "then-params": { more: 1 },
  });
  expect(status()).toEqual({ id: "new", "done?": true });
  expect(getIn(system.state, [...path, ":title"])).toBe("Made");
  expect(followed()).toEqual(["done"]);
  const ids = system.events().map(([id]) => id);
  expect(ids.filter((id) => id.startsWith(":notifications"))).toEqual([
    ":notifications/flash",
    ":notifications/dismiss",
  ]);
});

test("actions on one record go one after the other, and an early answer doesn't undo a later change", () => {
  const { system, reply } = client();
  const sent = () =>
    system.effects.flatMap(([key, value]) =>
      key === "http" ? [getIn(value, [":params", ":mutation", 1])] : [],
    );
  const save = (title: string) =>
    system.dispatch(event(":mutate", { action: action(":test/act", title), queue: path }));
  for (const title of ["A", "AB", "ABC"]) save(title);
  expect(sent()).toEqual(["A"]);
  reply("then", { "state-updates": dict([[path, { title: "A" }]]) });
  expect(getIn(system.state, [...path, ":title"])).toBeUndefined();
  reply("on-error", { status: 0 });
  reply("then", { "state-updates": dict([[path, { title: "ABC" }]]) });
  expect(getIn(system.state, [...path, ":title"])).toBe("ABC");
  save("ABCD");
  expect(sent()).toEqual(["A", "AB", "ABC", "ABCD"]);
});

const refused = { status: 422, response: { "backend.mutations/error": "Taken" } };
test.each<[string, object, object, readonly unknown[]]>([
  [
    "tells the caller alone",
    { "on-error": follow("caller"), "on-error-alert?": true },
    refused,
    [":test/follow"],
  ],
  ["shows the service's words when asked to", { "on-error-alert?": true }, refused, ["Taken"]],
  [
    "has words of its own for the rest",
    { "error-notice": { "default-message": "Sorry" } },
    { status: 0 },
    ["Sorry"],
  ],
  ["is quiet otherwise", {}, refused, []],
])("a failed action %s", (_, options, failure, expected) => {
  const { system, reply } = client();
  system.dispatch(event(":mutate", { action: action(":test/act", "x"), ...options }));
  reply("on-error", failure);
  const after = system.events().filter(([id]) => !id.startsWith(":mutate"));
  expect(after.map(([id, payload]) => getIn(payload, [":message"]) ?? id)).toEqual(expected);
});

test("the notice of a failed action goes when the action is tried again", () => {
  const { system, reply } = client();
  const send = () =>
    system.dispatch(event(":mutate", { action: action(":test/act", "x"), "error-notice": {} }));
  send();
  reply("on-error", refused);
  send();
  const notices = system.events().filter(([id]) => id.startsWith(":notifications"));
  expect(notices.map(([id]) => id)).toEqual([":notifications/show", ":notifications/dismiss"]);
});

test("emptying the cache forgets the drafts in memory", () => {
  const system = testSystem({ state: { drafts: dict([["d1", { id: "d1" }]]) } as object });
  system.dispatch(event(":cache/reset", { "silent?": true }));
  expect([...entries(getIn(system.state, [":drafts"]) as ReturnType<typeof dict>)]).toEqual([["d1", null]]);
  expect(system.effect("db/clear")).toEqual({ "cache-only?": true });
});

test.each([
  ["nothing", null],
  ["an older one", { title: "Cached" }],
])("a record that came along with others stays when the cache has %s", (_, cached) => {
  const { system, fetch, cacheHas, reply, title } = client();
  system.dispatch(event(":remote/loaded", { "pushed-updates": dict([[path, { title: "Pushed" }]]) }));
  fetch();
  cacheHas(cached);
  reply("on-error", { status: 0 });
  expect(title()).toBe("Pushed");
});
