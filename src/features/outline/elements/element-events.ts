import type { Effects } from "@client/core/loop/effects";
import { type EventId, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { followState } from "@client/core/loop/state-followers";
import { editedScriptId } from "@client/core/records/script-records";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { focusedId } from "@client/editing/focus/focus-ops";
import { type standardPalette, themeColor } from "@client/ui/styles/colors";
import { dictById, type Keyword, setOf, ValueSet, values } from "@model/data";
import { nameKey, nameKeys } from "@model/document/letter-case";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import { orderIds, orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import { cardOfSpeaker, keptCueName } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { scriptLanguage } from "@model/document/script-language";
import { titleCase } from "@model/document/text-patterns";
import { flagged } from "@model/operations/making/flagged";
import type { OperationList } from "@model/operations/undoing/squash";
import { insertOp, moveOps, removeElementOps } from "@model/outline/beat-ops";
import { cardPath, type ElementKind, isElementKind, listPath, setFieldOps } from "@model/outline/cards";
import { lookOf } from "@model/outline/with-series";
import { setCardField } from "../beats/beat-events";
import { dragOf, dragOver, endDrag, startDrag } from "../drags";
import { countNew, outlineEdit } from "../edits";
import { seasonCharacter } from "../season/season-state";

type NewElement = {
  readonly title?: string;
  /** The card that it becomes a tag of. */
  readonly "connect-to"?: ParagraphId | undefined;
};

type Gender = string | null;
type ByCardOrName = { readonly "paragraph-id"?: ParagraphId | undefined; readonly name: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/add-plot": NewElement;
    ":outline/add-location": NewElement;
    ":outline/add-character": NewElement & {
      readonly id?: ParagraphId;
      readonly color?: string | null | undefined;
      readonly gender?: Gender;
      /** Its card stays closed. */
      readonly "quiet?"?: boolean;
    };
    /** For a table read. The writer didn't do it, so it is no step to be undone. */
    ":outline/add-characters": { readonly names: readonly string[]; readonly "undo?": true };
    /** A storyline, character or location. Its note stays. */
    ":board/remove-element": { readonly id: ParagraphId };
    ":board/toggle-location-ie": { readonly "location-id": ParagraphId };
    ":outline.characters/set-script-name": {
      readonly "paragraph-id": ParagraphId;
      readonly name: string;
      /** It is no step of the writer's. */
      readonly "undo?"?: true;
    };
    /** Into a character's card, or out of one. */
    ":outline.characters/caret-moved": null;
    ":outline.characters/set-gender": { readonly "paragraph-id": ParagraphId; readonly gender: Gender };
    /** A character who has no card yet gets one by these three. */
    ":outline.characters/set-color": ByCardOrName & { readonly color?: string | null | undefined };
    ":outline.characters/set-gender-from-modal": ByCardOrName & { readonly gender: Gender };
    ":outline.characters/toggle-highlight": ByCardOrName;
    ":outline.characters/highlight-none": null;
    ":outline.world/drag": { readonly "item-id": ParagraphId };
    ":outline.world/drag-over": { readonly "item-id": ParagraphId | null };
    ":outline.world/drop": { readonly "to-id": ParagraphId };
    /** Narrows the story arc to one element; the same one again shows all. */
    ":outline/filter": { readonly "card-id": ParagraphId | null };
    ":outline/filter-plot": { readonly "prev?"?: boolean; readonly number?: number };
  }
}

export const addElementEvents = {
  ":outline/plot": ":outline/add-plot",
  ":outline/character": ":outline/add-character",
  ":outline/location": ":outline/add-location",
} as const satisfies Record<ElementKind, EventId>;

/** Neighbours are easy to tell apart. */
const palettes = {
  plots: [
    "blue",
    "teal",
    "orange",
    "grape",
    "red",
    "lime",
    "indigo",
    "yellow",
    "pink",
    "cyan",
    "green",
    "violet",
  ],
  characters: [
    "pink",
    "indigo",
    "lime",
    "orange",
    "cyan",
    "grape",
    "green",
    "red",
    "blue",
    "yellow",
    "violet",
    "teal",
  ],
} as const satisfies Record<string, readonly (typeof standardPalette)[number][]>;

export const storedColor = (color: string | null | undefined): Keyword | null =>
  color ? `:${themeColor(color)}` : null;

/** Those that neither this draft nor the season outline uses. */
function freeColors(state: State, list: keyof typeof palettes): readonly Keyword[] {
  const cards = [state, state.edit?.bible ?? {}].flatMap((source) => orderParagraphs(source, listPath(list)));
  const used = new Set(cards.map(({ color }) => storedColor(color)));
  return palettes[list].map((hue): Keyword => `:${hue}`).filter((color) => !used.has(color));
}

function addElement(
  state: State,
  kind: ElementKind,
  fields: NewFields,
  how: { readonly to?: ParagraphId | undefined; readonly isQuiet?: boolean | undefined },
): Effects {
  const card = newParagraph(kind, fields);
  const path = cardPath(card);
  return {
    "document-ops": [
      insertOp(path, orderIds(state, path).at(-1), [card]),
      ...setFieldOps(paragraphById(state, how.to), [":refs", card.id], true),
    ],
    "dispatch-after":
      how.to || how.isQuiet
        ? []
        : [event(":outline/open-card", { "card-id": card.id, "select-title?": true })],
  };
}

handle(":outline/add-plot", ({ state }, given) => {
  const fields = { title: { t: given?.title ?? "" }, color: freeColors(state, "plots")[0] };
  return {
    ...addElement(state, ":outline/plot", fields, { to: given?.["connect-to"] }),
    ...countNew("plot"),
  };
});

handle(":outline/add-location", ({ state }, given) =>
  addElement(state, ":outline/location", { title: { t: given?.title ?? "" } }, { to: given?.["connect-to"] }),
);

/** What a new card is made of. Beats name a character of the season by one id, whichever episode has a card of it, too. */
function characterFields(state: State, name: string): NewFields {
  const ofSeason = seasonCharacter(state, name);
  if (!ofSeason) return { title: { t: titleCase(name, scriptLanguage(state)) } };
  const { id, kind: _, ...look } = lookOf(ofSeason);
  return { "force-id": id, ...look };
}

handle(":outline/add-character", ({ state }, payload) => {
  const { title = "", "connect-to": to, ...given } = payload ?? {};
  const known = characterFields(state, title);
  const fields = {
    ...known,
    ...(given.id && { "force-id": given.id }),
    color: storedColor(given.color) ?? known.color ?? freeColors(state, "characters")[0],
    ...("gender" in given && { gender: given.gender }),
  };
  const isQuiet = given["quiet?"];
  const added = addElement(state, ":outline/character", fields, { to, isQuiet });
  // Who picks a voice for somebody without a card may go on listening.
  const operations = isQuiet ? flagged(added["document-ops"] ?? [], "table-read-op?") : added["document-ops"];
  return { ...added, "document-ops": operations, ...countNew("character") };
});

handle(":outline/add-characters", ({ state }, { names }) => {
  if (names.length === 0) return;
  const free = freeColors(state, "characters");
  const colorAt = (index: number) =>
    free[index] ?? `:${palettes.characters[(index - free.length) % palettes.characters.length]}`;
  const cards = names.map((name, index) =>
    newParagraph(":outline/character", { color: colorAt(index), ...characterFields(state, name) }),
  );
  const path = listPath("characters");
  const insertion = {
    path,
    "after-paragraph-id": orderIds(state, path).at(-1) ?? null,
    // The season may have one card for two of the names.
    paragraphs: [...values(dictById(cards))],
  };
  const operations: OperationList = [[":insert-paragraphs-after", { ...insertion, "table-read-op?": true }]];
  return { "document-ops": operations, "apply-ops": noteRemoteOps(state, operations) };
});

handle(":board/remove-element", ({ state }, { id }) => {
  const card = paragraphById(state, id);
  return card && isElementKind(card.kind) ? outlineEdit(state, removeElementOps(state, card)) : undefined;
});

handle(":board/toggle-location-ie", ({ state }, { "location-id": id }) =>
  setCardField(state, id, ":ie", paragraphById(state, id)?.ie === ":ext" ? ":int" : ":ext"),
);

handle(":outline.characters/set-script-name", ({ state }, { "paragraph-id": id, name }) =>
  setCardField(state, id, ":script-name", name.trim() ? name : null),
);

function characterInFocus(state: State): Paragraph | null {
  const card = paragraphById(state, focusedId(state));
  return card?.kind === ":outline/character" ? card : null;
}

followState((before, now) => [
  focusedId(before) !== focusedId(now) &&
    (now.edit?.cards?.["character-before"] || characterInFocus(now)) &&
    event(":outline.characters/caret-moved"),
]);

handle(":outline.characters/caret-moved", ({ state }) => {
  const before = state.edit?.cards?.["character-before"];
  const cards = orderParagraphs(state, listPath("characters"));
  const card = cards.find(({ id }) => id === before?.id);
  const name = before && card && keptCueName(before, card, state.edit?.analysis?.characters);
  return {
    "apply-ops": [setAt([":edit", ":cards", ":character-before"], characterInFocus(state))],
    "dispatch-after":
      name && !cardOfSpeaker(cards, name)
        ? [event(":outline.characters/set-script-name", { "paragraph-id": card.id, name, "undo?": true })]
        : [],
  };
});

handle(":outline.characters/set-gender", ({ state }, { "paragraph-id": id, gender }) =>
  setCardField(state, id, ":gender", gender),
);

const reloadHighlights = (): Effects => ({ dispatch: [event(":highlight-characters/load")] });

handle(":outline.characters/set-color", ({ state }, { "paragraph-id": id, name, color }) =>
  mergeEffects(
    id
      ? setCardField(state, id, ":color", storedColor(color))
      : { "dispatch-first": [event(":outline/add-character", { title: name, color, "quiet?": true })] },
    reloadHighlights(),
  ),
);

handle(":outline.characters/set-gender-from-modal", ({ state }, { "paragraph-id": id, name, gender }) =>
  mergeEffects(
    id
      ? setCardField(state, id, ":gender", gender)
      : { "dispatch-first": [event(":outline/add-character", { title: name, gender, "quiet?": true })] },
    reloadHighlights(),
  ),
);

const highlightsPath = (state: State) => [":highlighted-characters", editedScriptId(state) ?? ""];

handle(":outline.characters/highlight-none", ({ state }) => ({
  dispatch: [event(":settings/set", { p: highlightsPath(state), v: setOf() })],
}));

handle(":outline.characters/toggle-highlight", ({ state }, { "paragraph-id": id, name: given }) => {
  const name = nameKey(given);
  if (!name) return;
  const stored = accountSetting(state, highlightsPath(state));
  const names = stored instanceof ValueSet ? nameKeys(stored) : setOf<string>();
  const needsCard = !id && !state.edit?.["readonly?"];
  return {
    "dispatch-first": needsCard ? [event(":outline.characters/set-color", { name: given })] : [],
    dispatch: [
      event(":settings/set", {
        p: highlightsPath(state),
        v: names.has(name) ? names.delete(name) : names.add(name),
      }),
    ],
  };
});

handle(":outline.world/drag", (_, { "item-id": id }) => startDrag({ kind: ":element", ids: [id] }));

handle(":outline.world/drag-over", ({ state }, { "item-id": id }) =>
  dragOver(state, ":element", id ? { at: ":card", id } : null),
);

handle(":outline.world/drop", ({ state }, { "to-id": to }) => {
  const card = paragraphById(state, dragOf(state, ":element")?.ids[0]);
  const isSameList = card && card.kind === paragraphById(state, to)?.kind;
  return { ...endDrag, "document-ops": isSameList ? moveOps(state, cardPath(card), [card.id], to) : [] };
});

const filterBy = (state: State, id: ParagraphId | null | undefined): Effects => ({
  "apply-ops": [
    setAt([":edit", ":cards", ":filter-id"], id === state.edit?.cards?.["filter-id"] ? null : (id ?? null)),
  ],
});

handle(":outline/filter", ({ state }, { "card-id": id }) => filterBy(state, id));

handle(":outline/filter-plot", ({ state }, payload) => {
  const { "prev?": isBack, number } = payload ?? {};
  const plots = orderIds(state, listPath("plots"));
  const current = plots.indexOf(state.edit?.cards?.["filter-id"] ?? "");
  const next = current < 0 ? (isBack ? plots.length - 1 : 0) : current + (isBack ? -1 : 1);
  return filterBy(state, plots[number ?? next]);
});
