/*
 * Draws the bar shared by the history and alternates panels: a close button, then whatever the
 * panel passes in. A floating right sidebar adds a class, so that the styles can tell that layout
 * apart.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { useSidebar } from "@client/shell/sidebar/Sidebar";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import type { ReactNode } from "react";

export function PanelBar({ children }: { readonly children: ReactNode }) {
  const { text } = useApp();
  const isBesidePin = useSidebar("sidebar-right")?.isFloating;
  return (
    <header className={classes("paragraph-panel-bar", isBesidePin && "is-beside-pin")}>
      <IconButton
        icon=":ui/close"
        size={16}
        aria-label={text("close", "Close")}
        onClick={event(":history/close")}
      />
      {children}
    </header>
  );
}
