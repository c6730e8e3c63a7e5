import type { PageMask } from "@client/editing/scrolling/page-window-state";
import { remembered } from "@model/data";
import { orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { State } from "./state";

type UnderMask = { readonly shown: readonly ParagraphId[]; readonly newlyHidden: ReadonlySet<ParagraphId> };

/** What came since the mask was set is hidden too when hidden text is all around it. */
function divide(ids: readonly ParagraphId[], { active, hidden }: PageMask): UnderMask {
  const newlyHidden = new Set<ParagraphId>();
  let newcomers: ParagraphId[] = [];
  let isAfterHidden = true;
  const endNewcomers = (isBeforeHidden: boolean) => {
    if (isAfterHidden && isBeforeHidden) for (const id of newcomers) newlyHidden.add(id);
    newcomers = [];
    isAfterHidden = isBeforeHidden;
  };
  for (const id of ids) {
    if (hidden.has(id)) endNewcomers(true);
    else if (active.has(id)) endNewcomers(false);
    else newcomers.push(id);
  }
  endNewcomers(true);
  // Nothing tells any more where the section was, and the writer may be in the midst of its new text.
  if (!ids.some((id) => active.has(id))) newlyHidden.clear();
  return { shown: ids.filter((id) => !hidden.has(id) && !newlyHidden.has(id)), newlyHidden };
}

/** Scrolling asks again and again for the same order under the same mask. */
export const underMask = remembered(divide);

/** Whether the page leaves the paragraph out, since it shows only one section. */
export function isHidden(state: State, id: ParagraphId): boolean {
  const mask = state.edit?.["page/mask"];
  if (!mask || mask.active.has(id)) return false;
  return mask.hidden.has(id) || underMask(orderIds(state), mask).newlyHidden.has(id);
}
