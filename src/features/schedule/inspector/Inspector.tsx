import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { Banner, ScheduleItem } from "@model/schedule/types";
import { menuOnClick } from "../board/gestures";
import { inspectorMenu } from "../board/row-menus";
import { BannerText } from "../board/rows";
import { useMayWrite } from "../views/use-item";
import { BoardInspector } from "./BoardInspector";
import { CommentsPanel } from "./CommentsPanel";
import { DayInspector } from "./DayInspector";
import { EditableFact, Fact, Section } from "./parts";
import { ResourceInspector } from "./ResourceInspector";
import { SceneInspector } from "./SceneInspector";

function BannerInspector({ banner }: { readonly banner: Banner }) {
  const { text } = useApp();
  return (
    <Section>
      <Fact label={text("schedule/banner", "Banner")}>
        <BannerText banner={banner} />
      </Fact>
      <EditableFact
        id={banner.id}
        col=":shoot-duration"
        type=":duration"
        label={text("schedule/duration", "Duration")}
        value={banner["shoot-duration"]}
      />
    </Section>
  );
}

function panelOf(item: ScheduleItem) {
  switch (item.kind) {
    case ":schedule/strip":
    case ":schedule/sheet":
      return <SceneInspector item={item} />;
    case ":schedule/day":
      return <DayInspector day={item} />;
    case ":schedule/banner":
      return <BannerInspector banner={item} />;
    case ":schedule/resource":
      return <ResourceInspector resource={item} />;
    case ":schedule/board":
      return <BoardInspector board={item} />;
    default:
      return null;
  }
}

const withMenu: readonly ScheduleItem["kind"][] = [
  ":schedule/strip",
  ":schedule/day",
  ":schedule/banner",
  ":schedule/sheet",
];

/** The row's menu: a long touch begins a drag, and Safari makes no right click of it. */
function RowMenuButton({ item: { id, kind } }: { readonly item: ScheduleItem }) {
  const app = useApp();
  const isFingerFirst = useQuery(":system/finger-first?");
  const mayWrite = useMayWrite();
  if (!isFingerFirst || !mayWrite || !withMenu.includes(kind)) return null;
  return (
    <IconButton
      icon=":ui/more"
      className="inspector-menu"
      aria-label={app.text("more", "More")}
      aria-haspopup="menu"
      onClick={menuOnClick(app, () => inspectorMenu(app, id))}
    />
  );
}

const commented: readonly ScheduleItem["kind"][] = [
  ":schedule/strip",
  ":schedule/sheet",
  ":schedule/resource",
];

/** Without a selection it shows the board. Each row gets fields of its own, so typing stays with its row. */
export function Inspector() {
  const boardId = useQuery(":schedule/board-id");
  const item = useQuery(":schedule/item", useQuery(":schedule/inspected")?.id ?? boardId ?? "");
  if (!item) return null;
  return (
    <div key={item.id} className="schedule-inspector">
      <div className="inspector-sections">
        <RowMenuButton item={item} />
        {panelOf(item)}
      </div>
      {commented.includes(item.kind) && <CommentsPanel paragraphId={item.id} />}
    </div>
  );
}
