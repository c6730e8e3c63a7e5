import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { kindLabel } from "@client/editing/toolbar/ElementChooser";
import {
  FontSelect,
  ThemeChoice,
  useAccountFlag,
  useCondensedBreaks,
  ZoomSelect,
  ZoomSlider,
} from "@client/shell/bars/preference-controls";
import { Placed } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingRow, SettingSwitch, SettingsHeading } from "@client/ui/displays/SettingRow";
import { closeSettings } from "@features/settings/modal-place";
import { placeSettingsTab } from "@features/settings/registry";
import { featureKinds } from "@model/document/kinds-by-template";
import { NextKindRow } from "../elements/KindKeyRows";
import { useKinds } from "../elements/use-kinds";
import { NamedSwitchRow } from "../rows";

function LookRows() {
  const { text } = useApp();
  return (
    <>
      <SettingRow label={text("settings/theme", "Theme")}>
        <div className="theme-choice">
          <ThemeChoice />
        </div>
      </SettingRow>
      <SettingRow label={text("settings/page-zoom-level", "Page Zoom Level")}>
        <span className="zoom-controls">
          <ZoomSlider />
          <ZoomSelect />
        </span>
      </SettingRow>
      <SettingRow
        label={text("settings/script-font", "Script font")}
        description={text("settings/script-font-info", "Only affects editor, not exports")}
      >
        <FontSelect />
      </SettingRow>
    </>
  );
}

function UnassignedNumbersRow() {
  const { dispatch, text } = useApp();
  const { on } = useAccountFlag([":show-unassigned-scene-numbers?"]);
  return (
    <SettingSwitch
      label={text("settings/unassigned-numbers", "Show unassigned scene numbers")}
      on={on}
      onClick={() => dispatch(event(":settings/show-unassigned-scene-numbers", { "show-numbers?": !on }))}
    />
  );
}

function ScreenplayRows() {
  const { text } = useApp();
  const isDraft = useQuery(":topic/draft?");
  return (
    <>
      <NamedSwitchRow
        label={text("settings/headers-footers", "Headers and footers")}
        names={[text("settings/condensed", "Condensed"), text("settings/full", "Full")]}
        {...useCondensedBreaks()}
      />
      {isDraft && (
        <SettingRow
          label={text("settings/highlight-characters", "Highlight Characters")}
          description={text(
            "settings/highlight-characters-info",
            "Color highlight character lines in the script",
          )}
        >
          <SecondaryButton onClick={[closeSettings, event(":highlight-characters/open")]}>
            {text("settings/edit-colors", "Edit Colors...")}
          </SecondaryButton>
        </SettingRow>
      )}
    </>
  );
}

function SmartQuotesRow() {
  const { text } = useApp();
  return (
    <SettingSwitch
      label={text("settings/smart-quotes", "Smart quotes / em-dash")}
      description={text(
        "settings/smart-quotes-info",
        `Replace straight quotes ("') with their opening and closing variants. Turn two dashes into an em-dash.`,
      )}
      {...useAccountFlag([":edit", ":smartquotes?"])}
    />
  );
}

function ScriptFlow() {
  const { text } = useApp();
  const choices = [
    ...featureKinds.map((choice) => ({ ...choice, name: kindLabel(text, choice) })),
    ...useKinds().filter(({ isCustom }) => isCustom),
  ];
  return (
    <>
      <SettingsHeading
        label={text("settings/script-flow", "Script Flow")}
        description={text(
          "settings/script-flow-info",
          "Set which element comes next when you hit Return/Enter",
        )}
      />
      <NextKindRow
        label={text("settings/after-action", "Action is followed by")}
        kind=":action"
        choices={choices}
      />
      <NextKindRow
        label={text("settings/after-dialogue", "Dialogue is followed by")}
        kind=":dialogue"
        choices={choices}
      />
    </>
  );
}

function PreferencesTab() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  return (
    <>
      <LookRows />
      <SettingSwitch
        label={text("settings/show-word-count", "Show word count")}
        description={text("settings/word-count-info", "Appears in lower-right corner")}
        {...useAccountFlag([":show-word-count?"])}
      />
      {!isDocument && <UnassignedNumbersRow />}
      <NamedSwitchRow
        label={text("settings/formatting-palette", "Formatting Palette")}
        description={text("settings/formatting-palette-info", "Popup appears when text is selected")}
        names={[text("settings/fixed", "Fixed"), text("settings/popup", "Popup")]}
        {...useAccountFlag([":edit", ":popup-format-palette?"])}
      />
      <SettingSwitch
        label={text("settings/element-menu-title", "Element Menu")}
        description={text("settings/element-menu-short-info", "Icon next to paragraphs")}
        {...useAccountFlag([":edit", ":hide-element-menu?"], { isNegated: true })}
      />
      {!isDocument && <ScreenplayRows />}
      <SettingSwitch
        label={text("settings/auto-capitalize-title", "Auto-Capitalize")}
        description={text(
          "settings/auto-capitalize-info",
          "Automatically capitalize the first letter of each sentence.",
        )}
        {...useAccountFlag([":edit", ":no-auto-capitalize?"], { isNegated: true })}
      />
      {isDocument && <SmartQuotesRow />}
      <Placed at="spelling/settings-rows" />
      {!isDocument && <ScriptFlow />}
    </>
  );
}

placeSettingsTab(":display-preferences", PreferencesTab);
