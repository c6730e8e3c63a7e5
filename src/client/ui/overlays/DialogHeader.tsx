import type { AppEvent } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { ReactNode } from "react";
import { IconButton } from "../buttons/IconButton";

type Props = {
  /** For the dialog's `aria-labelledby`; the main modal's is the default. */
  readonly id?: string;
  readonly title: ReactNode;
  /** Without it the dialog can't be closed at present. */
  readonly close: AppEvent | false;
  /** Beside the title. */
  readonly children?: ReactNode;
};

export function DialogHeader({ id = "ui-prompt-title", title, close, children }: Props) {
  const { text } = useApp();
  return (
    <header className="flex-c gap2">
      <h2 id={id} className="dialog-title is-bold flex-g1">
        {title}
      </h2>
      {children}
      {close && (
        <IconButton icon=":ui/close" size={16} small aria-label={text("close", "Close")} onClick={close} />
      )}
    </header>
  );
}
