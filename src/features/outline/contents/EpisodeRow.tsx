/*
 * Draws a season's episode as one button with its number and title, and opens the episode's own
 * draft when pressed.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import type { BoardColumn } from "@model/outline/season";

type Props = { readonly episode: NonNullable<BoardColumn["episode"]> };

/** An episode with a script of its own, which a tap opens. */
export function EpisodeRow({ episode }: Props) {
  const { text, transition } = useApp();
  // Moving to the draft also sets the mobile tab to the document. Narrow windows use that same
  // setting to show the contents, so without it a tap there could land on the new draft's contents
  // instead of its text.
  const open = () =>
    transition(topic(":drafts", episode["draft-id"]), {
      dispatch: [event(":ui/set-value", { setting: ":mobile/editor-tab", value: ":document" })],
    });
  return (
    <button type="button" className="contents-row is-episode" onClick={open}>
      <span className="row-number">{episode.number}</span>
      <span className="row-words truncate">{episode.title || text("untitled", "Untitled")}</span>
      <Icon icon=":phosphor/arrow-up-right" size={16} color=":muted" />
    </button>
  );
}
