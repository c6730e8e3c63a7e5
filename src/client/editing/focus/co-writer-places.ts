import { handle } from "@client/core/loop/events";
import { followEdits, followEvents, isReplay } from "@client/core/loop/guards";
import type { AccountId } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { EditDecorations, TextRange } from "@client/richtext/editor/edit-decorations";
import {
  type Dict,
  dict,
  entries,
  isEmptyMap,
  keys,
  lookup,
  orderRange,
  put,
  remove,
  values,
} from "@model/data";
import { type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, isSameField } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { isDelete } from "@model/operations/text/text-change";
import { transformTextOps } from "@model/operations/text/transform-text";
import type { DocumentOperation, OperationParams, TextEdit } from "@model/operations/types";
import { colorOfWriter } from "@model/sharing/writer-colors";
import type { CaretOffset } from "../state";
import { offsetAfter } from "./text-place";

/** Of a selection over several paragraphs the paragraph and the offset are those of its moving end. */
type Cursor = {
  readonly "paragraph-id": ParagraphId;
  readonly "order-path"?: OrderPath | null;
  /** The content when missing. A selection over several paragraphs has none. */
  readonly field?: Field | null;
  readonly offset: CaretOffset;
  readonly length?: number;
  readonly "macro?"?: boolean;
  readonly "anchor-id"?: ParagraphId;
  readonly "anchor-offset"?: number;
};

/** A co-writer's share of one paragraph. The caret is missing where their selection only runs through it. */
export type CoWriterPlace = {
  readonly account: AccountId;
  readonly color: string;
  readonly field?: Field | null;
  readonly range: TextRange;
  readonly caret?: number;
  /** They have left or lost their line, and may still write there: only their caret's place is known, and not shown. */
  readonly "away?"?: boolean;
};

type Places = Dict<AccountId, CoWriterPlace>;

declare module "@client/core/state/state" {
  interface EditState {
    readonly "collab-state"?: {
      readonly "remote-selections"?: {
        readonly cursors?: Dict<ParagraphId, Places>;
        readonly accounts?: Dict<
          AccountId,
          (Cursor & { readonly "paragraph-ids": readonly ParagraphId[] }) | null
        >;
      };
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** A co-writer's caret has moved, or is gone. */
    ":collab/cursor": { readonly account: AccountId; readonly cursor: Cursor | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":collab/cursors": (id: ParagraphId) => Places | undefined;
    /** With those who are away. */
    ":collab/places": (id: ParagraphId) => Places | undefined;
    /** Who is in this paragraph. */
    ":collab/accounts-at": (id: ParagraphId) => readonly AccountId[];
    /** The longest first, so that a shorter one lies over it. */
    ":collab/selections": (id: ParagraphId, field: Field) => EditDecorations["remote-selections"];
  }
}

const remotePath = [":edit", ":collab-state", ":remote-selections"] as const;
const remoteOf = (state: State) => state.edit?.["collab-state"]?.["remote-selections"];

query(":collab/places", (id) => [...remotePath, ":cursors", id]);

query(":collab/cursors", (id) => ({
  inputs: [question(":collab/places", id)],
  derive: (places: Places | undefined) =>
    dict(Array.from(entries(places)).filter(([, place]) => !place["away?"])),
  "check-equals?": true,
}));

query(":collab/accounts-at", (id) => ({
  inputs: [question(":collab/cursors", id)],
  derive: (places: Places | undefined) => [...keys(places)],
  "check-equals?": true,
}));

query(":collab/selections", (id, field) => ({
  inputs: [question(":collab/cursors", id)],
  derive(places: Places | undefined) {
    const lengthOf = ({ range }: CoWriterPlace) => range[1] - range[0];
    const selecting = Array.from(values(places)).filter(
      (place) => lengthOf(place) > 0 && isSameField(place.field, field),
    );
    if (selecting.length === 0) return undefined;
    return selecting
      .sort((a, b) => lengthOf(b) - lengthOf(a))
      .map(({ range, color }) => [range, { color }] as const);
  },
}));

type Share = readonly [id: ParagraphId, share: Pick<CoWriterPlace, "field" | "range" | "caret">];

function sharesOf(state: State, cursor: Cursor): readonly Share[] {
  const { "paragraph-id": id, "anchor-id": anchorId, field, length = 0 } = cursor;
  const lengthOf = (of: ParagraphId) => fieldTextLength(paragraphById(state, of), field);
  const offset = cursor.offset === ":end" ? lengthOf(id) : cursor.offset;
  const ids = cursor["macro?"] ? orderIds(state, cursor["order-path"]) : [];
  const run = orderRange(ids, anchorId, id);
  if (!run) return [[id, { field, range: [offset, offset + length], caret: offset + length }]];
  const ends = [cursor["anchor-offset"] ?? 0, offset];
  const [start = 0, end = 0] = run[0] === anchorId ? ends : ends.toReversed();
  return run.map((each, index) => [
    each,
    {
      range: [index === 0 ? start : 0, index === run.length - 1 ? end : lengthOf(each)],
      ...(each === id && { caret: offset }),
    },
  ]);
}

handle(":collab/cursor", ({ state }, { account, cursor }) => {
  const remote = remoteOf(state);
  const color = lookup(state.edit?.collabs?.["by-account"], account)?.info?.color ?? colorOfWriter(account);
  const shares = cursor ? sharesOf(state, cursor) : [];
  let cursors: Dict<ParagraphId, Places> = dict();
  for (const [id, places] of entries(remote?.cursors)) {
    const place = lookup(places, account);
    const isLeft = !cursor && place?.caret !== undefined;
    const left = isLeft ? put(places, account, { ...place, "away?": true }) : remove(places, account);
    if (!isEmptyMap(left)) cursors = put(cursors, id, left);
  }
  for (const [id, share] of shares)
    cursors = put(cursors, id, put(lookup(cursors, id) ?? dict(), account, { ...share, account, color }));
  const accounts = [...remotePath, ":accounts"] as const;
  return {
    "apply-ops": [
      setAt([...remotePath, ":cursors"], cursors),
      setAt([...accounts, account], cursor && { ...cursor, "paragraph-ids": shares.map(([id]) => id) }),
    ],
  };
});

type TextParams = OperationParams[":change-content"];

/**
 * The change, which names the end of the deleted text at which the caret is. Where that is inside, the part behind it
 * goes by itself.
 */
function besideCaret(params: TextParams, caret: number): readonly TextParams[] | undefined {
  const behind: TextEdit[] = [];
  let isBefore = false;
  let at = caret;
  for (const edit of params.change) {
    const inside = at - edit.p;
    if (isDelete(edit) && inside >= 0 && inside <= edit.d.length) {
      isBefore ||= inside > 0;
      if (inside < edit.d.length) behind.push({ ...edit, p: caret, d: edit.d.slice(inside) });
    }
    // What takes the place of the text comes before it goes.
    at = offsetAfter(at, [edit], true);
  }
  if (!isBefore) return behind.length > 0 ? [{ ...params, "writer-at": ":start" }] : undefined;
  if (behind.length === 0) return [{ ...params, "writer-at": ":end" }];
  const [, before] = transformTextOps(behind, params.change);
  return [
    { ...params, change: behind, "writer-at": ":start" },
    { ...params, change: before, "writer-at": ":end" },
  ];
}

// Should the text come back, it doesn't part what they write there.
followEvents(({ state, event: handled }, effects) => {
  const cursors = remoteOf(state)?.cursors;
  if (!cursors || isReplay(handled) || !effects["document-ops"]) return effects;
  const operations = effects["document-ops"].flatMap((operation): readonly DocumentOperation[] => {
    const [kind, params] = operation;
    // A text that goes to another paragraph goes as one, with who writes in it.
    if (kind !== ":change-content" || params["remote?"] || params["other-id"]) return [operation];
    const places = Array.from(values(lookup(cursors, params["paragraph-id"])));
    // Those who are there count first.
    for (const { field, caret } of places.sort((a, b) => Number(a["away?"] ?? 0) - Number(b["away?"] ?? 0))) {
      const isThere = caret !== undefined && isSameField(field, params.field);
      const parts = isThere && besideCaret(params, caret);
      if (parts) return parts.map((part) => [kind, part]);
    }
    return [operation];
  });
  return { ...effects, "document-ops": operations };
});

// Co-writers' carets stay at their words while the text before them changes.
followEdits(({ state }, operations) => {
  const cursors = remoteOf(state)?.cursors;
  if (!cursors) return undefined;
  const moved = new Map<ParagraphId, Places>();
  for (const [kind, params] of operations) {
    if (kind !== ":change-content") continue;
    const places = moved.get(params["paragraph-id"]) ?? lookup(cursors, params["paragraph-id"]);
    if (!places) continue;
    // What arrives at a co-writer's caret is their own typing; the caret's message may follow a second later.
    const isPushed = params["writer-at"] ? params["writer-at"] === ":end" : Boolean(params["remote?"]);
    const after = (offset: number) => offsetAfter(offset, params.change, isPushed);
    const follow = ({ range: [start, end], caret, ...place }: CoWriterPlace): CoWriterPlace => ({
      ...place,
      range: [after(start), after(end)],
      ...(caret !== undefined && { caret: after(caret) }),
    });
    const followed = Array.from(
      entries(places),
      ([account, place]) =>
        [account, isSameField(place.field, params.field) ? follow(place) : place] as const,
    );
    moved.set(params["paragraph-id"], dict(followed));
  }
  if (moved.size === 0) return undefined;
  return {
    "apply-ops": Array.from(moved, ([id, places]) => setAt([...remotePath, ":cursors", id], places)),
  };
});
