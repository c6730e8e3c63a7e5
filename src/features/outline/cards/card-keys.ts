import { type AppEvent, event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import type { StyleMark } from "@client/editing/events";
import { noteRefKey } from "@client/richtext/editor/input-handlers";
import type { KeyHandler } from "@client/richtext/field-props";
import { fieldViewOf } from "@client/richtext/keys/paragraph-key-handler";
import { isRightToLeft } from "@model/document/direction";
import type { Paragraph } from "@model/document/paragraph";
import { cardPath, isBeat } from "@model/outline/cards";
import type { EditingArea } from "../state";

export type CardFieldName = ":title" | ":content";

export type KeyPlace = {
  readonly card: Paragraph;
  readonly field: CardFieldName;
  readonly area: EditingArea;
  readonly isDocument: boolean;
  readonly isInInbox?: boolean | undefined;
  /** The title stands alone, as that of a column does. */
  readonly isAlone?: boolean | undefined;
};

const styleKeys: Readonly<Record<string, StyleMark>> = {
  "Mod-B": ":b",
  "Mod-I": ":i",
  "Mod-U": ":u",
  "Mod-S-U": ":upper-case",
  "Mod-S-X": ":s",
};

function nextCardEvent({ card, area, isDocument, isInInbox }: KeyPlace): AppEvent {
  if (card.kind === ":outline/plot") return event(":outline/add-plot");
  if (card.kind === ":outline/character") return event(":outline/add-character");
  if (card.kind === ":outline/location") return event(":outline/add-location");
  return event(":outline/add-beat", {
    "beat-id": card.id,
    "inbox?": isInInbox,
    "from-sidebar?": area === ":left-sidebar",
    "scene-kind": isDocument && area === ":board" ? ":heading-2" : null,
  });
}

type Caret = { readonly isAtStart: boolean; readonly isAtEnd: boolean };

/** What a key asks for; nothing when it is the editor's. */
function eventsOfKey(
  chord: string,
  place: KeyPlace,
  { isAtStart, isAtEnd }: Caret,
): readonly AppEvent[] | false {
  const { card, field, area, isDocument, isAlone } = place;
  const isTitle = field === ":title";
  const levels = isDocument && area === ":board" && isBeat(card) && isTitle;
  const close = event(":board/close-card", { "card-id": card.id });
  const toField = (to: CardFieldName, offset: number | ":end" = ":end") =>
    event(":focus/set", { "paragraph-id": card.id, "order-path": cardPath(card), field: to, offset });
  const toCard = (direction: ":up" | ":down") =>
    event(":cards/focus-neighbour", { "card-id": card.id, direction });
  const cycle = (direction: ":next" | ":prev") =>
    event(":outline.beats/cycle-heading-level", { "beat-id": card.id, direction });
  const onward = (offset?: number) => [isTitle && !isAlone ? toField(":content", offset) : toCard(":down")];
  const back = [isTitle ? toCard(":up") : toField(":title")];

  switch (chord) {
    case "S-Enter":
      return [close, nextCardEvent(place)];
    case "Enter":
      return isTitle && (isAlone && isDocument ? [nextCardEvent(place)] : onward());
    case "Tab":
      return levels ? [cycle(":next")] : onward();
    case "S-Tab":
      return levels ? [cycle(":prev")] : back;
    case "ArrowDown":
      return (isTitle || isAtEnd) && onward();
    case "ArrowRight":
      return isAtEnd && onward(0);
    case "ArrowUp":
      return (isTitle || isAtStart) && back;
    case "ArrowLeft":
      return isAtStart && back;
    case "#":
      return [
        event(":cards/open-autocompleter", { "paragraph-id": card.id, "sidebar?": area === ":left-sidebar" }),
      ];
    case "Mod--":
      return [close];
    case "Mod-S-A":
      return isBeat(card) && [close, event(":outline.beats/add-act")];
    default: {
      const style = styleKeys[chord];
      return style ? [event(":focus/format", { format: [style] })] : false;
    }
  }
}

/** Right-to-left text begins on the right. */
const mirrored: Readonly<Record<string, string>> = { ArrowLeft: "ArrowRight", ArrowRight: "ArrowLeft" };

/** The keys of a card's title and text. */
export const outlineKeyMap =
  (dispatch: App["dispatch"], place: KeyPlace): KeyHandler =>
  (chord, _, view) => {
    if (chord === "[" && place.field === ":content") return noteRefKey(dispatch, view, place.card.id);
    const { text, selection } = fieldViewOf(view);
    const isCaret = selection.length === 0;
    const way = isRightToLeft(text) ? mirrored[chord] : undefined;
    const events = eventsOfKey(way ?? chord, place, {
      isAtStart: isCaret && selection.offset === 0,
      isAtEnd: isCaret && selection.offset === text.length,
    });
    for (const each of events || []) dispatch(each);
    return !events;
  };
