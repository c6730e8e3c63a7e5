import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "./check-events";

test("a check without issues gives the keyboard back to the caret, which its menu has taken", () => {
  const lines = ["INT. PIER - DAY", "Waves."].map((t, index) =>
    newParagraph(index ? ":action" : ":scene", { content: { t } }),
  );
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
  const window = testSystem({
    state: { topic: [":drafts", "d"], document, edit: {} } as unknown as State,
  });
  window.dispatch(event(":focus/set", { "paragraph-id": lines[1]!.id, offset: 5 }));
  window.effects.length = 0;
  window.dispatch(event(":format-check/enable"));
  expect(window.effect("send-commands")).toMatchObject([
    { "paragraph-id": lines[1]!.id, command: [":quill/focus", 5, 0] },
  ]);
});

test("a writer who mends an issue by hand, and at once asks for the next, comes to one that is there", () => {
  const lines = [
    newParagraph(":scene", { content: { t: "INT. PIER - DAY" } }),
    ...[" One.", " Two.", " Three."].map((t) => newParagraph(":action", { content: { t } })),
  ];
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
  const window = testSystem({
    state: { topic: [":drafts", "d"], document, edit: {} } as unknown as State,
  });
  const shown = () => window.state.edit?.["format-check"]?.current?.["paragraph-id"];
  const next = () => window.dispatch(event(":format-check/next-issue", {}));
  window.dispatch(event(":format-check/enable"));
  expect(shown()).toBe(lines[1]!.id);
  window.dispatch(event(":change-content", { "paragraph-id": lines[2]!.id, change: [{ p: 0, d: " " }] }));
  next();
  expect(shown()).toBe(lines[3]!.id);
  next();
  expect(shown()).toBe(lines[1]!.id);
});
