// Paragraphs go to the checker in batches, one batch at a time.

import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import { dict, equal, indexOfId, setOf } from "@model/data";
import { orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { countWords } from "@model/document/text-patterns";
import type { PathOperation } from "@model/operations/types";
import { touchesReference } from "@model/search/matching";
import type { Verdict } from "@model/spelling/messages";
import type { WordRange } from "@model/spelling/words";
import { withoutNames } from "./names";
import {
  misspellingsIn,
  misspellingsOp,
  type SpellcheckState,
  shownTextOf,
  spellcheckOf,
  spellcheckOps,
  textOf,
  wantedLocale,
} from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":spellcheck/check-next": null;
    ":spellcheck/enqueue": { readonly ids: readonly ParagraphId[] };
    /** Has the dictionary loaded, and begins. */
    ":spellcheck/begin": null;
    /** A checker that couldn't be fetched is there for whoever comes back online. */
    ":spellcheck/try-again": null;
  }
}

const BATCH = 50;
/** The first pages are drawn by then. */
const START_MS = 200;

const checkNext = event(":spellcheck/check-next");

const emptied = (locale: string | null): SpellcheckState => ({
  locale,
  "begun?": false,
  queue: setOf(),
  current: null,
  edited: setOf(),
  unfinished: null,
  misspellings: dict(),
  checked: setOf(),
  foreign: setOf(),
  fitting: setOf(),
  popover: null,
  tour: null,
  focused: null,
});

handle(":spellcheck/init", ({ state }, payload) => {
  const locale = wantedLocale(state);
  const ids = orderIds(state, payload?.["order-path"]);
  if (payload?.["order-path"]) return { dispatch: [event(":spellcheck/enqueue", { ids })] };
  return {
    "apply-ops": spellcheckOps(emptied(locale)),
    dispatch: locale ? [{ event: event(":spellcheck/begin"), "delay-ms": START_MS }] : [],
  };
});

handle(":spellcheck/begin", ({ state }) => {
  const { locale } = spellcheckOf(state);
  if (!locale) return;
  return {
    "apply-ops": [
      setAt([":spelling", ":failed?"], false),
      ...spellcheckOps({
        "begun?": true,
        queue: setOf([...(spellcheckOf(state).queue ?? []), ...orderIds(state)]),
      }),
    ],
    spellchecker: [[":spellcheck/set-dict", { locale, "account-id": state["current-account"]?.id }]],
    dispatch: [checkNext],
  };
});

handle(":spellcheck/enqueue", ({ state }, { ids }) => {
  const { locale, queue } = spellcheckOf(state);
  if (!locale || !queue) return;
  return { "apply-ops": spellcheckOps({ queue: queue.with(ids) }), dispatch: [checkNext] };
});

/** What the writer sees comes first. */
function nextBatch(state: State, queue: NonNullable<SpellcheckState["queue"]>): readonly ParagraphId[] {
  const near = [focusedId(state) ?? "", ...(state.edit?.["page/window"]?.["rendered-ids"] ?? [])];
  const batch = new Set(near.filter((id) => queue.has(id)).slice(0, BATCH));
  for (const id of queue) {
    if (batch.size >= BATCH) break;
    batch.add(id);
  }
  return [...batch];
}

handle(":spellcheck/check-next", ({ state, newId }) => {
  const { queue, current, "begun?": hasBegun } = spellcheckOf(state);
  if (!hasBegun || current || !queue?.size) return;
  const ids = nextBatch(state, queue);
  const batch = { "batch-id": newId(), paragraphs: ids.map((id) => ({ id, t: shownTextOf(state, id) })) };
  return {
    "apply-ops": spellcheckOps({ queue: ids.reduce((rest, id) => rest.delete(id), queue), current: batch }),
    spellchecker: [[":spellcheck", batch]],
  };
});

const SCENE_PREFIX = /^(int|ext|i\/e)\.?$/i;

function shownRanges(state: State, { id, ranges }: Verdict): readonly WordRange[] {
  const { content, del } = paragraphById(state, id) ?? {};
  if (!content || del) return [];
  const wrong = ranges.filter(
    ([start, end]) =>
      !(start === 0 && SCENE_PREFIX.test(content.t.slice(0, end))) && !touchesReference(content, start, end),
  );
  return withoutNames(state, content.t, wrong);
}

/** Where the caret stands in a paragraph's content, if it is there and selects nothing. */
export function caretIn(state: State, id: ParagraphId): number | undefined {
  const { field = ":content", offset, length } = state.edit?.tfm ?? {};
  return focusedId(state) === id && field === ":content" && !length ? offset : undefined;
}

function verdictOps(state: State, verdict: Verdict): readonly PathOperation[] {
  const { id } = verdict;
  const before = misspellingsIn(state, id);
  const caret = caretIn(state, id);
  const all = shownRanges(state, verdict);
  const typed = all.find((range) => range[1] === caret && !before.some((old) => equal(old, range)));
  const ranges = all.filter((range) => range !== typed);
  return [
    ...(equal(ranges, before) ? [] : [misspellingsOp(id, ranges)]),
    ...(typed ? spellcheckOps({ unfinished: { id, end: typed[1] } }) : []),
  ];
}

const WORDS_TO_TELL = 5;

/**
 * Each paragraph counts once, however often it is checked, and whatever becomes of a text that was in the right
 * language: replacing a letter everywhere isn't writing in another one. Notes don't count: research may be in any.
 */
function tally(state: State, verdicts: readonly Verdict[]) {
  const none = setOf<ParagraphId>();
  let { checked = none, foreign = none, fitting = none } = spellcheckOf(state);
  for (const { id, "other-language?": isForeign } of verdicts) {
    if (fitting.has(id) || indexOfId(orderIds(state), id) < 0) continue;
    checked = checked.add(id);
    foreign = isForeign ? foreign.add(id) : foreign.delete(id);
    if (!isForeign && countWords(textOf(state, id)) >= WORDS_TO_TELL) fitting = fitting.add(id);
  }
  return { checked, foreign, fitting };
}

const ENOUGH_TO_TELL = 100;
/** A first line full of names, or in quotes, may have seemed English. That is taken back once. */
const ENOUGH_TO_RETURN = 2;

handle(":spellcheck/result", ({ state }, result) => {
  const checking = spellcheckOf(state);
  const { current, locale, queue = setOf<ParagraphId>(), tour, "in-english?": isInEnglish } = checking;
  if (current?.["batch-id"] !== result["batch-id"]) return;
  const sent = new Map(current.paragraphs.map(({ id, t }) => [id, t]));
  const isFresh = ({ id }: Verdict) => sent.get(id) === shownTextOf(state, id);
  const verdicts = result.locale === locale ? result.misspellings : [];
  const fresh = verdicts.filter(isFresh);
  const outrun = verdicts.filter((verdict) => !isFresh(verdict)).map(({ id }) => id);
  const counts = tally(state, fresh);
  const isGuessed = !state["current-account"]?.settings?.spelling?.dict;
  const surplus = counts.foreign.size - counts.fitting.size;
  // The check begins anew by itself, before the first underline shows.
  if (
    isGuessed &&
    (isInEnglish ?? !locale?.startsWith("en")) &&
    surplus > (isInEnglish ? ENOUGH_TO_RETURN : 0)
  )
    return { "apply-ops": spellcheckOps({ "in-english?": !isInEnglish }) };
  if (counts.checked.size > ENOUGH_TO_TELL && counts.foreign.size * 10 > counts.checked.size)
    return { dispatch: [event(":spellcheck/disable-wrong-language")] };
  return {
    "apply-ops": [
      ...spellcheckOps({ ...counts, current: null, queue: queue.with(outrun) }),
      ...fresh.flatMap((verdict) => verdictOps(state, verdict)),
    ],
    dispatch: [
      checkNext,
      ...(tour?.["active?"] && !tour.current ? [event(":spellcheck.tour/go-to", { step: 0 })] : []),
    ],
  };
});

handle(":spellcheck/failed", ({ state, text }, { message: reason }) => {
  const message = text(
    "spellcheck/failed",
    "The spelling can't be checked at the moment. Your browser's own check stands in.",
  );
  return {
    "apply-ops": [
      setAt([":spelling"], { ...state.spelling, "failed?": true, "told?": true }),
      ...spellcheckOps(emptied(spellcheckOf(state).locale ?? null)),
    ],
    dispatch: [
      event(":ui/toggle-off", { flag: ":spellcheck/adding-dict?" }),
      event(":track-warning", { "error-msg": "spellcheck--failed", reason }),
      ...(state.spelling?.["told?"] ? [] : [event(":notifications/show", { kind: ":warn", message })]),
    ],
  };
});

afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":spellcheck/try-again"));

handle(":spellcheck/try-again", ({ state }) =>
  isChannelConnected(state) && state.spelling?.["failed?"] && state.edit?.spellcheck
    ? { dispatch: [event(":spellcheck/init")] }
    : undefined,
);
