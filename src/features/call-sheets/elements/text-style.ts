import { hueNames } from "@client/ui/styles/tokens";
import type { Format } from "@model/call-sheets/tree";
import type { CSSProperties } from "react";

const weights = { semibold: 600, bold: 700 };

/** Nothing for what is neither a colour of the palette nor one in digits. */
function textColor(color: string | null | undefined): string | undefined {
  if (!color) return undefined;
  if (/^#([\da-f]{6}|[\da-f]{8})$/i.test(color)) return color.slice(0, 7);
  if (/^#[\da-f]{12}$/i.test(color)) return color.replace(/(\w\w)\w\w/g, "$1");
  return [...hueNames, "gray"].includes(color) ? `var(--${color}-60)` : undefined;
}

export const callSheetTextStyle = (format: Format): CSSProperties => ({
  fontSize: `${format["font-size"] ?? 1}em`,
  fontWeight: format["font-weight"] ? weights[format["font-weight"]] : undefined,
  textAlign: format.align ?? undefined,
  fontStyle: format.i ? "italic" : undefined,
  textDecoration: format.u ? "underline" : undefined,
  color: textColor(format.color),
});
