import { event } from "@client/core/loop/events";
import { isDeskTopic } from "@client/core/records/desk-records";
import { useApp, useQuery } from "@client/core/views/view";
import { dropFiles } from "@client/shell/file-drop";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";

const flag = ":drag-import-area?";

/** Files that land here become new scripts, whatever is open. */
export function DropZone() {
  const app = useApp();
  const isOver = useOpen(flag);
  const isOnDesk = isDeskTopic(useQuery(":topic"));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the dialog of a new script takes files too
    <div
      className={classes("desk-drop-zone", isOver && "is-over")}
      onDragOver={() => isOver || app.dispatch(event(":ui/toggle-on", { flag }))}
      onDragLeave={() => app.dispatch(event(":ui/toggle-off", { flag }))}
      onDrop={dropFiles(app, true, "drop-zone")}
    >
      <Icon icon=":arrow/fat-lines-down" size={16} noColor />
      {isOnDesk
        ? app.text("desk/drop-files", "Drop files to import...")
        : app.text("desk/drop-files-new", "Drop files here to import as a new script...")}
    </div>
  );
}
