// The walk through all misspellings. It keeps only its place, so edits can't leave it with a stale list.
import { event, handle } from "@client/core/loop/events";
import { isHidden } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { writersPlaces } from "@client/editing/focus/back-to-text";
import { dict, indexOfId } from "@model/data";
import { mainOrder, orderIds } from "@model/document/paragraph";
import { isInsideSentence } from "@model/spelling/words";
import {
  isInOtherLanguage,
  type Misspelling,
  misspellingsIn,
  spellcheckOf,
  spellcheckOps,
  textOf,
} from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":spellcheck.tour/toggle": { readonly "force?"?: boolean };
    /** With a step of 0, to the first misspelling from the current place on. */
    ":spellcheck.tour/go-to": { readonly step: -1 | 0 | 1 };
    ":spellcheck.tour/correct": { readonly index?: number; readonly "learn?"?: boolean };
    ":spellcheck.tour/pause": null;
    ":spellcheck.tour/continue": null;
  }
}

const goOn = event(":spellcheck.tour/go-to", { step: 0 });

handle(":spellcheck.tour/toggle", ({ state, text }, payload) => {
  if (!payload?.["force?"])
    return { "apply-ops": spellcheckOps({ tour: null, focused: null }), dispatch: [event(":focus/restore")] };
  // Where nothing is checked, no mistakes would be found.
  const isOff = state["current-account"]?.settings?.spelling?.["disabled?"];
  if (!isOff && isInOtherLanguage(state)) return { dispatch: [event(":spellcheck/disable-wrong-language")] };
  if (isOff) {
    const notice = event(":notifications/show", {
      "notification-id": ":spellcheck/off",
      kind: ":info",
      message: text("spellcheck/off", "The spellcheck is switched off."),
      button: { label: text("enable", "Enable"), event: event(":spellcheck/toggle", { "enable?": true }) },
    });
    return { dispatch: [notice] };
  }
  const places = writersPlaces(state).map((place) => place["paragraph-id"]);
  const id = places.find((each) => indexOfId(orderIds(state), each) >= 0);
  const current = id ? { id, range: [0, 0] as const, word: "" } : null;
  return {
    "apply-ops": spellcheckOps({ tour: { "active?": true, current }, popover: null }),
    "dispatch-after": [event(":focus/blur"), goOn],
  };
});

function misspellingAt(
  state: State,
  from: Misspelling | null | undefined,
  step: number,
): Misspelling | undefined {
  const ids = orderIds(state);
  const all = ids.flatMap((id, at) =>
    isHidden(state, id) ? [] : misspellingsIn(state, id).map((range) => ({ id, at, range })),
  );
  const [paragraph, offset] = from ? [indexOfId(ids, from.id), from.range[0]] : [0, 0];
  const distance = ({ at, range }: (typeof all)[number]) => at - paragraph || range[0] - offset;
  const found =
    step < 0
      ? (all.findLast((each) => distance(each) < 0) ?? all.at(-1))
      : (all.find((each) => distance(each) >= 0 && (step === 0 || distance(each) > 0)) ?? all[0]);
  return found && { id: found.id, range: found.range, word: textOf(state, found.id).slice(...found.range) };
}

handle(":spellcheck.tour/go-to", ({ state }, { step }) => {
  const { tour } = spellcheckOf(state);
  if (!tour) return;
  const current = misspellingAt(state, tour.current, step);
  if (!current) return { "apply-ops": spellcheckOps({ tour: { ...tour, current: null }, focused: null }) };
  const { id, range, word } = current;
  const isInside = isInsideSentence(textOf(state, id), range[0]);
  return {
    "apply-ops": spellcheckOps({
      tour: { ...tour, current, suggestions: null },
      focused: dict([[id, range]]),
    }),
    spellchecker: [[":spellcheck/correct", { word, "inside-sentence?": isInside }]],
    dispatch: [event(":focus/scroll-to", { "paragraph-id": id, "order-path": mainOrder, block: "center" })],
  };
});

handle(":spellcheck.tour/correct", ({ state }, { index = 0, "learn?": learns }) => {
  const { current, suggestions } = spellcheckOf(state).tour ?? {};
  if (!current) return;
  const { id, range, word } = current;
  if (learns) return { dispatch: [event(":spellcheck/learn", { word })] };
  const suggestion = suggestions?.[index];
  if (suggestion === undefined) return;
  const selection = { offset: range[0], length: word.length };
  return {
    "apply-ops": spellcheckOps({ tour: { "active?": true, current } }),
    dispatch: [
      event(":spellcheck/correct", { "paragraph-id": id, selection, word, suggestion }),
      // Once the underlines have followed the correction.
      { event: goOn, "delay-ms": 0 },
    ],
  };
});

handle(":spellcheck.tour/pause", ({ state }) => {
  const { tour } = spellcheckOf(state);
  return tour
    ? { "apply-ops": spellcheckOps({ tour: { ...tour, "active?": false }, focused: null }) }
    : undefined;
});

handle(":spellcheck.tour/continue", ({ state }) => ({
  "apply-ops": spellcheckOps({ tour: { ...spellcheckOf(state).tour, "active?": true } }),
  "dispatch-after": [event(":focus/blur"), goOn],
}));
