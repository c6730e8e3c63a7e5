// The client with a tab in every place of the sidebars, a mode and a note beside the page.
import "../../src/client";
import "../../src/features";
import { event } from "@client/core/loop/events";
import { placeSidebarMode, placeSidebarTab } from "@client/shell/sidebar/panels";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { MenuButton } from "@client/ui/overlays/MenuButton";

const labels = {
  ":drafts": "Drafts",
  ":nav": "Contents",
  ":comments": "Comments",
  ":notes": "Notes",
  ":story-elements": "Elements",
  ":stash": "Stash",
  ":status": "Status",
  ":skills": "Skills",
  ":suggestions": "Suggestions",
  ":changes": "Changes",
  ":tasks": "Tasks",
} as const;

const openChat = event(":sidebar-right/open", { mode: ":chat" });

const panel = (title: string) => () => (
  <div className="ph3 pv2 flex-col gap2">
    <div className="flex-bc">
      <h2 className="f5 semibold">{title}</h2>
      <MenuButton aria-label={`${title} menu`} items={[{ label: "Chat", "on-click": openChat }]} />
    </div>
    <SecondaryButton onClick={event(":aux-view/set-mode", { mode: ":notes" })}>Open a note</SecondaryButton>
    <input className="field" aria-label={`${title} name`} />
  </div>
);

for (const id of Object.keys(labels) as (keyof typeof labels)[]) {
  const face = { label: labels[id], badgeCount: id === ":stash" ? 3 : 0 };
  placeSidebarTab(id, { useFace: () => face, view: panel(labels[id]) });
}

placeSidebarMode(":chat", {
  title: () => "Chat",
  view: panel("Messages"),
  close: () => event(":sidebar-right/open"),
});
