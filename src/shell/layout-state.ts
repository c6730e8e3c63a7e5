import { isNarrowWindow } from "../core/accessors";
import type { State } from "../core/state";
import { getIn, type Keyword } from "../data";
import {
  type AuxViewMetrics,
  type CommentsArea,
  charRatioOf,
  fontSizeOfStep,
  type LeftSpace,
  type PageMetrics,
  SIDEBAR_WIDTH,
} from "../document/page-geometry";
import { hasPanels, tabsOf } from "./sidebar/panels";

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

export type Side = "sidebar" | "sidebar-right";

/** Takes the right sidebar over from its tabs. */
export type SidebarMode =
  ":chat" | ":breakdown-mode" | ":shot-list-mode" | ":table-read" | ":translation-mode";

/** The panels add their keys. */
export interface SidebarState {
  readonly width?: number;
  /** Floats over the page instead of taking its room. */
  readonly "unpinned?"?: boolean | null;
  readonly "open?"?: boolean | null;
  readonly tab?: Keyword | null;
  /** Comes back when the sidebar opens without a tab. */
  readonly "last-tab"?: Keyword | null;
  /** In place of the side's usual tabs. */
  readonly "tab-list"?: readonly Keyword[] | null;
  /** Those that the side has now; the layout works them out. */
  readonly tabs?: readonly Keyword[];
  readonly mode?: SidebarMode | null;
  readonly "support-open?"?: boolean;
  readonly "expanded-mobile?"?: boolean;
  readonly "show-help-soon?"?: boolean;
  readonly "help-open?"?: boolean;
  readonly state?: { readonly "collab-invite?"?: boolean };
}

export type AuxMode = ":notes" | ":stash" | ":history";

/** The panel between the page and the right sidebar. */
export type AuxView = Partial<AuxViewMetrics> & {
  readonly mode?: AuxMode | null;
  readonly "open?"?: boolean;
  readonly "resizing?"?: boolean;
  /** Where the pointer was when the resizing began. */
  readonly "resize-start-x"?: number;
};

declare module "../core/state" {
  interface EditState {
    readonly "view-font"?: ViewFont;
    readonly "view-format"?: ViewFormat;
    readonly sidebar?: SidebarState;
    readonly "sidebar-right"?: SidebarState;
    readonly "comments-layout"?: CommentsArea;
    readonly "left-gutter"?: LeftSpace;
    readonly "aux-view"?: AuxView;
  }
}

export const isDocumentFlavour = (state: State): boolean => state["env-info"]?.app === "plumetta";

export const deviceSetting = (state: State, ...path: readonly Keyword[]): unknown =>
  getIn(state, [":env-info", ":storage", "settings-non-persistent", ...path]) ??
  getIn(state, [":env-info", ":storage", "local", ...path]);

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

export const windowWidthOf = (state: State): number =>
  Number(getIn(state, [":env-info", ":window", ":dimensions", 0]) ?? 0);

/** In pixels, at the writer's zoom or at the given step. */
export function pageFontSize(state: State, step?: number | string): number {
  if (isNarrowWindow(state) && !keepsFontSize(state)) return 0.023 * windowWidthOf(state);
  const zoom = getIn(state, [":current-account", ":settings", ":view", ":page-zoom"]);
  return fontSizeOfStep(step ?? (typeof zoom === "string" || typeof zoom === "number" ? zoom : 0));
}

/** One line of the page in pixels. Documents have room between their lines already, so a phone adds none. */
export const lineHeightOf = (format: ViewFormat, isDocument: boolean): number =>
  format["font-size"] * (format["narrow?"] && isDocument ? 1 : format["line-height-ratio"]);

export function pageLineHeight(state: State): number {
  const format = state.edit?.["view-format"];
  return format ? lineHeightOf(format, isDocumentFlavour(state)) : pageFontSize(state);
}

/** Up to these widths a note has no room beside a sidebar, and two sidebars none beside each other. */
export const NO_ROOM_FOR_NOTE = 1512;
export const NO_ROOM_FOR_BOTH = 1024;

/** The right sidebar floats until the writer pins it. */
export function sidebarOf(state: State, side: Side): SidebarState {
  const sidebar = {
    "unpinned?": side === "sidebar-right",
    ...(getIn(state, [":current-account", ":settings", `:${side}`]) as SidebarState | undefined),
    ...state.edit?.[side],
  };
  return { ...sidebar, width: SIDEBAR_WIDTH, tabs: tabsOf(state, side, sidebar) };
}

/** A sidebar that has nothing to show takes no room, whatever the writer chose. */
export function isPinned(state: State, side: Side): boolean {
  const sidebar = sidebarOf(state, side);
  return !sidebar["unpinned?"] && hasPanels(sidebar);
}
