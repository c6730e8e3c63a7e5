import type { Effects } from "@client/core/loop/effects";
import { type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isMultiParagraphSelection } from "@client/core/state/accessors";
import { isProductionModeOpen } from "@client/core/state/production-modes";
import type { State } from "@client/core/state/state";
import {
  currentOrder,
  fieldFor,
  neighbourOf,
  takesCaret,
  writableBeside,
} from "@client/editing/focus/focus-ops";
import { releaseBeatOps } from "@client/editing/paragraphs/insert-events";
import { defaultKind, isPlumetta, kindsOffered } from "@client/editing/paragraphs/kind-choices";
import { deletionMarkOps } from "@client/editing/paragraphs/operation-events";
import { isJoinable, passingBeatOps } from "@client/editing/paragraphs/remove-events";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import { reachableIds } from "@client/editing/scrolling/page-window-lines";
import type { CaretOffset } from "@client/editing/state";
import type { SelectedPart } from "@client/richtext/selected-paragraphs";
import { alternatesOps } from "@model/alternates/alternates";
import { equal, getIn, type Keyword, lookup } from "@model/data";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import {
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import { fieldTextLength, textToRichText } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { joinOps, spansLockedPages } from "@model/operations/making/paragraph-ops";
import { deletionOf } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { replacing } from "./replaced-lines";
import { caretAfterEdit, clearing, intactParts } from "./span";
import { askStashTitle, omittedRefusal, stashing } from "./stash-events";

type Request = Events[":selection/delete"];

/** What the selection leaves standing and what goes as a whole. */
type Cut = {
  readonly path: OrderPath;
  /** The ends, where text of theirs stays. */
  readonly first?: SelectedPart;
  readonly last?: SelectedPart;
  readonly removed: readonly Paragraph[];
  /** What stands on either side of the removed paragraphs. */
  readonly above?: Paragraph;
  readonly below?: Paragraph;
};

function cutOf(state: State, parts: readonly SelectedPart[]): Cut {
  const path = currentOrder(state);
  const [top, bottom] = [parts[0]!, parts.at(-1)!];
  const isPartly = ([{ id }]: SelectedPart) => lookup(state.edit?.selection?.selected, id) !== true;
  const first = isPartly(top) && top[1] > 0 ? top : undefined;
  const isReachedOnly = bottom[2] === 0;
  const last =
    isPartly(bottom) && (isReachedOnly || bottom[2] < fieldTextLength(bottom[0])) ? bottom : undefined;
  return {
    path,
    first,
    last,
    removed: parts.filter((part) => part !== first && part !== last).map(([paragraph]) => paragraph),
    above: first?.[0] ?? neighbourOf(state, path, top[0].id, ":up"),
    below: last?.[0] ?? neighbourOf(state, path, bottom[0].id, ":down"),
  };
}

const losesText = (part: SelectedPart | undefined): part is SelectedPart =>
  Boolean(part && part[1] < part[2]);

const changeOp = (id: ParagraphId, change: TextChange): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change },
];

const deletionOps = (part: SelectedPart | undefined): readonly DocumentOperation[] =>
  losesText(part)
    ? [changeOp(part[0].id, deletionOf(part[0].content ?? emptyRichText, part[1], part[2]))]
    : [];

function joining(
  state: State,
  path: OrderPath,
  [kept, seam]: SelectedPart,
  [joined, , end]: SelectedPart,
): readonly DocumentOperation[] {
  const [head] = splitRichText(kept.content ?? emptyRichText, seam);
  const [, content] = splitRichText(joined.content ?? emptyRichText, end);
  return joinOps(state, path, { ...kept, content: head }, { ...joined, content });
}

/** The paragraph that holds typed text for which none is left, or that keeps the order from being empty. */
function newLine(state: State, cut: Cut, { typed, kind }: Request, isJoined: boolean): Paragraph | undefined {
  const { path, first, last, removed } = cut;
  const content = textToRichText(typed);
  if (removed.length === orderIds(state, path).length) {
    const isTitle = isPlumetta(state) && equal(path, mainOrder);
    return newParagraph(kind ?? (isTitle ? ":title" : defaultKind(state, path)), { content });
  }
  const hasNoText = () => {
    const gone = new Set(removed);
    return !orderParagraphs(state, null, reachableIds(state, path)).some(
      (each) => !gone.has(each) && takesCaret(each),
    );
  };
  if (typed === undefined && !first && !last && hasNoText()) return newParagraph(defaultKind(state, path));
  const hasPlace = typed === "" ? first && last : isJoined || losesText(first) || losesText(last);
  const [model] = removed;
  if (typed === undefined || hasPlace || !model) return undefined;
  return newParagraph(kind ?? (isJoinable(model) ? model.kind : defaultKind(state, path)), { content });
}

type Caret = readonly [paragraph: Paragraph, offset: CaretOffset];

function caretOf(state: State, cut: Cut, { typed, direction }: Request): Caret {
  const { path, first, last, removed } = cut;
  if (last && (typed === "" || !first)) return [last[0], 0];
  if (first) return [first[0], first[1]];
  // Some text stays, or a new paragraph would have the caret.
  const above = writableBeside(state, path, removed[0]!.id, ":up");
  const below = writableBeside(state, path, removed.at(-1)!.id, ":down");
  const isBeside = above && above === cut.above && isJoinable(above);
  return above && (!below || (isBeside && direction !== ":down")) ? [above, ":end"] : [below!, 0];
}

function typingOps([paragraph, p]: Caret, typed = "", kind?: Keyword): readonly DocumentOperation[] {
  if (typed === "" || p === ":end") return [];
  const takesKind = kind && p === 0 && kind !== paragraph.kind;
  return [
    changeOp(paragraph.id, [{ p, i: typed }]),
    ...(takesKind ? [setFieldsOp(paragraph, [":kind", kind])] : []),
  ];
}

function deleting(context: HandlerContext, parts: readonly SelectedPart[], asked: Request): Effects {
  const { state, text, now } = context;
  const cut = cutOf(state, parts);
  const { path, first, last, removed, above, below } = cut;
  const kind = asked.kind && kindsOffered(state, path).has(asked.kind) ? asked.kind : undefined;
  const request = { ...asked, kind };
  const { typed, replacement } = request;
  const mayJoin = !replacement && typed !== "" && first && last;
  const join =
    mayJoin && !spansLockedPages(state, [first[0].id, last[0].id], path)
      ? joining(state, path, first, last)
      : undefined;
  const line = replacement ? undefined : newLine(state, cut, request, Boolean(join));
  const place = { path, "after-paragraph-id": above?.id ?? null };
  const [front, back] = [first, last].map((part) => (losesText(part) ? part : undefined));
  const stash =
    request["stash?"] && (front || back || removed.length > 0)
      ? stashing(state, { ...place, moved: removed, front, back, now })
      : undefined;
  const inserted = replacement ?? (line ? [line] : []);
  const {
    operations: replacingOps,
    gone,
    lines,
  } = replacing(state, place, stash ? [] : removed, inserted, !replacement);
  const newest = lines.at(-1);
  const lastScene = removed.findLast((line) => line["beat-id"] || reachOf(line.kind) >= SCENE_REACH);
  // What stands below is still a part of that.
  const heir = lastScene && lines.includes(lastScene) ? undefined : below;
  const caret: Caret = newest ? [newest, ":end"] : caretOf(state, cut, request);

  const isDeletion = !stash && !replacement && typed === undefined;
  const operations: readonly DocumentOperation[] = [
    ...(stash?.operations ?? []),
    ...(join && below
      ? passingBeatOps([...removed, below], above)
      : passingBeatOps(stash ? removed : gone, heir, inserted, isDeletion ? above : undefined)),
    ...deletionOps(last),
    ...deletionOps(first),
    ...replacingOps,
    ...alternatesOps(lines, asked.alternates),
    ...(join ?? []),
    ...typingOps(caret, typed, kind),
    // Paragraphs that were cut bring their beats back.
    ...releaseBeatOps(state, inserted).filter(
      ([, params]) => !gone.some(({ id }) => id === getIn(params, [":paragraph-id"])),
    ),
  ];
  const [paragraph, at] = caret;
  const offset = at === ":end" ? at : at + (typed?.length ?? 0);
  const field = fieldFor(paragraph, undefined, at === ":end" ? ":up" : ":down");
  return mergeEffects(
    {
      "document-ops": operations.length > 0 ? operations : undefined,
      "apply-ops": gone.length > 0 ? deletionMarkOps(state, above?.id) : [],
      "dispatch-after": stash?.events ?? [],
    },
    clearing(state),
    caretAfterEdit(state, path, paragraph.id, { field, offset }),
    { dispatch: stash && request["ask-title?"] ? [askStashTitle(text, stash.id, paragraph.id, offset)] : [] },
  );
}

handle(":selection/delete", (context, request = {}) => {
  const { state, text } = context;
  if (isProductionModeOpen(state)) return;
  if (!isMultiParagraphSelection(state))
    return request["stash?"] ? { "dispatch-after": [event(":stash/micro-selection")] } : undefined;
  const parts = intactParts(state);
  if (!parts) return { "dispatch-after": [event(":selection/clear")] };
  // In a source Space reads on, as it does within a paragraph.
  if (request.typed === " " && parts.some(([{ kind }]) => kind === ":source/page"))
    return { dispatch: [event(":focus/scroll-by", {})] };
  return (request["stash?"] && omittedRefusal(parts, text)) || deleting(context, parts, request);
});
