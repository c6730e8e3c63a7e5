import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { caretEffects, focusedId } from "@client/editing/focus/focus-ops";
import { entries } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { replacementChange } from "@model/search/replacing";
import {
  isInsideSentence,
  learnedForms,
  nameBehindApostrophe,
  withStraightApostrophes,
} from "@model/spelling/words";
import {
  misspellingsIn,
  misspellingsOp,
  type Suggestions,
  spellcheckOf,
  spellcheckOps,
  textOf,
} from "./state";

type Word = Pick<Suggestions, "paragraph-id" | "selection" | "word">;

declare module "@client/core/loop/events" {
  interface Events {
    ":spellcheck/correct": Word & { readonly suggestion: string };
    /** Without a word, the popover's. */
    ":spellcheck/learn": { readonly word?: string };
  }
}

const standsThere = (state: State, { "paragraph-id": id, selection, word }: Word): boolean =>
  textOf(state, id).slice(selection.offset, selection.offset + selection.length) === word;

/** A marked word, with or without the space behind it. */
function isMisspelling(state: State, asked: Word): boolean {
  const { offset } = asked.selection;
  const end = offset + asked.word.trimEnd().length;
  const isMarked = misspellingsIn(state, asked["paragraph-id"]).some(
    ([from, to]) => from === offset && to === end,
  );
  return isMarked && standsThere(state, asked);
}

const hide = spellcheckOps({ popover: null });

handle(":spellcheck/suggest", ({ state }, request) => {
  if (!isMisspelling(state, request)) return { dispatch: [event(":spellcheck/hide")] };
  const isInside = isInsideSentence(textOf(state, request["paragraph-id"]), request.selection.offset);
  return { spellchecker: [[":spellcheck/correct", { ...request, "inside-sentence?": isInside }]] };
});

const isForPopover = (answer: object): answer is Suggestions => "selection-pos" in answer;

handle(":spellcheck/show", ({ state }, answer) => {
  const { tour } = spellcheckOf(state);
  if (!isForPopover(answer)) {
    if (tour?.current?.word !== answer.word) return;
    return { "apply-ops": spellcheckOps({ tour: { ...tour, suggestions: answer.suggestions } }) };
  }
  // The writer may have gone on while the checker was thinking.
  if (focusedId(state) !== answer["paragraph-id"] || !isMisspelling(state, answer)) return;
  return { "apply-ops": spellcheckOps({ popover: answer }) };
});

handle(":spellcheck/correct", ({ state }, request) => {
  const { "paragraph-id": id, selection, suggestion, word } = request;
  const { content, del } = paragraphById(state, id) ?? {};
  if (!content || del || !standsThere(state, request))
    return {
      "apply-ops": hide,
      "error-tracker": { "error-msg": "spellcheck--word-not-selected", severity: "warning" },
    };
  const { offset } = selection;
  const { length } = word.trimEnd();
  const change = replacementChange(content, offset, offset + length, suggestion);
  const caret = { field: ":content", offset: offset + suggestion.length + word.length - length } as const;
  return mergeEffects(
    {
      "document-ops": [[":change-content", { "paragraph-id": id, field: ":content", change }]],
      "apply-ops": hide,
    },
    focusedId(state) === id ? caretEffects(state, undefined, id, caret) : undefined,
  );
});

handle(":spellcheck/learn", ({ state }, payload) => {
  const word = payload?.word ?? spellcheckOf(state).popover?.word;
  return word ? { "apply-ops": hide, spellchecker: [[":spellcheck/learn", { word }]] } : undefined;
});

handle(":spellcheck/learned", ({ state }, { word }) => {
  const forms = learnedForms(word).flatMap((form) => [
    form,
    form.toUpperCase(),
    form.replace(/^./u, (first) => first.toUpperCase()),
  ]);
  const isLearned = (id: ParagraphId, range: readonly [number, number]) => {
    const found = withStraightApostrophes(textOf(state, id).slice(...range));
    return forms.includes(found) || forms.includes(nameBehindApostrophe(found) ?? "");
  };
  const { misspellings, tour } = spellcheckOf(state);
  return {
    "apply-ops": [...entries(misspellings)].flatMap(([id, ranges]) => {
      const left = ranges.filter((range) => !isLearned(id, range));
      return left.length < ranges.length ? [misspellingsOp(id, left)] : [];
    }),
    dispatch: tour?.["active?"] ? [event(":spellcheck.tour/go-to", { step: 0 })] : [],
  };
});
