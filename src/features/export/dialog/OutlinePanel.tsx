import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { Switch } from "@client/ui/inputs/Switch";
import { setOf, type ValueSet } from "@model/data";
import { type OutlineSection, type OutlineToggle, outlineSections } from "@model/files/export-form";
import { sectionTitles } from "@model/files/outline-data";
import { useId } from "react";
import { setOutlineForm } from "./dialog-events";
import { CheckRow, FlagOption, Option, useExportForm } from "./options";

type Toggles = readonly (readonly [OutlineToggle, string])[];

const texts: Toggles = [
  [":show-title", "Show title"],
  [":show-description", "Show description"],
];
const pages: Toggles = [
  [":show-page-count", "Show page count (1/8s)"],
  [":show-page-number", "Show page number"],
];

const togglesBySection: Readonly<Record<OutlineSection, Toggles>> = {
  beats: [
    ...texts,
    [":show-storyline-colors", "Show storyline colors"],
    [":show-chars-names", "Show characters' names"],
    [":show-chars-colors", "Show characters' colors"],
    [":show-locations", "Show locations"],
    ...pages,
  ],
  scenes: [
    [":show-title", "Show slugline"],
    [":show-description", "Show preview"],
    [":show-character-colors", "Show characters' colors"],
    ...pages,
  ],
  plots: texts,
  characters: texts,
  locations: texts,
};

const flipped = <Item extends string>(items: ValueSet<Item> = setOf(), item: Item): ValueSet<Item> =>
  items.has(item) ? items.delete(item) : items.add(item);

function SectionRow({ name }: { readonly name: OutlineSection }) {
  const { dispatch, text } = useApp();
  const form = useQuery(":scripts/outline-export-form");
  const { hidden, "section-toggles": toggles } = form;
  const isShown = !hidden?.has(`:${name}`);
  const id = useId();
  const title = text(`export.outline/${name}`, sectionTitles[name]);
  const flip = (toggle: OutlineToggle) =>
    dispatch(
      setOutlineForm({
        ...form,
        "section-toggles": { ...toggles, [name]: flipped(toggles?.[name], toggle) },
      }),
    );
  return (
    <section aria-label={title}>
      <Option label={<b>{title}</b>} controlId={id}>
        <Switch
          id={id}
          aria-label={title}
          on={isShown}
          onClick={() => dispatch(setOutlineForm({ ...form, hidden: flipped(hidden, `:${name}`) }))}
        />
      </Option>
      {isShown && (
        <div className="export-toggles">
          {togglesBySection[name].map(([toggle, label]) => (
            <CheckRow key={toggle} isOn={Boolean(toggles?.[name]?.has(toggle))} onClick={() => flip(toggle)}>
              {text(`export.outline/${label}`, label)}
            </CheckRow>
          ))}
        </div>
      )}
    </section>
  );
}

const formats = [
  { value: ":pdf", label: "PDF" },
  { value: ":fountain", label: "Fountain/Text" },
] as const;

export function OutlinePanel() {
  const { dispatch, text } = useApp();
  const [form] = useExportForm();
  const { hidden } = useQuery(":scripts/outline-export-form");
  const presets = [
    [":treatment", text("export/treatment-present", "Treatment preset")],
    [":outline", text("export/outline-preset", "Outline preset")],
    [":basic-outline", text("export/basic-outline-preset", "Basic Outline preset")],
  ] as const;
  return (
    <>
      <h3 className="export-heading">{text("export/outline-title", "Export an outline")}</h3>
      <SegmentedGrid
        aria-label={text("format", "Format")}
        items={formats}
        active={form["treatment-export-format"]}
        onChange={(format) => dispatch(event(":doc-export/change-treatment-export-format", { format }))}
      />
      <FlagOption flag="export-inbox-beats?" label={text("export/inbox-beats", "Export inbox beats")} />
      <div className="flex flex-wrap gap2">
        {presets.map(([preset, label]) => (
          <SecondaryButton
            key={preset}
            small
            onClick={event(":doc-export/set-treatment-preset", { preset, hidden })}
          >
            {label}
          </SecondaryButton>
        ))}
      </div>
      <div className="export-sections">
        {outlineSections.map((name) => (
          <SectionRow key={name} name={name} />
        ))}
      </div>
    </>
  );
}
