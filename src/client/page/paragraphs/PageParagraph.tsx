import { useApp, useQuery } from "@client/core/views/view";
import { caretCoordsAtOffset } from "@client/richtext/text-offsets";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { paragraphFormat } from "@model/document/document-format";
import { linesAbove } from "@model/document/lines/paginate-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { formatSceneNumber, isNumberedScene } from "@model/document/screenplay/scene-number";
import { memo } from "react";
import { PageBreak } from "../PageBreak";
import { type AtParagraph, placedOnPage } from "../places";
import { ElementIcon, offerParagraphMenu } from "./ElementMenu";
import { ImageDropBox } from "./ImageDropBox";
import { ParagraphBody } from "./ParagraphBody";
import { lines } from "./paragraph-box";
import { useParagraphDrops } from "./paragraph-drops";
import { useParagraphPointer } from "./paragraph-pointer";

function SceneNumbers({ paragraph }: { readonly paragraph: Paragraph }) {
  const scene = lookup(useQuery(":document/format").elements, ":scene");
  const temporary = useQuery(":page/temp-scene-number", paragraph.id);
  const own = paragraph["scene-number"];
  const number = own ?? temporary;
  if (!number) return null;
  const text = formatSceneNumber(number, scene);
  return (
    <>
      <span className={classes("scene-number", !own && "is-temporary")}>{text}</span>
      {scene?.["right-margin?"] && (
        <span className={classes("scene-number is-right", !own && "is-temporary")}>{text}</span>
      )}
    </>
  );
}

function DropCaret({ id, offset }: { readonly id: Paragraph["id"]; readonly offset: number }) {
  const [left, top] = caretCoordsAtOffset(id, offset);
  return <div className="drop-caret" style={{ left, top }} />;
}

type Props = AtParagraph & { readonly isFirst: boolean };

/** A paragraph with all that belongs to its place on the page. It asks for itself, so an edit redraws it alone. */
export const PageParagraph = memo(function PageParagraph({ isFirst, ...at }: Props) {
  const { id, orderPath } = at;
  const surface = useQuery(":page/surface");
  const app = useApp();
  const own = useQuery(":paragraph-raw", id);
  const removed = useQuery(":paragraph/with-deletions", !own && surface.showsDeletions ? id : "");
  const paragraph = own ?? removed;
  const info = useQuery(":paragraph/edit-info", id);
  const pages = useQuery(":analysis/page-entries", id);
  const beginsList = useQuery(":page/begins-list?", id, useQuery(":page/analysed?"));
  const pointer = useParagraphPointer(at);
  const { hovering, handlers: drops } = useParagraphDrops(at, surface.isDocument);
  if (!paragraph) return null;
  const breakBefore = pages[0]?.offset === 0 ? pages[0] : undefined;
  const format = paragraphFormat(surface.format, paragraph);
  const top =
    isFirst || breakBefore
      ? 0
      : beginsList && !paragraph["indent-level"]
        ? 1
        : linesAbove(format, surface.isDocument);
  const isFileOver = hovering?.kind === ":file" || Boolean(info?.["file-drag?"]);
  const hasDropBox = isFileOver || Boolean(info?.["image-drop-target?"]);
  const isMarked = !paragraph["un-marked?"] && surface.changeMarks !== ":hide";
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu key sends the same event from the text
    <div
      id={`p${id}`}
      data-paragraph-id={id}
      data-kind={paragraph.kind}
      className={classes(
        "paragraph",
        paragraph.kind === ":scene" && "page-section-scene",
        surface.isDocument && format["page-break?"] && !isFirst && "starts-page",
        info?.["extra-class"],
        paragraph.del && "changemark-del",
        isMarked && typeof paragraph.ins === "string" && `in-revision-${paragraph.ins}`,
        isMarked ? paragraph.ins && "changemark-ins" : "un-marked",
        (hovering?.kind === ":beat" || hovering?.kind === ":stash") && "is-drop-target",
        hasDropBox && "has-drop-box",
      )}
      style={{ paddingTop: lines(top) }}
      {...(own && pointer)}
      {...(own && surface.isEditable && drops)}
      onContextMenu={own && ((click) => offerParagraphMenu(app, at, click))}
    >
      {breakBefore && <PageBreak entry={breakBefore} />}
      <ParagraphBody
        orderPath={orderPath}
        paragraph={paragraph}
        pages={pages}
        isReadOnly={!surface.isEditable || !own}
        isStatic={!own}
      >
        {(isNumberedScene(paragraph) || paragraph["scene-number"]) && <SceneNumbers paragraph={paragraph} />}
        {surface.isEditable && !surface.isNarrow && <ElementIcon {...at} />}
        {placedOnPage("left-margin", at)}
        {placedOnPage("right-gutter", at)}
        {hasDropBox && <ImageDropBox {...at} isFileOver={isFileOver} />}
      </ParagraphBody>
      {hovering?.offset !== undefined && <DropCaret id={id} offset={hovering.offset} />}
    </div>
  );
});
