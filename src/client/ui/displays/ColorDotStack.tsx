import { type Color, themeColor } from "../styles/colors";

type ColorDotStackProps = {
  readonly colors: readonly (Color | null | undefined)[];
  /** The first dot stays in its place and the others move to it. */
  readonly left?: boolean;
  readonly size?: number;
};

/** A row of dots that overlap. */
export function ColorDotStack({ colors, left, size = 1 }: ColorDotStackProps) {
  return (
    <div className="flex">
      {colors.map(
        (color, index) =>
          color && (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: a colour may come twice
              key={index}
              className={`br-100 ba b--page w${size} h${size} bg-${themeColor(color)}-60`}
              style={{ transform: `translateX(${(left ? -index : colors.length - index - 1) / 5}rem)` }}
            />
          ),
      )}
    </div>
  );
}
