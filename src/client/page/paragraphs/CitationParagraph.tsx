import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { StaticText } from "@client/richtext/StaticText";
import { IconButton } from "@client/ui/buttons/IconButton";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { citationItem, citationReference } from "@model/document/citations/citations";
import { childOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import type { DragEvent, MouseEvent } from "react";

type Props = {
  readonly orderPath: OrderPath;
  readonly paragraph: Paragraph;
  readonly isReadOnly?: boolean;
  readonly hideReference?: boolean;
};

const Quoted = ({ id }: { readonly id: ParagraphId }) => (
  <StaticText content={useQuery(":paragraph-raw", id)?.content ?? emptyRichText} />
);

function Source({ paragraph, hideReference }: Props) {
  const style = useQuery(":document/format").citations?.style;
  const note = useQuery(":paragraph-raw", paragraph["source-content-id"] ?? "");
  const reference = citationReference(hideReference ? [] : citationItem(paragraph), paragraph.pages, style);
  if (reference) return <div className="citation-source">{reference}</div>;
  if (!note?.title || paragraph["zotero-item"]) return null;
  return (
    <div className="citation-source">
      <Icon icon=":cards/note" size={12} />
      <span className="truncate">
        <RichTextLine value={note.title} />
      </span>
    </div>
  );
}

function Tools({ orderPath, paragraph, isReadOnly }: Props) {
  const { text } = useApp();
  const { id, "source-content-id": sourceId } = paragraph;
  const isResearching = useQuery(":research-mode/open?");
  const mainNoteId = useQuery(":research-mode/note-id");
  const tool = (icon: IconId, label: string, click: AppEvent) => (
    <IconButton icon={icon} size={16} keepFocus tooltip={label} aria-label={label} onClick={click} />
  );
  const place = { "order-path": orderPath };
  return (
    <div className="image-menu">
      {!isReadOnly && (
        <>
          {isResearching &&
            mainNoteId &&
            mainNoteId !== orderPath[2] &&
            tool(
              ":arrow/right",
              text("citation/send", "Send to main note"),
              event(":footnotes/copy-citation", {
                "citation-id": id,
                "order-path": childOrder(mainNoteId),
                "at-end?": true,
              }),
            )}
          {tool(
            ":ui/trash",
            text("citation/remove", "Remove citation"),
            event(":citations/remove", { ...place, "paragraph-id": id }),
          )}
          {tool(
            ":ui/plus",
            text("citation/append", "Append paragraph"),
            event(":insert-kind-after", { ...place, "after-paragraph-id": id, kind: ":general" }),
          )}
        </>
      )}
      {sourceId &&
        tool(
          ":page/open",
          text("citation/go-to-source", "Go to source"),
          event(":notes/select", {
            id: sourceId,
            "focus-paragraph-id": paragraph["source-paragraph-ids"]?.[0],
          }),
        )}
    </div>
  );
}

/** Only the handle is draggable, so a drag from anywhere else starts nothing. */
function Handle({ orderPath, paragraph: { id } }: Props) {
  const { dispatch } = useApp();
  const flag = [":child-citation-drag", orderPath[2]];
  const tell = (dragged: ParagraphId | null) => {
    dispatch(event(dragged ? ":ui/toggle-on" : ":ui/toggle-off", { flag }));
    dispatch(event(":citations/drag", { "paragraph-id": dragged }));
  };
  const start = ({ dataTransfer }: DragEvent) => {
    const picture = document.getElementById("citation-icon");
    dataTransfer.setData("kst-citation", "source");
    if (picture) dataTransfer.setDragImage(picture, 0, 16);
    tell(id);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard moves a citation by cutting and pasting it
    <div className="citation-handle" draggable onDragStart={start} onDragEnd={() => tell(null)}>
      <Icon icon=":phosphor/dots-six-vertical" size={16} />
    </div>
  );
}

/** A quotation out of a source, with where it is from. It takes no caret and is selected as a whole. */
export function CitationParagraph(props: Props) {
  const { orderPath, paragraph, isReadOnly } = props;
  const { id } = paragraph;
  const { dispatch } = useApp();
  const isSelected = useQuery(":selected?", id);
  const select = ({ shiftKey, target }: MouseEvent) => {
    if (target instanceof Element && target.closest("button")) return;
    dispatch(
      shiftKey
        ? event(":selection/click", { "focus-id": id, "order-path": orderPath, offset: 0 })
        : event(":selection/one", { "paragraph-id": id, "order-path": orderPath }),
    );
  };
  return (
    // biome-ignore lint/a11y: Shift and the arrows select it as well
    <div className={classes("citation", isSelected && "is-selected")} onClick={select}>
      {!isReadOnly && <Handle {...props} />}
      {paragraph["paragraph-order"]?.map((quoted) => (
        <Quoted key={quoted} id={quoted} />
      ))}
      <Source {...props} />
      <Tools {...props} />
    </div>
  );
}
