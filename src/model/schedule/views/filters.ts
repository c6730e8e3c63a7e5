import { equal, type Keyword, lookup } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { derivedOf, type ScheduleAnalysis } from "../derivation/result";
import { resourceById } from "../document";
import { columnValue, rowValues, sceneOf } from "../row-values";
import type { Resource, Row, ScheduleSettings, Sheet, ViewFilter } from "../types";
import type { View } from "./views";

type Item = Row | Sheet | Resource;
type Test = (item: Item) => boolean;

type FilterGround = HoldsDocument & {
  readonly analysis: ScheduleAnalysis | undefined;
  readonly settings: ScheduleSettings;
};

/** Nobody types into these, so what they show counts. Any other column asks for the row's own value. */
const shownColumns: readonly Keyword[] = [
  ":cast",
  ":pages",
  ":synopsis",
  ":estimated-time",
  ":episode-number",
  ":set",
  ":sheet",
];

function valueIn(ground: FilterGround, item: Item, column: Keyword): unknown {
  const isScene = item.kind === ":schedule/strip" || item.kind === ":schedule/sheet";
  // Safe: a field that the item doesn't have gives nothing.
  if (!isScene || !shownColumns.includes(column)) return lookup(item, column as ":id");
  const values = rowValues(ground.settings, sceneOf(ground, ground.analysis, item));
  return column === ":pages" ? values["line-count"] || undefined : columnValue(values, column);
}

function columnTest(ground: FilterGround, { op, column, value }: ViewFilter): Test | undefined {
  if (!column) return undefined;
  const has: Test = (item) => (valueIn(ground, item, column) ?? "") !== "";
  const is: Test = (item) => equal(valueIn(ground, item, column), value);
  if (op === ":has" || op === ":has-not") return (item) => has(item) === (op === ":has");
  return op === ":=" || op === ":not=" ? (item) => is(item) === (op === ":=") : undefined;
}

function resourceTest(ground: FilterGround, filter: ViewFilter): Test | undefined {
  const wanted = new Set([...(filter["resource-ids"] ?? [])].filter((id) => resourceById(ground, id)));
  if (wanted.size === 0) return undefined;
  const needed = ({ id, kind }: Item): readonly ParagraphId[] =>
    kind === ":schedule/resource" ? [id] : (derivedOf(ground.analysis, id)["resource-ids"] ?? []);
  return (item) => needed(item).some((id) => wanted.has(id)) === (filter.op === ":contains");
}

/** Nothing for a filter that can't be judged: one of a newer client, or of resources that are gone. */
function testOf(ground: FilterGround, filter: ViewFilter | undefined): Test | undefined {
  switch (filter?.["filter-kind"]) {
    case ":column":
      return columnTest(ground, filter);
    case ":resource":
      return resourceTest(ground, filter);
    case ":tag":
      return (item) =>
        Boolean("tag-id" in item && filter["tag-ids"]?.has(item["tag-id"])) === (filter.op === ":is");
    default:
      return undefined;
  }
}

/** Days and banners pass every filter. */
export function rowTest(ground: FilterGround, { order, filters, connector }: View["filter"]): Test {
  const tests = (order ?? []).flatMap((id) => testOf(ground, lookup(filters, id)) ?? []);
  return (item) => {
    if (tests.length === 0 || item.kind === ":schedule/day" || item.kind === ":schedule/banner") return true;
    return connector === ":and" ? tests.every((test) => test(item)) : tests.some((test) => test(item));
  };
}
