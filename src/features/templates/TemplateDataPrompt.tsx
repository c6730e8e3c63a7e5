import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeModal } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { useFocusOnce } from "@client/ui/instance";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { dict, keys } from "@model/data";
import type { FormEvent } from "react";
import { dataPromptFlag } from "./using";

const close = event(":scripts.new/close-template-data");

/** The heading has the id that a placeholder named "title" would get. */
const fieldId = (name: string) => `template-data-${name === "title" ? "title-field" : name}`;

function TemplateDataPrompt() {
  const { dispatch, text } = useApp();
  const template = useQuery(":scripts.new/meta-data")?.template;
  const focusOnce = useFocusOnce<HTMLInputElement>();
  const names = [...keys(template?.info?.structure?.["mustache-data"])]
    .map(String)
    .sort((a, b) => a.localeCompare(b));
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(event(":scripts.new/with-template-data", {}));
  };
  return (
    <form className="dialog-card" onSubmit={submit}>
      <DialogHeader id="template-data-title" title={text("templates/data", "Template Data")} close={close} />
      <div className="template-data-fields">
        {names.map((name, index) => (
          <div key={name}>
            <label className="field-label" htmlFor={fieldId(name)}>
              {name}
            </label>
            <input
              ref={index === 0 ? focusOnce : undefined}
              id={fieldId(name)}
              className="field"
              autoComplete="off"
              maxLength={2000}
              onChange={({ target }) =>
                dispatch(event(":scripts.new/set-template-data", { data: dict([[name, target.value]]) }))
              }
            />
          </div>
        ))}
      </div>
      <DialogButtons>
        <PrimaryButton submit>{text("create", "Create")}</PrimaryButton>
        <SecondaryButton onClick={event(":scripts.new/with-template-data", { "skip-data?": true })}>
          {text("templates/dont-replace", "Don't replace")}
        </SecondaryButton>
      </DialogButtons>
    </form>
  );
}

placeModal("template-data", {
  open: dataPromptFlag,
  shadowEvent: close,
  "aria-labelledby": "template-data-title",
  view: TemplateDataPrompt,
});
