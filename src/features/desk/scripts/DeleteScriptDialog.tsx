import { event } from "@client/core/loop/events";
import { nameWithStudent, type ScriptId, scriptName } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { useFocusOnce } from "@client/ui/instance";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { type FormEvent, useState } from "react";
import { isConfirmedBy } from "../desk-state";

export function DeleteScriptDialog({ id }: { readonly id: ScriptId }) {
  const { dispatch, text } = useApp();
  const script = useQuery(":desk/scripts").find((each) => each.id === id);
  const [typed, setTyped] = useState("");
  const focusOnce = useFocusOnce<HTMLInputElement>();
  const phrase = `${text("desk/delete-phrase", "delete")} ${scriptName(script ?? {}, text)}`;
  const isConfirmed = isConfirmedBy(typed, phrase);
  const known = useQuery(":scripts/keepers", id);
  const { names: keepers = [], "in-project?": staysInProject } = known ?? {};
  const copies = script?.["copy-count"] ?? 0;
  const isLostToOthers = known?.names && script?.["shared?"];
  const warnings = keepers.length
    ? [
        staysInProject
          ? text(
              "desk/stays-in-project",
              "This script stays in its project, where others have it, too: %1. It is archived on your desk alone.",
              [keepers.join(", ")],
            )
          : text(
              "desk/others-keep",
              "You lose this script. With all that is written in it, it stays with %1.",
              [keepers.join(", ")],
            ),
      ]
    : [
        text(
          "desk/delete-warning",
          "Deleting your script is irreversible. We recommend archiving it instead.",
        ),
        isLostToOthers && text("desk/delete-for-all", "Everybody who shares it loses it, too."),
        copies > 0 &&
          text("desk/delete-copies", "All its branch copies go with it, also those of co-writers: %1", [
            copies,
          ]),
      ];
  const submit = (form: FormEvent) => {
    form.preventDefault();
    if (isConfirmed) dispatch(event(":scripts/delete-confirm"));
  };
  return (
    <form className="dialog-card" onSubmit={submit}>
      <h2 id="delete-script-title" className="dialog-title is-bold">
        {text("desk/delete-script-n", 'Delete Script "%1"', [nameWithStudent(script ?? {}, text)])}
      </h2>
      <p className="message-box f7 bg-orange-10 orange-90">{warnings.filter(Boolean).join(" ")}</p>
      <p id="delete-confirm-instructions" className="f7 lh-control muted pre-wrap">
        {text(
          "desk/confirm-delete",
          'Please confirm by typing "%1" below. The text is case sensitive. Do not include the quotation marks or any extra spaces.',
          [phrase],
        )}
      </p>
      <input
        ref={focusOnce}
        className="field"
        autoComplete="off"
        autoCapitalize="none"
        placeholder={text("confirmation", "Confirmation")}
        aria-label={text("confirmation", "Confirmation")}
        aria-describedby="delete-confirm-instructions"
        onChange={(change) => setTyped(change.target.value)}
      />
      <DialogButtons>
        <PrimaryButton submit disabled={!isConfirmed}>
          {text("delete", "Delete")}
        </PrimaryButton>
        <SecondaryButton onClick={event(":scripts/request-delete", { "script-id": null })}>
          {text("cancel", "Cancel")}
        </SecondaryButton>
      </DialogButtons>
    </form>
  );
}
