// The tools for the text of a note: the bar at its foot, and the menu over a selection.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { FormattingToolbar } from "@client/editing/toolbar/FormattingToolbar";
import { AtSelection } from "@client/editing/toolbar/TextFormatBubble";
import { Tool } from "@client/editing/toolbar/Tool";
import { Placed } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { IconId } from "@client/ui/icons/Icon";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import type { Paragraph } from "@model/document/paragraph";
import { isSourceContent } from "@model/notes/note-ops";
import { QuestionInput } from "../research/QuestionInput";
import { ASKING } from "../research/question-events";

type Props = { readonly note: Paragraph };

/**
 * Shared by the toolbar and the selection menu. It names no note or text, so what it acts on is
 * the selection at the time of the click.
 */
const extract = event(":text-format-menu/extract-citation");

/**
 * True for a macro selection or a text selection longer than 0. The length is read on its own line
 * because a hook behind the || would be skipped whenever a macro is selected.
 */
function useHasSelection(): boolean {
  const length = useQuery(":tfm/length");
  return Boolean(useQuery(":selection/macro?") || length);
}

/**
 * One place in the toolbar with two uses: delving into selected text, or opening and closing the
 * question input.
 */
function AskTool({ note }: Props) {
  const { text } = useApp();
  const isAsking = Boolean(useQuery(":ui/toggled?", ASKING));
  const isDocument = useQuery(":plumetta?");
  const isResearched = useQuery(":tfm/research-note?");
  const length = useQuery(":tfm/length");
  // Delving needs all three: a document, a caret in the research note, and selected text. With a
  // length of 0 the tool falls back to the toggle below.
  if (isDocument && isResearched && length) {
    const label = text("ai/delve", "Delve");
    return (
      <Tool icon=":phosphor/rabbit" label={label} caption={label} onClick={event(":research/delve-deeper")} />
    );
  }
  const label = note["note-type"] === ":ai-draft" ? text("ai/edits", "Edits") : text("ai/ask-ai", "Ask AI");
  return (
    <Tool
      icon=":ui/sparkle"
      label={label}
      shortcut=":ai/research"
      active={isAsking}
      onClick={event(":research/toggle")}
    />
  );
}

/**
 * The menu over selected text. Its entries depend on the kind of note, on AI being enabled, and on
 * whether a main note is open in research mode.
 */
function SelectionMenu({ note }: Props) {
  const { text } = useApp();
  const tfm = useQuery(":tfm");
  const hasAi = useQuery(":ai/enabled?");
  const mainId = useQuery(":research-mode/note-id");
  // A selection that touches a link gets no menu here. The return comes after the last hook.
  if (tfm?.link || tfm?.["paragraph-link"]) return null;
  const isSource = isSourceContent(note);
  // The events given to this helper carry no text or range, so the selection must still stand when
  // an entry is clicked.
  const entry = (icon: IconId, label: string, onClick: typeof extract) => (
    <IconButton icon={icon} size={16} caption={label} aria-label={label} keepFocus onClick={onClick} />
  );
  // A note that is a block already can only gain blocks beneath it, hence the other wording; the
  // event is the same for both.
  const intoBlock = note["card-id"]
    ? text("notes/into-sub-block", "Turn into sub block")
    : text("notes/into-block", "Turn into Block");
  // Only the label depends on the main note. Both wordings dispatch the same extract event.
  const sends = mainId
    ? text("citation/send", "Send to main note")
    : text("notes/extract-quotation", "Extract Quotation");
  // Source content keeps just delving and extracting. Extracting is offered there, or in any note
  // while a main note is open.
  return (
    <OverlayLayer>
      <AtSelection className="note-selection-menu">
        {/* These move words away, which a source must keep. */}
        {!isSource &&
          entry(
            ":sidebar/note",
            text("notes/into-note", "Turn into New Note"),
            event(":notes/turn-into", { "open?": true }),
          )}
        {!isSource && entry(":ui/block", intoBlock, event(":notes/turn-into", { "into-beat?": true }))}
        {hasAi &&
          !tfm?.["macro?"] &&
          entry(":phosphor/rabbit", text("ai/delve-deeper", "Delve deeper"), event(":research/delve-deeper"))}
        {(isSource || mainId) && entry(":phosphor/quotes", sends, extract)}
      </AtSelection>
    </OverlayLayer>
  );
}

/** For the note that has the caret. */
export function NoteTools({ note, isNarrow }: Props & { readonly isNarrow: boolean }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const hasAi = useQuery(":ai/enabled?");
  const isAsking = useQuery(":ui/toggled?", ASKING);
  const hasSelection = useHasSelection();
  const isMenuAskedFor = useQuery(":tfm/open?");
  const isSelecting = useQuery(":selection/selecting?");
  const isResearched = useQuery(":research-mode/note-id") === note.id;
  const isSource = isSourceContent(note);
  // Governs the question input, the ask tool and the extra tools beside the bar together, so that
  // none of them appears for source content or without write access.
  const mayAsk = mayWrite && hasAi && !isSource;
  // The menu waits until selecting has ended, and stays away from the main research note. A narrow
  // panel loses only the toolbar; the menu and the question input still appear there.
  return (
    <>
      {mayWrite && hasSelection && isMenuAskedFor && !isSelecting && !isResearched && (
        <SelectionMenu note={note} />
      )}
      {mayAsk && isAsking && <QuestionInput note={note} />}
      {!isNarrow && (
        <FormattingToolbar editor="note" beside={mayAsk && <Placed at="ai/note-tools" />}>
          {mayWrite && isSource && (
            <Tool
              icon=":elements/quote"
              label={text("tfm/extract-citation", "Extract citation")}
              disabled={!hasSelection}
              onClick={extract}
            />
          )}
          {mayAsk && <AskTool note={note} />}
        </FormattingToolbar>
      )}
    </>
  );
}
