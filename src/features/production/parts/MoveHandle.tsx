import type { AppEvent } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { orderEntries } from "@client/ui/overlays/move-entries";

type Props = {
  readonly id: string;
  readonly order: readonly string[];
  /** The event that puts the item behind another; null is the front. */
  readonly move: (after: string | null) => AppEvent;
};

/** The grip of a row that can be dragged. Its menu does the same without dragging. */
export function MoveHandle({ id, order, move }: Props) {
  const { text } = useApp();
  return (
    <MenuButton
      icon=":phosphor/dots-six-vertical"
      size={16}
      small
      anchorCorner="bottom left"
      menuCorner="top left"
      disabled={!useQuery(":write-access?")}
      aria-label={text("move", "Move")}
      items={orderEntries(text, id, order, move)}
    />
  );
}
