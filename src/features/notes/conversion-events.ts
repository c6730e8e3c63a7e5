import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { textSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { currentOrder } from "@client/editing/focus/focus-ops";
import { selectedParts } from "@client/richtext/selected-paragraphs";
import { childOrder, mainOrder, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { cardNoteTitle } from "@model/notes/card-notes";
import {
  beatForNoteOps,
  moveToScriptOps,
  type NoteSelection,
  selectedWords,
  turnIntoNoteOps,
} from "@model/notes/conversions";
import { noteById } from "@model/notes/note-ops";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { linkedParagraph } from "@model/outline/outline";
import { referencesOf } from "./footnotes/citation-events";
import { briefNotice } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Makes a new note of what is selected in a note. */
    ":notes/turn-into": {
      readonly "into-beat?"?: boolean;
      readonly "delve-deeper?"?: boolean;
      readonly "open?"?: boolean;
      /** What was selected before a title was asked for. */
      readonly asked?: NoteSelection;
    };
    ":notes/turn-into-sub-beat": { readonly "note-id": ParagraphId; readonly "card-id": ParagraphId };
    ":notes/move-contents-to-script": { readonly "note-id": ParagraphId };
  }
}

const TYPED_TITLE = ":notes.turn-into/title";

function selectionInNote(state: State): NoteSelection | undefined {
  const note = noteById(state, String(currentOrder(state)[2]));
  const { "paragraph-id": id, offset = 0, length = 0 } = state.edit?.tfm ?? {};
  if (!note) return undefined;
  if (state.edit?.selection?.["macro?"])
    return { "note-id": note.id, "paragraph-ids": selectedParts(state).map(([paragraph]) => paragraph.id) };
  return {
    "note-id": note.id,
    "paragraph-ids": id ? [id] : [],
    ...(length > 0 && { range: [offset, offset + length] }),
  };
}

handle(":notes/turn-into", ({ state, text }, request) => {
  const { asked, "into-beat?": makesBeat, "delve-deeper?": delves } = request;
  const selection = asked ?? selectionInNote(state);
  const body = selection ? orderIds(state, childOrder(selection["note-id"])) : [];
  const ids = selection?.["paragraph-ids"] ?? [];
  if (!selection || ids.length === 0 || !ids.every((id) => body.includes(id))) return;
  const typedTitle = asked ? textSetting(state, TYPED_TITLE).trim() : "";
  if (!typedTitle && selectedWords(state, selection).trim() === "") {
    const prompt = event(":ui.prompt/open", {
      message: text("notes/title", "Title"),
      input: {},
      "value-key": TYPED_TITLE,
      then: event(":notes/turn-into", { ...request, asked: selection }),
    });
    return asked ? undefined : { dispatch: [prompt] };
  }
  const { note, subject, ops } = turnIntoNoteOps(state, selection, {
    typedTitle,
    titleForBeat: makesBeat ? (title) => cardNoteTitle(title, text) : undefined,
    keepsOrigin: delves,
    columnName: text("board/new-column", "New column"),
  });
  const question = `please tell me more about '${subject}'. provide information in full sentences.`;
  const opens = request["open?"] || (delves && state.edit?.["research-mode"]?.["open?"]);
  const path = childOrder(selection["note-id"]);
  // Of several lines that have moved away a link is left in the place of the first.
  const line = orderIds(applyDocumentOperations(state, ops), path)[body.indexOf(ids[0]!)];
  return {
    "dispatch-first": [event(":text-format-menu/close"), event(":selection/clear")],
    "document-ops": ops,
    "dispatch-after": eventList(
      event(":document/update-doc-infos"),
      opens
        ? event(":notes/select", { id: note.id })
        : event(":notes/set-focus", { id: selection["note-id"], "focus-paragraph-id": line }),
      delves && event(":research/next-question", { "note-id": note.id, question }),
    ),
  };
});

handle(":notes/turn-into-sub-beat", ({ state, text }, { "note-id": id, "card-id": cardId }) => {
  const note = noteById(state, id);
  if (!note || note["card-id"]) return;
  const fields = { title: note.title, "note-id": id };
  return {
    "document-ops": beatForNoteOps(state, cardId, fields, text("board/new-column", "New column")),
  };
});

handle(":notes/move-contents-to-script", ({ state, text }, { "note-id": id }) => {
  const note = noteById(state, id);
  // A first draft belongs to its parent's beat.
  const heading = linkedParagraph(
    state,
    note?.["card-id"] ?? noteById(state, note?.["parent-note-id"])?.["card-id"],
  );
  if (!heading) {
    const message = text("notes/beat-not-in-script", "This note's beat isn't in the script.");
    return { dispatch: [briefNotice(message, { kind: ":warn" })] };
  }
  const target = { "paragraph-id": heading.id, "order-path": mainOrder, "focus?": true };
  return {
    "dispatch-first": [event(":selection/clear"), event(":focus/unset")],
    "document-ops": moveToScriptOps(state, id, heading.id, (citation) => referencesOf(state, citation)),
    "dispatch-after": [event(":notes/select", { id: null })],
    dispatch: [event(":focus/scroll-to", target)],
  };
});
