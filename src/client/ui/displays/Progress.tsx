/*
 * Draws how far a goal has been reached, as a ring around a percentage or as a bar under a line of
 * words. Both take a fraction and get their numbers from progressOf, which rounds it to a percent
 * and says whether the goal was passed. Once it was, both change their colours and draw only what
 * the wrapped percent leaves. The ring writes the full percentage, the bar the drawn one.
 */
import { useApp } from "@client/core/views/view";
import { type Color, classes, themeColor } from "../styles/colors";

/** Beyond the goal the drawing starts again: 130 % shows 30. The goal itself stays full. */
export function progressOf(fraction: number): { percent: number; shown: number; isOver: boolean } {
  // No goal divides by zero, and words that were cut count below it.
  const percent = Number.isFinite(fraction) ? Math.round(fraction * 100) : 0;
  // Both tests use the rounded percent: 0.999 becomes 100 and looks finished, and 1.004 is not
  // over yet. 1.3 gives 130, 30 and true, and 2 gives 200, 0 and true.
  return { percent, shown: percent === 100 ? 100 : Math.max(percent, 0) % 100, isOver: percent > 100 };
}

type ProgressRingProps = {
  /** 1 is the goal. */
  readonly fraction: number;
  readonly radius?: number;
  readonly strokeWidth?: number;
  readonly fontSize?: string;
  /** The text takes `numbersFontSize`. */
  readonly numbers?: boolean;
  readonly numbersFontSize?: string;
  readonly noText?: boolean;
  readonly labelClass?: string;
  /** Stands on a dark ground. */
  readonly dark?: boolean;
  /**
   * `label` and `sweep` hold up to the goal; past it `over` colours the text, the track and the
   * sweep.
   */
  readonly colors?: { readonly label?: Color; readonly sweep?: Color; readonly over?: Color };
  readonly "aria-label"?: string;
};

export function ProgressRing(props: ProgressRingProps) {
  const { text } = useApp();
  const { colors, dark, radius = 25, strokeWidth = 3 } = props;
  const { percent, shown, isOver } = progressOf(props.fraction);
  const over = themeColor(colors?.over ?? ":red");
  // A stroke lies half on each side of its path, so the path moves inwards to keep the line within
  // the box. With 25 and 3, r is 23 and the outer edge 24.5. This holds from a stroke width of 2
  // up.
  const r = radius - (strokeWidth - 1);
  // The whole circle's length, on which the dash is measured: at r 23 it is about 144.5, so 30 %
  // draws about 43. The gap is a full circle long, so no second dash appears. The sweep's
  // transform moves its start from the right to the top.
  const around = 2 * Math.PI * r;
  const circle = { cx: radius, cy: radius, r, fill: "none", strokeWidth };
  const track = dark ? `stroke-${over}-50 o-30` : `stroke-${over}-10`;
  const sweep = dark ? `stroke-${over}-20` : `stroke-${over}-70`;
  return (
    <svg
      role="img"
      aria-label={`${props["aria-label"] ?? text("ui/progress", "Progress")}: ${percent}%`}
      width={2 * radius}
      height={2 * radius}
      className="progress-ring"
    >
      {!props.noText && (
        <text
          x={radius}
          y={radius}
          textAnchor="middle"
          dominantBaseline="central"
          className={classes(
            props.numbers ? (props.numbersFontSize ?? "f7") : (props.fontSize ?? "f6"),
            // The shade for words: the one for lines is too light to be read.
            `${isOver ? over : themeColor(colors?.label ?? ":gray")}-60`,
            props.labelClass,
          )}
        >
          {percent}%
        </text>
      )}
      <circle {...circle} className={isOver ? track : "stroke-ui-off"} />
      <circle
        {...circle}
        strokeDasharray={`${(shown * around) / 100} ${around}`}
        transform={`rotate(-90) translate(-${2 * radius})`}
        className={isOver ? sweep : `stroke-${themeColor(colors?.sweep ?? ":primary")}-40`}
      />
    </svg>
  );
}

export function ProgressBar({
  fraction,
  height = 2,
}: {
  readonly fraction: number;
  /**
   * In pixels, as React reads a bare number in a style.
   */
  readonly height?: number;
}) {
  const { text } = useApp();
  const { shown, isOver } = progressOf(fraction);
  const words = isOver
    ? text("ui/progress-over", "%1% over", [shown])
    : text("ui/progress-done", "%1% completed", [shown]);
  return (
    <div className="flex-col gap1 w-100">
      <span className={classes("f8", isOver ? "semibold red-70" : "text-muted")}>{words}</span>
      <div
        role="progressbar"
        aria-label={text("ui/progress", "Progress")}
        aria-valuenow={isOver ? 100 : shown}
        aria-valuetext={words}
        className={classes("w-100 br-pill", isOver ? "bg-red-10" : "bg-ui-off")}
        style={{ height }}
      >
        <div
          className={classes("h-100 br-pill", isOver ? "bg-red-70" : "bg-primary")}
          style={{ width: `${shown}%` }}
        />
      </div>
    </div>
  );
}
