// How prose looks in another program or on paper, where none of the screen's styles are.
import { type Dict, type Keyword, lookup } from "@model/data";
import { colorToHex6 } from "./colors";
import { documentElementTable, type ElementFormat } from "./element-kinds";
import { heldSpaces } from "./lines/wrap-lines";
import type { Paragraph } from "./paragraph";
import type { Marks, RichText } from "./rich-text";

type WithElements = {
  /** What the writer has set for the kinds of the document. */
  readonly elements: Dict<Keyword, ElementFormat> | undefined;
};

const LINE_PT = 16;

/** How a paragraph differs from the usual look of its kind. */
export function layoutOf({ elements }: WithElements, paragraph: Paragraph) {
  const { kind, format, content } = paragraph;
  const usual = lookup(documentElementTable, kind)?.format;
  const chosen: ElementFormat = { ...lookup(elements, kind), ...format };
  const [align, lines, top] = [chosen.align?.slice(1), chosen["line-height"], chosen.top];
  // Screenplays count characters.
  const indentCm = (usual && chosen["indent-first"]) || 0;
  const hasLineBreaks = content?.t.includes("\n");
  return {
    align: align === "center" || align === "right" ? align : undefined,
    firstLineCm: (!hasLineBreaks && indentCm) || undefined,
    /** On the page each of the lines begins like the first one. Where the first one hangs, the others are set in. */
    leftCm: (hasLineBreaks ? indentCm : Math.max(0, -indentCm)) || undefined,
    /** The space above, such as that between two scenes of a novel. */
    topPt: usual && top !== undefined && top !== usual.top ? top * LINE_PT : undefined,
    lineHeight: lines === usual?.["line-height"] ? undefined : lines,
    startsPage: Boolean(chosen["page-break?"]),
    /** Of a heading whose marks alone say what is bold, since somebody has taken that off some of it. */
    isLight: Boolean(usual?.["bold?"] && paragraph["formatted?"]),
  } as const;
}

/** Other programs know nothing of the spaces at which no line may end. */
export function withHeldSpaces(content: RichText): RichText {
  const letters = content.t.split("");
  for (const at of heldSpaces(content.t)) letters[at] = "\u00a0";
  return { ...content, t: letters.join("") };
}

/** The colours of a text and of what lies behind it. */
export const colorsOf = (marks: Marks) => ({
  ink: colorToHex6(marks["text-color"]),
  ground: colorToHex6(marks.highlight === true ? "yellow" : marks.highlight, 10),
});
