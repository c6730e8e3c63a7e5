import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { FormErrorList } from "@client/ui/displays/small-views";
import { useFocusOnce } from "@client/ui/instance";
import { type FormEvent, useState } from "react";
import { warning } from "../desk-state";

export function NewProjectDialog() {
  const { dispatch, text } = useApp();
  const dialog = useQuery(":desk.projects/new");
  const [name, setName] = useState("");
  const focusOnce = useFocusOnce<HTMLInputElement>();
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(
      name.trim() === ""
        ? warning(text("desk/project-needs-name", "Project needs a name"), 3000)
        : event(":projects/create", { name }),
    );
  };
  return (
    <form className="dialog-card" onSubmit={submit}>
      <h2 id="new-project-title" className="dialog-title is-bold">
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
      {dialog?.error && <FormErrorList errors={[dialog.error]} />}
      <div className="flex gap2 mt2">
        <PrimaryButton submit loading={dialog?.["creating?"]}>
          {text("desk/create-project", "Create project")}
        </PrimaryButton>
        <SecondaryButton onClick={event(":projects.new/cancel")}>{text("cancel", "Cancel")}</SecondaryButton>
      </div>
    </form>
  );
}
