import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { dict, equal, getIn, type Keyword } from "@model/data";
import type { Field } from "@model/document/rich-text";

/** A path below the document's format, with its new value. */
type FormatChange = readonly [path: readonly Keyword[], value: unknown];

/** Changes by key, such as `{ top: 1 }`, as changes below a path. */
export const changesBelow = (path: readonly Keyword[], values: object): readonly FormatChange[] =>
  Object.entries(values).map(([key, value]) => [[...path, `:${key}`], value]);

/** Single keys, never a whole map, so that two writers' changes both stay. What is so already is left out. */
export function changedFields(format: object, changes: readonly FormatChange[]) {
  const isNew = ([path, value]: FormatChange) => !equal(getIn(format, path) ?? null, value);
  const fields = changes.filter(isNew).map(([path, value]) => [[":format", ...path], value] as const);
  return fields.length > 0 ? dict<Field, unknown>(fields) : undefined;
}

/** The format of the open draft. Each call of `change` is one step of undo. */
export function useFormat() {
  const { dispatch } = useApp();
  const format = useQuery(":document/format");
  const disabled = !useQuery(":write-access?");
  function change(...changes: readonly FormatChange[]): void {
    const to = changedFields(format, changes);
    if (to) dispatch(event(":set-fields", { to }));
  }
  return { format, disabled, change };
}
