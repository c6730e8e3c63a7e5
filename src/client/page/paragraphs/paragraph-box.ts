import { classes } from "@client/ui/styles/colors";
import { normalizeHexColor } from "@model/document/colors";
import { isMirrored } from "@model/document/direction";
import { paragraphFormat } from "@model/document/document-format";
import { type Alignment, type ElementFormat, listKinds } from "@model/document/element-kinds";
import { charsPerLine, editorCharsPerLine, lineWidthChars } from "@model/document/lines/paragraph-lines";
import type { Paragraph } from "@model/document/paragraph";
import type { CSSProperties } from "react";
import type { Surface } from "../queries";

/** Ten characters to the inch at 12 points: the grid on which the model counts and measures. */
export const CHAR_EM = 0.6;
const EM_PER_CM = 96 / 2.54 / 16;

/** Where a paragraph's text stands in its line, and how it looks. */
type ParagraphBox = {
  readonly format: ElementFormat;
  /** In pixels, from the side on which the text begins. */
  readonly indent: number;
  /** That side is the right one. */
  readonly isMirrored: boolean;
  readonly className: string | undefined;
  readonly style: CSSProperties;
};

/** Without one it begins where its letters do: Arabic on the right. */
const alignmentClass = (align: Alignment | null | undefined): string | undefined =>
  align === ":right" ? "tr" : align === ":center" ? "tc" : undefined;

/** Once its format has become marks of the text, a paragraph shows those alone, so that they can be taken off. */
const styleClasses = (format: ElementFormat) =>
  classes(
    format["upper-case?"] && "ttu",
    format["bold?"] && "bold",
    format["italic?"] && "i",
    format["underline?"] && "paragraph-underlined",
    format["strike?"] && "paragraph-struck",
  );

/** The widths are those at which the model wraps, so that lines on the screen are the lines it counts. */
export function paragraphBox(
  paragraph: Paragraph,
  surface: Surface,
  text = paragraph.content?.t,
): ParagraphBox {
  const { layout, fontSize, isProportional } = surface;
  const format = paragraphFormat(surface.format, paragraph);
  const { "size-factor": size = 1, "indent-first": first = 0, indent = 0 } = format;
  const narrowChars = surface.isDocument || layout?.["no-squish?"] ? layout?.["narrow-max-chars"] : undefined;
  const squish = narrowChars ? (layout?.["squish-ratio"] ?? 1) : 1;
  const view = narrowChars
    ? { ...surface.format, "editor-info": { "max-chars": narrowChars, "squish-ratio": squish } }
    : surface.format;
  const chars = (narrowChars ? editorCharsPerLine : charsPerLine)(paragraph, view);
  const level = listKinds.has(paragraph.kind) ? (paragraph["indent-level"] ?? 0) : 0;
  const char = CHAR_EM * fontSize;
  const isPlain = paragraph["formatted?"];
  const isChanged = (paragraph.ins || paragraph.del) && !paragraph["un-marked?"];
  return {
    format,
    isMirrored: isMirrored(text, format.align),
    indent: (Math.ceil(squish * indent) + level * indent * squish) * char,
    className: classes(
      "paragraph-box",
      alignmentClass(format.align),
      !isPlain && styleClasses(format),
      listKinds.has(paragraph.kind) && `paragraph-${paragraph.kind.slice(1)}`,
      (paragraph.kind === ":quote" || paragraph.kind === ":image") && "paragraph-muted",
      paragraph.kind === ":list-check" && paragraph["checked?"] && "paragraph-done",
    ),
    style: {
      // The tenth of a character absorbs the rounding of glyph positions.
      width: isProportional ? lineWidthChars(chars, paragraph, view) * char : `${chars + 0.1}ch`,
      lineHeight: `${(format["line-height"] ?? 1) * size * surface.lineHeight}px`,
      fontSize: size === 1 ? undefined : `${size}em`,
      textIndent: first === 0 ? undefined : isProportional ? first * EM_PER_CM * fontSize : `${first}ch`,
      color: isPlain || isChanged ? undefined : normalizeHexColor(format["text-color"]),
    },
  };
}

/** What the style sheet needs of the page, in pixels. */
export function surfaceStyle({ fontSize, lineHeight, layout, format }: Surface): CSSProperties {
  const variables = {
    "--text-size": fontSize,
    "--char": CHAR_EM * fontSize,
    "--page-line-height": lineHeight,
    "--page-width": layout?.page.width ?? 0,
    "--text-width": layout?.page["text-width"] ?? format.page["max-chars"] * CHAR_EM * fontSize,
    "--margin-left": layout?.["gutter-left"].width ?? 0,
  };
  return Object.fromEntries(Object.entries(variables).map(([name, value]) => [name, `${value}px`]));
}

/** A length of so many lines of the page. */
export const lines = (count: number): string => `calc(${count} * var(--page-line-height))`;
