import { joinedText } from "../pairs/field-pairs";

/**
 * For a text that is stored as a whole: the new one, with what others have changed in the stored one since its writer
 * began from `from`.
 */
export function typedText(from: string, stored: unknown, text: string): string {
  // Where nothing is stored, the writer has begun from what is usual there.
  if (stored === from || typeof stored !== "string" || !stored) return text;
  return joinedText(from || null, stored, text) ?? "";
}
