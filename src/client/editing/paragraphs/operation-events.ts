import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isNarrowWindow, isTrackingChanges, isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { entries, equal, keys } from "@model/data";
import { mainOrder, type OrderPath, paragraphById } from "@model/document/paragraph";
import { fieldValue, isSameField } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { opOrderPath, paragraphPath } from "@model/operations/document-operations";
import { placeInCopy } from "@model/operations/dual-ops";
import { applyTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation, DualText, PathOperation, TextChange } from "@model/operations/types";
import {
  caretBeside,
  followMerge,
  followSplit,
  offsetAfter,
  rangeIn,
  regainCaretEvents,
} from "../focus/caret-follows";
import { coWritersFollowOps } from "../focus/co-writer-places";
import {
  caretEffects,
  changeTextCommand,
  focusedId,
  focusOps,
  focusPosition,
  selectionOps,
} from "../focus/focus-ops";
import { dragFollowOps, leftCaretOps, selectionFollows } from "../focus/selection-follows";
import { closeCompletionsOps, completionOps } from "./autocompleter";

type Origin = { readonly "remote?"?: boolean; readonly "undo?"?: boolean };

export const isOwnEdit = (params: Origin): boolean => !params["remote?"] && !params["undo?"];

/** Whoever makes an own edit has told the field's editor already. */
const tellEditor = (
  origin: Origin,
  id: ParagraphId,
  field: Field | undefined,
  change: TextChange,
): Effects => (isOwnEdit(origin) ? {} : { "send-commands": [changeTextCommand(id, field, change)] });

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
  const isContent = isSameField(field, ":content");
  const { "anchor-id": anchorId, "head-id": headId } = state.edit?.selection ?? {};
  const holdsEnd = id === anchorId || id === headId;
  const effects = {
    "document-ops": [[":change-content", params]],
    "apply-ops": [
      ...(isContent ? coWritersFollowOps(state, id, change, Boolean(params["remote?"])) : []),
      ...dragFollowOps(state, params),
      ...leftCaretOps(state, [":change-content", params]),
    ],
    ...(holdsEnd && selectionFollows(state, [[":change-content", params]])),
    ...tellEditor(params, id, field, change),
  } as const;
  const paragraph = paragraphById(state, id);
  const range = rangeIn(state, id, field);
  if (!paragraph || !range) return effects;

  // Editors don't report the caret that their own edits move, and commands go by the recorded one.
  const isOwn = isOwnEdit(params);
  const start = offsetAfter(range[0], change, isOwn);
  const end = Math.max(start, offsetAfter(range[1], change, isOwn));
  const text = applyTextChange(fieldValue(paragraph, field), change).t;
  const offers = isOwn && start === text.length && isSameField(field, ":content");
  return {
    ...effects,
    "apply-ops": [
      ...effects["apply-ops"],
      ...focusOps(state, null, id, { field, offset: start, length: end - start }),
      // Text can come without a key, by a paste or by dictation; the letters after it are text too.
      ...(isOwn && state.edit?.["element-mode"]?.["active?"] ? [setAt([":edit", ":element-mode"], {})] : []),
      ...(offers ? completionOps(state, paragraph, text) : closeCompletionsOps(state, id)),
      ...(isOwn
        ? [setAt([":edit", ":last-typed-at"], now), ...selectionOps(state, { "x-anchor": null })]
        : []),
    ],
    "dispatch-after": [
      ...(start === end && state.edit?.tfm?.["open?"] ? [event(":text-format-menu/close")] : []),
      ...(isOwn && isUiToggled(state, ":drunk-mode") ? strokeEvents(change) : []),
    ],
  };
});

handle(":split", ({ state }, params) =>
  mergeEffects(
    { "document-ops": [[":split", params]], "apply-ops": leftCaretOps(state, [":split", params]) },
    tellEditor(params, params["paragraph-id"], undefined, params.deletion),
    selectionFollows(state, [[":split", params]]) ?? followSplit(state, params),
  ),
);

handle(":merge", ({ state }, params) =>
  mergeEffects(
    { "document-ops": [[":merge", params]], "apply-ops": leftCaretOps(state, [":merge", params]) },
    params.insertion && tellEditor(params, params["base-id"], undefined, params.insertion),
    selectionFollows(state, [[":merge", params]]) ?? followMerge(state, params),
  ),
);

/** Whoever writes in a speech goes on in the dual dialogue that a co-writer makes of it, or the other way round. */
function caretInCopy(state: State, id: ParagraphId | undefined, texts: readonly DualText[] | undefined) {
  const field = (id && focusPosition(state, id)?.field) ?? ":content";
  const range = id && rangeIn(state, id, field);
  return range && placeInCopy(texts, { "paragraph-id": id, field, offset: range[0] });
}

handle(":remove-paragraphs-after", ({ state }, params) => {
  const operation: DocumentOperation = [":remove-paragraphs-after", params];
  const path = opOrderPath(params);
  const focus = focusedId(state);
  // The caret must not stay in what goes, whoever removes it.
  const holdsCaret = !params["only-refs?"] && params.paragraphs.some(({ id }) => id === focus);
  const isText = equal(path, mainOrder) || path.at(-1) === ":paragraph-order";
  const caret = holdsCaret ? caretInCopy(state, focus, params["dual-texts"]) : undefined;
  const movesCaret = holdsCaret || (isOwnEdit(params) && isText && Boolean(params["after-paragraph-id"]));
  return mergeEffects(
    {
      "document-ops": [operation],
      "apply-ops": [
        ...deletionMarkOps(state, params["after-paragraph-id"]),
        ...leftCaretOps(state, operation),
      ],
      "dispatch-after": [...docInfoEvents(path)],
      dispatch: isOwnEdit(params) ? [] : regainCaretEvents(state),
    },
    selectionFollows(state, [operation]) ??
      (caret && caretEffects(state, path, caret["paragraph-id"], caret)) ??
      (movesCaret ? caretBeside(state, path, params.paragraphs, params.field) : undefined),
  );
});

const caretAt = (state: State, id: ParagraphId, path: OrderPath): AppEvent =>
  event(":focus/set", {
    ...focusPosition(state, id),
    "paragraph-id": id,
    "order-path": path,
    "scroll?": true,
    "scroll-mode": ":conservatively",
  });

handle(":paragraphs/move", ({ state }, params) => {
  const { "from-path": from = mainOrder, "to-path": to = mainOrder, "paragraph-ids": ids } = params;
  const focus = focusedId(state);
  const moved = ids.map((id) => ({ id }));
  const takesCaret = focus !== undefined && ids.includes(focus) && !equal(from, to);
  // Whoever writes in an item of the stash goes on in the script when a co-writer returns it.
  const follows = takesCaret && equal(to, mainOrder) && !isNarrowWindow(state);
  return mergeEffects(
    {
      "document-ops": [[":paragraphs/move", params]],
      "dispatch-after": docInfoEvents(from, to),
      dispatch: isOwnEdit(params) ? [] : regainCaretEvents(state),
    },
    selectionFollows(state, [[":paragraphs/move", params]]) ??
      (follows
        ? { "dispatch-after": [caretAt(state, focus, to)] }
        : takesCaret
          ? caretBeside(state, from, moved)
          : undefined),
  );
});

handle(":set-fields", ({ state }, params) => {
  const id = params["paragraph-id"];
  const changed = [...keys(params.to), ...(params.unset ?? [])];
  const changesFormat = changed.some((field) => typeof field !== "string" && field[0] === ":format");
  return {
    "document-ops": [[":set-fields", params]],
    "apply-ops": id && changed.includes(":kind") ? closeCompletionsOps(state, id) : [],
    "send-commands": Array.from(entries(params.to), ([field, value]) =>
      id && isRichText(value) ? { "paragraph-id": id, field, command: command(":quill/reset", value) } : null,
    ),
    "dispatch-after": [
      ...(changesFormat ? [event(":layout/recalculate-format", { "reanalyze-draft?": true })] : []),
    ],
  };
});

handle(":cards/add", (_, params) => ({ "document-ops": [[":cards/add", params]] }));

handle(":cards/remove", ({ state }, params) => ({
  "document-ops": [[":cards/remove", params]],
  "apply-ops": focusedId(state) === params.paragraph.id ? focusOps(state, null, null) : [],
}));

handle(":start-with", ({ state }, params) => ({
  "document-ops": [[":start-with", params]],
  "apply-ops": focusOps(state, null, null),
  "dispatch-after": [event(":document/update-doc-infos")],
}));
