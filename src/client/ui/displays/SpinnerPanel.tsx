import { useApp, useQuery } from "@client/core/views/view";
import { useEffect, useState } from "react";
import { IconButton } from "../buttons/IconButton";
import { classes } from "../styles/colors";

/** What the client is busy with, and the messages that follow each other meanwhile. */
type Spinner = { readonly title?: string | null; readonly "all-messages"?: readonly unknown[] | null };

export function SpinnerPanel() {
  const spinner = useQuery(":ui/spinner") as Spinner | null | undefined;
  const message = useQuery(":ui/set", ":spinner-message") as string | null | undefined;
  const hasText = Boolean(spinner?.title || spinner?.["all-messages"]?.length);
  return (
    <div
      role="status"
      className={classes("flex items-center gap3 sans", !message && "justify-center")}
      style={{ minWidth: 256 }}
    >
      <span className="loader flex-n" />
      {hasText && (
        <div className="flex-col">
          <span className="semibold f5">{spinner?.title}</span>
          <span className="muted f6">
            {message && (
              <span key={message} className="fade-in">
                {message}
              </span>
            )}
            <span className="o-0">.</span>
          </span>
        </div>
      )}
    </div>
  );
}

/** The spinner over the page, whose text would show through it. */
export function SpinnerDialog() {
  const { text } = useApp();
  // A dialog gives the keyboard to the first control that it opens with, and what is typed would no longer wait.
  const [isShown, setIsShown] = useState(false);
  useEffect(() => setIsShown(true), []);
  const close = useQuery(":main-modal")?.["shadow-event"];
  return (
    <div className="dialog-card" style={{ width: "auto" }}>
      <div className="flex items-start gap3">
        <SpinnerPanel />
        {close && isShown && (
          // What was typed meanwhile would go to the button.
          <IconButton
            icon=":ui/close"
            size={16}
            keepFocus
            aria-label={text("close", "Close")}
            onClick={close}
          />
        )}
      </div>
    </div>
  );
}
