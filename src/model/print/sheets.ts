// What stands on paper, in points from the upper left corner. Whoever draws it wraps nothing and begins no page.
import type { DocumentFormat } from "@model/document/document-format";
import type { Alignment } from "@model/document/element-kinds";
import type { TemplateText } from "@model/document/lines/headers-footers";

declare module "@model/document/document-format" {
  interface PageFormat {
    readonly type?: ":letter" | ":a4" | null;
  }
}

export const LINE = 12;
export const CHAR = 7.2;

export type RunStyle = {
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly strike?: boolean;
  /** Colours are "#rrggbb". */
  readonly color?: string;
  readonly background?: string;
  readonly link?: string;
};

export type Run = RunStyle & { readonly text: string };

type Place = { readonly x: number; readonly y: number; readonly width: number };

export type PrintedLine = Place & {
  readonly kind: "line";
  readonly runs: readonly Run[];
  readonly align?: Alignment | null;
  /** Of the whole text that the line belongs to; its own without it. */
  readonly isRightToLeft?: boolean;
  /** Of the type; 12 without it. */
  readonly size?: number;
};

export type PrintedItem =
  | PrintedLine
  | (Place & { readonly kind: "box"; readonly height: number; readonly color: string })
  | (Place & { readonly kind: "picture"; readonly height: number; readonly id: string | undefined });

/** Later items lie above earlier ones. */
export type Sheet = readonly PrintedItem[];

export type Paper = {
  readonly width: number;
  readonly height: number;
  /** The text area. */
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
};

export type Print = {
  readonly title: string;
  readonly author?: string | undefined;
  readonly paper: Paper;
  readonly sheets: readonly Sheet[];
};

const paperSize = (type: unknown): readonly [width: number, height: number] =>
  type === ":a4" ? [595.28, 841.89] : [612, 792];

/** A format with more lines or characters than the paper takes gets larger paper: no word may fall off. */
export function paperOf({ page }: DocumentFormat): Paper {
  const [width, height] = paperSize(page.type);
  const textHeight = page.lines * LINE;
  const top = Math.max(4 * LINE, Math.min(6 * LINE, height - textHeight - 4 * LINE));
  const left = Math.max(0, page["margin-left"]) * CHAR;
  const [right, bottom] = [left + page["max-chars"] * CHAR, top + textHeight];
  return {
    width: Math.max(width, right + CHAR),
    height: Math.max(height, bottom + 2 * LINE),
    top,
    bottom,
    left,
    right,
  };
}

/** A line as wide as the text area. */
export const fullLine = (paper: Paper, y: number, runs: readonly Run[], align?: Alignment): PrintedLine => ({
  kind: "line",
  x: paper.left,
  y,
  width: paper.right - paper.left,
  runs,
  align,
});

export const templateStyle = (template: TemplateText | null | undefined): RunStyle => ({
  bold: Boolean(template?.["bold?"]),
  italic: Boolean(template?.["italic?"]),
  underline: Boolean(template?.["underline?"]),
});

/** The chosen part of a draft has nothing in it. The message is for the writer. */
export class NoPagesError extends Error {
  override readonly name = "NoPagesError";
  constructor(reason: string) {
    super(`There are no pages to export: ${reason}`);
  }
}
