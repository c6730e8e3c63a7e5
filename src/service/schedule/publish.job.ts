import { defineJob } from "@engines/jobs/define-job";
import { decode, encode } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import type { DocumentOperation } from "@model/operations/types";
import { renamedElementsOps } from "@model/production/renamed-elements";
import { type Publication, publishOps } from "@model/schedule/publishing/publish";
import { setsOfOtherScripts } from "@model/schedule/publishing/resources";

export type Publishing = {
  readonly schedule: Document;
  readonly publication: Publication;
  /** The script as it was published last. */
  readonly before: Document | undefined;
};

export type Published = {
  /** What the script itself gets, so that what it calls by another name stays the same. */
  readonly renaming: readonly DocumentOperation[];
  /** None for a script without scenes. */
  readonly ops?: readonly DocumentOperation[] | undefined;
};

export default defineJob((encoded: string): string => {
  // Safe: the service has just encoded it.
  const { schedule, publication, before } = decode(encoded) as Publishing;
  const { script, tags, version } = publication;
  const state = { document: script };
  const shared = setsOfOtherScripts({ document: schedule }, version["script-id"]);
  const renaming = before
    ? exactOperations(state, renamedElementsOps({ document: before }, state, tags, shared))
    : [];
  const renamed = applyDocumentOperations(state, renaming).document;
  const published: Published = { renaming, ops: publishOps(schedule, { ...publication, script: renamed }) };
  return encode(published);
});
