import type { Dict } from "../data";
import type { HoldsDocument } from "./paragraph";
import type { ParagraphId } from "./rich-text";
export function footnoteCitations(
  _state: HoldsDocument,
  _style: string | undefined,
): Dict<ParagraphId, string> | undefined {
  return undefined;
}
