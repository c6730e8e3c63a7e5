import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { hasScript, isNarrowWindow, uiSetting } from "@client/core/state/accessors";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { focusField } from "@client/core/window/held-keys";
import { focusedId } from "@client/editing/focus/focus-ops";
import { dict, type Keyword, lookup } from "@model/data";
import { headingKindOrder } from "@model/document/element-kinds";
import { mainOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { outlineFromTemplate } from "@model/operations/making/apply-template";
import { type ActTemplateId, templateBeats } from "@model/outline/act-templates";
import {
  type BeatRemoval,
  hasBlockColumns,
  kindBelow,
  kindBeside,
  newBeatOps,
  newBeatsForParagraphs,
  type Operations,
  removeBeatsOps,
  removeColumnOps,
  spareLinkOps,
} from "@model/outline/beat-ops";
import { isBeat, setFieldOps, startsAct, typeFieldOps, type WordTarget } from "@model/outline/cards";
import { headingIds } from "@model/outline/contents-drops";
import {
  beatHeadedBy,
  beatOrder,
  columnOf,
  columnTexts,
  headingsWithin,
  type Ids,
  inboxOrder,
  isOnBoard,
  linkedParagraph,
} from "@model/outline/outline";
import { filterIds, selectedBeats } from "../board/shown-beats";
import { dragOf, endDrag, startDrag } from "../drags";
import { countNew, isOffPage, nameFieldId, outlineEdit, shownLayout } from "../edits";
import { keepSeason } from "../season/season-state";
import { hiddenUnder } from "./sub-beat-events";

type OfBeat = { readonly "beat-id": ParagraphId };
type KeepScript = Pick<BeatRemoval, "keep-script?">;

type AddBeat = {
  /** The beat that it follows; without one it ends the board, or begins the inbox. */
  readonly "beat-id"?: ParagraphId | null;
  readonly "inbox?"?: boolean;
  readonly "new-column?"?: boolean;
  readonly "force-connect?"?: boolean;
  readonly title?: string;
  readonly "from-empty-board?"?: boolean;
  readonly "scene-kind"?: Keyword | null;
  readonly "note-id"?: ParagraphId;
  readonly "from-sidebar?"?: boolean;
  /** Closes the card that it follows. */
  readonly "close?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/add-beat": AddBeat;
    ":outline.beats/add-act": null;
    ":outline.beats/append-inbox": null;
    ":outline.beats/add-connected": {
      readonly "focused-paragraph?"?: boolean;
      readonly "paragraph-id"?: ParagraphId;
    };
    ":outline.beats/create-from-script": null;
    ":outline.beats/add-missing-scene-beats": null;
    ":outline.beats/add-template": { readonly template: ActTemplateId };
    /** Moves a beat to the inbox and leaves what is written for it. Without a payload, that of the caret. */
    ":outline.beats/disconnect": { readonly "paragraph-id"?: ParagraphId; readonly "beat-id"?: ParagraphId };
    ":outline.beats/disconnect-selected": null;
    ":outline.beats/remove": OfBeat & KeepScript;
    ":outline.beats/remove-selected": KeepScript;
    ":board/remove-column": { readonly "beat-ids": Ids };
    ":board/remove-act-and-beats": OfBeat;
    ":board/remove-episode": OfBeat;
    ":outline/set-act-name": OfBeat & { readonly "act-name": string | null };
    ":outline/set-sequence-name": OfBeat & { readonly "sequence-name": string | null };
    /** Once the field is drawn, if it is. */
    ":outline/enter-name": { readonly "element-id": string };
    ":outline.beats/add-structure-role": OfBeat;
    ":outline.beats/set-role": OfBeat & { readonly "role-name": string };
    ":outline.beats/clear-role": OfBeat;
    ":outline.beats/toggle-key-beat": OfBeat;
    ":outline.beats/cycle-heading-level": Partial<OfBeat> & { readonly direction: ":next" | ":prev" };
    ":beats/add-word-target": OfBeat;
    ":beats/remove-word-target": OfBeat;
    ":beats/set-word-target-count": OfBeat & { readonly "target-count": number };
    ":beats/set-word-target-unit": OfBeat & { readonly unit: WordTarget["unit"] };
    /** A beat's marker on the page is taken up. */
    ":beats/drag": OfBeat;
    ":beats/drop-on-paragraph": { readonly "paragraph-id": ParagraphId; readonly "nav-beat?": boolean };
  }
}

/** Puts the caret where the writer goes on with a new beat. */
function enterNewBeat(state: State, beat: Paragraph, scene: Paragraph | undefined, how: AddBeat): Effects {
  const layout = shownLayout(state);
  const id = beat.id;
  // Behind the contents of a phone, or a note that is being developed, what is typed there would be lost. So it would be
  // where a draft shows no text.
  const isPageHidden = isNarrowWindow(state)
    ? (uiSetting(state, ":mobile/editor-tab") ?? ":document") !== ":document"
    : editorView(state) === ":research" || (!layout && !hasScript(state));
  if (how["from-sidebar?"] || isPageHidden || (!layout && !scene)) {
    const select = { "beat-id": id, "inbox?": !scene, "open?": true };
    return { "dispatch-after": [event(":nav-outline/select-item", select)] };
  }
  // The arc names no acts.
  const canNameAct = layout !== ":arc" && !hasBlockColumns(state);
  const namesAct = canNameAct && how["new-column?"] && !how["from-empty-board?"];
  if (layout && namesAct) return enterName(state, "act", id);
  if (layout)
    return { "dispatch-after": [event(":outline/open-card", { "card-id": id, "select-title?": true })] };
  const heading = { "paragraph-id": scene?.id, "main-order?": true, "scroll?": true };
  return {
    "dispatch-after": [event(":focus/set", heading)],
    ...(scene && { "focus-field": { "paragraph-id": scene.id } }),
  };
}

function addBeat({ state, text }: HandlerContext, how: AddBeat = {}): Effects | undefined {
  const named = how["beat-id"];
  if (named && !isBeat(paragraphById(state, named))) return undefined;
  const above = named ?? (how["inbox?"] ? null : beatOrder(state).at(-1));
  // Right below the card itself it would belong to that, in front of those that nobody sees.
  const previous = above && (hiddenUnder(state, above).at(-1) ?? above);
  const isFirstBlock = how["from-empty-board?"] && hasBlockColumns(state);
  const actName = state.edit?.["bible?"]
    ? text("board/episode", "Episode")
    : text("board/new-act", "New Act");
  const { beat, scene, ops } = newBeatOps(state, {
    fields: {
      title: { t: how.title ?? (isFirstBlock ? text("board/first-act", "New act") : "") },
      refs: dict(filterIds(state).map((id) => [id, true] as const)),
      ...(how["new-column?"] && { "act-name": actName }),
      ...(how["note-id"] && { "note-id": how["note-id"] }),
    },
    "previous-beat-id": previous,
    // Chapters without a block may follow the last column.
    ...(how["new-column?"] && !named && { "previous-scene-id": orderIds(state).at(-1) ?? null }),
    "connect?": !how["inbox?"] && Boolean(how["force-connect?"] || isOnBoard(state, previous)),
    "scene-kind": how["new-column?"]
      ? how["scene-kind"]
      : kindBelow(state, previous, how["scene-kind"] ?? kindBeside(state, above)),
  });
  // The page shows another section only, and would take the name into that.
  const isOutside = scene && !shownLayout(state) && isOffPage(state, ops, scene.id);
  return mergeEffects(
    outlineEdit(state, ops),
    {
      "dispatch-first": how["close?"] && above ? [event(":board/close-card", { "card-id": above })] : [],
    },
    enterNewBeat(state, beat, scene, isOutside ? { ...how, "from-sidebar?": true } : how),
    countNew("beat"),
  );
}

handle(":outline/add-beat", addBeat);

handle(":outline.beats/add-act", (context) =>
  addBeat(context, { "force-connect?": true, "new-column?": true }),
);

handle(":outline.beats/append-inbox", (context) =>
  addBeat(context, { "beat-id": inboxOrder(context.state).at(-1), "inbox?": true, "from-sidebar?": true }),
);

const newBeats = ({ state, text }: HandlerContext, ids: readonly ParagraphId[]) =>
  newBeatsForParagraphs(state, ids, text("board/new-column", "New column"));

handle(":outline.beats/add-connected", (context, payload = {}) => {
  const { state } = context;
  const id = payload["paragraph-id"] ?? focusedId(state);
  if (!id || !orderIds(state).includes(id)) return;
  const operations = newBeats(context, [id]);
  const select = { "paragraph-id": id, "open?": true };
  return mergeEffects(outlineEdit(state, operations), {
    "dispatch-after": [event(":nav-outline/select-item", select)],
  });
});

for (const id of [":outline.beats/create-from-script", ":outline.beats/add-missing-scene-beats"] as const)
  handle(id, (context) => outlineEdit(context.state, newBeats(context, headingIds(context.state))));

handle(":outline.beats/add-template", ({ state, text }, { template }) =>
  outlineEdit(
    state,
    outlineFromTemplate(state, templateBeats(template, text), { app: state["env-info"]?.app }) ?? [],
  ),
);

const withoutSelection = (state: State, removal: Operations): Effects =>
  mergeEffects(outlineEdit(state, removal), { dispatch: [event(":board/clear-beat-selection")] });
const removeBeats = (state: State, ids: Ids, how?: BeatRemoval): Effects =>
  withoutSelection(state, removeBeatsOps(state, ids, how));

const toInbox = { "keep-script?": true, "keep-beat?": true };

handle(":outline.beats/disconnect", ({ state }, payload = {}) => {
  const paragraph = paragraphById(state, payload["beat-id"] ?? payload["paragraph-id"] ?? focusedId(state));
  const beatId = isBeat(paragraph) ? paragraph.id : paragraph?.["beat-id"];
  if (!paragraph || !beatId) return;
  const isLinkedHere = isBeat(paragraph) || beatHeadedBy(state, paragraph.id);
  if (!isLinkedHere) return outlineEdit(state, setFieldOps(paragraph, ":beat-id", null));
  // On the page the writer may be about to write in the heading.
  return removeBeats(state, [beatId], { ...toInbox, "keep-heading?": !isBeat(paragraph) });
});

handle(":outline.beats/disconnect-selected", ({ state }) =>
  removeBeats(state, selectedBeats(state), toInbox),
);
handle(":outline.beats/remove", ({ state }, { "beat-id": id, ...how }) => removeBeats(state, [id], how));
handle(":outline.beats/remove-selected", ({ state }, how) => removeBeats(state, selectedBeats(state), how));
handle(":board/remove-column", ({ state }, { "beat-ids": ids }) =>
  withoutSelection(state, removeColumnOps(state, ids)),
);

/** As the page shows them; a paragraph that isn't measured yet counts as one. */
export const lineCountOf = (state: State, lines: Ids): number =>
  lines.reduce((sum, id) => sum + (lookup(state.edit?.analysis?.lines, id)?.length || 1), 0);

/** `loss`, with the names of the headings in this text that no card shows. */
export function lossOf({ state, text }: HandlerContext, loss: string, lines: Ids): string {
  const names = headingsWithin(state, lines);
  return names.length > 0 ? text("board/loss-with", "%1, including %2", [loss, names.join(", ")]) : loss;
}

function askToRemoveColumn(context: HandlerContext, column: Ids | undefined, label: string) {
  const { state, text } = context;
  if (!column?.length) return undefined;
  const name = paragraphById(state, column[0])?.["act-name"];
  const [going = []] = columnTexts(state, column);
  const lines = lineCountOf(state, going);
  // The text of a season outline is nowhere to be seen.
  const loss = state.edit?.["bible?"]
    ? text("board/beats-go", "Beats that go with it: %1", [column.length])
    : lines === 1
      ? text("board/remove-line", "Remove 1 line of your script")
      : text("board/remove-lines", "Remove %1 lines of your script", [lines]);
  const prompt = event(":ui.prompt/open", {
    message: name
      ? text("board/remove-named", '%1: "%2"?', [label, name])
      : text("board/ask-to", "%1?", [label]),
    info: lossOf(context, loss, going),
    "info-kind": ":warn",
    "ok-label": label,
    then: event(":board/remove-column", { "beat-ids": column }),
  });
  return { dispatch: [prompt] };
}

handle(":board/remove-act-and-beats", (context, { "beat-id": id }) =>
  askToRemoveColumn(
    context,
    columnOf(context.state, id),
    context.text("board/remove-act", "Remove act and beats"),
  ),
);

handle(":board/remove-episode", (context, { "beat-id": id }) =>
  askToRemoveColumn(
    context,
    columnOf(context.state, id),
    context.text("board/remove-episode", "Remove episode"),
  ),
);

/** Nothing happens when a co-writer has removed the card. */
export const setCardField = (
  state: State,
  id: ParagraphId,
  field: Parameters<typeof setFieldOps>[1],
  value: unknown,
): Effects => ({ "document-ops": setFieldOps(paragraphById(state, id), field, value) });

/** What is typed next is the name of the act or sequence that begins. */
function enterName(state: State, of: "act" | "sequence", id: ParagraphId): Effects {
  const layout = shownLayout(state);
  if (layout === ":arc" || hasBlockColumns(state)) return {};
  return {
    // By then the field has the name, and a card that went to another column with its caret has taken the keyboard.
    "when-drawn": [event(":outline/enter-name", { "element-id": nameFieldId(of, id, !layout) })],
  };
}

// The contents may be closed, or the beat's row out of sight: then nobody's next keys wait for it.
handle(":outline/enter-name", (_, { "element-id": id }) => ({
  dom: [{ id, "with-element": ({ ownerDocument }) => focusField(ownerDocument.defaultView!, id) }],
}));

// One that has a name already is renamed letter by letter.
handle(":outline/set-act-name", ({ state }, { "beat-id": id, "act-name": name }) => {
  const beat = paragraphById(state, id);
  if (name !== null && startsAct(beat)) return { "document-ops": typeFieldOps(beat, ":act-name", name) };
  return {
    ...setCardField(state, id, ":act-name", name),
    "dispatch-after": keepSeason(state),
    ...(name && enterName(state, "act", id)),
  };
});

handle(":outline/set-sequence-name", ({ state }, { "beat-id": id, "sequence-name": name }) => {
  const beat = paragraphById(state, id);
  if (name !== null && beat?.sequence)
    return { "document-ops": typeFieldOps(beat, [":sequence", ":name"], name) };
  return {
    ...setCardField(state, id, ":sequence", name === null ? null : { name }),
    ...(name && enterName(state, "sequence", id)),
  };
});

handle(":outline.beats/add-structure-role", ({ state }, { "beat-id": id }) =>
  paragraphById(state, id)?.title?.t.trim() ? setCardField(state, id, ":role", "Structure role") : undefined,
);

handle(":outline.beats/set-role", ({ state }, { "beat-id": id, "role-name": role }) => ({
  "document-ops": typeFieldOps(paragraphById(state, id), ":role", role),
}));

handle(":outline.beats/clear-role", ({ state }, { "beat-id": id }) => setCardField(state, id, ":role", null));

handle(":outline.beats/toggle-key-beat", ({ state }, { "beat-id": id }) =>
  setCardField(state, id, ":key-beat?", !paragraphById(state, id)?.["key-beat?"]),
);

export const blockKinds: readonly Keyword[] = [...headingKindOrder, ":general"];

/** The caret stays in the card, which setting a kind on the page would take it from. */
export const setHeadingKind = (state: State, beatId: ParagraphId | undefined, kind: Keyword): Effects => ({
  "document-ops": setFieldOps(linkedParagraph(state, beatId), ":kind", kind),
});

handle(":outline.beats/cycle-heading-level", ({ state }, { "beat-id": named, direction }) => {
  const id = named ?? focusedId(state);
  const index = blockKinds.indexOf(linkedParagraph(state, id)?.kind ?? ":none");
  const kind = blockKinds.at((index + (direction === ":next" ? 1 : -1)) % blockKinds.length);
  return index >= 0 && kind ? setHeadingKind(state, id, kind) : undefined;
});

export const TARGET_INPUT_ID = "word-count-target-input";

handle(":beats/add-word-target", ({ state }, { "beat-id": id }) => ({
  ...setCardField(state, id, ":word-target", {
    num: 250,
    unit: hasBlockColumns(state) ? ":words" : ":pages",
  }),
  "focus-field": TARGET_INPUT_ID,
}));

handle(":beats/remove-word-target", ({ state }, { "beat-id": id }) =>
  setCardField(state, id, ":word-target", null),
);

function changeTarget(state: State, id: ParagraphId, change: Partial<WordTarget>): Effects | undefined {
  const target = paragraphById(state, id)?.["word-target"];
  return target ? setCardField(state, id, ":word-target", { ...target, ...change }) : undefined;
}

handle(":beats/set-word-target-count", ({ state }, { "beat-id": id, "target-count": num }) =>
  Number.isSafeInteger(num) && num > 0 ? changeTarget(state, id, { num }) : undefined,
);

handle(":beats/set-word-target-unit", ({ state }, { "beat-id": id, unit }) =>
  changeTarget(state, id, { unit }),
);

handle(":beats/drag", (_, { "beat-id": id }) => startDrag({ kind: ":marker", ids: [id] }));

handle(":beats/drop-on-paragraph", ({ state }, { "paragraph-id": id }) => {
  const drag = dragOf(state, ":marker") ?? dragOf(state, ":nav-item") ?? dragOf(state, ":beats");
  const beat = paragraphById(state, drag?.ids[0]);
  if (!isBeat(beat) || beatHeadedBy(state, id) || !orderIds(state, mainOrder).includes(id)) return endDrag;
  const operations = [
    ...spareLinkOps(state, [beat.id]).filter(
      ([, params]) => !("paragraph-id" in params) || params["paragraph-id"] !== id,
    ),
    ...setFieldOps(linkedParagraph(state, beat.id), ":beat-id", null),
    ...setFieldOps(paragraphById(state, id), ":beat-id", beat.id),
  ];
  return mergeEffects(endDrag, outlineEdit(state, operations));
});
