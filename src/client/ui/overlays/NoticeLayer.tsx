import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { leaveField } from "@client/core/window/leaving";
import { entries, print } from "@model/data";
import { useLayoutEffect, useRef, useState } from "react";
import { PrimaryButton, SecondaryButton } from "../buttons/buttons";
import { cell, useCellValue } from "../cell";
import { ShortcutHint } from "../displays/ShortcutKeys";
import { Icon } from "../icons/Icon";
import { classes } from "../styles/colors";
import type { ShownNotice } from "./notices";
import { OverlayLayer } from "./OverlayLayer";
import "./notices.css";

/** How high a guide stands in the corner of the notices, which must not hide its buttons. */
export const guideInCorner = cell(0);

type NoticeProps = { readonly notice: ShownNotice };

/** The passing messages, above everything else: short ones at the top, the others in the corner. */
export function NoticeLayer() {
  const notices = Array.from(entries(useQuery(":notifications")), ([, notice]) => notice).sort(
    (a, b) => +a["shown-at"] - +b["shown-at"],
  );
  const isNarrow = useQuery(":window/narrow?");
  const guide = useCellValue(guideInCorner);
  const isOverBar = useQuery(":topic")?.[0] === ":drafts" || isNarrow || guide > 0;
  return (
    <OverlayLayer isTopmost>
      <div className="notices is-top" aria-live="polite">
        {notices.map((notice) => notice["flash?"] && <FlashNotice key={print(notice.id)} notice={notice} />)}
      </div>
      <div
        className={classes("notices is-corner", isOverBar && "is-over-bar")}
        style={{ marginBottom: guide }}
        aria-live="polite"
      >
        {notices.map((notice) => !notice["flash?"] && <NoticeToast key={print(notice.id)} notice={notice} />)}
      </div>
    </OverlayLayer>
  );
}

export function FlashNotice({ notice }: NoticeProps) {
  const { dispatch } = useApp();
  const { emoji, icon, message, shortcut } = notice;
  if (notice["heard?"]) return <p className="off-screen">{message}</p>;
  if (notice["working?"]) {
    return (
      <div className="panel flex-col items-center gap2 pv3 ph3p5 f7 fade-in">
        <span className="loader w3 h3" />
        {message}
      </div>
    );
  }
  return (
    // biome-ignore lint/a11y: it goes by itself, and must not take the focus from the text
    <div
      className="panel flex-c gap2 pv2 ph3 br-pill f7 pe-a pointer fade-in"
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => dispatch(event(":notifications/dismiss", { "notification-id": notice.id }))}
    >
      {emoji && <span>{emoji}</span>}
      {icon && <Icon icon={icon} size={20} color={icon === ":warn" ? ":warning-mark" : ":muted"} />}
      <span>{message}</span>
      {shortcut && <ShortcutHint shortcut={shortcut} />}
    </div>
  );
}

const hues: Readonly<Record<string, string>> = { ":error": "red", ":warn": "orange", ":success": "green" };

/** A dialog that closes with the error takes its alert away before anybody hears it. */
const HEARD_MS = 1000;

const firstDrawn = new WeakMap<ShownNotice, number>();

export function NoticeToast({ notice }: NoticeProps) {
  const { dispatch, text } = useApp();
  const { button, "other-button": other, id, message, title, "disappear-after": duration } = notice;
  const holdsWords = button?.event?.[0] === ":clipboard/copy";
  const hue = hues[notice.kind ?? ""] ?? "blue";
  const [isHeld, setHeld] = useState(false);
  const bar = useRef<HTMLDivElement>(null);
  const hold = () => {
    setHeld(true);
    if (!isHeld) dispatch(event(":notifications/cancel-disappear", { "notification-id": id }));
  };

  // From the time of showing, since a dialog that opens draws the notices anew.
  const shownAt = +notice["shown-at"];
  const [isNews] = useState(() => Date.now() - (firstDrawn.get(notice) ?? Date.now()) < HEARD_MS);
  useLayoutEffect(() => {
    if (!firstDrawn.has(notice)) firstDrawn.set(notice, Date.now());
  }, [notice]);
  useLayoutEffect(() => {
    if (!duration || isHeld) return;
    const timing = { duration, delay: shownAt - Date.now(), fill: "forwards" } as const;
    const countdown = bar.current?.animate({ width: ["100%", "0%"] }, timing);
    return () => countdown?.pause();
  }, [duration, isHeld, shownAt]);

  // What is typed beside the text may go away with its field. Whoever only dismisses the notice types on.
  const act = (events: readonly AppEvent[]) => () => {
    leaveField(window);
    for (const each of events) dispatch(each);
  };
  return (
    // biome-ignore lint/a11y: its buttons are what the keyboard reaches, and their clicks arrive here
    <div
      role={notice.kind === ":error" && isNews ? "alert" : "status"}
      className="notice-toast panel fade-in"
      onMouseMove={hold}
      onFocus={hold}
      onMouseDown={(press) => press.preventDefault()}
      onClick={({ target }) => {
        if (!holdsWords || (target as Element).closest("button"))
          dispatch(event(":notifications/dismiss", { "notification-id": id, "force?": true }));
      }}
    >
      <div className={`countdown bg-${hue}-10`}>
        <div ref={bar} className={`h-100 bg-${hue}-40`} />
      </div>
      {title && <div className="semibold">{title}</div>}
      <div className={classes(title && "muted")}>{message}</div>
      <div className="flex-ec flex-wrap gap2 mt2">
        {notice["contact-support?"] && (
          <SecondaryButton small onClick={act([event(":sidebar/toggle-support")])}>
            {text("notifications/contact-support", "Contact support")}
          </SecondaryButton>
        )}
        {(!button || button["ok?"] || holdsWords) && (
          <SecondaryButton small>{text("notifications/ok", "Ok")}</SecondaryButton>
        )}
        {other && (
          <SecondaryButton small onClick={act([other.event])}>
            {other.label}
          </SecondaryButton>
        )}
        {button && (
          <PrimaryButton
            small
            onClick={act([...(button.event ? [button.event] : []), ...(button.events ?? [])])}
          >
            {button.label}
          </PrimaryButton>
        )}
      </div>
    </div>
  );
}
