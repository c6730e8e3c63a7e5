/*
 * Builds the settings tab in which breakdown tags are renamed, recoloured, switched off, given a
 * shortcut and added. Rows get their tags from the ordered-tags query; changes leave as events and
 * come back through that query. The one piece of state kept here is whether a row's shortcut
 * button is waiting for a key. The tab is registered while the module loads, so it has to be
 * imported for the tab to exist.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { ScriptSettings } from "@client/ui/displays/ScriptSettings";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { Switch } from "@client/ui/inputs/Switch";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import { placeSettingsTab } from "@features/settings/registry";
import { newId } from "@model/data";
import { tagName } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import { type KeyboardEvent, useRef, useState } from "react";
import { SavedInput } from "../parts/SavedInput";
import { TagColorPicker } from "./TagLabel";

type OfTag = { readonly tag: ProductionTag };

/**
 * A click arms the button, and the next key decides: a letter is sent as the new shortcut, another
 * key just ends the capture. A second click or the loss of focus ends it as well.
 */
function ShortcutCapture({ tag }: OfTag) {
  const { dispatch, text } = useApp();
  const [isCapturing, setIsCapturing] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // While armed, the key is kept from the browser and from handlers further up. Otherwise Tab
  // would move the focus away and Enter would click the button again.
  const capture = (pressed: KeyboardEvent) => {
    if (!isCapturing) return;
    pressed.preventDefault();
    pressed.stopPropagation();
    // Only names of a single letter pass: "m" and "M" do, "5", "F1" and "Enter" don't. The letter
    // is sent in the case in which it was typed.
    if (/^[a-z]$/i.test(pressed.key))
      dispatch(event(":production/set-tag-shortcut", { "tag-id": tag.id, "shortcut-key": pressed.key }));
    // Shift arrives as a key of its own before a capital letter, so it must not end the capture.
    if (pressed.key !== "Shift") setIsCapturing(false);
  };
  const start = () => {
    // Some browsers give a clicked button no focus.
    button.current?.focus();
    setIsCapturing(!isCapturing);
  };
  return (
    <>
      <button
        ref={button}
        type="button"
        className={classes("tag-key", isCapturing && "is-capturing")}
        disabled={tag["disabled?"]}
        aria-label={text("production.tags/shortcut", "Shortcut of %1: %2", [
          tagName(text, tag),
          tag.shortcut?.key ?? "?",
        ])}
        onClick={start}
        onKeyDown={capture}
        onBlur={() => setIsCapturing(false)}
      >
        {tag.shortcut?.key ?? "?"}
      </button>
      {/* A click beside it counts where it goes. */}
      <Popover
        open={isCapturing}
        anchor={button}
        anchorCorner="bottom right"
        popoverCorner="top right"
        useLegacy
      >
        <p role="status" className="tag-key-hint panel">
          {text("production.tags/shortcut-hint", "Press a key to assign a new shortcut")}
        </p>
      </Popover>
    </>
  );
}

/**
 * The switch shows the reverse of "disabled?", and a tag without that field counts as on. Each
 * control sends only the field it changes.
 */
function TagSettingsRow({ tag }: OfTag) {
  const { dispatch, text } = useApp();
  const isOff = Boolean(tag["disabled?"]);
  const update = (changes: Partial<ProductionTag>) =>
    dispatch(event(":production/update-tag", { "tag-id": tag.id, "info-changes": changes }));
  return (
    <li className="production-setting">
      <div className={classes("production-row flex-g1", isOff && "is-off")}>
        <TagColorPicker tag={tag} />
        <SavedInput
          id={`tag-label-${tag.id}`}
          label={text("production.tags/name", "Tag name")}
          value={tagName(text, tag)}
          onSave={(label) => update({ label })}
        />
        <ShortcutCapture tag={tag} />
      </div>
      <Switch on={!isOff} aria-label={tagName(text, tag)} onClick={() => update({ "disabled?": !isOff })} />
    </li>
  );
}

function TagSettings() {
  const { dispatch, text } = useApp();
  const tags = useQuery(":production/ordered-tags");
  // The id is made here and not in the handler, so that the new row's name field can be addressed
  // in advance: id "x1" gives "tag-label-x1", as TagSettingsRow builds it. The tag has to be added
  // first, since the other two events name an element that comes with its row.
  const add = () => {
    const id = newId();
    const field = { "element-id": `tag-label-${id}` };
    dispatch(event(":production/add-tag", { "tag-id": id }));
    dispatch(event(":ui.input/select", field));
    dispatch(event(":ui.input/focus", field));
  };
  return (
    <ScriptSettings>
      <SettingsHeading
        label={text("production/breakdown-tags", "Breakdown Tags")}
        description={text("production.tags/shared", "All scripts of the project share these categories.")}
      />
      <ul className="production-settings">
        {tags.map((tag) => (
          <TagSettingsRow key={tag.id} tag={tag} />
        ))}
      </ul>
      <SecondaryButton id="production-tag-new-btn" small icon=":ui/plus" onClick={add}>
        {text("production/add-category", "Add category")}
      </SecondaryButton>
    </ScriptSettings>
  );
}

placeSettingsTab(":production/breakdown", TagSettings);
