// One small panel finds elements for a card's tags, for the board's filter, and for a link typed as "[[".

import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { closeOnEscape } from "@client/core/window/escape";
import { caretEffects, currentOrder, focusedId, focusPosition } from "@client/editing/focus/focus-ops";
import type { ScreenRect } from "@client/editing/state";
import { dict, lookup } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isElementKind, setFieldOps, storyValue } from "@model/outline/cards";
import { addElementEvents } from "../elements/element-events";
import { type Choice, choicesFor, firstChoice, type SearchMode } from "./choices";

type Opening = SearchMode & {
  /** It stands beside the contents, not on the board. */
  readonly "sidebar?"?: boolean;
  /** For a link: where the "[[" begins and ends, and where the caret is on the screen. */
  readonly offset?: number;
  readonly "focus-offset"?: number;
  readonly position?: ScreenRect;
};

export type CardSearch = Opening & {
  readonly choices: readonly Choice[];
  readonly selection: number;
  readonly query: string;
};

declare module "../state" {
  interface CardsState {
    readonly autocompleter?: CardSearch | null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":cards/autocompleter": () => CardSearch | null | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":cards/open-autocompleter": Opening;
    ":cards/autocompleter-query": { readonly query: string };
    ":cards/move-autocompleter": { readonly direction: ":up" | ":down" };
    /** Takes the choice at this place, else the highlighted one. */
    ":cards/autocompleter-choose": { readonly selection?: number };
    /** With `cancel-insert?` the caret returns behind the "[[". */
    ":cards/close-autocompleter": { readonly "cancel-insert?"?: boolean };
    ":cards/toggle-filter-ref": { readonly "ref-id": ParagraphId } | { readonly "clear?": true };
  }
}

export const SEARCH_INPUT_ID = "board-autocompleter-input";
export const BOARD_FILTER_ID = "board-filter-btn";
export const CONTENTS_FILTER_ID = "contents-filter-btn";

const searchPath = [":edit", ":cards", ":autocompleter"];
const filterPath = [":edit", ":cards", ":filter", ":refs"] as const;

query(":cards/autocompleter", () => searchPath);

const searchOf = (state: State) => state.edit?.cards?.autocompleter ?? undefined;
const store = (search: CardSearch | null): Effects => ({ "apply-ops": [{ p: searchPath, set: search }] });

function search({ state, text }: HandlerContext, opening: Opening, typed: string): Effects {
  const choices = choicesFor(state, text, opening, typed);
  return store({ ...opening, query: typed, selection: firstChoice(choices, typed), choices });
}

handle(":cards/open-autocompleter", (context, opening) => ({
  ...search(context, { "order-path": currentOrder(context.state), ...opening }, ""),
  "focus-field": SEARCH_INPUT_ID,
}));

handle(":cards/autocompleter-query", (context, { query: typed }) => {
  const open = searchOf(context.state);
  return open && search(context, open, typed);
});

handle(":cards/move-autocompleter", ({ state }, { direction }) => {
  const open = searchOf(state);
  const count = open?.choices.length;
  if (!open || !count) return;
  return store({ ...open, selection: (open.selection + (direction === ":down" ? 1 : count - 1)) % count });
});

handle(":cards/close-autocompleter", ({ state }, how = {}) => {
  const open = searchOf(state);
  if (!open) return;
  const { "paragraph-id": id, "focus-offset": offset } = open;
  const returns = how["cancel-insert?"] && id && offset !== undefined && focusedId(state) === id;
  // The caret has followed what co-writers typed before it.
  const place = { offset, ...(id && focusPosition(state, id)) };
  return mergeEffects(store(null), returns ? caretEffects(state, open["order-path"], id, place) : {});
});

closeOnEscape("card-search", event(":cards/close-autocompleter"));

/** A co-writer may have typed before the brackets meanwhile. */
function nearestBrackets(text: string, offset: number): number | undefined {
  const places = [text.lastIndexOf("[[", offset), text.indexOf("[[", offset)].filter((at) => at >= 0);
  return places.sort((a, b) => Math.abs(a - offset) - Math.abs(b - offset))[0];
}

function insertLink({ state, newId }: HandlerContext, open: CardSearch, choice: Choice): Effects {
  const paragraph = paragraphById(state, open["paragraph-id"]);
  const at = nearestBrackets(paragraph?.content?.t ?? "", open.offset ?? 0);
  if (!paragraph || at === undefined) return store(null);
  const id = choice.card?.id ?? newId();
  const title = choice.card ? choice.label : open.query.trim();
  const change = [
    { p: at, i: " " },
    { p: at, i: title, m: { "paragraph-link": id } },
    // Last, so that a co-writer who is typing behind the brackets stays behind the link.
    { p: at + title.length + 1, d: "[[" },
  ];
  const note = { id, title, "category-id": choice["category-id"], "no-select?": true };
  return mergeEffects(
    store(null),
    {
      "dispatch-first": choice.card ? [] : [event(":notes/create", note)],
      "document-ops": [[":change-content", { "paragraph-id": paragraph.id, change }]],
    },
    caretEffects(state, open["order-path"], paragraph.id, { offset: at + title.length + 1 }),
  );
}

function toggleReference(state: State, cardId: ParagraphId | undefined, id: ParagraphId): Effects {
  const card = paragraphById(state, cardId);
  const hasValue = card !== undefined && storyValue(card, id) !== undefined;
  const isConnected = hasValue || Boolean(lookup(card?.refs, id));
  return {
    "document-ops": [
      ...setFieldOps(card, [":refs", id], !isConnected),
      ...setFieldOps(card, [":story-values", id], null),
    ],
  };
}

handle(":cards/autocompleter-choose", (context, payload) => {
  const open = searchOf(context.state);
  const choice = open?.choices[payload?.selection ?? open.selection];
  if (!open || !choice) return;
  if (open["note-link?"]) return insertLink(context, open, choice);
  const { card, kind } = choice;
  if (card && open["filter?"])
    return { "dispatch-after": [event(":cards/toggle-filter-ref", { "ref-id": card.id })] };
  if (card) return toggleReference(context.state, open["paragraph-id"], card.id);
  if (!isElementKind(kind)) return;
  const create = event(addElementEvents[kind], {
    title: open.query.trim(),
    "connect-to": open["paragraph-id"],
  });
  return { ...store(null), "dispatch-after": [create] };
});

handle(":cards/toggle-filter-ref", ({ state }, asked) => {
  if ("clear?" in asked) return { "apply-ops": [{ p: filterPath, set: dict() }] };
  const id = asked["ref-id"];
  return { "apply-ops": [setAt([...filterPath, id], !lookup(state.edit?.cards?.filter?.refs, id))] };
});
