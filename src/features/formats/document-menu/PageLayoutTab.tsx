/*
 * Draws the page layout settings of the edited document. The rows read the format from `useFormat`
 * and write through its `change`, which takes pairs of a path and a value; they keep no copy of
 * their own, so what they show follows the format. The action buttons at the top send events
 * instead, for the layout adjustment and for applying a template. Flags that are stored in the
 * negative are turned round only for display.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingRow, SettingSwitch } from "@client/ui/displays/SettingRow";
import { placeSettingsTab } from "@features/settings/registry";
import { getIn, type Keyword, lookup } from "@model/data";
import { templateOf } from "@model/document/kinds-by-template";
import { scriptWords } from "@model/document/script-words";
import { PagePane } from "../page/PagePane";
import { ChoiceSelect, NamedSwitch, SelectRow, type Spacing, spacingOf } from "../rows";
import { changesBelow, useFormat } from "../use-format";

function Actions() {
  const { text } = useApp();
  // Outline and format templates are joined just to learn whether there are any; without one, the
  // button for applying a template is left out.
  const templates = [
    ...useQuery(":templates/of-kind", ":outline"),
    ...useQuery(":templates/of-kind", ":format"),
  ];
  // The empty payload has no `close?`, so the event flips the dialog's flag and opens it when it
  // is closed.
  return (
    <div className="flex flex-wrap gap2 mb2">
      <SecondaryButton onClick={event(":doc-menu/toggle-cheat", {})}>
        {text("layout/auto-adjust-to-goal", "Auto-adjust layout to reach page goal")}
      </SecondaryButton>
      {templates.length > 0 && (
        <SecondaryButton onClick={event(":doc-menu/apply-template-prompt")}>
          {text("layout/apply-template", "Apply template")}
        </SecondaryButton>
      )}
    </div>
  );
}

function PageRows() {
  const { text } = useApp();
  const { format, disabled, change } = useFormat();
  // The template comes from the format together with the app, so a value is shown even where it
  // isn't simply read from the format.
  const template = templateOf(format, useQuery(":app"));
  // Only for scripts that have it from earlier: contents and cards know no chapters.
  const hasNovel = template === ":novel";
  const { "max-chars": width, "margin-left": margin } = format.page;
  const [standard, modern] = [text("layout/standard", "Standard"), text("layout/modern", "Modern")];
  const widthText = (count: number) =>
    `${count} ${text("layout/characters-per-line", "characters per line")}`;
  // The margin is stored in tenths of an inch: 15 gives 1.5 and 12.5 gives 1.25. The case for 10
  // is there because plain division would print "1" instead of "1.0".
  const marginText = (tenths: number) =>
    `${tenths === 10 ? "1.0" : tenths / 10}" ${text("layout/left-margin", "left margin")}`;
  // Each `otherLabel` is worded from the stored value itself, so that one outside the list can
  // still be named: a width of 58 reads "58 characters per line", and a template `:stage` reads
  // "stage". Choosing an entry writes to the same path that the row's value is about.
  return (
    <>
      <SelectRow<Keyword>
        label={text("layout/elements-template", "Elements template")}
        entries={[
          { value: ":feature", label: text("layout/film", "Film screenplay") },
          { value: ":tv", label: text("layout/television", "Television screenplay") },
          ...(hasNovel ? [{ value: ":novel" as const, label: text("layout/novel", "Novel") }] : []),
        ]}
        value={template}
        otherLabel={template.replace(":", "")}
        disabled={disabled}
        onChoose={(value) => change([[":template"], value])}
      />
      <SelectRow
        label={text("layout/page-layout", "Page Layout")}
        entries={[
          { value: 60, label: `${standard} - ${widthText(60)}` },
          { value: 61, label: `${modern} - ${widthText(61)}` },
        ]}
        value={width}
        otherLabel={widthText(width)}
        disabled={disabled}
        onChoose={(value) => change([[":page", ":max-chars"], value])}
      />
      <SelectRow
        label={text("layout/page-margins", "Page Margins")}
        entries={[
          { value: 15, label: `${standard} - ${marginText(15)}` },
          { value: 12.5, label: `${modern} - ${marginText(12.5)}` },
          { value: 10, label: `${text("layout/narrow", "Narrow")} - ${marginText(10)}` },
        ]}
        value={margin}
        otherLabel={marginText(margin)}
        disabled={disabled}
        onChoose={(value) => change([[":page", ":margin-left"], value])}
      />
    </>
  );
}

function SceneHeadingsRow() {
  const { text } = useApp();
  const { format, disabled, change } = useFormat();
  // A format without scene settings gives an empty object, so that bold reads as off rather than
  // failing.
  const scene = lookup(format.elements, ":scene") ?? {};
  // Spreads the changes into one call, so that values which belong together, such as `top` and
  // `page-break?`, are handed over together.
  const write = (values: object) => change(...changesBelow([":elements", ":scene"], values));
  const spacing = text("format/spacing-before", "Spacing before");
  const bold = text("format/bold", "Bold");
  // Page break and spacing share one choice but are two stored values, and so both are written
  // each time. Choosing the break sets `top` to 0 and the flag to true; choosing 1.5 sets `top` to
  // 1.5 and the flag to false. Were the flag left out of the second case, an earlier page break
  // would stay in force.
  return (
    <SettingRow label={text("layout/scene-headings", "Scene Headings")}>
      <span className="scene-spacing">
        {spacing}
        <ChoiceSelect<Spacing>
          label={spacing}
          entries={[
            { value: ":page-break", label: text("layout/page-break", "Page break") },
            { value: 1, label: "1" },
            { value: 1.5, label: "1½" },
            { value: 2, label: "2" },
          ]}
          value={spacingOf(scene)}
          disabled={disabled}
          onChoose={(top) =>
            write(top === ":page-break" ? { top: 0, "page-break?": true } : { top, "page-break?": false })
          }
        />
      </span>
      <NamedSwitch
        label={bold}
        names={[text("layout/regular", "Regular"), bold]}
        on={Boolean(scene["bold?"])}
        disabled={disabled}
        onClick={() => write({ "bold?": !scene["bold?"] })}
      />
    </SettingRow>
  );
}

type FlagProps = {
  readonly label: string;
  readonly path: readonly Keyword[];
  /** The stored flag says that the thing is off. */
  readonly isNegated?: boolean;
};

/**
 * Shows one stored flag as a switch. The path must lead to a boolean in the format; a missing one
 * counts as false.
 */
function FlagRow({ label, path, isNegated = false }: FlagProps) {
  const { format, disabled, change } = useFormat();
  const isSet = Boolean(getIn(format, path));
  // The two differ exactly when the switch should be on. For `:partial-sentences?`, which is
  // negated, a missing flag gives false against true, so the switch is on. A click writes the
  // opposite of the stored flag, not of the shown one, which is right for both kinds: here it
  // stores true, and the switch goes off.
  return (
    <SettingSwitch
      label={label}
      on={isSet !== isNegated}
      disabled={disabled}
      onClick={() => change([path, !isSet])}
    />
  );
}

function PageLayoutTab() {
  const { text } = useApp();
  // The labels quote the markers in the language of the script, which need not be that of the
  // interface.
  const { contd, more } = scriptWords[useQuery(":document/script-language")];
  return (
    <>
      <Actions />
      <PageRows />
      <SceneHeadingsRow />
      <FlagRow
        isNegated
        label={text("layout/whole-sentences", "Break action and dialogue at the end of a sentence")}
        path={[":partial-sentences?"]}
      />
      <FlagRow
        label={`${text("layout/auto-contd", "Automatically mark dialogue as ")}(${contd})`}
        path={[":elements", ":character", ":auto-contd?"]}
      />
      <FlagRow
        isNegated
        label={`${text("layout/break-markers", "Mark dialogues across page breaks with")} (${more})/(${contd})`}
        path={[":elements", ":character", ":no-break-markers?"]}
      />
      <PagePane />
    </>
  );
}

placeSettingsTab(":page", PageLayoutTab);
