import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isTrackingChanges, isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, keys } from "@model/data";
import { mainOrder, type OrderPath, paragraphById } from "@model/document/paragraph";
import { fieldValue, isSameField } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { opOrderPath, paragraphPath } from "@model/operations/applying/document-operations";
import { applyTextChange } from "@model/operations/text/text-change";
import type { PathOperation, TextChange } from "@model/operations/types";
import { caretBeside, regainCaretEvents } from "../focus/caret-follows";
import { offsetAfter, rangeIn } from "../focus/text-place";
import "../focus/co-writer-places";
import { focusOps, hasSelectedParagraphs, selectionOps } from "../focus/focus-ops";
import "../focus/selection-follows";
import { closeCompletionsOps, completionOps } from "./autocompleter";

type Origin = { readonly "remote?"?: boolean; readonly "undo?"?: boolean };

export const isOwnEdit = (params: Origin): boolean => !params["remote?"] && !params["undo?"];

/** After a co-writer's undo the caret waits where its line was, as after their other edits. */
const isOwnUndo = (params: Origin): boolean => !params["remote?"] && Boolean(params["undo?"]);

/** Notes and stash items are documents of their own, which scrolling and search must know. */
export const docInfoEvents = (...paths: readonly (OrderPath | undefined)[]): readonly AppEvent[] =>
  paths.some((path) => path?.length === 2 && (path[1] === ":notes" || path[1] === ":stash"))
    ? [event(":document/update-doc-infos")]
    : [];

/** While changes are tracked, a paragraph shows that something was deleted after it. */
export const deletionMarkOps = (
  state: State,
  id: ParagraphId | null | undefined,
): readonly PathOperation[] =>
  id && isTrackingChanges(state) && paragraphById(state, id)
    ? [setAt([...paragraphPath(id), ":del-after?"], true)]
    : [];

const strokeEvents = (change: TextChange): readonly AppEvent[] =>
  change.flatMap((edit) => ("i" in edit && edit.i ? [event(":drunk-mode/stroke", { i: edit.i })] : []));

handle(":change-content", ({ state, now }, { "order-path": _, ...params }) => {
  const { "paragraph-id": id, field, change } = params;
  const effects = { "document-ops": [[":change-content", params]] } as const;
  const paragraph = paragraphById(state, id);
  const range = rangeIn(state, id, field);
  if (!paragraph || !range) return effects;

  const isOwn = isOwnEdit(params);
  const start = offsetAfter(range[0], change, isOwn);
  const end = Math.max(start, offsetAfter(range[1], change, isOwn));
  const text = applyTextChange(fieldValue(paragraph, field), change).t;
  const offers = isOwn && start === text.length && isSameField(field, ":content");
  // A link's bubble opens at the caret alone, and stays while somebody else writes.
  const losesTools = start === end && (!params["remote?"] || range[0] !== range[1]);
  return {
    ...effects,
    "apply-ops": [
      ...(offers ? completionOps(state, paragraph, text) : closeCompletionsOps(state, id)),
      ...(isOwn
        ? [
            // What is typed right at the caret takes it along.
            ...focusOps(state, null, id, { field, offset: start, length: end - start }),
            // Text can come without a key, by a paste or by dictation; the letters after it are text too.
            ...(state.edit?.["element-mode"]?.["active?"] ? [setAt([":edit", ":element-mode"], {})] : []),
            setAt([":edit", ":last-typed-at"], now),
            ...selectionOps(state, { "x-anchor": null, "typed-in": id }),
          ]
        : []),
    ],
    "dispatch-after": [
      ...(losesTools && state.edit?.tfm?.["open?"] ? [event(":text-format-menu/close")] : []),
      ...(isOwn && isUiToggled(state, ":drunk-mode") ? strokeEvents(change) : []),
    ],
  };
});

handle(":split", (_, params) => ({ "document-ops": [[":split", params]] }));
handle(":merge", (_, params) => ({ "document-ops": [[":merge", params]] }));

handle(":remove-paragraphs-after", ({ state }, params) => {
  const path = opOrderPath(params);
  const after = params["after-paragraph-id"];
  const isText = equal(path, mainOrder) || path.at(-1) === ":paragraph-order";
  const movesCaret = isOwnEdit(params) && isText && after && !hasSelectedParagraphs(state);
  return mergeEffects(
    {
      "document-ops": [[":remove-paragraphs-after", params]],
      "apply-ops": deletionMarkOps(state, after),
      "dispatch-after": docInfoEvents(path),
      dispatch: isOwnUndo(params) ? regainCaretEvents(state) : [],
    },
    movesCaret ? caretBeside(state, path, params.paragraphs, params.field) : undefined,
  );
});

handle(":paragraphs/move", ({ state }, params) => ({
  "document-ops": [[":paragraphs/move", params]],
  "dispatch-after": docInfoEvents(params["from-path"], params["to-path"]),
  dispatch: isOwnUndo(params) ? regainCaretEvents(state) : [],
}));

handle(":set-fields", ({ state }, params) => {
  const id = params["paragraph-id"];
  const changed = [...keys(params.to), ...(params.unset ?? [])];
  const changesFormat = changed.some((field) => typeof field !== "string" && field[0] === ":format");
  return {
    "document-ops": [[":set-fields", params]],
    "apply-ops": id && changed.includes(":kind") ? closeCompletionsOps(state, id) : [],
    "dispatch-after": [
      ...(changesFormat ? [event(":layout/recalculate-format", { "reanalyze-draft?": true })] : []),
    ],
  };
});

handle(":cards/add", (_, params) => ({ "document-ops": [[":cards/add", params]] }));

handle(":cards/remove", (_, params) => ({ "document-ops": [[":cards/remove", params]] }));

handle(":start-with", (_, params) => ({
  "document-ops": [[":start-with", params]],
  "dispatch-after": [event(":document/update-doc-infos")],
}));
