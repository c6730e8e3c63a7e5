// The settings of the selected element.
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { SettingRow, SettingSwitch } from "@client/ui/displays/SettingRow";
import { callSheetWidgetByName, hasSettings } from "@model/call-sheets/palette";
import { tableRowIds } from "@model/call-sheets/tables";
import {
  type Custom,
  lineage,
  MOST_COLUMNS,
  type NodeType,
  nodeById,
  type SheetNode,
} from "@model/call-sheets/tree";
import { newId } from "@model/data";
import type { ComponentType } from "react";
import { useCustomizedIds, useSheet, useTree } from "../elements/sheet-context";
import { useEditor } from "../queries";
import { type SectionProps, SpacerSection, TextFormatSection } from "./format-sections";

const setting = (node: SheetNode, values: Custom) =>
  event(":schedule.call-sheet/set-custom", { "node-id": node.id, values });

type HidingProps = SectionProps & {
  readonly flag: "hide-title?" | "hide-headers?";
  readonly label: string;
  readonly description?: string;
};

function HidingSwitch({ node, flag, ...texts }: HidingProps) {
  const { dispatch } = useApp();
  const isOn = Boolean(node.props.custom?.[flag]);
  return <SettingSwitch {...texts} on={isOn} onClick={() => dispatch(setting(node, { [flag]: !isOn }))} />;
}

function TableSection({ node }: SectionProps) {
  const { text } = useApp();
  const rowIds = tableRowIds(useSheet().data, node.props["data-key"]!);
  const customizedIds = useCustomizedIds(node.id);
  const plainIds = rowIds.filter((id) => !customizedIds.includes(id));
  const hint =
    rowIds.length > 0
      ? text("call-sheet/customize-hint", "Type over any cell, and put the rows in another order.")
      : text("call-sheet/no-rows-hint", "The rows come from a day's schedule.");
  return (
    <SettingRow label={text("call-sheet/rows", "Rows")} description={hint}>
      <SecondaryButton
        disabled={plainIds.length === 0}
        onClick={event(":schedule.call-sheet/customize-rows", { "node-id": node.id, "row-ids": plainIds })}
      >
        {text("call-sheet/customize-rows", "Customize rows")}
      </SecondaryButton>
    </SettingRow>
  );
}

function CustomTableSection({ node }: SectionProps) {
  const { text, dispatch } = useApp();
  const columns = node.props.custom?.["col-order"] ?? [];
  return (
    <div>
      <SettingRow
        label={text("call-sheet/columns", "Columns")}
        description={text(
          "call-sheet/columns-hint",
          "Add or remove columns. Each column has its own header and cells per row.",
        )}
      >
        <div className="call-joined">
          <IconButton
            icon=":phosphor/minus"
            size={16}
            aria-label={text("call-sheet/remove-column", "Remove column")}
            disabled={columns.length <= 1}
            onClick={setting(node, { "col-order": columns.slice(0, -1) })}
          />
          <output>{columns.length}</output>
          <IconButton
            icon=":phosphor/plus"
            size={16}
            aria-label={text("call-sheet/add-column", "Add column")}
            disabled={columns.length >= MOST_COLUMNS}
            onClick={() => dispatch(setting(node, { "col-order": [...columns, newId()] }))}
          />
        </div>
      </SettingRow>
      <HidingSwitch
        node={node}
        flag="hide-title?"
        label={text("call-sheet/hide-table-title", "Hide Title")}
        description={text("call-sheet/hide-title-hint", "Hide the title for this table.")}
      />
      <HidingSwitch
        node={node}
        flag="hide-headers?"
        label={text("call-sheet/hide-headers", "Hide headers")}
        description={text("call-sheet/hide-headers-hint", "Hide the headers for this table.")}
      />
      <SettingRow
        label={text("call-sheet/rows", "Rows")}
        description={text("call-sheet/rows-hint", "Append a new empty row to this table.")}
      >
        <SecondaryButton onClick={event(":schedule.call-sheet/add-row", { "node-id": node.id })}>
          {text("call-sheet/add-row", "Add Row")}
        </SecondaryButton>
      </SettingRow>
    </div>
  );
}

function NotesSection({ node }: SectionProps) {
  return (
    <HidingSwitch
      node={node}
      flag="hide-title?"
      label={useApp().text("call-sheet/hide-title", "Hide title")}
    />
  );
}

function ImageSection({ node }: SectionProps) {
  const { text } = useApp();
  return (
    <div>
      <SecondaryButton
        disabled={!node.props.custom?.["image-id"]}
        onClick={event(":schedule.call-sheet/remove-image", { "node-id": node.id })}
      >
        {text("call-sheet/remove-image", "Remove image")}
      </SecondaryButton>
    </div>
  );
}

const ownSections: { readonly [Type in NodeType]?: ComponentType<SectionProps> } = {
  Table: TableSection,
  CustomTable: CustomTableSection,
  DayNotes: NotesSection,
  Image: ImageSection,
};

function Section({ id }: { readonly id: string | undefined }) {
  const { text } = useApp();
  const node = useTree((tree) => nodeById(tree, id));
  if (!node) return null;
  const entry = callSheetWidgetByName.get(node.type);
  const name = entry && text(`call-sheet.palette/${entry.text}`, entry.text);
  const title = node.type === "Table" ? text("call-sheet/table", "Table") : name;
  const Own = ownSections[node.type];
  const target = { "node-id": node.id };
  return (
    <section>
      {title && <h3>{title}</h3>}
      {entry?.["lines-format?"] && <SpacerSection node={node} />}
      {entry?.["text-format?"] && <TextFormatSection node={node} />}
      {Own && <Own node={node} />}
      <div className="flex-c gap2">
        {!entry?.["no-reset?"] && (
          <SecondaryButton
            disabled={!hasSettings(node)}
            onClick={event(":schedule.call-sheet/reset-to-defaults", target)}
          >
            {text("call-sheet/reset", "Reset to defaults")}
          </SecondaryButton>
        )}
        <SecondaryButton
          icon=":ui/trash"
          color="red-70"
          onClick={event(":schedule.call-sheet/delete-node", target)}
        >
          {text("delete", "Delete")}
        </SecondaryButton>
      </div>
    </section>
  );
}

/** A row comes with its table. */
export function SelectionSections() {
  const id = useEditor((editor) => editor?.["selected-id"]);
  const tableId = useTree((tree) => {
    const [node, , table] = lineage(tree, id);
    return node?.type === "TableRow" || node?.type === "CustomTableRow" ? table?.id : undefined;
  });
  return (
    <>
      <Section id={id} />
      <Section id={tableId} />
    </>
  );
}
