/*
 * Fills the settings dialog's part for element kinds: the entries that choose a kind, and the tab
 * that edits the chosen one. The two share no props; an entry dispatches `:doc-menu/switch-kind`,
 * and both the highlighted entry and `ElementEditor` follow `useEditedKind`. Both are registered
 * as the module loads, so it has to be imported for its side effects.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { kindIcon } from "@client/editing/toolbar/ElementChooser";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { closeSettings } from "@features/settings/modal-place";
import { placeElementEntries, placeSettingsTab } from "@features/settings/registry";
import { SettingsEntry } from "@features/settings/SettingsEntry";
import { advancedFlag } from "./AdvancedOptions";
import { ElementEditor } from "./ElementEditor";
import { useEditedKind, useKinds } from "./use-kinds";

function ElementEntries() {
  const { text } = useApp();
  const edited = useEditedKind();
  return (
    <>
      {useKinds().map(({ kind, name }) => (
        <SettingsEntry
          key={kind}
          label={name}
          icon={kindIcon(kind)}
          isCurrent={kind === edited?.kind}
          onClick={event(":doc-menu/switch-kind", { kind })}
        />
      ))}
      <SettingsEntry
        isQuiet
        label={text("format/add-element", "Add element")}
        icon=":phosphor/plus"
        onClick={event(":doc-menu/create-element")}
      />
    </>
  );
}

function ElementsTab() {
  const { text } = useApp();
  // The button hands over two events: one closes the settings, the other turns on the flag that
  // opens the advanced options.
  return (
    <>
      <ElementEditor />
      <div className="panel-foot">
        <SecondaryButton onClick={[closeSettings, event(":ui/toggle-on", { flag: advancedFlag })]}>
          {text("format/advanced-format-opts", "Advanced Format Options")}
        </SecondaryButton>
      </div>
    </>
  );
}

placeElementEntries(ElementEntries);
placeSettingsTab(":kind-format", ElementsTab);
