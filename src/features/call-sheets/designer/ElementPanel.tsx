import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import {
  callSheetLayouts,
  callSheetTables,
  callSheetWidgets,
  type PaletteEntry,
  paletteEntries,
  sketchOf,
} from "@model/call-sheets/palette";
import type { NodeType } from "@model/call-sheets/tree";
import { newId } from "@model/data";
import { Tabs } from "../Tabs";
import { useElementKeys } from "./DesignerPage";
import { beginDrag } from "./dragging";
import { SelectionSections } from "./sections";

const TAB_SETTING = ":call-sheet/palette-tab";

const palettes = [
  [":all", "All", paletteEntries],
  [":widgets", "Widgets", callSheetWidgets],
  [":tables", "Tables", callSheetTables],
  [":layout", "Layout", callSheetLayouts],
] as const;

const icons: { readonly [Type in NodeType]?: IconId } = {
  Image: ":phosphor/image",
  Weather: ":phosphor/squares-four",
  Table: ":phosphor/table",
  CustomTable: ":phosphor/table",
  ThreeColumn: ":designer/three-columns",
  TwoColumn: ":designer/two-columns",
  Spacer: ":designer/spacer",
};

function Tile({ entry }: { readonly entry: PaletteEntry }) {
  const { dispatch, text } = useApp();
  const icon = icons[entry["widget-name"]] ?? (entry["text-format?"] ? ":designer/letter" : ":designer/note");
  return (
    <button
      type="button"
      draggable
      onDragStart={(drag) => beginDrag(drag, { sketch: sketchOf(entry, newId) })}
      onClick={() => dispatch(event(":schedule.call-sheet/add-node", { sketch: sketchOf(entry, newId) }))}
      onKeyDown={useElementKeys()}
    >
      <Icon icon={icon} size={16} color=":muted" />
      <span className="truncate">{text(`call-sheet.palette/${entry.text}`, entry.text)}</span>
    </button>
  );
}

export function ElementPanel() {
  const { dispatch, text } = useApp();
  const chosen = useQuery(":ui/setting-value", TAB_SETTING);
  const [current, , entries] = palettes.find(([id]) => id === chosen) ?? palettes[0];
  return (
    <div className="call-panel">
      <Tabs
        tabs={palettes.map(([id, label]) => [id, text(`call-sheet.palette/${label}`, label)] as const)}
        current={current}
        onPick={(value) => dispatch(event(":ui/set-value", { setting: TAB_SETTING, value }))}
      />
      <div className="call-tiles">
        {entries.map((entry) => (
          <Tile key={entry.text} entry={entry} />
        ))}
      </div>
      <SelectionSections />
    </div>
  );
}
