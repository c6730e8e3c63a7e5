import { nameOf } from "@model/data";
import type { RichText } from "@model/document/rich-text";

/** From the start up to, not including, the end. */
export type TextRange = readonly [start: number, end: number];

export type SearchResultRange = readonly [range: TextRange, isCurrent: boolean];

export type ChangeMark = {
  readonly changemark?: "ins" | "del" | "hidden";
  /** An account, or "owner". */
  readonly author?: string;
  readonly "prompt-id"?: string | null;
  readonly revision?: string;
};

/** Deleted text that still shows at a place of the field. */
export type DeleteMark = RichText & { readonly offset: number };

/** What shows over the text of a field without being part of it. */
export type EditDecorations = {
  readonly comments?: readonly (readonly [range: TextRange, comment: string])[];
  readonly changemarks?: readonly (readonly [range: TextRange, mark: ChangeMark])[];
  readonly misspellings?: Iterable<TextRange>;
  /** Words that name an element of the breakdown, with its id. */
  readonly "named-elements"?: readonly (readonly [range: TextRange, id: string])[];
  /** The misspelled word that is under review. */
  readonly "focused-word"?: TextRange | null;
  readonly references?: readonly (readonly [range: TextRange, color: string])[];
  readonly "remote-selections"?: readonly (readonly [range: TextRange, { readonly color: string }])[];
  readonly "search-results"?: readonly SearchResultRange[];
  /** The field's share of a selection over several paragraphs. */
  readonly selection?: TextRange | null;
  readonly "delete-marks"?: readonly DeleteMark[];
  /** Deleted text takes no room: a marker shows it to the pointer. */
  readonly "hover-deletes?"?: boolean;
  /** The whole paragraph is deleted. */
  readonly "del-marker?"?: boolean;
};

/** A stretch of text with the classes that it gets. */
export type DecoratedSpan = {
  readonly start: number;
  readonly end: number;
  readonly className: string;
  /** Of a co-writer's selection. */
  readonly color?: string;
  /** What the marks of a change tell whoever hears the text. */
  readonly role?: "insertion" | "deletion" | undefined;
};

const changeRoles = { ins: "insertion", del: "deletion", hidden: undefined } as const;

const span = ([start, end]: TextRange, ...names: readonly (string | false | null | undefined)[]) => ({
  start,
  end,
  className: names.filter(Boolean).join(" "),
});

const plain = (name: string): string => (name.startsWith(":") ? nameOf(name as `:${string}`) : name);

const spansByKey = {
  comments: ({ comments = [] }) => comments.map(([range, id]) => span(range, "comment", `comment-${id}`)),
  changemarks: ({ changemarks = [] }) =>
    changemarks.map(([range, { changemark, author, revision, "prompt-id": prompt }]) => ({
      ...span(
        range,
        "paragraph-fragment",
        changemark && `changemark-${changemark}`,
        author && `by-${author}`,
        revision && `in-revision-${plain(revision)}`,
        prompt && `prompt-${plain(prompt)}`,
      ),
      role: changemark && changeRoles[changemark],
    })),
  "named-elements": ({ "named-elements": named = [] }) =>
    named.map(([range, id]) => span(range, "paragraph-highlight", "is-named", `highlight-${id}`)),
  misspellings: ({ misspellings = [] }) => Array.from(misspellings, (range) => span(range, "spelling")),
  "focused-word": ({ "focused-word": range }) => (range ? [span(range, "focused")] : []),
  references: ({ references = [] }) => references.map(([range, color]) => span(range, "color", plain(color))),
  "remote-selections": ({ "remote-selections": selections = [] }) =>
    selections.map(([range, { color }]) => ({
      ...span(range, "page-remote-text-selected", `page-remote-text-selected-${plain(color)}`),
      color: plain(color),
    })),
  "search-results": ({ "search-results": results = [] }) =>
    results.map(([range, isCurrent]) => span(range, "found", isCurrent && "target pulse-teal-30")),
  selection: ({ selection }) => (selection ? [span(selection, "page-text-selected")] : []),
} satisfies { readonly [Key in keyof EditDecorations]?: (all: EditDecorations) => readonly DecoratedSpan[] };

/** The decorations that lie over stretches of text; the others stand between characters. */
export type SpanKey = keyof typeof spansByKey;
export const spanKeys = Object.keys(spansByKey) as readonly SpanKey[];

/** The stretches of one kind, cut to a text of that length. */
export const decoratedSpans = (
  decorations: EditDecorations,
  key: SpanKey,
  length: number,
): readonly DecoratedSpan[] =>
  spansByKey[key](decorations)
    .map((found) => ({ ...found, start: Math.max(0, found.start), end: Math.min(length, found.end) }))
    .filter(({ start, end }) => start < end);
