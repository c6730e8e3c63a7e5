/*
 * Draws a strip of colour swatches, a dot that opens such a strip in a popover, and the colour
 * entries for a select. Colours are compared by what `themeColor` gives for them, both to mark the
 * current swatch and to count how far the strip must move. Used alone, PalettePicker moves itself
 * by a CSS transform; inside ColorPicker the popover's offset does that work instead. A pick there
 * closes the popover by its flag and is then handed to the caller, and no colour is passed as
 * undefined.
 */
import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp } from "@client/core/views/view";
import { type CSSProperties, type ReactNode, useRef } from "react";
import { Icon } from "../icons/Icon";
import { useInstanceId } from "../instance";
import { Popover } from "../overlays/Popover";
import { type Color, classes, colorLabel, standardPalette, themeColor } from "../styles/colors";

/**
 * Gives the background class of a swatch. `swatchClasses` doesn't ask it for white, which has
 * fixed classes of its own.
 */
type SwatchClass = (color: Color) => string;

const shade50: SwatchClass = (color) => `bg-${themeColor(color)}-50`;

/** White is seen only by its line. */
const swatchClasses = (color: Color, classOf: SwatchClass) =>
  classes(themeColor(color) === "white" ? "bg-white ba b--light-gray" : classOf(color));

/**
 * Popover offsets are reckoned here in pixels while the swatches are laid out in rem, so the root
 * font size converts them. 16 stands in when the size can't be read as a number.
 */
const remPixels = () => Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16;

/** How many swatches stand before the current one; the one for no colour comes last. */
function shiftSteps(color: Color | null | undefined, palette: readonly Color[] = standardPalette): number {
  // Without a colour the count is the whole palette: with 8 swatches the result is 8, the place of
  // the button for none, which follows them.
  if (!color) return palette.length;
  // A colour that the palette lacks gives -1, which becomes 0, so the strip then stays at its
  // first swatch instead of moving the wrong way.
  return Math.max(
    palette.findIndex((each) => themeColor(each) === themeColor(color)),
    0,
  );
}

type PalettePickerProps = {
  readonly color: Color | null | undefined;
  /** Called without a colour when none is wanted. */
  readonly onPick: (color?: Color) => void;
  /**
   * Its order is the order on the strip, and `shiftSteps` counts in it. Both must get the same
   * list, or another swatch would lie over the dot.
   */
  readonly palette?: readonly Color[] | undefined;
  readonly horizontal?: boolean | undefined;
  readonly noneButton?: boolean | undefined;
  readonly colorClassFn?: SwatchClass | undefined;
  /** The strip stays where it is; else the current colour lies where the strip was opened. */
  readonly noShift?: boolean | undefined;
  readonly noTopMargin?: boolean | undefined;
  /**
   * Replaces the default background, rounding and shadow; it isn't added to them.
   */
  readonly className?: string | undefined;
  /**
   * Replaces the default margins and the transform as a whole. Even an empty object switches them
   * off.
   */
  readonly style?: CSSProperties | undefined;
};

/**
 * Renders one button for each palette entry and, unless `noneButton` is false, a last one that
 * calls `onPick` without a colour. Clicks stop at the outer element, so a clickable parent doesn't
 * react to a pick.
 */
export function PalettePicker(props: PalettePickerProps) {
  const { text } = useApp();
  const { color, onPick, horizontal, noneButton = true, colorClassFn = shade50 } = props;
  const palette = props.palette ?? standardPalette;
  // Undefined marks the button for none as pressed; otherwise each swatch with the same theme
  // colour is.
  const current = color ? themeColor(color) : undefined;
  const steps = props.noShift ? 0 : shiftSteps(color, palette);
  // Each step is 1.25rem: for the fourth swatch `steps` is 3 and the strip moves back by 3.75rem,
  // along the axis in which it is laid out.
  const shift = `translate${horizontal ? "X" : "Y"}(-${1.25 * steps}rem)`;
  return (
    // biome-ignore lint/a11y: it only keeps clicks from travelling on
    <div
      className={classes("relative z20003 overflow-visible", !props.noTopMargin && "mt1")}
      onClick={(event) => event.stopPropagation()}
    >
      <div
        className={classes(
          "palette",
          props.className ?? "bg-page br2 small-shadow",
          horizontal ? "flex-c" : "flex-col",
        )}
        style={
          props.style ?? {
            marginTop: "-0.85rem",
            marginLeft: "-0.275rem",
            ...(steps > 0 ? { transform: shift } : {}),
          }
        }
      >
        {palette.map((each) => (
          <button
            key={each}
            type="button"
            aria-label={colorLabel(text, each)}
            aria-pressed={themeColor(each) === current}
            className={classes("color-dot", swatchClasses(each, colorClassFn))}
            onClick={() => onPick(each)}
          />
        ))}
        {noneButton && (
          <button
            type="button"
            className="color-dot"
            aria-label={text("colors/no-color", "No color")}
            aria-pressed={current === undefined}
            onClick={() => onPick()}
          >
            <Icon icon=":cards/no-color" size={16} color=":muted" />
          </button>
        )}
      </div>
    </div>
  );
}

/**
 * `onPick` is left out because ColorPicker sets its own, which closes the popover before it calls
 * `onChange`.
 */
type ColorPickerProps = Omit<PalettePickerProps, "onPick"> & {
  readonly onChange: (color?: Color) => void;
  readonly disabled?: boolean;
};

/** A dot in the current colour that opens the strip of swatches over itself. */
export function ColorPicker({ onChange, disabled, ...picker }: ColorPickerProps) {
  const { dispatch, text } = useApp();
  const id = useInstanceId();
  const dot = useRef<HTMLButtonElement>(null);
  // The instance id is part of the flag, so that opening one picker doesn't open the others on the
  // screen.
  const flag = [":color-picker", id];
  // These are read from `picker` without being taken out of it, so they still reach PalettePicker
  // through the spread.
  const { color, colorClassFn = shade50, horizontal, noShift } = picker;
  // Moves the strip so that its current swatch covers the dot; the popover keeps all of it in the window.
  const shift = -remPixels() * (0.25 + (noShift ? 0 : 1.25 * shiftSteps(color, picker.palette)));
  // The same quarter rem on the other axis. At 16 pixels to the rem and the fourth swatch, `edge`
  // is -4 and `shift` is -16 * (0.25 + 3.75) = -64; `horizontal` decides which of them goes first
  // in the offset.
  const edge = -0.25 * remPixels();
  return (
    <>
      <button
        ref={dot}
        type="button"
        id={id}
        className={classes("color-dot", color && swatchClasses(color, colorClassFn))}
        style={{ anchorName: `--${id}` } as CSSProperties}
        disabled={disabled}
        aria-label={
          color
            ? text("colors/color", "Color: %1", [colorLabel(text, color)])
            : text("colors/no-color", "No color")
        }
        aria-haspopup="true"
        onClick={(click) => {
          // The dot may stand in something clickable, which would otherwise take the click as its
          // own.
          click.stopPropagation();
          dispatch(event(":ui/toggle", { flag }));
        }}
      >
        {!color && <Icon icon=":cards/no-color" size={16} color=":primary" />}
      </button>
      <Popover
        open={flag}
        anchor={dot}
        anchorCorner="top left"
        popoverCorner="top left"
        offset={horizontal ? [shift, edge] : [edge, shift]}
        shadow
        useLegacy
      >
        <PalettePicker
          {...picker}
          style={picker.style ?? {}}
          noTopMargin
          onPick={(picked) => {
            // The popover is told to close first, whatever the caller then does with the colour.
            // `picked` is undefined when none was chosen.
            dispatch(event(":ui/toggle-off", { flag }));
            onChange(picked);
          }}
        />
      </Popover>
    </>
  );
}

type ColorOption = {
  readonly value: Color | null;
  readonly label: ReactNode;
  readonly icon?: ":cards/no-color";
};

/** The entries of a select for colours; the one for none stands first, last or nowhere. */
export function colorSelectOptions(
  text: Text,
  noneLabel?: string,
  noneLast?: boolean,
  noneFirst?: boolean,
): ColorOption[] {
  // The value is null here, not undefined as in `onPick`. An empty `noneLabel` is kept, since just
  // a missing one gets the default text.
  const none: ColorOption = {
    value: null,
    icon: ":cards/no-color",
    label: noneLabel ?? text("ui/none", "None"),
  };
  // `noneFirst` wins when both are set, so the entry can't stand there twice; with neither it is
  // left out.
  return [
    ...(noneFirst ? [none] : []),
    ...standardPalette.map((color) => ({
      value: color,
      label: (
        <span className="flex-c gap2">
          <span className={classes("color-dot", swatchClasses(color, shade50))} />
          {colorLabel(text, color)}
        </span>
      ),
    })),
    ...(noneLast && !noneFirst ? [none] : []),
  ];
}
