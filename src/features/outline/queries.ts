import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { FocusPosition } from "@client/editing/state";
import type { ParagraphEditInfo } from "@client/page/queries";
import { type Dict, entries, lookup } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import type { Document, DraftId, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type ElementList, keysOn } from "@model/outline/cards";
import { actsOf, type Ids, subBeatIds } from "@model/outline/outline";
import type { Episode } from "@model/outline/season";
import { asLayout } from "./edits";
import { type Bible, withSeason } from "./season/season-state";
import type { BeatSelection, BoardLayout } from "./state";

/** What the board's toolbar switches; it is kept with the account. */
export type BoardSettings = {
  readonly "show-statuses?"?: boolean;
  readonly "show-comments?"?: boolean;
  readonly "show-elements?"?: boolean;
  readonly "key-beats?"?: boolean;
  readonly "my-beats?"?: boolean;
};

type Links = ReadonlyMap<ParagraphId, ParagraphId>;

declare module "@client/core/views/queries" {
  interface Queries {
    /** The linked paragraph by its beat; the same map for as long as only letters change. */
    ":outline/links": () => Links;
    ":outline/linked-id": (beatId: ParagraphId) => ParagraphId | undefined;
    /** The beats of the script, in its order. */
    ":outline/beat-order": () => Ids;
    ":outline/inbox-order": () => Ids;
    ":outline/acts": () => readonly Ids[];
    ":outline/list": (list: ElementList | "beats") => Ids | undefined;
    /** Those that hide under other beats. */
    ":outline/hidden-beats": () => Ids;
    ":outline/hidden-under": (id: ParagraphId) => Ids;
    ":outline/edit-infos": () => Dict<ParagraphId, ParagraphEditInfo> | undefined;
    ":outline/editable?": () => boolean;
    ":board/layout": () => BoardLayout;
    ":board/settings": () => BoardSettings | undefined;
    ":board/beat-selection": () => BeatSelection | null | undefined;
    ":board/birds-eye?": () => boolean | undefined;
    ":board/card-size": () => ":xs" | ":sm" | null | undefined;
    ":board/column-width": () => number | null | undefined;
    ":cards/filter": () => Dict<ParagraphId, boolean> | undefined;
    /** What the filter has switched on, as far as it still exists. */
    ":cards/filter-ids": () => Ids;
    ":cards/filter-id": () => ParagraphId | null | undefined;
    /**
     * A card of the open draft, of the season outline or of an episode. What is written while a beat becomes an
     * episode's stays in the season outline, so both may have it, with different words: name the episode meant.
     */
    ":cards/known": (id: ParagraphId, episode?: DraftId) => Paragraph | undefined;
    ":drafts/focus-beat-id": () => ParagraphId | null | undefined;
  }
}

const board = [":edit", ":outline", ":board"] as const;

pathQueries({
  ":outline/list": (list) => [":document", ":outline", `:${list}`],
  ":outline/edit-infos": [":edit", ":paragraphs"],
  ":board/settings": [":current-account", ":settings", ":board"],
  ":board/beat-selection": [...board, ":beat-selection"],
  ":board/birds-eye?": [...board, ":birds-eye-on?"],
  ":board/card-size": [...board, ":card-size"],
  ":board/column-width": [...board, ":column-width"],
  ":cards/filter": [":edit", ":cards", ":filter", ":refs"],
  ":cards/filter-id": [":edit", ":cards", ":filter-id"],
  ":drafts/focus-beat-id": [":edit", ":draft", ":info", ":excerpt-config", ":focus-beat-id"],
});

const wholeDocument = question(":document");
const links = question(":outline/links");

query(":outline/links", () => ({
  inputs: [wholeDocument],
  derive: (document: Document | undefined) => beatLinksOf(document).links,
}));

query(":outline/linked-id", (beatId) => ({ inputs: [links], derive: (all: Links) => all.get(beatId) }));

query(":outline/beat-order", () => ({
  inputs: [links],
  derive: (all: Links) => [...all.keys()],
  "check-equals?": true,
}));

query(":outline/inbox-order", () => ({
  inputs: [links, question(":outline/list", "beats")],
  derive: (all: Links, beats: Ids | undefined) => (beats ?? []).filter((id) => !all.has(id)),
  "check-equals?": true,
}));

query(":outline/acts", () => ({
  inputs: [wholeDocument],
  derive: (document: Document | undefined) => actsOf({ document }),
  "check-equals?": true,
}));

type EditInfos = Dict<ParagraphId, ParagraphEditInfo> | undefined;

/** What hides under a beat. One that has moved away, or whose beat has left the board, shows again. */
export function hiddenSubBeats(infos: EditInfos, document: Document | undefined, id: ParagraphId): Ids {
  const hidden = lookup(infos, id)?.board?.["hidden-sub-beats"] ?? [];
  if (hidden.length === 0) return hidden;
  const under = new Set(subBeatIds({ document }, id));
  return hidden.filter((each) => under.has(each));
}

export const hiddenBeats = (infos: EditInfos, document: Document | undefined): Ids =>
  Array.from(entries(infos)).flatMap(([id]) => hiddenSubBeats(infos, document, id));

query(":outline/hidden-beats", () => ({
  inputs: [question(":outline/edit-infos"), wholeDocument],
  derive: hiddenBeats,
  "check-equals?": true,
}));

query(":outline/hidden-under", (id) => ({
  inputs: [question(":outline/edit-infos"), wholeDocument],
  derive: (infos: EditInfos, document: Document | undefined) => hiddenSubBeats(infos, document, id),
  "check-equals?": true,
}));

query(":outline/editable?", () => ({
  inputs: [question(":write-access?"), question(":topic/draft?"), question(":drafts/forking?")],
  derive: (mayWrite: boolean | null, isDraft: boolean, isForking: boolean | undefined) =>
    Boolean(mayWrite && isDraft && !isForking),
}));

/** The layout outlasts the draft, and only an open draft has an outline. */
export const layoutFor = (stored: unknown, isDraft: boolean): BoardLayout =>
  stored === ":treatment" && !isDraft ? ":columns" : asLayout(stored);

query(":board/layout", () => ({
  inputs: [question(":ui/setting-value", ":board-layout"), question(":topic/draft?")],
  derive: layoutFor,
}));

type Foreign = Dict<ParagraphId, Paragraph>;

query(":cards/known", (id, episode) => ({
  inputs: [
    question(":paragraph-raw", id),
    question(":drafts/bible"),
    question(":outline/foreign-cards"),
    question(":outline/known-episodes"),
    question(":focus-pos", id),
  ],
  derive: (
    own: Paragraph | undefined,
    bible: Bible | null | undefined,
    foreign: Foreign,
    episodes: readonly Episode[] | undefined,
    caret: FocusPosition | undefined,
  ) =>
    episode
      ? episodes?.find((each) => each["draft-id"] === episode)?.beats.find((beat) => beat.id === id)
      : (withSeason(own, id, bible, Boolean(caret)) ?? lookup(foreign, id)),
}));

query(":cards/filter-ids", () => ({
  inputs: [question(":cards/filter"), wholeDocument, question(":outline/foreign-cards")],
  derive: (refs: Dict<ParagraphId, boolean> | undefined, document: Document | undefined, foreign: Foreign) =>
    keysOn(refs).filter((id) => lookup(document?.paragraphs, id) ?? lookup(foreign, id)),
  "check-equals?": true,
}));
