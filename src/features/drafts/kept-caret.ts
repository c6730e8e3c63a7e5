// The account knows the top of the view, up to half a minute old. Whoever reloads while they write, or comes back from
// another view, from the desk or from a snapshot, goes on at the caret. So does whoever has closed the window, unless they
// have been elsewhere in the draft since.

import { log } from "@client/core/errors/log";
import { event, handle } from "@client/core/loop/events";
import { openDraftId, uiSetting } from "@client/core/state/accessors";
import { isHidden } from "@client/core/state/page-mask";
import { readingPosition } from "@client/core/state/reading-position";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { keepOverReload } from "@client/core/window/over-reload";
import { listenOnPage } from "@client/core/window/page-listeners";
import {
  currentOrder,
  isBehindView,
  isTextOrder,
  leftBehind,
  placeOfLeft,
} from "@client/editing/focus/focus-ops";
import { reachableIds } from "@client/editing/scrolling/page-window-lines";
import type { CaretGap, CaretLeft } from "@client/editing/state";
import { textBoxOf } from "@client/richtext/text-offsets";
import type { ShownId } from "@features/notes/state";
import { type Dict, equal, isKeyword, type Keyword, lookup, setOf, values } from "@model/data";
import { type DraftId, mainOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { footnotesPath } from "@model/notes/footnotes";
import type { PathOperation } from "@model/operations/types";

type Caret = {
  readonly "draft-id": DraftId;
  readonly "paragraph-id": ParagraphId;
  readonly "order-path": OrderPath;
  readonly field?: Keyword;
  readonly offset: number;
  /** All of the field's text at that time. */
  readonly text?: string;
  /** A co-writer had taken the line away. */
  readonly gap?: CaretGap;
  /** The window was closed there, while the account remembered this paragraph. */
  readonly "read-at"?: ParagraphId | null;
  /** The same of a draft that was left, in case the window closes somewhere else. */
  readonly "left-at"?: ParagraphId | null;
};

/** It holds words, so no other account of the device may get it. */
type ClosedCaret = Caret & { readonly "account-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":settings/caret-found": { readonly caret: Caret };
    /** The text is being left, or its draft loaded anew. */
    ":settings/keep-caret": {
      /** This one opens next, and has the same lines. */
      readonly "draft-id"?: DraftId;
      /** No field stays that the writer could be typing in. */
      readonly "leaves-all?"?: boolean;
    };
    /** A draft opens. Some type before it is there, such as who comes back to their word. */
    ":settings/await-caret": null;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** Of each draft that was left. */
    readonly "kept-carets"?: Dict<DraftId, Caret>;
  }
}

handle(":settings/caret-found", (_, { caret }) => ({
  "apply-ops": [setAt([":kept-carets", caret["draft-id"]], caret)],
}));

const keptCaret = (state: State): Caret | undefined => lookup(state["kept-carets"], openDraftId(state) ?? "");

export const forgetCaret = (state: State): PathOperation => ({
  p: [":kept-carets"],
  unset: openDraftId(state),
});

/** Who has scrolled away from the caret is reading there. A line far from the view isn't even drawn. */
function isInView(id: ParagraphId, field: Field): boolean {
  // Handlers' tests have no page.
  if (typeof document === "undefined") return true;
  const box = textBoxOf(id, field)?.getBoundingClientRect();
  return box !== undefined && box.bottom > 0 && box.top < window.innerHeight;
}

/** A co-writer has taken their line away, where it may be back by then. */
function leftWithLine(state: State): CaretLeft | undefined {
  const left = state.edit?.selection?.blurred;
  return left?.gap && left["scrolled?"] ? left : undefined;
}

/** Nothing while the writer is somewhere else than in the text of the open draft. */
function caretToKeep(state: State, left = leftBehind(state) ?? leftWithLine(state)): Caret | undefined {
  const draftId = openDraftId(state);
  if (!draftId || !left) return undefined;
  const { "paragraph-id": id, field = ":content", offset } = placeOfLeft(left);
  const { path = currentOrder(state), line } = left.gap ?? {};
  if (isBehindView(state, path)) return undefined;
  // A translation isn't shown after a reload.
  if (!isTextOrder(state, path) || !isKeyword(field) || (typeof offset !== "number" && offset !== ":end"))
    return undefined;
  if (!line && !isInView(id, field)) return undefined;
  const text = fieldValue(line ?? paragraphById(state, id), field).t;
  const place = {
    "paragraph-id": id,
    "order-path": path,
    field,
    offset: offset === ":end" ? text.length : offset,
  };
  const caret = { "draft-id": draftId, ...place, text };
  return left.gap ? { ...caret, gap: left.gap } : caret;
}

/** Also after Escape or a search, while its place can be seen. */
function caretOfLeaving(state: State): Caret | undefined {
  const blurred = state.edit?.selection?.blurred;
  return caretToKeep(state, blurred && textBoxOf(blurred["paragraph-id"]) ? blurred : undefined);
}

handle(":settings/keep-caret", ({ state }, { "leaves-all?": leavesAll, "draft-id": next }) => {
  const caret = leavesAll ? caretOfLeaving(state) : caretToKeep(state);
  if (!caret) return keptCaret(state) && { "apply-ops": [forgetCaret(state)] };
  const there = lookup(state["kept-carets"], next ?? "");
  // What was left in a note, or with one, comes back so.
  const isNew = !there && !lookup(state["kept-views"], next ?? "");
  const goesOn = isNew || (isOnPage(caret) && (!there || isOnPage(there)));
  const ids = setOf([caret["draft-id"], next && goesOn ? next : caret["draft-id"]]);
  return { "apply-ops": [...ids].map((id) => setAt([":kept-carets", id], { ...caret, "draft-id": id })) };
});

handle(":settings/await-caret", ({ state }) => {
  const caret = keptCaret(state);
  // Whether that of a closed window counts is known only once the draft is there.
  return { "hold-words": { "new?": !caret || caret["read-at"] !== undefined } };
});

/** A co-writer or a merge may have changed the words; it stays behind the same ones, or else before the same ones. */
function offsetNow({ offset, text: before }: Caret, now: string): number {
  if (before === undefined) return Math.min(offset, now.length);
  if (now.startsWith(before.slice(0, offset))) return offset;
  let alike = 0;
  while (alike < before.length - offset && before.at(-1 - alike) === now.at(-1 - alike)) alike++;
  return now.length - alike;
}

/** Where it was, as far as a co-writer has left the words. */
function keptPlace(state: State) {
  const caret = keptCaret(state);
  const paragraph = paragraphById(state, caret?.["paragraph-id"]);
  if (!caret || !paragraph) return undefined;
  const { "order-path": path, field } = caret;
  if (!orderIds(state, path).includes(paragraph.id)) return undefined;
  return {
    "paragraph-id": paragraph.id,
    "order-path": path,
    field,
    offset: offsetNow(caret, fieldValue(paragraph, field).t),
  };
}

const isOnPage = (place: Pick<Caret, "order-path">) => equal(place["order-path"], mainOrder);

/** Somebody has deleted the line since. */
export const isCaretGone = (state: State): boolean => Boolean(keptCaret(state)) && !keptPlace(state);

/** The next key brings the line back, as it would have done without the reload. */
export function caretInTakenLine(state: State): CaretLeft | undefined {
  const { gap, "paragraph-id": id, field, offset } = (isCaretGone(state) && keptCaret(state)) || {};
  if (!gap || !id || (gap.after && !orderIds(state, gap.path).includes(gap.after))) return undefined;
  return { "paragraph-id": id, pos: { field, offset }, "scrolled?": true, gap };
}

export function caretOnPage(state: State) {
  const place = keptPlace(state);
  if (!place || !isOnPage(place)) return undefined;
  // By now the page may show another section only.
  const [start] = isHidden(state, place["paragraph-id"]) ? reachableIds(state) : [];
  return start ? { "paragraph-id": start, "order-path": mainOrder } : place;
}

export function wasCaretInNote(state: State): boolean {
  const place = keptPlace(state);
  return place !== undefined && !isOnPage(place);
}

const noteOf = ({ "order-path": path, "paragraph-id": id }: Pick<Caret, "order-path" | "paragraph-id">) =>
  // Safe: beside the page a caret is only kept in notes and footnotes.
  (equal(path, footnotesPath) ? ":footnote" : (path[2] ?? id)) as ShownId;

/** For whoever comes back to it, or goes on in a copy. The next day a draft opens with its own. */
export function noteToWriteIn(state: State): ShownId | undefined {
  const place = keptPlace(state);
  return place && !isOnPage(place) ? noteOf(place) : undefined;
}

export function caretInShownNote(state: State) {
  const place = keptPlace(state);
  if (!place || isOnPage(place)) return undefined;
  const shown = [uiSetting(state, ":notes/selected"), state.edit?.["research-mode"]?.["note-id"]];
  return shown.includes(noteOf(place)) ? place : undefined;
}

const CLOSED_CARETS = "closed-carets";
const MOST_CLOSED = 10;

// Before the tab's own, which is newer.
listenOnPage((system) => {
  const storage = system[":editor.system/storage"];
  const accountId = () => system[":app-state"].value["current-account"]?.id;
  // Safe: only this listener writes them.
  const kept = () => (storage.readOrNull(CLOSED_CARETS) ?? []) as readonly ClosedCaret[];
  for (const { "account-id": owner, ...caret } of kept())
    if (owner === accountId()) system.dispatch(event(":settings/caret-found", { caret }));
  const keep = () => {
    const state = system[":app-state"].value;
    const [id, owner] = [openDraftId(state), accountId()];
    if (!owner || (id && state.edit?.loading !== ":done")) return;
    const open = id && caretOfLeaving(state);
    const place = id && (readingPosition(state, id)?.["paragraph-id"] ?? null);
    const carets = [
      ...(open ? [{ ...open, "left-at": place }] : []),
      ...Array.from(values(state["kept-carets"])).filter((caret) => caret["draft-id"] !== id),
    ];
    // The next day no key may bring back a line that a co-writer has taken away.
    const own = carets.flatMap(({ gap: _, "left-at": readAt, ...caret }) =>
      readAt === undefined ? [] : { ...caret, "account-id": owner, "read-at": readAt },
    );
    const known = new Set([id, ...own.map((caret) => caret["draft-id"])]);
    const others = kept().filter((each) => !known.has(each["draft-id"]) || each["account-id"] !== owner);
    try {
      storage.write(CLOSED_CARETS, [...own, ...others].slice(0, MOST_CLOSED));
    } catch (error) {
      log.warn("editor.system.storage", "The caret isn't kept", error);
    }
  };
  system.platform.window.addEventListener("pagehide", keep, { capture: true });
});
keepOverReload("kept-caret", caretOfLeaving, (caret) => event(":settings/caret-found", { caret }));
