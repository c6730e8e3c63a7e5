// What the quick preferences and their tab in the settings have in common.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SegmentedChoice, Select } from "@client/ui/pickers/Select";
import type { Path } from "@model/data";

const zoomLevels = [60, 65, 75, 85, 90, 100, 110, 115, 125, 135, 140, 150, 160].map((percent, index) => ({
  label: `${percent}%`,
  value: String(index - 4),
}));

const font = (value: string, label: string, fontFamily: string) => ({ value, label, style: { fontFamily } });
const scriptFonts = [
  font("courier-prime", "Courier Prime", "var(--font-script)"),
  font("courier-prime-sans", "Courier Prime Sans", "Cousine, monospace"),
  font("courier-system", "Courier System", '"Courier New", Courier, monospace'),
];
const documentFonts = [
  font("Inter", "Inter", "var(--font-document)"),
  font("ptserif", "PT Serif", '"Noto Serif", serif'),
  font("soehne-mono", "Soehne Mono", "Cousine, monospace"),
];

export type SwitchControl = { readonly on: boolean; readonly onClick: () => void };

/** With `isNegated` the stored flag says that the thing is off. */
export function useAccountFlag(path: Path, { isNegated = false } = {}): SwitchControl {
  const { dispatch } = useApp();
  const isSet = Boolean(useQuery(":settings/value", path));
  return { on: isSet !== isNegated, onClick: () => dispatch(event(":settings/set", { p: path, v: !isSet })) };
}

/** On while page breaks show headers and footers. */
export function useCondensedBreaks(): SwitchControl {
  const { dispatch } = useApp();
  const { on } = useAccountFlag([":view", ":condensed?"], { isNegated: true });
  return { on, onClick: () => dispatch(event(":settings/set-condensed", { "on?": on })) };
}

export function ThemeChoice() {
  const { dispatch, text } = useApp();
  const modes = [
    { value: "day", label: text("settings/light", "Light"), icon: ":ui/day" },
    { value: "system", label: text("settings/system", "System"), icon: ":settings/display" },
    { value: "night", label: text("settings/dark", "Dark"), icon: ":ui/night" },
  ] as const;
  return (
    <SegmentedChoice
      aria-label={text("settings/theme", "Theme")}
      entries={modes}
      active={useQuery(":settings/value", [":view", ":display-mode"]) ?? "system"}
      // Safe: one of the entries' values comes back.
      onClick={(mode) =>
        dispatch(event(":settings/display-mode", { mode: mode as (typeof modes)[number]["value"] }))
      }
    />
  );
}

function useZoom() {
  const { dispatch, text } = useApp();
  return {
    label: text("settings/zoom-level", "Page zoom level"),
    level: String(useQuery(":settings/value", [":view", ":page-zoom"]) ?? 0),
    zoom: (to: unknown) => dispatch(event(":settings/zoom-page", { level: String(to) })),
  };
}

export function ZoomSelect({ disabled }: { readonly disabled?: boolean }) {
  const { label, level, zoom } = useZoom();
  return (
    <Select
      aria-label={label}
      align=":right"
      entries={zoomLevels}
      activeValue={level}
      disabled={disabled}
      onSelect={({ value }) => zoom(value)}
    />
  );
}

export function ZoomSlider({ disabled }: { readonly disabled?: boolean }) {
  const { label, level, zoom } = useZoom();
  return (
    <input
      type="range"
      aria-label={label}
      min={-4}
      max={8}
      value={level}
      disabled={disabled}
      onChange={({ target }) => zoom(target.value)}
    />
  );
}

export function FontSelect() {
  const { dispatch, text } = useApp();
  const fonts = useQuery(":plumetta?") ? documentFonts : scriptFonts;
  return (
    <Select
      aria-label={text("settings/script-font", "Script font")}
      align=":right"
      entries={fonts}
      activeValue={useQuery(":view/chosen-font")}
      onSelect={({ value }) => {
        dispatch(event(":settings/set-view", { setting: [":editor-font", value] }));
        dispatch(event(":layout/recalculate-view-font"));
      }}
    />
  );
}
