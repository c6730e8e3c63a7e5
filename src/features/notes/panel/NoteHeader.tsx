/*
 * Draws the row of controls above a note, fitted to where the panel stands. The header looks up
 * the note by its id and hands it to smaller groups: controls for the note itself, buttons that
 * move it between views, and buttons that make new notes or blocks. These groups hold no state;
 * they read queries for access, document kind and research session, and answer a click with an
 * event. A group that does not apply draws nothing, so the header can place it without repeating
 * its conditions.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useSidebar } from "@client/shell/sidebar/Sidebar";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { classes } from "@client/ui/styles/colors";
import type { Paragraph } from "@model/document/paragraph";
import { isSourceContent } from "@model/notes/note-ops";
import { NotesDropdown } from "../list/NotesDropdown";
import { BIBLE_ICON, useDevelopIcon, useNoteKind } from "../note-kinds";
import { NewNoteButton, NoteMenuButton } from "../note-menu";
import { ChecklistRing, Spinner, Title } from "../parts";
import type { ShownId } from "../state";
import { useShownNote } from "./NoteView";

/** Beside the script, as the research note, as one of its materials, or filling a narrow window. */
export type PanelPlace = "side" | "research" | "material" | "narrow";

const Button = (props: { readonly icon: IconId; readonly label: string; readonly onClick: AppEvent }) => (
  <IconButton
    icon={props.icon}
    size={16}
    small
    aria-label={props.label}
    tooltip={{ label: props.label, placement: ":bottom" }}
    onClick={props.onClick}
  />
);

/**
 * The cases are tried in order: a bible note gets just the link to its own place, source content
 * gets nothing, and what remains gets the full set. The queries stand above these returns so that
 * they run in each case.
 */
function NoteControls({ note, isBible }: { readonly note: Paragraph; readonly isBible: boolean }) {
  const { dispatch, text } = useApp();
  const { id } = note;
  const isBusy = useQuery(":paragraph/edit-info", id)?.["ai/research?"];
  const mayWrite = useQuery(":write-access?");
  if (isBible)
    return (
      <Button
        icon={BIBLE_ICON}
        label={text("notes/open-in-bible", "Open in bible")}
        onClick={event(":notes/open-bible-note", { id })}
      />
    );
  if (isSourceContent(note)) return null;
  // The colour picker appears only for a note that already has a colour, and is disabled without
  // write access. A choice without a colour is sent as null. The ring draws nothing for a note
  // without checklist rows, so it needs no condition here.
  return (
    <>
      {isBusy && (
        <span className="note-busy">
          <Spinner size={14} />
          <Icon icon=":phosphor/robot" size={16} noColor />
        </span>
      )}
      <ChecklistRing ids={note["paragraph-order"]} />
      {note.color && (
        <ColorPicker
          color={note.color}
          horizontal
          noneButton
          disabled={!mayWrite}
          onChange={(color) => dispatch(event(":notes/set-color", { "note-id": id, color: color ?? null }))}
        />
      )}
      {note["note-type"] !== ":ai-draft" && <NoteMenuButton id="notes--note-more-btn" note={note} />}
    </>
  );
}

/**
 * Outside research this offers the way into research mode; inside it, the ways out. The note may
 * be undefined, as when footnotes are shown or research has no note open.
 */
function ViewButtons({
  note,
  isResearch,
}: {
  readonly note: Paragraph | undefined;
  readonly isResearch: boolean;
}) {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  // Read into a variable first, because a hook placed behind the && below would be skipped
  // whenever the left side is false.
  const mayReadScript = useQuery(":script-access?");
  // A season outline has none.
  const hasScript = !useQuery(":drafts/bible?") && mayReadScript;
  const icon = useDevelopIcon();
  if (!isResearch) {
    const label = isDocument
      ? text("notes/start-developing", "Start developing")
      : text("notes/fullscreen", "Open fullscreen");
    // An undefined note makes this undefined, which React draws as nothing, just like false.
    const isOffered = note && note["note-type"] !== ":ai-draft";
    return (
      isOffered && (
        <Button icon={icon} label={label} onClick={event(":research-mode/open", { "note-id": note.id })} />
      )
    );
  }
  // A document closes the whole session with one button and has no entry for moving the note to
  // the right side.
  if (isDocument)
    return (
      <Button
        icon=":ui/close"
        label={text("notes/close-all", "Close all")}
        onClick={event(":research-mode/clear-session")}
      />
    );
  // The close button leads back to the script where there is one that may be read, and otherwise
  // to the outline board.
  return (
    <>
      {note && (
        <Button
          icon=":ui/inspector"
          label={text("notes/open-right", "Open in right side")}
          onClick={event(":notes/select", { id: note.id, "right-side?": true })}
        />
      )}
      <Button
        icon=":ui/close"
        label={text("notes/close-fullscreen", "Close fullscreen")}
        onClick={event(hasScript ? ":research-mode/exit" : ":outline/show-board")}
      />
    </>
  );
}

/**
 * Offers to put this note under the block of the note open in research mode, and so depends on
 * that other note having a "card-id".
 */
function SubBlockButton({ note }: { readonly note: Paragraph }) {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  // With no research note the lookup uses an empty id, since the inner query decides only the
  // argument and both hooks must run.
  const cardId = useQuery(":paragraph-raw", useQuery(":research-mode/note-id") ?? "")?.["card-id"];
  // A note that has a "card-id" itself is already a block, so it is left out along with source
  // content and AI drafts.
  if (!isDocument || !cardId || note["card-id"] || isSourceContent(note) || note["note-type"] === ":ai-draft")
    return null;
  const turn = event(":notes/turn-into-sub-beat", { "note-id": note.id, "card-id": cardId });
  return (
    <Button
      icon=":ui/block"
      label={text("notes/turn-into-sub-block", "Turn into sub-block")}
      onClick={turn}
    />
  );
}

export function NoteHeader({ id, place }: { readonly id: ShownId | undefined; readonly place: PanelPlace }) {
  const { text } = useApp();
  const { note, isBible } = useShownNote(id);
  const { icon } = useNoteKind(note);
  const mayWrite = useQuery(":write-access?");
  const isResearch = place === "research";
  // The hook stands left of the && so that it runs in every place, not just in research.
  const isBesidePin = useSidebar("sidebar")?.isFloating && isResearch;
  const isMaterial = place === "material";
  // Closing a material takes that one note out of the session. In the other places it clears the
  // selection, so the side panel, which needs a selected id, goes away.
  const close =
    isMaterial && id
      ? event(":research-mode/remove-from-session", { "note-id": id })
      : event(":notes/select", { id: null });
  // Research has no close button at the start because ViewButtons brings its own at the end. A
  // material and the footnotes get a fixed heading, while other places get a dropdown for
  // switching notes. A material with a note but no title passes "" on, which Title shows as
  // "Untitled".
  return (
    <header className={classes(isBesidePin && "is-beside-pin", isResearch && note && "is-developing")}>
      {!isResearch && (
        <IconButton
          icon=":ui/close"
          size={16}
          small
          aria-label={text("notes/close", "Close note")}
          onClick={close}
        />
      )}
      {isMaterial || id === ":footnote" ? (
        <h2 className="note-heading">
          <Icon icon={note ? icon : ":format/footnote"} size={14} noColor />
          <Title title={note ? (note.title?.t ?? "") : text("footnotes", "Footnotes")} />
        </h2>
      ) : (
        <NotesDropdown location={isResearch ? ":research" : ":left-sidebar"} note={note} />
      )}
      <span className="flex-g1" />
      {note && <NoteControls note={note} isBible={isBible} />}
      {note && <span className="note-rule" />}
      {!isMaterial && <ViewButtons note={note} isResearch={isResearch} />}
      {mayWrite && !isResearch && note && !isBible && <SubBlockButton note={note} />}
      {mayWrite && !isResearch && note && <NewNoteButton isUntitled={isMaterial} />}
    </header>
  );
}
