import { defineJob } from "@engines/jobs/define-job";
import { decode, encode } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ProductionTag } from "@model/production/types";
import { publishedScenes } from "@model/schedule/publishing/scenes";

export type Measured = { readonly document: Document; readonly tags: readonly ProductionTag[] };

export default defineJob((encoded: string): string => {
  // Safe: the service has just encoded it.
  const { document, tags } = decode(encoded) as Measured;
  return encode(publishedScenes(document, tags));
});
