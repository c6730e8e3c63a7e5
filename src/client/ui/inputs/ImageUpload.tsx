import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { DragEvent, ReactNode } from "react";
import { type Receiver, withEntries } from "../buttons/action";
import { useInstanceId } from "../instance";
import { keepDrag, staysInside } from "../lists/drags";
import { useOpen } from "../overlays/open-flag";
import { Tooltip, type TooltipOptions } from "../overlays/Tooltip";
import { classes } from "../styles/colors";

type ImageUploadProps = {
  /** An event gets the file as `file`. */
  readonly onUpload: Receiver<[file: File]>;
  readonly children: ReactNode | ((zone: { readonly isDragging: boolean }) => ReactNode);
  readonly id?: string | undefined;
  readonly accept?: string | undefined;
  readonly disabled?: boolean | undefined;
  /** Files are only chosen here. What is dropped goes on to the frame around, which has to take it. */
  readonly noDrop?: boolean | undefined;
  readonly className?: string | undefined;
  readonly dragOverClass?: string | undefined;
  readonly dragOutClass?: string | undefined;
  readonly title?: string | undefined;
  readonly "aria-label"?: string | undefined;
  readonly tooltip?: string | TooltipOptions | undefined;
};

/** What a file dialog would let through: types, kinds such as "image/*" and endings. */
const isAccepted = (file: File, accept: string): boolean =>
  accept
    .toLowerCase()
    .split(/\s*,\s*/)
    .some((kind) =>
      kind.startsWith(".")
        ? file.name.toLowerCase().endsWith(kind)
        : kind.endsWith("/*")
          ? file.type.startsWith(kind.slice(0, -1))
          : file.type === kind,
    );

/** Makes its content a place where an image is dropped, or chosen after a click. */
export function ImageUpload(props: ImageUploadProps) {
  const { accept = "image/png,image/gif,image/jpeg", children, disabled, onUpload, tooltip } = props;
  const { dispatch, text } = useApp();
  const own = useInstanceId();
  const id = props.id ?? `image-upload-${own}`;
  const flag = [":images/image-upload-dragging-over?", id];
  const isDragging = useOpen(flag);

  const upload = (file: File) =>
    typeof onUpload === "function" ? onUpload(file) : dispatch(withEntries(onUpload, { file }));
  const hover = (drag: DragEvent) => {
    keepDrag(drag);
    // Without this the browser would open the file in place of the page.
    if (disabled) drag.dataTransfer.dropEffect = "none";
    else if (!isDragging) dispatch(event(":ui/toggle-on", { flag }));
  };
  const leave = (drag: DragEvent) => {
    keepDrag(drag);
    if (isDragging && !staysInside(drag)) dispatch(event(":ui/toggle-off", { flag }));
  };
  const drop = (drag: DragEvent) => {
    keepDrag(drag);
    if (disabled) return;
    dispatch(event(":ui/toggle-off", { flag }));
    const files = [...drag.dataTransfer.files];
    const image = files.find((file) => isAccepted(file, accept));
    if (image) upload(image);
    else if (files.length > 0) {
      const message = text("images/not-accepted", "This kind of file can't be used here.");
      dispatch(event(":notifications/show", { kind: ":warn", message, "disappear-after": 3000 }));
    }
  };

  const drops = { onDragEnter: hover, onDragOver: hover, onDragLeave: leave, onDrop: drop };

  const zone = (
    <label
      htmlFor={id}
      title={props.title}
      className={classes(
        "image-upload",
        props.className,
        props.dragOverClass && (isDragging ? props.dragOverClass : props.dragOutClass),
      )}
      {...(!props.noDrop && drops)}
    >
      <input
        id={id}
        type="file"
        accept={accept}
        disabled={disabled}
        aria-label={props["aria-label"]}
        onChange={({ target }) => {
          const file = target.files?.[0];
          if (file) upload(file);
          // The same file can be chosen again, as after an upload that failed.
          target.value = "";
        }}
      />
      {typeof children === "function" ? children({ isDragging }) : children}
    </label>
  );
  if (!tooltip) return zone;
  return <Tooltip {...(typeof tooltip === "string" ? { label: tooltip } : tooltip)}>{zone}</Tooltip>;
}
