import { toggleOp } from "@client/core/loop/effect-builders";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isDeskTopic } from "@client/core/records/desk-records";
import { isNarrowWindow, isUiToggled } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import {
  currentOrder,
  focusedId,
  focusPosition,
  hasSelectedParagraphs,
  isBehindView,
  leftBehind,
} from "@client/editing/focus/focus-ops";
import { rangeIn } from "@client/editing/focus/text-place";
import { equal, has, keywordOf, type Path } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { type ContainerType, searchContainers } from "@model/search/containers";
import { matchAgainOps } from "./follow-edits";
import { revealEffects } from "./reveal";
import {
  allCommentIds,
  buildIndex,
  currentPlace,
  firstPositionIn,
  freshIndex,
  indexOps,
  type Place,
  placeAt,
  positionFromHere,
} from "./search-index";
import {
  hitsPath,
  OPEN_FLAG,
  REPLACE_FLAG,
  resetOps,
  type SearchIndex,
  searchOf,
  searchOps,
  termOptions,
} from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Searches after a pause; without a term, for what the field holds. */
    ":search/set-term": { readonly term?: string; readonly "anew?"?: boolean };
    ":search/start": { readonly id: string };
    ":search/set-tab": { readonly tab: ContainerType | null };
    /** Filters by the active tab and goes to its first hit. */
    ":search/filter-index": null;
    ":search/select-result": { readonly "paragraph-id": string };
    ":search/toggle-setting": { readonly path: Path; readonly "dont-refresh-search?"?: boolean };
  }
}

const WAIT_MS = 250;
/** One letter is found nearly everywhere, and is seldom all that is meant. */
const ONE_LETTER_WAIT_MS = 1500;

const cancel: Effects = { analyzer: [[":analyzer.search/cancel"]] };

function termToOpenWith(state: State, given: string | undefined): string | undefined {
  if (given !== undefined) return given;
  return (isUiToggled(state, ":ui.commands/modal") && state.commands?.query?.trim()) || undefined;
}

/** Of one paragraph. A double click takes the space behind a word along. */
function selectedWords(state: State): string | undefined {
  const id = hasSelectedParagraphs(state) ? undefined : focusedId(state);
  if (!id) return undefined;
  const field = focusPosition(state, id)?.field;
  const words = fieldValue(paragraphById(state, id), field).t.slice(...(rangeIn(state, id, field) ?? [0, 0]));
  return words.trim() || undefined;
}

handle(":search/open", ({ state }, payload) => {
  if (!state.document || isDeskTopic(state.topic)) return;
  const term = termToOpenWith(state, payload?.term);
  const isOpen = isUiToggled(state, OPEN_FLAG);
  const { "starting-soon": typed, "last-term": before } = searchOf(state);
  // Whoever comes from the text begins anew there.
  const last = isOpen ? focusedId(state) && typed : before;
  const searched = term ?? selectedWords(state) ?? last ?? undefined;
  return {
    "dispatch-first": [
      event(":commands.palette/close", { "no-focus-recovery?": true }),
      ...clearSelection(state),
      event(":text-format-menu/close"),
      event(":focus/blur"),
    ],
    "apply-ops": searchOps({ "focus-request": { input: "search-input", "select?": term === undefined } }),
    "dispatch-after": [
      event(":ui/toggle-on", { flag: OPEN_FLAG }),
      ...(searched === undefined ? [] : [event(":search/set-term", { term: searched })]),
    ],
  };
});

/** Selects a hit that takes the caret: in the text, or in the note that has it. */
function selectHit(state: State, { hit: { id, key, offset }, row }: Place) {
  const { "container-type": type, "order-path": order } = row.parent;
  const isInNote = type === ":notes" && equal(order, currentOrder(state));
  if (!(isInNote || type === ":main-doc") || isBehindView(state, order)) return undefined;
  const hit = { field: keywordOf(key), offset, length: searchOf(state).term?.length };
  return event(":focus/set", { ...hit, "paragraph-id": id, "order-path": order });
}

/** Writing goes on at the hit, or else where it stopped. */
function caretEventAfterClosing(state: State) {
  const index = freshIndex(state);
  const place = index && currentPlace(state, index);
  // The page has moved from hit to hit, and stays at the last one. Where nothing is found it goes back.
  const isLost = !place && Boolean(searchOf(state).term);
  return (place && selectHit(state, place)) ?? event(":focus/restore", { "scroll?": isLost });
}

handle(":search/close", ({ state }) => {
  if (!isUiToggled(state, OPEN_FLAG)) return;
  return {
    ...cancel,
    "apply-ops": [...resetOps(state), ...searchOps({ "starting-soon": "", "active-tab": null })],
    "dispatch-after": [
      event(":ui/toggle-off", { flag: OPEN_FLAG }),
      event(":ui/toggle-off", { flag: ":search/advanced" }),
      ...(focusedId(state) ? [] : [caretEventAfterClosing(state)]),
    ],
  };
});

handle(":search/set-term", ({ state, newId }, payload) => {
  const term = payload?.term ?? searchOf(state)["starting-soon"] ?? "";
  const id = term === "" ? null : newId();
  const wait = term.length < 2 ? ONE_LETTER_WAIT_MS : WAIT_MS;
  const isNew = payload?.["anew?"] || term !== searchOf(state)["starting-soon"];
  return {
    ...cancel,
    "apply-ops": [
      ...resetOps(state),
      ...searchOps({ "starting-soon": term, id, "loading?": id !== null, ...(isNew && { written: [] }) }),
    ],
    dispatch: id ? [{ event: event(":search/start", { id }), "delay-ms": wait }] : [],
  };
});

handle(":search/start", ({ state }, { id }) => {
  const search = searchOf(state);
  const term = search["starting-soon"];
  if (id !== search.id || !term) return;
  return {
    "apply-ops": [
      ...searchOps({ term, "board-first?": isUiToggled(state, ":outline/board?") && !isNarrowWindow(state) }),
      ...matchAgainOps(state, term, allCommentIds(state)),
    ],
    analyzer: [[":analyzer.search/start", { ...termOptions(search, term), id }]],
  };
});

handle(":analyzer.search/results", ({ state }, { id, results }) => {
  const { id: running, term, hits } = searchOf(state);
  if (id !== running || !term) return;
  // What was edited since the worker began has a newer record already.
  const news = results.filter(([child]) => !has(hits, child));
  return {
    "apply-ops": news.map(([child, offsets]) => ({
      p: hitsPath(child),
      set: { "offsets-by-key": offsets, l: term.length },
    })),
  };
});

function goTo({ state }: HandlerContext, index: SearchIndex, at = positionFromHere(state, index)): Effects {
  const place = placeAt(state, index, at);
  // The caret goes along. Beside a hit that takes none, what is typed next must not replace the last one.
  const caret = place && focusedId(state) && (selectHit(state, place) ?? event(":focus/collapse-to-end"));
  return mergeEffects({ "apply-ops": indexOps(state, index, place) }, place && revealEffects(state, place), {
    "dispatch-after": caret ? [caret] : [],
  });
}

handle(":analyzer.search/done", (context, { id }) => {
  const { state } = context;
  const { id: running, "replace-next": next } = searchOf(state);
  if (id !== running) return;
  const index = buildIndex(state);
  // Somebody who has gone back to the text meanwhile keeps their place.
  const first = focusedId(state)
    ? { "apply-ops": indexOps(state, index, placeAt(state, index, positionFromHere(state, index))) }
    : goTo(context, index);
  return mergeEffects({ "apply-ops": searchOps({ "loading?": false, "replace-next": null }) }, first, {
    "dispatch-after": next ? [event(next)] : [],
  });
});

/** Whether the caret is elsewhere in the text that holds the hit. */
function isLeft(state: State, place: Place): boolean {
  const { "paragraph-id": id, pos } = leftBehind(state) ?? {};
  const way = Number(pos?.offset) - place.hit.offset;
  const isAtHit = id === place.hit.id && way >= 0 && way <= (searchOf(state).term?.length ?? 0);
  const isInText = equal(place.row.parent["order-path"], currentOrder(state)) && selectHit(state, place);
  return Boolean(id && isInText && !isAtHit);
}

handle(":search/next-result", (context, payload) => {
  const index = freshIndex(context.state);
  const place = index && currentPlace(context.state, index);
  const step = payload?.["stay?"] ? 0 : payload?.["prev?"] ? -1 : 1;
  if (step && place && isLeft(context.state, place))
    return goTo(context, index, positionFromHere(context.state, index, step < 0));
  return index && goTo(context, index, (place?.position ?? 0) + step);
});

handle(":search/select-result", (context, { "paragraph-id": id }) => {
  const index = freshIndex(context.state);
  const position = index && firstPositionIn(index, id);
  return index && position !== undefined ? goTo(context, index, position) : undefined;
});

handle(":search/filter-index", (context) =>
  searchOf(context.state).filtered ? goTo(context, buildIndex(context.state)) : undefined,
);

handle(":search/set-tab", (_, { tab }) => ({
  "apply-ops": searchOps({ "active-tab": tab }),
  "dispatch-after": [event(":search/filter-index")],
}));

handle(":search/next-tab", ({ state }, payload) => {
  const tabs = [null, ...searchContainers(state["env-info"]?.app).map(({ type }) => type)];
  const at = tabs.indexOf(searchOf(state)["active-tab"] ?? null) + (payload?.["prev?"] ? -1 : 1);
  return { "dispatch-after": [event(":search/set-tab", { tab: tabs.at(at % tabs.length) ?? null })] };
});

handle(":search/toggle-replace", ({ state }) => {
  if (state.edit?.["readonly?"]) return;
  const input = isUiToggled(state, REPLACE_FLAG) ? "search-input" : "replace-input";
  return {
    "apply-ops": searchOps({ "focus-request": { input, "select?": input === "replace-input" } }),
    "dispatch-after": [event(":ui/toggle", { flag: REPLACE_FLAG })],
  };
});

handle(":search/toggle-setting", ({ state }, { path, "dont-refresh-search?": isQuiet }) => ({
  ...toggleOp(state, [":edit", ":search", ...path], false),
  "dispatch-after": isQuiet ? [] : [event(":search/set-term")],
}));
