import "@client/core/errors/crash-events";
import { type AppEvent, event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, setIn, setOf } from "@model/data";
import { expect, test } from "vitest";
import "./service-messages";

const inDraft: State = { topic: topic(":drafts", "copy"), "current-account": { id: "a1" } };

function after(state: State, ...events: Parameters<ReturnType<typeof testSystem>["dispatch"]>[0][]) {
  const app = testSystem({ state });
  for (const each of events) app.dispatch(each);
  return (id: string) => app.events().flatMap(([ran, payload]) => (ran === id ? [payload] : []));
}

test.each([
  ["without conditions", inDraft, {}, 1],
  ["whose conditions hold", inDraft, { "show-if": [[":current-account"]], "show-not-if": [[":crash"]] }, 1],
  ["that needs what is missing", inDraft, { "show-if": [[":crash"]] }, 0],
  ["that is ruled out", inDraft, { "show-not-if": [[":current-account"]] }, 0],
  ["dismissed on this device", setIn(inDraft, [":desk/state", ":dismissed"], setOf(["m"])), {}, 0],
  [
    "dismissed for the account",
    setIn(inDraft, [":current-account", ":settings", ":dismissed"], setOf(["m"])),
    {},
    0,
  ],
])("an operator's message %s", (_, state, conditions, shown) => {
  const ran = after(state, event(":backend/show-message", { id: "m", ...conditions }));
  expect(ran(":main-modal/open")).toHaveLength(shown);
});

test("an upgrade is forced once", () => {
  const forced = event(":backend/force-upgrade", { reason: "old" });
  expect(after(inDraft, forced, forced)(":crashed")).toEqual([
    { title: "Upgrading App", message: "Reload to continue." },
  ]);
});

test("the way back to the desk brings an outdated page its newer version", () => {
  const app = testSystem({ state: { "app-update": { "forced?": true } } });
  app.dispatch(event(":crash/back-to-desk"));
  expect(app.effect("reload")).toBe(true);
});

test("only the open draft's being archived leads to the main draft, and only those who may see that", () => {
  const archived = (id: string) => event(":backend/draft-archived", { "script-id": "s", "draft-id": id });
  const left = (...ids: string[]) => {
    const scripts = dict([["s", { "master-id": "main", "draft-ids": ids }]]);
    const app = testSystem({ state: setIn(inDraft, [":scripts"], scripts) });
    for (const id of ["copy", "other"]) app.dispatch(archived(id));
    const waiting = app.effects.filter(([name]) => name === "after-typing");
    for (const [, then] of waiting) app.dispatch(then as AppEvent);
    const ran = (id: string) => app.events().flatMap(([name, payload]) => (name === id ? [payload] : []));
    const handedBack = ran(":comments/hand-back-unfinished").length;
    return [ran(":transition"), handedBack, ran(":notifications/show").length];
  };
  expect(left("main", "copy")).toMatchObject([[{ topic: [":drafts", "main"] }], 1, 0]);
  expect(left("copy")).toEqual([[], 0, 1]);
});

test("a failure on a draft that was left doesn't touch the open one", () => {
  const ran = after(inDraft, event(":backend/crashed", { topic: topic(":drafts", "left"), "join?": true }));
  expect(ran(":crashed")).toEqual([]);
});
