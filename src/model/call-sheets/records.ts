import type { ParagraphId } from "@model/document/rich-text";
import { callSheetTables, threeColumns } from "./palette";
import { printTemplate } from "./template-text";
import { newTree, type Sketch, type TableKind } from "./tree";

declare module "@model/product/service-facts" {
  interface ServiceFacts {
    readonly "weather-icon-base"?: string;
  }
}

export type TemplateInfo = {
  readonly id: string;
  readonly title: string;
  /** See `template-text.ts`. */
  readonly template: string;
  /** Counts the changes of `template`. */
  readonly version: number;
  /** The save that made this version. Older versions of the application know their own by it. */
  readonly "save-id"?: string;
  /** The latest saves that this version has, the newest last. */
  readonly "save-ids"?: readonly string[];
  /** Of a day's own copy. */
  readonly "day-id"?: ParagraphId;
  /** The schedule that it belongs to. */
  readonly "script-id"?: string;
  readonly "script-default?"?: boolean;
  readonly "kestrane-default?"?: boolean;
};

/** Without the days' own copies, the oldest first. */
export type TemplateList = { readonly "template-ids": readonly string[]; readonly "default-id"?: string };

/** How many of the saves before it a save names. */
export const MOST_EARLIER_SAVES = 100;

export type TemplateSave = {
  readonly "save-id": string;
  readonly "template-id": string;
  readonly template: string;
  /** The layout in which the designer made these changes. Older versions of the application don't tell it. */
  readonly before?: string;
  /** The version that the designer started from. */
  readonly version: number;
  /** The designer's own saves since then, whose answers may be lost or still on their way. */
  readonly follows: readonly string[];
};

const table = (kind: TableKind): Sketch => ({
  type: "Table",
  props: callSheetTables.find(({ props }) => props?.["data-key"] === kind)?.props,
});

const elements: readonly Sketch[] = [
  threeColumns(
    [{ type: "ProjectTitle" }, { type: "DayNotes" }],
    [{ type: "DayLabel" }, { type: "ShootingDate" }, { type: "CrewCall" }],
    [{ type: "Weather" }],
  ),
  table("schedule"),
  table("talents"),
  table("background"),
  table("crew"),
  { type: "DepartmentNotes" },
  table("advance-schedule"),
];

let count = 0;

export const builtInTree = newTree(elements, () => `node-${++count}`);

export const builtInTemplate: TemplateInfo = {
  id: "built-in",
  title: "Standard",
  template: printTemplate(builtInTree),
  version: 1,
  "kestrane-default?": true,
};
