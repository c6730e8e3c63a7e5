/*
 * Shows three kinds of rows: a windowed list of ten thousand lines, a list that can be dragged
 * into order, and a table with nested rows. The lines and the table data are constants of the
 * module. The dragged order is kept in a setting that the drop handler writes and the next render
 * reads back.
 */
import { event } from "@client/core/loop/events";
import { useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { dragCloneHandler } from "@client/ui/displays/small-views";
import { Icon } from "@client/ui/icons/Icon";
import { DataTable, type TableSpec } from "@client/ui/lists/DataTable";
import { OrderableList } from "@client/ui/lists/OrderableList";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { Sample } from "../samples/Sample";

export const title = "Rows";
export const place = 120;
export const columns = 12;

/**
 * Every third line, from index 0 on, is the marsh, and even indexes are at night. Index 0 gives
 * "EXT. MARSH – NIGHT", index 1 "INT. TIDE HOUSE – DAY" and index 3 "EXT. MARSH – DAY", and the
 * pattern repeats after six lines.
 */
const scenes = Array.from(
  { length: 10_000 },
  (_, index) => `${index % 3 ? "INT. TIDE HOUSE" : "EXT. MARSH"} – ${index % 2 ? "DAY" : "NIGHT"}`,
);

type Scene = { readonly name: string; readonly share: number };

/**
 * A column with a path gets one scene in its data-fn, while the column without one gets the whole
 * character.
 */
const spec: TableSpec = {
  "compact-rows?": true,
  "columns-descriptor": [
    { "column-header": "Character", "data-fn": (character: { name: string }) => character.name },
    { "column-header": "Scene", path: [":scenes"], "data-fn": (scene: Scene) => scene.name },
    {
      "column-header": "Lines",
      // The sign is kept apart from the value, so data-fn can return the bare number.
      unit: () => "%",
      path: [":scenes"],
      "data-fn": (scene: Scene) => scene.share,
      "data-cell-classes": "tr",
      "header-cell-classes": "tr",
    },
  ],
};

/**
 * A share is a character's part of one scene, not of the character's own lines: in the tide house
 * 62 and 38 add up to 100. Nothing checks such sums.
 */
const characters = [
  {
    name: "Nora",
    scenes: [
      { name: "Tide house", share: 62 },
      { name: "Causeway", share: 40 },
    ],
  },
  {
    name: "Abel",
    scenes: [
      { name: "Tide house", share: 38 },
      { name: "Marker posts", share: 100 },
    ],
  },
];

export default function Rows() {
  // Safe: only the list below writes there.
  const order = (useQuery(":ui/setting-value", ":sample/order") ?? [
    "Cast",
    "Props",
    "Wardrobe",
    "Vehicles",
    "Animals",
  ]) as readonly string[];
  // The id must match the refId of the windowed list and the id in the scroll event. That event
  // counts from zero, so index 4999 is the row labelled 5000.
  const isAtEnd = useQuery(":ui/at-bottom?", "scenes");
  return (
    <div className="samples f7">
      <Sample name="Ten thousand" isColumn>
        <WindowedList
          items={scenes}
          refId="scenes"
          estimatedHeight={32}
          style={{ height: 160 }}
          itemView={(index, scene) => (
            <div className="list-row">
              <span className="w2p5 strong-muted">{index + 1}</span>
              <span className="mono">{scene}</span>
            </div>
          )}
        />
        <div className="flex-bc ph2">
          <LinkButton fontSize="f7" onClick={event(":controls/scroll", { id: "scenes", index: 4999 })}>
            To the middle
          </LinkButton>
          {isAtEnd && <span className="strong-muted">That is all of them.</span>}
        </div>
      </Sample>
      <Sample name="Drag into order" isColumn>
        <OrderableList
          listId=":sample/order"
          items={order}
          onDragStart={dragCloneHandler(".list-row", ".icon")}
          listItem={({ "item-id": id }) =>
            id && (
              <div className="list-row cursor-grab">
                <Icon icon=":phosphor/dots-six-vertical" size={16} color=":ui-gray" />
                {id}
              </div>
            )
          }
          onDrop={(target, dragged) => {
            // The dragged item is taken out first, so the position below is counted in a list
            // without it.
            const others = order.filter((id) => id !== dragged);
            // The item lands right after its target, or in front when there is no target. Dragging
            // Cast onto Wardrobe leaves Props, Wardrobe, Vehicles, Animals; Wardrobe is at 1, so
            // Cast goes in at 2. A drop onto itself needs its own case: the target would be
            // missing from `others`, indexOf would give -1, and the item would jump to the front.
            const value =
              target === dragged
                ? order
                : others.toSpliced(target ? others.indexOf(target) + 1 : 0, 0, dragged);
            return event(":ui/set-value", { setting: ":sample/order", value });
          }}
        />
      </Sample>
      <Sample name="Table" isColumn>
        <DataTable spec={spec} data={null} items={characters} />
      </Sample>
    </div>
  );
}
