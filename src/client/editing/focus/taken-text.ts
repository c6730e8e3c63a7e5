// What becomes of a writer whose text a co-writer has taken away: the next key brings it back and goes on there.

import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { equal, indexOfId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldTextLength } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import {
  applyDocumentOperation,
  applyDocumentOperations,
  opOrderPath,
} from "@model/operations/applying/document-operations";
import { placeInCopy } from "@model/operations/making/dual-ops";
import { exactOperations } from "@model/operations/making/exact-operations";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { emptiedItemOps } from "@model/operations/making/stash";
import { isArranging, rearrangementOf } from "@model/operations/pairs/arrange-paragraphs";
import type { Rearrangement } from "@model/operations/pairs/known-orders";
import { originOf, revival } from "@model/operations/pairs/origins";
import { isKind } from "@model/operations/pairs/pair-basics";
import { plainOperation, plainParagraph } from "@model/operations/text/strip-change-marks";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import { defaultKind } from "../paragraphs/kind-choices";
import type { CaretGap } from "../state";
import type { Caret } from "./caret-follows";
import { closedWith, placeOfLeft, takesCaret } from "./focus-ops";
import { openingEvents } from "./holders";
import {
  goneWith,
  holdsTexts,
  isText,
  isTranslation,
  orderHolding,
  type Place,
  placeAfter,
} from "./text-place";

/** The nearest paragraph above that stays, and those that go between it and this one. */
function leftAbove(state: State, path: OrderPath, id: ParagraphId, gone: ReadonlySet<ParagraphId>) {
  const ids = orderIds(state, path);
  const end = indexOfId(ids, id);
  let index = end;
  while (index >= 0 && gone.has(ids[index]!)) index--;
  return { after: ids[index] ?? null, gone: ids.slice(index + 1, end + 1) };
}

/** Where the paragraph was that a co-writer takes away, and where it is now. The text of a speech is still there. */
function gapOf(before: () => State, id: ParagraphId, operation: DocumentOperation): CaretGap | undefined {
  if ("dual-texts" in operation[1]) return undefined;
  const gone = goneWith(operation);
  const line = gone.has(id) && operation[1]["remote?"] && paragraphById(before(), id);
  const { from, to }: Partial<Rearrangement> = isArranging(operation) ? rearrangementOf(operation) : {};
  if (!line || !from) return undefined;
  const origin = isKind(operation, ":remove-paragraphs-after") ? originOf(operation, id) : undefined;
  return { path: from.path, line, origin, "moved-to": to?.path, ...leftAbove(before(), from.path, id, gone) };
}

/** The note, the item of the stash or the line with alternates goes with all that it holds. */
function gapInHolder(before: () => State, gap: CaretGap, operation: DocumentOperation): CaretGap | undefined {
  const { path, line } = gap;
  if (path[1] !== ":paragraphs" || operation[0] !== ":remove-paragraphs-after") return undefined;
  const id = path[2] as ParagraphId; // that place holds an id
  const start = { "paragraph-id": id, field: ":content", offset: 0 } as const;
  const copy = placeInCopy(operation[1]["dual-texts"], start)?.["paragraph-id"];
  // Alternates go on to the dual dialogue that is made of their speech, or the other way round.
  if (copy) return { path: childOrder(copy, ":alts"), line: { ...line, "parent-id": copy }, after: null };
  const within = gapOf(before, id, operation);
  return within && { ...gap, within };
}

/** The alternates of a speech are those of the dual dialogue that a co-writer makes of it, or the other way round. */
export function handedOn(before: () => State, { start, path, gap }: Caret, operation: DocumentOperation) {
  const holder = path[1] === ":paragraphs" && path[2];
  if (gap || !holder || !("dual-texts" in operation[1]) || !goneWith(operation).has(holder as ParagraphId))
    return undefined;
  return orderHolding(before(), start["paragraph-id"], holder);
}

const bringsBack = (id: ParagraphId, path: OrderPath, [kind, params]: DocumentOperation): boolean =>
  (kind === ":insert-paragraphs-after" && params.paragraphs.some((paragraph) => paragraph.id === id)) ||
  (kind === ":paragraphs/move" &&
    params["paragraph-ids"].includes(id) &&
    [mainOrder, path].some((text) => equal(text, params["to-path"] ?? mainOrder))) ||
  (kind === ":split" && params.paragraph.id === id);

/** A co-writer brings back the paragraph that the line was cut from, with the text of the line in it. */
export function inWhole(before: () => State, caret: Caret, operation: DocumentOperation): Caret | undefined {
  const { start, path, gap } = caret;
  const { line, origin } = gap ?? {};
  if (!line || !origin || line.id === origin.paragraph.id) return undefined;
  if (bringsBack(line.id, path, operation) || !bringsBack(origin.paragraph.id, path, operation))
    return undefined;
  const after = () => applyDocumentOperation(before(), operation);
  const place = inverseOf(origin.steps).reduce<Place | undefined>(
    (at, step) => at && placeAfter(after, at, step, false),
    start,
  );
  return place && { ...caret, start: place, end: place.offset, gap: undefined };
}

/** Nothing once the line is back. */
export function gapAfter(
  before: () => State,
  gap: CaretGap,
  operation: DocumentOperation,
): CaretGap | undefined {
  const { path, line, after, joined, gone = [], within } = gap;
  const [kind, params] = operation;
  if (within) {
    const held = gapAfter(before, within, operation);
    if (held) return held === within ? gap : { ...gap, within: held };
    // An alternate comes back with its line, and those of a note behind it.
    const isBack = orderIds(applyDocumentOperation(before(), operation), path).includes(line.id);
    return isBack ? undefined : { ...gap, within: undefined };
  }
  if (bringsBack(line.id, path, operation)) return undefined;
  const further = gapOf(before, line.id, operation);
  if (further) return { ...gap, line: further.line, origin: further.origin, "moved-to": further["moved-to"] };
  const held = gapInHolder(before, gap, operation);
  if (held) return held;
  const isHere =
    kind === ":insert-paragraphs-after" &&
    (params["after-paragraph-id"] ?? null) === after &&
    equal(opOrderPath(params), path);
  if (isHere && joined === undefined) {
    const added = params.paragraphs.map(({ id }) => id);
    const back = gone.findLastIndex((id) => added.includes(id));
    if (back >= 0) return { ...gap, after: gone[back]!, gone: gone.slice(back + 1) };
    // What takes the place of the old text comes first, unless it was written further down in that.
    const isBelow = params["gone-above"]?.includes(gone.at(-1)!);
    return isBelow ? gap : { ...gap, after: added.at(-1) ?? after };
  }
  if (isHere || !after) return gap;
  const end = { "paragraph-id": after, offset: joined ?? Number.POSITIVE_INFINITY };
  const place = placeAfter(before, end, operation, true);
  if (place === end) return gap;
  if (!place) {
    const left = leftAbove(before(), path, after, goneWith(operation));
    return { ...gap, after: left.after, gone: [...left.gone, ...gone], joined: undefined };
  }
  return { ...gap, after: place["paragraph-id"], joined: joined === undefined ? undefined : place.offset };
}

/** A co-writer has joined the line to a heading or a cue, of which it is no part for who types on at its end. */
export function joinedGap(
  before: () => State,
  { start, path }: Caret,
  [kind, params]: DocumentOperation,
): CaretGap | undefined {
  const { "paragraph-id": id, offset } = start;
  if (kind !== ":merge" || !params["remote?"] || params.paragraph.id !== id || isTranslation(start))
    return undefined;
  const [line, base] = [paragraphById(before(), id), paragraphById(before(), params["base-id"])];
  if (!line || !base || line.kind === base.kind || offset !== fieldTextLength(line)) return undefined;
  const joined = params.insertion?.[0]?.p ?? fieldTextLength(base);
  return { path, line, after: base.id, joined, "begins-line?": true };
}

/** A co-writer has taken away what the caret is in, or what holds that. */
export function takenGap(
  before: () => State,
  { start, path, "typed?": hasTyped }: Caret,
  operation: DocumentOperation,
): CaretGap | undefined {
  const id = start["paragraph-id"];
  const line = holdsTexts(path) && paragraphById(before(), id);
  if (!line) return undefined;
  const isLeft = placeAfter(before, start, operation, false);
  const gap =
    gapInHolder(before, { path, line, after: null }, operation) ??
    (isLeft ? undefined : gapOf(before, id, operation));
  // What was meant for a translation, a footnote or the like is nothing without that.
  const beginsLine = !hasTyped && isText(path) && line.kind !== ":reference" && !isTranslation(start);
  return gap && { ...gap, "begins-line?": beginsLine };
}

/** As a letter brings the line back that has crossed its removal. Nothing of what is there again. */
function returning(state: State, gap: CaretGap): readonly DocumentOperation[] {
  const { path, line, origin, after, gone = [], within, "moved-to": from } = gap;
  const holder = within ? returning(state, within) : [];
  const now = applyDocumentOperations(state, holder);
  const ids = orderIds(now, path);
  if (ids.includes(line.id)) return holder;
  const place = after && ids.includes(after) ? after : null;
  if (from && orderIds(state, from).includes(line.id)) {
    const places = { "from-path": from, "to-path": path, "to-id": place, "revived?": true };
    const move: DocumentOperation = [":paragraphs/move", { ...places, "paragraph-ids": [line.id] }];
    return [...holder, move, ...emptiedItemOps(state, from, line.id)];
  }
  const above = gone.filter((id) => id !== line.id);
  return [...holder, ...revival({ path, after: place, gone: above }, [plainParagraph(line)], origin)];
}

/** For somebody who only had the caret there, and whose words are something new. */
function newLine(state: State, { path, line, after, gone }: CaretGap): AppEvent {
  const ids = orderIds(state, path);
  const index = after ? indexOfId(ids, after) : -1;
  const next = paragraphById(state, ids[index + 1]);
  // An empty line that is there already will do.
  if (next && takesCaret(next) && next.kind !== ":dual" && !next.content?.t)
    return event(":focus/set", { "paragraph-id": next.id, "order-path": path, offset: 0 });
  const { kind, "indent-level": level } = line;
  const plain = kind === ":dual" ? ":dialogue" : takesCaret(line) ? kind : defaultKind(state, path);
  return event(":insert-paragraphs-after", {
    path,
    "after-paragraph-id": ids[index] ?? null,
    ...(gone?.length && { "gone-above": gone }),
    paragraphs: [newParagraph(plain, level ? { "indent-level": level } : {})],
  });
}

handle(":focus/write-on", ({ state }) => {
  const left = state.edit?.selection?.blurred;
  if (!left?.gap) return;
  const { gap } = left;
  const { path, line, after, joined, within } = gap;
  const base = joined === undefined ? undefined : paragraphById(state, after);
  let back: readonly DocumentOperation[];
  let goOn = event(":focus/set", { ...placeOfLeft(left), "order-path": path });
  if (base && joined !== undefined) {
    const [kind, split] = splitParagraphOp(path, base, joined);
    const apart = { ...line, content: split.paragraph.content };
    back = [[kind, { ...split, "keeps-seam?": true, paragraph: apart, "revived?": true }]];
    goOn = event(":focus/set", { "paragraph-id": line.id, "order-path": path, offset: ":end" });
  } else if (gap["begins-line?"]) {
    back = within ? returning(state, within) : [];
    goOn = newLine(state, gap);
  } else back = returning(state, gap);
  const operations = exactOperations(state, back).map(plainOperation);
  return {
    "document-ops": operations,
    // No step of the writer's own: to undo, it is as if a co-writer had brought it.
    "apply-ops": noteRemoteOps(state, operations),
    "dispatch-after": eventList(
      closedWith(gap) && event(":document/update-doc-infos"),
      ...openingEvents(applyDocumentOperations(state, operations), path, line.id),
      goOn,
    ),
  };
});
