import { classes } from "../styles/colors";

/** How the frame around a field looks. */
export type FrameProps = {
  readonly bare?: boolean | undefined;
  readonly noBackground?: boolean | undefined;
  readonly small?: boolean | undefined;
  readonly inline?: boolean | undefined;
  readonly fontSize?: string | undefined;
  readonly wrapperClass?: string | undefined;
};

export const frameClasses = ({ bare, fontSize, inline, noBackground, small, wrapperClass }: FrameProps) =>
  bare
    ? classes("bare-frame", fontSize, wrapperClass)
    : classes(
        "field-frame",
        small && "is-small",
        inline && "is-inline",
        noBackground && "no-background",
        !small && !inline && "ph2p5",
        fontSize ?? (small ? "f8" : "f6"),
        wrapperClass,
      );
