/*
 * Draws a button that takes files for import by drop or by click. Both ways lead to the import
 * with the same target: a click goes through the hidden file input, a drop through `dropFiles`. A
 * flag shared in the app's state marks the button while something is dragged over it.
 */
import { event } from "@client/core/loop/events";
import { isDeskTopic } from "@client/core/records/desk-records";
import { useApp, useQuery } from "@client/core/views/view";
import { dropFiles } from "@client/shell/file-drop";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { scriptExtensions } from "@model/files/import/file-names";
import { useFileDialog } from "./file-dialog";

/**
 * The handler of `:import/drop-files` turns this same flag off, since a drop brings no dragleave
 * event.
 */
const flag = ":drag-import-area?";
/**
 * Naming a target keeps the files from being put into an open document.
 */
const TARGET = "drop-zone";

/** Files that land here, or are chosen after a click, become new scripts, whatever is open. */
export function DropZone() {
  const app = useApp();
  const isOver = useOpen(flag);
  const isNarrow = useQuery(":window/narrow?");
  const isOnDesk = isDeskTopic(useQuery(":topic"));
  const { open, input } = useFileDialog({ extensions: scriptExtensions, "multiple?": true }, (files) =>
    app.dispatch(event(":import/drop-files", { "ok?": true, files, target: TARGET })),
  );
  return (
    <>
      <button
        type="button"
        className={classes("desk-drop-zone", isOver && "is-over")}
        onClick={open}
        onDragOver={() => isOver || app.dispatch(event(":ui/toggle-on", { flag }))}
        onDragLeave={() => app.dispatch(event(":ui/toggle-off", { flag }))}
        onDrop={dropFiles(app, true, TARGET)}
      >
        <Icon icon=":arrow/fat-lines-down" size={16} noColor />
        {isNarrow
          ? app.text("desk/import-files", "Import files")
          : isOnDesk
            ? app.text("desk/drop-files", "Drop files to import...")
            : app.text("desk/drop-files-new", "Drop files here to import as a new script...")}
      </button>
      {input}
    </>
  );
}
