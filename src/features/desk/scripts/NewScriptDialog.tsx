import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { FormErrorList } from "@client/ui/displays/small-views";
import { useFocusOnce } from "@client/ui/instance";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Select } from "@client/ui/pickers/Select";
import { DEFAULT_PAGE_TARGET } from "@model/formats/format-values";
import { type ComponentProps, type FormEvent, useState } from "react";
import { ImportButton } from "../imports/ImportButton";
import { writableProjects } from "../projects/project-records";
import type { NewScriptMetaData } from "./new-script";

const setMetaData = (fields: NewScriptMetaData) => event(":scripts.new/set-meta-data", fields);

export function NewScriptDialog() {
  const { dispatch, text } = useApp();
  const dialog = useQuery(":scripts/new");
  const metaData = useQuery(":scripts.new/meta-data");
  const canImport = useQuery(":desk/imports?");
  const [file, setFile] = useState<File | null>(null);
  const focusOnce = useFocusOnce<HTMLInputElement>();
  const chosen = dialog?.filename ? file : null;
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(event(":scripts.new/create", { file: chosen, "project-id": metaData?.["project-id"] }));
  };
  const textField = (name: "title" | "subtitle" | "written-by") => ({
    id: `import-${name}`,
    value: metaData?.[name] ?? "",
    onText: (value: string) => dispatch(setMetaData({ [name]: value })),
  });
  const setPageTarget = (value: string) => {
    const pages = Number.parseInt(value, 10);
    dispatch(setMetaData({ "page-target": pages > 0 ? pages : null }));
  };
  return (
    <form className="dialog-card" noValidate onSubmit={submit}>
      <h2 id="new-script-title" className="dialog-title is-bold">
        {text("desk/new-script", "New Script")}
      </h2>
      {canImport && <ImportStep filename={dialog?.filename} onFile={setFile} />}
      <p className="f7 lh-control muted">
        {canImport && (
          <b className="db semibold text-text">{text("new-script/more-info", "Additional information")}</b>
        )}
        {text("new-script/change-later", "You can always change this later, feel free to skip any fields")}
      </p>
      <div className="flex gap2p5">
        <Field label={text("title", "Title")} ref={focusOnce} {...textField("title")} />
        <div className="flex flex-n" style={{ width: 100 }}>
          <Field
            label={text("new-script/page-target", "Page target")}
            id="import-page-target"
            type="number"
            min={1}
            defaultValue={DEFAULT_PAGE_TARGET}
            onText={setPageTarget}
          />
        </div>
      </div>
      <Field label={text("subtitle", "Subtitle")} {...textField("subtitle")} />
      <Field label={text("written-by", "Written by")} {...textField("written-by")} />
      {!chosen && <Choices />}
      {dialog?.error && <FormErrorList errors={[dialog.error]} />}
      <DialogButtons>
        <PrimaryButton submit loading={dialog?.["creating?"]}>
          {text("new-script/create", "Create script")}
        </PrimaryButton>
        <SecondaryButton onClick={event(":scripts.new/cancel")}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </form>
  );
}

type FieldProps = ComponentProps<"input"> & {
  readonly label: string;
  readonly onText: (value: string) => void;
};

const Field = ({ label, onText, ...input }: FieldProps) => (
  <div className="w-100 minw-0">
    <label className="field-label" htmlFor={input.id}>
      {label}
    </label>
    <input
      className="field"
      autoComplete="off"
      {...input}
      onChange={(change) => onText(change.target.value)}
    />
  </div>
);

type ImportProps = { readonly filename: string | null | undefined; readonly onFile: (file: File) => void };

function ImportStep({ filename, onFile }: ImportProps) {
  const { dispatch, text } = useApp();
  return (
    <>
      <div className="flex-bc gap3 f7 lh-control">
        <p className="flex-n muted">
          <b className="db semibold text-text">{text("new-script/import", "Import a script?")}</b>
          fdx / fountain / pdf / word
        </p>
        {filename ? (
          <span className="flex-c gap1 minw-0">
            <span className="truncate">{filename}</span>
            <IconButton
              icon=":ui/close"
              size={14}
              small
              aria-label={text("new-script/remove-file", "Remove file")}
              onClick={event(":scripts.new/set-file", {})}
            />
          </span>
        ) : (
          <ImportButton
            onFile={(file, names) => {
              onFile(file);
              dispatch(setMetaData({ "template-id": null }));
              dispatch(event(":scripts.new/set-file", names));
            }}
          >
            {text("import", "Import")}
          </ImportButton>
        )}
      </div>
      {filename?.toLowerCase().endsWith("pdf") && (
        <p className="message-box f7 bg-orange-10 orange-90">
          {text("new-script/pdf-loses", "Importing PDF files does not preserve formatting perfectly.")}
          <br />
          {text(
            "new-script/better-formats",
            "For better results, import fountain or .fdx files, when available.",
          )}
        </p>
      )}
    </>
  );
}

function Choices() {
  const { dispatch, text } = useApp();
  const metaData = useQuery(":scripts.new/meta-data");
  const { outline = [], format = [] } = useQuery(":desk/templates") ?? {};
  const projects = writableProjects(useQuery(":desk/projects"));
  const none = text("none", "None");
  const usable = [...outline, ...format];
  const chosen = projects.find(({ id }) => id === metaData?.["project-id"]);
  const hasDefault = usable.some(({ id }) => id === chosen?.info?.["default-template-id"]);
  const choices = [
    {
      name: "template-id",
      label: text("template", "Template"),
      noneLabel: hasDefault ? text("templates/of-project", "Project default") : none,
      entries: usable.map(({ id, description }) => ({ label: description, value: id })),
    },
    {
      name: "project-id",
      label: text("projects", "Projects"),
      noneLabel: none,
      entries: projects.map(({ id, name }) => ({ label: name, value: id })),
    },
  ] as const;
  const offered = choices.filter(({ entries }) => entries.length > 0);
  if (offered.length === 0) return null;
  return (
    <div className="flex gap2p5">
      {offered.map(({ name, label, noneLabel, entries }) => (
        <div key={name} className="w-100 minw-0">
          <span className="field-label">{label}</span>
          <Select
            aria-label={label}
            entries={entries}
            activeValue={metaData?.[name]}
            noneLabel={noneLabel}
            onSelect={({ value }) => dispatch(setMetaData({ [name]: value }))}
            onClear={() => dispatch(setMetaData({ [name]: null }))}
            className="w-100"
            triggerClass="w-100"
            matchWidth
          />
        </div>
      ))}
    </div>
  );
}
