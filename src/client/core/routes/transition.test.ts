import { dict, getIn } from "@model/data";
import { beforeEach, expect, test } from "vitest";
import "./transition";
import type { Effects } from "../loop/effects";
import { onErrand } from "../loop/event-loop";
import { event } from "../loop/events";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";
import { testSystem } from "../test-system";
import { onTopic, receivedTopic, type Topic, type Transition, topic, topicUrlPath } from "./topics";

let visited: string[] = [];
const visits = (kind: ":desk" | ":drafts" | ":oauth-idp/authorize", path: string) =>
  onTopic(kind, {
    transition: (state, entered): Effects => {
      visited.push(`to ${entered[1] ?? path}, from ${state.topic?.[0]}`);
      return {
        "set-browser-path": { path, topic: entered as Topic },
        storage: { items: dict([["entered", kind]]) },
        "dispatch-after": [event(":no-op", "entered")],
      };
    },
    exit: () => {
      visited.push(`left ${path}`);
      return { storage: { items: dict([["left", kind]]) } };
    },
  });
visits(":desk", "/desk");
visits(":drafts", "/drafts/d1");
visits(":oauth-idp/authorize", "/oauth");
beforeEach(() => {
  visited = [];
});

const draft = topic(":drafts", "d1");
const desk = topic(":desk");

function go(payload: Transition, state: State = { topic: desk }) {
  const system = testSystem({ state });
  system.dispatch(event(":transition", payload));
  return system;
}

const then = event(":no-op", "then");
const ran = (system: ReturnType<typeof go>) =>
  system
    .events()
    .filter(([id]) => id !== ":transition")
    .map(([id, payload]) => (id === ":no-op" ? payload : id));

test("each owner of the topic that is left gives up its part before the next one begins", () => {
  const given: unknown[] = [];
  onTopic(":merge", { exit: () => ({ "reset-ops": [setAt([":edit", ":loading"], ":done")] }) });
  onTopic(":merge", { exit: () => ({ "reset-ops": [setAt([":edit", ":opened?"], false)] }) });
  onTopic(":welcome", { transition: ({ edit }) => void given.push(edit?.loading, edit?.["opened?"]) });
  go({ topic: topic(":welcome") }, { topic: topic(":merge", "d1") });
  expect(given).toEqual([":done", false]);
});

test("a transition leaves one topic, enters the next and remembers it", () => {
  const system = go({ topic: draft, dispatch: [event(":no-op", "given")], then });
  expect(visited).toEqual(["left /desk", "to d1, from :desk"]);
  expect([system.state["previous-topic"], system.state.topic]).toEqual([desk, draft]);
  expect(getIn(system.state, [":edit", ":transition"])).toBeUndefined();
  expect(system.effect("set-browser-path")).toEqual({ path: "/drafts/d1", topic: draft });
  const { items } = system.effect("storage") as { items: unknown };
  expect(["left", "entered", "last-topic"].map((key) => getIn(items, [key]))).toEqual([
    ":desk",
    ":drafts",
    draft,
  ]);
  expect(ran(system)).toEqual(["entered", "then", "given", ":transition/done"]);
});

test.each<[string, Transition, State | undefined, readonly string[]]>([
  ["the same topic again does nothing", { topic: desk }, undefined, []],
  ["unless it is forced", { topic: desk, "force?": true }, undefined, ["left /desk", "to /desk, from :desk"]],
  ["the first one leaves nothing", { topic: desk, "init?": true }, undefined, ["to /desk, from :desk"]],
  [
    "the desktop host brings forward a draft that another window shows",
    { topic: draft },
    { topic: desk, "env-info": { "desktop?": true, "drafts-elsewhere": ["d1"] } },
    [],
  ],
  [
    "or sends it back",
    { topic: draft, "app-ok?": true },
    { topic: desk, "env-info": { "desktop?": true } },
    ["left /desk", "to d1, from :desk"],
  ],
  [
    "back to a desk",
    { topic: draft, "back?": true },
    { topic: draft, "previous-topic": desk },
    ["left /drafts/d1", "to /desk, from :drafts"],
  ],
  [
    "no way back to a draft",
    { topic: desk, "back?": true },
    { topic: draft, "previous-topic": draft },
    ["left /drafts/d1", "to /desk, from :drafts"],
  ],
  [
    "an unknown kind leads to the desk",
    { topic: receivedTopic(":wp-admin") },
    { topic: draft },
    ["left /drafts/d1", "to /desk, from :drafts"],
  ],
  [
    "a first draft without an id does too",
    { topic: receivedTopic(":drafts"), "init?": true },
    {},
    ["to /desk, from undefined"],
  ],
])("%s", (_, payload, state, expected) => {
  go(payload, state);
  expect(visited).toEqual(expected);
});

test("Back doesn't lead to the form of a login that is done", () => {
  const replaces = (state: State) =>
    getIn(go({ topic: draft }, { topic: topic(":login"), ...state }).effect("set-browser-path"), [
      ":replace?",
    ]);
  expect([replaces({ "current-account": { id: "a" } }), replaces({})]).toEqual([true, undefined]);
});

test("a draft without an id leaves the writer where they are", () => {
  const system = go({ topic: receivedTopic(":drafts", null) });
  expect(system.state.topic).toEqual(desk);
  expect(ran(system)).toEqual([":notifications/show", ":desk/fetch"]);
});

test("a new window gets the address only", () => {
  const system = go({ topic: draft, "new-window?": true, "url-query": "?paragraph-id=p1" });
  expect(system.effects).toEqual([["open-url", { target: "_blank", href: "/drafts/d1?paragraph-id=p1" }]]);
});

test("some topics are never returned to", () => {
  const lastTopic = (system: ReturnType<typeof go>) =>
    getIn(system.effect("storage"), [":items", "last-topic"]);
  expect(lastTopic(go({ topic: topic(":oauth-idp/authorize", dict()) }))).toBeUndefined();
  onTopic(":login", { transition: () => ({}) });
  expect(lastTopic(go({ topic: topic(":login") }))).toBeUndefined();
  expect(
    lastTopic(go({ topic: draft }, { topic: desk, edit: { "ephemeral-window?": true } })),
  ).toBeUndefined();
});

test.each<[Topic, string]>([
  [topic(":snapshots/compare", "s", "d", "o"), "/drafts/d/snapshots/s/compare/o"],
  [topic(":snapshots/compare-current", "s", "d"), "/snapshots/d/compare_current/s"],
  [topic(":reviews", "r", "d"), "/drafts/d/reviews/r"],
])("%j can be shared as %s", (shared, path) => expect(topicUrlPath(shared)).toBe(path));

test.each<[string, Transition, Topic, readonly string[]]>([
  ["takes along who has waited there", { topic: draft }, desk, [":transition/done"]],
  ["is offered to who writes elsewhere", { topic: draft }, topic(":drafts", "d2"), [":notifications/show"]],
  ["leads on who signs in", { topic: draft }, topic(":oauth-idp/authorize", dict()), [":transition/done"]],
  ["keeps quiet of the desk's lists", { topic: desk }, topic(":drafts", "d2"), []],
  [
    "can't be left by who must go",
    { topic: draft, "force?": true },
    topic(":drafts", "d2"),
    [":transition/done"],
  ],
])("a screen that an answer brings %s", (_, payload, now, last) => {
  const system = testSystem({ state: { topic: now } });
  // What follows from the answer's own event counts as well.
  const answer = event(":transition", { topic: now, then: event(":transition", payload) });
  system.dispatch(onErrand(answer, { asked: { topic: desk } }));
  const told = ran(system).filter((each) => each !== "entered" && each !== ":transition/offer");
  expect(told).toEqual(last);
  expect(system.state.topic).toEqual(last[0] === ":transition/done" ? payload.topic : now);
});
