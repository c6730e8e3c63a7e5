import { useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { caseLanguageIn } from "@model/document/case-language";
import { saysContinued } from "@model/document/lines/page-seams";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { scriptWords } from "@model/document/script-words";
import type { CSSProperties, ReactNode } from "react";
import { CitationParagraph } from "./CitationParagraph";
import { Columns, DualDialogue } from "./DualDialogue";
import { ImageParagraph } from "./ImageParagraph";
import { IndentGutter } from "./IndentGutter";
import { LINE_DEBUG, LineDebug } from "./LineDebug";
import { type FieldOptions, ParagraphField } from "./ParagraphField";
import { lines, paragraphBox } from "./paragraph-box";

const headingLevels: ReadonlyMap<string, number> = new Map([
  [":title", 1],
  [":heading-1", 1],
  [":heading-2", 2],
  [":heading-3", 3],
  [":heading-4", 4],
  [":scene", 2],
]);

const headingRole = (kind: string) =>
  headingLevels.has(kind) && { role: "heading", "aria-level": headingLevels.get(kind) };

/** Follows the name of somebody who goes on speaking, unless the writer has typed it. */
function Continued({ id, content }: Paragraph) {
  const goesOn = useQuery(":analysis/paragraph", id)?.["contd?"];
  const { contd } = scriptWords[useQuery(":document/script-language")];
  if (!goesOn || saysContinued(content?.t ?? "")) return null;
  return <span className="cue-continued">{` (${contd})`}</span>;
}

type Props = FieldOptions & {
  readonly orderPath: OrderPath;
  readonly paragraph: Paragraph;
  readonly pages?: readonly PageEntry[];
  /** The text takes the room that there is, not the width of its lines on paper. */
  readonly fillsWidth?: boolean;
  /** Halves the indent. */
  readonly isCompact?: boolean;
  /** A citation shows its pages only. */
  readonly hideReference?: boolean;
  /** What stands beside the text. */
  readonly children?: ReactNode;
};

/** A paragraph's line: the indent and the text in its format. */
export function ParagraphBody({ pages, fillsWidth, isCompact, hideReference, children, ...field }: Props) {
  const { paragraph, isReadOnly, isStatic } = field;
  const { id, kind } = paragraph;
  const surface = useQuery(":page/surface");
  const isDebugging = useQuery(":ui/toggled?", LINE_DEBUG);
  const { format, className, style, ...box } = paragraphBox(paragraph, surface);
  const indent = isCompact ? box.indent / 2 : box.indent;
  const { "padding-top": above = 0, "padding-bottom": below = 0 } = format;
  const marksContinued = kind === ":character" && lookup(surface.format.elements, kind)?.["auto-contd?"];
  const border = kind === ":quote" ? ":quote" : format.border?.left?.color;
  const row = {
    "--indent": `${indent}px`,
    "--first-line": style.lineHeight,
    ...(fillsWidth && { "--text-width": "100%" }),
    paddingBlock: above || below ? `${lines(above)} ${lines(below)}` : undefined,
  };
  return (
    <div
      className={classes(
        "paragraph-row",
        box.isMirrored && "is-mirrored",
        border && `has-border border-${border.slice(1)}`,
        kind === ":quote" && paragraph.format?.top === 0 && "is-verse",
      )}
      style={row as CSSProperties}
    >
      {indent > 0 && (
        <IndentGutter
          paragraph={paragraph}
          isReadOnly={isReadOnly}
          width={indent}
          lineHeight={style.lineHeight}
        />
      )}
      <div
        id={isStatic ? undefined : `p${id}-text`}
        {...headingRole(kind)}
        lang={caseLanguageIn(paragraph, surface.format.language)}
        className={classes(className, marksContinued && "is-cue")}
        style={fillsWidth ? { ...style, width: undefined, flexGrow: 1 } : style}
      >
        {kind === ":image" && (
          <ImageParagraph orderPath={field.orderPath} paragraph={paragraph} isReadOnly={isReadOnly} />
        )}
        {kind === ":citation" ? (
          <CitationParagraph {...field} hideReference={hideReference} />
        ) : kind === ":dual" ? (
          <DualDialogue {...field} pages={pages} />
        ) : format["columns?"] ? (
          <Columns {...field} pages={pages} />
        ) : (
          <ParagraphField {...field} pages={pages} />
        )}
        {marksContinued && <Continued {...paragraph} />}
        {isDebugging && <LineDebug paragraph={paragraph} />}
      </div>
      {children}
    </div>
  );
}
