/*
 * Shows text fields, checkboxes, radio buttons, switches and selects in their various states. Some
 * keep their value in React state here or in the small wrappers Box and Toggle; others are given a
 * setting or flag key and a default. The e-mail field joins the two ways: it writes under a
 * setting key, and the component queries the same key to judge the text.
 */
import { useQuery } from "@client/core/views/view";
import { RadioGroup } from "@client/ui/buttons/CheckButton";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { ProgressRing } from "@client/ui/displays/Progress";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { Switch } from "@client/ui/inputs/Switch";
import { TextInput } from "@client/ui/inputs/TextInput";
import { SegmentedChoice, Select } from "@client/ui/pickers/Select";
import { useState } from "react";

export const title = "Fields";
export const place = 20;
export const columns = 7;

/**
 * Uses each label as its own value: options("Board") gives one entry with "Board" as both label
 * and value.
 */
const options = (...labels: string[]) => labels.map((label) => ({ label, value: label }));

/**
 * A checkbox that remembers its own status. The label doubles as the element id that htmlFor
 * points to, so labels must be unique within the page.
 */
function Box({
  label,
  status,
  disabled,
}: {
  label: string;
  status?: ":checked" | ":partly-checked";
  disabled?: boolean;
}) {
  // The status prop counts only as the first value. A click clears whatever is set and checks what
  // is not: ":partly-checked" goes to undefined, then to ":checked", and never back to partly
  // checked.
  const [current, setCurrent] = useState(status);
  return (
    <label className="flex-c gap2 h2" htmlFor={label}>
      <Checkbox
        id={label}
        status={current}
        disabled={disabled}
        onClick={() => setCurrent(current ? undefined : ":checked")}
      />
      {label}
    </label>
  );
}

/**
 * A switch that holds its own state, with on as the starting value only. The text beside it is not
 * a label element, so the name is also given to the switch as aria-label.
 */
function Toggle({ label, on = false, disabled }: { label: string; on?: boolean; disabled?: boolean }) {
  const [isOn, setOn] = useState(on);
  return (
    <div className="flex-c gap2 h2">
      <Switch on={isOn} disabled={disabled} aria-label={label} onClick={() => setOn(!isOn)} />
      {label}
    </div>
  );
}

export default function Fields() {
  // Typed as unknown so that whatever value a chosen entry hands back can be stored.
  const [font, setFont] = useState<unknown>("Courier Prime");
  const [view, setView] = useState("Board");
  const isInvalid = !/@.+\../.test(String(useQuery(":ui/setting-value", ":sample/email")));
  // The field columns are at least 9rem wide and wrap as the section narrows. Episode gets the
  // class is-focused to show that look without holding the focus. isInvalid drives both the aria
  // attribute and the hint below the field, so the two cannot disagree.
  return (
    <>
      <div className="grid gap3" style={{ gridTemplateColumns: "repeat(auto-fit, minmax(9rem, 1fr))" }}>
        <div>
          <TextInput setting=":sample/title" label="Title" placeholder="Untitled" />
        </div>
        <div>
          <TextInput
            setting=":sample/episode"
            label="Episode"
            defaultValue="Low Water"
            wrapperClass="is-focused"
          />
        </div>
        <div>
          <TextInput
            setting=":sample/email"
            label="Invite by e-mail"
            defaultValue="ines@"
            aria-invalid={isInvalid}
          />
          {isInvalid && <p className="field-hint is-error">Invalid email address</p>}
        </div>
        <div>
          <TextInput
            setting=":sample/project"
            label={
              <>
                Project<span className="hint">Owner only</span>
              </>
            }
            defaultValue="Saltmarsh"
            disabled
          />
        </div>
      </div>
      <div className="flex flex-wrap justify-between gap3 mt3 f7">
        <div>
          <Box label="Scenes" status=":checked" />
          <Box label="Notes" status=":partly-checked" />
          <Box label="Comments" />
          <Box label="Footnotes" disabled />
        </div>
        <div className="pt1p5">
          <RadioGroup
            setting=":sample/deletions"
            default="Inline"
            aria-label="Deletions"
            choices={[
              ...options("Inline", "On hover"),
              { label: "Hidden", value: "Hidden", description: "Only in the list" },
            ]}
          />
        </div>
        <div>
          <Toggle label="Show stars" on />
          <Toggle label="Smart quotes" />
          <Toggle label="Locked pages" on disabled />
        </div>
        <div className="flex-col items-start gap2">
          <div className="flex-c gap2">
            <Select
              aria-label="Font"
              activeValue={font}
              entries={options("Courier Prime", "Inter", "Noto Serif")}
              onSelect={({ value }) => setFont(value)}
            />
            <ProgressRing fraction={0.64} radius={16} noText />
          </div>
          <SegmentedGrid
            aria-label="View"
            items={options("Board", "List", "Arc")}
            active={view}
            onChange={setView}
          />
          <SegmentedChoice
            aria-label="Whose"
            flag=":sample/whose"
            default="Mine"
            entries={options("All", "Mine", "Starred")}
          />
        </div>
      </div>
    </>
  );
}
