/*
 * Draws one field of a card as static text and puts a rich text editor in its place while the
 * pointer or the caret is there. CardField works out the content and decorations once and hands
 * them to a plain frame for readers or to EditableField for writers. EditableField decides from
 * the focus, the recorded editing area and the pointer whether LiveField replaces the static text.
 * The focus names a card but not the place where it is drawn, so the area has to be recorded along
 * with it for the caret to show up in the right copy.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useFieldDecorations } from "@client/page/paragraphs/link-colors";
import { beatFieldSelectionHandler } from "@client/richtext/editor/input-handlers";
import type { TextProps } from "@client/richtext/field-props";
import { RichTextField } from "@client/richtext/RichTextField";
import { StaticText } from "@client/richtext/StaticText";
import { offsetAtPoint } from "@client/richtext/text-offsets";
import { fieldSelectionHandler } from "@client/selection/field-selection";
import { classes } from "@client/ui/styles/colors";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { cardPath } from "@model/outline/cards";
import { type MouseEvent, useState } from "react";
import type { EditingArea } from "../state";
import { type CardFieldName, outlineKeyMap } from "./card-keys";

type Props = {
  readonly card: Paragraph;
  readonly field: CardFieldName;
  readonly placeholder: string;
  readonly isEditable: boolean;
  readonly area?: EditingArea;
  readonly isInInbox?: boolean | undefined;
  readonly isAlone?: boolean;
  readonly className?: string;
};

type LiveProps = Props & { readonly shown: TextProps; readonly hasCaret: boolean };

/**
 * The default area repeats the one in EditableField, because that component passes its props on
 * unchanged and an absent area arrives here still undefined. The two defaults must stay the same,
 * or the editor would record another area than the one its parent compares with.
 */
function LiveField({ card, field, area = ":board", shown, hasCaret, isInInbox, isAlone }: LiveProps) {
  const { dispatch } = useApp();
  const { isDocument, smartQuotes, capitalizes } = useQuery(":page/surface");
  const focusPos = useQuery(":focus-pos", card.id);
  const path = cardPath(card);
  const place = { "order-path": path, "paragraph-id": card.id, field };
  return (
    <RichTextField
      {...shown}
      paragraphId={card.id}
      orderPath={path}
      docKind=":board-beat"
      focusPos={hasCaret ? focusPos : null}
      isMultiline={field === ":content"}
      smartQuotes={smartQuotes}
      autoCapitalize={capitalizes}
      onKey={outlineKeyMap(dispatch, { card, field, area, isDocument, isInInbox, isAlone })}
      onSelection={area === ":board" ? fieldSelectionHandler(dispatch, place) : undefined}
      onFocus={(view, at) => {
        // A click into a hovered editor gives it the browser's focus without going through focus()
        // below. Recording the area here is what makes hasCaret true, so that the editor stays
        // when the pointer leaves.
        dispatch(event(":paragraph/set-editing-in", { "paragraph-id": card.id, "editing-in": area }));
        beatFieldSelectionHandler(dispatch, field, card.id, path)(view, at);
      }}
    />
  );
}

function EditableField(props: Props & { readonly shown: TextProps }) {
  const { card, field, area = ":board", placeholder, shown } = props;
  const { dispatch } = useApp();
  // This goes by the card and not by the field: with the caret in the title, the text of the same
  // card in the same area is live too.
  const isFocused = Boolean(useQuery(":focus-pos", card.id));
  const editedIn = useQuery(":paragraph/edit-info", card.id)?.["editing-in"];
  // An editor under the pointer lets the first press select text.
  const [isHovered, setHovered] = useState(false);
  const hasCaret = isFocused && editedIn === area;
  const isLive = hasCaret || isHovered;
  // Both events are needed. With the focus alone, editing-in could still name another area, and
  // this field would remain static.
  const focus = (offset: number | ":end") => {
    dispatch(event(":paragraph/set-editing-in", { "paragraph-id": card.id, "editing-in": area }));
    dispatch(event(":focus/set", { "paragraph-id": card.id, "order-path": cardPath(card), field, offset }));
  };
  const press = (down: MouseEvent) => {
    // A shift press on a field without the caret is left to bubble, so the elements around it can
    // handle it.
    if (down.shiftKey && !hasCaret) return;
    down.stopPropagation();
    // A press inside the live editor is left to the browser, which places the caret or starts a
    // selection. Only a press on static text, or on the frame itself, goes on to set the focus by
    // hand.
    if (isLive && down.target !== down.currentTarget) return;
    down.preventDefault();
    // The offset is measured in the text as drawn at the press. Where the point gives none, the
    // caret goes to the end.
    focus(offsetAtPoint(down.clientX, down.clientY, card.id, { field }) ?? ":end");
  };
  return (
    // biome-ignore lint/a11y: it becomes the editor when it gets the focus
    <div
      className={classes("card-field", props.className)}
      role="group"
      aria-label={placeholder}
      tabIndex={isLive ? undefined : 0}
      onFocus={({ target, currentTarget }) => target === currentTarget && focus(":end")}
      onMouseEnter={() => setHovered(true)}
      onMouseLeave={() => setHovered(false)}
      onMouseDown={press}
      onContextMenu={(click) => field === ":content" && click.stopPropagation()}
    >
      {isLive ? (
        <LiveField {...props} hasCaret={hasCaret} />
      ) : (
        <StaticText {...shown} paragraphId={card.id} />
      )}
    </div>
  );
}

/** The title or text of a card: static until the pointer or the caret comes. */
export function CardField(props: Props) {
  const { card, field, placeholder } = props;
  const decorations = useFieldDecorations(card, field);
  // Static text and editor get the same object, so content and decorations agree when one replaces
  // the other.
  const shown = { content: fieldValue(card, field), field, placeholder, decorations };
  if (props.isEditable) return <EditableField {...props} shown={shown} />;
  return (
    <div className={classes("card-field", props.className)}>
      <StaticText {...shown} />
    </div>
  );
}
