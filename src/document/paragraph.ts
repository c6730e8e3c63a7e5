import type { Dict, Id, Keyword, ValueSet } from "../data";
import type { ParagraphId, RichText } from "./rich-text";

/** The state path of a vector of paragraph ids, such as `[":document", ":paragraph-order"]`. */
export type OrderPath = readonly (string | number)[];

export const mainOrder = [":document", ":paragraph-order"] as const satisfies OrderPath;

/** A page or scene number as it was locked. */
export type NumberRecord = { readonly [key: string]: unknown };

/** A line of a script, a note, a stash item, a beat: everything that the document's one map of paragraphs holds. */
export type Paragraph = {
  readonly id: ParagraphId;
  readonly kind: Keyword;
  readonly content?: RichText;
  readonly character?: RichText;
  readonly "right-content"?: RichText;
  readonly "right-character"?: RichText;
  readonly title?: RichText;
  readonly format?: { readonly [key: string]: unknown };
  readonly "paragraph-order"?: readonly ParagraphId[];
  readonly alts?: readonly ParagraphId[];
  readonly "alt?"?: boolean;
  readonly "indent-level"?: number;
  readonly "checked?"?: boolean;
  readonly "scene-number"?: NumberRecord;
  readonly "temp-scene-number"?: NumberRecord;
  readonly "locked-page"?: NumberRecord;
  readonly "beat-id"?: ParagraphId;
};

export type Document = {
  readonly paragraphs: Dict<ParagraphId, Paragraph>;
  readonly "paragraph-order": readonly ParagraphId[];
  readonly notes?: readonly ParagraphId[];
  readonly stash?: readonly ParagraphId[];
  readonly footnotes?: readonly ParagraphId[];
  readonly cards?: ValueSet<ParagraphId>;
  readonly outline?: { readonly [key: string]: unknown };
  readonly format?: { readonly [key: string]: unknown };
  readonly "custom-elements"?: Dict<Keyword, unknown>;
};

export type DraftId = Id<"draft">;
