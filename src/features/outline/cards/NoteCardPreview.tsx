/*
 * Shows a card inside another view, with its title, synopsis, status and coloured strips, and with
 * tools for its word target and for finding it elsewhere. NoteCardPreview looks the card up by id
 * and decides whether it belongs to the open document and may be edited; that decision governs the
 * fields, Target and Locate. Edits leave as events, and new values come back through the card, so
 * nothing is stored here except what stands in the number input.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { LinkButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { Keyword } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isBeat, type WordTarget } from "@model/outline/cards";
import { useLayoutEffect, useRef } from "react";
import { TARGET_INPUT_ID } from "../beats/beat-events";
import type { EditingArea } from "../state";
import { CardField } from "./CardField";
import { CardButton, hueOf, hueStyle, StatusRow, Strips, useLinked } from "./card-parts";

/**
 * Kinds that are not listed, beats among them, get the beat icon where this is read.
 */
const icons: Readonly<Record<string, Keyword>> = {
  ":outline/plot": ":beats/storylines",
  ":outline/character": ":beats/character",
  ":outline/location": ":beats/location",
};

/**
 * The first entry doubles as the fallback for an unknown unit. Without its colon the keyword is
 * the key of the translated label: ":pages" looks up "pages".
 */
const units: readonly (readonly [WordTarget["unit"], string])[] = [
  [":words", "words"],
  [":paragraphs", "paragraphs"],
  [":pages", "pages"],
  [":pages-double-spaced", "pages (double spaced)"],
];

/** It follows co-writers and undo, and leaves alone what its writer has half typed. */
function Amount({ beat, num }: { readonly beat: Paragraph; readonly num: number }) {
  const { dispatch, text } = useApp();
  const input = useRef<HTMLInputElement>(null);
  // The input is uncontrolled, so a changed number has to be written into it by hand. The
  // comparison is between numbers: if someone types "050" and 50 comes back, the two are equal and
  // the typed text stays. An emptied field stays empty too, as the effect runs only when num
  // changes.
  useLayoutEffect(() => {
    if (input.current && input.current.valueAsNumber !== num) input.current.value = String(num);
  }, [num]);
  return (
    <input
      ref={input}
      id={TARGET_INPUT_ID}
      type="number"
      min={1}
      aria-label={text("board/word-target", "Target")}
      defaultValue={num}
      data-stored
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={({ target }) => {
        // A number input also reports an empty value for text that it can't parse, and badInput
        // tells that case apart. So the target is removed only when the field was really emptied
        // and the blur counts as leaving it.
        if (target.value === "" && !target.validity.badInput && !isOnlyAway(target))
          dispatch(event(":beats/remove-word-target", { "beat-id": beat.id }));
      }}
      onChange={({ target }) =>
        dispatch(
          event(":beats/set-word-target-count", { "beat-id": beat.id, "target-count": target.valueAsNumber }),
        )
      }
    />
  );
}

function Target({ beat }: { readonly beat: Paragraph }) {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const target = beat["word-target"];
  const of = { "beat-id": beat.id };
  // Without a target there is only a link that adds one; the number and its unit appear once the
  // beat has it.
  if (!target)
    return (
      <LinkButton fontSize="f8" onClick={event(":beats/add-word-target", of)}>
        {text("board/add-word-target", "add word target")}
      </LinkButton>
    );
  const unit = units.find(([id]) => id === target.unit) ?? units[0]!;
  // Each choice changes the unit alone and sends no number along.
  const unitItems = units.map(([id, label]) => ({
    label: text(id.slice(1), label),
    "on-click": event(":beats/set-word-target-unit", { ...of, unit: id }),
  }));
  return (
    <span className="word-target">
      <Amount beat={beat} num={target.num} />
      {isDocument ? (
        <MenuButton
          icon=":chevron/down"
          size={12}
          label={text(unit[0].slice(1), unit[1])}
          fontSize="f8"
          items={unitItems}
        />
      ) : (
        text("pages", "pages")
      )}
    </span>
  );
}

function Locate({ card }: { readonly card: Paragraph }) {
  const { text } = useApp();
  const isMain = Boolean(useQuery(":edited-draft")?.master);
  const isEditable = useQuery(":outline/editable?");
  // The query answers undefined for a beat that has no linked id, and then the entry for editing
  // in a copy is left out.
  const hasText = useQuery(":outline/linked-id", card.id) !== undefined;
  // Research mode is left first, and then the item is opened in the view that was chosen.
  const open = (isInScript: boolean): readonly AppEvent[] => [
    event(":research-mode/exit"),
    event(":outline/open-item", { id: card.id, "in-script?": isInScript }),
  ];
  // Only beats have a choice between board and script. Other cards get a plain button, and its
  // event carries no "in-script?".
  if (!isBeat(card))
    return (
      <CardButton
        icon=":ui/target-bold"
        label={text("board/locate-card", "Locate card")}
        onClick={event(":outline/open-item", { id: card.id })}
      />
    );
  return (
    <MenuButton
      icon=":ui/target-bold"
      tooltip={text("board/locate", "Locate beat")}
      autoFlip
      items={[
        { label: text("board/view-on-board", "View beat on board"), "on-click": open(false) },
        { label: text("board/view-in-script", "View beat in script"), "on-click": open(true) },
        isMain &&
          isEditable &&
          hasText && {
            label: text("board/edit-in-copy", "Edit Beat in Branch Copy"),
            "on-click": event(":board/edit-beat-in-private-copy", { "beat-id": card.id }),
          },
      ]}
    />
  );
}

/** A card inside another view, such as its note. One of the season outline can only be read. */
export function NoteCardPreview({
  id,
  area = ":note",
}: {
  readonly id: ParagraphId;
  readonly area?: EditingArea;
}) {
  const { text } = useApp();
  const card = useQuery(":cards/known", id);
  // A card can be known without being a paragraph of the open document. It is still shown then,
  // but without Locate and with fields that can only be read.
  const isOwn = useQuery(":paragraph/kind", id) !== undefined;
  // The query stands before isOwn on purpose: the other way round, && would skip a hook whenever
  // the card is not the document's own.
  const isEditable = useQuery(":outline/editable?") && isOwn;
  // This hook has to run before the early return below, so it is also called while there is no
  // card.
  const linked = useLinked(card);
  if (!card) return null;
  // A beat takes the hues of what it is linked to, any other card its own colour. Without a colour
  // the inner empty array is flattened away, so hues is empty and hues[0] undefined.
  const hues = isBeat(card) ? linked.hues : [hueOf(card.color) ?? []].flat();
  const field = { card, area, isEditable };
  return (
    <div id={`note-card-preview-${id}`} className="card-preview" style={hueStyle(hues[0])}>
      <Strips hues={hues} />
      <header>
        <Icon icon={icons[card.kind] ?? ":beats/beat"} size={18} noColor className="card-kind" />
        <CardField
          {...field}
          field=":title"
          className="card-title"
          placeholder={text("board/untitled-beat", "Untitled beat")}
        />
        {isEditable && isBeat(card) && <Target beat={card} />}
        {isOwn && <Locate card={card} />}
      </header>
      <StatusRow beat={card} />
      <CardField
        {...field}
        field=":content"
        className="card-synopsis"
        placeholder={text("board/synopsis", "Synopsis...")}
      />
    </div>
  );
}
