import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { SegmentedChoice, Select } from "@client/ui/pickers/Select";
import type { Path } from "@model/data";
import { type ReactNode, useId } from "react";

const zoomLevels = [60, 65, 75, 85, 90, 100, 110, 115, 125, 135, 140, 150, 160].map((percent, index) => ({
  label: `${percent}%`,
  value: String(index - 4),
}));

const scriptFonts = [
  { value: "courier-prime", label: "Courier Prime" },
  { value: "courier-prime-sans", label: "Courier Prime Sans" },
  { value: "courier-system", label: "Courier System" },
];
const documentFonts = [
  { value: "Inter", label: "Inter" },
  { value: "ptserif", label: "PT Serif" },
  { value: "soehne-mono", label: "Soehne Mono" },
];

type SwitchRowProps = {
  readonly label: string;
  readonly isOn: boolean;
  readonly events: readonly AppEvent[];
  readonly info?: ReactNode;
};

function SwitchRow({ label, isOn, events, info }: SwitchRowProps) {
  const { dispatch } = useApp();
  const id = useId();
  return (
    <div className="preference">
      <span className="flex-c gap1">
        <span id={id}>{label}</span>
        {info && (
          <Icon
            icon=":ui/info"
            size={14}
            color=":strong-muted"
            tooltip={{ label: info, wrap: true, maxWidth: 196 }}
          />
        )}
      </span>
      <Switch on={isOn} aria-labelledby={id} onClick={() => events.forEach(dispatch)} />
    </div>
  );
}

/** With `isNegated` the stored flag says that the thing is off. */
function SettingRow({
  label,
  path,
  isNegated = false,
}: {
  readonly label: string;
  readonly path: Path;
  readonly isNegated?: boolean;
}) {
  const isSet = Boolean(useQuery(":settings/value", path));
  return (
    <SwitchRow
      label={label}
      isOn={isSet !== isNegated}
      events={[event(":settings/set", { p: path, v: !isSet })]}
    />
  );
}

function Theme() {
  const { dispatch, text } = useApp();
  const label = text("settings/theme", "Theme");
  const modes = [
    { value: "day", label: text("settings/light", "Light"), icon: ":ui/day" },
    { value: "system", label: text("settings/system", "System"), icon: ":settings/display" },
    { value: "night", label: text("settings/dark", "Dark"), icon: ":ui/night" },
  ] as const;
  return (
    <div id="settings-themes">
      <div className="preference">{label}</div>
      <SegmentedChoice
        aria-label={label}
        entries={modes}
        active={useQuery(":settings/value", [":view", ":display-mode"]) ?? "system"}
        // Safe: one of the entries' values comes back.
        onClick={(mode) =>
          dispatch(event(":settings/display-mode", { mode: mode as (typeof modes)[number]["value"] }))
        }
      />
    </div>
  );
}

function Zoom() {
  const { dispatch, text } = useApp();
  const level = String(useQuery(":settings/value", [":view", ":page-zoom"]) ?? 0);
  const isDocument = useQuery(":plumetta?");
  const layout = useQuery(":page/layout");
  const hasSmartZoom = Boolean(layout?.["narrow?"]) && !isDocument;
  const isSmart = hasSmartZoom && !layout?.["no-squish?"];
  const label = text("settings/zoom-level", "Page zoom level");
  const zoom = (to: unknown) => dispatch(event(":settings/zoom-page", { level: String(to) }));
  return (
    <div id="settings-zoom-level">
      <div className="preference">
        {label}
        <Select
          aria-label={label}
          align=":right"
          entries={zoomLevels}
          activeValue={level}
          disabled={isSmart}
          onSelect={({ value }) => zoom(value)}
        />
      </div>
      <input
        type="range"
        aria-label={label}
        min={-4}
        max={8}
        value={level}
        disabled={isSmart}
        onChange={({ target }) => zoom(target.value)}
      />
      {hasSmartZoom && (
        <SwitchRow
          label={
            isSmart
              ? text("settings/squish-on", "Smart Zoom mode is active")
              : text("settings/squish-off", "Smart Zoom mode off")
          }
          info={
            isSmart
              ? text(
                  "settings/squish-mode-notice-info",
                  "This makes sure your screen state is respected in terms of line count, width, and position, which may appear as if your zoom setting is non-functional.",
                )
              : text(
                  "settings/squish-off-info",
                  "Your line widths do not match a regular page from a document, thus page count and page breaks have been disabled. Document structure may differ if viewed from another device.",
                )
          }
          isOn={isSmart}
          events={[
            event(":settings/set-view", { setting: [":mobile-squish?", !isSmart] }),
            event(":layout/recalculate-format"),
          ]}
        />
      )}
    </div>
  );
}

function Font() {
  const { dispatch, text } = useApp();
  const label = text("settings/script-font", "Script font");
  return (
    <div id="settings-fonts" className="preference">
      {label}
      <Select
        aria-label={label}
        align=":right"
        entries={useQuery(":plumetta?") ? documentFonts : scriptFonts}
        activeValue={useQuery(":view/font")?.font}
        onSelect={({ value }) => {
          dispatch(event(":settings/set-view", { setting: [":editor-font", value] }));
          dispatch(event(":layout/recalculate-view-font"));
        }}
      />
    </div>
  );
}

/** The preferences that one wants to try while looking at the page. */
export function QuickPreferences() {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const isDocument = useQuery(":plumetta?");
  const isCondensed = Boolean(useQuery(":settings/value", [":view", ":condensed?"]));
  const title = text("settings/writing-preferences", "Writing Preferences");
  const entry = { size: 16, alignLeft: true, fontSize: "f7", className: "preference-entry" };
  const close = event(":ui/toggle-off", { flag: ":settings/popover-open?" });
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
      <h2>{title}</h2>
      <Theme />
      <Zoom />
      <Font />
      {!isNarrow && (
        <SettingRow
          label={text("settings/popup-palette", "Popup formatting palette")}
          path={[":edit", ":popup-format-palette?"]}
        />
      )}
      {!isNarrow && !isDocument && (
        <SwitchRow
          label={text("settings/headers-footers", "Headers and footers")}
          info={text(
            "settings/headers-footers-info",
            "When enabled, shows header and footer margins in actual size. Only indicates page-breaks using a thinner line when disabled for a more compact reading experience.",
          )}
          isOn={!isCondensed}
          events={[event(":settings/set-condensed", { "on?": !isCondensed })]}
        />
      )}
      <SettingRow
        label={text("settings/auto-capitalize", "Auto capitalize")}
        path={[":edit", ":no-auto-capitalize?"]}
        isNegated
      />
      {isDocument && (
        <SettingRow
          label={text("settings/smart-quotes", "Smart quotes / em-dash")}
          path={[":edit", ":smartquotes?"]}
        />
      )}
      <hr />
      <IconButton
        {...entry}
        icon=":settings/sign-out"
        caption={text("sign-out", "Sign out")}
        onClick={[close, event(":logout", { "prompt?": true })]}
      />
    </section>
  );
}
