import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { FormErrorList } from "@client/ui/displays/small-views";
import { useFocusOnce } from "@client/ui/instance";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { type FormEvent, type MouseEvent, useState } from "react";
import { warning } from "../desk-state";
import type { ProjectKind } from "./project-events";

export function NewProjectDialog() {
  const { dispatch, text } = useApp();
  const dialog = useQuery(":desk.projects/new");
  const [name, setName] = useState("");
  const [kind, setKind] = useState<ProjectKind>(":folder");
  const isPlumetta = useQuery(":plumetta?");
  const isStaff = useQuery(":current-account")?.["admin?"];
  const focusOnce = useFocusOnce<HTMLInputElement>();
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(
      name.trim() === ""
        ? warning(text("desk/project-needs-name", "Project needs a name"), 3000)
        : event(":projects/create", { name, kind }),
    );
  };
  const createSample = ({ altKey }: MouseEvent) => {
    if (altKey && isStaff) dispatch(event(":projects/create", { name: "Sample Series", "mando?": true }));
  };
  return (
    <form className="dialog-card" onSubmit={submit}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: a hidden shortcut for staff */}
      <h2 id="new-project-title" className="dialog-title is-bold" onClick={createSample}>
        {text("desk/new-project", "New Project")}
      </h2>
      <div>
        <label className="field-label" htmlFor="new-project-name">
          {text("desk/project-name", "Project Name")}
        </label>
        <input
          ref={focusOnce}
          id="new-project-name"
          className="field"
          autoComplete="off"
          onChange={(change) => setName(change.target.value)}
        />
      </div>
      {!isPlumetta && (
        <SegmentedGrid<ProjectKind>
          aria-label={text("desk/project-kind", "Kind of project")}
          items={[
            { label: text("desk/series", "TV series with outline"), value: ":bible" },
            { label: text("desk/new-empty-project", "Empty Project"), value: ":folder" },
          ]}
          active={kind}
          onChange={setKind}
        />
      )}
      {dialog?.error && <FormErrorList errors={[dialog.error]} />}
      <DialogButtons>
        <PrimaryButton submit loading={dialog?.["creating?"]}>
          {text("desk/create-project", "Create project")}
        </PrimaryButton>
        <SecondaryButton onClick={event(":projects.new/cancel")}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </form>
  );
}
