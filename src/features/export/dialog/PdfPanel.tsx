import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { Icon } from "@client/ui/icons/Icon";
import { dateTimeText } from "@features/snapshots/texts";
import type { DraftId } from "@model/document/paragraph";
import { charactersByLines } from "@model/document/screenplay/characters";
import {
  type ChangeColors,
  type ExportArea,
  type ExportForm,
  type FontId,
  fontNames,
  pageRangeFaults,
} from "@model/files/export-form";
import { type ReactNode, useState } from "react";
import { Choice, FlagCheck, FlagOption, Option, useExportForm } from "./options";

const summary = (...parts: readonly (string | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(", ");

const basicSummary = (form: ExportForm, text: Text): string =>
  summary(
    !form["title-page?"] && text("export/no-title-page", "No title page"),
    !form["scene-numbers?"] && text("export/no-scene-numbers", "No scene numbers"),
    form["no-character-highlights?"] && text("export/highlights-off", "No highlights"),
    form.font && form.font !== "courier_prime" && fontNames[form.font],
    form.watermark?.trim() && text("export/watermarked", "Watermarked: %1", [form.watermark.trim()]),
  );

const extrasSummary = (form: ExportForm, text: Text): string =>
  summary(
    form["comments?"] && text("export/with-comments", "With comments"),
    form["include-alts?"] && text("export/with-alts", "With alts"),
  );

function Group({
  label,
  summary,
  children,
}: {
  readonly label: string;
  readonly summary: string;
  readonly children: ReactNode;
}) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section className="export-group">
      <button type="button" className="export-fold" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <b>{label}</b>
        <span className="truncate">{summary}</span>
        <Icon icon={isOpen ? ":chevron/up" : ":chevron/down"} size={14} />
      </button>
      {isOpen && <div className="export-unfolded">{children}</div>}
    </section>
  );
}

function PageRangeInputs() {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const faults = pageRangeFaults(form);
  const input = (end: "from" | "to", label: string) => (
    <label className="flex-c gap2">
      {label}
      <input
        type="number"
        className="field export-page"
        min={1}
        max={form["max-pages"] ?? undefined}
        defaultValue={form[`pages-${end}`] ?? ""}
        aria-invalid={faults[end]}
        onChange={({ target }) =>
          set({ [`pages-${end}`]: target.value === "" ? null : target.valueAsNumber })
        }
      />
    </label>
  );
  return (
    <div className="export-option is-end">
      {input("from", text("from", "From"))}
      {input("to", text("to", "To"))}
    </div>
  );
}

const Note = ({ children }: { readonly children: string }) => <p className="export-note">{children}</p>;

function SelectionNote() {
  const { text } = useApp();
  const [form] = useExportForm();
  if (useQuery(":selection/macro?") || form["export-area"] !== "selection") return null;
  return (
    <Note>
      {text("export/explain-selection-only", "Make selection in script (full script exports otherwise)")}
    </Note>
  );
}

/** What a text file can hold of a script. */
export function TextAreaChoice() {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const areas: readonly { value: ExportArea; label: string }[] = [
    { value: "full", label: text("export/full", "Full script") },
    { value: "selection", label: text("export/selection", "Selected text") },
  ];
  return (
    <div className="export-area">
      <Choice
        isTitle
        label={text("export/area", "Export area")}
        entries={areas}
        value={form["export-area"] === "selection" ? "selection" : "full"}
        onChoose={(area: ExportArea) => set({ "export-area": area })}
      />
      <SelectionNote />
    </div>
  );
}

function AreaChoice() {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const kind = useQuery(":topic")?.[0];
  const hasBase = Boolean(useQuery(":edited-draft")?.["tracking-base-id"]);
  const characters = useQuery(":analysis/characters");
  const speakers = charactersByLines({ edit: { analysis: { characters } } }).map(({ name }) => name);
  const area = form["export-area"] ?? "full";
  const areas: readonly { value: ExportArea; label: string; shown?: string; "disabled?"?: boolean }[] = [
    { value: "full", label: text("export/full", "Full script") },
    {
      value: "pages",
      label: text("export/pages", "Pages..."),
      shown: text("export/page-range", "Page range"),
    },
    { value: "selection", label: text("export/selection", "Selected text") },
    {
      value: "revisions",
      label: text("export/revised", "Revised pages"),
      "disabled?": kind === ":drafts" ? !hasBase : kind === ":snapshots",
    },
    {
      value: "sides",
      label: text("export/sides", "Character Sides..."),
      shown: text("export/sides-chosen", "Character Sides"),
    },
  ];
  const shown = areas.find(({ value }) => value === area)?.shown;
  const choose = (value: ExportArea) =>
    set({
      "export-area": value,
      ...(value === "sides" && { character: form.character ?? speakers[0] ?? null }),
    });
  return (
    <div className="export-area">
      <Choice
        isTitle
        label={text("export/area", "Export area")}
        entries={areas}
        value={shown ? null : area}
        shown={shown}
        onChoose={choose}
      />
      {area === "pages" && <PageRangeInputs />}
      <SelectionNote />
      {area === "sides" && speakers.length === 0 && (
        <Note>
          {text("export/sides-no-characters", "Add characters with dialogue to your script to export sides")}
        </Note>
      )}
      {area === "sides" && speakers.length > 0 && (
        <Choice
          label={text("character", "Character")}
          entries={speakers.map((name) => ({ value: name, label: name.toUpperCase() }))}
          value={form.character}
          onChoose={(character) => set({ character })}
        />
      )}
    </div>
  );
}

// Safe: they are the keys of the table.
const fonts = Object.entries(fontNames).map(([value, label]) => ({ value: value as FontId, label }));

function BasicOptions() {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const watermark = text("export/watermark", "Watermark");
  return (
    <>
      <FlagCheck flag="title-page?">{text("title-page", "Title page")}</FlagCheck>
      <FlagCheck flag="scene-numbers?">{text("export/scene-numbers", "Scene numbers")}</FlagCheck>
      <FlagCheck flag="no-character-highlights?">
        {text("export/no-highlights", "Don't show character highlights")}
      </FlagCheck>
      <Choice
        label={text("font", "Font")}
        entries={fonts}
        value={form.font}
        onChoose={(font) => set({ font })}
      />
      <Option label={watermark}>
        <input
          className="field export-control"
          aria-label={watermark}
          autoComplete="off"
          maxLength={200}
          defaultValue={form.watermark ?? ""}
          onChange={({ target }) => set({ watermark: target.value })}
        />
      </Option>
    </>
  );
}

const markings = (text: Text) =>
  [
    { value: ":screen", label: text("export/marks-as-shown", "As on screen") },
    { value: ":none", label: text("export/no-marks", "No marks") },
    { value: ":custom", label: text("export/custom-marks", "Custom") },
  ] as const;

const colorings = (text: Text): readonly { value: ChangeColors; label: string }[] => [
  { value: ":by-author", label: text("export/by-author", "By Author") },
  { value: ":by-revision", label: text("export/by-revision", "By Revision") },
  { value: ":by-blue", label: text("export/all-blue", "All Blue") },
  { value: ":none", label: text("export/no-colors", "None") },
];

function BaseChoice({
  draftId,
  trackedId,
}: {
  readonly draftId: DraftId;
  readonly trackedId: string | null | undefined;
}) {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const named = useQuery(":snapshots/list", draftId).filter(({ description }) => description);
  const chosen = named.find(({ id }) => id === (form["tracking-base-id"] ?? trackedId));
  const snapshots = named.map(({ id, description, "taken-at": takenAt }) => ({
    value: id,
    label: description,
    description: `${text("snapshots/taken", "Taken")} ${dateTimeText(takenAt)}`,
  }));
  const label = text("export/compare-to", "Compare to");
  if (named.length === 0)
    return (
      <Option label={label}>
        <span className="muted">{text("export/no-named-snapshots", "No snapshot has a name yet")}</span>
      </Option>
    );
  return (
    <Choice
      label={label}
      entries={snapshots}
      value={chosen?.id}
      shown={text("export/current-base", "Current tracking base")}
      onChoose={(id) => set({ "tracking-base-id": id })}
    />
  );
}

function ChangeMarkingOptions() {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const draft = useQuery(":edited-draft");
  const isDraft = useQuery(":topic")?.[0] === ":drafts";
  const colors = text("export/color-changes", "Color text for changes");
  return (
    <>
      <SegmentedGrid
        aria-label={text("export/change-marking", "Change marking")}
        items={markings(text)}
        active={form["change-marking"]}
        onChange={(value) => set({ "change-marking": value })}
      />
      {form["change-marking"] === ":custom" && (
        <div className="mt2">
          {isDraft && draft?.id && <BaseChoice draftId={draft.id} trackedId={draft["tracking-base-id"]} />}
          <p className="export-option">{colors}</p>
          <SegmentedGrid
            aria-label={colors}
            items={colorings(text)}
            active={form.highlight}
            onChange={(highlight) => set({ highlight })}
          />
          <FlagOption flag="show-stars?" label={text("export/show-stars", "Show stars")} />
        </div>
      )}
    </>
  );
}

function NumberAssignment() {
  const { text } = useApp();
  const hasTemporaryNumbers = useQuery(":export/temp-numbers?");
  const isMain = useQuery(":edited-draft")?.master;
  const mayWrite = useQuery(":write-access?");
  const missing = useQuery(":formats/number-counts", "scene-number")?.unassigned;
  if (!hasTemporaryNumbers || !isMain || !mayWrite) return null;
  return (
    <div className="export-group pv1">
      <Option label={text("export/assign-missing", "Assign missing scene numbers")}>
        <SecondaryButton small disabled={!missing} onClick={event(":scenes/assign-numbers")}>
          {text("assign", "Assign")}
        </SecondaryButton>
      </Option>
    </div>
  );
}

export function PdfPanel() {
  const { text } = useApp();
  const [form] = useExportForm();
  const marking = markings(text).find(({ value }) => value === form["change-marking"])?.label ?? "";
  return (
    <>
      <AreaChoice />
      <Group label={text("export/basic-options", "Basic options")} summary={basicSummary(form, text)}>
        <BasicOptions />
      </Group>
      <Group label={text("export/change-marking", "Change marking")} summary={marking}>
        <ChangeMarkingOptions />
      </Group>
      <Group
        label={text("export/comments-and-alts", "Comments and alts")}
        summary={extrasSummary(form, text)}
      >
        <FlagOption
          isBeta
          flag="comments?"
          label={text("export/include-comments", "Include comments in export")}
        />
        <FlagOption
          isBeta
          flag="include-alts?"
          label={text("export/include-alts", "Include alts in export")}
        />
      </Group>
      <NumberAssignment />
    </>
  );
}
