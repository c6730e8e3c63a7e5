import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isFloating } from "@client/shell/layout/layout-state";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import type { ReactNode } from "react";

export function PanelBar({ children }: { readonly children: ReactNode }) {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const isBesidePin = isFloating(useQuery(":sidebar-right")) && !isNarrow;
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
