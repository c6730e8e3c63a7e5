// The formats that a window writes by itself, also without a connection.
import { editedScript, editedScriptId, type ScriptId } from "@client/core/records/script-records";
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { selectedParagraphsTrimmed } from "@client/richtext/selected-paragraphs";
import { uploadUrl } from "@client/ui/asset-url";
import { draftSnapshots, snapshotDocument, snapshotRecord } from "@features/snapshots/records";
import { lookup } from "@model/data";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { notesText, outlineText, plainTextFile, SECTION_SEPARATOR } from "@model/files/draft-text";
import type { ExportRequest } from "@model/files/export-form";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { fountainTitlePage } from "@model/files/fountain-front";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { shownPart } from "@model/merge/shown-part";
import { inTranslation } from "@model/modes/translations";
import { frontOf, type PrintFacts } from "@model/print/templates";
import { revisionOf } from "@model/snapshots/snapshots";
import { type ExportTopic, exportedDraftId } from "./export-state";
import { shownSnapshotId } from "./request";
import type { BuiltFile } from "./save-file";

/** The page of a comparison holds the deleted text too, so a snapshot is taken as it was kept. */
export function exportedDocument(state: State, topic: ExportTopic, hasPages = false): Document | undefined {
  const document =
    topic[0] === ":drafts" ? state.document : snapshotDocument(state, shownSnapshotId(state, topic));
  return document && shownPart(document, state.edit?.draft?.info?.["excerpt-config"], hasPages);
}

export const textExtension = (state: State): string => (isDocumentFlavour(state) ? "md" : "fountain");

export const imageFolder = (scriptId: ScriptId | undefined): string =>
  new URL(uploadUrl(`/scripts/${scriptId}`), window.location.href).href;

/** What stands in the exported version beside its text. */
export function printFacts(state: State, topic: ExportTopic, settings: ExportRequest, now: number) {
  const draftId = exportedDraftId(topic);
  const snapshot = snapshotRecord(state, {
    "snapshot-id": shownSnapshotId(state, topic) ?? "",
    "draft-id": draftId,
  });
  const script = editedScript(state) ?? {};
  const description = state.edit?.draft?.description;
  const editedAt = lookup(state["draft-infos"], draftId)?.["last-edited-at"];
  return {
    script,
    settings,
    now: new Date(now),
    draft: { ...(description && { description }), ...(editedAt && { "last-edited-at": editedAt }) },
    ...(snapshot && { revision: { description: snapshot.description, date: snapshot["taken-at"] } }),
    "revision-name": revisionOf(script.info?.production, draftSnapshots(state, draftId), snapshot),
  } satisfies PrintFacts;
}

/** Of a screenplay; a document has its title in the text. */
const titlePageText = (state: State, facts: PrintFacts): string =>
  isDocumentFlavour(state) ? "" : fountainTitlePage(facts.script, frontOf(facts));

export function textFile(state: State, document: Document, facts: PrintFacts): BuiltFile {
  const request = facts.settings;
  const { format, title = "" } = request;
  const selected = request["export-area"] === "selection" ? selectedParagraphsTrimmed(state) : undefined;
  const paragraphs = selected ?? orderParagraphs({ document });
  const draft = {
    document,
    "image-folder": imageFolder(editedScriptId(state)),
    "translation-id": request["translation-id"],
  };
  if (format === ":plain-text")
    return { title, format, ext: "txt", body: plainTextFile(draft, paragraphs, request.words) };
  const parts = [
    (selected ? "" : titlePageText(state, facts)) + documentToMarkdown(draft, paragraphs, request.words),
    request["include-outline?"] && outlineText(draft),
    request["include-notes?"] && notesText(draft),
  ].flatMap((part) => (part ? [part.replace(/(?<!\n)\n+$/, "")] : []));
  return {
    title,
    format: ":fountain",
    ext: textExtension(state),
    body: `${parts.join(SECTION_SEPARATOR)}\n`,
  };
}

export function fdxFile(given: Document, facts: PrintFacts): BuiltFile {
  const { title = "", "translation-id": translationId } = facts.settings;
  const { document } = inTranslation({ document: given }, translationId);
  return { title, format: ":fdx", ext: "fdx", body: fdxXml(document, facts.script, frontOf(facts)) };
}
