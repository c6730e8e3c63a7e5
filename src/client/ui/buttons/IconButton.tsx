/*
 * Draws a button around an icon, with room for words before and after it, a shortcut hint and a
 * count, and turns its options into class names. Clicks and the context menu go through
 * `useAction`, so a caller may give events to dispatch or a function. The name for a screen reader
 * is worked out apart from what is drawn. The finished button is wrapped in a tooltip if the
 * caller passed that property at all, even as undefined.
 */
import { keepCaret } from "@client/core/window/leaving";
import type { Keyword } from "@model/data";
import { type CSSProperties, isValidElement, type ReactElement, type Ref } from "react";
import { LoadingDots } from "../displays/Dots";
import { ShortcutHint } from "../displays/ShortcutKeys";
import { CountBubble, shortCount } from "../displays/small-views";
import { Icon, type IconId, type IconProps } from "../icons/Icon";
import { Tooltip, type TooltipOptions } from "../overlays/Tooltip";
import { type Color, classes, themeColor } from "../styles/colors";
import { type Action, useAction } from "./action";

export type IconButtonProps = Pick<
  IconProps,
  "variant" | "mirror" | "stroke" | "outline" | "outlineSet" | "style"
> & {
  readonly icon: IconId | ReactElement;
  readonly onClick?: Action<React.MouseEvent> | undefined;
  readonly disabled?: boolean | undefined;
  /** Dots in place of the icon; the button still works. */
  readonly loading?: boolean | undefined;
  /**
   * Said to a screen reader as `aria-pressed`, except where the button opens a popup.
   */
  readonly active?: boolean | undefined;
  /**
   * Counts while `active` is set, and gives way to `color` and to `primaryFill`.
   */
  readonly activeColor?: Color | undefined;
  readonly primaryFill?: boolean | undefined;
  readonly color?: Color | undefined;
  readonly hoverColor?: Color | undefined;
  readonly borderColor?: Color | undefined;
  readonly background?: Color | undefined;
  readonly hoverBackground?: Color | undefined;
  readonly size?: number | undefined;
  readonly small?: boolean | undefined;
  readonly noFrame?: boolean | undefined;
  readonly circle?: boolean | undefined;
  /**
   * A quarter turn, for an icon given by its id; an element or the loading dots stay upright. It
   * wins over `rotate270`.
   */
  readonly rotate?: boolean | undefined;
  readonly rotate270?: boolean | undefined;
  readonly alignLeft?: boolean | undefined;
  /** A click leaves the focus where it is, as the tools for the text must. */
  readonly keepFocus?: boolean | undefined;
  /** Before the icon. */
  readonly label?: string | undefined;
  /**
   * Colours the caption as well.
   */
  readonly labelColor?: Color | undefined;
  /**
   * Replaces the margin class `mh1`.
   */
  readonly labelClass?: string | undefined;
  readonly fontSize?: string | undefined;
  /** After the icon. */
  readonly caption?: string | undefined;
  readonly shortcutId?: Keyword | undefined;
  readonly badgeCount?: number | undefined;
  readonly bubbleColor?: Color | undefined;
  /**
   * A function gets no argument here, not even the mouse event.
   */
  readonly onContextMenu?: Action<void> | undefined;
  readonly width?: number | string | undefined;
  readonly tooltip?: string | TooltipOptions | undefined;
  readonly className?: string | undefined;
  readonly id?: string | undefined;
  readonly ref?: Ref<HTMLButtonElement> | undefined;
  readonly "aria-label"?: string | undefined;
  readonly "aria-haspopup"?: "menu" | "listbox" | "dialog" | "true" | undefined;
  readonly "aria-expanded"?: boolean | undefined;
};

/** "button-icon-sidebar-pin", by which styles and tests find a button. */
function markerClass(icon: IconId): string {
  // `:sidebar/pin` gives the group `sidebar` and the name `pin`; `:ui/info` becomes
  // `button-icon-info`, because the groups `ui` and `phosphor` are left out. An id without a slash
  // has no group.
  const [group, name] = icon.includes("/") ? icon.slice(1).split("/") : [undefined, icon.slice(1)];
  return ["button-icon", ...(group && group !== "phosphor" && group !== "ui" ? [group] : []), name]
    .filter(Boolean)
    .join("-");
}

/** A button's label hides the number inside from a screen reader. */
export const withCount = (label: string, count: string | number | undefined): string =>
  Number(count) ? `${label} ${count}` : label;

/** What a screen reader says for a button without words: its tooltip, else what the icon shows. A count follows. */
function accessibleLabel(props: IconButtonProps): string | undefined {
  const tip = typeof props.tooltip === "string" ? props.tooltip : props.tooltip?.label;
  // An empty `aria-label` falls through to the tooltip, as `||` is used and not `??`.
  const label = props["aria-label"] || tip;
  // A caption is added only if it is a number other than 0: "Comments" with the caption "3" and a
  // badge of 2 is said as "Comments 3 2".
  if (typeof label === "string") return withCount(withCount(label, props.caption), props.badgeCount);
  // Visible words name the button by themselves, and an element in place of an icon id has no text
  // to make a name from.
  if (props.label || props.caption || typeof props.icon !== "string") return undefined;
  // `:ui/arrow-left` loses all up to the last slash or colon and is said as "Arrow left".
  const words = props.icon.replace(/^.*[/:]/, "").replace(/[-_]/g, " ");
  return withCount(words.charAt(0).toUpperCase() + words.slice(1), props.badgeCount);
}

export function IconButton(props: IconButtonProps) {
  const { icon, onClick, onContextMenu, disabled, loading, active, primaryFill, noFrame, small } = props;
  // While loading, the dots get a box of `size` px a side and a font of a quarter of that: 24
  // gives 6.
  const { size = 24, tooltip, background, borderColor, hoverBackground, badgeCount } = props;
  const run = useAction();
  const color = props.color ?? (active && !primaryFill ? props.activeColor : undefined);
  // An active or disabled button gets no hover colour for its icon; the hover background is
  // withheld only from a disabled one.
  const canHover = !disabled && !active;
  const font = props.fontSize ?? (small ? "f7" : "f6");
  // A count of 0 doesn't make the button one with text.
  const hasText = Boolean(props.label || props.caption || props.shortcutId || badgeCount);
  const button = (
    <button
      ref={props.ref}
      type="button"
      id={props.id}
      disabled={disabled}
      aria-label={accessibleLabel(props)}
      aria-haspopup={props["aria-haspopup"]}
      aria-expanded={props["aria-expanded"]}
      aria-pressed={props["aria-haspopup"] ? undefined : active}
      aria-busy={loading || undefined}
      style={props.width === undefined ? undefined : ({ width: props.width } as CSSProperties)}
      className={classes(
        "icon-button",
        typeof icon === "string" && markerClass(icon),
        small && "is-small",
        noFrame && "no-frame",
        props.circle && "is-circle",
        props.alignLeft && "justify-start",
        hasText && "has-text",
        active && "is-active",
        active && primaryFill && "is-filled",
        color && `icon-${themeColor(color)}`,
        canHover && props.hoverColor && `icon-${themeColor(props.hoverColor)}-hover`,
        background && `bg-${themeColor(background)}`,
        !disabled && hoverBackground && `bg-${themeColor(hoverBackground)}-hover`,
        borderColor && `ba b--${themeColor(borderColor)}`,
        props.className,
      )}
      onMouseDown={props.keepFocus ? keepCaret : undefined}
      onContextMenu={
        onContextMenu &&
        ((click) => {
          // Keeps the browser's own menu from opening beside what the action shows.
          click.preventDefault();
          run(onContextMenu, undefined);
        })
      }
      onClick={
        onClick &&
        ((click) => {
          // Without this the click would also reach handlers on the elements around, such as a row
          // that opens when clicked.
          click.stopPropagation();
          if (!disabled) run(onClick, click);
        })
      }
    >
      {props.label && (
        <span
          className={classes(
            font,
            props.labelClass ?? "mh1",
            props.labelColor && `text-${themeColor(props.labelColor)} ${themeColor(props.labelColor)}`,
          )}
        >
          {props.label}
        </span>
      )}
      {loading ? (
        <span className="flex-cc flex-n" style={{ width: size, height: size }}>
          <LoadingDots size={size / 4} color={color ?? ":muted"} />
        </span>
      ) : isValidElement(icon) ? (
        icon
      ) : (
        <span className="flex-cc" style={turned(props)}>
          <Icon
            icon={icon as IconId}
            size={size}
            noColor
            {...pick(props, "variant", "mirror", "stroke", "outline", "outlineSet", "style")}
          />
        </span>
      )}
      {props.caption && (
        <span className={classes(font, "ml1 truncate", props.labelColor && themeColor(props.labelColor))}>
          {props.caption}
        </span>
      )}
      {props.shortcutId && (
        <span className={props.alignLeft ? "ml-auto" : undefined}>
          <ShortcutHint shortcut={props.shortcutId} color={props.color} />
        </span>
      )}
      {badgeCount !== undefined && (
        <CountBubble count={shortCount(badgeCount)} color={props.bubbleColor ?? ":blue"} />
      )}
    </button>
  );
  // One whose tooltip comes and goes stays the same button, and keeps the keyboard.
  if (!("tooltip" in props)) return button;
  // `tooltip={undefined}` still comes here and spreads to nothing, so the wrapper stays while its
  // options come and go.
  return <Tooltip {...(typeof tooltip === "string" ? { label: tooltip } : tooltip)}>{button}</Tooltip>;
}

const turned = ({ rotate, rotate270 }: IconButtonProps): CSSProperties | undefined =>
  rotate ? { rotate: "90deg" } : rotate270 ? { rotate: "270deg" } : undefined;

/** The given properties, without those that are missing. */
export function pick<T extends object, Key extends keyof T>(
  from: T,
  ...keys: readonly Key[]
): { [Name in Key]?: Exclude<T[Name], undefined> } {
  const picked: { [Name in Key]?: Exclude<T[Name], undefined> } = {};
  // `undefined` is dropped since, in a spread, it would overwrite a value set before it; `false`,
  // 0 and null are copied.
  for (const key of keys) {
    if (from[key] !== undefined) picked[key] = from[key] as Exclude<T[Key], undefined>;
  }
  return picked;
}
