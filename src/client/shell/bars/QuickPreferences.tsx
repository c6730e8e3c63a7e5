/*
 * Offers the preferences that sit in a small panel, with the theme, zoom, font and a list of
 * switches, plus ways to search, help and sign out. Values come from queries and account flags,
 * and changes go out as events or through the shared preference controls. Window width and kind of
 * script choose the rows. The zoom part also looks at the page layout, since an active Smart Zoom
 * takes over from the manual controls.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { useOpen } from "@client/ui/overlays/open-flag";
import { type ReactNode, useId } from "react";
import { Placed } from "../places";
import {
  FontSelect,
  type SwitchControl,
  ThemeChoice,
  useAccountFlag,
  useCondensedBreaks,
  ZoomSelect,
  ZoomSlider,
} from "./preference-controls";

/**
 * Everything besides the label and the explanation goes on to the Switch, so the result of
 * useAccountFlag can be spread straight into a row.
 */
type SwitchRowProps = SwitchControl & { readonly label: string; readonly info?: ReactNode };

export function SwitchRow({ label, info, ...control }: SwitchRowProps) {
  // Joins the label to its switch. A generated id stays unique even if the same row is drawn
  // twice, and it is set after the spread so that nothing in the control replaces it.
  const id = useId();
  return (
    <div className="preference">
      <span className="flex-c gap1">
        <label htmlFor={id}>{label}</label>
        {info && (
          <Icon
            icon=":ui/info"
            size={14}
            color=":strong-muted"
            tooltip={{ label: info, wrap: true, maxWidth: 196 }}
          />
        )}
      </span>
      <Switch {...control} id={id} />
    </div>
  );
}

/**
 * Shared by the button that toggles the explanation and the hook that reads it; the two must
 * agree.
 */
const smartZoomInfo = ":mobile-squish-info";

/** A finger can't hover, so a tap puts the explanation under the row. */
function SmartZoomRow({ isOn }: { readonly isOn: boolean }) {
  const { dispatch, text } = useApp();
  const isExplained = useOpen(smartZoomInfo);
  const label = isOn
    ? text("settings/squish-on", "Smart Zoom mode is active")
    : text("settings/squish-off", "Smart Zoom mode off");
  // Describes the present state, not what the switch would do, and serves twice: as the hover
  // title and as the paragraph that a tap unfolds.
  const explanation = isOn
    ? text(
        "settings/squish-mode-notice-info",
        "This makes sure your screen state is respected in terms of line count, width, and position, which may appear as if your zoom setting is non-functional.",
      )
    : text(
        "settings/squish-off-info",
        "Your line widths do not match a regular page from a document, thus page count and page breaks have been disabled. Document structure may differ if viewed from another device.",
      );
  // Stores the opposite of what is shown and then has the format worked out again. The order
  // matters, since a recalculation before the setting would still use the old mode.
  function toggle(): void {
    dispatch(event(":settings/set-view", { setting: [":mobile-squish?", !isOn] }));
    dispatch(event(":layout/recalculate-format"));
  }
  return (
    <>
      <div className="preference">
        <button
          type="button"
          className="flex-c gap1"
          title={explanation}
          aria-expanded={Boolean(isExplained)}
          onClick={() => dispatch(event(":ui/toggle", { flag: smartZoomInfo }))}
        >
          {label}
          <Icon icon=":ui/info" size={14} color=":strong-muted" />
        </button>
        <Switch on={isOn} onClick={toggle} aria-label={label} />
      </div>
      {isExplained && <p className="muted f8">{explanation}</p>}
    </>
  );
}

function Zoom() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const layout = useQuery(":page/layout");
  // This asks whether the page layout is narrow, not the window. Without a layout, or for a
  // document, Smart Zoom isn't offered and the zoom controls stay enabled.
  const hasSmartZoom = Boolean(layout?.["narrow?"]) && !isDocument;
  // The layout holds the negative, so an absent "no-squish?" means on. A narrow page without it
  // disables the select and the slider; with it set to true the row stays, switched off, and both
  // controls work again.
  const isSmart = hasSmartZoom && !layout?.["no-squish?"];
  return (
    <div id="settings-zoom-level">
      <div className="preference">
        {text("settings/zoom-level", "Page zoom level")}
        <ZoomSelect disabled={isSmart} />
      </div>
      <ZoomSlider disabled={isSmart} />
      {hasSmartZoom && <SmartZoomRow isOn={isSmart} />}
    </div>
  );
}

/** The page of a narrow window has no room for it. */
function WordCountRow() {
  const { text } = useApp();
  // Shows 0 until a count is there. The number is grouped by the default locale, so 12345 reads
  // "12,345" in American English.
  const count = useQuery(":analysis/word-count") ?? 0;
  return (
    <div className="preference">
      {text("settings/word-count", "Word count")}
      <span>{new Intl.NumberFormat().format(count)}</span>
    </div>
  );
}

/** About what only a wide window shows. */
function WideRows() {
  const { text } = useApp();
  // Called up here because its row is left out for documents, and a hook inside that condition
  // would break the order of hooks. The other flags are read in rows that are drawn on every
  // render.
  const breaks = useCondensedBreaks();
  // The element menu is stored as a flag for hiding while its label speaks of showing, hence
  // isNegated. Without it the switch would say the reverse of what the page does.
  return (
    <>
      <SwitchRow
        label={text("settings/word-count", "Word count")}
        {...useAccountFlag([":show-word-count?"])}
      />
      <SwitchRow
        label={text("settings/popup-palette", "Popup formatting palette")}
        {...useAccountFlag([":edit", ":popup-format-palette?"])}
      />
      <SwitchRow
        label={text("settings/element-menu", "Element menu")}
        info={text(
          "settings/element-menu-info",
          "The icon in the left margin indicating the currently selected element type. Clicking on the icon allows you to change the element type. Reach it via right-click when disabled.",
        )}
        {...useAccountFlag([":edit", ":hide-element-menu?"], { isNegated: true })}
      />
      {!useQuery(":plumetta?") && (
        <SwitchRow
          label={text("settings/headers-footers", "Headers and footers")}
          info={text(
            "settings/headers-footers-info",
            "When enabled, shows header and footer margins in actual size. Only indicates page-breaks using a thinner line when disabled for a more compact reading experience.",
          )}
          {...breaks}
        />
      )}
    </>
  );
}

/** The preferences that one wants to try while looking at the page. */
export function QuickPreferences() {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const isDocument = useQuery(":plumetta?");
  // Read for every kind of script although just documents show the row, as a hook can't stand
  // inside the condition.
  const smartQuotes = useAccountFlag([":edit", ":smartquotes?"]);
  const title = text("settings/writing-preferences", "Writing Preferences");
  // The common look of the plain entries. It is spread first, so an entry can override a value
  // after it.
  const entry = { size: 16, alignLeft: true, fontSize: "f7", className: "preference-entry" };
  // Names the flag that opens the popover in the navigation bar. Entries that leave for another
  // dialog send it ahead of their own event, so the panel doesn't stay open over what follows.
  const close = event(":ui/toggle-off", { flag: ":settings/popover-open?" });
  // The narrow panel swaps the link to all settings for search, which first clears the top menu's
  // panel, and shows the word count itself instead of a switch for it.
  return (
    <section aria-label={title} className="preferences">
      {!isNarrow && (
        <IconButton
          {...entry}
          icon=":phosphor/gear-six"
          caption={text("settings/all", "All Settings")}
          onClick={event(":settings/open", {})}
        />
      )}
      {isNarrow && (
        <IconButton
          {...entry}
          icon=":sidebar/search"
          caption={text("search", "Search")}
          onClick={[
            event(":ui/set-value", { setting: ":top-menu/panel", value: null }),
            event(":search/open"),
          ]}
        />
      )}
      <h2>{title}</h2>
      <div id="settings-themes">
        <div className="preference">{text("settings/theme", "Theme")}</div>
        <ThemeChoice />
      </div>
      <Zoom />
      <div id="settings-fonts" className="preference">
        {text("settings/script-font", "Script font")}
        <FontSelect />
      </div>
      {isNarrow ? <WordCountRow /> : <WideRows />}
      <SwitchRow
        label={text("settings/auto-capitalize", "Auto capitalize")}
        {...useAccountFlag([":edit", ":no-auto-capitalize?"], { isNegated: true })}
      />
      {isDocument && (
        <SwitchRow label={text("settings/smart-quotes", "Smart quotes / em-dash")} {...smartQuotes} />
      )}
      <Placed at="spelling/quick-rows" />
      {!isDocument && (
        <SecondaryButton
          fullWidth
          fontSize="f7"
          extraClass="flex-n mt1"
          onClick={[close, event(":highlight-characters/open")]}
        >
          {text("settings/highlight-characters", "Highlight Characters")}
        </SecondaryButton>
      )}
      <hr />
      <IconButton
        {...entry}
        icon=":phosphor/question"
        caption={text("menu/help", "Help")}
        onClick={[close, event(":support/open")]}
      />
      {useQuery(":current-account") && (
        <IconButton
          {...entry}
          icon=":settings/sign-out"
          caption={text("sign-out", "Sign out")}
          onClick={[close, event(":logout", { "prompt?": true })]}
        />
      )}
    </section>
  );
}
