import { command } from "@client/core/loop/commands";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { analysisForParagraph, isNarrowWindow } from "@client/core/state/accessors";
import { isHidden } from "@client/core/state/page-mask";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import { caretLinePosition } from "@client/richtext/editor/caret-moves";
import { dict, equal, indexOfId, type Keyword } from "@model/data";
import { containerKind } from "@model/document/containers";
import {
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldTextLength, isSameField } from "@model/document/paragraph-text";
import { closeParagraphPanelOps, setChangedOps } from "@model/operations/applying/path-operations";
import { nameAwayFromTitle, titleSeenOps } from "../document-name";
import { formatsAt, paragraphMenuPath, selectedCountOps } from "../format-state";
import { closeCompletionsOps } from "../paragraphs/autocompleter";
import { hasSkill } from "../paragraphs/kind-events";
import { reachableIds } from "../scrolling/page-window-lines";
import {
  caretEffects,
  currentOrder,
  fieldFor,
  focusedId,
  focusOps,
  focusPosition,
  hasSelectedParagraphs,
  isBehindView,
  leftBehind,
  placeOfLeft,
  rangeFrom,
  selectionOps,
  takesCaret,
  textFormatOps,
  writableBeside,
} from "./focus-ops";
import { showTextOfCaret } from "./narrow-tab";

export const clearSelection = (state: State): readonly AppEvent[] =>
  hasSelectedParagraphs(state) ? [event(":selection/clear")] : [];

/** Gives the keyboard back to the text after a menu or a dialog. */
export function returnToCaret(state: State): AppEvent | undefined {
  const id = focusedId(state);
  if (hasSelectedParagraphs(state)) return undefined;
  return id
    ? event(":focus/set", { ...focusPosition(state, id), "paragraph-id": id })
    : event(":focus/restore");
}

handle(":focus/set", ({ state }, payload) => {
  const { "paragraph-id": named, "main-order?": isMain, "order-path": given, ...rest } = payload;
  const { "scroll?": scrolls, "scroll-mode": mode, "shift?": isShifted, offset = ":end", ...position } = rest;
  const path = isMain ? mainOrder : given;
  const id = named ?? (path && reachableIds(state, path).at(-1));
  if (isShifted || !id || !paragraphById(state, id) || (offset !== ":end" && offset < 0)) return;
  // Outside the one section that the page shows, a caret would take no keys.
  if (isHidden(state, id)) {
    const [start] = reachableIds(state);
    return (
      start && { "dispatch-after": [event(":focus/set", { "paragraph-id": start, "main-order?": true })] }
    );
  }
  const scroll = {
    "paragraph-id": id,
    "order-path": path ?? currentOrder(state),
    "conservative?": mode === ":conservatively",
    "behind?": true,
    "note?": containerKind(state, path ?? currentOrder(state)) === ":note",
  };
  return mergeEffects(
    { "dispatch-first": clearSelection(state) },
    caretEffects(state, path, id, { ...position, offset }),
    { dispatch: scrolls ? [event(":focus/scroll-to", scroll)] : [] },
  );
});

// The contents mark where the caret is. Of a new paragraph the analysis tells the place only after the caret has come.
afterChangesOf(
  [
    [":edit", ":selection", ":focus-id"],
    [":edit", ":analysis", ":paragraphs"],
  ],
  event(":focus/mark-place"),
);

handle(":focus/mark-place", ({ state }) => {
  const id = focusedId(state);
  const place = id && analysisForParagraph(state, id);
  if (!place) return;
  // Before the first heading there is nothing to mark. A card is marked by whoever opens it.
  const isOnPage = equal(currentOrder(state), mainOrder);
  const found: readonly (readonly [Keyword, unknown])[] = [
    [":nav-focus-id", place["part-of-nav-item-id"] ?? (isOnPage ? null : undefined)],
    [":focus-scene-id", place["scene-id"]],
  ];
  const ops = setChangedOps(
    state,
    [":edit", ":nav-outline"],
    found.filter(([, value]) => value !== undefined),
  );
  if (ops.length === 0) return;
  // What was at the top of the view a moment ago counts no longer.
  const forget = isOnPage ? [setAt([":edit", ":nav-outline", ":requested-focus-id"], null)] : [];
  return { "apply-ops": [...ops, ...forget] };
});

function followerEvents(
  state: State,
  paragraph: Paragraph,
  path: OrderPath | undefined,
): readonly AppEvent[] {
  const isAboutAlternates = paragraph["alt?"] || paragraph.alts?.length || path?.[3] === ":alts";

  return eventList(
    isNarrowWindow(state) && !isAboutAlternates && event(":history/open", { "close?": true }),
    state.edit?.["breakdown-mode"]?.["open?"] && event(":breakdown-mode/selection-changed"),
  );
}

handle(":focus/selection-changed", ({ state }, payload) => {
  const { "paragraph-id": id, "order-path": path, field, offset, length = 0 } = payload;
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  // Co-writers' edits that came all at once may have taken text and caret elsewhere since.
  const textLength = fieldTextLength(paragraph, field);
  if ((payload["text-length"] ?? textLength) !== textLength) return;
  // A co-writer has moved the line to another text, and its field in the old one is about to go.
  const isIn = (order: OrderPath) => indexOfId(orderIds(state, order), id) >= 0;
  const current = currentOrder(state);
  if (focusedId(state) === id && path && !equal(path, current) && !isIn(path) && isIn(current)) return;
  const { selection, tfm } = state.edit ?? {};
  const topic = state.topic?.[0] === ":drafts" ? state.topic : undefined;
  const publishes = !selection?.["macro?"] || selection["anchor-id"] === selection.caret?.["paragraph-id"];
  const offers =
    topic &&
    length === 0 &&
    isSameField(field, ":content") &&
    offset === textLength &&
    !state.edit?.["readonly?"] &&
    !hasSelectedParagraphs(state);
  // A move along a line chooses a new column; one to another line keeps it.
  const before = tfm?.["paragraph-id"] === id ? tfm.offset : undefined;
  const lineOf = (at: number) => caretLinePosition(state, id, at).line;
  const isSideways = before !== undefined && before !== offset && lineOf(before) === lineOf(offset);
  return {
    "dispatch-first": clearSelection(state),
    "error-tracker": !path && {
      "error-msg": "focus--no-order-path",
      params: { ...payload, text: undefined },
    },
    "publish-cursor": topic &&
      publishes && { topic, cursor: { "paragraph-id": id, "order-path": path, field, offset, length } },
    "apply-ops": [
      ...focusOps(state, path, id, { field, ...rangeFrom(offset, length, payload["backwards?"]) }),
      ...textFormatOps(state, {
        formats: formatsAt(state, paragraph, payload.formats, field, offset, length),
        "macro?": false,
      }),
      ...setChangedOps(
        state,
        [":edit"],
        [
          [":text-selected", dict(length > 0 ? [[id, true]] : [])],
          [":tools-hover?", false],
        ],
      ),
      ...selectionOps(state, {
        "macro?": false,
        "x-anchor": isSideways ? null : undefined,
        "overtaken?": payload["overtaken?"] ?? (before === offset && length === 0 ? undefined : null),
      }),
      // The field reports its caret again when a page break has moved it.
      ...(before === offset ? [] : closeParagraphPanelOps(paragraphMenuPath, state)),
      ...(offers ? [] : closeCompletionsOps(state, id)),
      ...titleSeenOps(state, id),
    ],
    "dispatch-after": offers ? [event(":autocompleter/show", { "paragraph-id": id })] : [],
    dispatch: [...followerEvents(state, paragraph, path), ...eventList(nameAwayFromTitle(state, id))],
  };
});

handle(":focus/catch-up", ({ state }) => {
  const id = focusedId(state);
  const { field, offset, length = 0 } = (id && focusPosition(state, id)) || {};
  if (!id || !state.edit?.selection?.["overtaken?"] || length > 0) return;
  // Mostly it is there already, and putting it there again would cost time.
  if (offset === fieldTextLength(paragraphById(state, id), field)) return;
  return caretEffects(state, currentOrder(state), id, { field, offset: ":end" });
});

handle(":focus/move-internal", ({ state }, { "paragraph-id": id, offset }) =>
  state.edit?.selection?.["macro?"]
    ? undefined
    : {
        "apply-ops": [
          ...selectionOps(state, { caret: caretLinePosition(state, id, offset) }),
          ...selectedCountOps(state),
        ],
      },
);

handle(":focus/blur", ({ state }, how) => {
  const left = leftBehind(state);
  if (!left) return;
  return {
    "apply-ops": [
      ...focusOps(state, null, null),
      ...selectionOps(state, { blurred: { ...how, ...left }, "click-selects?": null }),
    ],
    "send-commands": [
      { "paragraph-id": left["paragraph-id"], field: left.pos?.field, command: command(":quill/blur") },
    ],
  };
});

handle(":focus/restore", ({ state }, payload) => {
  const { "selected?": selects, ...how } = payload ?? {};
  const blurred = state.edit?.selection?.blurred;
  // Whoever looks at another view, or at another tab of a narrow window, stays there.
  if (!blurred || isBehindView(state) || showTextOfCaret(state)) return;
  // A caret beside it would take the next words into another paragraph.
  if (blurred.gap)
    return { "apply-ops": selectionOps(state, { blurred: { ...blurred, "scrolled?": true } }) };
  const place = { ...placeOfLeft(blurred), length: 0, ...(selects && blurred.pos) };
  const { offset, length } = place;
  // The page stays where it is read, and with `scroll?` while the caret's line is in sight.
  const stays = how["scroll?"]
    ? ({ "scroll-mode": ":conservatively" } as const)
    : typeof offset === "number" && { anchor: offset, head: offset + length };
  return {
    "apply-ops": selectionOps(state, { blurred: null }),
    "dispatch-after": [event(":focus/set", { ...how, ...stays, ...place })],
  };
});

handle(":focus/regain", ({ state }, { "order-path": path, index }) => {
  const ids = orderIds(state, path);
  const id = focusedId(state);
  const hasCaret = id && orderIds(state, currentOrder(state)).includes(id);
  const near = paragraphById(state, ids[Math.min(index, ids.length - 1)]);
  if (hasCaret || hasSelectedParagraphs(state) || !near || isBehindView(state, path)) return;
  const left = equal(path, mainOrder) ? state.edit?.selection?.["on-page"] : undefined;
  if (left && !left.gap) {
    const { "paragraph-id": leftId, ...place } = placeOfLeft(left);
    return caretEffects(state, path, leftId, place);
  }
  const target = takesCaret(near)
    ? near
    : (writableBeside(state, path, near.id, ":up") ?? writableBeside(state, path, near.id, ":down"));
  return (
    target &&
    caretEffects(state, path, target.id, { field: fieldFor(target, undefined, ":up"), offset: ":end" })
  );
});

handle(":focus/unset", ({ state }) => ({
  "apply-ops": [
    ...focusOps(state, null, null),
    ...(hasSelectedParagraphs(state) ? [] : textFormatOps(state, { "paragraph-id": null, "open?": false })),
  ],
}));

handle(":focus/highlight", ({ state }, { "paragraph-id": id }) => ({
  "apply-ops": selectionOps(state, { "highlighted-pids": [id] }),
}));

handle(":focus/reset-x-anchor", ({ state }) => ({ "apply-ops": selectionOps(state, { "x-anchor": null }) }));

handle(":focus/expand-hover", ({ state }, asked) => {
  const wasExpanded = state.edit?.["expand-hover?"];
  const isExpanded = asked ?? !wasExpanded;
  const skill = ":collapse-paragraph-tools";
  const learns = wasExpanded && !isExpanded && state.topic?.[0] === ":drafts" && !hasSkill(state, skill);
  return {
    "apply-ops": setChangedOps(
      state,
      [":edit"],
      [
        [[":element-mode", ":active?"], false],
        [":expand-hover?", isExpanded],
      ],
    ),
    dispatch: eventList(learns && event(":skills/acquire", { "skill-id": skill })),
  };
});

handle(":focus/first-paragraph", ({ state }) => {
  const [id] = orderIds(state);
  return id && { "dispatch-after": [event(":focus/set", { "paragraph-id": id, "main-order?": true })] };
});

handle(":focus/last-paragraph", () => ({
  "dispatch-after": [
    event(":focus/set", { "main-order?": true, "scroll?": true, "scroll-mode": ":top-half" }),
  ],
}));

handle(":focus/collapse-to-end", ({ state }) => {
  const { "paragraph-id": selected, field, offset = 0, length = 0 } = state.edit?.tfm ?? {};
  const id = selected ?? focusedId(state);
  const place = { "order-path": currentOrder(state), field, offset: offset + length };
  return id && { "dispatch-after": [event(":focus/set", { ...place, "paragraph-id": id })] };
});

closeOnEscape("hover", event(":focus/expand-hover", false));
// The caret is remembered, so that an arrow key leads back into the text.
closeOnEscape("focus", event(":focus/blur"));
