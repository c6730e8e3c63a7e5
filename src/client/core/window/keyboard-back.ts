// Whatever closes gives the keyboard back from here, to where the writer was: the text, a field, or the control that they
// had come to by keys.

import { isCovered } from "./covered";
import { areKeysHeld, isFieldAwaited } from "./held-keys";
import { hearKeys } from "./key-order";
import { isOnlyAway } from "./leaving";
import { copyOfKey } from "./waiting-keys";

type Stop = {
  readonly element: HTMLElement;
  readonly isText: boolean;
  /** A press on a button only passes it on its way to what that opens. */
  readonly isPassed: boolean;
};

/** The document knows its caret, also while the line has no editor. */
type Text = {
  readonly has: (element: HTMLElement) => boolean;
  /** Tells whether the next key writes there. */
  readonly enter: () => boolean;
};

let text: Text | undefined;

export function textWithCaret(given: Text): void {
  text = given;
}

/** Whether it is a part of the document in which one writes. */
export const isInText = (element: Element): boolean =>
  element instanceof HTMLElement && (text?.has(element) ?? false);

/** For whoever leaves the tools of the text. */
export const enterText = (): void => void text?.enter();

const MOST = 100;
const movingKeys = /^(Tab|Arrow\w+|Home|End|PageUp|PageDown|F\d+)$/;
let lastKey: KeyboardEvent | undefined;
let way: readonly Stop[] = [];
/** Whoever presses somewhere chooses where to go on. If that takes no keyboard, the next key leads back. */
let isPressing = false;

/** Adds where the keyboard is now, or should be as soon as nothing covers it. */
export function noteKeyboard(element: Element | null): void {
  if (!(element instanceof HTMLElement) || element === document.body || way.at(-1)?.element === element)
    return;
  const isText = isInText(element);
  const isPassed = !element.matches(":read-write, [readonly]") && !movingKeys.test(lastKey?.key ?? "");
  const stays = (stop: Stop) =>
    stop.isText
      ? !isText
      : stop.element.isConnected && !(stop.element === element && stop.isPassed === isPassed);
  way = [...way.filter(stays), { element, isText, isPassed }].slice(-MOST);
}

let isReturning = false;
/** The field in which the writer was when they went to another window. */
let awayFrom: Element | undefined;
let putBack = () => {};

/**
 * For what returns the keyboard. Some fields select their text for whoever enters them, and the next letter would take the
 * place of all that was typed before. Who only comes back goes on at the caret.
 */
export function comingBack(act: () => void): void {
  isReturning = true;
  act();
  isReturning = false;
}

/** Runs before the field hears that it has the keyboard. */
function noteCaret({ target: field }: FocusEvent): void {
  const stays = isReturning || field === awayFrom;
  awayFrom = undefined;
  putBack = () => {};
  if (!stays || !(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  const { selectionStart: start, selectionEnd: end } = field;
  if (start !== null) putBack = () => field.setSelectionRange(start, end);
}

const isUsable = (element: Element): boolean =>
  element.isConnected && !element.closest("[inert], :disabled") && element.checkVisibility();

function enter(element: HTMLElement): boolean {
  if (!isUsable(element)) return false;
  comingBack(() => element.focus({ preventScroll: true }));
  return element.contains(document.activeElement);
}

function leadBack(): void {
  const { activeElement: active, body } = document;
  const isPassed = way.findLast(({ element }) => element === active)?.isPassed ?? true;
  const isTaken = active && active !== body && isUsable(active);
  if (isTaken && (!isPassed || active.closest(".overlay-layer, dialog"))) return;
  const stops = way.toReversed();
  for (const { element, isText } of stops.filter((stop) => !stop.isPassed)) {
    if (isText && !isCovered(window)) {
      if (text?.enter()) return;
      break;
    }
    if (enter(element)) return;
  }
  if (!isFieldAwaited()) {
    // A press may have led to a text in which nobody was before.
    const isSettled = isTaken || (!isCovered(window) && text?.enter());
    if (!isSettled) stops.some(({ element, isText }) => !isText && enter(element));
    // Whoever waits for a text that is still to come would type into a button.
  } else if (isTaken) (active as HTMLElement).blur();
}

/** Whoever goes through the window by Tab, or past its last control, doesn't write. */
export const isAmongControls = (): boolean => way.at(-1)?.isText === false && !way.at(-1)?.isPassed;

/** The Enter that has closed something would part a line where the keyboard is now. */
function endKey(): void {
  if (lastKey?.key === "Enter" && lastKey.target !== document.activeElement) lastKey.preventDefault();
}

/** To be called when something has closed. Whatever has taken the keyboard meanwhile keeps it. */
export function giveKeyboardBack(): void {
  leadBack();
  endKey();
}

/** What had the keyboard has gone, or can't be used any more; nobody has left it. */
function isLost(): boolean {
  const last = way.at(-1);
  return Boolean(last && !last.isText && !isUsable(last.element));
}

const PLAIN_BUTTON = "button:not([role=combobox][aria-expanded=true]), a";

/** A letter means nothing to a button on the page that was pressed, unless that shows a list to choose from. */
function isPastButton({ key, target, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  const last = way.at(-1);
  const isLetter = /^\S$/u.test(key) && !metaKey && ctrlKey === altKey;
  return isLetter && last?.element === target && last.isPassed && last.element.matches(PLAIN_BUTTON);
}

function regain(pressed: KeyboardEvent): void {
  lastKey = pressed;
  // It may have been let go outside the window.
  isPressing = false;
  const before = document.activeElement;
  if (!pressed.isTrusted || areKeysHeld()) return;
  if (!isPastButton(pressed) && !(before === document.body && isLost())) return;
  giveKeyboardBack();
  const active = document.activeElement;
  if (!active || active === before) return;
  // The browser types into what has the keyboard now, unless that makes something else of the key.
  pressed.stopImmediatePropagation();
  if (!active.dispatchEvent(copyOfKey(pressed))) pressed.preventDefault();
}

function leave({ target, relatedTarget, isTrusted }: FocusEvent): void {
  const field = target as Element;
  // `leaveField` also tells a field to which its writer still comes back.
  if (isTrusted) awayFrom = isOnlyAway(field) ? field : undefined;
  const isDone =
    /^(Enter|Escape)$/.test(lastKey?.key ?? "") && field.matches(":read-write") && !way.at(-1)?.isText;
  queueMicrotask(() => {
    if (isPressing || relatedTarget || document.activeElement !== document.body) return;
    // Some browsers tell at once when what has the keyboard goes.
    if (isLost()) giveKeyboardBack();
    // A name or a number that a key has finished. Nobody goes on in the field before it.
    else if (isDone && !isCovered(window) && text?.enter()) endKey();
  });
}

if (typeof window === "object") {
  hearKeys("keyboard-back", regain);
  const pressed = () => {
    lastKey = undefined;
    isPressing = true;
  };
  // The click comes after it.
  const released = () => setTimeout(() => (isPressing = false));
  window.addEventListener("pointerdown", pressed, { capture: true });
  for (const end of ["pointerup", "pointercancel"]) window.addEventListener(end, released, { capture: true });
  // Whatever got it may have handed it on.
  document.addEventListener("focusin", noteCaret, { capture: true });
  document.addEventListener("focusin", () => {
    putBack();
    noteKeyboard(document.activeElement);
  });
  document.addEventListener("focusout", leave);
}
