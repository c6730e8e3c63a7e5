// Somebody may be in the middle of a sentence while others replace the version that it stands on.
import { equal, getIn, keys } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { mergedText, mergingChange } from "@model/operations/text/merged-text";
import { scheduleItem } from "../document";
import { type Ops, setPathsOps } from "./basics";
import { latestId } from "./versions";

type Place = readonly [id: ParagraphId, field: Field];

/** The fields that an edit writes in; none for an edit that does anything else. */
export function writtenPlaces(operations: Ops): readonly Place[] {
  const places = operations.map(([kind, params]): readonly Place[] => {
    if (kind === ":change-content") return [[params["paragraph-id"], params.field ?? ":content"]];
    const id = kind === ":set-fields" ? params["paragraph-id"] : undefined;
    return id && kind === ":set-fields" ? Array.from(keys(params.to), (field) => [id, field] as const) : [];
  });
  return places.some((each) => each.length === 0) ? [] : places.flat();
}

export const areReplaced = (state: HoldsDocument, places: readonly Place[]): boolean =>
  places.some(([id]) => latestId(state, id) !== id);

const isTyped = (value: unknown): boolean =>
  typeof value === "string" || value === undefined || value === null;

/** The edit once more, for what has taken the place of its items. What others have changed there since stays. */
export function goingOnOps(state: HoldsDocument, operations: Ops): Ops {
  const after = applyDocumentOperations(state, operations);
  return writtenPlaces(operations).flatMap(([id, field]): Ops => {
    const next = scheduleItem(state, latestId(state, id));
    if (!next || next.id === id) return [];
    const items = [scheduleItem(state, id), next, scheduleItem(after, id)];
    const [before, first, later] = items.map((item) => getIn(item, fieldPath(field)));
    const forms = [before, first, later];
    if (forms.some(isRichText)) {
      const [old, theirs, own] = forms.map((form) => (isRichText(form) ? form : { t: "" }));
      const change = mergingChange(old!.t, theirs!.t, own!.t);
      return change.length > 0 ? [[":change-content", { "paragraph-id": next.id, field, change }]] : [];
    }
    if (equal(before ?? null, first ?? null)) return setPathsOps(next, [[field, later]]);
    if (!forms.every(isTyped)) return [];
    return setPathsOps(next, [
      [field, mergedText(...(forms.map((form) => form ?? "") as [string, string, string]))],
    ]);
  });
}
