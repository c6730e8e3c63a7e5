/*
 * Shows a menu button on a card and unfolds further tools beside it while they are in use. Two
 * flags decide this: one follows the pointer and the focus, the other says that the list of
 * assignees is open. Either one keeps the tools drawn, and closing the list clears both.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import type { Paragraph } from "@model/document/paragraph";
import { useRef, useState } from "react";
import { menuOpener } from "../beats/beat-menus";
import { AssigneeList } from "./AssigneeList";
import { CardButton, NoteButton } from "./card-parts";

const SIZE = 14;

/** The menu at a card's top right, which unfolds into more tools under the pointer or the focus. */
export function CardTools({ beat }: { readonly beat: Paragraph }) {
  const { dispatch, text } = useApp();
  // The popover is anchored to the whole frame, which stays mounted while the buttons inside it
  // come and go.
  const frame = useRef<HTMLSpanElement>(null);
  // Leaving with the pointer clears this. On blur it stays true only if the focus moves to another
  // element inside the frame; when the focus goes nowhere, relatedTarget is null, contains gives
  // false and the tools fold.
  const [isReached, setReached] = useState(false);
  const [isAssigning, setAssigning] = useState(false);
  // Moving from the button to the list may take the pointer out of the frame, so an open list has
  // to hold the tools open by itself.
  const isActive = isReached || isAssigning;
  // Clearing isAssigning alone would leave the tools unfolded if isReached was still true from the
  // press that opened the list.
  const stopAssigning = () => {
    setAssigning(false);
    setReached(false);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the focus unfolds it as the pointer does
    <span
      ref={frame}
      className={classes("card-tools", isActive && "is-active")}
      onMouseEnter={() => setReached(true)}
      onMouseLeave={() => setReached(false)}
      onFocus={() => setReached(true)}
      onBlur={({ currentTarget, relatedTarget }) => setReached(currentTarget.contains(relatedTarget))}
    >
      {isActive && (
        <span className="more-tools">
          <NoteButton card={beat} size={SIZE} />
          <CardButton
            icon=":beats/hash"
            size={SIZE}
            label={text("board/add-tags", "Add tags")}
            onClick={event(":cards/open-autocompleter", { "paragraph-id": beat.id })}
          />
          <CardButton
            icon=":ui/users"
            size={SIZE}
            label={text("board/add-assignee", "Add assignee")}
            active={isAssigning}
            onClick={() => setAssigning(true)}
          />
          <CardButton
            icon=":ui/status_spinner"
            size={SIZE}
            label={text("board/set-status", "Set status")}
            aria-haspopup="menu"
            onClick={menuOpener(dispatch, beat.id, ":status")}
          />
        </span>
      )}
      <CardButton
        icon=":ui/more"
        size={SIZE}
        label={text("board/beat-menu", "Beat menu")}
        hasTooltip={false}
        aria-haspopup="menu"
        onClick={menuOpener(dispatch, beat.id, ":card")}
      />
      {isAssigning && (
        <Popover
          open
          anchor={frame}
          anchorCorner="bottom right"
          popoverCorner="top left"
          shadowEvent={stopAssigning}
          autoFlip
        >
          <AssigneeList beatId={beat.id} onClose={stopAssigning} />
        </Popover>
      )}
    </span>
  );
}
