import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, getIn, setIn } from "@model/data";
import { expect, test } from "vitest";
import "../features";
import "../late";

/** What the window asks the service for at its first connection, and at the next one. */
function asked(topic: unknown, edit: object = {}) {
  const app = testSystem({
    state: {
      topic,
      edit,
      "current-account": { id: "ada", name: "Ada" },
      teams: {},
      "contacts/index": dict([["p", {}]]),
      "desk/state": { templates: {} },
      document: { scripts: dict([["s", {}]]) },
      scripts: dictById([{ id: "s", "project-id": "p" }]),
    } as unknown as State,
  });
  const questions = () =>
    app.effects.splice(0).flatMap(([key, request]): readonly unknown[] => {
      const query = key === "http" && getIn(request, [":params", ":query", 0]);
      const subscribed = key === "subscribe" && getIn(request, [0, ":route", 0]);
      return query || subscribed ? [query || subscribed] : [];
    });
  app.dispatch(event(":backend/connected"));
  const first = questions();
  app.dispatch(event(":backend/disconnected"));
  questions();
  app.dispatch(event(":backend/connected"));
  return { first, next: questions() };
}

const draft = { "leader?": true, draft: { id: "d", "script-id": "s" } };

test.each([
  ["a desk", [":desk"], {}, [":current-account", ":desk"]],
  ["a draft", [":drafts", "d"], draft, [":current-account", ":snapshots/for-draft", ":outline/bible"]],
  [
    "whoever has seen teams, templates and contacts",
    [":account"],
    {},
    [":teams", ":templates", ":contacts/index"],
  ],
  ["a schedule", [":drafts", "d"], draft, [":scripts"]],
])("after a lost line %s asks for what it has heard nothing of", (_, topic, edit, wanted) => {
  const { first, next } = asked(topic, edit);
  for (const question of wanted) expect(next.filter((each) => each === question)).toHaveLength(1);
  expect(first.filter((each) => wanted.includes(String(each)))).toEqual([]);
});

test.each([
  ["thin page breaks", [":view", ":condensed?"], true, ":analyzer/init-order-path"],
  ["unassigned scene numbers", [":show-unassigned-scene-numbers?"], true, ":analyzer/init-order-path"],
  ["a zoom", [":view", ":page-zoom"], 2, ":layout/recalculate-format"],
  ["shown deletions", [":drafts", "d", ":live-deletes?"], true, ":drafts/rediff"],
  ["a reading place", [":drafts", "d", ":last-place"], "p", null],
] as const)(
  "%s works the same in the window where it was chosen and in the others",
  (_, path, value, wanted) => {
    const window = () => {
      const account = { id: "ada", name: "Ada", settings: {} };
      const state = {
        topic: [":drafts", "d"],
        edit: draft,
        document: { paragraphs: dict() },
        "current-account": account,
      };
      const app = testSystem({ state: state as unknown as State });
      app.dispatch(event(":ui/toggle-on", { flag: ":any" }));
      return { app, account };
    };
    const effects = [":analyzer/init-order-path", ":layout/recalculate-format", ":drafts/rediff"];
    const followed = ({ app }: ReturnType<typeof window>) =>
      app.events().flatMap(([id]) => (effects.includes(id) ? [id] : []));
    const [own, other] = [window(), window()];
    own.app.dispatch(event(":settings/set", { p: path, v: value }));
    const account = setIn(other.account, path.length ? [":settings", ...path] : [], value);
    other.app.dispatch(
      event(":remote/loaded", { "pushed-updates": dict([[[":current-account"], account]]) }),
    );
    expect(followed(own)[0] ?? null).toBe(wanted);
    expect(followed(other)).toEqual(followed(own));
  },
);
