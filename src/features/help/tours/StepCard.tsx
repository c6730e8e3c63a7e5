/*
 * Shows the card of the current tour step in a corner of the window, with buttons to skip the step
 * or to leave the tour. The card is laid out first; a layout effect then compares its size with
 * the box of the element that the step points at, and may move it to another corner before the
 * browser paints. A second effect tells `guideInCorner` how high the card is while it sits in the
 * usual corner. The items of the card are drawn one by one from their kind and value.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { Box } from "@client/core/window/sight";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import { Icon } from "@client/ui/icons/Icon";
import { guideInCorner } from "@client/ui/overlays/NoticeLayer";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { classes } from "@client/ui/styles/colors";
import { useLayoutEffect, useRef, useState } from "react";
import { type Card, type CardItem, lessonText } from "./skill";
import { useTarget } from "./use-target";

function Item({ item: [kind, value] }: { readonly item: CardItem }) {
  const { text } = useApp();
  // Kind and value come out of one tuple, so each case narrows `value` to the type that belongs to
  // its kind.
  switch (kind) {
    case ":info":
      // Splitting at `*` leaves the marked words at the odd places: "Click *Outline* now" gives
      // "Click ", "Outline" and " now". A line that begins with `*` has an empty first part, so
      // the count still holds.
      return (
        <p>
          {lessonText(text, value)
            .split("*")
            .map((part, index) => (index % 2 === 1 ? <em key={part}>{part}</em> : part))}
        </p>
      );
    case ":icon":
      return <Icon icon={value} size={48} />;
    case ":type":
      return <code>{lessonText(text, value)}</code>;
    case ":cta":
      return <PrimaryButton onClick={value.event}>{lessonText(text, value.label)}</PrimaryButton>;
    case ":shortcut":
      return <ShortcutKeys chord={value} large />;
  }
}

/** The corners that the card may take, the usual one first. */
const corners = ["is-bottom is-right", "is-bottom is-left", "is-top is-right", "is-top is-left"] as const;
type Corner = (typeof corners)[number];

/** From the window's edges, with some air. */
const MARGIN_X = 24;
const MARGIN_Y = 88;

/** The first corner in which the card leaves its target free. */
function freeCorner({ offsetWidth: width, offsetHeight: height }: HTMLElement, target: Box): Corner {
  // In a window 1000 wide and 800 high, a card of 300 by 200 at the bottom right covers a target
  // whose right edge is past 676 and whose bottom edge is past 512.
  const covers = (corner: Corner) => {
    const reachesX = corner.includes("right")
      ? target.right > innerWidth - width - MARGIN_X
      : target.left < width + MARGIN_X;
    const reachesY = corner.includes("bottom")
      ? target.bottom > innerHeight - height - MARGIN_Y
      : target.top < height + MARGIN_Y;
    // Both must hold, since a target that is only level with the card, or only above or below it,
    // stays free.
    return reachesX && reachesY;
  };
  // A target so large that it reaches into all the corners gets the usual one.
  return corners.find((corner) => !covers(corner)) ?? corners[0];
}

/** The shown card of the running tour. It keeps the last one while it slides out. */
export function StepCard() {
  const { text } = useApp();
  const current = useQuery(":skills/current");
  const isShown = Boolean(current?.["shown?"]);
  const last = useRef<Card>(undefined);
  // Written only while there is a step, so the card still has its content when the tour has gone.
  // Before the first tour it is undefined, and the card is empty and inert.
  if (current) last.current = current.step;
  const card = last.current;
  const box = useRef<HTMLElement>(null);
  const target = useTarget(card?.cursor?.["element-id"]);
  const [corner, setCorner] = useState<Corner>(corners[0]);
  useLayoutEffect(() => {
    // Without a target the card stays in the corner that it had.
    if (isShown && target && box.current) setCorner(freeCorner(box.current, target));
  }, [isShown, target]);
  useLayoutEffect(() => {
    // The height counts only for a shown card in the first corner; in the others nothing is
    // reported.
    if (!isShown || corner !== corners[0] || !card || !box.current) return;
    guideInCorner.set(box.current.offsetHeight);
    // Runs before the next measurement and on unmounting, so no height is left behind when the
    // card hides, moves or changes.
    return () => guideInCorner.set(0);
  }, [isShown, corner, card]);
  // Skipping normally sends the very event that the step awaits, so the control's work is done and
  // the tour moves on as if it had been used. With `skip-only-advances?` the step is forced on
  // instead. A card without an event has its skip button disabled and relies on a button among its
  // items.
  const skip =
    card?.["skip-only-advances?"] || !card?.event
      ? event(":skills/next-step", { "force?": true })
      : card.event;
  return (
    <OverlayLayer isTopmost>
      <section
        ref={box}
        aria-label={text("skills/guide", "Guide")}
        // Dark in both themes, so that it can't be taken for a part of the page.
        className={classes("step-card dark-mode", corner, isShown && "is-shown")}
        inert={!isShown}
        // A press leaves the keyboard in the text.
        onMouseDown={(press) => press.preventDefault()}
      >
        <div className="step-card-items" aria-live="polite">
          {card?.["card-items"].map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: each card is drawn anew
            <Item key={index} item={item} />
          ))}
        </div>
        <footer>
          <SecondaryButton small disabled={!card?.event} onClick={skip}>
            {text("skills/skip-step", "Skip Step")}
          </SecondaryButton>
          <SecondaryButton small onClick={event(":skills/abort")}>
            {text("skills/exit", "Exit Guide")}
          </SecondaryButton>
        </footer>
      </section>
    </OverlayLayer>
  );
}
