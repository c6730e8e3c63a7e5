/*
 * Joins a button and the popover it opens through one flag: the button toggles it, the popover
 * shows by it, and closing turns it off. Neither component holds an open state of its own, so
 * whatever sets the flag can open or close the menu. SegmentButton builds on MenuButton by sharing
 * a flag with it, so that a press on the segment opens the same menu, placed beside the whole
 * segment.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import {
  type CSSProperties,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  type RefObject,
  useRef,
} from "react";
import { type Action, useAction } from "../buttons/action";
import { IconButton, type IconButtonProps, pick } from "../buttons/IconButton";
import { Icon, type IconId } from "../icons/Icon";
import { useInstanceId } from "../instance";
import { type Color, classes, themeColor } from "../styles/colors";
import { Menu, type MenuOptions } from "./Menu";
import type { MenuItems } from "./menu-item";
import { type Flag, useOpen } from "./open-flag";
import { Popover } from "./Popover";
import type { Corner } from "./position";

/**
 * The width of MenuOptions is left out because width here belongs to the icon button; the menu
 * takes menuWidth instead.
 */
export type MenuButtonProps = Omit<MenuOptions, "width"> &
  Omit<IconButtonProps, "icon" | "onClick" | "style" | "ref" | "keepFocus"> & {
    readonly items?: MenuItems | undefined;
    readonly icon?: IconId | ReactElement | undefined;
    /** Drawn in place of the icon button; it opens the menu itself. */
    readonly button?: ReactNode;
    /**
     * Goes on the span around the button, while className goes on the icon button itself.
     */
    readonly buttonClass?: string | undefined;
    /**
     * Lets a caller open the menu from elsewhere by setting this flag, as SegmentButton does.
     * Without it, the flag is made from the component's id.
     */
    readonly popoverFlag?: Flag | undefined;
    readonly anchorCorner?: Corner | undefined;
    readonly menuCorner?: Corner | undefined;
    /** Another element to open beside. */
    readonly anchor?: RefObject<Element | null> | undefined;
    /** Shown in place of a menu. */
    readonly rawElement?: ReactNode;
    readonly menuWidth?: number | string | undefined;
    readonly style?: CSSProperties | undefined;
    readonly autoFlip?: boolean | undefined;
    /** What Escape does instead of closing. */
    readonly escapeEvent?: Action<void> | undefined;
  };

/**
 * The keyboard stays in a text until somebody presses an arrow, or nowhere, from where the next letter finds the caret.
 * What can be dragged needs the press.
 */
function stayInText(press: MouseEvent): void {
  const { activeElement, body } = document;
  // An input or textarea isn't content-editable, so a press made from there isn't held back.
  const isInText = activeElement instanceof HTMLElement && activeElement.isContentEditable;
  // Preventing the default of the press keeps the focus from moving to the button; the click still
  // follows and opens the menu. On something draggable it would also keep the drag from starting.
  if ((isInText || activeElement === body) && !press.currentTarget.closest("[draggable=true]"))
    press.preventDefault();
}

/** A button, by default three dots, that opens a menu. */
export function MenuButton(props: MenuButtonProps) {
  // Names the span, the anchor in the styles and the default flag alike, so several menu buttons
  // on a page don't open each other's menus.
  const id = useInstanceId();
  const place = useRef<HTMLSpanElement>(null);
  const flag: Flag = props.popoverFlag ?? `:popover-menu/component-${id}`;
  const isOpen = useOpen(flag);
  // The popover and the menu both close by this. A shadowEvent takes the place of turning the flag
  // off, so it has to bring that about itself, or the menu stays open.
  const close: Action<void> = props.shadowEvent ?? event(":ui/toggle-off", { flag });
  const { menuWidth, autoFlip, preventOverflow, rawElement, small = true } = props;
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the keyboard where it is */}
      <span
        ref={place}
        id={id}
        className={classes("inline-flex", props.buttonClass)}
        style={{ anchorName: `--${id}` } as CSSProperties}
        onMouseDown={stayInText}
      >
        {props.button ?? (
          <IconButton
            {...buttonProps(props)}
            icon={props.icon ?? ":ui/more"}
            size={props.size ?? 16}
            small={small}
            aria-haspopup="menu"
            aria-expanded={isOpen}
            onClick={event(":ui/toggle", { flag })}
          />
        )}
      </span>
      <Popover
        open={flag}
        anchor={props.anchor ?? place}
        anchorCorner={props.anchorCorner ?? "bottom right"}
        popoverCorner={props.menuCorner ?? "top right"}
        shadowEvent={close}
        escapeEvent={props.escapeEvent}
        style={props.style}
        autoFlip={autoFlip}
        preventOverflow={preventOverflow}
        anchorId={props.anchor ? undefined : id}
        noAnchor={props.anchor !== undefined}
      >
        {rawElement ?? (
          <Menu
            {...pick(props, ...menuKeys)}
            items={props.items ?? []}
            width={menuWidth}
            shadowEvent={close}
            parentFlag={flag}
          />
        )}
      </Popover>
    </>
  );
}

/**
 * An option of the menu that isn't named here doesn't get through from the props. The items,
 * width, shadowEvent and parentFlag are set by MenuButton itself.
 */
const menuKeys = [
  "aria-label",
  "minWidth",
  "maxWidth",
  "reverse",
  "fuzzySearch",
  "searchPlaceholder",
  "noForceLeftMargin",
  "menuClass",
  "keepOpenOnClick",
  "compact",
  "preventOverflow",
] as const;

/**
 * Anything the icon button should take from the props has to be named here. MenuButton sets the
 * icon, size, small and onClick after these, and an id given in the props goes to the button, not
 * to the span around it.
 */
const buttonProps = (props: MenuButtonProps) =>
  pick(
    props as IconButtonProps,
    "label",
    "caption",
    "labelClass",
    "rotate",
    "className",
    "width",
    "loading",
    "circle",
    "color",
    "hoverColor",
    "fontSize",
    "alignLeft",
    "id",
    "background",
    "hoverBackground",
    "disabled",
    "noFrame",
    "tooltip",
    "aria-label",
  );

type SegmentButtonProps = {
  /**
   * The first segment, at 0, gets no border on its left; the later ones do if a borderColor is
   * given.
   */
  readonly index: number;
  readonly label?: string;
  readonly icon?: IconId;
  readonly iconColor?: Color;
  readonly size?: number;
  readonly caption?: string;
  readonly onClick?: Action<void>;
  readonly popover?: MenuButtonProps;
  readonly popoverId?: Keyword | string;
  /**
   * Turned on while the mouse is over the segment and off when it leaves, apart from the flag of
   * the menu.
   */
  readonly hoverFlag?: Flag;
  readonly background?: Color;
  readonly hoverColor?: Color;
  readonly borderColor?: Color;
  readonly padding?: string;
  readonly gap?: string;
  readonly className?: string;
};

/** One part of a bar of joined buttons, with a menu of its own where it has one. */
export function SegmentButton(props: SegmentButtonProps) {
  const { background, borderColor, hoverColor, hoverFlag: hover, iconColor, index, popover } = props;
  const { dispatch } = useApp();
  const run = useAction();
  const id = useInstanceId();
  // The menu opens beside this whole segment, not beside the smaller button that MenuButton draws
  // in it.
  const segment = useRef<HTMLDivElement>(null);
  // MenuButton gets this in place of any popoverFlag in the popover's own props. Segments given
  // the same popoverId share one flag and so open together.
  const flag: Flag = [":segment-popover", props.popoverId ?? id];
  const press = () => {
    // An onClick takes the press for itself; the menu then opens from the button that MenuButton
    // draws. With neither an onClick nor a popover, a press does nothing.
    if (props.onClick) run(props.onClick, undefined);
    else if (popover) dispatch(event(":ui/toggle", { flag }));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hovering only shows what belongs to the segment
    <div
      ref={segment}
      className={classes(
        "flex-c h-100",
        index > 0 && borderColor && `bl b--${themeColor(borderColor)}`,
        background && `bg-${themeColor(background)}`,
        hoverColor && `bg-${themeColor(hoverColor)}-hover`,
        props.className,
      )}
      onMouseEnter={hover && (() => dispatch(event(":ui/toggle-on", { flag: hover })))}
      onMouseLeave={hover && (() => dispatch(event(":ui/toggle-off", { flag: hover })))}
    >
      <button
        type="button"
        className={classes("flex-c h-100 minw-0 sans", props.padding ?? "ph2", props.gap ?? "gap1")}
        onClick={press}
      >
        {props.label && (
          <span className="truncate" title={props.label}>
            {props.label}
          </span>
        )}
        {props.icon && <Icon icon={props.icon} size={props.size ?? 16} color={iconColor ?? ":muted"} />}
        {props.caption && (
          <span className="truncate" title={props.caption}>
            {props.caption}
          </span>
        )}
      </button>
      {popover && (
        <MenuButton
          {...popover}
          anchor={segment}
          noFrame
          autoFlip
          preventOverflow
          popoverFlag={flag}
          shadowEvent={event(":ui/toggle-off", { flag })}
        />
      )}
    </div>
  );
}
