// Notes that the service is filling. Whatever it was stopped in shows as failed after its next start.

import type { HoldsDocument, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { firstDraftInfo, noteById, notesPath, removeDeepOps } from "@model/notes/note-ops";
import type { FirstDraftInfo } from "@model/notes/types";
import type { Operations } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import { forgetWith } from "@service/accounts/forgetting";
import { afterPublish } from "@service/drafts/publishing";
import { othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import { onStart } from "@service/requests/registry";
import { recordKind } from "@service/storage/store";
import { type Author, mayWriteIn, write } from "./writing";

declare module "@service/storage/store" {
  interface Records {
    ":unfinished-notes": {
      readonly "note-id": ParagraphId;
      readonly "draft-id": string;
      readonly "account-id": string;
      /** The same in all, to find them by. */
      readonly status: "running";
    };
  }
}

recordKind(":unfinished-notes", ["draft-id", "status"]);
forgetWith(":drafts", ":unfinished-notes", "draft-id");

const keyOf = ({ draftId }: Author, noteId: ParagraphId): string => `${draftId} ${noteId}`;

export const isBeingFilled = (author: Author, noteId: ParagraphId): boolean =>
  author.service.store.get(":unfinished-notes", keyOf(author, noteId)) !== undefined;

type Build = (state: HoldsDocument) => Operations;

export function beginFilling(author: Author, noteId: ParagraphId, build: Build): void {
  const { service, draftId, accountId } = author;
  service.store.transaction(() => {
    const record = {
      "note-id": noteId,
      "draft-id": draftId,
      "account-id": accountId,
      status: "running",
    } as const;
    service.store.put(":unfinished-notes", keyOf(author, noteId), record);
    write(author, build);
  });
}

export function endFilling(author: Author, noteId: ParagraphId, build: Build): void {
  const { store } = author.service;
  if (store.isClosed() || !isBeingFilled(author, noteId)) return;
  store.transaction(() => {
    store.remove(":unfinished-notes", keyOf(author, noteId));
    write(author, build);
  });
}

export const draftInfoOps = (state: HoldsDocument, noteId: ParagraphId, info: FirstDraftInfo): Operations =>
  setFieldOps(noteById(state, noteId), [":info", ":draft-info"], info);

function failureOps(state: HoldsDocument, noteId: ParagraphId): Operations {
  const note = noteById(state, noteId);
  const { "changing?": isChanging, ...info } = firstDraftInfo(note);
  if (info.status === ":loading")
    return draftInfoOps(state, noteId, isChanging ? { ...info, status: ":done" } : { status: ":error" });
  if (!note?.source?.["processing?"]) return [];
  const { "content-id": contentId, "source-type": type = ":file" } = note.source;
  return [
    // Half a source would be taken for the whole.
    ...removeDeepOps(state, notesPath, contentId ? [contentId] : []),
    ...setFieldOps(note, ":source", { "source-type": type, "failed?": true }),
  ];
}

export const failFilling = (author: Author, noteId: ParagraphId, cleanUp: Build = () => []): void =>
  endFilling(author, noteId, (state) => [...cleanUp(state), ...failureOps(state, noteId)]);

const waits = (note: Paragraph): boolean =>
  Boolean(note.source?.["processing?"]) || firstDraftInfo(note).status === ":loading";

// Undo brings a deleted note back as it was, when its filling has long ended for want of it.
afterPublish((service, draftId, _, operations, accountId) => {
  const author = { service, accountId, draftId };
  const left = operations
    .flatMap(([kind, params]) => (kind === ":insert-paragraphs-after" ? params.paragraphs : []))
    .filter((note) => waits(note) && !isBeingFilled(author, note.id));
  // The writer's acknowledgement goes first.
  for (const { id } of left)
    othersTurn()
      .then(() => mayWriteIn(author, id) && write(author, (state) => failureOps(state, id)))
      .catch((error: unknown) => log.error("An abandoned note could not be marked as failed", error));
});

onStart((service) => {
  for (const left of service.store.find(":unfinished-notes", "status", "running")) {
    try {
      failFilling({ service, accountId: left["account-id"], draftId: left["draft-id"] }, left["note-id"]);
    } catch (error) {
      log.error("An unfinished note could not be marked as failed", error);
    }
  }
});
