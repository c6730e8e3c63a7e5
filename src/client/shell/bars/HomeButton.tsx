import { event } from "@client/core/loop/events";
import { nameWithStudent, scriptName, studentOf } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { Menu } from "@client/ui/overlays/Menu";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { useRef } from "react";
import { newWindowIfHeld } from "../menu-entries";
import { NavButton } from "./NavButton";
import { recentDrafts } from "./script-lists";

export const recentFlag = ":nav-bar/recent-open?";
const close = event(":ui/toggle-off", { flag: recentFlag });

function RecentMenu() {
  const { navigate, text } = useApp();
  // A window that started in a draft has not fetched the desk yet.
  useQuery(":desk");
  const isDocument = useQuery(":plumetta?");
  const recent = recentDrafts(
    useQuery(":desk/scripts"),
    useQuery(":draft-infos/all"),
    useQuery(":edited-draft/id"),
  );
  const items = [
    isDocument && { label: text("new-script", "New Script"), "on-click": event(":scripts/new", {}) },
    isDocument && { label: ":separator" },
    { label: text("recently-edited", "Recently edited"), "header?": true },
    ...recent.map(({ id, script, branch }) => {
      return {
        key: id,
        label: branch || scriptName(script, text),
        description: branch ? nameWithStudent(script, text) : studentOf(script),
        "on-click": navigate(topic(":drafts", id)),
      };
    }),
  ];
  return <Menu items={items} maxWidth={256} shadowEvent={close} />;
}

/** Leads to the desk; a right click lists the drafts edited last. */
export function HomeButton({ isDesk }: { readonly isDesk: boolean }) {
  const { dispatch, text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const isOpen = useOpen(recentFlag);
  return (
    <>
      <NavButton
        ref={button}
        id="nav-bar-home-button"
        icon=":sidebar/home"
        label={isDesk ? text("desk", "Desk") : text("nav/go-to-desk", "Go to Desk")}
        aria-expanded={isOpen || undefined}
        onClick={(click) => dispatch(event(":nav-bar/desk", newWindowIfHeld(click)))}
        onContextMenu={event(":ui/toggle", { flag: recentFlag })}
      />
      <Popover
        open={recentFlag}
        anchor={button}
        anchorCorner="bottom left"
        popoverCorner="top left"
        offset={[0, 4]}
        shadow
      >
        <RecentMenu />
      </Popover>
    </>
  );
}
