import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { emptyRichText } from "@model/document/rich-text";
import type { ShotRow } from "@model/production/shot-targets";
import { asShot, shotMainImage } from "@model/production/shots";
import { useMemo } from "react";
import { ShotPicture } from "./ShotImages";

export const inGroupsOf = <Item,>(size: number, items: readonly Item[]): readonly (readonly Item[])[] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size),
  );

function StoryboardCard({ row, isPrinted }: { readonly row: ShotRow; readonly isPrinted: boolean }) {
  const { dispatch, text } = useApp();
  const shot = asShot(useQuery(":paragraph-raw", row["shot-id"]));
  if (!shot) return null;
  const image = shotMainImage(shot);
  const chips = Object.entries({
    angle: shot.angle,
    equipment: shot.equipment?.t,
    type: shot["shot-type"],
    movement: shot.movement?.t,
  }).filter(([, value]) => value);
  const face = (
    <>
      <b className="truncate">{`${row["shot-number"]} - ${shot.title?.t || text("shot-list/untitled", "Untitled shot")}`}</b>
      <span className="storyboard-shot-image-wrap">
        {image ? <ShotPicture image={image} isLazy={!isPrinted} /> : text("shot-list/no-image", "No image")}
      </span>
      <span className="storyboard-notes">
        <RichTextLine value={shot.content ?? emptyRichText} />
      </span>
      {chips.length > 0 && (
        <span className="storyboard-chips">
          {chips.map(([name, value]) => (
            <small key={name} className="truncate">
              {value}
            </small>
          ))}
        </span>
      )}
    </>
  );
  if (isPrinted) return <div className="storyboard-card storyboard-print-card">{face}</div>;
  return (
    <button
      type="button"
      className="storyboard-card"
      onClick={() => dispatch(event(":shot-list-mode/set-modal-shot", { "shot-id": shot.id }))}
    >
      {face}
    </button>
  );
}

export const CardGrid = ({
  rows,
  isPrinted = false,
}: {
  readonly rows: readonly ShotRow[];
  readonly isPrinted?: boolean;
}) => (
  <div className={isPrinted ? "storyboard-print-grid" : "storyboard-grid"}>
    {rows.map((row, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a shot may be listed under two days
      <StoryboardCard key={index} row={row} isPrinted={isPrinted} />
    ))}
  </div>
);

export function Storyboard({
  rows,
  placeName,
}: {
  readonly rows: readonly ShotRow[];
  readonly placeName: string;
}) {
  const lines = useMemo(() => inGroupsOf(3, rows), [rows]);
  return (
    <WindowedList
      placeName={placeName}
      className="storyboard"
      items={lines}
      estimatedHeight={300}
      paddingBottom={24}
      itemView={(_, line) => <CardGrid rows={line} />}
    />
  );
}
