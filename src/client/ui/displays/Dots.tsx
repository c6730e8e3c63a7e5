/*
 * Draws three dots as a sign of waiting, announced as a status. `PlainLoadingDots` leaves the font
 * size to its surroundings or to a class, and `LoadingDots` wraps it in a span that sets one.
 */
import { useApp } from "@client/core/views/view";
import { type Color, classes, themeColor } from "../styles/colors";

type DotsProps = {
  readonly center?: boolean;
  readonly className?: string;
  readonly color?: Color;
};

/** Three dots that say that something is under way. */
export function PlainLoadingDots({ center, className, color = "ui-gray" }: DotsProps) {
  const { text } = useApp();
  const ground = `bg-${themeColor(color)}`;
  return (
    <span
      className={classes("dots", className, center && "center")}
      role="status"
      aria-label={text("ui/loading", "Loading")}
    >
      <span className={`dot dot-0 ${ground}`} />
      <span className={`dot dot-1 ${ground}`} />
      <span className={`dot dot-2 ${ground}`} />
    </span>
  );
}

type SizedProps = DotsProps & { readonly small?: boolean; readonly size?: string | number };

export function LoadingDots({ small, size, className, ...dots }: SizedProps) {
  // `size` wins over `small`, and a number is in px. With neither, the class `f9` sets the size.
  const fontSize = size ?? (small ? "6px" : undefined);
  return (
    <span className="inline-flex" style={{ fontSize }}>
      <PlainLoadingDots {...dots} className={classes(className, fontSize === undefined && "f9") ?? ""} />
    </span>
  );
}
