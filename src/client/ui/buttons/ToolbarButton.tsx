/*
 * Puts a tool in a span that carries the id, the anchor for the popover and the context menu, and
 * draws it there as an icon button or, without an icon, as a link button. A popover comes with its
 * flag: the click toggles the flag by an event, `useOpen` reads it back for the tooltip and the
 * screen reader, and the popover, a sibling of the span, is given the same flag.
 */
import { event } from "@client/core/loop/events";
import { useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import { type CSSProperties, type ReactNode, useRef } from "react";
import type { KeyChord } from "../inputs/key-chord";
import { useInstanceId } from "../instance";
import { useContextMenu } from "../overlays/ContextMenu";
import type { MenuItems } from "../overlays/menu-item";
import { type Flag, useOpen } from "../overlays/open-flag";
import { Popover, type PopoverOptions } from "../overlays/Popover";
import type { Corner } from "../overlays/position";
import type { TooltipOptions } from "../overlays/Tooltip";
import { classes } from "../styles/colors";
import type { Action } from "./action";
import { LinkButton } from "./buttons";
import { IconButton, type IconButtonProps, pick } from "./IconButton";

type ToolbarButtonProps = Pick<
  IconButtonProps,
  "color" | "variant" | "mirror" | "stroke" | "outlineSet" | "disabled" | "loading" | "active" | "keepFocus"
> & {
  /**
   * Without one the label becomes a link button, which gets neither the tooltip nor `color`,
   * `active` and `loading`.
   */
  readonly icon?: IconButtonProps["icon"];
  readonly label?: string;
  readonly onClick?: Action<React.MouseEvent>;
  readonly tooltip?: string | TooltipOptions;
  /**
   * Used with a tooltip that is a string; one given as options carries its own.
   */
  readonly tooltipShortcut?: KeyChord | Keyword;
  /**
   * The options are spread last and so can override the corners and the anchor.
   */
  readonly popover?: readonly [
    flag: Flag,
    anchorCorner: Corner,
    popoverCorner: Corner,
    content: ReactNode,
    options?: PopoverOptions,
  ];
  readonly contextMenu?: MenuItems;
  /**
   * Goes on the span around the button, not on the button itself, and names the anchor too.
   */
  readonly buttonId?: string;
  readonly className?: string;
};

/** A tool in a bar over the page. In a narrow window it is larger and has no tooltip. */
export function ToolbarButton(props: ToolbarButtonProps) {
  const { active, contextMenu, disabled, icon, label, popover, tooltip } = props;
  // In a narrow window the colour is `:text` even for an active tool, because `IconButton` puts
  // `color` before `activeColor`. In a wide one an active tool passes no colour, and `:primary`
  // shows.
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const isOpen = useOpen(popover?.[0]);
  const id = useInstanceId();
  const wrapper = useRef<HTMLSpanElement>(null);
  const openContextMenu = useContextMenu(contextMenu);
  // Stands below the hooks, because React needs the same hooks in the same order at each render.
  if (!label && !icon) return null;

  // An `onClick` from the caller takes the place of the toggle, and then has to set the flag
  // itself.
  const onClick = popover && !props.onClick ? event(":ui/toggle", { flag: popover[0] }) : props.onClick;
  const tip = typeof tooltip === "string" ? { label: tooltip, shortcut: props.tooltipShortcut } : tooltip;
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button is inside */}
      <span
        ref={wrapper}
        id={props.buttonId ?? id}
        className={classes("toolbar-button", isNarrow && "is-narrow", props.className)}
        style={{ anchorName: `--${props.buttonId ?? id}` } as CSSProperties}
        onContextMenu={contextMenu && openContextMenu}
      >
        {icon ? (
          <IconButton
            {...pick(
              props,
              "variant",
              "mirror",
              "stroke",
              "outlineSet",
              "disabled",
              "loading",
              "active",
              "keepFocus",
            )}
            icon={icon}
            onClick={onClick}
            activeColor=":primary"
            color={disabled ? undefined : isNarrow ? ":text" : active ? undefined : props.color}
            caption={label}
            noFrame={isNarrow}
            size={isNarrow ? 20 : 16}
            // An empty one while the popover is open: without any, the button would be made anew and lose the focus.
            tooltip={isNarrow ? undefined : tip && (isOpen ? {} : tip)}
            aria-label={label ?? (typeof tip?.label === "string" ? tip.label : undefined)}
            aria-haspopup={popover && "true"}
            aria-expanded={popover && isOpen}
          />
        ) : (
          <LinkButton onClick={onClick} disabled={disabled} align=":left" removeDecorations fontSize="f7">
            {label}
          </LinkButton>
        )}
      </span>
      {popover && (
        <Popover
          open={popover[0]}
          anchor={wrapper}
          anchorCorner={popover[1]}
          popoverCorner={popover[2]}
          anchorId={props.buttonId ?? id}
          {...popover[4]}
        >
          {popover[3]}
        </Popover>
      )}
    </>
  );
}
