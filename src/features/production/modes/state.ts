/*
 * Keeps the editor state of the breakdown and shot list views and derives the breakdown they show.
 * Views read a breakdown of the document stored under :analysed, which the analyze event moves
 * forward, while handlers call breakdownOf for the document as it is now. Both go through one
 * cache keyed by the document object. While a view uses useFollowedDocument, a change of the
 * document leads to analyze after a short pause; edited queues analyze directly behind its own
 * operations.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { useApp } from "@client/core/views/view";
import { equal, type Keyword } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import type { AutoAdded } from "@model/production/auto-tagging";
import { type Breakdown, taggingsByScene } from "@model/production/breakdown";
import type { ProductionTag, TagId } from "@model/production/types";
import { useLayoutEffect } from "react";
import { productionTags } from "../tags/tag-queries";

/** The mark whose bubble is open. */
export type TaggingParams = {
  readonly "tagging-id": ParagraphId;
  readonly "paragraph-id": ParagraphId;
  readonly field: Keyword;
  readonly offset: number;
  readonly length: number;
};

type AutoResult = AutoAdded & { readonly "scene-ids": readonly ParagraphId[] };

export type BreakdownMode = {
  readonly "open?"?: boolean;
  /** The document as it was at the last pause in typing. The views of production show what follows from it. */
  readonly analysed?: Document;
  readonly "tagging-params"?: TaggingParams | null;
  readonly "active-tag-id"?: TagId | null;
  readonly "inspected-tagging-id"?: ParagraphId | null;
  /** The assistant is at work. */
  readonly "auto-running?"?: boolean;
  readonly "auto-progress"?: { readonly done: number; readonly total: number } | null;
  readonly "auto-result"?: AutoResult | null;
};

export type ShotListMode = {
  readonly "open?"?: boolean;
  readonly expanded?: readonly ParagraphId[];
  readonly "modal-open?"?: boolean;
  /** A scene, or in a schedule a day or sheet; nothing for all. */
  readonly "modal-target-id"?: ParagraphId | null;
  readonly "modal-shot-id"?: ParagraphId | null;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "breakdown-mode"?: BreakdownMode;
    readonly "shot-list-mode"?: ShotListMode;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Lets the views of production catch up with the document. */
    ":breakdown-mode/analyze": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":breakdown-mode/state": () => BreakdownMode | undefined;
    ":breakdown-mode/analysed": () => Document | undefined;
    ":breakdown-mode/analysis": () => Breakdown;
    ":breakdown-mode/tagging-params": () => TaggingParams | null | undefined;
    ":breakdown-mode/active-tag-id": () => TagId | null | undefined;
    ":shot-list-mode/state": () => ShotListMode | undefined;

    /** The scene that the panels show, if it is still one. */
    ":production/scene-id": () => ParagraphId | undefined;
  }
}

const modePath = [":edit", ":breakdown-mode"] as const;

pathQueries({
  ":breakdown-mode/state": modePath,
  ":breakdown-mode/analysed": [...modePath, ":analysed"],
  ":breakdown-mode/tagging-params": [...modePath, ":tagging-params"],
  ":breakdown-mode/active-tag-id": [...modePath, ":active-tag-id"],
  ":shot-list-mode/state": [":edit", ":shot-list-mode"],
});

/** Sets those keys of a part of the editor's state that differ. */
export const changesOf =
  <Part extends object>(
    name: "breakdown-mode" | "shot-list-mode" | "breakdown-taggings" | "distribution" | "reports",
  ) =>
  (state: State, to: Part): readonly PathOperation[] => {
    // Safe: each caller names the type of its own part.
    const present = (state.edit as Record<string, Record<string, unknown> | undefined> | undefined)?.[name];
    // Only keys present in `to` are looked at, so a key left out keeps its value. Missing,
    // undefined and null count as the same. If the state holds "open?" true, then passing "open?"
    // true with "modal-shot-id" undefined gives no operations, and passing "open?" false gives
    // one. A cleared key is written as null.
    return Object.entries(to)
      .filter(([key, value]) => !equal(present?.[key] ?? null, value ?? null))
      .map(([key, value]) => ({ p: [":edit", `:${name}`, `:${key}`], set: value ?? null }));
  };

export const modeOps = changesOf<BreakdownMode>("breakdown-mode");

/**
 * Holds the latest breakdown per document object, with the tags it was made from. Weak keys let an
 * entry go together with its document. This relies on a changed document being a new object: one
 * altered in place would still find its old breakdown.
 */
const known = new WeakMap<Document, readonly [tags: readonly ProductionTag[], breakdown: Breakdown]>();

function breakdownFor(document: Document | undefined, tags: readonly ProductionTag[]): Breakdown {
  // Without a document nothing is looked up or stored, and the breakdown is made anew on each
  // call.
  const [knownTags, breakdown] = (document && known.get(document)) ?? [];
  // Tags are compared with equal rather than by identity, so a new array with the same tags still
  // gets the same breakdown object back. Differing tags replace the entry.
  if (breakdown && equal(knownTags, tags)) return breakdown;
  const made = taggingsByScene(tags, { document });
  if (document) known.set(document, [tags, made]);
  return made;
}

/** For handlers: of the document as it is now. */
export const breakdownOf = (state: State): Breakdown => breakdownFor(state.document, productionTags(state));

query(":breakdown-mode/analysis", () => ({
  inputs: [question(":breakdown-mode/analysed"), question(":production/ordered-tags")],
  derive: breakdownFor,
}));

query(":paragraph/named-elements", (id, field) => ({
  inputs: [question(":breakdown-mode/open?"), question(":breakdown-mode/analysis")],
  // A closed mode gives undefined, as does a paragraph without names. A name with offset 4 and
  // length 3 becomes the range [4, 7], whose end is exclusive, paired with its tagging id.
  derive: (isOpen: boolean | undefined, { names }: Breakdown) =>
    (isOpen ? names.get(id) : undefined)
      ?.filter((name) => name.field === field)
      .map(({ offset, length, "tagging-id": element }) => [[offset, offset + length], element] as const),
  "check-equals?": true,
}));

/**
 * The query checks the focused id against the analysed document and focusSceneId checks it against
 * the current one, so the two can differ until analyze has run.
 */
const shownScene = (breakdown: Breakdown, id: ParagraphId | null | undefined) =>
  id && breakdown["nav-items"].has(id) ? id : undefined;

query(":production/scene-id", () => ({
  inputs: [question(":breakdown-mode/analysis"), question(":nav-outline/focus-scene-id")],
  derive: shownScene,
}));

export const focusSceneId = (state: State): ParagraphId | undefined =>
  shownScene(breakdownOf(state), state.edit?.["nav-outline"]?.["focus-scene-id"]);

export const focusSceneOp = (id: ParagraphId): PathOperation =>
  setAt([":edit", ":nav-outline", ":focus-scene-id"], id);

export const analyze = event(":breakdown-mode/analyze");

// Compares by identity and writes nothing when the analysis is already up to date, so analyze may
// be dispatched freely, as on mount and after each pause.
handle(":breakdown-mode/analyze", ({ state }) =>
  state.document === state.edit?.["breakdown-mode"]?.analysed
    ? undefined
    : { "apply-ops": [setAt([...modePath, ":analysed"], state.document)] },
);

/** An edit that the views show at once. */
export const edited = (operations: readonly DocumentOperation[]): Effects =>
  operations.length > 0 ? { "document-ops": operations, "dispatch-after": [analyze] } : {};

const PAUSE_MS = 200;
/** A co-writer may never pause. */
const LONGEST_WAIT_MS = 2000;

/** While the view is shown, the analysis follows typing, undo and co-writers. */
export function useFollowedDocument(): void {
  const { dispatch, subscribe } = useApp();
  useLayoutEffect(() => {
    let timer: number | undefined;
    // When the first change came that no analysis has caught up with; undefined while nothing is
    // waiting.
    let since: number | undefined;
    const catchUp = () => {
      since = undefined;
      dispatch(analyze);
    };
    const stop = subscribe(question(":document")).watch(() => {
      since ??= performance.now();
      // Past the limit the running timer is left alone instead of being restarted, so it does
      // fire. With a change every 100 ms from 0 on, the last restart is at 2000 ms and analyze
      // goes out at about 2200 ms.
      if (performance.now() - since > LONGEST_WAIT_MS) return;
      clearTimeout(timer);
      timer = window.setTimeout(catchUp, PAUSE_MS);
    });
    // The document may have changed while no view was following it, so the first analysis doesn't
    // wait for a change or for the pause.
    catchUp();
    return () => {
      // Both are needed: ending the subscription stops new timers, but one already started would
      // still dispatch after the view is gone.
      stop();
      clearTimeout(timer);
    };
  }, [dispatch, subscribe]);
}
