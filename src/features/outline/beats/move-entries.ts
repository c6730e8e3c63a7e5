// Where cards and columns can be dragged, as entries of their menus.

import { event, type HandlerContext } from "@client/core/loop/events";
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { moveEntries } from "@client/ui/overlays/move-entries";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { landingOf } from "@model/outline/board-drops";
import { columnOf, subBeatIds } from "@model/outline/outline";
import { columnName } from "../board/column-name";
import { hiddenBeats } from "../queries";
import { boardColumns } from "../season/season-state";

/** In a document a column's first beat is its title, not one of its cards. */
export const hasTitleBeats = (state: State): boolean => isDocumentFlavour(state) && !state.edit?.["bible?"];

/** A card passes its neighbour with all that lies under that one. */
export function cardMoves({ state, text }: HandlerContext, id: ParagraphId): readonly MenuItem[] {
  const isBlock = hasTitleBeats(state);
  const column = columnOf(state, id);
  const hidden = hiddenBeats(state.edit?.paragraphs, state.document);
  const cards = column.slice(isBlock ? 1 : 0).filter((each) => !hidden.includes(each));
  const at = cards.indexOf(id);
  const under = subBeatIds(state, id);
  const directlyAbove = column[column.indexOf(id) - 1];
  const above = cards
    .slice(0, Math.max(at, 0))
    .findIndex((each) => (subBeatIds(state, each).at(-1) ?? each) === directlyAbove);
  const below = at < 0 ? undefined : cards.slice(at + 1).find((each) => !under.includes(each));
  const drop = (toId: ParagraphId | undefined, isTitle = false) =>
    event(":board/drop-beat", { "from-id": id, "to-id": toId, "new-column?": isTitle });
  const toFront = { "beat-ids": [id], "to-id": column[0], "new-column?": !isBlock };
  // A column that begins in mid-scene keeps its first card.
  const beforeFirst =
    isBlock || landingOf(state, toFront) === undefined ? drop(column[0], !isBlock) : undefined;
  const columns = boardColumns(state).flatMap((each, index) => {
    if (each.episode || each["beat-ids"].includes(id)) return [];
    const kind = { "season?": Boolean(state.edit?.["bible?"]), "block?": isBlock };
    const label = columnName(text, each, paragraphById(state, each.id), kind);
    const click = event(":board/drop-beat-in-column", { "from-id": id, "column-index": index });
    return [{ label, icon: ":phosphor/columns", "on-click": click } as const];
  });
  const steps = moveEntries(
    text,
    above < 0 ? undefined : above === 0 ? beforeFirst : drop(cards[above - 1]),
    below ? drop(below) : undefined,
  );
  return [...(at < 0 ? [] : steps), ...columns];
}

export function columnMoves({ state, text }: HandlerContext, id: ParagraphId): readonly MenuItem[] {
  const ids = boardColumns(state).map((column) => column.id);
  const at = ids.indexOf(id);
  const drop = (toId: ParagraphId | null | undefined) =>
    event(":board/drop-act", { "from-id": id, "to-id": toId ?? null });
  return [
    {
      label: text("move-left", "Move left"),
      icon: ":arrow/left",
      "disabled?": at <= 0,
      "on-click": drop(ids[at - 2]),
    },
    {
      label: text("move-right", "Move right"),
      icon: ":arrow/right",
      "disabled?": at === ids.length - 1,
      "on-click": drop(ids[at + 1]),
    },
  ];
}
