import { dictById, getIn } from "@model/data";
import type { DocumentOperation } from "@model/operations/types";
import "@features/modes/translation/allowed-edits";
import { expect, test, vi } from "vitest";
import { topic } from "../routes/topics";
import type { EditState } from "../state/state";
import { testSystem } from "../test-system";
import { query, question } from "../views/queries";
import { afterAllEvents, type EventLoop, onErrand } from "./event-loop";
import { event, handle } from "./events";

declare module "./events" {
  interface Events {
    ":test/log": string;
    ":test/all": null;
    ":test/throw": { readonly "remote?"?: boolean; readonly password?: string };
    ":test/nested-throw": null;
    ":test/edit": readonly DocumentOperation[];
    ":test/later": null;
  }
}

declare module "./effects" {
  interface Effects {
    readonly "test/note"?: unknown;
  }
}

declare module "../views/queries" {
  interface Queries {
    ":test/log": () => readonly string[] | undefined;
    ":test/log-length": () => number;
  }
}

const logOp = (text: string) => ({ p: [":test-log"], push: text }) as const;
const logOf = (state: object): unknown => getIn(state, [":test-log"]);

handle(":test/log", ({ state }, text) => ({
  "apply-ops": [logOp(`${text}${(logOf(state) as readonly string[] | undefined)?.length ?? 0}`)],
}));
handle(":test/all", () => ({
  "open-url": { href: "/end" },
  "dispatch-after": [event(":test/log", "after")],
  dispatch: [event(":test/log", "queued"), { event: event(":test/log", "timer"), "delay-ms": 5 }],
  "test/note": [],
  "apply-ops": [logOp("own")],
  "dispatch-first": [event(":test/log", "A"), event(":test/log", "B")],
}));
handle(":test/throw", () => {
  throw new Error("");
});
handle(":test/nested-throw", () => ({
  "dispatch-after": [event(":test/throw", {}), event(":test/log", "goes on")],
  "test/note": false,
}));
handle(":test/edit", (_, operations) => ({
  "document-ops": operations,
  dispatch: [event(":test/log", "caret")],
}));

test("an event runs to its end in the fixed order before the call returns", () => {
  vi.useFakeTimers();
  const app = testSystem();
  app.dispatch(event(":test/all"));
  expect(logOf(app.state)).toEqual(["A0", "B1", "own", "after3", "queued4"]);
  expect(app.effects.map(([key]) => key)).toEqual(["test/note", "open-url"]);
  vi.advanceTimersByTime(5);
  expect(logOf(app.state)).toHaveLength(6);
  vi.useRealTimers();
});

test("what fails once no event waits is reported, and stops neither the next work nor who has sent an event", () => {
  const reports: unknown[] = [];
  const app = testSystem({ onError: (error) => reports.push(error) });
  const failure = new Error("A field can't follow");
  let ran = 0;
  for (const fails of [true, false])
    afterAllEvents(({ ":app-state": { value } }) => {
      if (value !== app.state) return;
      if (fails) throw failure;
      ran++;
    });
  app.dispatch(event(":test/log", "x"));
  expect([reports, ran]).toEqual([[failure], 1]);
});

test("a failing event is reported without secrets and leads to one crash", () => {
  const reports: unknown[] = [];
  const app = testSystem({ onError: (_, data) => reports.push(data) });
  app.dispatch(event(":test/throw", { "remote?": true, password: "open sesame" }));
  expect(JSON.stringify([reports, app.events()])).not.toContain("sesame");
  const crash = app.events().find(([id]) => id === ":crashed");
  expect(crash?.[1]).toMatchObject({ "remote?": true, "error-message": "event-crash--remote" });
});

test("a failing nested event doesn't stop the others, and a failing crash doesn't crash again", () => {
  const reports: unknown[] = [];
  const app = testSystem({ onError: (error) => reports.push(error) });
  handle(":crashed", () => {
    throw new Error("the crash screen fails as well");
  });
  app.dispatch(event(":test/nested-throw"));
  expect(logOf(app.state)).toEqual(["goes on0"]);
  expect(app.effects).toEqual([]);
  expect(reports).toHaveLength(2);
});

const paragraph = { id: "p1", kind: ":action", content: { t: "ab" } } as const;
const document = { paragraphs: dictById([paragraph]), "paragraph-order": ["p1"] };
const insert = (p: number, i: string, remote = false): DocumentOperation => [
  ":change-content",
  { "paragraph-id": "p1", change: [{ p, i }], ...(remote && { "remote?": true }) },
];
const split: DocumentOperation = [
  ":split",
  {
    "paragraph-id": "p1",
    paragraph: { id: "p2", kind: ":action", content: { t: "b" } },
    deletion: [{ p: 1, d: "b" }],
    "order-path": [":document", ":paragraph-order"],
  },
];

test.each([
  ["read-only", { "readonly?": true }, insert(2, "c"), "Insufficient rights to edit this document"],
  [
    "translation mode",
    { "translation-mode": { "open?": true, "translation-id": "t1" } },
    split,
    expect.stringContaining("restricted in translation mode"),
  ],
])("in %s the writer's edit is refused, a co-writer's applies", (_, edit, operation, message) => {
  const app = testSystem({ state: { document, edit: edit as EditState } });
  app.dispatch(event(":test/edit", [operation]));
  expect(app.state.document).toBe(document);
  expect(logOf(app.state)).toBeUndefined();
  expect(app.events().at(-1)).toMatchObject([":notifications/show", { message }]);
  const [kind, params] = operation;
  app.dispatch(event(":test/edit", [[kind, { ...params, "remote?": true }] as DocumentOperation]));
  expect(app.state.document).not.toBe(document);
});

test("what an answer writes waits for the draft in which it was asked for", () => {
  const [screen, other] = [topic(":drafts", "d1"), topic(":drafts", "d2")];
  const app = testSystem({ state: { document, topic: other } });
  const answer = event(":test/edit", [insert(2, "c")]);
  app.dispatch(onErrand(answer, { asked: { topic: screen, document } }));
  expect([app.state.document, logOf(app.state)]).toEqual([document, undefined]);
  expect(app.events()).toContainEqual([":transition/answer", { topic: screen, then: answer }]);
  app.dispatch(onErrand(answer, { asked: app.state }));
  expect(app.state.document).not.toBe(document);
});

test("typing in one place is one undo step; after a co-writer's edit a new one starts", () => {
  const app = testSystem({ state: { document } });
  const steps = () => app.state.edit?.history?.undos?.length;
  app.dispatch(event(":test/edit", [insert(2, "c")]));
  app.dispatch(event(":test/edit", [insert(3, "d")]));
  expect(steps()).toBe(1);
  app.system[":app-state"].value = {
    ...app.state,
    edit: { history: { undos: [{ change: [insert(2, "cd")], "remote-opss": [[insert(0, "x", true)]] }] } },
  };
  app.dispatch(event(":test/edit", [insert(4, "e")]));
  expect(steps()).toBe(2);
});

query(":test/log", () => [":test-log"]);
query(":test/log-length", () => ({
  inputs: [question(":test/log")],
  derive: (log: readonly string[] | undefined) => log?.length ?? 0,
}));

test("views share one reference and hear of changes above, at and below its path only", () => {
  const app = testSystem({ state: { document } });
  const told: string[] = [];
  const cursors = app.system[":path-cursors"];
  const watch = (...path: string[]) =>
    cursors.of(path, app.state).watch(() => told.push(path.at(-1) ?? "root"));
  watch(":document");
  watch(":document", ":paragraphs", "p1", ":content", ":t");
  watch(":document", ":paragraphs", "p2");
  watch(":edit");
  const length = app.subscribe(question(":test/log-length"));
  expect(app.subscribe(question(":test/log-length"))).toBe(length);
  expect(length.get()).toBe(0);
  app.dispatch(event(":test/log", "x"));
  expect([told, length.get()]).toEqual([[], 1]);
  app.dispatch(event(":test/edit", [insert(0, "z", true)]));
  expect(told.slice(0, 2).sort()).toEqual([":document", ":t"]);
  expect(told).not.toContain("p2");
});

test("a page that has gone handles no event until it is shown again", () => {
  const app = testSystem();
  const loop = app.system[":dispatcher"] as EventLoop;
  const leaving = new Event("pagehide");
  const window = new EventTarget();
  window.addEventListener("pagehide", () => {
    loop.leaveWith(leaving);
    app.dispatch(event(":test/log", "leaving"));
  });
  window.dispatchEvent(leaving);
  app.dispatch(event(":test/log", "gone"));
  expect(logOf(app.state)).toEqual(["leaving0"]);
  loop.leaveWith(undefined);
  expect(logOf(app.state)).toEqual(["leaving0", "gone1"]);
});
