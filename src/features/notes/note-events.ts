// Making, marking and removing notes.

import { errorNotice } from "@client/core/errors/error-notice";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { editedScriptId } from "@client/core/records/script-records";
import { isDocumentFlavour, styleGuideNote, textSetting } from "@client/core/state/accessors";
import { isBehindView } from "@client/editing/focus/focus-ops";
import { imageTypes, unsupportedFile } from "@client/editing/paragraphs/images";
import type { Keyword } from "@model/data";
import { childOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { copyDocumentWithIds } from "@model/document/structure-template";
import { cardNoteTitle } from "@model/notes/card-notes";
import { emptyLine, newNoteOps, noteById, readmeId, removeNoteOps, setReadmeOp } from "@model/notes/note-ops";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { setFieldOps } from "@model/outline/cards";
import { briefNotice, knownParagraph, mayWrite } from "./state";

type OfNote = { readonly "note-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    ":notes/create": {
      /**
       * Handed to `newNoteOps` as `force-id`. The handler reads the id back from the note it gets,
       * so the later steps work with or without it.
       */
      readonly id?: ParagraphId;
      /**
       * Ignored when there is a `card-id`.
       */
      readonly title?: string;
      readonly "category-id"?: string | undefined;
      /** The card that it belongs to, which gives it its title. */
      readonly "card-id"?: ParagraphId;
      /**
       * `:title` if left out. It travels with the selection, so it has no effect together with
       * `no-select?`.
       */
      readonly focus?: ":title" | ":content" | ":none";
      readonly "no-select?"?: boolean;
      readonly "research?"?: boolean;
      readonly "readme?"?: boolean;
    };
    ":notes/delete": { readonly id: ParagraphId };
    ":notes/prepend-paragraph": { readonly id: ParagraphId };
    ":notes/toggle-pin": OfNote;
    ":notes/set-color": OfNote & { readonly color: string | null };
    ":notes/set-category": OfNote & { readonly "category-id": string | null };
    /** The note that opens with the script. */
    ":notes/set-readme": { readonly "note-id": ParagraphId | null };
    ":notes/open-or-create-readme": null;
    ":notes/open-or-create-style": null;
    ":notes/drop-file": {
      readonly file?: File;
      readonly "mime-type"?: string;
      readonly "order-path"?: OrderPath | undefined;
      /**
       * Wins over `at-end?`, which is only looked at when no paragraph is named.
       */
      readonly "paragraph-id"?: ParagraphId | undefined;
      readonly "at-end?"?: boolean;
    };
    ":notes/prompt-template-append": OfNote & {
      readonly choices: readonly (readonly [name: string, id: string])[];
    };
    ":notes/append-template-into": OfNote;
    ":notes/save-as-template": OfNote;
  }
}

// Creates a note and, for a card, ties the two together in both directions: the note gets the
// `card-id` and the card gets the `note-id`. All of it goes into one list of operations with the
// README mark, and selecting the note is left for afterwards, when it can be found in the
// document.
handle(":notes/create", ({ state, text }, request = {}) => {
  const { id, "card-id": cardId, focus = ":title", "research?": isResearch } = request;
  const card = paragraphById(state, cardId);
  // A card id that finds no card stops everything, since the note would otherwise point at a card
  // that isn't there.
  if (!mayWrite(state) || (cardId && !card)) return;
  const title = card ? cardNoteTitle(nameOfBeat(card), text) : (request.title ?? "");
  const { note, ops } = newNoteOps({
    "force-id": id,
    title: { t: title },
    "category-id": request["category-id"],
    "card-id": cardId,
  });
  // The card's `note-id` is also what keeps the card itself out of the list, through `isBareCard`.
  return {
    "document-ops": [
      ...ops,
      ...setFieldOps(card, ":note-id", note.id),
      ...(request["readme?"] ? [setReadmeOp(state, note.id)] : []),
    ],
    metrics: [["notes-created"]],
    "dispatch-after": [
      event(":document/update-doc-infos"),
      ...(request["no-select?"]
        ? []
        : [event(":notes/select", { id: note.id, focus, "research?": isResearch })]),
    ],
  };
});

// The document's infos are refreshed after the removal, as they are after a note is made.
handle(":notes/delete", ({ state }, { id }) => ({
  "document-ops": removeNoteOps(state, id),
  "dispatch-after": [event(":document/update-doc-infos")],
}));

// With null as the paragraph to follow, the empty line goes in before the note's first child.
handle(":notes/prepend-paragraph", (_, { id }) => ({
  "dispatch-after": [
    event(":insert-paragraphs-after", {
      path: childOrder(id),
      "after-paragraph-id": null,
      paragraphs: [emptyLine()],
    }),
  ],
}));

/**
 * The shared result of the handlers that change one field of a note. The note may be undefined, as
 * `noteById` is passed on without a check.
 */
const setting = (note: Parameters<typeof setFieldOps>[0], field: Keyword, value: unknown) => ({
  "document-ops": setFieldOps(note, field, value),
});

// A note without the field counts as unpinned, so its first toggle writes true.
handle(":notes/toggle-pin", ({ state }, { "note-id": id }) => {
  const note = noteById(state, id);
  return setting(note, ":pinned?", !note?.["pinned?"]);
});

handle(":notes/set-color", ({ state }, { "note-id": id, color }) =>
  setting(noteById(state, id), ":color", color),
);

// The menu's "Remove" sends null here, which takes the note out of its category.
handle(":notes/set-category", ({ state }, { "note-id": id, "category-id": categoryId }) =>
  setting(noteById(state, id), ":category-id", categoryId),
);

// The menu sends null when the note is already the README, so the same entry switches it on and
// off.
handle(":notes/set-readme", ({ state }, { "note-id": id }) => ({ "document-ops": [setReadmeOp(state, id)] }));

/**
 * Both outcomes are only descriptions, so the caller can build `create` beforehand at no cost; it
 * takes effect only when there is no id.
 */
const openOrCreate = (id: ParagraphId | undefined, create: AppEvent) => ({
  "dispatch-after": [id ? event(":notes/select", { id }) : create],
});

// The stored id is looked up among the notes first. If its note is gone, a new one is created, and
// `readme?` makes that one the README in its place.
handle(":notes/open-or-create-readme", ({ state, text }) =>
  openOrCreate(
    noteById(state, readmeId(state))?.id,
    event(":notes/create", { title: text("readme", "README"), "readme?": true, focus: ":content" }),
  ),
);

// The title is fixed and not translated, because `kindIdOf` recognises a style note by its title.
handle(":notes/open-or-create-style", ({ state }) =>
  openOrCreate(styleGuideNote(state)?.id, event(":notes/create", { title: "STYLE", focus: ":content" })),
);

// Tries an image with a place to go, then a PDF as a source. What fits neither ends in the notice
// about unsupported files, and that includes an image dropped where no paragraph can take it.
handle(":notes/drop-file", (context, { file, "mime-type": type = "", "order-path": path, ...place }) => {
  const { state } = context;
  if (!file || !mayWrite(state)) return;
  // A named paragraph comes first, and then the last one of the path if the drop was at its end.
  // An empty path has no last paragraph, so the target stays undefined.
  const target =
    place["paragraph-id"] ?? (path && place["at-end?"] ? orderIds(state, path).at(-1) : undefined);
  if (imageTypes.has(type) && path && target) {
    // Checked before the upload is prepared, so a refused image ends in a warning and goes no
    // further.
    if (isBehindView(state, path)) {
      const message = context.text("images/not-accepted", "This kind of file can't be used here.");
      return { dispatch: [briefNotice(message, { kind: ":warn" })] };
    }
    const upload = {
      "image-file": file,
      "mime-type": type,
      "order-path": path,
      "paragraph-id": target,
    };
    return { "dispatch-after": [event(":image/prep-upload", upload)] };
  }
  // Needs neither a path nor a target, because the file becomes a source instead of part of a
  // text.
  if (type === "application/pdf" && isDocumentFlavour(state))
    return { "dispatch-after": [event(":sources/upload-file", { file })] };
  return { dispatch: [unsupportedFile(context, file)] };
});

/**
 * Where the prompt leaves its answer. The event that follows the prompt carries only the note, so
 * both handlers must use this same key.
 */
const CHOSEN_TEMPLATE = ":notes/append-template-id";

// `note` is what remains of the payload without the choices. It rides along in `then`, so the next
// step still knows which note to fill.
handle(":notes/prompt-template-append", ({ text }, { choices, ...note }) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("notes/templates", "Notes templates"),
      select: { items: choices, "none-label": text("choose-one", "Choose one"), "disallow-blank?": true },
      "value-key": CHOSEN_TEMPLATE,
      then: event(":notes/append-template-into", note),
    }),
  ],
}));

// Runs once the prompt is answered. Without a chosen template there is nothing to import.
handle(":notes/append-template-into", ({ state }, note) => {
  const id = textSetting(state, CHOSEN_TEMPLATE);
  return id ? { dispatch: [event(":templates/import", { ...note, "template-id": id })] } : undefined;
});

// Turns one note into a template through a mutation. No document operations are returned, so the
// script stays as it is.
handle(":notes/save-as-template", ({ state, text, newId }, { "note-id": id }) => {
  const note = knownParagraph(state, id);
  if (!note || !state.document) return;
  // `notes` is overridden with this one id after the spread, so the copy starts from this note and
  // not from all of them. The copy returns its own `note-id`, and that one goes into the template,
  // as the old id belongs to the script.
  const { notes, "note-id": rootId } = copyDocumentWithIds(
    { document: { ...plainDocument(state.document), notes: [id] } },
    {
      "include-notes?": true,
      "allow-missing-refs?": true,
      "set-note-id?": true,
      "note-id": id,
      "template-origin-id": newId(),
      "script-id": editedScriptId(state),
      app: state.app,
    },
  );
  // A title of nothing but spaces counts as missing.
  const description = note.title?.t.trim() || text("untitled", "Untitled");
  const message = text("templates/create-failed", "Error creating template");
  return {
    mutate: [
      {
        action: action(":templates/new-notes", { description, template: { notes, "note-id": rootId } }),
        then: event(":template/created", {}),
        "on-error": errorNotice(message),
      },
    ],
  };
});
