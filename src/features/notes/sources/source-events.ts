/*
 * Handles the import of sources from files and from the reference library, and what can be done
 * with a source afterwards. An import gets its id before the request is sent and stands in a
 * shared waiting list until it is accepted, started or failed; the helpers that add and remove
 * entries also serve the link imports. The later handlers announce a finished import, correct a
 * cited work and bring highlights into the note. Handlers only return effects and never change the
 * state themselves.
 */
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { type Action, action } from "@client/core/records/mutations";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { getIn, lookup } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import { orderParagraphs, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { citedWorkOps } from "@model/notes/cited-works";
import { isSourceContent, noteById, notesPath } from "@model/notes/note-ops";
import { importedHighlights, importHighlightsOps } from "@model/notes/quotations";
import { correctedWork } from "@model/notes/source-work";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { briefNotice, researchNoteId } from "../state";

export type OfSource = { readonly "source-id": ParagraphId };
type Upload = OfSource & { readonly "draft-id": string | undefined; readonly filename: string };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":sources/upload": (upload: Upload) => object;
    ":sources/import-zotero-item": (upload: Upload & { readonly "zotero-key": string }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":sources/upload-file": { readonly file: File };
    ":sources/upload-accepted": OfSource;
    /** The reason comes with a file that could not be read, the other with a request that was refused. */
    ":sources/upload-failed": OfSource & { readonly reason?: string; readonly "mutation/error"?: string };
    /** The source's note is in the draft. It may come before the answer to the upload. */
    ":sources/import-started": OfSource;
    ":sources/source-import-finished": OfSource;
    /** Opens the picker of the library's PDF attachments. */
    ":sources/import-zotero": null;
    ":sources/import-zotero-item": { readonly key: string };
    /** Corrects who made a source or when, wherever it is cited. */
    ":sources/correct-work": {
      readonly "source-content-id": ParagraphId;
      readonly author?: string;
      readonly year?: string;
    };
    ":sources/import-highlights": { readonly "source-content-id": ParagraphId };
  }
}

export const ATTACHMENT_PICKER = closesWithScreen(":sources/import-zotero?");

/**
 * The same place that importsOf reads through the typed state, so the two must change together.
 */
const importingPath = [":edit", ":notes", ":sources-importing"] as const;
const importsOf = (state: State) => state.edit?.notes?.["sources-importing"] ?? [];

/**
 * Writes the whole list, computed from the state it is given. Two such effects built from the same
 * state would not add up, so a handler should build only one.
 */
export const awaitImport = (state: State, id: ParagraphId, name: string): Effects => ({
  "apply-ops": [setAt(importingPath, [...importsOf(state), { id, name }])],
});

/**
 * An id that is undefined or no longer listed leaves the entries as they are. Several events may
 * therefore end the same wait, in either order.
 */
export const endWaiting = (state: State, id: ParagraphId | undefined): Effects => ({
  "apply-ops": [
    setAt(
      importingPath,
      importsOf(state).filter((other) => other.id !== id),
    ),
  ],
});

/**
 * Ends the wait and, if research mode is open on a note, adds the new source to that session. With
 * research mode closed only the list changes.
 */
export const importStarted = (state: State, id: ParagraphId): Effects =>
  mergeEffects(endWaiting(state, id), {
    "dispatch-after": researchNoteId(state)
      ? [event(":research-mode/append-to-session", { "note-id": id })]
      : [],
  });

/**
 * Common to both kinds of import; the caller supplies the action, and a file only if there is one
 * to send. One new id goes into the waiting entry, the action and both answer events, which is how
 * an answer finds its entry.
 */
function uploading(
  context: HandlerContext,
  filename: string,
  asked: (upload: Upload) => Action,
  file?: File,
): Effects {
  const { state, text, newId } = context;
  const source = { "source-id": newId() };
  return mergeEffects(awaitImport(state, source["source-id"], filename), {
    mutate: [
      {
        action: asked({ ...source, "draft-id": state.edit?.draft?.id, filename }),
        file,
        then: event(":sources/upload-accepted", source),
        "on-error": event(":sources/upload-failed", source),
      },
    ],
    dispatch: [uploadNotice(text("sources/uploading", "File uploading"), "⬆️")],
  });
}

/**
 * All upload notices share one notification id, so the "processing" notice belongs to the same
 * notification as the "uploading" one before it.
 */
const uploadNotice = (message: string, emoji?: string) =>
  briefNotice(message, { "notification-id": ":sources/upload", "flash?": true, emoji });

// The spread keeps all effects of the upload, since uploading returns no metrics that this key
// could overwrite.
handle(":sources/upload-file", (context, { file }) => ({
  ...uploading(context, file.name, (upload) => action(":sources/upload", upload), file),
  metrics: [["sources--import", { from: ":file" }]],
}));

// The note may have started before this answer comes. The entry is then gone already, and only the
// notice has an effect.
handle(":sources/upload-accepted", ({ state, text }, { "source-id": id }) =>
  mergeEffects(endWaiting(state, id), {
    dispatch: [uploadNotice(text("sources/processing", "File is being processed"))],
  }),
);

handle(":sources/import-started", ({ state }, { "source-id": id }) => importStarted(state, id));

/** Why an import failed about which the service said nothing. */
export const lineFailure = ({ state, text }: HandlerContext): string | undefined =>
  isChannelConnected(state)
    ? undefined
    : text("errors/unreachable", "The service can't be reached. Please check your connection and try again.");

// The reason for an unreadable file comes first, then the error of the refused request, then a
// lost connection. If none applies, the general sentence stands alone as the message.
handle(":sources/upload-failed", (context, failure) => {
  const { state, text } = context;
  const failed = text("sources/failed", "Source import has failed.");
  const reason = failure.reason ?? failure["mutation/error"] ?? lineFailure(context);
  const support = {
    label: text("contact-support", "Contact Support"),
    event: event(":export-dialog/contact-support"),
    "ok?": true,
  };
  const notice = event(":notifications/show", {
    kind: ":error",
    ...(reason ? { title: failed, message: reason } : { message: failed }),
    button: support,
  });
  return mergeEffects(endWaiting(state, failure["source-id"]), { dispatch: [notice] });
});

// No notice while the notes tab is open in the sidebar.
handle(":sources/source-import-finished", ({ state, text }, { "source-id": id }) => {
  if (state.edit?.sidebar?.tab === ":notes") return;
  const button = { label: text("sources/open-note", "Open note"), event: event(":notes/select", { id }) };
  const message = text("sources/imported", "Source has been imported.");
  return { dispatch: [event(":notifications/show", { kind: ":info", message, button })] };
});

// Without a connected library account there is nothing to pick from, so the account settings open
// instead.
handle(":sources/import-zotero", ({ state }) => ({
  metrics: [["sources--import", { from: ":zotero" }]],
  dispatch: state["current-account/zotero"]
    ? [event(":focus/blur"), event(":ui/toggle-on", { flag: ATTACHMENT_PICKER })]
    : [event(":settings/open", { tab: ":account/zotero", "open?": true })],
}));

// The picker closes in both cases, whether the attachment is new or was imported before.
handle(":sources/import-zotero-item", (context, { key }) => {
  const { state, text } = context;
  const close = { "dispatch-after": [event(":ui/toggle-off", { flag: ATTACHMENT_PICKER })] };
  // Looks for the content paragraph that holds the same attachment key. The button further down
  // opens its "source-id", which is the note that the content belongs to, not the content itself.
  const earlier = orderParagraphs(state, notesPath).find(
    (note) => isSourceContent(note) && getIn(note["zotero-item"], [":key"]) === key,
  );
  if (earlier) {
    const button = {
      label: text("open", "Open"),
      event: event(":notes/select", { id: earlier["source-id"] }),
    };
    const message = text("sources/already-imported", "Source already imported");
    return { ...close, dispatch: [briefNotice(message, { kind: ":warn", "disappear-after": 5000, button })] };
  }
  // An item that is not in the loaded library is listed under its key.
  const filename = lookup(state["zotero/items"], key)?.data.filename ?? key;
  const asked = (upload: Upload) => action(":sources/import-zotero-item", { ...upload, "zotero-key": key });
  return mergeEffects(close, uploading(context, filename, asked));
});

// The event names the content paragraph, but the change is made by work id across the cited works,
// so each citation of that work is considered. For a work with another id the callback gives false
// instead of a corrected work.
handle(":sources/correct-work", ({ state }, { "source-content-id": id, ...typed }) => {
  const sourceWork = getIn(noteById(state, id)?.metadata, [":csljson"]);
  return {
    "document-ops": citedWorkOps(
      state,
      (workId, work) => workId === textAt(sourceWork, ":id") && correctedWork(work, typed),
    ),
  };
});

// Starts from the content paragraph and follows its "source-id" to the note that receives the
// quotations. If either is missing there are no operations, and the user gets a notice instead.
handle(":sources/import-highlights", ({ state, text }, { "source-content-id": id }) => {
  const source = noteById(state, id);
  const note = noteById(state, source?.["source-id"]);
  const operations = source && note ? importHighlightsOps(state, source, note.id) : [];
  if (note && operations.length > 0) {
    // The operations are applied here only to foresee the result; the real change is the
    // "document-ops" effect below. The first quotation in that result which the present state
    // lacks is the one to show. If the note has A and B and the operations add C, the list is A,
    // B, C and C gets the focus.
    const imported = importedHighlights(applyDocumentOperations(state, operations), note.id);
    const added = imported.find(({ id: quotation }) => !paragraphById(state, quotation));
    const show = { id: note.id, focus: ":none", "focus-paragraph-id": added?.id } as const;
    // If the operations add no new quotation, they still take effect but no note is selected.
    return {
      "document-ops": operations,
      metrics: [["sources--highlights"]],
      dispatch: eventList(added && event(":notes/select", show)),
    };
  }
  // With nothing to add, quotations already in the note mean that it is up to date. Otherwise no
  // highlights were found, which is shown as a warning; a missing note ends up here too.
  const isUpToDate = note && importedHighlights(state, note.id).length > 0;
  const notice = isUpToDate
    ? briefNotice(text("sources/highlights-up-to-date", "All highlights are in the note already"))
    : briefNotice(text("sources/no-highlights", "No highlighted text found"), { kind: ":warn" });
  return { dispatch: [notice] };
});
