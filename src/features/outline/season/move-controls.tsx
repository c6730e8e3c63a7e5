import { event } from "@client/core/loop/events";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { CardButton } from "../cards/card-parts";

type Place = { readonly draftId: DraftId | undefined; readonly columnIndex: number | undefined };

/** A beat of an episode script is moved by clicks, since the service has to do it. */
export function MoveButton({ beatId, draftId, columnIndex }: Place & { readonly beatId: ParagraphId }) {
  const { text } = useApp();
  const move = useQuery(":outline/move-locked");
  const isDesktop = useQuery(":system/desktop?");
  const mayWrite = useQuery(":outline/editable?");
  const hasEpisodes = Boolean(useQuery(":outline/known-episodes")?.length);
  if (!mayWrite || !hasEpisodes || (move && move["beat-id"] !== beatId)) return null;
  const message = text(
    "board/browser-only",
    "This feature is currently only available from the browser app.",
  );
  const start = { "beat-id": beatId, "draft-id": draftId, "column-index": columnIndex, "inbox?": !draftId };
  return (
    <CardButton
      icon=":beats/move"
      label={text("board/move-beat", "Move beat")}
      active={Boolean(move)}
      activeColor=":pink-60"
      onClick={
        isDesktop
          ? event(":notifications/flash", { emoji: "⛔", message })
          : move
            ? event(":outline.move-locked/clear")
            : event(":outline.move-locked/start", start)
      }
    />
  );
}

/** After a beat, or without one at the start of an empty episode. */
export function MoveSlot({ beatId, draftId, columnIndex }: Place & { readonly beatId?: ParagraphId }) {
  const { dispatch, text } = useApp();
  const move = useQuery(":outline/move-locked");
  if (!move || move["column-index"] === columnIndex || move["draft-id"] === draftId) return null;
  const choose = event(":outline.move-locked/choose-target", { "draft-id": draftId, "beat-id": beatId });
  return (
    <button type="button" className="move-slot" onClick={() => dispatch(choose)}>
      {text("board/move-here", "Click to move here")}
    </button>
  );
}

/** What doesn't go with beats to another script. */
export const leftBehind = (text: App["text"]): readonly string[] => [
  text("board/move-warning-2", "We will not move history, alternates, or comments of affected paragraphs"),
  text(
    "board/stays-behind",
    "Notes, breakdown tags and shots stay behind, too. The history keeps the version from before.",
  ),
];

export function MoveWarnings() {
  const { text } = useApp();
  const move = useQuery(":outline/move-locked");
  const from = useQuery(":outline/known-episodes")?.find((each) => each["draft-id"] === move?.["draft-id"]);
  const others = lookup(from?.["headings-within"], move?.["beat-id"] ?? "") ?? [];
  return (
    <ul className="move-warnings">
      {others.length > 0 && (
        <li>{text("board/move-others", "These scenes move along: %1", [others.join(", ")])}</li>
      )}
      <li>
        {text(
          "board/move-warning-1",
          "Make sure that nobody is editing the affected scripts, and that their branch copies are merged",
        )}
      </li>
      {leftBehind(text).map((each) => (
        <li key={each}>{each}</li>
      ))}
      <li>{text("board/move-warning-3", "Story elements referenced by the beats will not be moved")}</li>
    </ul>
  );
}
