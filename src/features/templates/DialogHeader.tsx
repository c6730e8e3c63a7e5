import type { AppEvent } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";

type Props = { readonly id: string; readonly title: string; readonly close: AppEvent };

export function DialogHeader({ id, title, close }: Props) {
  const { text } = useApp();
  return (
    <header className="flex-bc gap2">
      <h2 id={id} className="dialog-title is-bold">
        {title}
      </h2>
      <IconButton icon=":ui/close" size={16} small aria-label={text("close", "Close")} onClick={close} />
    </header>
  );
}
