import { useApp, useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { paragraphFormat } from "@model/document/document-format";
import type { Paragraph } from "@model/document/paragraph";
import { memo } from "react";
import type { AtParagraph } from "../places";
import { offerParagraphMenu } from "./ElementMenu";
import { ParagraphBody } from "./ParagraphBody";
import type { FieldOptions } from "./ParagraphField";
import { lines, surfaceStyle } from "./paragraph-box";
import { useParagraphPointer } from "./paragraph-pointer";

type Props = AtParagraph &
  FieldOptions & {
    /** One that the open document doesn't hold: of the series bible, of a merge's result. */
    readonly paragraph?: Paragraph;
    readonly fillsWidth?: boolean;
    readonly isCompact?: boolean;
    /** Nothing stands above it. */
    readonly isFirst?: boolean;
    readonly hideReference?: boolean;
    readonly className?: string;
  };

/** A paragraph in its format outside the page: in a note, the stash or a preview. */
export const ParagraphBlock = memo(function ParagraphBlock({
  id,
  paragraph: given,
  className,
  isFirst = false,
  ...props
}: Props) {
  const app = useApp();
  const surface = useQuery(":page/surface");
  const own = useQuery(":paragraph-raw", id);
  const extraClass = useQuery(":paragraph/edit-info", id)?.["extra-class"];
  const pointer = useParagraphPointer({ id, orderPath: props.orderPath });
  const isItemOne = useQuery(":page/begins-list?", id, true);
  const paragraph = given ?? own;
  if (!paragraph) return null;
  // As on the page.
  const beginsList = isItemOne && !isFirst && !paragraph["indent-level"];
  const { isStatic } = props;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu key sends the same event from the text
    <div
      id={isStatic ? undefined : `p${id}`}
      data-paragraph-id={isStatic ? undefined : id}
      className={classes("paragraph", className, extraClass)}
      style={{
        ...surfaceStyle(surface),
        paddingTop: lines(beginsList ? 1 : (paragraphFormat(surface.format, paragraph).top ?? 0)),
      }}
      onContextMenu={
        isStatic ? undefined : (click) => offerParagraphMenu(app, { id, orderPath: props.orderPath }, click)
      }
      {...(!isStatic && pointer)}
    >
      <ParagraphBody isReadOnly={isStatic || !surface.isEditable} {...props} paragraph={paragraph} />
    </div>
  );
});
