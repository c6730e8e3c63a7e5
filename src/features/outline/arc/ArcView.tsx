import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import type { Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import {
  barPlace,
  beatsPerLabel,
  beatX,
  clearZoom,
  curvePath,
  heightOfValue,
  labelPlace,
  labelText,
  MIDDLE,
} from "@model/outline/arc";
import { startsAct, storyValue } from "@model/outline/cards";
import type { CSSProperties, KeyboardEvent, PointerEvent } from "react";
import { hueStyle, referencedIds, useLinked } from "../cards/card-parts";
import { ArcBeatEditor } from "./ArcBeatEditor";

type Placed = { readonly beat: Paragraph; readonly index: number; readonly x: number };

type LabelsProps = {
  readonly beats: readonly Placed[];
  readonly selectedId: ParagraphId | undefined;
  /** Between two labels. */
  readonly distance: number;
  readonly width: number;
};

/** The titles come last, or the next ones' lines would strike them through. */
function Labels({ beats, selectedId, distance, width }: LabelsProps) {
  const labels = beats.flatMap(({ beat, x }, index) => {
    const isShown = nameOfBeat(beat) && (!selectedId || referencedIds(beat).includes(selectedId));
    return isShown ? [{ beat, x, ...labelPlace(index, selectedId !== undefined) }] : [];
  });
  return (
    <g className="arc-labels">
      {labels.map(({ beat, x, from, to }) => (
        <path key={beat.id} className={classes(startsAct(beat) && "is-act")} d={`M ${x},${from} V ${to}`} />
      ))}
      {labels.map(({ beat, x, y }) => {
        const title = labelText(nameOfBeat(beat), x, distance, width);
        return (
          <text key={beat.id} x={title.x} y={y}>
            {title.text}
          </text>
        );
      })}
    </g>
  );
}

/** The pointer's height in the drawing's own units. */
function heightOf({ currentTarget, clientX, clientY }: PointerEvent<SVGGraphicsElement>): number {
  return new DOMPoint(clientX, clientY).matrixTransform(currentTarget.getScreenCTM()?.inverse()).y;
}

function ValuePoint({ beat, x, line, value }: Placed & { readonly line: Paragraph; readonly value: number }) {
  const { dispatch } = useApp();
  const isEditable = useQuery(":outline/editable?");
  const point = { "beat-id": beat.id, "line-id": line.id };
  const handlers = {
    tabIndex: 0,
    onPointerDown(press: PointerEvent<SVGCircleElement>) {
      if (press.button !== 0) return;
      press.currentTarget.setPointerCapture(press.pointerId);
      dispatch(event(":outline.arc/start-drag", { ...point, y: heightOf(press) }));
    },
    onPointerMove(move: PointerEvent<SVGCircleElement>) {
      if (move.currentTarget.hasPointerCapture(move.pointerId))
        dispatch(event(":outline.arc/pointer-move", { y: heightOf(move) }));
    },
    onPointerUp: () => dispatch(event(":outline.arc/pointer-up")),
    onPointerCancel: () => dispatch(event(":outline.arc/cancel-drag")),
    onKeyDown(key: KeyboardEvent) {
      const step = { ArrowUp: 5, ArrowDown: -5 }[key.key];
      if (!step) return;
      key.preventDefault();
      key.stopPropagation();
      dispatch(event(":outline.arc/set-value", { ...point, value: value + step }));
    },
  };
  return (
    <circle
      role="slider"
      aria-label={`${line.title?.t}: ${nameOfBeat(beat)}`}
      aria-valuemin={-100}
      aria-valuemax={100}
      aria-valuenow={value}
      aria-readonly={!isEditable}
      cx={x}
      cy={heightOfValue(value)}
      r={4}
      {...(isEditable && handlers)}
    />
  );
}

function Curve({ line, beats }: { readonly line: Paragraph; readonly beats: readonly Placed[] }) {
  const drag = useQuery(":outline.arc/state")?.drag;
  const points = beats.flatMap((placed) => {
    const isDragged = drag?.["beat-id"] === placed.beat.id && drag["line-id"] === line.id;
    const value = isDragged ? drag["y-value"] : storyValue(placed.beat, line.id);
    return value === undefined ? [] : [{ ...placed, value }];
  });
  return (
    <g className="arc-curve" style={hueStyle(line.color)}>
      {points.length > 1 && <path d={curvePath(points.map(({ x, value }) => [x, heightOfValue(value)]))} />}
      {points.map((point) => (
        <ValuePoint key={point.beat.id} {...point} line={line} />
      ))}
    </g>
  );
}

function Handle({
  beat,
  x,
  nextX,
  distance,
  isEdited,
}: Placed & {
  readonly nextX: number | undefined;
  /** Between two beats. */
  readonly distance: number;
  readonly isEdited: boolean;
}) {
  const { dispatch, text } = useApp();
  const isEditable = useQuery(":outline/editable?");
  const { hues } = useLinked(beat);
  const bars = hues.length > 0 ? hues : ["gray"];
  // Zoomed out, the marks would hide the storylines between them.
  const width = Math.min(12, distance / 2);
  const edit = () => dispatch(event(":outline.arc/edit-beat", { "beat-id": beat.id }));
  const editing = {
    role: "button",
    tabIndex: 0,
    "aria-label": nameOfBeat(beat) || text("board/untitled-beat", "Untitled beat"),
    onDoubleClick: edit,
    onKeyUp: ({ key }: KeyboardEvent) => key === "Enter" && edit(),
  };
  return (
    <g>
      {nextX !== undefined &&
        bars.map((hue, index) => {
          const { thickness, y } = barPlace(index, bars.length);
          return (
            <path
              key={hue}
              className="arc-bar"
              style={hueStyle(hue)}
              strokeWidth={thickness}
              d={`M ${x},${y} H ${nextX}`}
            />
          );
        })}
      <rect
        className={classes("arc-handle", isEdited && "is-edited")}
        x={x - width / 2}
        y={MIDDLE - 10}
        width={width}
        height={20}
        rx={width / 2}
        {...(isEditable && editing)}
      />
    </g>
  );
}

function Legend({
  lines,
  selectedId,
}: {
  readonly lines: readonly Paragraph[];
  readonly selectedId: ParagraphId | undefined;
}) {
  const { dispatch, text } = useApp();
  return (
    <div className="arc-legend">
      {lines.map(({ id, title, color }) => (
        <button
          key={id}
          type="button"
          style={hueStyle(color)}
          aria-pressed={id === selectedId}
          onClick={() => dispatch(event(":outline/filter", { "card-id": id }))}
        >
          <i />
          {title?.t || text("board.plots/title", "Untitled storyline")}
        </button>
      ))}
    </div>
  );
}

/** In pixels. The labels shrink with the drawing, so below this it scrolls until somebody zooms out. */
const NARROWEST = 1200;

const present = (cards: readonly (Paragraph | undefined)[]) => cards.filter((card) => card !== undefined);

/** The beats along the story's time, and a curve for each storyline through the values that they give it. */
export function ArcView() {
  const { dispatch, text } = useApp();
  const { zoom: chosenZoom, "edited-beat": editedId } = useQuery(":outline.arc/state") ?? {};
  const lineIds = [...useQuery(":drafts/bible-list", "plots"), ...(useQuery(":outline/list", "plots") ?? [])];
  const lines = present(useAnswers(":cards/known", [...new Set(lineIds)]));
  const selectedId = useQuery(":cards/known", useQuery(":cards/filter-id") ?? "")?.id;
  const all = present(useAnswers(":paragraph-raw", useQuery(":outline/beat-order")));
  const drawnZoom = chosenZoom ?? clearZoom(all.length);
  // The drawing always has the whole width.
  const zoom = Math.max(1, drawnZoom);
  const beats = all.map((beat, index) => ({ beat, index, x: beatX(index, all.length, zoom) }));
  const perLabel = selectedId ? 1 : beatsPerLabel(all.length, zoom);
  const distance = beats[1] ? beats[1].x - beats[0]!.x : Infinity;
  const labelled = beats.filter(({ index }) => index % perLabel === 0);
  const edited = beats.find(({ beat }) => beat.id === editedId);
  const width = 1200 * zoom;
  // Safe: React sets custom properties, which its types don't know.
  const place = {
    width: `${100 * zoom}%`,
    minWidth: NARROWEST * drawnZoom,
    "--edited-at": `${(100 * (edited?.x ?? 0)) / width}%`,
  } as CSSProperties;
  return (
    <div className="arc">
      <div className="arc-scroll">
        <div className="arc-drawing" style={place}>
          {/* biome-ignore lint/a11y: Escape closes the editor too */}
          <svg
            id="canvas"
            role="group"
            aria-label={text("board/arc-view", "Arc view")}
            viewBox={`0 0 ${width} 400`}
            onClick={() => dispatch(event(":outline.arc/click"))}
          >
            <Labels beats={labelled} selectedId={selectedId} distance={perLabel * distance} width={width} />
            {beats.map((placed, index) => (
              <Handle
                key={placed.beat.id}
                {...placed}
                nextX={beats[index + 1]?.x}
                distance={distance}
                isEdited={placed === edited}
              />
            ))}
            {lines.map(
              (line) =>
                (!selectedId || selectedId === line.id) && <Curve key={line.id} line={line} beats={beats} />,
            )}
          </svg>
          {edited && <ArcBeatEditor beat={edited.beat} lines={lines} />}
        </div>
      </div>
      <Legend lines={lines} selectedId={selectedId} />
    </div>
  );
}
