// The worker makes the first pass. From then on the window keeps the hits true, whoever edits.
import { event, handle } from "@client/core/loop/events";
import { changedParagraphIds, followState } from "@client/core/loop/state-followers";
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { changedKeys, equal } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { termFinder } from "@model/search/matching";
import { changedStretch, startAfter } from "@model/search/replacing";
import { buildIndex, currentPlace, indexOps, searchedById, selectedMark } from "./search-index";
import {
  type Hit,
  hitRecord,
  hitsPath,
  isNewestStep,
  newestStep,
  OPEN_FLAG,
  REPLACE_TEXT,
  searchOf,
  searchOps,
  termOptions,
} from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** These paragraphs and comments have changed, and the current hit has moved there with its text. */
    ":search/maybe-rebuild-index": {
      readonly ids: readonly string[];
      readonly current: Hit | undefined;
      readonly "rearranged?": boolean;
    };
    ":search/rebuild-index": null;
  }
}

/** A burst of typing is joined into one rebuilding of the list; the marks on the page follow at once. */
const REBUILD_MS = 200;

/** The records that differ from what these paragraphs and comments hold now. */
export function matchAgainOps(
  state: State,
  term: string,
  ids: readonly string[],
  current?: Hit,
): readonly PathOperation[] {
  const search = searchOf(state);
  const find = termFinder(termOptions(search, term));
  return ids.flatMap((id) => {
    const record = hitRecord(state, id);
    const offsets = find(searchedById(state, id));
    // While the worker runs, even an empty record tells that its answer for this paragraph is too old.
    if (equal(offsets, record?.["offsets-by-key"]) && (record || !search["loading?"])) return [];
    const isCurrent = current?.id === id && offsets?.[current.key]?.includes(current.offset);
    const selected = isCurrent ? selectedMark(current) : null;
    return [
      { p: hitsPath(id), set: { ...(offsets && { "offsets-by-key": offsets }), l: term.length, selected } },
    ];
  });
}

handle(":search/maybe-rebuild-index", ({ state }, { ids, current, "rearranged?": isRearranged }) => {
  const { term, filtered, "stale?": isDue } = searchOf(state);
  if (!term) return;
  const records = matchAgainOps(state, term, ids, current);
  if (records.length === 0 && !isRearranged) return;
  if (!filtered) return { "apply-ops": records };
  return {
    "apply-ops": [...records, ...searchOps({ "stale?": true, current: current ?? null })],
    dispatch: isDue ? [] : [{ event: event(":search/rebuild-index"), "delay-ms": REBUILD_MS }],
  };
});

handle(":search/rebuild-index", ({ state }) => {
  if (!searchOf(state).filtered) return;
  const index = buildIndex(state);
  return { "apply-ops": indexOps(state, index, currentPlace(state, index)) };
});

function followedHit(before: State, now: State): Hit | undefined {
  const { current, term } = searchOf(now);
  // A hit that was chosen along with the edit is counted in the new text already.
  if (!current || !term || current !== searchOf(before).current) return current ?? undefined;
  const textIn = (state: State) => searchedById(state, current.id)?.[current.key]?.t ?? "";
  const changed = changedStretch(textIn(before), textIn(now));
  const offset = startAfter(changed, current.offset, current.offset + term.length);
  return offset === undefined || offset === current.offset ? current : { ...current, offset };
}

const ordersOf = ({ document, edit }: State): readonly unknown[] => [
  document?.["paragraph-order"],
  document?.notes,
  document?.stash,
  document?.footnotes,
  document?.outline,
  edit?.["page/mask"],
];

const holdsOthers = (state: State, id: string): boolean => {
  const paragraph = searchedById(state, id);
  return paragraph !== undefined && ("paragraph-order" in paragraph || "alts" in paragraph);
};

/** By its key, say, rather than by the button that stands beside the count. */
function wasReplacementUndone(before: State, now: State): boolean {
  const [undos, left] = [before, now].map(({ edit }) => edit?.history?.undos ?? []);
  return isNewestStep(searchOf(now)["replace-step"], undos) && left!.length < undos!.length;
}

/** All that was written has been undone, and tells nothing about the new text. */
const isReplacedAnew = (before: State, now: State): boolean =>
  uiSetting(before, REPLACE_TEXT) !== uiSetting(now, REPLACE_TEXT) &&
  Boolean(searchOf(now).written?.length) &&
  searchOf(now)["step-before"] === newestStep(now);

followState((before, now) => {
  if (!isUiToggled(now, OPEN_FLAG)) return [];
  // Flags are carried into the next draft; the search is not.
  if (!now.edit?.search) return [event(":ui/toggle-off", { flag: OPEN_FLAG })];
  const { term, "last-term": last } = searchOf(now);
  if (wasReplacementUndone(before, now)) return [event(":search/set-term", { term: term ?? last ?? "" })];
  if (!term) return [];
  if (isReplacedAnew(before, now)) return [event(":search/set-term", { "anew?": true })];
  const ids = [...changedParagraphIds(before, now), ...changedKeys(before.comments, now.comments)];
  const orders = ordersOf(before);
  const isRearranged =
    ordersOf(now).some((order, at) => order !== orders[at]) || ids.some((id) => holdsOthers(now, id));
  if (ids.length === 0 && !isRearranged) return [];
  return [
    event(":search/maybe-rebuild-index", {
      ids,
      current: followedHit(before, now),
      "rearranged?": isRearranged,
    }),
  ];
});
