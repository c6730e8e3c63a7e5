import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import type { SyntheticEvent } from "react";
import type { AtParagraph } from "../places";

const keep = (pointer: SyntheticEvent) => pointer.stopPropagation();

/** At the end of the window it would lie on the toolbar. Under a dragged file nothing moves. */
const comeIntoView = (box: HTMLElement | null) => box?.scrollIntoView({ block: "nearest" });

/** Shows where a picture will go in. What is dropped on it, the paragraph takes. */
export function ImageDropBox({ id, orderPath, isFileOver }: AtParagraph & { readonly isFileOver: boolean }) {
  const { text } = useApp();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the caret where it is
    <div
      ref={isFileOver ? undefined : comeIntoView}
      className={classes("image-drop-box", isFileOver && "is-over")}
      onMouseDown={keep}
      onMouseUp={keep}
    >
      <Icon icon=":phosphor/image" size={16} />
      {text("page/drop-image", "Drop an image here")}
      <span>{text("or", "or")}</span>
      <SecondaryButton onClick={event(":image/choose", { "paragraph-id": id, "order-path": orderPath })}>
        {text("upload-image", "Upload image...")}
      </SecondaryButton>
      <IconButton
        className="ml-auto"
        icon=":phosphor/x"
        size={16}
        aria-label={text("close", "Close")}
        onClick={event(":image/close-drop-box")}
      />
    </div>
  );
}
