/*
 * The settings tab for a script's title, credits, page target and tags. Text fields send an event
 * for each change, while local state keeps what was typed on show until the field is left. The
 * page target has its own path, since half-typed numbers must stay visible without being stored.
 * Tags are left to `TagsInput`, which sends its own events.
 */
import { event } from "@client/core/loop/events";
import type { Script, ScriptId } from "@client/core/records/script-records";
import { useApp } from "@client/core/views/view";
import { useEditedScript } from "@client/page/use-script";
import { ScriptSettings } from "@client/ui/displays/ScriptSettings";
import { ShownInput, ShownTextArea } from "@client/ui/inputs/ShownInput";
import type { TextFields } from "@features/desk/scripts/unsent-changes";
import { placeSettingsTab } from "@features/settings/registry";
import { dict } from "@model/data";
import { wholeNumberIn } from "@model/formats/format-values";
import { type ChangeEvent, type ReactNode, useState } from "react";
import { TagsInput } from "./TagsInput";

type FieldProps = {
  readonly name: string;
  readonly label: ReactNode;
  readonly isWide?: boolean;
  readonly children: ReactNode;
};

/**
 * The label and its input meet only through this id, so both must be given the same name: `title`
 * becomes `document-info-title`.
 */
const fieldId = (name: string) => `document-info-${name}`;

const Labelled = ({ name, label, isWide, children }: FieldProps) => (
  <div className={isWide ? "is-wide" : undefined}>
    <label className="field-label" htmlFor={fieldId(name)}>
      {label}
    </label>
    {children}
  </div>
);

/**
 * A field follows the record until somebody types there: an answer to an earlier letter must not take later ones back.
 * What it showed goes with each letter, so that a co-writer's words stay beside them.
 */
function InfoForm({ id, script }: { readonly id: ScriptId; readonly script: Script }) {
  const { dispatch, text } = useApp();
  // Holds only the fields typed in since the last blur. A missing name means that the record is
  // shown.
  const [typed, setTyped] = useState<TextFields>({});
  const [typedPages, setTypedPages] = useState<string>();
  const field = (name: keyof TextFields) => {
    // An emptied field stays empty, because `??` passes over null and undefined but not over "".
    const shown = typed[name] ?? script[name] ?? "";
    return {
      id: fieldId(name),
      className: "field",
      autoComplete: "off",
      value: shown,
      onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
        const fields = { [name]: target.value };
        setTyped({ ...typed, ...fields });
        // `typed-from` is the text before this letter: typing "b" after "a" sends "ab" along with
        // "a".
        dispatch(
          event(":scripts/update-fields", { "script-id": id, fields, "typed-from": { [name]: shown } }),
        );
      },
      // From here on the record is shown again, including what others have changed meanwhile.
      onBlur: () => setTyped({}),
    };
  };
  // The raw text is kept first, so that the field shows what was typed even when nothing is sent.
  function setTarget({ target }: ChangeEvent<HTMLInputElement>): void {
    setTypedPages(target.value);
    // A number input reports "" both when it is empty and when its text is no number, such as a
    // lone "-"; `badInput` tells them apart. A truly empty field gives null, which is sent as the
    // new target, whereas undefined leaves the record alone.
    const pages = target.value === "" && !target.validity.badInput ? null : wholeNumberIn(target.value);
    if (pages === undefined) return;
    dispatch(
      event(":scripts/update-info", { "script-id": id, overrides: dict([[[":page-target"], pages]]) }),
    );
  }
  const tagsLabel = (
    <>
      {text("tags", "Tags")}
      <span className="hint">
        {text("tags/hint", "may contain '/' for nested folders, e.g. 'Marlowes/Season1'")}
      </span>
    </>
  );
  // The stored target is parsed for display: "110 pages" shows as 110, while a missing value, a
  // word or 0 leaves the field empty.
  return (
    <div className="document-info">
      <Labelled isWide name="title" label={text("title", "Title")}>
        <ShownInput {...field("title")} />
      </Labelled>
      <Labelled name="subtitle" label={text("subtitle", "Subtitle")}>
        <ShownInput {...field("subtitle")} />
      </Labelled>
      <Labelled name="written-by" label={text("written-by", "Written by")}>
        <ShownInput {...field("written-by")} />
      </Labelled>
      <Labelled name="page-target" label={text("page-target", "Page target")}>
        <ShownInput
          id={fieldId("page-target")}
          className="field"
          type="number"
          min={1}
          value={typedPages ?? String(Number.parseInt(String(script.info?.["page-target"]), 10) || "")}
          onChange={setTarget}
          onBlur={() => setTypedPages(undefined)}
        />
      </Labelled>
      <Labelled name="genre" label={text("genre", "Genre")}>
        <ShownInput {...field("genre")} />
      </Labelled>
      <Labelled isWide name="logline" label={text("logline", "Logline")}>
        <ShownTextArea {...field("logline")} rows={2} />
      </Labelled>
      <Labelled isWide name="tags" label={tagsLabel}>
        <TagsInput id={fieldId("tags")} scriptId={id} tags={script.info?.tags ?? []} />
      </Labelled>
    </div>
  );
}

function DocumentInfoTab() {
  const script = useEditedScript();
  // Nothing is drawn while the script has no id. The key mounts a new form for another script, so
  // that text typed for one can't show up under the next.
  return (
    script.id && (
      <ScriptSettings>
        <InfoForm key={script.id} id={script.id} script={script} />
      </ScriptSettings>
    )
  );
}

placeSettingsTab(":info", DocumentInfoTab);
