/*
 * Draws a note's title and body with the blocks that belong to its kind, such as its source, the
 * way back to a parent note, or the box for a first draft. One hook looks up the note and decides
 * whether it is locked, and the panel, its header and the title share that answer. The body
 * combines the lock with write access to settle whether it can be edited. Clicks and drops in the
 * space below the text act on the end of the note.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { classes } from "@client/ui/styles/colors";
import { isUuid } from "@model/data";
import { childOrder, type Paragraph } from "@model/document/paragraph";
import { isSourceContent, notesPath } from "@model/notes/note-ops";
import { BRIEF_HINT } from "../opening";
import { Spinner } from "../parts";
import { FirstDraftBox } from "../research/FirstDraftBox";
import { HIGHLIGHTED_FACT } from "../research/first-draft-events";
import { SourceBlock } from "../sources/SourceBlock";
import { type ShownId, useTextSetting } from "../state";
import { CardLines } from "./CardLines";
import { NoteBody } from "./NoteBody";
import { NoteField } from "./NoteField";
import { useDrops } from "./use-drops";

/** A note of the season outline is read only, and so is the brief of a draft. */
export function useShownNote(id: ShownId | undefined) {
  // A missing id is looked up as an empty one, since the hook has to run either way.
  const note = useQuery(":cards/known", id ?? "");
  // A note found among the known cards but without a paragraph kind belongs to the bible. Without
  // a note this is false, so an unknown id does not count as one.
  const isBible = useQuery(":paragraph/kind", id) === undefined && note !== undefined;
  const isBrief = useQuery(":notes/brief-id") === id;
  return { note, isBible, isLocked: isBible || isBrief };
}

export function NoteTitle({ id }: { readonly id: ShownId }) {
  const { text } = useApp();
  const { note, isLocked } = useShownNote(id);
  // While this is set a spinner replaces the field, so nobody can type into a title that is being
  // made.
  const isBeingNamed = useQuery(":paragraph/edit-info", id)?.["auto-title?"];
  // Tab and the down arrow move into the body as it is, whereas Enter and Shift+Enter put a new
  // paragraph at its top.
  const toBody = event(":notes/set-focus", { id, focus: ":content" });
  const newLine = event(":notes/prepend-paragraph", { id });
  // The footnotes show a fixed heading. A note's title stays a live editor even without the caret.
  return (
    <div className="note-title">
      {id === ":footnote" && text("footnotes", "Footnotes")}
      {isBeingNamed && <Spinner />}
      {note && !isBeingNamed && (
        <NoteField
          paragraph={note}
          field=":title"
          orderPath={notesPath}
          label={text("notes/title", "Title")}
          placeholder={text("untitled", "Untitled")}
          keys={{ Tab: toBody, ArrowDown: toBody, Enter: newLine, "S-Enter": newLine }}
          isReadOnly={isLocked}
          staysLive
        />
      )}
    </div>
  );
}

function FactTint() {
  const id = useTextSetting(HIGHLIGHTED_FACT);
  // The id becomes part of a selector, so anything but a UUID, an unset value included, writes no
  // style. The rule tints by class name, so the marked text needs no word of which fact is
  // highlighted.
  return isUuid(id) && <style>{`.fact-${id} {background-color: var(--ai-wash)}`}</style>;
}

function BriefHint() {
  const { text } = useApp();
  if (!useQuery(":ui/toggled?", BRIEF_HINT)) return null;
  // The first event hides the hint now, and the second records it as seen.
  const close = [event(":ui/toggle-off", { flag: BRIEF_HINT }), event(":ui/mark-seen", { item: BRIEF_HINT })];
  return (
    <div className="note-block note-hint">
      {text(
        "notes/brief-hint",
        "This brief says what the draft is for. You find it again at the top of your notes.",
      )}
      <SecondaryButton small onClick={close}>
        {text("got-it", "Got it")}
      </SecondaryButton>
    </div>
  );
}

type Props = { readonly note: Paragraph; readonly isBible: boolean; readonly isLocked: boolean };

export function NoteView({ note, isBible, isLocked }: Props) {
  const { dispatch, text } = useApp();
  // Wider than isLocked: a reader without write access cannot edit either, but gets neither the
  // "Read only" line nor the locked class, which follow isLocked alone.
  const isReadOnly = !useQuery(":write-access?") || isLocked;
  // No paragraph is named, so a drop here lands at the end of the note.
  const { isOver, handlers } = useDrops({ takesFiles: !isReadOnly, orderPath: childOrder(note.id) });
  // The parent note goes first; the source id counts only for source content. Without either there
  // is no way back to show.
  const parentId = note["parent-note-id"] ?? (isSourceContent(note) ? note["source-id"] : undefined);
  const isDraft = note["note-type"] === ":ai-draft";
  // Locked but not from the bible can only mean the brief, which is why the hint needs no test of
  // its own.
  return (
    <>
      {isLocked && !isBible && <BriefHint />}
      {isLocked && <p className="note-read-only">{text("read-only", "Read only")}</p>}
      {note.source && <SourceBlock note={note} />}
      {parentId && (
        <div className="note-block">
          <SecondaryButton
            small
            icon=":arrow/left"
            onClick={event(":notes/select", { id: parentId, focus: ":none" })}
          >
            {text("notes/back", "Back to note")}
          </SecondaryButton>
        </div>
      )}
      {isDraft && <FirstDraftBox note={note} />}
      {isDraft && <FactTint />}
      {note["card-id"] && <CardLines note={note} isBible={isBible} />}
      <div className={classes("note-body", isLocked && "is-locked")}>
        <NoteBody note={note} isReadOnly={isReadOnly} />
      </div>
      {/* biome-ignore lint/a11y: the arrow keys lead there as well */}
      <div
        className={classes("note-below", isOver && "is-drop-target")}
        {...handlers}
        onClick={() => isReadOnly || dispatch(event(":notes/focus-end", { id: note.id }))}
      />
    </>
  );
}
