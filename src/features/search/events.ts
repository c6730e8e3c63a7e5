import { toggleOp } from "@client/core/loop/effect-builders";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isDeskTopic } from "@client/core/records/desk-records";
import { isUiToggled } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import { focusedId, isBehindView } from "@client/editing/focus/focus-ops";
import { has, keywordOf, type Path } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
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
  placeAt,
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

handle(":search/open", ({ state }, payload) => {
  if (!state.document || isDeskTopic(state.topic)) return;
  const term = termToOpenWith(state, payload?.term);
  const isOpen = isUiToggled(state, OPEN_FLAG);
  const last = isOpen ? undefined : searchOf(state)["last-term"];
  const searched = term ?? last ?? undefined;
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

/** Writing goes on at the hit if that is in the text, else where it stopped. */
function caretEventAfterClosing(state: State) {
  const { term } = searchOf(state);
  const index = freshIndex(state);
  const place = index && currentPlace(state, index);
  const isInText = place?.row.parent["container-type"] === ":main-doc";
  if (!term || !isInText || isBehindView(state, mainOrder)) return event(":focus/restore");
  const { id, key, offset } = place.hit;
  const hit = { field: keywordOf(key), offset, length: term.length };
  return event(":focus/set", { ...hit, "paragraph-id": id, "order-path": mainOrder });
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
      ...searchOps({ term, "board-first?": isUiToggled(state, ":outline/board?") }),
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

function goTo({ state }: HandlerContext, index: SearchIndex, position: number): Effects {
  const place = placeAt(state, index, position);
  return mergeEffects({ "apply-ops": indexOps(state, index, place) }, place && revealEffects(state, place));
}

handle(":analyzer.search/done", (context, { id }) => {
  const { state } = context;
  const { id: running, "replace-next": next } = searchOf(state);
  if (id !== running) return;
  const index = buildIndex(state);
  // Somebody who has gone back to the text meanwhile keeps their place.
  const first = focusedId(state)
    ? { "apply-ops": indexOps(state, index, placeAt(state, index, 0)) }
    : goTo(context, index, 0);
  return mergeEffects({ "apply-ops": searchOps({ "loading?": false, "replace-next": null }) }, first, {
    "dispatch-after": next ? [event(next)] : [],
  });
});

handle(":search/next-result", (context, payload) => {
  const index = freshIndex(context.state);
  const place = index && currentPlace(context.state, index);
  const step = payload?.["stay?"] ? 0 : payload?.["prev?"] ? -1 : 1;
  return index && goTo(context, index, (place?.position ?? 0) + step);
});

handle(":search/select-result", (context, { "paragraph-id": id }) => {
  const index = freshIndex(context.state);
  const position = index && firstPositionIn(index, id);
  return index && position !== undefined ? goTo(context, index, position) : undefined;
});

handle(":search/filter-index", (context) =>
  searchOf(context.state).filtered ? goTo(context, buildIndex(context.state), 0) : undefined,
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
