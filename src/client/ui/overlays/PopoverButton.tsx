import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { type CSSProperties, type ReactNode, useRef } from "react";
import { useInstanceId } from "../instance";
import { classes } from "../styles/colors";
import type { Flag } from "./open-flag";
import { Popover } from "./Popover";
import type { Corner } from "./position";

type PopoverButtonProps = {
  /** What the popover shows. */
  readonly content: ReactNode;
  /** What one presses to open it. */
  readonly children: ReactNode;
  readonly flag?: Flag | undefined;
  readonly anchorPos?: Corner | undefined;
  readonly viewPos?: Corner | undefined;
  readonly triggerClass?: string | undefined;
  readonly popoverClasses?: string | undefined;
  readonly zIndex?: number | undefined;
  readonly matchWidth?: boolean | undefined;
  readonly preventOverflow?: boolean | undefined;
  readonly fitAbove?: boolean | undefined;
  readonly autoFlip?: boolean | undefined;
  readonly useLegacy?: boolean | undefined;
  readonly disabled?: boolean | undefined;
};

/** A trigger with its own popover. Clicks inside the panel reach the trigger too, so a choice closes it. */
export function PopoverButton(props: PopoverButtonProps) {
  const { dispatch } = useApp();
  const id = useInstanceId();
  const anchor = useRef<HTMLDivElement>(null);
  const flag = props.flag ?? [":popover-btn", id];
  return (
    // biome-ignore lint/a11y: the trigger inside is what the keyboard reaches
    <div
      className="popover-button"
      onClick={() => {
        if (!props.disabled) dispatch(event(":ui/toggle", { flag }));
      }}
    >
      <div
        ref={anchor}
        id={id}
        className={props.triggerClass}
        style={{ anchorName: `--${id}` } as CSSProperties}
      >
        {props.children}
      </div>
      <Popover
        open={flag}
        anchor={anchor}
        anchorCorner={props.anchorPos ?? "bottom right"}
        popoverCorner={props.viewPos ?? "top right"}
        shadow
        className={classes(props.popoverClasses, "z10001")}
        anchorId={id}
        zIndex={props.zIndex}
        matchWidth={props.matchWidth}
        preventOverflow={props.preventOverflow}
        autoFlip={props.autoFlip}
        fitAbove={props.fitAbove}
        useLegacy={props.useLegacy}
      >
        {props.content}
      </Popover>
    </div>
  );
}
