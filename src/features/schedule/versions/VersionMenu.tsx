import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { useOpen } from "@client/ui/overlays/open-flag";
import { useAnswers } from "@client/ui/use-answers";
import { lookup } from "@model/data";
import type { Board } from "@model/schedule/types";
import { useScheduledScripts } from "../views/use-item";

const flag = ":schedule/version-menu-open?";

export const boardName = (text: Text, board: Board | undefined): string =>
  board?.label?.t.trim() || text("schedule/untitled-board", "Untitled Board");

/** The last crumb of a schedule: the version that is shown, and the way to the others. */
export function VersionMenu() {
  const { dispatch, text } = useApp();
  const isOpen = useOpen(flag);
  const shownId = useQuery(":schedule/board-id");
  const items = useAnswers(":schedule/item", useQuery(":schedule/board-ids"));
  const boards = items.filter((item) => item?.kind === ":schedule/board");
  const mayWrite = useQuery(":write-access?");
  const scripts = useScheduledScripts();
  const published = useQuery(":schedule/document-scripts");
  if (!shownId) return null;
  const itemOf = (board: Board): MenuItem => ({
    key: board.id,
    label: boardName(text, board),
    ...(board.id === shownId && { icon: ":ui/check", "icon-color": ":primary" }),
    "on-click": event(":schedule/open-board", { "board-id": board.id }),
  });
  const ids = new Set(boards.map(({ id }) => id));
  const isReplaced = (board: Board) => ids.has(board["upgraded-to"] ?? "");
  const versions = boards.filter((board) => !isReplaced(board)).map(itemOf);
  const replaced = boards.filter(isReplaced).map(itemOf);
  const earlier: readonly MenuItem[] = replaced.length > 0 ? [{ label: ":separator" }, ...replaced] : [];
  const shown = boards.find(({ id }) => id === shownId);
  const missing = scripts.flatMap(({ id, title }): MenuItem[] => {
    const latestId = lookup(published, id)?.["entry-order"].at(-1);
    if (!shown || !latestId || lookup(shown["script-entries"], id)) return [];
    const wanted = { "board-id": shownId, "script-id": id, "entry-id": latestId };
    return [
      {
        key: id,
        label: text("schedule/add-script", 'Add "%1" to this version', [title]),
        "on-click": event(":schedule/add-script", wanted),
      },
    ];
  });
  const actions: readonly MenuItem[] = [
    { label: ":separator" },
    {
      label: text("schedule/new-schedule-version", "New schedule version"),
      icon: ":phosphor/plus",
      "on-click": event(":schedule/create-board"),
    },
    {
      label: text("schedule/duplicate-version", "Duplicate this version"),
      "on-click": event(":schedule/duplicate-board", { "board-id": shownId }),
    },
    ...missing,
  ];
  return (
    <>
      <span className="crumb-slash">/</span>
      <MenuButton
        popoverFlag={flag}
        anchorCorner="bottom left"
        menuCorner="top left"
        maxWidth={320}
        preventOverflow
        buttonClass="minw-0"
        items={[...versions, ...(mayWrite ? actions : []), ...earlier]}
        button={
          <button
            type="button"
            className="crumb"
            aria-haspopup="menu"
            aria-expanded={isOpen}
            onClick={() => dispatch(event(":ui/toggle", { flag }))}
          >
            <b className="crumb-title">{boardName(text, shown)}</b>
            <Icon icon=":caret/down" size={12} />
          </button>
        }
      />
    </>
  );
}
