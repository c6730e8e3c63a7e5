import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { focusPosition } from "@client/editing/focus/focus-ops";
import { remoteOpEvents } from "@client/sync/remote-events";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { beatsPath } from "@model/outline/cards";
import { expect, test } from "vitest";
import "@client/editing/client";
import "./search-events";

test("a link that is given up leaves the caret behind its brackets, wherever a co-writer has moved them", () => {
  const beat = newParagraph(":outline/beat", { content: { t: "See [[" } });
  const document = { paragraphs: dictById([beat]), "paragraph-order": [], outline: { beats: [beat.id] } };
  const window = testSystem({ state: { document } as never });
  const place = { "paragraph-id": beat.id, "order-path": beatsPath };
  window.dispatch(event(":focus/set", { ...place, offset: 6 }));
  window.dispatch(
    event(":cards/open-autocompleter", { ...place, "note-link?": true, offset: 4, "focus-offset": 6 }),
  );
  const edit = { "paragraph-id": beat.id, change: [{ p: 0, i: "Very " }] };
  for (const each of remoteOpEvents([[":change-content", edit]])) window.dispatch(each);
  window.dispatch(event(":cards/close-autocompleter", { "cancel-insert?": true }));
  expect(focusPosition(window.state, beat.id)).toMatchObject({ offset: 11 });
});
