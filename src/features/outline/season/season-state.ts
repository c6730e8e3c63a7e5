// A series has one season outline. Its scripts see the outline's cards, and the outline sees their beats.

import { type AppEvent, event } from "@client/core/loop/events";
import { editedScript, type Script, type ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { focusedId } from "@client/editing/focus/focus-ops";
import type { FocusPosition } from "@client/editing/state";
import { type Dict, dictById, lookup, values } from "@model/data";
import {
  type Document,
  type DraftId,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { cardOfSpeaker } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { type ElementList, listPath } from "@model/outline/cards";
import { actsOf, type Ids } from "@model/outline/outline";
import {
  actColumn,
  type BoardColumn,
  type Episode,
  seasonColumns,
  shownColumns,
} from "@model/outline/season";
import { cardInSeries } from "@model/outline/with-series";

/** The season outline as a script of the series knows it: story elements and notes, no beats and no text. */
export type Bible = {
  readonly id?: DraftId;
  readonly "script-id"?: ScriptId;
  readonly document?: Document;
  /** In a season outline itself: when its episodes were fetched, in milliseconds. */
  readonly "loaded-at"?: number;
  readonly "generating?"?: boolean;
};

/** A beat on its way from one script of the series to another. */
export type LockedMove = {
  readonly "beat-id": ParagraphId;
  /** None is the season outline. */
  readonly "draft-id"?: DraftId | undefined;
  readonly "inbox?"?: boolean;
  readonly "column-index"?: number | undefined;
  readonly "target-draft-id"?: DraftId | undefined;
  readonly "target-beat-id"?: ParagraphId | undefined;
  readonly "running?"?: boolean;
  readonly "del-done?"?: boolean;
  readonly "done?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "bible?"?: boolean;
    readonly "bible-draft-id"?: DraftId | null;
    readonly bible?: Bible | null;
    readonly "bible-script"?: Script;
  }
}

declare module "../state" {
  interface OutlineState {
    readonly episodes?: readonly Episode[];
    readonly "hidden-episodes"?: readonly Episode[];
    readonly "open-orders"?: number;
    readonly "move-locked"?: LockedMove | null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":outline/bible": (
      scriptId: ScriptId,
    ) => { readonly bible?: Bible; readonly script?: Script } | undefined;
    ":outline/episodes": (
      draftId: DraftId,
    ) => { readonly episodes?: readonly Episode[]; readonly hidden?: readonly Episode[] } | undefined;
    ":drafts/bible": () => Bible | null | undefined;
    ":drafts/bible-draft-id": () => DraftId | null | undefined;
    /** Those that are shown as the season outline has them. */
    ":drafts/bible-list": (list: ElementList) => Ids;
    /** Nothing until they are fetched. */
    ":outline/known-episodes": () => readonly Episode[] | undefined;
    ":outline/hidden-episodes": () => readonly Episode[] | undefined;
    ":outline/foreign-cards": () => Dict<ParagraphId, Paragraph>;
    /** The script with which a card's pictures are kept. */
    ":cards/script-id": (id: ParagraphId) => string | undefined;
    ":outline/columns": () => readonly BoardColumn[];
    ":outline/move-locked": () => LockedMove | null | undefined;
  }
}

export const movePath = [":edit", ":outline", ":move-locked"];

pathQueries({
  ":drafts/bible": [":edit", ":bible"],
  ":drafts/bible-draft-id": [":edit", ":bible-draft-id"],
  ":outline/known-episodes": [":edit", ":outline", ":episodes"],
  ":outline/hidden-episodes": [":edit", ":outline", ":hidden-episodes"],
  ":outline/move-locked": movePath,
});

for (const id of [":outline/bible", ":outline/episodes"] as const)
  query(id, (of: string) => ({ remote: [id, of], path: [id, of], "max-age": 0 }));

/**
 * What the open script shows under this id, of its own or of the season outline. Whoever has deleted all words of its own
 * card goes on writing there.
 */
export const withSeason = (
  own: Paragraph | undefined,
  id: ParagraphId,
  bible: Bible | null | undefined,
  hasCaret: boolean,
): Paragraph | undefined =>
  own && hasCaret ? own : cardInSeries(own, lookup(bible?.document?.paragraphs, id));

const isOwnCard = (own: Paragraph | undefined, bible: Bible | null | undefined, hasCaret: boolean): boolean =>
  own !== undefined && withSeason(own, own.id, bible, hasCaret) === own;

type Episodes = readonly Episode[] | undefined;

const cardsOf = ({ beats, elements }: Episode) => [...beats, ...elements];

query(":outline/foreign-cards", () => ({
  inputs: [question(":drafts/bible"), question(":outline/known-episodes")],
  derive: (bible: Bible | null | undefined, episodes: Episodes) =>
    dictById([...values(bible?.document?.paragraphs), ...(episodes ?? []).flatMap(cardsOf)]),
}));

query(":drafts/bible-list", (list) => ({
  inputs: [question(":drafts/bible"), question(":document"), question(":selection/focus-id")],
  derive: (
    bible: Bible | null | undefined,
    document: Document | undefined,
    focusId: ParagraphId | null | undefined,
  ) =>
    orderParagraphs({ document: bible?.document }, listPath(list)).flatMap(({ id }) =>
      isOwnCard(lookup(document?.paragraphs, id), bible, id === focusId) ? [] : id,
    ),
  "check-equals?": true,
}));

query(":cards/script-id", (id) => ({
  inputs: [
    question(":paragraph-raw", id),
    question(":edited-script-id"),
    question(":drafts/bible"),
    question(":outline/known-episodes"),
    question(":focus-pos", id),
  ],
  derive: (
    own: Paragraph | undefined,
    edited: string | undefined,
    bible: Bible | null | undefined,
    episodes: Episodes,
    caret: FocusPosition | undefined,
  ) => {
    if (isOwnCard(own, bible, Boolean(caret))) return edited;
    const episode = episodes?.find(({ elements }) => elements.some((element) => element.id === id));
    return episode?.["script-id"] ?? bible?.["script-id"];
  },
}));

const columnsOf = (acts: readonly Ids[], episodes: Episodes, hidden: Episodes) =>
  episodes ? seasonColumns(acts, [...episodes, ...(hidden ?? [])]) : acts.map(actColumn);

query(":outline/columns", () => ({
  inputs: [
    question(":outline/acts"),
    question(":outline/known-episodes"),
    question(":outline/hidden-episodes"),
  ],
  derive: (acts: readonly Ids[], episodes: Episodes, hidden: Episodes) =>
    shownColumns(columnsOf(acts, episodes, hidden)),
}));

/** With the episodes that have a place in the season, but no column on this board. */
export const allColumns = (state: State): readonly BoardColumn[] =>
  columnsOf(actsOf(state), state.edit?.outline?.episodes, state.edit?.outline?.["hidden-episodes"]);

export const boardColumns = (state: State): readonly BoardColumn[] => shownColumns(allColumns(state));

/** Whether the open outline's own columns have places in the season. Those of a copy, be it a draft or a script, don't. */
export function plansSeason(state: State): boolean {
  const script = editedScript(state);
  const { "bible-id": bibleId = script?.id } = lookup(state.projects, script?.["project-id"] ?? "") ?? {};
  return Boolean(state.edit?.["bible?"] && state.edit.draft?.master) && bibleId === script?.id;
}

/** For an edit that may begin or end columns: those of the season stay in their order. */
export function keepSeason(state: State): readonly AppEvent[] {
  if (!plansSeason(state)) return [];
  const columns = allColumns(state);
  return [event(":outline/order-season", { columns, before: columns, undone: ":with-step" })];
}

/** The season's card of whoever speaks under this name, if the open script has none under its id. */
export function seasonCharacter(state: State, name: string): Paragraph | undefined {
  const card = cardOfSpeaker(orderParagraphs(state.edit?.bible ?? {}, listPath("characters")), name);
  return name.trim() && card && !paragraphById(state, card.id) ? card : undefined;
}

/** A paragraph of the open draft, or a card of the season outline or of an episode. */
export const knownCard = (state: State, id: ParagraphId): Paragraph | undefined =>
  withSeason(paragraphById(state, id), id, state.edit?.bible, focusedId(state) === id) ??
  state.edit?.outline?.episodes?.flatMap(cardsOf).find((card) => card.id === id);
