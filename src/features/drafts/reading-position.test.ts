import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { readingPosition } from "@client/core/state/reading-position";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { expect, test, vi } from "vitest";
import "@client/ui/interface-state";
import { applyToState } from "@client/core/state/app-state";
import { setAt } from "@client/core/state/set-at";
import { pageWindowPath } from "@client/editing/scrolling/page-window-state";
import "@features/account/settings";
import "@features/comments/thread/open-events";
import "./reading-position";

function opened(edit: object, more: object = {}) {
  const paragraphs = ["p1", "p2", "p3"].map((id) => ({ id, kind: ":action" }) as const);
  return testSystem({
    state: {
      topic: topic(":drafts", "d"),
      document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
      edit: { draft: { id: "d" }, loading: ":done", ...edit },
      "current-account": {
        id: "a",
        settings: { drafts: dict([["d", { focus: { "paragraph-id": "p2" } }]]) },
      },
      ...more,
    } as never,
  });
}

test.each([
  ["the remembered paragraph", {}, "p2"],
  // In a long script that takes longer than the way back to the caret.
  ["the caret, if that is back already", { "focus-id": "p3" }, "p3"],
  ["the line to which a comment has led", { blurred: { "paragraph-id": "p3", "scrolled?": true } }, "p3"],
])("once its pages are known a script shows %s", (_, selection, shown) => {
  const app = opened({ selection });
  app.dispatch(event(":page/first-shown"));
  const scrolled = app.events().find(([id]) => id === ":focus/scroll-to");
  expect(scrolled?.[1]).toMatchObject({ "paragraph-id": shown });
});

// In a narrow window the caret would bring the empty page in front of the contents.
test.each([
  ["a script", {}, true],
  ["a season outline", { "bible?": true }, false],
  [
    "a copy without its script",
    { draft: { id: "d", info: { "excerpt-config": { "script?": false } } } },
    false,
  ],
])("%s that opens takes the caret: %j, %s", (_, edit, isTaken) => {
  const app = opened(edit);
  app.dispatch(event(":settings/focus-last"));
  expect(app.events().some(([id]) => id === ":focus/set")).toBe(isTaken);
});

const narrow = { "env-info": { window: { "narrow?": true } } };
const noted = (app: ReturnType<typeof opened>) => readingPosition(app.state, "d" as never)?.["paragraph-id"];
const readTo = (app: ReturnType<typeof opened>, id: string) =>
  applyToState(app.system, [setAt([...pageWindowPath, ":top-paragraph-id"], id as never)]);

test("a script that was left on its board opens in a narrow window where its text was read", () => {
  const focus = { "paragraph-id": "p2", "board?": true };
  const account = { id: "a", settings: { drafts: dict([["d", { focus }]]) } };
  const app = opened({}, { ...narrow, "current-account": account });
  app.dispatch(event(":page/first-shown"));
  expect(app.events().find(([id]) => id === ":focus/scroll-to")?.[1]).toMatchObject({ "paragraph-id": "p2" });
});

test("whoever reads on after a look at another tab has that noted, too", () => {
  vi.useFakeTimers();
  const app = opened({}, narrow);
  readTo(app, "p1");
  for (const tab of [":nav", ":document"]) app.dispatch(event(":ui.mobile/set-editor-tab", { tab } as never));
  readTo(app, "p3");
  vi.advanceTimersByTime(60_000);
  expect(noted(app)).toBe("p3");
  vi.useRealTimers();
});

test("a window in which nobody reads leaves alone what another device has noted", () => {
  vi.useFakeTimers();
  const app = opened({});
  readTo(app, "p1");
  app.dispatch(event(":settings/remember-focus-auto", { "draft-id": "d" as never, "init?": true }));
  expect(noted(app)).toBe("p1");
  const elsewhere = [":current-account", ":settings", ":drafts", "d", ":focus", ":paragraph-id"];
  applyToState(app.system, [{ p: elsewhere, set: "p3" }]);
  vi.advanceTimersByTime(120_000);
  expect(noted(app)).toBe("p3");
  readTo(app, "p2");
  vi.advanceTimersByTime(60_000);
  expect(noted(app)).toBe("p2");
  vi.useRealTimers();
});

test("a visitor's place is there after a reload", () => {
  const app = testSystem({ state: {} });
  app.dispatch(event(":settings/remember-focus-exit", { "draft-id": "d", "paragraph-id": "p3" }));
  const { "env-info": kept } = app.state;
  expect(readingPosition({ "env-info": kept }, "d")).toMatchObject({ "paragraph-id": "p3" });
});
