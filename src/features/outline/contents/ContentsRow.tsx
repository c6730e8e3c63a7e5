/*
 * Draws one row of the contents or the inbox: a number or icon, the title or the fields that edit
 * it, a preview, the length and the comments. ContentsRow resolves its id to an analysed row, a
 * paragraph and perhaps a beat, and hands them on as one bundle, so that the parts and the drag
 * hook agree on what the row stands for. Clicks, keys and drags end in dispatched events, whose
 * results come back through the queries. Hiding beats changes more than the look, since rows are
 * then dragged as headings under their paragraph ids.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { type Keyword, lookup } from "@model/data";
import { caseLanguageIn } from "@model/document/case-language";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { startsAct } from "@model/outline/cards";
import { wordsOf } from "@model/outline/namesakes";
import { statusName } from "@model/statuses/statuses";
import { type CSSProperties, type DragEvent, memo } from "react";
import { kindIcon, menuOpener } from "../beats/beat-menus";
import { CardField } from "../cards/CardField";
import {
  CardButton,
  hueStyle,
  NoteButton,
  referencedIds,
  StatusRow,
  Strips,
  useBeatStatus,
  useLinked,
} from "../cards/card-parts";
import { NameInput } from "../cards/NameInput";
import { carry, dropZone, KIND_TYPE } from "../drags";
import { nameFieldId } from "../edits";
import { rowElementId } from "./contents-events";
import type { Row } from "./contents-queries";
import { RowComments } from "./RowComments";

type Props = { readonly id: ParagraphId; readonly isInInbox: boolean };

/**
 * The parts test beat to tell a beat's row from that of a scene or heading, and isEditing is never
 * true without it.
 */
type Shown = Props & {
  /** A beat of the inbox has none, and neither has one that isn't analysed yet. */
  readonly row: Row | undefined;
  readonly paragraph: Paragraph | undefined;
  /** Nothing where the row stands for no beat, or beats are hidden. */
  readonly beat: Paragraph | undefined;
  readonly isEditing: boolean;
};

/**
 * These fields stand above the row, outside the element that is clicked and dragged, so typing in
 * them neither jumps to the text nor starts a drag.
 */
function Names({ beat }: { readonly beat: Paragraph }) {
  const { text } = useApp();
  const isEditable = useQuery(":outline/editable?");
  const isDocument = useQuery(":plumetta?");
  const of = { "beat-id": beat.id };
  return (
    <>
      {startsAct(beat) && !isDocument && (
        <NameInput
          id={nameFieldId("act", beat.id, true)}
          className="contents-act"
          value={beat["act-name"] ?? ""}
          placeholder={text("board/unnamed-act", "Unnamed act")}
          isEditable={isEditable}
          change={(name) => event(":outline/set-act-name", { ...of, "act-name": name })}
        />
      )}
      {beat.sequence && (
        <NameInput
          id={nameFieldId("sequence", beat.id, true)}
          className="contents-sequence"
          value={beat.sequence.name ?? ""}
          placeholder={text("board/unnamed-sequence", "Unnamed sequence")}
          isEditable={isEditable}
          change={(name) => event(":outline/set-sequence-name", { ...of, "sequence-name": name })}
        />
      )}
    </>
  );
}

/**
 * Takes the first case that fits: a close button while editing, the number, a plain icon, and last
 * an icon that opens the beat. All hooks run before the first return, since their order must not
 * depend on the case.
 */
function Lead({ id, row, paragraph, beat, isEditing, isInInbox }: Shown) {
  const { dispatch, text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const isNarrow = useQuery(":window/narrow?");
  const isEditable = useQuery(":outline/editable?");
  const sceneFormat = lookup(useQuery(":document/format").elements, ":scene");
  const status = useBeatStatus(beat);
  if (isEditing)
    return (
      <CardButton
        icon=":caret/down"
        size={14}
        label={text("board/close-card", "Close card")}
        hasTooltip={false}
        onClick={event(":nav-outline/stop-editing-beat")}
      />
    );
  // A heading path wins over a scene number: [2, 1] gives "2.1". An empty path gives an empty
  // string, which stops the fallback and then counts as no number.
  const number =
    row?.["heading-path"]?.join(".") ??
    (row?.["scene-number"] && formatSceneNumber(row["scene-number"], sceneFormat));
  if (number && !isDocument) return <span className="row-number">{number}</span>;
  // In a document a row without a beat takes the icon of its paragraph's kind, even if the row
  // isn't a :heading; elsewhere whatever is left counts as a scene.
  const icon: Keyword = beat
    ? ":ui/block"
    : row?.kind === ":heading" || isDocument
      ? kindIcon(paragraph?.kind)
      : ":elements/scene";
  const statusLabel = status && statusName(status, text);
  const drawing = (
    <>
      <Icon icon={icon} size={14} noColor />
      {status && <i className="row-status" style={hueStyle(status.color)} />}
    </>
  );
  // The icon is no button where there is no beat to open, in the wide window of a document outside
  // the inbox, and in a narrow inbox, where a tap on the row itself already opens the beat. The
  // status is then read out from hidden text instead of the button's label.
  if (!beat || (isDocument && !isNarrow && !isInInbox) || (isNarrow && isInInbox))
    return (
      <span className="row-icon">
        {drawing}
        {statusLabel && <span className="off-screen">{statusLabel}</span>}
      </span>
    );
  const open = isEditable ? text("board/edit-beat", "Edit beat") : text("board/open-card", "Open card");
  return (
    <button
      type="button"
      className="row-icon"
      aria-label={[open, statusLabel].filter(Boolean).join(", ")}
      onClick={(click) => {
        // Otherwise the click would reach the row too, whose handler stops the editing and may
        // jump to the script.
        click.stopPropagation();
        dispatch(event(":nav-outline/select-item", { "beat-id": id, "inbox?": isInInbox }));
      }}
    >
      <Icon icon=":caret/right" size={14} noColor className="row-opener" />
      {drawing}
    </button>
  );
}

function Preview({ row, paragraph, beat }: Shown) {
  const filter = useQuery(":settings/sidebar-nav");
  const isDocument = useQuery(":plumetta?");
  // A beat that isn't analysed yet has no row and so no preview, even if it has a summary.
  if (!row || isDocument || filter?.["hide-previews?"] || row.kind === ":inner-beat") return null;
  // Here the line under the beat's title shows the paragraph's own text, as the scene has no row
  // of its own to show it. Without such text there is no line at all; the beat's summary doesn't
  // step in.
  if (beat && (row.kind === ":combo" || filter?.["hide-scenes?"]))
    return paragraph?.content?.t ? <p className="row-preview is-heading">{paragraph.content.t}</p> : null;
  const preview = beat ? beat.content?.t : row.preview;
  return preview ? <p className="row-preview">{preview}</p> : null;
}

/**
 * The same go serves the row's click and the Enter key on the title, so both lead to the same
 * place.
 */
function Words({ go, ...props }: Shown & { readonly go: () => void }) {
  const { id, paragraph, beat, isEditing, isInInbox } = props;
  const { isFocused } = useQuery(":nav-outline/row-state", id);
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const isEditable = useQuery(":outline/editable?");
  const mayReadScript = useQuery(":script-access?");
  // Without access to the script the heading stays empty, so its words don't appear as a title or
  // placeholder either.
  const heading = mayReadScript ? wordsOf(paragraph).trim() : "";
  const untitled = beat
    ? beat.role || text("board/untitled-beat", "Untitled beat")
    : text("board/untitled-scene", "Untitled Scene");
  // The fields replace the link altogether. A beat without a title shows the scene's heading as
  // placeholder, or else its role or the untitled text.
  if (beat && isEditing) {
    const field = { card: beat, area: ":left-sidebar", isEditable, isInInbox } as const;
    const summary = isDocument
      ? text("board/add-summary-placeholder", "Add a summary...")
      : text("board/beat-summary-placeholder", "Beat summary...");
    return (
      <div className="row-words">
        <CardField {...field} field=":title" className="row-title" placeholder={heading || untitled} />
        <StatusRow beat={beat} />
        <CardField {...field} field=":content" className="row-summary" placeholder={summary} />
      </div>
    );
  }
  // A beat's title of mere spaces counts as none. With the heading INT. HOUSE the row then reads
  // INT. HOUSE, styled as a placeholder; without a heading it shows the untitled text. Rows
  // without a beat have their heading as the title itself.
  const title = beat ? beat.title?.t.trim() && <RichTextLine value={beat.title} /> : heading;
  return (
    <div className="row-words">
      {/* biome-ignore lint/a11y/useSemanticElements: a browser would drag the link and not its row */}
      <div
        role="link"
        tabIndex={0}
        aria-current={isFocused}
        onKeyDown={(key) => {
          // A div with the role of a link doesn't react to Enter by itself, so the key has to be
          // handled here.
          if (key.key !== "Enter") return;
          key.preventDefault();
          go();
        }}
        className={classes(
          "row-title truncate",
          !title && "is-placeholder",
          !beat && !isDocument && "is-heading",
        )}
      >
        {title || heading || untitled}
      </div>
      <Preview {...props} />
    </div>
  );
}

/**
 * One row can take part in three kinds of drag: as a beat of the inbox, as a heading while beats
 * are hidden, or as an item of the contents. The id, the kind and the events have to be chosen
 * alike, or the row would miss its own drag and drop marks.
 */
function useRowDrags({ id, row, beat, isInInbox }: Shown) {
  const { dispatch } = useApp();
  const hidesBeats = useQuery(":settings/sidebar-nav")?.["hide-beats?"];
  // While beats are hidden the drag is about paragraphs, so the row goes by its paragraph's id. A
  // beat without a row, as in the inbox, keeps its own.
  const dragId = hidesBeats && row ? row["paragraph-id"] : id;
  const kind = isInInbox ? ":beats" : hidesBeats ? ":heading" : ":nav-item";
  const isDragged = useQuery(":outline/dragged?", kind, dragId);
  const isDropPlace = useQuery(":outline/drop-place?", isInInbox ? ":card" : ":row", dragId);
  const onDragStart = (drag: DragEvent) => {
    // Drag events bubble, so one that began on something inside the row, such as selected text,
    // must not carry off the whole row.
    if (drag.target !== drag.currentTarget) return;
    drag.dataTransfer.setData(KIND_TYPE, isInInbox ? "beat" : "nav-item");
    if (beat && !isInInbox) drag.dataTransfer.setData("kst-nav-beat", "");
    carry(drag, [drag.currentTarget]);
    dispatch(
      isInInbox
        ? event(":board/drag-beat", { "beat-id": id })
        : event(hidesBeats ? ":doc-outline/drag" : ":nav-outline/drag", { "paragraph-id": dragId }),
    );
  };
  const target = { "target-id": dragId };
  // Each zone names the kind it accepts, matching what onDragStart wrote, so inbox beats and
  // contents items have separate handlers.
  const drops = isInInbox
    ? dropZone(
        dispatch,
        "beat",
        event(":board/drag-beat-over", target),
        event(":board/drop-beat", { "to-id": id, "inbox?": true }),
      )
    : dropZone(
        dispatch,
        "nav-item",
        event(":nav-outline/drag-over", target),
        event(hidesBeats ? ":doc-outline/drop" : ":nav-outline/drop", target),
      );
  // An inner beat takes no drops, just as its row can't be dragged.
  return { isDragged, isDropPlace, onDragStart, drops: row?.kind === ":inner-beat" ? undefined : drops };
}

/** In steps; what lies inside a beat stands further right. */
function insetOf(row: Row | undefined, hidesBeats: boolean | undefined): number {
  // Heading levels count from 1 and steps from 0: level 3 stands two steps in, and a missing level
  // none.
  if (row?.kind === ":heading") return (row["heading-level"] ?? 1) - 1;
  // A scene within a beat stands one step in. The beat's own row and a combo row stay at the edge,
  // and with beats hidden nothing is left to stand inside of.
  return !hidesBeats && row?.["part-of-beat-id"] && row.kind !== ":beat" && row.kind !== ":combo" ? 1 : 0;
}

/** A scene, heading or beat of the contents. It asks for itself, so a letter redraws no other row. */
export const ContentsRow = memo(function ContentsRow({ id, isInInbox }: Props) {
  // All the queries and hooks come before the early return below, so each render calls them in the
  // same order even if the row has just vanished.
  const { dispatch, text } = useApp();
  const row = useQuery(":nav-outline/row", id);
  const { isFocused, isEdited, isHighlighted } = useQuery(":nav-outline/row-state", id);
  const filter = useQuery(":settings/sidebar-nav");
  const paragraph = useQuery(":paragraph-raw", row?.["paragraph-id"] ?? "");
  // For a listed row this is the beat that it lies in, which for a beat's own row is the beat
  // itself. In the inbox, or before the analysis knows the id, the id is looked up directly.
  const around = useQuery(":paragraph-raw", (row && !isInInbox ? row["part-of-beat-id"] : id) ?? "");
  const editedIn = useQuery(":paragraph/edit-info", id)?.["editing-in"];
  const isEditable = useQuery(":outline/editable?");
  const isDocument = useQuery(":plumetta?");
  const isNarrow = useQuery(":window/narrow?");
  const isSeason = useQuery(":drafts/bible?");
  // The lines of a phone say nothing about the length on paper.
  const hasPageLines = !useQuery(":page/layout")?.["no-squish?"] || !isNarrow;
  const isBeatFocused = Boolean(useQuery(":drafts/focus-beat-id"));
  const wanted = useQuery(":cards/filter-ids");
  // The colours come from the surrounding beat, so a scene inside a beat shares its hues, drawn
  // light because the beat isn't the row's own.
  const { hues } = useLinked(around);
  const { language } = useQuery(":document/format");

  // The inbox ignores the switch, as it would otherwise have nothing to show.
  const hidesBeats = filter?.["hide-beats?"] && !isInInbox;
  // The surrounding beat counts as the row's own only if the ids match; a scene inside it takes
  // its colours but isn't edited as that beat.
  const beat = around?.id === id && !hidesBeats ? around : undefined;
  // The same beat may be open elsewhere, such as on the board, so being edited isn't enough: the
  // place must be this sidebar.
  const isEditing = beat !== undefined && isEdited && editedIn === ":left-sidebar";
  const shown = { id, isInInbox, row, paragraph, beat, isEditing };
  const { isDragged, isDropPlace, onDragStart, drops } = useRowDrags(shown);
  // Without an analysed row or a beat there is nothing to draw. This also drops an unanalysed beat
  // while beats are hidden.
  if (!row && !beat) return null;

  // A beat matches by its own id or by any id that it refers to. One match is enough, so several
  // filter ids widen the result.
  const isWanted = wanted.some((each) => each === beat?.id || referencedIds(beat).includes(each));
  // With no filter set every row counts as wanted. Rows filtered out stay in the list and only
  // change their look and lose the double click.
  const isFilteredOut = wanted.length > 0 && !isWanted;
  const edit = event(":nav-outline/select-item", { "beat-id": id, "inbox?": isInInbox });
  // A reader's menu leads to the text or the board, where nothing of the inbox stands.
  const hasMenu = beat && !isBeatFocused && !isEditing && (isEditable || !isInInbox);
  // The right click and the menu button share this one function; where it is undefined, the button
  // goes and the browser's own menu remains.
  const openMenu = hasMenu ? menuOpener(dispatch, id, ":contents") : undefined;
  // The text could only be opened at a place that isn't the beat's.
  const isTextless = beat && (isInInbox || isSeason);
  // Clicks in the open fields bubble up to the row, so go must do nothing while editing, or
  // placing the caret would close the card.
  const go = () => {
    if (isEditing) return;
    // In a narrow window a tap on such a beat opens it for editing; in a wide one it merely ends
    // the editing of another beat, and a double click opens this one.
    if (isTextless && isNarrow) return dispatch(edit);
    dispatch(event(":nav-outline/stop-editing-beat"));
    if (isTextless) return;
    // A beat is found by its own id; a scene or heading is found by its paragraph.
    dispatch(
      event(":outline/jump-to-beat-in-script", beat ? { "beat-id": id } : { "paragraph-id": paragraph?.id }),
    );
  };
  // Called while drawing with the id or null, it returns the handler for the mouse: entering marks
  // the row and its children, leaving clears the marks.
  const highlight = (on: ParagraphId | null) => () =>
    dispatch(event(":nav-outline/highlight-drag-items", { "paragraph-id": on }));
  // Safe: React sets custom properties, which its types don't know.
  const style = { ...hueStyle(hues[0]), "--inset": insetOf(row, hidesBeats) } as CSSProperties;
  // The outer element takes the drops, so names, comments and the page break belong to the target,
  // while only the inner row can be picked up. For a reader neither is active.
  return (
    <div
      className={classes("contents-item", isDropPlace && "is-drop-place")}
      style={style}
      lang={paragraph && caseLanguageIn(paragraph, language)}
      {...(isEditable && drops)}
    >
      {beat && !isInInbox && <Names beat={beat} />}
      {/* biome-ignore lint/a11y: its title is the link for keys */}
      <div
        id={rowElementId(id)}
        className={classes(
          "contents-row",
          beat && "is-beat",
          beat && row && !paragraph?.content?.t.trim() && "is-unwritten",
          (isFocused || isEditing) && "is-current",
          isHighlighted && !isEditing && "is-highlighted",
          isDragged && "is-dragged",
          isFilteredOut && "is-filtered-out",
        )}
        draggable={isEditable && !isEditing && row?.kind !== ":inner-beat"}
        onDragStart={onDragStart}
        onClick={go}
        onDoubleClick={() =>
          beat && !isEditing && !isFilteredOut && (!isDocument || isInInbox) && dispatch(edit)
        }
        onContextMenu={openMenu}
        onMouseEnter={highlight(id)}
        onMouseLeave={highlight(null)}
      >
        <Strips hues={hues} className={classes(around?.id !== id && "is-light")} />
        <Lead {...shown} />
        <Words {...shown} go={go} />
        {beat?.["note-id"] && <NoteButton card={beat} size={14} />}
        {row && !isDocument && hasPageLines && row.kind !== ":inner-beat" && (
          <span className="row-length">{pageEighthsLabel(row["line-count"], { "ascii?": true })}</span>
        )}
        {openMenu && (
          <CardButton
            icon=":ui/more"
            size={14}
            className="row-menu"
            label={text("board/beat-menu", "Beat menu")}
            hasTooltip={false}
            aria-haspopup="menu"
            onClick={openMenu}
          />
        )}
      </div>
      {row?.["next-page"] && row.kind !== ":beat" && !isDocument && (
        <div className="row-page-break">{`p. ${row["next-page"]}`}</div>
      )}
      {row && !filter?.["hide-comments?"] && <RowComments itemId={id} hues={hues} />}
    </div>
  );
});
