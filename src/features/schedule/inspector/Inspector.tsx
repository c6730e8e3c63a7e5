import { useApp, useQuery } from "@client/core/views/view";
import type { Banner, ScheduleItem } from "@model/schedule/types";
import { BannerText } from "../board/rows";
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
      <div className="inspector-sections">{panelOf(item)}</div>
      {commented.includes(item.kind) && <CommentsPanel paragraphId={item.id} />}
    </div>
  );
}
