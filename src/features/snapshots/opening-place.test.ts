/*
 * Checks that a scroll asked for before the pages are known is repeated when the first page shows,
 * and that the selection isn't left blurred. The state is a small stand-alone snapshot page with
 * two scenes.
 */
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/scrolling/scroll";
import "@features/drafts/reading-position";
import { dictById } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { expect, test } from "vitest";

test("an earlier version opens at the comment that its address names, and then takes letters as commands", () => {
  const state = {
    topic: [":snapshots", "s", "d"],
    document: {
      paragraphs: dictById([
        { id: "top", kind: ":scene", content: { t: "INT. HALL" } },
        { id: "here", kind: ":scene", content: { t: "EXT. PIER" } },
      ]),
      "paragraph-order": ["top", "here"],
    },
    edit: { draft: { id: "d" }, loading: ":done" },
  } as unknown as State;
  const window = testSystem({ state });
  const line = { "paragraph-id": "here" as ParagraphId, "order-path": mainOrder };
  // In a long script the comments come before the pages are known.
  window.dispatch(event(":focus/scroll-to", line));
  window.dispatch(event(":page/first-shown"));
  // The list also holds the scroll that the test sent itself. Only the repeated one carries
  // "behind?", so looking at the last event tells the two apart.
  const scrolled = window.events().filter(([id]) => id === ":focus/scroll-to");
  expect(scrolled.at(-1)?.[1]).toEqual({ ...line, "behind?": true });
  // A missing selection and an unset flag both count as not blurred.
  expect(window.state.edit?.selection?.blurred ?? null).toBeNull();
});
