import { type DocumentFormat, fontSizeSteps, paragraphFormat } from "../document-format";
import type { Paragraph } from "../paragraph";
import { imageLineCount, paragraphLines } from "./paragraph-lines";

const PAGE_CHARS = 85;
export const SIDEBAR_WIDTH = 320;
export const NARROW_WIDTH = 768;
const DEFAULT_AUX_RATIO = 0.4;
const COMMENTS_WIDTH = 352;
const BESIDE_COMMENTS = 16;
const NARROW_MARGIN = 32;
/** In pixels, just what rounds to 13. What stands beside the page gives way before the text gets smaller. */
const READABLE_SIZE = 12.5;

const charRatios: Readonly<Record<string, number>> = {
  "soehne-mono": 0.614,
  "polar-mono": 0.635,
  "suisse-intl-mono": 0.645,
};

/** The width of a character of the page's grid at a font size of 1. */
export const charRatioOf = (font: string | undefined): number => charRatios[font ?? ""] ?? 0.602;

/** Settings keep the step as a number or as its text. */
export const fontSizeOfStep = (step: number | string | null | undefined): number =>
  fontSizeSteps[String(step ?? 0) as keyof typeof fontSizeSteps] ?? fontSizeSteps[0];

/** The characters per line that fit a narrow window. */
export const maxCharsForWindow = (windowWidth: number, charRatio: number, fontSize: number): number =>
  Math.trunc((windowWidth - 2 * NARROW_MARGIN) / (charRatio * fontSize));

/** What shares the window's width. Lengths are pixels. */
export type LayoutInputs = {
  readonly windowWidth: number;
  readonly maxChars: number;
  readonly marginChars: number;
  readonly charRatio: number;
  readonly fontSize: number;
  /** The text keeps its size and gets shorter lines instead of shrinking with the page. */
  readonly keepsFontSize?: boolean;
  readonly isLeftPinned?: boolean;
  readonly isRightPinned?: boolean;
  readonly rightWidth?: number;
  readonly areCommentsOpen?: boolean;
  readonly isAuxOpen?: boolean;
  readonly auxRatio?: number;
  /** How far the pointer has dragged the edge of the auxiliary view to the right. */
  readonly auxDrag?: number;
  readonly isMergeView?: boolean;
  /** Two texts are to stand side by side. */
  readonly isSplit?: boolean;
  readonly isSchedule?: boolean;
};

export type PageMetrics = {
  readonly "font-size": number;
  readonly "squish-ratio": number;
  readonly "squished?": boolean;
  /** Lines keep their distance when the text shrinks, and with it the scroll position keeps its meaning. */
  readonly "line-height-ratio": number;
  readonly "line-height": string;
  readonly "base-line-height": number;
  readonly "zoom-ratio": number;
  readonly page: { readonly width: number; readonly "text-width": number; readonly "conflict-ratio": number };
  readonly "gutter-left": { readonly width: number; readonly info: { readonly "margin-chars": number } };
  readonly "gutter-right": { readonly width: number; readonly offset: number };
  readonly "scene-numbers": { readonly "line-height": number };
  readonly "hide-bottom-buttons?": boolean;
  readonly "flip-element-menu?": boolean;
  /** The width of comments that lie over the text. */
  readonly "comments-center-width"?: number;
  /** Two texts can stand side by side. */
  readonly "holds-two?": boolean;
};

export type LeftSpace = { readonly width: number; readonly "page-left": number };

export type CommentsArea = LeftSpace & {
  readonly "comment-width": number;
  readonly "comment-mode-width": number;
  readonly "beside-page?": boolean;
  readonly "overlay?": boolean;
};

export type AuxViewMetrics = {
  readonly width: number;
  readonly ratio: number;
  readonly "show?": boolean;
  readonly "min-width": number;
  readonly "research-note-width": number;
  readonly "font-size": number;
  readonly "font-ratio": number;
  readonly "line-height": string;
};

export type PageLayout =
  | { readonly strategy: ":too-narrow" }
  | {
      readonly strategy: ":fits" | ":squish";
      readonly format: PageMetrics;
      readonly "left-space": LeftSpace;
      readonly "comments-area": CommentsArea;
      readonly "aux-view": AuxViewMetrics;
    };

/** The page at its full size, and the room that the sidebars leave. */
function measure(inputs: LayoutInputs) {
  const { windowWidth, maxChars, charRatio, fontSize } = inputs;
  const char = charRatio * fontSize;
  const pageWidth = PAGE_CHARS * char;
  const textWidth = maxChars * char;
  const marginLeft = inputs.marginChars * char;
  const isNarrow = windowWidth <= NARROW_WIDTH;
  const left = !isNarrow && (inputs.isLeftPinned || inputs.isMergeView) ? SIDEBAR_WIDTH : 0;
  const right = !isNarrow && inputs.isRightPinned ? (inputs.rightWidth ?? SIDEBAR_WIDTH) : 0;
  const available = windowWidth - left - right;
  const leastPage = Math.min((2 / 3) * pageWidth, windowWidth / 2);
  // Large letters are wanted large, so they shrink by a third at most.
  const readablePage = Math.max(leastPage, Math.min(pageWidth, PAGE_CHARS * charRatio * READABLE_SIZE));
  const leastAux = 0.33 * available;
  const wantedAux = (inputs.auxRatio ?? DEFAULT_AUX_RATIO) * available - (inputs.auxDrag ?? 0);
  const mostAux = Math.min(available / 2, textWidth + 64, available - readablePage);
  const aux = inputs.isAuxOpen ? Math.max(leastAux, Math.min(wantedAux, mostAux)) : 0;
  const commentsFit = readablePage + BESIDE_COMMENTS + COMMENTS_WIDTH + aux <= available;
  const splitSize = available / (2 * (maxChars + 8) * charRatio);
  const holdsTwo = splitSize >= Math.min(fontSize, READABLE_SIZE);
  const isSplit = inputs.isSplit && holdsTwo;
  return {
    char,
    pageWidth,
    textWidth,
    marginLeft,
    marginRight: pageWidth - marginLeft - textWidth,
    leastMargin: inputs.keepsFontSize ? NARROW_MARGIN : 4 * char,
    isNarrow,
    left,
    available,
    leastPage,
    readablePage,
    leastAux,
    aux,
    holdsTwo,
    isSplit,
    commentsFit,
    comments: inputs.areCommentsOpen && commentsFit ? COMMENTS_WIDTH : 0,
    fontSize: isSplit ? splitSize : fontSize,
  };
}

type Room = ReturnType<typeof measure>;

/** How one strategy shares the room. */
type Shares = {
  readonly squish: number;
  readonly fontSize: number;
  readonly lineRatio: number;
  readonly pageWidth: number;
  readonly marginLeft: number;
  readonly marginRight: number;
  readonly conflictMargin: number;
  readonly marginOffset: number;
  /** What is left beside the page, and how much of that is kept for comments. */
  readonly free: number;
  readonly comments: number;
  readonly commentWidth: number;
  readonly areCommentsBeside: boolean;
  readonly isOverlay: boolean;
  readonly aux: number;
  readonly showsAux: boolean;
  readonly hidesButtons: boolean;
};

function fullSize(inputs: LayoutInputs, room: Room): Shares {
  const free = inputs.isSchedule ? 0 : room.available - room.pageWidth - room.aux;
  const areCommentsBeside = room.commentsFit && !room.isSplit;
  return {
    squish: 1,
    fontSize: room.fontSize,
    lineRatio: 1,
    pageWidth: room.pageWidth,
    marginLeft: room.marginLeft,
    marginRight: room.marginRight,
    conflictMargin: room.leastMargin,
    marginOffset: (free + room.comments) / 2 < 8 ? 32 : 24,
    free,
    comments: room.comments,
    commentWidth: room.comments - 32,
    areCommentsBeside,
    isOverlay: Boolean(inputs.areCommentsOpen) && !areCommentsBeside,
    aux: room.aux,
    showsAux: room.leastPage + room.leastAux < room.available,
    hidesButtons: false,
  };
}

function squished(inputs: LayoutInputs, room: Room): Shares {
  const { isNarrow, available, leastPage, leastMargin } = room;
  const { areCommentsOpen, isMergeView = false, keepsFontSize } = inputs;
  const showsAux = leastPage + room.leastAux + room.comments <= available;
  const aux = showsAux ? room.aux : 0;
  const space = isNarrow ? inputs.windowWidth : available - aux;
  const isOverlay = isNarrow || isMergeView || !room.commentsFit;
  const isBeside = Boolean(areCommentsOpen) && !isOverlay;
  const comments = isBeside ? room.comments : 0;
  const wanted = isBeside ? space - comments - BESIDE_COMMENTS : space;
  const pageWidth = isMergeView ? Math.min(wanted, room.pageWidth) : wanted;
  // Where the text would get too small, the margins give way first.
  const readable = Math.min(READABLE_SIZE / room.fontSize, pageWidth / (room.textWidth + 2 * leastMargin));
  const squish = Math.min(
    1,
    isNarrow
      ? (pageWidth - 2 * leastMargin) / room.textWidth
      : Math.max(pageWidth / room.pageWidth, readable),
  );
  const marginRatio = (pageWidth - squish * room.textWidth) / (room.pageWidth - room.textWidth);
  const margin = (full: number) =>
    Math.max(isNarrow ? squish * leastMargin : marginRatio * full, keepsFontSize ? leastMargin : 0);
  const marginOffset = keepsFontSize ? 24 : isNarrow ? 8 : (isMergeView ? 4 : 8) * room.char * squish;
  return {
    squish,
    fontSize: keepsFontSize ? room.fontSize : squish * room.fontSize,
    lineRatio: isNarrow ? 1.2 : 1 / squish,
    pageWidth,
    marginLeft: margin(room.marginLeft),
    marginRight: margin(room.marginRight),
    conflictMargin: margin(room.marginLeft),
    marginOffset,
    free: space - pageWidth,
    comments,
    commentWidth: isBeside ? comments - 32 : 0,
    areCommentsBeside: !isOverlay && !room.isSplit,
    isOverlay,
    aux,
    showsAux,
    hidesButtons: space < 650,
  };
}

/** Whether the text keeps a readable size beside all that is open. */
export function isReadable(inputs: LayoutInputs): boolean {
  const { available, readablePage, leastAux, holdsTwo } = measure(inputs);
  if (inputs.isSplit) return holdsTwo;
  return readablePage + (inputs.isAuxOpen ? leastAux : 0) <= available;
}

/** Shares the window's width between the page and what stands beside it. */
export function pageLayout(inputs: LayoutInputs): PageLayout {
  const room = measure(inputs);
  if (room.available < (room.leastPage / room.pageWidth) * room.textWidth) return { strategy: ":too-narrow" };
  // A narrow window has no desk around the page, even where a small font would leave room for one.
  const fits = !room.isNarrow && room.available - room.comments - room.pageWidth - room.aux > 0;
  const shares = fits ? fullSize(inputs, room) : squished(inputs, room);
  const { squish, fontSize, lineRatio, pageWidth, marginLeft, marginRight } = shares;
  const textWidth = pageWidth - marginLeft - marginRight;
  const rightSpace = (shares.free + shares.comments) / 2;
  const leftSpace = shares.free - rightSpace;
  const pageLeft = (inputs.windowWidth - pageWidth) / 2;
  return {
    strategy: fits ? ":fits" : ":squish",
    format: {
      "font-size": fontSize,
      "squish-ratio": squish,
      "squished?": squish < 1,
      "line-height-ratio": lineRatio,
      "line-height": `${lineRatio}em`,
      "base-line-height": inputs.fontSize / fontSize,
      "zoom-ratio": inputs.fontSize / 16,
      page: {
        width: pageWidth,
        "text-width": textWidth,
        "conflict-ratio": ((pageWidth - 35) / 2 - 64 - 2 * shares.conflictMargin) / textWidth,
      },
      "gutter-left": {
        width: marginLeft,
        info: { "margin-chars": marginLeft / (room.fontSize * squish * inputs.charRatio) },
      },
      "gutter-right": { width: marginRight, offset: shares.marginOffset },
      "scene-numbers": { "line-height": 1.6 * lineRatio },
      "hide-bottom-buttons?": shares.hidesButtons,
      "holds-two?": room.holdsTwo,
      "flip-element-menu?": leftSpace + room.left < 128,
      ...(shares.isOverlay && { "comments-center-width": room.isSplit ? textWidth / 2 : textWidth }),
    },
    "left-space": { width: leftSpace, "page-left": pageLeft },
    "comments-area": {
      width: rightSpace,
      "page-left": pageLeft,
      "comment-width": shares.commentWidth,
      "comment-mode-width": shares.commentWidth,
      "beside-page?": shares.areCommentsBeside,
      "overlay?": shares.isOverlay,
    },
    "aux-view": {
      width: shares.aux,
      ratio: shares.aux / (room.available + (room.isNarrow ? shares.aux : 0)),
      "show?": shares.showsAux && Boolean(inputs.isAuxOpen),
      "min-width": room.leastAux,
      "research-note-width": Math.max(
        Math.min(room.leastAux, 512),
        Math.min((inputs.windowWidth - room.left - 44) / 2, 512),
      ),
      "font-size": fontSize,
      "font-ratio": inputs.charRatio,
      "line-height": `${1 / squish}em`,
    },
  };
}

/** The lines that a paragraph takes on the screen with the space around it; page breaks are not counted. */
export function paragraphHeightLines(paragraph: Paragraph, format: DocumentFormat): number {
  const own = paragraphFormat(format, paragraph);
  const text =
    paragraphLines(paragraph, format).length * (own["line-height"] ?? 1) * (own["size-factor"] ?? 1);
  const space = (own["padding-top"] ?? 0) + (own["padding-bottom"] ?? 0) + (own.top ?? 0) + (own.bottom ?? 0);
  return text + imageLineCount(paragraph) + space;
}
