// Opening and closing the editor, and keeping the right template on its page.

import { whenLineIsBack } from "@client/core/channels/line-back";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { PathValues } from "@client/core/records/remote-data";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { shownBoardId } from "@features/schedule/state";
import { mergedTree } from "@model/call-sheets/merging";
import { builtInTemplate, builtInTree, type TemplateInfo } from "@model/call-sheets/records";
import { dict, keys, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { boardById, boardDayIds, boardStripIds, placeOfRow } from "@model/schedule/document";
import { idOnNextBoard, latestId } from "@model/schedule/operations/versions";
import {
  changingEditor,
  type Editor,
  type EditorTab,
  editorOf,
  type Layout,
  shownDayId,
  warning,
} from "../state";
import { dayTemplateId, runningFetches, templateToShow } from "./fetching";
import { nextTick, saveNow, unsentSavesIn, unsentSavesOf, withUnsent } from "./saving";

type Showing = Pick<Editor, "tab" | "day-id" | "oneliner?" | "chosen-id">;

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.call-sheet/close-modal": null;
    ":schedule.call-sheet/switch-template": { readonly tab: EditorTab; readonly "template-id"?: string };
    ":schedule.call-sheet/load-editor": Showing;
    /** The day has another template, is gone, or belongs to a version that has been left. */
    ":schedule.call-sheet/day-changed": null;
    /** Brings the page up to date with what is known of its template. */
    ":schedule.call-sheet/follow": null;
    ":schedule.call-sheet/templates-fetched": { readonly "load-id": string };
    ":schedule.call-sheet/templates-changed": { readonly updates: PathValues };
  }
}

export const follow = event(":schedule.call-sheet/follow");

const wantedId = (state: State, editor: Editor): string | undefined =>
  editor["chosen-id"] ?? dayTemplateId(state, shownDayId(editor));

/** With the changes that still wait on this device. */
export function layoutOf(state: State, info: TemplateInfo | undefined): Layout {
  const standIn = { tree: builtInTree, saved: builtInTree, follows: [], version: info?.version ?? 0 };
  if (!info) return { ...standIn, "template-id": builtInTemplate.id, "stand-in": ":unavailable" };
  const unsent = state.edit?.["readonly?"] ? [] : unsentSavesOf(state, info.id);
  const tree = withUnsent(info, unsent);
  if (!tree) return { ...standIn, "template-id": info.id, "stand-in": ":unreadable" };
  const last = unsent.at(-1);
  return {
    "template-id": info.id,
    tree,
    saved: tree,
    version: info.version,
    follows: last ? [...last.follows, last["save-id"]] : [],
  };
}

export function standInNotices({ text }: HandlerContext, layout: Layout) {
  const messages = {
    ":unreadable": text(
      "call-sheet/unreadable",
      "This template can't be read, so the built-in one stands in for it.",
    ),
    ":unavailable": text(
      "call-sheet/unavailable",
      "The template couldn't be loaded, so the built-in one stands in for it.",
    ),
  };
  return layout["stand-in"] ? [warning(messages[layout["stand-in"]])] : [];
}

/** Loading is no change: it saves nothing and can't be undone. */
export function showing(
  context: HandlerContext,
  editor: Editor,
  layout: Layout,
  isEditable: boolean,
): Effects {
  const ofSchedule = (steps: Editor["undos"]) => steps.filter((step) => !("tree" in step));
  return {
    ...changingEditor({
      layout,
      "editable?": isEditable && !layout["stand-in"],
      undos: ofSchedule(editor.undos),
      redos: ofSchedule(editor.redos),
      "typing-in": undefined,
    }),
    dispatch: standInNotices(context, layout),
  };
}

const load = (shown: Showing): Effects => ({
  "dispatch-after": [saveNow, event(":schedule.call-sheet/load-editor", shown)],
});

handle(":schedule.call-sheet/open-modal", (_, payload) => {
  const dayId = payload?.["day-id"] ?? undefined;
  return load({
    tab: dayId ? ":days" : ":template",
    "day-id": dayId,
    "oneliner?": Boolean(payload?.["oneliner?"]),
  });
});

/** The day on the board that is shown now, also once that was updated, or the update undone. */
function presentDay(state: State, dayId: ParagraphId | undefined): ParagraphId | undefined {
  const board = boardById(state, shownBoardId(state));
  if (!board || !dayId) return undefined;
  const days = boardDayIds(state, board.id);
  const latest = latestId(state, dayId);
  return (
    days.find((id) => id === dayId) ?? days.find((id) => id === latest || idOnNextBoard(board, id) === dayId)
  );
}

const dayToShow = (state: State, rememberedId: ParagraphId | undefined): ParagraphId | undefined =>
  presentDay(state, rememberedId) ?? boardDayIds(state, shownBoardId(state))[0];

/** The sheet goes on with its day on another version, and nothing is loaded anew: somebody may be typing. */
function goingOn(state: State, editor: Editor, dayId: ParagraphId): Effects {
  const renamed = (steps: Editor["undos"]) =>
    steps.map((step) => ("tree" in step ? step : { ...step, "item-id": latestId(state, step["item-id"]) }));
  const old = placeOfRow(state, editor["day-id"])?.board;
  const strips = boardStripIds(state, old?.id).map(
    (id) => [latestId(state, id), lookup(editor["first-strips"], id) ?? id] as const,
  );
  return changingEditor({
    "day-id": dayId,
    "first-strips": dict(strips),
    undos: renamed(editor.undos),
    redos: renamed(editor.redos),
  });
}

handle(":schedule.call-sheet/switch-template", ({ state }, { tab, "template-id": id }) =>
  load({ tab, "day-id": dayToShow(state, editorOf(state)?.["day-id"]), "oneliner?": false, "chosen-id": id }),
);

const gathering = (state: State, editor: Editor) =>
  event(":schedule.call-sheet/gather", {
    "template-id": wantedId(state, editor),
    then: event(":schedule.call-sheet/templates-fetched", { "load-id": editor["load-id"] }),
  });

whenLineIsBack((state) => {
  const editor = editorOf(state);
  return [editor && !editor["oneliner?"] && gathering(state, editor)];
});

handle(":schedule.call-sheet/load-editor", ({ state, newId }, shown) => {
  const [draftId, accountId] = [state.edit?.draft?.id, state["current-account"]?.id];
  if (!state.document?.schedule || !draftId || !accountId) return;
  const editor: Editor = {
    ...shown,
    "load-id": newId(),
    "draft-id": draftId,
    "account-id": accountId,
    undos: [],
    redos: [],
  };
  return {
    "apply-ops": [setAt([":call-sheet"], editor)],
    "dispatch-after": [event(":schedule/close-export-modal"), follow],
    dispatch: editor["oneliner?"] ? [] : [gathering(state, editor), nextTick(editor["load-id"])],
  };
});

handle(":schedule.call-sheet/close-modal", () => ({
  "dispatch-first": [saveNow],
  "apply-ops": [setAt([":call-sheet"], null)],
}));

handle(":schedule.call-sheet/day-changed", ({ state, text }) => {
  const editor = editorOf(state);
  const dayId = shownDayId(editor);
  if (!editor || !dayId) return;
  const presentId = presentDay(state, dayId);
  if (presentId && presentId !== dayId) return goingOn(state, editor, presentId);
  const boardId = placeOfRow(state, dayId)?.board.id;
  if (!boardId) {
    const message = text("call-sheet/day-gone", "This day is no longer in the schedule.");
    return { dispatch: [event(":schedule.call-sheet/close-modal"), warning(message)] };
  }
  if (boardId !== shownBoardId(state))
    return { "dispatch-after": [event(":schedule.call-sheet/switch-template", { tab: ":days" })] };
  const isFollowing = dayTemplateId(state, dayId) === editor.layout?.["template-id"];
  if (isFollowing || editor.creating || !editor.layout) return;
  return { "dispatch-after": [follow], dispatch: [gathering(state, editor)] };
});

handle(":schedule.call-sheet/follow", (context) => {
  const { state } = context;
  const editor = editorOf(state);
  if (!editor || editor["oneliner?"] || editor.creating) return;
  const { layout } = editor;
  const info = templateToShow(state, wantedId(state, editor));
  if (!info) return;
  if (info.id !== layout?.["template-id"] || layout["stand-in"] === ":unavailable")
    return { "dispatch-first": [saveNow], ...showing(context, editor, layoutOf(state, info), false) };
  if (info.version < layout.version) return;
  const saved = withUnsent(info, unsentSavesIn(state["unsent-layouts"], layout));
  if (!saved || layout["stand-in"])
    return info.version === layout.version
      ? undefined
      : showing(context, editor, layoutOf(state, info), Boolean(editor["editable?"]));
  // Where both can't stand, the service makes a copy of what is here.
  const tree = mergedTree(layout.saved, saved, layout.tree);
  return tree && changingEditor({ layout: { ...layout, tree, saved, version: info.version } });
});

handle(":schedule.call-sheet/templates-fetched", (context, { "load-id": id }) => {
  const { state } = context;
  const editor = editorOf(state);
  if (editor?.["load-id"] !== id) return;
  if (editor.layout || templateToShow(state, wantedId(state, editor))) return { "dispatch-after": [follow] };
  return showing(context, editor, layoutOf(state, undefined), false);
});

// A fetch that is on its way may have been read before this change, and would put the old state back.
handle(":schedule.call-sheet/templates-changed", ({ state }, { updates }) => {
  const again = event(":schedule.call-sheet/templates-changed", { updates });
  const [running] = runningFetches(state, keys(updates));
  return {
    "dispatch-after": [event(":remote/loaded", { "pushed-updates": updates }), follow],
    subscribe: running ? [{ route: running, then: again }] : [],
  };
});
