/*
 * Renders the outline as a continuous sheet that can be edited in place. Known episodes come first
 * as read-only cards, then the beats of the open outline in their order. A beat draws its act and
 * sequence names above its card when it carries them, and counts as open while the focus is in it
 * and the outline is editable. Typing, adding and dragging dispatch events; the drop places, the
 * dragged card and the focus come back through queries, so the components hold no state of their
 * own.
 */
import { event } from "@client/core/loop/events";
import { resting } from "@client/core/views/resting";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { useKeptPlace, usePlaceName } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { startsAct } from "@model/outline/cards";
import type { Episode } from "@model/outline/season";
import type { DragEvent } from "react";
import { menuOpener } from "../beats/beat-menus";
import { CardField } from "../cards/CardField";
import { cardElementId } from "../cards/card-events";
import { CardButton, Cast, DropGap, Strips, useLinked, useWriterFollows } from "../cards/card-parts";
import { NameInput } from "../cards/NameInput";
import { useFirstScreen } from "../cards/use-first-screen";
import { carry, dropZone, KIND_TYPE } from "../drags";
import { nameFieldId } from "../edits";

type Shown = { readonly beat: Paragraph; readonly isEditable: boolean };

/**
 * The act's name is kept on the beat that starts the act, so the field and the drops here all work
 * with that beat's id.
 */
function ActHeading({ beat, isEditable }: Shown) {
  const { dispatch, text } = useApp();
  const isDropPlace = useQuery(":outline/drop-place?", ":title", beat.id);
  // The heading is a drop zone apart from the card's. The added flags tell a drop on the act's
  // title from one on the beat, though both name the same beat; the query above asks for ":title"
  // for the same reason.
  const drops = dropZone(
    dispatch,
    "beat",
    event(":board/drag-beat-over", { "target-id": beat.id, "act-title?": true }),
    event(":board/drop-beat", { "to-id": beat.id, "new-column?": true }),
  );
  // Where editing isn't allowed, false is spread, which adds no handlers, so nothing can be
  // dropped here.
  return (
    <div {...(isEditable && drops)}>
      <NameInput
        id={nameFieldId("act", beat.id)}
        className="treatment-act"
        value={beat["act-name"] ?? ""}
        placeholder={text("board/unnamed-act", "Unnamed act")}
        isEditable={isEditable}
        cardId={beat.id}
        change={(name) => event(":outline/set-act-name", { "beat-id": beat.id, "act-name": name })}
      />
      <DropGap isOpen={isDropPlace} />
    </div>
  );
}

/**
 * The buttons of an editable card. The one that closes it just takes the focus away, since being
 * open is nothing but having the focus.
 */
function Controls({ id, isOpen }: { readonly id: ParagraphId; readonly isOpen: boolean }) {
  const { dispatch, text } = useApp();
  return (
    <span className="treatment-controls">
      <CardButton
        icon=":beats/hash"
        size={14}
        label={text("board/add-tags", "Add tags")}
        hasTooltip={false}
        onClick={event(":cards/open-autocompleter", { "paragraph-id": id })}
      />
      <CardButton
        icon=":ui/more"
        size={14}
        label={text("board/beat-menu", "Beat menu")}
        hasTooltip={false}
        aria-haspopup="menu"
        onClick={menuOpener(dispatch, id, ":treatment")}
      />
      {isOpen && (
        <CardButton
          icon=":caret/down"
          label={text("board/close-card", "Close card")}
          hasTooltip={false}
          onClick={event(":focus/blur")}
        />
      )}
    </span>
  );
}

/**
 * Used both for beats of this outline and for those of other episodes, which pass false for
 * editing and opening and so get neither controls nor dragging.
 */
function Card({ beat, isEditable, isOpen }: Shown & { readonly isOpen: boolean }) {
  const { dispatch, text } = useApp();
  const { hues, characters } = useLinked(beat);
  const isDragged = useQuery(":outline/dragged?", ":beats", beat.id);
  // The element being dragged is the narrow handle. Its parent, the card, is given to carry, and
  // the kind is written into the drag data so a drop zone can tell a beat from other things.
  const start = (drag: DragEvent) => {
    drag.dataTransfer.setData(KIND_TYPE, "beat");
    carry(drag, drag.currentTarget.parentElement ? [drag.currentTarget.parentElement] : []);
    dispatch(event(":board/drag-beat", { "beat-id": beat.id }));
  };
  // A closed card without text is collapsed; text made of spaces counts as none. An editable card
  // keeps its text field even then, so there is something to click into, while a read-only one
  // leaves it out.
  const isCollapsed = !isOpen && !beat.content?.t.trim();
  const field = { card: beat, isEditable };
  return (
    <article
      className={classes(
        "treatment-card",
        isOpen && "is-open",
        isCollapsed && "is-collapsed",
        isDragged && "is-faded",
      )}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: dragging is the pointer's way */}
      <div className="treatment-handle" draggable={isEditable} onDragStart={start}>
        <Strips hues={hues} />
      </div>
      <header>
        <CardField
          {...field}
          field=":title"
          className="treatment-title"
          placeholder={beat.role || text("board/untitled-beat", "Untitled beat")}
        />
        <Cast characters={characters} />
        {isEditable && <Controls id={beat.id} isOpen={isOpen} />}
      </header>
      {(isEditable || !isCollapsed) && (
        <CardField
          {...field}
          field=":content"
          className="treatment-text"
          placeholder={text("board/start-writing", "Start writing here...")}
        />
      )}
    </article>
  );
}

/**
 * One beat with what surrounds it. It is given an id instead of the beat, so it reads its own
 * paragraph, and a changed order needs no more than a new list of ids.
 */
const TreatmentBeat = resting<{ readonly id: ParagraphId }>(function TreatmentBeat({ id, viewRef }) {
  const { dispatch, text } = useApp();
  const beat = useQuery(":paragraph-raw", id);
  const isEditable = useQuery(":outline/editable?");
  // The focus alone isn't enough: in a read-only outline no card opens, and the close and add
  // buttons stay away.
  const isOpen = Boolean(useQuery(":focus-pos", id)) && isEditable;
  const isDropPlace = useQuery(":outline/drop-place?", ":card", id);
  useWriterFollows(id, isOpen);
  // A beat may be gone while its id is still in the list. The return stands below the hooks
  // because React needs the same hooks to run on each render.
  if (!beat) return null;
  const drops = dropZone(
    dispatch,
    "beat",
    event(":board/drag-beat-over", { "target-id": id }),
    event(":board/drop-beat", { "to-id": id }),
  );
  // The act's heading stands outside the beat's element. Inside it, a drag over the title would
  // also reach the handlers of the card's drop zone.
  return (
    <>
      {startsAct(beat) && <ActHeading beat={beat} isEditable={isEditable} />}
      <div ref={viewRef} id={cardElementId(id)} className="treatment-beat" {...(isEditable && drops)}>
        {beat.sequence && (
          <NameInput
            id={nameFieldId("sequence", id)}
            className="treatment-sequence"
            value={beat.sequence.name ?? ""}
            placeholder={text("board/new-sequence", "New sequence")}
            isEditable={isEditable}
            cardId={id}
            change={(name) => event(":outline/set-sequence-name", { "beat-id": id, "sequence-name": name })}
          />
        )}
        <Card beat={beat} isEditable={isEditable} isOpen={isOpen} />
        {isOpen && (
          <div className="treatment-add">
            <SecondaryButton
              small
              transparent
              icon=":ui/plus"
              onClick={event(":outline/add-beat", { "beat-id": id, "close?": true })}
            >
              {text("board/add-beat", "Add beat")}
            </SecondaryButton>
          </div>
        )}
        <DropGap isOpen={isDropPlace} />
      </div>
    </>
  );
});

/**
 * Draws the beats straight from the episode's data rather than by id, as they belong to another
 * draft. There are no drop zones or name fields here.
 */
function RemoteEpisode({ episode }: { readonly episode: Episode }) {
  const { text } = useApp();
  return (
    <section>
      <h2 className="treatment-act">{episode.title || text("untitled", "Untitled")}</h2>
      {episode.beats.map((beat) => (
        <Card key={beat.id} beat={beat} isEditable={false} isOpen={false} />
      ))}
    </section>
  );
}

/** The outline as one sheet of prose. */
export function Treatment() {
  // The same name goes to the first-screen hook and to the kept place, so both refer to one
  // remembered position.
  const placeName = usePlaceName("outline");
  // The list drawn below is the one this hook returns, not the query's own order, so anything that
  // needs the complete order has to ask the query.
  const ids = useFirstScreen(useQuery(":outline/beat-order"), placeName);
  const episodes = useQuery(":outline/known-episodes") ?? [];
  // Undefined while there is no layout; the sheet then gets no width of its own and follows its
  // styles.
  const width = useQuery(":page/layout")?.page.width;
  // The selector has to match the class on the beat's element. Cards of other episodes lack that
  // class and can't serve as the kept place.
  return (
    <div ref={useKeptPlace(placeName, ".treatment-beat")} className="treatment">
      <div id="treatment-page" style={{ width }}>
        {episodes.map((episode) => (
          <RemoteEpisode key={episode["draft-id"]} episode={episode} />
        ))}
        {ids.map((id) => (
          <TreatmentBeat key={id} id={id} />
        ))}
      </div>
    </div>
  );
}
