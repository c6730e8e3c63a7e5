/*
 * Draws the settings for the look of one sheet element: alignment, weight, style, colour and size
 * for text, and the height for a spacer. The controls show the effective format of the node, and
 * for alignment also what its parent column lays down. Nothing is kept here: each change leaves as
 * a set-format event, and the controls follow the node they are given.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { SettingRow } from "@client/ui/displays/SettingRow";
import type { IconId } from "@client/ui/icons/Icon";
import { colorSelectOptions } from "@client/ui/pickers/ColorPicker";
import { Select } from "@client/ui/pickers/Select";
import { callSheetFontSizes, callSheetHalfSteps, effectiveFormat } from "@model/call-sheets/palette";
import { type Format, nodeById, type SheetNode } from "@model/call-sheets/tree";
import { useTree } from "../elements/sheet-context";

export type SectionProps = { readonly node: SheetNode };

/**
 * Carries only the values that change, so one control doesn't overwrite what another has set. A
 * null switches a value off.
 */
const setting = (node: SheetNode, values: Format) =>
  event(":schedule.call-sheet/set-format", { "node-id": node.id, values });

/**
 * The value is a factor on 16 points, and only the label is rounded: 1 reads “16pt”, and 1.1 would
 * be 17.6 and read “18pt”.
 */
const sizes = callSheetFontSizes.map((value) => ({ value, label: `${Math.round(16 * value)}pt` }));
const heights = callSheetHalfSteps.map((value) => ({ value, label: String(value) }));

export function TextFormatSection({ node }: SectionProps) {
  const { text, dispatch } = useApp();
  const format = effectiveFormat(node);
  const column = useTree((tree) => nodeById(tree, node.parent)?.props);
  // The node's own alignment wins, then the parent's center, then its right. A parent with both
  // counts as centered, and without any of them the text is shown as left.
  const aligned = format.align ?? (column?.center ? "center" : column?.right ? "right" : "left");
  const black = text("color/black", "Black");
  // The button is given the finished event rather than a function, so the values are settled at
  // render. That is why italic and underline pass the opposite of what is shown.
  const toggle = (icon: IconId, label: string, isOn: boolean, values: Format) => (
    <IconButton icon={icon} size={16} tooltip={label} active={isOn} onClick={setting(node, values)} />
  );
  // The align value also names the icon, so a new alignment needs a :designer icon of the same
  // name. Pressing the active one sends it again and doesn't clear it.
  const alignment = (align: NonNullable<Format["align"]>, label: string) =>
    toggle(`:designer/${align}`, label, aligned === align, { align });
  // Semibold and bold share one value, so choosing one replaces the other. Pressing the active one
  // sends null.
  const weight = (icon: IconId, label: string, name: "semibold" | "bold") =>
    toggle(icon, label, format["font-weight"] === name, {
      "font-weight": format["font-weight"] === name ? null : name,
    });
  return (
    <div className="flex-c flex-wrap gap2">
      <div className="call-joined">
        {alignment("left", text("format/align-left", "Align left"))}
        {alignment("center", text("format/align-center", "Center"))}
        {alignment("right", text("format/align-right", "Align right"))}
      </div>
      <div className="call-joined">
        {weight(":designer/letter", text("format/semibold", "Semibold"), "semibold")}
        {weight(":format/b", text("format/bold", "Bold"), "bold")}
        {toggle(":format/i", text("format/italic", "Italic"), Boolean(format.i), { i: !format.i })}
        {toggle(":format/u", text("format/underline", "Underline"), Boolean(format.u), { u: !format.u })}
      </div>
      <Select
        aria-label={text("format/color", "Color")}
        entries={colorSelectOptions(text, black, false, true)}
        activeValue={format.color}
        activeLabel={black}
        onSelect={({ value }) => dispatch(setting(node, { color: typeof value === "string" ? value : null }))}
      />
      <Select
        compact
        aria-label={text("format/font-size", "Font size")}
        entries={sizes}
        activeValue={format["font-size"] ?? 1}
        onSelect={({ value }) => dispatch(setting(node, { "font-size": Number(value) }))}
      />
    </div>
  );
}

/**
 * A spacer without a height of its own is shown as 1 line.
 */
export function SpacerSection({ node }: SectionProps) {
  const { text, dispatch } = useApp();
  const label = text("call-sheet/spacer-lines", "Height in lines");
  return (
    <SettingRow label={label}>
      <Select
        compact
        aria-label={label}
        entries={heights}
        activeValue={effectiveFormat(node).lines ?? 1}
        onSelect={({ value }) => dispatch(setting(node, { lines: Number(value) }))}
      />
    </SettingRow>
  );
}
