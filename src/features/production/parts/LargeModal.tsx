import type { AppEvent } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import type { ReactNode } from "react";

type Props = {
  readonly title: string;
  /** The rest of the head, up to the button that closes. */
  readonly tools: ReactNode;
  readonly close: AppEvent;
  readonly className?: string;
  readonly titleId?: string;
  readonly children: ReactNode;
};

/** The frame of a modal that nearly fills the window, and on a phone all of it. */
export function LargeModal({ title, tools, close, className, titleId = "ui-prompt-title", children }: Props) {
  const { text } = useApp();
  useWorkplace(title);
  return (
    <div className={classes("large-modal", className)}>
      <header>
        <h2 id={titleId}>{title}</h2>
        <div className="large-modal-tools">{tools}</div>
        <IconButton
          icon=":ui/close"
          size={16}
          small
          tooltip={{ label: text("close", "Close"), placement: ":bottom" }}
          onClick={close}
        />
      </header>
      {children}
    </div>
  );
}
