/*
 * Checks what happens to a document when a writer takes an alternate or an old wording, with the
 * real handlers that the bare imports register. Each test builds a small document, dispatches
 * events to a test system and reads the state afterwards. Together they cover undo, the caret,
 * line breaks, the operations to be sent and production tags.
 */
import type { System } from "@client/core/loop/components";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { layMarks } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { expect, test } from "vitest";
import "@client/editing/client";
import "@client/editing/paragraphs/history-panel";
import "@client/richtext/mounted-editors";
import "@client/sync/document-ops";
import "@client/sync/undo";
import "@client/ui/client";
import "./alternate-events";

/** A window whose edits wait for the line. */
function writing(document: Document) {
  // Holds just the parts of the state that these tests need, hence the cast. The outbox collects
  // the edits, and the analyzer and the channel are stubs that do nothing.
  const state = { topic: [":drafts", "d"], document, outbox: { "base-id": 1 } } as unknown as State;
  const given = { ":analyzer": { post() {} }, ":channel": { dropCursor() {} } } as unknown as Partial<System>;
  return testSystem({ state, given });
}

test("a line with the wording of a former dual dialogue comes back after it was deleted", () => {
  // The wording has an indent and a line break, which the dialogue line doesn't keep: it is
  // expected to read `(low) Stay.` on one line.
  const alternate = newParagraph(":dual", { content: { t: "    (low)\nStay." }, "alt?": true });
  const line = newParagraph(":dialogue", { content: { t: "Go." }, alts: [alternate.id] });
  const document = { paragraphs: dictById([line, alternate]), "paragraph-order": [line.id] };
  const window = writing(document);
  // A function, so that each call reads the state as the latest dispatch left it.
  const texts = () => orderParagraphs(window.state).map(({ content }) => content?.t);
  window.dispatch(event(":alts/switch-into-document", { "paragraph-id": line.id, "alt-id": alternate.id }));
  expect(texts()).toEqual(["(low) Stay."]);
  const paragraphs = orderParagraphs(window.state);
  window.dispatch(event(":remove-paragraphs-after", { path: mainOrder, paragraphs }));
  // One undo takes back the removal alone. The line must return with the chosen wording and not
  // with `Go.`.
  window.dispatch(event(":undo"));
  expect(texts()).toEqual(["(low) Stay."]);
});

test("undoing the choice of an alternate opens none and leaves the caret in the line", () => {
  const line = newParagraph(":action", { content: { t: "He goes." } });
  const alternate = newParagraph(":action", {
    content: { t: "He leaves." },
    "alt?": true,
    "parent-id": line.id,
  });
  const paragraphs = dictById([{ ...line, alts: [alternate.id] }, alternate]);
  const window = writing({ paragraphs, "paragraph-order": [line.id] });
  // Puts the caret in the line before the choice, so that the undo has a selection to bring back.
  window.dispatch(event(":focus/set", { "paragraph-id": line.id, "order-path": mainOrder, offset: 3 }));
  window.dispatch(event(":alts/switch-into-document", { "paragraph-id": line.id, "alt-id": alternate.id }));
  window.dispatch(event(":undo"));
  const { edit } = window.state;
  // An undefined panel means that the undo hasn't opened the alternates.
  expect([edit?.selection?.["focus-id"], edit?.["history/paragraph"]]).toEqual([line.id, undefined]);
});

test("a card that takes the wording of its alternate keeps the lines of that", () => {
  // Unlike the dialogue line in the first test, a card has to keep the line break.
  const alternate = newParagraph(":outline/beat", { content: { t: "She stays.\nHe goes." }, "alt?": true });
  const card = newParagraph(":outline/beat", { content: { t: "Both go." }, alts: [alternate.id] });
  // The card stands only in the outline and the main order is empty, so the result is looked up by
  // id.
  const document = {
    paragraphs: dictById([card, alternate]),
    "paragraph-order": [],
    outline: { beats: [card.id] },
  };
  const window = writing(document);
  window.dispatch(event(":alts/switch-into-document", { "paragraph-id": card.id, "alt-id": alternate.id }));
  expect(paragraphById(window.state, card.id)?.content?.t).toBe("She stays.\nHe goes.");
});

test("whoever takes a session's result and then the old wording again sends both", () => {
  const result = newParagraph(":action", { content: { t: "He leaves." }, "session-id": "s" });
  const line = newParagraph(":action", { content: { t: "He goes." }, "session-alts": [result.id] });
  const document = { paragraphs: dictById([line, result]), "paragraph-order": [line.id] };
  const window = writing(document);
  const take = (id: string | undefined) =>
    window.dispatch(event(":alts/switch-into-document", { "paragraph-id": line.id, "alt-id": id! }));
  take(result.id);
  // Taking the result has made the old wording an alternate with a new id, which can only be read
  // from the state.
  take(paragraphById(window.state, line.id)?.alts?.[0]);
  // Replays the waiting operations on the document as it was at the start. Getting the window's
  // own document again proves that the second choice did not cancel the first one's operations or
  // lose any of them.
  const sent = applyDocumentOperations({ document }, window.state.outbox!.buffer!.flat());
  expect(paragraphById(sent, line.id)?.content?.t).toBe("He goes.");
  expect(sent.document).toEqual(window.state.document);
});

test("a prop stays tagged in every wording that has it", () => {
  // Characters 13 up to 16 of this sentence are the word `gun`.
  const tagged = layMarks({ t: "He takes the gun." }, [13, 16], { "production-tagging": "gun" });
  const alternate = newParagraph(":action", { content: { t: "The gun is gone." } });
  const line = newParagraph(":action", { content: tagged, alts: [alternate.id] });
  const window = writing({ paragraphs: dictById([line, alternate]), "paragraph-order": [line.id] });
  // Returns the text followed by the words its marks cover, so a mark left at the old offsets
  // would show up as the wrong word.
  const tags = () => {
    const { t, ms = [] } = paragraphById(window.state, line.id)!.content!;
    return [t, ...ms.map(({ start, end }) => t.slice(start, end))];
  };
  window.dispatch(event(":alts/switch-into-document", { "paragraph-id": line.id, "alt-id": alternate.id }));
  expect(tags()).toEqual(["The gun is gone.", "gun"]);
  // This content comes without marks, so the tag has to be laid anew on the word, now at 3 to 6.
  const content = { t: "No gun here." };
  window.dispatch(event(":history/recover-content", { "paragraph-id": line.id, content }));
  expect(tags()).toEqual(["No gun here.", "gun"]);
});
