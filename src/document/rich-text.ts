import type { Id, Keyword } from "../data";

/** What a range of text carries; null stands for the removal of a mark in a change, never in a value. */
export type Marks = {
  readonly b?: true | null;
  readonly i?: true | null;
  readonly u?: true | null;
  readonly s?: true | null;
  readonly "upper-case"?: true | null;
  readonly color?: string | null;
  readonly highlight?: string | true | null;
  readonly "text-color"?: string | null;
  readonly link?: string | null;
  readonly "paragraph-link"?: ParagraphId | null;
  readonly comment?: string | null;
  readonly ins?: string | true | null;
  readonly "ins-revision-id"?: string | null;
  readonly del?: string | true | null;
  readonly forcemark?: string | true | null;
  readonly mov?: string | true | null;
  readonly "un-changemark"?: true | null;
  readonly hidden?: true | null;
  readonly "pasted-by"?: string | null;
  readonly "prompt-id"?: string | null;
  readonly by?: string | null;
  readonly footnote?: ParagraphId | null;
  readonly mention?: string | null;
  readonly tag?: string | null;
  readonly citation?: true | null;
  readonly "fact-id"?: string | null;
  readonly "production-tagging"?: string | null;
};

/** Marks over the code units from `start` up to, not including, `end`. */
export type MarkRange = { readonly start: number; readonly end: number; readonly marks: Marks };

/** Ranges are sorted, not empty, never overlap, and never touch a range with equal marks. */
export type RichText = { readonly t: string; readonly ms?: readonly MarkRange[] };

export type ParagraphId = Id<"paragraph">;

/** A field of a paragraph that holds rich text, or the path of one inside the paragraph. */
export type Field = Keyword | readonly Keyword[];

export const emptyRichText: RichText = { t: "" };
