/*
 * Draws the buttons that consist of words: one that looks like a link, a primary and a secondary
 * one. The last two build their content with `LabelWithIcon`, which decides on which side the icon
 * stands, and while loading they are disabled and hand that content to `Waiting`, which lays dots
 * over it. In all three a click goes to `useAction` and, unlike in `IconButton`, travels on to the
 * elements around.
 */
import type { MouseEvent, ReactNode, Ref } from "react";
import { PlainLoadingDots } from "../displays/Dots";
import { Icon, type IconId, type IconProps } from "../icons/Icon";
import { type Color, classes, themeColor } from "../styles/colors";
import type { Action } from "./action";
import { useAction } from "./action";

type ButtonProps = {
  /** The label. */
  readonly children: ReactNode;
  /**
   * May be missing: `run` does nothing then, and a submit button still submits its form.
   */
  readonly onClick?: Action<MouseEvent> | undefined;
  readonly disabled?: boolean | undefined;
  readonly fontSize?: string | undefined;
  /**
   * A link button adds it to its other classes.
   */
  readonly className?: string | undefined;
  readonly id?: string | undefined;
  readonly ref?: Ref<HTMLButtonElement> | undefined;
};

type LabelledProps = ButtonProps & {
  /**
   * Disables the button as well, so a second click can't start the work again.
   */
  readonly loading?: boolean | undefined;
  readonly fullWidth?: boolean | undefined;
  readonly small?: boolean | undefined;
  /**
   * Wins over `iconRight`: with both given, only this one is drawn, on the left.
   */
  readonly icon?: IconId | undefined;
  /** After the label. */
  readonly iconRight?: IconId | undefined;
  /**
   * Spread last, so it can override the id, the size of 16 and `noColor`.
   */
  readonly iconOpts?: Partial<IconProps> | undefined;
  /** Adds classes; `className` replaces the spacing. */
  readonly extraClass?: string | undefined;
};

type LinkButtonProps = ButtonProps & {
  readonly align?: ":left" | ":center" | undefined;
  readonly removeDecorations?: boolean | undefined;
  /**
   * Left out while the button is disabled.
   */
  readonly color?: Color | undefined;
};

export function LinkButton(props: LinkButtonProps) {
  // Any alignment but `:left`, a missing one included, centres the text.
  const { align, color, disabled, fontSize = "f6" } = props;
  const run = useAction();
  return (
    <button
      ref={props.ref}
      type="button"
      id={props.id}
      disabled={disabled}
      className={classes(
        "link-button",
        fontSize,
        align === ":left" ? "tl" : "tc",
        props.removeDecorations && "is-plain",
        color && !disabled && themeColor(color),
        props.className,
      )}
      onClick={(click) => run(props.onClick, click)}
    >
      {props.children}
    </button>
  );
}

/** The label stays, unseen: the button doesn't jump when it starts to wait. */
const Waiting = ({ color, children }: { readonly color: Color; readonly children: ReactNode }) => (
  <span className="relative">
    <span className="flex-c gap1p5 o-0">{children}</span>
    <PlainLoadingDots color={color} className="f9 absolute absolute--fill justify-center" />
  </span>
);

type ContentProps = Pick<LabelledProps, "children" | "icon" | "iconRight" | "iconOpts"> & {
  /**
   * Turns the icon, and brings `:ui/spinner` if there is none.
   */
  readonly spins?: boolean | undefined;
};

function LabelWithIcon({ children, icon, iconRight, iconOpts, spins }: ContentProps) {
  const id = icon ?? iconRight ?? (spins ? ":ui/spinner" : undefined);
  const label = <span className="button-label">{children}</span>;
  if (!id) return label;
  const drawing = (
    <span className={classes("flex-cc", spins && "spin")}>
      <Icon icon={id} size={16} noColor={!iconOpts?.color} {...iconOpts} />
    </span>
  );
  // With `iconRight` alone the drawing follows the label; a spinner that was filled in goes before
  // it.
  return iconRight && !icon ? (
    <>
      {label}
      {drawing}
    </>
  ) : (
    <>
      {drawing}
      {label}
    </>
  );
}

const spacing = (small: boolean | undefined) => (small ? "ph2" : "ph2p5");

/**
 * `submit` is needed to send a form: the type is otherwise set to `button`, since HTML would take
 * a button without a type for a submitting one.
 */
export function PrimaryButton(props: LabelledProps & { readonly submit?: boolean | undefined }) {
  const { disabled, loading, small } = props;
  const content = <LabelWithIcon {...props} />;
  const run = useAction();
  return (
    <button
      ref={props.ref}
      type={props.submit ? "submit" : "button"}
      id={props.id}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      className={classes(
        "button primary-button",
        small && "is-small",
        props.fullWidth && "w-100",
        props.fontSize ?? (small ? "f7" : "f6"),
        props.className ?? spacing(small),
        props.extraClass,
      )}
      onClick={(click) => run(props.onClick, click)}
    >
      {loading ? <Waiting color=":primary-ink">{content}</Waiting> : content}
    </button>
  );
}

type SecondaryButtonProps = LabelledProps & {
  /**
   * Changes only the look; for a screen reader the caller passes `aria-pressed` too.
   */
  readonly active?: boolean | undefined;
  readonly transparent?: boolean | undefined;
  /** A class. */
  readonly background?: string | undefined;
  readonly align?: ":left" | ":center" | ":right" | undefined;
  readonly color?: Color | undefined;
  readonly borderColor?: Color | undefined;
  readonly pill?: boolean | undefined;
  /**
   * A number is in px, a string is taken as CSS.
   */
  readonly width?: number | string | undefined;
  /**
   * Unlike `loading`, leaves the button clickable and the label visible.
   */
  readonly spinningIcon?: boolean | undefined;
  readonly "aria-pressed"?: boolean | undefined;
};

const alignments = {
  ":left": "justify-start",
  ":center": "justify-center",
  ":right": "justify-end",
} as const;

export function SecondaryButton(props: SecondaryButtonProps) {
  const { align = ":center", borderColor, color, disabled, loading, small } = props;
  const run = useAction();
  // `spins` is set by name, since the spread carries it as `spinningIcon`.
  const content = <LabelWithIcon {...props} spins={props.spinningIcon} />;
  const alignment = alignments[align];
  // The types rule this out, but a value from untyped data, such as null, isn't replaced by the
  // default and would otherwise lose its class unnoticed.
  if (!alignment) throw new Error(`No matching clause: ${align}`);
  return (
    <button
      ref={props.ref}
      type="button"
      id={props.id}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      aria-pressed={props["aria-pressed"]}
      style={props.width === undefined ? undefined : { width: props.width }}
      className={classes(
        "button secondary-button",
        alignment,
        props.transparent && "is-transparent",
        props.background,
        props.active && "is-active",
        borderColor && `b--${themeColor(borderColor)}`,
        color && !disabled && themeColor(color),
        small && "is-small",
        props.pill && "br-pill",
        props.fullWidth && "w-100",
        props.fontSize ?? (small ? "f7" : "f6"),
        props.className ?? spacing(small),
        props.extraClass,
      )}
      onClick={(click) => run(props.onClick, click)}
    >
      {loading ? <Waiting color=":muted">{content}</Waiting> : content}
    </button>
  );
}
