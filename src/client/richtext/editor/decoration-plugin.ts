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
  decoratedSpans(decorations, kind, doc.content.size).map(({ start, end, className, color, role }) =>
    Decoration.inline(start, end, { class: className, ...(role && { role }) }, { kind, color }),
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
    const staying = remove && set.find(undefined, undefined, (spec) => !remove(spec));
    // Built anew: a set looks through all its marks for each one that it removes.
    set = staying
      ? DecorationSet.create(transaction.doc, [...staying, ...add])
      : set.add(transaction.doc, [...add]);
  }
  return set;
}

/** More than a browser draws at each letter without a delay. */
const MOST_WORDS = 300;
/** A screen of text on either side of the caret. */
const NEAR = 2500;

/** Of thousands of marked words, as in a text whose language no dictionary knows, those near the caret show. */
function shownDecorations(state: EditorState): DecorationSet | undefined {
  const set = key.getState(state);
  const { from, to } = state.selection;
  if (!set || set.find(undefined, undefined, isAboutExactText).length <= MOST_WORDS) return set;
  const near = set.find(Math.max(0, from - NEAR), to + NEAR, isAboutExactText);
  const others = set.find(undefined, undefined, (spec) => !isAboutExactText(spec));
  return DecorationSet.create(state.doc, [...others, ...near]);
}

export const decorationPlugin = new Plugin<DecorationSet>({
  key,
  state: { init: () => DecorationSet.empty, apply: (transaction, set) => follow(set, transaction) },
  props: { decorations: shownDecorations },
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
