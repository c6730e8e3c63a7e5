import { event } from "@client/core/loop/events";
import { query } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import type { AtParagraph } from "@client/page/places";
import { classes } from "@client/ui/styles/colors";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import type { DragEvent, MouseEvent } from "react";
import { menuOpener } from "../beats/beat-menus";
import { hueStyle, NoteButton, useLinked } from "../cards/card-parts";
import { KIND_TYPE } from "../drags";

declare module "@client/core/views/queries" {
  interface Queries {
    /** Whether or not it counts. */
    ":paragraph/beat-id": (id: ParagraphId) => ParagraphId | null | undefined;
  }
}

query(":paragraph/beat-id", (id) => [":document", ":paragraphs", id, ":beat-id"]);

const keepFromPage = (press: MouseEvent) => press.stopPropagation();

function Marker({ id, beatId }: { readonly id: ParagraphId; readonly beatId: ParagraphId }) {
  const { dispatch, text } = useApp();
  const beat = useQuery(":paragraph-raw", beatId);
  const counts = useQuery(":outline/linked-id", beatId) === id;
  const { isDocument, isEditable, isNarrow } = useQuery(":page/surface");
  const isBeatFocused = Boolean(useQuery(":drafts/focus-beat-id"));
  const { isEdited } = useQuery(":nav-outline/row-state", beatId);
  const { hues } = useLinked(beat);
  if (!beat || !counts) return null;
  const name = nameOfBeat(beat) || text("untitled", "Untitled");
  const openMenu = isBeatFocused ? undefined : menuOpener(dispatch, beatId, ":contents");
  const highlight = (on: ParagraphId | null) => () =>
    dispatch(event(":nav-outline/highlight-drag-items", { "paragraph-id": on }));
  const start = (drag: DragEvent) => {
    drag.dataTransfer.setData(KIND_TYPE, "beat");
    drag.dataTransfer.setData("kst-beat-marker", "");
    dispatch(event(":beats/drag", { "beat-id": beatId }));
  };
  return (
    // biome-ignore lint/a11y: it only keeps presses from the paragraph
    <span
      className="beat-marker"
      style={hueStyle(hues[0])}
      onMouseDown={keepFromPage}
      onMouseUp={keepFromPage}
      onClick={keepFromPage}
    >
      {isDocument && !isNarrow && beat["note-id"] && <NoteButton card={beat} size={14} />}
      <button
        type="button"
        tabIndex={-1}
        className={classes("beat-mark", isEdited && "is-active")}
        aria-label={text("board/marker", "Beat: %1", [name])}
        title={name}
        draggable={isEditable}
        onDragStart={start}
        onClick={isDocument ? openMenu : () => dispatch(event(":beats/marker-click", { "beat-id": beatId }))}
        onContextMenu={openMenu}
        onMouseEnter={highlight(beatId)}
        onMouseLeave={highlight(null)}
      />
    </span>
  );
}

/** Left of the paragraph at which a beat begins. An empty one shows the beat's title as its placeholder. */
export function BeatMarker({ id }: AtParagraph) {
  const beatId = useQuery(":paragraph/beat-id", id);
  return beatId ? <Marker id={id} beatId={beatId} /> : null;
}
