import type { Node } from "prosemirror-model";
import { type EditorState, Plugin, PluginKey, type Transaction } from "prosemirror-state";
import { Decoration, DecorationSet } from "prosemirror-view";
import { lineBreakSpans } from "../marks/line-breaks";
import { decoratedSpans, type EditDecorations, type SpanKey } from "./edit-decorations";

export type DecorationKind = SpanKey | "open-comment" | "deletions" | "page-breaks";

export type DecorationCommand = {
  /** Which decorations go. */
  readonly remove?: (spec: { readonly kind: DecorationKind; readonly color?: string }) => boolean;
  /** Counted in the document that the transaction leads to. */
  readonly add?: readonly Decoration[];
};

const key = new PluginKey<DecorationSet>("decorations");

/** The commands run in their order, after the transaction's steps. */
export const decorate = (transaction: Transaction, ...commands: readonly DecorationCommand[]): Transaction =>
  transaction.setMeta(key, [...(transaction.getMeta(key) ?? []), ...commands]);

export const replacing = (kind: DecorationKind, add: readonly Decoration[] = []): DecorationCommand => ({
  remove: (spec) => spec.kind === kind,
  add,
});

export const spanDecorations = (doc: Node, decorations: EditDecorations, kind: SpanKey): Decoration[] =>
  decoratedSpans(decorations, kind, doc.content.size).map(({ start, end, className, color }) =>
    Decoration.inline(start, end, { class: className }, { kind, color }),
  );

export const replacingSpans = (doc: Node, decorations: EditDecorations, kind: SpanKey): DecorationCommand =>
  replacing(kind, spanDecorations(doc, decorations, kind));

/** Those that touch or overlap the stretch. */
export const findDecorations = (state: EditorState, kind: DecorationKind, from?: number, to?: number) =>
  key.getState(state)?.find(from, to, (spec) => spec.kind === kind) ?? [];

/** An edited word may be spelled well now, and a search hit none any more. */
export const isAboutExactText = ({ kind }: { readonly kind?: DecorationKind }) =>
  kind === "misspellings" || kind === "focused-word" || kind === "search-results";

function follow(before: DecorationSet, transaction: Transaction): DecorationSet {
  let set = before;
  transaction.steps.forEach((step, index) => {
    step.getMap().forEach((from, to) => {
      set = set.remove(set.find(from, to, isAboutExactText));
    });
    const { mapping, docs, doc } = transaction;
    set = set.map(mapping.slice(index, index + 1), docs[index + 1] ?? doc);
  });
  const commands: readonly DecorationCommand[] = transaction.getMeta(key) ?? [];
  for (const { remove, add = [] } of commands) {
    if (remove) set = set.remove(set.find(undefined, undefined, remove));
    set = set.add(transaction.doc, [...add]);
  }
  return set;
}

export const decorationPlugin = new Plugin<DecorationSet>({
  key,
  state: { init: () => DecorationSet.empty, apply: (transaction, set) => follow(set, transaction) },
  props: { decorations: (state) => key.getState(state) },
});

const lineBreaksOf = (doc: Node): DecorationSet =>
  DecorationSet.create(
    doc,
    lineBreakSpans(doc.textContent).map(({ start, end, className }) =>
      Decoration.inline(start, end, { class: className }),
    ),
  );

export const lineBreakPlugin: Plugin<DecorationSet> = new Plugin({
  state: {
    init: (_, { doc }) => lineBreaksOf(doc),
    apply: ({ docChanged, doc }, set) => (docChanged ? lineBreaksOf(doc) : set),
  },
  props: { decorations: (state) => lineBreakPlugin.getState(state) },
});
