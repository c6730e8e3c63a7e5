import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PageBreak } from "@client/page/PageBreak";
import { IndentGutter } from "@client/page/paragraphs/IndentGutter";
import { ParagraphField } from "@client/page/paragraphs/ParagraphField";
import { lines, paragraphBox } from "@client/page/paragraphs/paragraph-box";
import { useParagraphPointer } from "@client/page/paragraphs/paragraph-pointer";
import { type AtParagraph, placeOnPage } from "@client/page/places";
import { classes } from "@client/ui/styles/colors";
import { linesAbove } from "@model/document/lines/paginate-paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { isTranslatable, translationField } from "@model/modes/translations";
import { type CSSProperties, memo, useMemo } from "react";

/** A paragraph's text in the chosen translation, in the paragraph's format and level with the original or below it. */
const TranslatedParagraph = memo(function TranslatedParagraph({ id, orderPath }: AtParagraph) {
  const translationId = useQuery(":translation-mode/translation-id") ?? "";
  const field = useMemo(() => translationField(translationId), [translationId]);
  const surface = useQuery(":page/surface");
  const paragraph = useQuery(":paragraph-raw", id);
  const [entry] = useQuery(":analysis/page-entries", id);
  const isFirst = useQuery(":page/first-id") === id;
  const beginsList = useQuery(":page/begins-list?", id, useQuery(":page/analysed?"));
  const isBeside = useQuery(":page/columns?");
  const { dispatch } = useApp();
  const { onMouseDownCapture } = useParagraphPointer({ id, orderPath });
  if (!paragraph) return null;
  const breakBefore = isBeside && entry?.offset === 0 ? entry : undefined;
  const { t: translated } = fieldValue(paragraph, field);
  const { format, indent, isMirrored, className, style } = paragraphBox(paragraph, surface, translated);
  const usualTop = beginsList && !paragraph["indent-level"] ? 1 : linesAbove(format, surface.isDocument);
  const top = isFirst || breakBefore || !isBeside ? 0 : usualTop;
  // Safe: the types of React don't know the variables of style sheets.
  const row = { "--indent": `${indent}px`, paddingTop: lines(format["padding-top"] ?? 0) } as CSSProperties;
  return (
    <div
      data-paragraph-id={id}
      data-field-area={field.join(" ")}
      className="paragraph is-translation"
      style={{ paddingTop: lines(top) }}
      // Where nothing can be written, no other text may take the words either.
      onMouseDownCapture={
        isTranslatable(paragraph) ? onMouseDownCapture : () => dispatch(event(":focus/blur"))
      }
    >
      {breakBefore && <PageBreak entry={breakBefore} />}
      {isTranslatable(paragraph) && (
        <div className={classes("paragraph-row", isMirrored && "is-mirrored")} style={row}>
          {indent > 0 && (
            <IndentGutter isReadOnly paragraph={paragraph} width={indent} lineHeight={style.lineHeight} />
          )}
          <div className={className} style={style}>
            <ParagraphField
              orderPath={orderPath}
              paragraph={paragraph}
              field={field}
              placeholder="…"
              isReadOnly={!surface.isEditable}
            />
          </div>
        </div>
      )}
    </div>
  );
});

placeOnPage("translation", TranslatedParagraph);
