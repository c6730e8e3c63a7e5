import { useQuery } from "@client/core/views/view";
import { IsOpenContext } from "@client/core/window/workplace";
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from "react";
import { type Action, useAction } from "../buttons/action";
import { usePresence } from "../instance";
import { keepDrag } from "../lists/drags";
import { classes } from "../styles/colors";
import { useEscape, useKeyboardBack } from "./escape";
import { OverlayHost, OverlayLayer } from "./OverlayLayer";
import { type OpenFlag, useOpen } from "./open-flag";

type Labels = {
  readonly role?: "dialog" | "alertdialog" | undefined;
  readonly "aria-labelledby"?: string | undefined;
  readonly "aria-describedby"?: string | undefined;
};

export type ModalProps = Labels & {
  readonly open: OpenFlag;
  readonly children: ReactNode;
  readonly id?: string;
  /** What a click beside the content and Escape ask for; only its effect on the flag closes the modal. */
  readonly shadowEvent?: Action<void> | undefined;
  readonly shadowColor?: string | undefined;
  readonly zIndex?: number | string;
  /** Doesn't darken the page. */
  readonly noOverlay?: boolean;
  /** Draws the content alone, over the page. */
  readonly noShadow?: boolean;
};

/** Content over everything else, which can't be used as long as it is open. */
export function Modal(props: ModalProps) {
  const isOpen = useOpen(props.open);
  const { isPresent, isLeaving } = usePresence(isOpen, 100);
  if (!isPresent) return null;
  if (props.noShadow) {
    return <OverlayLayer>{isLeaving ? null : props.children}</OverlayLayer>;
  }
  return <NativeModal {...props} isOpen={isOpen} />;
}

const chosen = ':is([aria-pressed="true"], [aria-selected="true"])';

/** A dialog that begins with tabs gives the focus to the chosen one. */
function startAtChoice(first: Element | null): void {
  if (!first?.matches('[aria-pressed], [aria-selected], [role="tablist"]')) return;
  // Chromium starts at the list itself where that is too narrow for its tabs.
  const list = first.closest('[role="tablist"]') ?? first.parentElement;
  list?.querySelector<HTMLElement>(`:scope > ${chosen}`)?.focus();
}

function NativeModal(props: ModalProps & { readonly isOpen: boolean }) {
  const { isOpen, noOverlay, shadowColor, shadowEvent, zIndex = 10001 } = props;
  const run = useAction();
  const dialog = useRef<HTMLDialogElement>(null);
  const isPressedBeside = useRef(false);
  const dismiss = () => run(shadowEvent, undefined);
  useEscape(isOpen, dismiss);

  // It closes before it fades, so that whatever follows can take the focus at once.
  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element || !isOpen) return;
    if (!element.open) {
      element.showModal();
      startAtChoice(element.ownerDocument.activeElement);
    }
    return () => element.close();
  }, [isOpen]);

  return (
    <dialog
      ref={dialog}
      id={props.id}
      role={props.role}
      aria-modal
      aria-labelledby={props["aria-labelledby"]}
      aria-describedby={props["aria-describedby"]}
      // React would give the keyboard back to the pressed button for as long as the dialog fades.
      inert={!isOpen}
      // The browser would close the dialog by itself at a second Escape.
      {...{ closedby: "none" }}
      className={classes("modal", !noOverlay && "bg-overlay", !isOpen && "is-leaving")}
      style={{ zIndex, ...(shadowColor ? { backgroundColor: shadowColor } : {}) } as CSSProperties}
      onCancel={(cancel) => {
        if (cancel.target === cancel.currentTarget) cancel.preventDefault();
      }}
      onDragEnter={keepDrag}
      onDragOver={keepDrag}
      onDrop={keepDrag}
      onMouseDown={(press) => {
        isPressedBeside.current = press.target === press.currentTarget;
      }}
      onMouseUp={(release) => {
        release.stopPropagation();
        // Text may be selected from inside to beyond the edge without losing the dialog.
        if (release.target === release.currentTarget && isPressedBeside.current) dismiss();
        isPressedBeside.current = false;
      }}
    >
      <IsOpenContext value={isOpen}>
        <OverlayHost isModal={isOpen}>{props.children}</OverlayHost>
      </IsOpenContext>
    </dialog>
  );
}

type DialogPanelProps = Labels & {
  readonly open: boolean;
  readonly children: ReactNode;
  readonly width?: number | string;
  readonly modalWidth?: number | string;
  readonly translateX?: number;
  readonly deskOnly?: boolean;
  readonly className?: string;
  readonly wrapperClass?: string;
  /** While closed, the lower edge stays in sight. */
  readonly peek?: boolean;
};

/** A panel that slides down from the top edge of the window, over the page. */
export function DialogPanel(props: DialogPanelProps) {
  const { open, peek = false, translateX, deskOnly } = props;
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const isDesk = useQuery(":topic")?.[0] === ":desk" || Boolean(deskOnly);
  const sidebar = useQuery(":sidebar-left");
  const pageLeft =
    (useQuery(":left-gutter")?.width ?? 0) +
    (useQuery(":view-format/gutter-left")?.width ?? 0) +
    (sidebar?.["unpinned?"] || sidebar?.["no-room?"] ? 0 : (sidebar?.width ?? 0));
  const { isPresent } = usePresence(open || peek, 500);
  useKeyboardBack(open);
  const left = translateX ?? (isNarrow ? 0 : isDesk ? 130 : pageLeft);
  const slide = "transform 0.3s ease, top 0.3s ease, left 0.3s ease";
  const stop = (press: { stopPropagation(): void }) => press.stopPropagation();
  const labels = open
    ? {
        role: props.role ?? "dialog",
        "aria-modal": true,
        "aria-labelledby": props["aria-labelledby"],
        "aria-describedby": props["aria-describedby"],
      }
    : {};
  return (
    // biome-ignore lint/a11y: it only keeps presses and drops from the page
    <div
      {...labels}
      inert={!open && !peek}
      className={classes("fixed z1004 br3 br--bottom", props.className, isDesk && "fixed-centered")}
      style={{
        left,
        width: props.width ?? (isNarrow ? "100%" : (props.modalWidth ?? 600)),
        borderTop: 0,
        boxShadow: "var(--shadow-dialog)",
        opacity: open || peek ? 1 : 0,
        top: peek && !open ? 60 : 0,
        transform: open ? "translateY(0)" : "translateY(-100%)",
        transition: open ? slide : `${slide}, opacity 0s linear 0.3s`,
      }}
      onDragEnter={keepDrag}
      onDragOver={keepDrag}
      onDrop={keepDrag}
      onMouseDown={stop}
      onMouseUp={stop}
    >
      <div
        className={props.wrapperClass ?? "bg-page small-shadow br3 br--bottom overflow-y-auto"}
        style={{ maxHeight: "100vh" }}
      >
        {isPresent && props.children}
      </div>
    </div>
  );
}
