/*
 * Draws one beat as a card and turns clicks, keys and drags on it into events. BeatCard asks for
 * the beat and settles whether it may be edited, matches the highlights and is open; the parts
 * below it receive these answers as props and query just what they need besides. The outer element
 * takes drops and Shift clicks, while the paper inside it starts drags and opens the card.
 * Dragging a sequence depends on the class names in the rendered elements, as the cards are
 * gathered from there.
 */
import { event } from "@client/core/loop/events";
import { resting } from "@client/core/views/resting";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { nameOf } from "@model/data";
import type { DraftId, Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { pendingChange, startsAct } from "@model/outline/cards";
import { type DragEvent, type KeyboardEvent, type MouseEvent, useRef, useState } from "react";
import { kindIcon, menuOpener } from "../beats/beat-menus";
import { isSingledOut } from "../board/shown-beats";
import { carry, dropZone, KIND_TYPE } from "../drags";
import { nameFieldId } from "../edits";
import { MoveButton, MoveSlot } from "../season/move-controls";
import { CardComments } from "./CardComments";
import { CardField } from "./CardField";
import { CardTools } from "./CardTools";
import { cardElementId } from "./card-events";
import {
  CardButton,
  DropGap,
  ElementRow,
  HiddenBeats,
  hueStyle,
  ImagesButton,
  NoteButton,
  StatusRow,
  Strips,
  SuggestionButtons,
  useLinked,
  useWriterFollows,
} from "./card-parts";
import { NameInput } from "./NameInput";
import { pictureIds } from "./picture-events";

type Props = {
  readonly id: ParagraphId;
  readonly columnIndex?: number | undefined;
  readonly isInInbox?: boolean | undefined;
  readonly isSelected?: boolean | undefined;
  /** The script of an episode that holds the beat; here it can only be read. */
  readonly draftId?: DraftId | undefined;
};

/**
 * What the parts of a card share once the beat is known to exist. The flags are final: isOpen
 * already takes the highlights into account, and isEditable is false for a beat from an episode's
 * script.
 */
type Shown = Props & { readonly beat: Paragraph; readonly isEditable: boolean; readonly isOpen: boolean };

/**
 * Collects through hooks what the board's own code reads from the state, so that cards and
 * selection follow the same test.
 */
function useMatches(beat: Paragraph | undefined): boolean {
  const settings = useQuery(":board/settings");
  const filter = useQuery(":cards/filter-ids");
  const me = useQuery(":current-account")?.id;
  const isDocument = useQuery(":plumetta?");
  return isSingledOut(beat, { settings, filter, me, isDocument });
}

/** The cards of a sequence, from its first on. */
function sequenceCards(first: Element | null): readonly Element[] {
  const cards: Element[] = [];
  // Walks the siblings until the next view with a sequence header. With headers on A and C in the
  // list A B C D, starting at A collects the cards of A and B. A null start gives an empty list.
  for (let item = first; item; item = item.nextElementSibling) {
    // The first view has a header itself, which must not end the walk at once.
    if (item !== first && item.querySelector(".sequence-header")) break;
    cards.push(...item.querySelectorAll(".beat-card"));
  }
  return cards;
}

function SequenceHeader({ beat, isEditable }: Shown) {
  const { dispatch, text } = useApp();
  const start = (drag: DragEvent) => {
    // Keeps a draggable ancestor from taking this for the start of its own drag.
    drag.stopPropagation();
    drag.dataTransfer.setData(KIND_TYPE, "beat");
    // The handle sits outside the paper, so the way to the cards leads up to the enclosing view
    // and along its siblings.
    carry(drag, sequenceCards(drag.currentTarget.closest(".beat-view")));
    dispatch(event(":board/drag-beat", { "beat-id": beat.id, "sequence?": true }));
  };
  return (
    <div className="sequence-header">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: dragging is the pointer's way */}
      <span className="sequence-handle" draggable={isEditable} onDragStart={start}>
        <Icon icon=":phosphor/dots-six-vertical" size={14} noColor />
      </span>
      <NameInput
        id={nameFieldId("sequence", beat.id)}
        value={beat.sequence?.name ?? ""}
        placeholder={text("board/new-sequence", "New sequence")}
        isEditable={isEditable}
        cardId={beat.id}
        change={(name) => event(":outline/set-sequence-name", { "beat-id": beat.id, "sequence-name": name })}
      />
    </div>
  );
}

/**
 * A pending suggestion comes before the kind, so a suggested beat has no menu for changing it.
 * Without a kind there is just a plain icon.
 */
function KindMark({ beat, isEditable }: Shown) {
  const { dispatch, text } = useApp();
  const kind = useHeadingKind(beat.id);
  if (pendingChange(beat))
    return <Icon icon=":ui/sparkle" size={16} noColor className="card-kind is-suggested" />;
  if (!kind) return <Icon icon=":beats/beat" size={16} noColor className="card-kind" />;
  return (
    <CardButton
      icon={kindIcon(kind)}
      className="card-kind"
      label={text("board/change-element", "Change element")}
      hasTooltip={false}
      disabled={!isEditable}
      aria-haspopup="menu"
      onClick={menuOpener(dispatch, beat.id, ":kind")}
    />
  );
}

/** In a document, the kind of the paragraph that the beat heads. */
export function useHeadingKind(beatId: ParagraphId) {
  const isDocument = useQuery(":plumetta?");
  const linkedId = useQuery(":outline/linked-id", beatId);
  // Hooks cannot be skipped, so an empty id is asked for when there is no heading to look up.
  return useQuery(":paragraph/kind", (isDocument && linkedId) || "");
}

/**
 * The title can be edited only in an open card; elsewhere it is a heading, and a closed card also
 * offers the full title as a tooltip.
 */
function Title({ beat, isEditable, isOpen, isInInbox }: Shown) {
  const { text } = useApp();
  const { id, role, title } = beat;
  // Whoever has emptied the role may be about to type another one.
  const [isNamingRole, setIsNamingRole] = useState(false);
  // A beat without a title shows its role in the title's place. That is why the separate line for
  // the role below needs a title: otherwise the role would appear twice.
  const placeholder = role || text("board/untitled-beat", "Untitled beat");
  // An emptied name removes the role instead of storing an empty one.
  const setRole = (name: string) =>
    name
      ? event(":outline.beats/set-role", { "beat-id": id, "role-name": name })
      : event(":outline.beats/clear-role", { "beat-id": id });
  return (
    <div className="card-heading" title={isOpen ? undefined : title?.t}>
      {isOpen && isEditable ? (
        <CardField
          card={beat}
          field=":title"
          className="card-title"
          placeholder={placeholder}
          isEditable
          isInInbox={isInInbox}
        />
      ) : (
        <h3 className={classes("card-title", !title?.t && "is-placeholder", beat.del && "strike")}>
          {title?.t ? <RichTextLine value={title} /> : placeholder}
        </h3>
      )}
      {(role || isNamingRole) && title?.t && isOpen && (
        <NameInput
          className="card-role"
          value={role ?? ""}
          placeholder={text("board/role", "Structure role")}
          isEditable={isEditable}
          cardId={id}
          change={setRole}
          onFocusChange={setIsNamingRole}
        />
      )}
      {role && title?.t && !isOpen && <p className="card-role">{role}</p>}
    </div>
  );
}

/**
 * A beat from an episode's script gets no comments, pictures or note here, but in a season it can
 * be moved, as can one in the inbox. The pictures button also shows to a reader if there are
 * pictures to see.
 */
function Footer({ beat, isEditable, isInInbox, draftId, columnIndex }: Shown) {
  const { dispatch, text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const isSeason = useQuery(":drafts/bible?");
  const isReview = useQuery(":review?");
  const isDraft = useQuery(":topic/draft?");
  // New comments need a draft or a review as well as the general permission. Without them the
  // comments are told that they stand alone.
  const takesComments = useQuery(":comments/takes-new?") && (isDraft || isReview);
  const mayReadScript = useQuery(":script-access?");
  const isKey = Boolean(beat["key-beat?"]);
  // Clicks on the buttons bubble up to here with another target, so just the bare area of the
  // footer closes the card.
  const close = ({ target, currentTarget }: MouseEvent) =>
    target === currentTarget && dispatch(event(":board/close-card", { "card-id": beat.id }));
  return (
    // biome-ignore lint/a11y: the button in the header closes it too
    <footer onClick={close}>
      {isSeason && (draftId || isInInbox) && (
        <MoveButton beatId={beat.id} draftId={draftId} columnIndex={columnIndex} />
      )}
      {!draftId && <CardComments beatId={beat.id} isAlone={!takesComments} />}
      {!draftId && (isEditable || isReview || pictureIds(beat).length > 0) && <ImagesButton card={beat} />}
      {!draftId && <NoteButton card={beat} />}
      {!isInInbox && (
        <span className="card-ways">
          {!isSeason && !isReview && mayReadScript && (
            <CardButton
              icon=":ui/target-bold"
              label={text("board/open-in-script", "Open beat in script")}
              onClick={event(":outline/jump-to-beat-in-script", { "beat-id": beat.id })}
            />
          )}
          {!isDocument && (
            <CardButton
              icon={isKey ? ":ui/star-fill" : ":ui/star"}
              color={isKey ? ":primary" : undefined}
              label={text("board/star", "Star beat")}
              disabled={!isEditable}
              onClick={event(":outline.beats/toggle-key-beat", { "beat-id": beat.id })}
            />
          )}
        </span>
      )}
    </footer>
  );
}

function Actions({ beat, isEditable, isOpen }: Shown) {
  const { text } = useApp();
  // For an editor the buttons for the suggestion replace both the tools and the caret. A reader
  // keeps the caret and can still open the card.
  if (isEditable && pendingChange(beat)) return <SuggestionButtons beatId={beat.id} />;
  return (
    <>
      {isEditable && <CardTools beat={beat} />}
      <CardButton
        icon={isOpen ? ":caret/down" : ":caret/right"}
        className="card-caret"
        label={isOpen ? text("board/close-card", "Close card") : text("board/open-card", "Open card")}
        hasTooltip={false}
        onClick={event(isOpen ? ":board/close-card" : ":outline/open-card", { "card-id": beat.id })}
      />
    </>
  );
}

/**
 * The order decides when several marks are set: a beat that was both added and removed shows as
 * removed.
 */
const changeClass = (beat: Paragraph) =>
  beat.del ? "is-removed" : beat.ins ? "is-added" : beat["edited?"] && "is-edited";

/**
 * The visible card. One that does not match the highlights is faded and loses its strips and
 * actions. Marks for changes show to readers alone, while pending suggestions show to editors too.
 */
function Paper(props: Shown & { readonly matches: boolean }) {
  const { beat, isEditable, isOpen, isInInbox, isSelected, matches } = props;
  const { id } = beat;
  const { dispatch, text } = useApp();
  const paper = useRef<HTMLElement>(null);
  const linked = useLinked(beat);
  const settings = useQuery(":board/settings");
  const isDragged = useQuery(":outline/dragged?", ":beats", id);
  // Without a note the comparison is with false. Otherwise an unset setting would equal a missing
  // note id, and cards without a note would look as if theirs were open.
  const hasOpenNote = useQuery(":ui/setting-value", ":notes/selected") === (beat["note-id"] ?? false);
  // The inner query runs even if the beat has no linked paragraph; the empty id keeps the number
  // of hooks the same.
  const wasMoved = useQuery(":merge/change-kind", useQuery(":outline/linked-id", id) ?? "") === ":move";
  const change = pendingChange(beat);

  // An open card is not draggable itself, but its grab strip is. A drag from there bubbles up to
  // this handler, where currentTarget is still the whole card.
  const start = (drag: DragEvent) => {
    // Text that is dragged inside an open card is no card.
    if (!(drag.target instanceof HTMLElement) || !drag.target.draggable) return;
    drag.stopPropagation();
    drag.dataTransfer.setData(KIND_TYPE, "beat");
    // A selected card shows the whole selection being carried, in line with what the drag event's
    // handler puts into the drag.
    carry(drag, isSelected ? [...document.querySelectorAll(".beat-card.is-selected")] : [drag.currentTarget]);
    dispatch(event(":board/drag-beat", { "beat-id": id }));
  };
  // A click opens a closed card, with Alt on its note. An open one closes by its title for readers
  // only, since for an editor the title is a text field.
  const click = ({ target, shiftKey, altKey }: MouseEvent) => {
    // React also passes up clicks from elements that are rendered elsewhere in the page, such as a
    // menu, and those must not open the card. Shift belongs to selecting, which the outer element
    // handles.
    if (!paper.current?.contains(target as Node) || shiftKey) return;
    if (!isOpen)
      dispatch(event(altKey ? ":outline/open-card-note" : ":outline/open-card", { "card-id": id }));
    else if (!isEditable && (target as Element).closest(".card-title"))
      dispatch(event(":board/close-card", { "card-id": id }));
  };
  const openByKey = (key: KeyboardEvent) => {
    // Enter counts only when the card itself has the focus, so that pressing it on a button inside
    // does not open the card as well.
    if (key.key !== "Enter" || key.target !== key.currentTarget) return;
    key.preventDefault();
    dispatch(event(":outline/open-card", { "card-id": id }));
  };

  // A closed card is a tab stop and can be dragged from anywhere on it. Once open it is neither,
  // which leaves focus and text selection to its fields. The status row also shows on matching
  // cards while the writer's own beats are highlighted.
  return (
    <article
      ref={paper}
      tabIndex={isOpen ? undefined : 0}
      aria-label={nameOfBeat(beat) || text("board/untitled-beat", "Untitled beat")}
      className={classes(
        "beat-card",
        isOpen && "is-open",
        isEditable && "is-editable",
        isSelected && "is-selected",
        hasOpenNote && "has-open-note",
        (isDragged || !matches) && "is-faded",
        change && `is-suggested is-${nameOf(change)}`,
        !isEditable && (changeClass(beat) || (wasMoved && "is-moved")),
      )}
      style={hueStyle(linked.hues[0])}
      draggable={isEditable && !isOpen}
      onDragStart={start}
      onClick={click}
      onKeyDown={openByKey}
      onContextMenu={isEditable ? menuOpener(dispatch, id, ":card") : undefined}
    >
      {matches && <Strips hues={linked.hues} />}
      {isOpen && isEditable && <div className="card-grab" draggable />}
      <header>
        {!isInInbox && <KindMark {...props} />}
        <Title {...props} />
        {matches && <Actions {...props} />}
      </header>
      {(isOpen || settings?.["show-statuses?"] || (settings?.["my-beats?"] && matches)) && (
        <StatusRow beat={beat} />
      )}
      {isOpen && (
        <CardField
          card={beat}
          field=":content"
          className="card-synopsis"
          placeholder={text("board/synopsis", "Synopsis...")}
          isEditable={isEditable}
          isInInbox={isInInbox}
        />
      )}
      {(isOpen || settings?.["show-elements?"]) && <ElementRow {...linked} />}
      {isOpen && <Footer {...props} />}
      {!isOpen && settings?.["show-comments?"] && <CardComments beatId={id} isAlone />}
    </article>
  );
}

/**
 * The gap under a card, where a press adds a beat. While the caret is in the open card, a labelled
 * button takes its place.
 */
function AddBelow({ beat, isOpen, isInInbox }: Shown) {
  const { dispatch, text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const hasCaret = Boolean(useQuery(":focus-pos", beat.id));
  const label = text("board/add-beat", "Add beat");
  // Shared by the press and the button. The button's click handler serves the keyboard, which
  // sends no mouse press.
  const add = event(":outline/add-beat", {
    "beat-id": beat.id,
    "close?": true,
    "inbox?": isInInbox,
    "scene-kind": isDocument ? ":heading-2" : null,
  });
  // On the press: by the release the caret has left the card, and the button with it.
  const press = (down: MouseEvent) => {
    // Preventing the default keeps the press from moving the focus out of the card before the
    // event is handled.
    down.preventDefault();
    down.stopPropagation();
    // The gap is still under the pointer at the second half of a double click.
    if (down.button === 0 && down.detail < 2) dispatch(add);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Shift+Enter adds a beat too
    <div className={isOpen && hasCaret ? "add-beat" : "add-below"} title={label} onMouseDown={press}>
      {isOpen && hasCaret && (
        <SecondaryButton small transparent icon=":ui/plus" onClick={add}>
          {label}
        </SecondaryButton>
      )}
    </div>
  );
}

/** A beat on the board or in the inbox. It asks for itself, so a letter redraws it alone. */
export const BeatCard = resting<Props>(function BeatCard({ viewRef, ...props }) {
  const { id, draftId, isInInbox, columnIndex } = props;
  const { dispatch } = useApp();
  const beat = useQuery(":cards/known", id, draftId);
  const info = useQuery(":paragraph/edit-info", id);
  // The outline may be editable while this beat is not, because it belongs to an episode's script.
  const isEditable = useQuery(":outline/editable?") && !draftId;
  const isDropPlace = useQuery(":outline/drop-place?", ":card", id);
  // Asks for the kind of the thing filtered by, with an empty id if there is no filter.
  const filterKind = useQuery(":paragraph/kind", useQuery(":cards/filter-id") ?? "");
  const kind = useHeadingKind(id);
  // Whoever writes in a card, such as a new one, or on it, sees it whatever the board highlights.
  const hasCaret = Boolean(useQuery(":focus-pos", id));
  const hasOpenComments = useQuery(":comments/paragraph-open?", id) === true;
  useWriterFollows(id, hasCaret);
  const matches = useMatches(beat) || hasCaret || hasOpenComments;
  // Cards that do not match are normally just faded, but a filter by plot takes them off the
  // board. The return stands after the last hook, so a beat that appears or vanishes does not
  // change their number.
  if (!beat || (!matches && filterKind === ":outline/plot")) return null;

  // A card that was opened in another place stays closed here, and one that stops matching closes
  // until it matches again.
  const isOpen = Boolean(info?.["card-open?"]) && info?.["editing-in"] === ":board" && matches;
  // A selected card that no longer matches loses its mark, just as the state's list of selected
  // beats leaves it out.
  const shown = { ...props, beat, isEditable, isOpen, isSelected: props.isSelected && matches };
  // Both events name this card as the target. The inbox flag goes along with the drop, so that a
  // beat dropped on a card in the inbox stays in the inbox.
  const drops = dropZone(
    dispatch,
    "beat",
    event(":board/drag-beat-over", { "target-id": id }),
    event(":board/drop-beat", { "to-id": id, "inbox?": isInInbox }),
  );
  // Runs on release, for closed cards on the board. Alt asks for the sub-beats too, which the
  // handler grants only in the document flavour.
  const select = ({ shiftKey, altKey }: MouseEvent) => {
    if (shiftKey && !isInInbox && !isOpen)
      dispatch(event(":board/select", { "beat-id": id, "with-sub-beats?": altKey }));
  };
  // The classes beat-view and sequence-header are what sequenceCards searches for, and the views
  // have to stay siblings for its walk to work.
  return (
    <div
      ref={viewRef}
      id={cardElementId(id)}
      className="beat-view"
      data-kind={kind}
      {...(isEditable && { ...drops, onMouseUp: select })}
    >
      {draftId && startsAct(beat) && (
        <div className="sequence-header">
          <Icon icon=":phosphor/columns" size={14} noColor />
          {beat["act-name"]}
        </div>
      )}
      {beat.sequence && !isInInbox && <SequenceHeader {...shown} />}
      <Paper {...shown} matches={matches} />
      <HiddenBeats under={id} />
      {isEditable ? <AddBelow {...shown} /> : <div className="card-space" />}
      <DropGap isOpen={isDropPlace} />
      {!isInInbox && <MoveSlot beatId={id} draftId={draftId} columnIndex={columnIndex} />}
    </div>
  );
});
