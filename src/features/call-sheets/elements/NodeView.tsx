import { type NodeType, nodeById } from "@model/call-sheets/tree";
import { type ComponentType, memo } from "react";
import { Column, Columns, PageRoot, Picture, SheetPage, Spacer } from "./layout";
import { CrewCall, DepartmentNotes, KeyContacts, Weather } from "./of-the-day";
import { type ElementProps, useTree } from "./sheet-context";
import { CustomTable, CustomTableRow, Table, TableBody, TableRow } from "./tables";
import { Callout, DayLabel, DayNotes, FreeText, ProjectTitle, ShootingDate } from "./texts";

const callSheetNodeTypes: Readonly<Record<NodeType, ComponentType<ElementProps>>> = {
  PageRoot,
  SheetPage,
  Text: FreeText,
  ProjectTitle,
  ShootingDate,
  DayLabel,
  CrewCall,
  DayNotes,
  Callout,
  KeyContacts,
  DepartmentNotes,
  Weather,
  Image: Picture,
  Spacer,
  ThreeColumn: Columns,
  TwoColumn: Columns,
  Column,
  Table,
  TableBody,
  TableRow,
  CustomTable,
  CustomTableBody: TableBody,
  CustomTableRow,
};

const child = (id: string) => <NodeView key={id} id={id} />;

/** Each node follows its own entry, so that a letter draws one element. */
export const NodeView = memo(function NodeView({ id }: { readonly id: string }) {
  const node = useTree((tree) => nodeById(tree, id));
  if (!node) return null;
  const Element = callSheetNodeTypes[node.type];
  return <Element node={node} child={child} />;
});
