/*
 * Draws the palette of elements, sorted into tabs, with the sections for the selected element
 * below. A tile makes a sketch of its entry, which a click adds at once and a drag carries to the
 * page. While a tile has the focus, a typed sign is led into the element just added, and the other
 * keys go to the handler shared with the page. The chosen tab lives in the app's settings, not in
 * the component.
 */
import { event } from "@client/core/loop/events";
import { answerNow, useApp, useQuery } from "@client/core/views/view";
import { writesSign } from "@client/core/window/pressed-key";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import {
  callSheetLayouts,
  callSheetTables,
  callSheetWidgets,
  type PaletteEntry,
  paletteEntries,
  sketchOf,
} from "@model/call-sheets/palette";
import { type NodeType, nodeById, typedText } from "@model/call-sheets/tree";
import { newId } from "@model/data";
import type { KeyboardEvent } from "react";
import { Tabs } from "../Tabs";
import { useElementKeys } from "./DesignerPage";
import { beginDrag, elementOf } from "./dragging";
import { SelectionSections } from "./sections";

const TAB_SETTING = ":call-sheet/palette-tab";

/**
 * The first entry is the fallback for a setting that is unset or unknown, so its place matters.
 */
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
  const app = useApp();
  const { dispatch, text } = app;
  const onElementKey = useElementKeys();
  /** Who goes on typing after a press writes in the new element. */
  const writeIn = (key: KeyboardEvent) => {
    const editor = answerNow(app, ":schedule.call-sheet/editor");
    const selected = nodeById(editor?.layout?.tree, editor?.["selected-id"]);
    // A space is left out because it presses the focused button, which adds another element.
    const isTyped = writesSign(key.nativeEvent) && key.key !== " ";
    // The selection has to be of this tile's type; otherwise the sign isn't meant for an element
    // that came from here.
    if (!isTyped || selected?.type !== entry["widget-name"]) return;
    // This runs on keydown, before the browser inserts the sign, so moving the focus now lets that
    // same sign land in the field.
    const field = elementOf(document, selected.id)?.querySelector("textarea");
    field?.focus();
    // Words of its own stand there in English, whatever the language.
    const { custom } = sketchOf(entry, newId).props ?? {};
    const brought = [field?.placeholder, typedText(custom, "text"), typedText(custom, "title")];
    // Text that the element brought along is selected, so the first sign replaces it. Words that
    // differ from it are kept.
    if (brought.includes(field?.value)) field?.select();
  };
  const add = () => {
    // A fresh sketch with new ids for each press, so that one tile can be used many times. Unlike
    // a drop, a press names no place.
    dispatch(event(":schedule.call-sheet/add-node", { sketch: sketchOf(entry, newId) }));
    // Who doesn't see it adds a second one.
    requestAnimationFrame(() => {
      // Waits a frame so that the new element is drawn, and finds it through the selection. An
      // element already in view doesn't move.
      const id = answerNow(app, ":schedule.call-sheet/editor")?.["selected-id"];
      if (id) elementOf(document, id)?.scrollIntoView({ block: "nearest" });
    });
  };
  // A table has an icon of its own; a type without one gets the letter if its entry has a text
  // format, and the note if not.
  const icon = icons[entry["widget-name"]] ?? (entry["text-format?"] ? ":designer/letter" : ":designer/note");
  return (
    <button
      type="button"
      draggable
      onDragStart={(drag) => beginDrag(drag, { sketch: sketchOf(entry, newId) })}
      onClick={add}
      onKeyDown={(key) => {
        // The event's target is still the tile after writeIn has moved the focus, so the second
        // handler doesn't take it for a press in a field.
        writeIn(key);
        onElementKey(key);
      }}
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
