/*
 * Builds the panel around a note or the footnotes: header, scrolling contents, and tools at the
 * foot while the caret is in the note. The id decides what the contents hold, and the place
 * decides which parts surround them. The scroll position is kept under a name made from the id,
 * and the row that was left is reported for notes with a UUID. The side panel wraps the same view
 * with an edge that can be dragged to resize it.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { TextFormatBubble } from "@client/editing/toolbar/TextFormatBubble";
import { surfaceStyle } from "@client/page/paragraphs/paragraph-box";
import type { Surface } from "@client/page/queries";
import { SelectionKeys } from "@client/selection/SelectionKeys";
import { useKeptPlace, usePlaceName } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { isUuid } from "@model/data";
import { type ReactNode, useCallback } from "react";
import { Backlinks } from "../backlinks/Backlinks";
import { FootnotesView } from "../footnotes/FootnotesView";
import type { ShownId } from "../state";
import { NoteHeader, type PanelPlace } from "./NoteHeader";
import { NoteTools } from "./NoteTools";
import { NoteTitle, NoteView, useShownNote } from "./NoteView";

/** What the page provides for every text, while the page itself is away. */
export const PageStandIn = () => (
  <>
    <SelectionKeys />
    <TextFormatBubble />
  </>
);

const SMALLEST_TEXT = 13;

/** The page shrinks with its room, but a note beside it wraps its lines and so can stay readable. */
function readable(surface: Surface): Surface {
  // The factor never falls below 1, so text is enlarged but not shrunk. Size 10 with line height
  // 16 gives 1.3, thus 13 and 20.8; size 16 stays as it is. Both values take the same factor to
  // keep their proportion.
  const factor = Math.max(1, SMALLEST_TEXT / surface.fontSize);
  return { ...surface, fontSize: surface.fontSize * factor, lineHeight: surface.lineHeight * factor };
}

/**
 * Matches elements with an id directly inside a note paragraph; the kept place is measured by
 * these rows.
 */
const NOTE_ROWS = ".note-paragraph > [id]";

type Props = {
  readonly id: ShownId | undefined;
  readonly place: PanelPlace;
  /** Stands there without a note. */
  readonly children?: ReactNode;
};

export function NotePanel({ id, place, children }: Props) {
  const { dispatch, text } = useApp();
  // A row "pabc" is reported as "abc", and an empty row as null. The footnotes and an empty panel
  // have no UUID and report nothing. The callback changes with the id, so a row is always reported
  // for the note it was made for.
  const leave = useCallback(
    (row = "") => {
      // The rows are called "p" with the id.
      if (isUuid(id)) dispatch(event(":notes/left-at", { id, "paragraph-id": row.slice(1) || null }));
    },
    [dispatch, id],
  );
  const { note, isBible, isLocked } = useShownNote(id);
  const surface = useQuery(":page/surface");
  const fontClass = useQuery(":layout/font-class");
  const hasCaret = useQuery(":tfm/container-id") === id;
  const isNarrow = place === "narrow";
  const label = id === ":footnote" ? text("footnotes", "Footnotes") : note?.title?.t || text("note", "Note");
  // The key makes React build the contents anew for another id, so one note's scrolling element is
  // not reused for the next. A narrow panel leaves out header and title, and children appear only
  // when there is no id.
  return (
    <section id={id && `${id}-editor`} className={`note-panel is-${place}`} aria-label={label}>
      {!isNarrow && <NoteHeader id={id} place={place} />}
      <div
        key={id}
        ref={useKeptPlace(usePlaceName(id ?? "note"), NOTE_ROWS, leave)}
        id={place === "material" ? undefined : "note-contents"}
        className={classes(
          "note-contents",
          surface.isDocument ? fontClass : "script-Inter is-beside-screenplay",
        )}
        style={surfaceStyle(readable(surface))}
      >
        {id && !isNarrow && <NoteTitle id={id} />}
        {id === ":footnote" && <FootnotesView />}
        {note && <Backlinks note={note} />}
        {note && <NoteView note={note} isBible={isBible} isLocked={isLocked} />}
        {!id && children}
      </div>
      {note && hasCaret && !isLocked && <NoteTools note={note} isNarrow={isNarrow} />}
    </section>
  );
}

export function SidePanel() {
  const { dispatch } = useApp();
  const id = useQuery(":notes/selected");
  const isBoardShown = useQuery(":ui/toggled?", ":outline/board?");
  // Both queries come before this return, as the order of hooks must not depend on a selection.
  if (!id) return null;
  return (
    <>
      <div
        className="note-edge"
        onPointerDown={(press) => {
          press.preventDefault();
          // With the pointer captured, moves still reach this thin edge after the pointer has left
          // it. Capture also ends on release or cancel, so onLostPointerCapture is the one place
          // that stops the resizing.
          press.currentTarget.setPointerCapture(press.pointerId);
          dispatch(event(":notes/resize-start", { x: press.clientX }));
        }}
        onPointerMove={({ buttons, clientX: x }) => buttons > 0 && dispatch(event(":notes/resizing", { x }))}
        onLostPointerCapture={() => dispatch(event(":notes/resize-stop"))}
      />
      <NotePanel id={id} place="side" />
      {isBoardShown && <PageStandIn />}
    </>
  );
}
