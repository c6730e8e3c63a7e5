import { getIn, type Keyword, lookup } from "@model/data";
import { documentElementTable } from "@model/document/element-kinds";
import { charRatioOf, fontSizeOfStep, type PageMetrics } from "@model/document/lines/page-geometry";
import { isDocumentFlavour, isNarrowWindow, windowDimensions } from "../state/accessors";
import { deviceSettingPath } from "../state/account-settings";
import type { State } from "../state/state";

export type ViewFont = {
  readonly "default-font": string;
  readonly font: string;
  /** The width of a character of the page's grid at a font size of 1. */
  readonly "char-ratio": number;
  readonly "font-class": string;
  readonly "proportional?": boolean;
};

/** The page as this window shows it. */
export type ViewFormat = PageMetrics & {
  readonly font: string;
  readonly "narrow?": boolean;
  readonly "narrow-max-chars": number | null;
  /** In a narrow window a script gets shorter lines instead of smaller letters. */
  readonly "no-squish?": boolean;
};

declare module "../state/state" {
  interface EditState {
    readonly "view-font"?: ViewFont;
    readonly "view-format"?: ViewFormat;
  }
}

export const deviceSetting = (state: State, ...path: readonly Keyword[]): unknown =>
  getIn(state, [":env-info", ":storage", "settings-non-persistent", ...path]) ??
  getIn(state, deviceSettingPath(path));

const monospacedFonts: ReadonlySet<string> = new Set([
  "courier-system",
  "polar-mono",
  "soehne-mono",
  "suisse-intl-mono",
  "courier-prime",
  "courier-prime-sans",
]);

/** The font that the writer chose on this device, else the flavour's. */
export function viewFontOf(state: State): ViewFont {
  const defaultFont = isDocumentFlavour(state) ? "Inter" : "courier-prime";
  const chosen = deviceSetting(state, ":view", ":editor-font");
  const font = typeof chosen === "string" ? chosen : defaultFont;
  const isProportional = !monospacedFonts.has(font);
  return {
    "default-font": defaultFont,
    font,
    "char-ratio": charRatioOf(font),
    "font-class": `${isProportional ? "script" : "mono"}-${font}`,
    "proportional?": isProportional,
  };
}

export const squishesWhenNarrow = (state: State): boolean =>
  Boolean(deviceSetting(state, ":view", ":mobile-squish?"));

/** In a narrow window the text keeps its size and gets shorter lines. */
export const keepsFontSize = (state: State): boolean =>
  isNarrowWindow(state) && (isDocumentFlavour(state) || !squishesWhenNarrow(state));

export const windowWidthOf = (state: State): number => windowDimensions(state)?.[0] ?? 0;

/** In pixels, at the writer's zoom or at the given step. */
export function pageFontSize(state: State, step?: number | string): number {
  if (isNarrowWindow(state) && !keepsFontSize(state)) return 0.023 * windowWidthOf(state);
  const zoom = getIn(state, [":current-account", ":settings", ":view", ":page-zoom"]);
  return fontSizeOfStep(step ?? (typeof zoom === "string" || typeof zoom === "number" ? zoom : 0));
}

function measureWholeLines(): boolean {
  const probe = document.createElement("div");
  probe.style.cssText = "position: absolute; font-size: 10px; line-height: 14.5px";
  probe.textContent = "x";
  document.body.append(probe);
  const { height } = probe.getBoundingClientRect();
  probe.remove();
  return height === 14;
}

let wholeLines: boolean | undefined;

/** WebKit drops what a line has over a whole pixel, and the text would move away from where the page counts it. */
function drawsWholeLines(): boolean {
  wholeLines ??= typeof document !== "undefined" && measureWholeLines();
  return wholeLines;
}

/** One line of the page in pixels. Documents have room between their lines already, so a phone adds none. */
export function lineHeightOf(format: ViewFormat, isDocument: boolean): number {
  const height = format["font-size"] * (format["narrow?"] && isDocument ? 1 : format["line-height-ratio"]);
  if (!drawsWholeLines()) return height;
  // Most lines of a document are those of its plain text, which are higher than one of the page.
  const factor = (isDocument && lookup(documentElementTable, ":general")?.format["line-height"]) || 1;
  return Math.round(height * factor) / factor;
}

export function pageLineHeight(state: State): number {
  const format = state.edit?.["view-format"];
  return format ? lineHeightOf(format, isDocumentFlavour(state)) : pageFontSize(state);
}
