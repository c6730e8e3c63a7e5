import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { SearchResult } from "@client/richtext/marks/mark-ranges";
import type { Keyword } from "@model/data";
import type { ContainerKind } from "@model/document/containers";
import type { Autocompleter } from "@model/document/keys/autocompleter";
import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { WordRange } from "@model/spelling/words";
import type { CaretRecord, FocusPosition, Selection, TextFormatState } from "./state";

/** Where the text-format menu stands and what its text holds. */
type FormatMenuSummary = {
  readonly field?: Field;
  readonly "field-ref"?: unknown;
  readonly footnote?: unknown;
  readonly "research-note?"?: boolean;
  readonly "paragraph-link"?: unknown;
  readonly link?: unknown;
  readonly "container-id"?: ParagraphId;
  readonly "macro?"?: boolean;
  readonly "order-path"?: OrderPath;
  readonly focus?: unknown;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":tfm": () => TextFormatState | undefined;
    ":tfm/summary": () => FormatMenuSummary;
    ":tfm/paragraph-id": () => ParagraphId | undefined;
    ":tfm/length": () => number | undefined;
    ":tfm/macro?": () => boolean | undefined;
    ":tfm/paragraph-link": () => unknown;
    ":tfm/focus": () => ContainerKind | undefined;
    ":tfm/document?": () => boolean | undefined;
    ":tfm/research-note?": () => boolean | undefined;
    ":tfm/container-id": () => ParagraphId | undefined;
    ":tfm/note?": () => boolean | undefined;
    ":tfm/order-path": () => OrderPath | undefined;
    ":tfm/field": () => Field | undefined;
    ":tfm/field-ref": () => unknown;
    ":tfm/link": () => unknown;
    ":tfm/footnote": () => unknown;
    ":selected?": (id: ParagraphId) => CaretRecord | boolean | undefined;
    ":selection/selected": () => Selection["selected"];
    ":focus-pos": (id: ParagraphId) => FocusPosition | undefined;
    ":highlighted-pids": () => readonly ParagraphId[] | null | undefined;
    ":selection/anchor-id": () => ParagraphId | undefined;
    ":selection/head-id": () => ParagraphId | undefined;
    ":selection/focus-id": () => ParagraphId | undefined;
    ":selection/order-path": () => OrderPath | undefined;
    ":selection/macro?": () => boolean | undefined;
    ":selection/selecting?": () => boolean | undefined;
    ":selection/click-selects?": () => boolean | undefined;
    ":selection/-ended?": () => boolean | undefined;
    ":element-mode/active?": () => boolean | undefined;
    ":element-mode/tfm?": () => boolean | undefined;
    ":element-mode/paragraph-id": () => ParagraphId | undefined;
    ":element-mode/focused-kind": () => Keyword | undefined;
    ":autocompleter": (id: ParagraphId) => Autocompleter | undefined;
    /** Of a paragraph or a comment. */
    ":search/hits": (id: string) => SearchResult | undefined;
    ":search/open?": () => boolean | undefined;
    ":note-place": () => ParagraphId | undefined;
    /** Ranges of misspelled words. */
    ":spellcheck/misspellings": (id: ParagraphId) => readonly WordRange[] | undefined;
    /** The misspelled word that is under review. */
    ":spellcheck/focused-word": (id: ParagraphId) => WordRange | undefined;
    ":spellcheck/failed?": () => boolean | undefined;
  }
}

pathQueries({
  ":tfm": [":edit", ":tfm"],
  ":tfm/paragraph-id": [":edit", ":tfm", ":paragraph-id"],
  ":tfm/length": [":edit", ":tfm", ":length"],
  ":tfm/macro?": [":edit", ":tfm", ":macro?"],
  ":tfm/paragraph-link": [":edit", ":tfm", ":paragraph-link"],
  ":tfm/focus": [":edit", ":tfm", ":focus"],
  ":tfm/document?": [":edit", ":tfm", ":document"],
  ":tfm/research-note?": [":edit", ":tfm", ":research-note"],
  ":tfm/container-id": [":edit", ":tfm", ":container-id"],
  ":tfm/note?": [":edit", ":tfm", ":note"],
  ":tfm/order-path": [":edit", ":tfm", ":order-path"],
  ":tfm/field": [":edit", ":tfm", ":field"],
  ":tfm/field-ref": [":edit", ":tfm", ":field-ref"],
  ":tfm/link": [":edit", ":tfm", ":link"],
  ":tfm/footnote": [":edit", ":tfm", ":footnote"],
  ":selected?": (id) => [":edit", ":selection", ":selected", id],
  ":selection/selected": [":edit", ":selection", ":selected"],
  ":focus-pos": (id) => [":edit", ":selection", ":focused", id],
  ":highlighted-pids": [":edit", ":selection", ":highlighted-pids"],
  ":selection/anchor-id": [":edit", ":selection", ":anchor-id"],
  ":selection/head-id": [":edit", ":selection", ":head-id"],
  ":selection/focus-id": [":edit", ":selection", ":focus-id"],
  ":selection/order-path": [":edit", ":selection", ":order-path"],
  ":selection/macro?": [":edit", ":selection", ":macro?"],
  ":selection/-ended?": [":edit", ":selection", ":ended?"],
  ":selection/selecting?": [":edit", ":selection", ":selecting?"],
  ":selection/click-selects?": [":edit", ":selection", ":click-selects?"],
  ":element-mode/active?": [":edit", ":element-mode", ":active?"],
  ":element-mode/tfm?": [":edit", ":element-mode", ":tfm?"],
  ":element-mode/paragraph-id": [":edit", ":element-mode", ":paragraph-id"],
  ":element-mode/focused-kind": [":edit", ":element-mode", ":focused-kind"],
  ":autocompleter": (id) => [":edit", ":autocompleter", id],
  ":search/hits": (id) => [":edit", ":search", ":hits", id],
  ":note-place": [":edit", ":note-place"],
  ":search/open?": [":edit", ":ui", ":toggles", ":search/open?"],
  ":spellcheck/misspellings": (id) => [":edit", ":spellcheck", ":misspellings", id],
  ":spellcheck/focused-word": (id) => [":edit", ":spellcheck", ":focused", id],
  ":spellcheck/failed?": [":spelling", ":failed?"],
});

query(":tfm/summary", () => ({
  inputs: [
    question(":tfm/field"),
    question(":tfm/field-ref"),
    question(":tfm/footnote"),
    question(":tfm/research-note?"),
    question(":tfm/paragraph-link"),
    question(":tfm/link"),
    question(":tfm/container-id"),
    question(":tfm/macro?"),
    question(":tfm/order-path"),
    question(":tfm/focus"),
  ],
  derive: (
    field?: Field,
    fieldRef?: unknown,
    footnote?: unknown,
    isResearchNote?: boolean,
    paragraphLink?: unknown,
    link?: unknown,
    containerId?: ParagraphId,
    isMacro?: boolean,
    orderPath?: OrderPath,
    focus?: unknown,
  ) =>
    ({
      field,
      "field-ref": fieldRef,
      footnote,
      "research-note?": isResearchNote,
      "paragraph-link": paragraphLink,
      link,
      "container-id": containerId,
      "macro?": isMacro,
      "order-path": orderPath,
      focus,
    }) as FormatMenuSummary,
}));
