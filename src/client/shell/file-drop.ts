import { event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import type { DragEvent } from "react";

declare module "@client/core/loop/events" {
  interface Events {
    /** Files are over the window; with `leave?` they have gone. */
    ":paragraphs/drag-over-file": { readonly "leave?"?: boolean };
  }
}

export const hasFiles = (drag: DragEvent): boolean => drag.dataTransfer.types.includes("Files");

/** A drop handler for an area of the window; a file that isn't taken must not replace the page either. */
export const dropFiles =
  ({ dispatch }: Pick<App, "dispatch">, accepts: boolean, target?: string) =>
  (drop: DragEvent): void => {
    drop.preventDefault();
    drop.stopPropagation();
    dispatch(
      event(":import/drop-files", {
        "ok?": accepts && hasFiles(drop),
        files: [...drop.dataTransfer.files],
        ...(target !== undefined && { target }),
      }),
    );
  };
