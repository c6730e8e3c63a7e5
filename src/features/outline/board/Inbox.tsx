/*
 * Draws the panel from query answers and sends what happens in it as events, without keeping state
 * of its own. The open flag lives in the board's edit state: the header button asks for it to be
 * flipped, and the query brings the new value back. The drop zone covers the whole section, so a
 * folded panel takes beats too.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { CountBubble } from "@client/ui/displays/small-views";
import { Icon } from "@client/ui/icons/Icon";
import { BeatCard } from "../cards/BeatCard";
import { CardButton, DropGap } from "../cards/card-parts";
import { dropZone } from "../drags";

/** The beats that have no place in the script yet. It floats over the board and folds down to its header. */
export function Inbox() {
  const { dispatch, text } = useApp();
  const ids = useQuery(":outline/inbox-order");
  const isOpen = Boolean(useQuery(":board/inbox-open?"));
  const isEditable = useQuery(":outline/editable?");
  const isDropPlace = useQuery(":outline/drop-place?", ":inbox", null);
  // An empty panel is still useful to an editor as a place to drop beats, but not to a reader. The
  // return comes after the last hook, because React needs the same hooks on each render.
  if (!isEditable && ids.length === 0) return null;
  const title = text("inbox", "Inbox");
  // Neither event names a card, so the drop handler puts the beat after the last one in the inbox.
  const drops = dropZone(
    dispatch,
    "beat",
    event(":board/drag-beat-over", { "inbox?": true }),
    event(":board/drop-beat", { "inbox?": true }),
  );
  return (
    <section className="board-inbox" aria-label={title} data-open={isOpen} {...(isEditable && drops)}>
      <header>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => dispatch(event(":board/toggle-inbox-panel"))}
        >
          <Icon icon=":beats/inbox" size={16} color=":muted" />
          {title}
          {ids.length > 0 && <CountBubble count={ids.length} color=":gray" />}
          <Icon icon={isOpen ? ":caret/down" : ":caret/up"} size={14} color=":muted" className="ml-auto" />
        </button>
        {isEditable && (
          <CardButton
            icon=":ui/plus"
            label={text("board/add-to-inbox", "Add beat to inbox")}
            onClick={event(":outline/add-beat", { "beat-id": ids.at(-1), "inbox?": true })}
          />
        )}
      </header>
      <div className="inbox-beats">
        {isOpen && ids.map((id) => <BeatCard key={id} id={id} isInInbox />)}
        {isOpen && ids.length === 0 && (
          <p className="inbox-empty">
            {text("board/inbox-empty", "What has no place in the text yet waits here.")}
          </p>
        )}
        <DropGap isOpen={isDropPlace} />
      </div>
    </section>
  );
}
