// A co-writer can move an act's or a sequence's first beat while somebody types in the name. The field then belongs to the
// next beat, and its writer goes on there.

import { effect } from "@client/core/loop/effects";
import { followEdits } from "@client/core/loop/guards";
import { focusField } from "@client/core/window/held-keys";
import { has } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { nameFieldId } from "../edits";

type Way = readonly [from: ParagraphId, to: ParagraphId, of: "act" | "sequence"];

declare module "@client/core/loop/effects" {
  interface Effects {
    /** The names that have gone to other beats. */
    readonly "follow-names"?: readonly Way[];
  }
}

type Caret = readonly [fieldId: string, start: number, end: number];
let carried: Caret | undefined;

/** Where the writer was in this name when it belonged to another beat. */
export function carriedCaret(fieldId: string): Caret | undefined {
  const caret = carried?.[0] === fieldId ? carried : undefined;
  carried = undefined;
  return caret;
}

function wayOf([kind, params]: DocumentOperation): readonly Way[] {
  if (kind !== ":set-fields" || params.unset?.length) return [];
  const { "paragraph-id": to, "other-id": from } = params;
  return from && to ? [[from, to, has(params.to, ":act-name") ? "act" : "sequence"]] : [];
}

followEdits((_, operations) => {
  const ways = operations.flatMap(wayOf);
  return ways.length > 0 ? { "follow-names": ways } : undefined;
});

effect("follow-names", (ways, { platform: { window } }) => {
  const { activeElement: field } = window.document;
  if (!(field instanceof HTMLInputElement)) return;
  for (const [from, to, of] of ways)
    for (const isInContents of [true, false]) {
      if (field.id !== nameFieldId(of, from, isInContents)) continue;
      const id = nameFieldId(of, to, isInContents);
      carried = [id, field.selectionStart ?? 0, field.selectionEnd ?? 0];
      focusField(window, id);
    }
});
