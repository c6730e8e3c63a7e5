import { event } from "@client/core/loop/events";
import { useQuery } from "@client/core/views/view";
import { Modal } from "@client/ui/overlays/Modal";
import { NewProjectDialog } from "./projects/NewProjectDialog";
import { DeleteScriptDialog } from "./scripts/DeleteScriptDialog";
import { NewScriptDialog } from "./scripts/NewScriptDialog";

export function DeskDialogs() {
  const isNewProject = useQuery(":desk.projects/new")?.["open?"];
  const isNewScript = useQuery(":scripts/new")?.["open?"];
  const deletedId = useQuery(":scripts/delete");
  return (
    <>
      <Modal
        open={isNewProject}
        shadowEvent={event(":projects.new/cancel")}
        aria-labelledby="new-project-title"
      >
        {isNewProject && <NewProjectDialog />}
      </Modal>
      <Modal open={isNewScript} shadowEvent={event(":scripts.new/cancel")} aria-labelledby="new-script-title">
        {isNewScript && <NewScriptDialog />}
      </Modal>
      <Modal
        open={Boolean(deletedId)}
        shadowEvent={event(":scripts/request-delete", { "script-id": null })}
        role="alertdialog"
        aria-labelledby="delete-script-title"
      >
        {deletedId && <DeleteScriptDialog key={deletedId} id={deletedId} />}
      </Modal>
    </>
  );
}
