// Underlines follow every edit at once, and what was edited is checked again after a pause.
import { event, handle } from "@client/core/loop/events";
import { changedParagraphIds, followState } from "@client/core/loop/state-followers";
import type { State } from "@client/core/state/state";
import { equal, setOf } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { changedStretch, startAfter } from "@model/search/replacing";
import { type WordRange, wordRanges } from "@model/spelling/words";
import { caretIn } from "./queue";
import { misspellingsIn, misspellingsOp, spellcheckOf, spellcheckOps, textOf, wantedLocale } from "./state";

type Edited = { readonly id: ParagraphId; readonly ranges: readonly WordRange[] };

declare module "@client/core/loop/events" {
  interface Events {
    /** These texts have changed, and their underlines lie there now. */
    ":spellcheck/edited": { readonly paragraphs: readonly Edited[] };
    ":spellcheck/paused": { readonly "edit-count": number };
    /** The caret has left the word that it was typing. */
    ":spellcheck/word-left": null;
  }
}

const PAUSE_MS = 500;

/** The words that the edit has left as they were, in their new places. */
function followedRanges(ranges: readonly WordRange[], before: string, after: string): readonly WordRange[] {
  if (ranges.length === 0) return ranges;
  const changed = changedStretch(before, after);
  const endOfWordAt = new Map(wordRanges(after));
  return ranges.flatMap(([start, end]): WordRange[] => {
    const moved = startAfter(changed, start, end);
    return moved !== undefined && endOfWordAt.get(moved) === moved + end - start
      ? [[moved, moved + end - start]]
      : [];
  });
}

handle(":spellcheck/edited", ({ state }, { paragraphs }) => {
  const { edited = setOf<ParagraphId>(), "edit-count": before = 0, popover } = spellcheckOf(state);
  const ids = paragraphs.map(({ id }) => id);
  const moved = paragraphs.filter(({ id, ranges }) => !equal(ranges, misspellingsIn(state, id)));
  const count = { "edit-count": before + 1 };
  return {
    "apply-ops": [
      ...moved.map(({ id, ranges }) => misspellingsOp(id, ranges)),
      ...spellcheckOps({ ...count, edited: edited.with(ids) }),
      ...(popover && ids.includes(popover["paragraph-id"]) ? spellcheckOps({ popover: null }) : []),
    ],
    dispatch: [{ event: event(":spellcheck/paused", count), "delay-ms": PAUSE_MS }],
  };
});

/** Two writers may never pause together, so a long run of edits is checked in between as well. */
const MOST_EDITS = 40;

handle(":spellcheck/paused", ({ state }, { "edit-count": count }) => {
  const { edited, "edit-count": newest } = spellcheckOf(state);
  if (!edited?.size || (count !== newest && count % MOST_EDITS !== 0)) return;
  return {
    "apply-ops": spellcheckOps({ edited: setOf() }),
    dispatch: [event(":spellcheck/enqueue", { ids: [...edited] })],
  };
});

handle(":spellcheck/word-left", ({ state }) => {
  const { unfinished, edited } = spellcheckOf(state);
  const isDue = unfinished && !edited?.has(unfinished.id);
  return {
    "apply-ops": spellcheckOps({ unfinished: null }),
    dispatch: isDue ? [event(":spellcheck/enqueue", { ids: [unfinished.id] })] : [],
  };
});

function editedTexts(before: State, now: State): readonly Edited[] {
  return changedParagraphIds(before, now).flatMap((id) => {
    const [old, text] = [textOf(before, id), textOf(now, id)];
    return old === text ? [] : [{ id, ranges: followedRanges(misspellingsIn(now, id), old, text) }];
  });
}

followState((before, now) => {
  const { locale, unfinished, "begun?": hasBegun } = spellcheckOf(now);
  if (locale === undefined) return [];
  // Settings change in other windows too, and rights at any time.
  if (locale !== wantedLocale(now)) return [event(":spellcheck/init")];
  if (!hasBegun) return [];
  const paragraphs = editedTexts(before, now);
  return [
    paragraphs.length > 0 && event(":spellcheck/edited", { paragraphs }),
    unfinished && caretIn(now, unfinished.id) !== unfinished.end && event(":spellcheck/word-left"),
  ];
});
