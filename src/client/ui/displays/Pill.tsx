/*
 * Draws a small rounded label whose look is put together from class names. ColorPill turns a hue
 * into classes for background and text and hands the rest on to Pill. Pill picks a button or a
 * plain span, depending on whether a click has an action, and wraps it in a tooltip when options
 * for one are given.
 */
import type { CSSProperties, MouseEvent, ReactNode } from "react";
import { type Action, useAction } from "../buttons/action";
import { Tooltip, type TooltipOptions } from "../overlays/Tooltip";
import { type Color, classes, themeColor } from "../styles/colors";

type PillProps = {
  readonly children: ReactNode;
  readonly onClick?: Action<MouseEvent> | undefined;
  /** Lets the click travel on. */
  readonly propagate?: boolean | undefined;
  /** A class, as are `color` and `hoverColor`. */
  readonly background?: string | undefined;
  /**
   * True takes the default border colour, and a non-empty string brings its own classes. Either
   * way `background` is dropped.
   */
  readonly border?: boolean | string | undefined;
  readonly outline?: boolean | undefined;
  readonly circle?: boolean | undefined;
  readonly className?: string | undefined;
  /**
   * Replaces the default style instead of adding to it: a circle loses its aspect ratio of 1,
   * another pill its minimum width.
   */
  readonly style?: CSSProperties | undefined;
  readonly color?: string | undefined;
  readonly hoverColor?: string | undefined;
  readonly fontSize?: string | undefined;
  readonly fontClass?: string | undefined;
  readonly tooltipOpts?: TooltipOptions | undefined;
  readonly "aria-label"?: string | undefined;
};

/** A rounded label, and a button when a click does something. */
export function Pill(props: PillProps) {
  const { border, children, circle, onClick, tooltipOpts } = props;
  const run = useAction();
  const box = {
    className: classes(
      "pill",
      props.className ?? "pv1 ph2",
      border ? undefined : (props.background ?? "bg-ui-off"),
      props.outline && "ba b--dark-ui-off",
      circle ? "br-100" : "br2",
      border && `ba ${typeof border === "string" ? border : "b--light-ui-off"}`,
      props.fontClass ?? "fw-600",
      props.color,
      props.hoverColor,
      props.fontSize ?? "f7",
    ),
    style: props.style ?? (circle ? { aspectRatio: 1 } : { minWidth: "1.2rem" }),
    // The span gets this handler too, so even a pill without an action keeps clicks from its
    // parents unless `propagate` is set.
    onClick: (click: MouseEvent) => {
      if (!props.propagate) click.stopPropagation();
      run(onClick, click);
    },
    "aria-label": props["aria-label"],
  };
  const pill = onClick ? (
    <button type="button" {...box}>
      {children}
    </button>
  ) : (
    <span {...box}>{children}</span>
  );
  return tooltipOpts ? <Tooltip {...tooltipOpts}>{pill}</Tooltip> : pill;
}

type ColorPillProps = Omit<PillProps, "color"> & {
  /** A hue; ":dark" is grey on the darkest line. */
  readonly color?: Color | undefined;
  readonly fgColor?: Color | undefined;
  readonly hover?: boolean | undefined;
};

export function ColorPill({ color = "gray", fgColor, hover, ...pill }: ColorPillProps) {
  const name = themeColor(color);
  if (name === "dark") {
    // `outline` stands before the spread, so a caller can override it; background and colour stand
    // after it and win. `hover` and `fgColor` have no effect on this hue.
    return <Pill outline {...pill} background="bg-gray-10 b--gray-90" color="gray-90" />;
  }
  return (
    <Pill
      {...pill}
      background={classes(`bg-${name}-10`, hover && `bg-${name}-20-hover`)}
      color={`${themeColor(fgColor ?? name)}-80`}
    />
  );
}
