// The outline takes its room beside the text at once; its views follow in late.ts.

import { useQuery } from "@client/core/views/view";
import { lateView, placeView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./board-switch";
import "./elements/rename-together";

// Only the name of the view is given here, so the board claims its place before its code is
// needed.
placeView("board", lateView("outline/board"));
placeView("narrow:contents", lateView("outline/contents"));

// The label follows the draft, Inbox where :drafts/bible? holds and Contents elsewhere, while the
// view stays the same.
placeSidebarTab(":nav", {
  useFace: (text) => ({
    label: useQuery(":drafts/bible?") ? text("sidebar/inbox", "Inbox") : text("sidebar/contents", "Contents"),
  }),
  view: lateView("outline/contents"),
});

// The tab is registered once; isHidden lets it come and go as the access changes.
placeSidebarTab(":story-elements", {
  useFace: (text) => ({
    label: text("sidebar/elements", "Elements"),
    isHidden: !useQuery(":outline-access?"),
  }),
  view: lateView("outline/elements"),
});

/**
 * The three queries run before they are combined, since a short circuit would skip a hook.
 */
function useOffersSuggestions(): boolean {
  const hasAi = useQuery(":ai/enabled?");
  const mayWrite = useQuery(":write-access?");
  const isOnBoard = useQuery(":ui/toggled?", ":outline/board?");
  return Boolean(hasAi && mayWrite && isOnBoard);
}

placeSidebarTab(":suggestions", {
  useFace: (text) => ({
    label: text("sidebar/suggestions", "Suggestions"),
    isHidden: !useOffersSuggestions(),
  }),
  view: lateView("outline/suggestions"),
});
