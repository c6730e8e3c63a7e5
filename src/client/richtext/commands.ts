import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { ContainerRef, MarkKey, RichText } from "@model/document/rich-text";
import type { TextChange } from "@model/operations/types";
import type { DeleteMark, SearchResultRange, TextRange } from "./editor/edit-decorations";

/** A caret or a selected stretch of one field. Anchor and head hold when both are given. */
export type FieldSelection = {
  readonly offset?: number | ":end" | null;
  readonly length?: number | ":end" | null;
  readonly anchor?: number | null;
  readonly head?: number | null;
};

type RemoteSelection = FieldSelection & { readonly color: string };

/** A mark by its key, with or without the colon. */
type FormatKey = MarkKey | `:${MarkKey}`;

declare module "@client/core/loop/commands" {
  interface Commands {
    /** Takes the keyboard, with `yields?` from no input, and selects; without an offset the selection stays. */
    ":quill/focus": (
      offset?: number | ":end" | null,
      length?: number | ":end" | null,
      options?: { readonly "yields?"?: boolean },
    ) => void;
    ":richtext/focus": (selection: { readonly anchor: number; readonly head: number }) => void;
    ":quill/enable-and-focus": () => void;
    /** `moves-on?` tells that another field takes keyboard and selection before the next key. */
    ":quill/blur": (options?: { readonly "moves-on?"?: boolean }) => void;
    ":quill/set-selection": (selection: FieldSelection) => void;
    ":quill/scroll-to-cursor": () => void;

    /**
     * A change that the state has already; it never comes back as an edit. Text inserted at the caret stands
     * after it. A field of the document that isn't told follows the state by itself once all events have run,
     * but can then only guess where the caret belongs.
     */
    /** Of text that comes in at the caret, that is at the start unless `caretAt` says something else. */
    ":quill/change-text": (change: TextChange, caretAt?: ":start" | ":end") => void;
    /** The field shows this value from now on; its caret stays as near to its place as it can. */
    ":quill/reset": (content: RichText, pages?: readonly PageEntry[]) => void;
    ":quill/re-render": () => void;

    // These act as the writer would: their changes come back as `:change-content`.
    ":richtext/type": (text: string) => void;
    ":quill/replace-text": (edit: {
      readonly replacement: string;
      readonly selection: FieldSelection;
    }) => void;
    /** The kind is the key of a mark, such as "highlight"; without a value the mark is taken away. */
    ":quill/format": (
      format: FieldSelection & { readonly kind: string; readonly value?: string | boolean | null },
    ) => void;
    ":pm/text-color": (format: FieldSelection & { readonly value?: string | null }) => void;
    /** Without an address the link is taken away. */
    ":quill/link": (target: string | null | undefined, selection?: FieldSelection | null) => void;
    ":quill/toggle-formats": (keys: readonly FormatKey[], selection?: FieldSelection | null) => void;
    /** Highlights each stretch in its colour. */
    ":quill/set-color": (colors: readonly (readonly [range: TextRange, color: string])[]) => void;
    /** With a label the tag comes in place of the label, wherever it is by then. */
    ":pm/insert-tag": (at: {
      readonly offset: number;
      readonly "tag-id": string;
      readonly label?: string | undefined;
    }) => void;
    ":pm/insert-mention": (at: { readonly offset: number; readonly "account-id": string }) => void;
    ":pm/insert-container-ref": (at: {
      readonly offset: number;
      readonly "container-ref": ContainerRef;
    }) => void;

    // What shows over the text without being part of it.
    ":quill/set-selection-mark": (selection: FieldSelection) => void;
    /** With a colour it takes that co-writer's selection away, else the writer's own. */
    ":quill/clear-selection-mark": (of?: { readonly color?: string | null } | null) => void;
    ":quill/set-remote-selection-marks": (selections: readonly RemoteSelection[]) => void;
    ":quill/comment-highlight": (comment: FieldSelection & { readonly id: string }) => void;
    ":quill/spelling": (misspellings: Iterable<TextRange>) => void;
    ":pm/update-search-results": (results: readonly SearchResultRange[]) => void;
    ":pm/update-delete-marks": (marks: { readonly "delete-marks": readonly DeleteMark[] }) => void;
    ":pm/clear-changemarks": () => void;
  }
}
