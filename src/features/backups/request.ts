// The copy of a draft that the desktop host keeps on the writer's disk.
import type { HostMessage } from "@client/core/channels/host";
import { log } from "@client/core/errors/log";
import { displayTitle, findScript, type ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { imageFolder } from "@features/export/local-files";
import { encode } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { documentMarkdownText } from "@model/files/draft-text";
import { plainDocument } from "@model/operations/text/strip-change-marks";

export type DraftCopy = {
  readonly "draft-id": DraftId;
  readonly "script-id": ScriptId | undefined;
  readonly document: Document;
};

/** Everybody who signs in on this computer has a place of their own. */
export const backupAccount = (state: State) => ({ "account-id": state["current-account"]?.id });

/** Nothing when it fails: neither the whole copy nor a closing window may wait for it. */
function readableText(document: Document, scriptId: ScriptId | undefined): string | undefined {
  try {
    return documentMarkdownText({ document, "image-folder": imageFolder(scriptId) });
  } catch (error) {
    log.warn("editor.events.backup", "No readable copy", error);
    return undefined;
  }
}

/** With `close?` the host closes the window once the copy is on the disk. */
export function backupRequest(
  state: State,
  { "draft-id": draftId, "script-id": scriptId, document }: DraftCopy,
  options: { readonly "close?"?: boolean } = {},
): HostMessage {
  const plain = plainDocument(document);
  const script = scriptId && findScript(state, scriptId);
  const request = {
    ...backupAccount(state),
    ...options,
    "draft-id": draftId,
    title: displayTitle(script || {}, (_, english) => english),
    markdown: readableText(plain, scriptId),
    data: encode(plain),
  };
  return [":backups/create", request];
}

/** The open draft as it is on the screen, with the edits that are still on their way. */
export function openDraftCopy({ topic, document, edit }: State): DraftCopy | undefined {
  if (topic?.[0] !== ":drafts" || !document) return undefined;
  return { "draft-id": topic[1], "script-id": edit?.draft?.["script-id"], document };
}
