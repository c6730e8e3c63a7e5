import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SettingRow, SettingsHeading } from "@client/ui/displays/SettingRow";
import { SegmentedChoice, Select } from "@client/ui/pickers/Select";
import { dict, getIn, type Keyword } from "@model/data";
import type { Field } from "@model/document/rich-text";
import { placeSettingsTab } from "../registry";

/** Below the document's format. */
type FormatPath = readonly Keyword[];

const headingKinds = [":heading-1", ":title", ":heading-2", ":heading-3", ":heading-4"] as const;

const citationStyles = [
  { value: ":chicago", label: "Chicago" },
  { value: ":apa", label: "APA" },
  { value: ":mla", label: "MLA" },
];

/** Sets all paths in one step. Undo gives each its own old value back. */
function useSetFormat(): (paths: readonly FormatPath[], value: unknown) => void {
  const { dispatch } = useApp();
  const stored = useQuery(":document/stored-format");
  return (paths, value) => {
    if (paths.every((path) => getIn(stored, path) === value)) return;
    const values = (of: (path: FormatPath) => unknown) =>
      dict<Field, unknown>(paths.map((path) => [[":format", ...path], of(path)]));
    dispatch(
      event(":set-fields", { from: values((path) => getIn(stored, path) ?? null), to: values(() => value) }),
    );
  };
}

type ChoiceRowProps = {
  readonly label: string;
  /** The first one's value is shown. */
  readonly paths: readonly FormatPath[];
  /** The first is what holds while nothing is set. */
  readonly entries: readonly { readonly label: string; readonly value: unknown }[];
};

function ChoiceRow({ label, paths, entries }: ChoiceRowProps) {
  const setFormat = useSetFormat();
  const shown = getIn(useQuery(":document/format"), paths[0] ?? []) ?? entries[0]?.value;
  return (
    <SettingRow label={label}>
      <div className="setting-choice">
        <SegmentedChoice
          aria-label={label}
          entries={entries}
          active={shown}
          onClick={(value) => setFormat(paths, value)}
        />
      </div>
    </SettingRow>
  );
}

function CitationStyleRow() {
  const { text } = useApp();
  const setFormat = useSetFormat();
  const style = useQuery(":document/format").citations?.style;
  const isAskedFor = useQuery(":ui/toggled?", ":citations/style-prompt?") && !style;
  const label = text("citations/style", "Citation Style");
  return (
    <>
      {isAskedFor && (
        <SettingsHeading
          label={text("citations/choose-title", "Choose a citation style for this script")}
          description={text(
            "citations/choose-info",
            "This will affect how it's rendered on the sidebar and export",
          )}
        />
      )}
      <SettingRow label={label}>
        <Select
          aria-label={label}
          align=":right"
          activeLabel={text("citations/choose", "Choose a citation style...")}
          entries={citationStyles}
          activeValue={style}
          onSelect={({ value }) => setFormat([[":citations", ":style"]], value)}
        />
      </SettingRow>
    </>
  );
}

function LayoutPanel() {
  const { text } = useApp();
  const noOrYes = (no: number, yes: number) => [
    { label: text("no", "No"), value: no },
    { label: text("yes", "Yes"), value: yes },
  ];
  return (
    <>
      <ChoiceRow
        label={text("layout/heading-alignment", "Heading alignment")}
        paths={headingKinds.map((kind) => [":elements", kind, ":align"])}
        entries={[
          { label: text("layout/left", "Left"), value: ":left" },
          { label: text("layout/center", "Center"), value: ":center" },
        ]}
      />
      <ChoiceRow
        label={text("layout/first-line-indent", "First line indent")}
        paths={[[":elements", ":general", ":indent-first"]]}
        entries={noOrYes(0, 0.5)}
      />
      <ChoiceRow
        label={text("layout/double-spaced", "Double spaced lines")}
        paths={[[":elements", ":general", ":line-height"]]}
        entries={noOrYes(1.45, 2)}
      />
      <CitationStyleRow />
    </>
  );
}

placeSettingsTab(":document/layout", LayoutPanel);
