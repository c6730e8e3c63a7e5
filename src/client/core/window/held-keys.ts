// Keys for a field that is still on its way: its code is late, the service has to answer first, or its view isn't drawn
// yet. Without this they would be typed into the script.

import type { Field, ParagraphId } from "@model/document/rich-text";
import { isCovered } from "./covered";
import { hearKeys } from "./key-order";
import { isPageClosing } from "./leaving";
import { forgetStop, pressAgain } from "./press-again";
import { isOfInputMethod, keyChord, keyDescriptor, writesSign } from "./pressed-key";
import {
  clippings,
  copyOf,
  held,
  isModifier,
  isPasting,
  isWriting,
  keptKeys,
  leavesPage,
  passOn,
  pressedAt,
  textOfHeld,
  texts,
} from "./waiting-keys";

/** The id of an element, or the text of a paragraph; a text field outside the document has such an id as well. */
export type FieldPlace =
  string | { readonly "paragraph-id": ParagraphId; readonly field?: Field | undefined };

/** Longer than this nobody types for a field without seeing the words. */
const BLIND_MS = 4000;
/** Who has stopped typing by then waits for a field that is sure to come, also on a busy machine or a slow line. */
export const MOST_MS = 30_000;
/** Who pauses for so long in typing has seen what the page shows now. */
export const SEEN_MS = 2000;
/** In this time a view that takes the keyboard by itself is drawn, if the page also had its turns. */
const DRAWN_MS = 300;
const FRAME_MS = 16;
const DRAWN_TURNS = DRAWN_MS / FRAME_MS;
/** It isn't there yet. An Escape behind it is meant for nothing else. */
type AwaitedAnswer = {
  readonly kind: "answer";
  /** Of a question: whoever closes it before it is there wants neither it nor what they typed for it. */
  readonly callOff: (() => void) | undefined;
  /** What is typed for it then waits for as long as that takes, since what has the keyboard will close. */
  readonly isUnderWay: () => boolean;
};

type AwaitedField = {
  readonly kind: "field";
  /** The press that has opened the field. Whatever else follows from that needs no keys. */
  readonly press?: Event | undefined;
  /** Of one that may take the keyboard or not: what had it before. */
  readonly before?: Element | null;
  /** Gives it the keyboard if it is there, and tells whether it has that. */
  readonly enter?: () => boolean;
};

type AwaitedText = {
  readonly kind: "text";
  /** It is being loaded, or its editor. That may take long, so whatever isn't for it works meanwhile. */
  isLoading: boolean;
  /** Its writer knows of no caret there. Until they begin a word, keys are for the page. */
  readonly isNew?: boolean;
  /** Where only this draft's text will do. */
  readonly draftId?: string | undefined;
  /** For keys that can't wait any longer while nothing has the keyboard. */
  readonly write: WriteKey;
};

type Awaited = {
  readonly what: AwaitedAnswer | AwaitedField | AwaitedText;
  readonly hasKeyboard: () => boolean;
  until: number;
  /** Whoever types later than this goes on in the text. */
  readonly blindUntil: number;
  /** How many held keys were pressed before it was asked for, for something else. */
  readonly behind: number;
};

/** What a key writes where there is no editor; `brought` is from the clipboard or an input method. */
type WriteKey = (pressed: KeyboardEvent, brought: string | undefined) => void;

/** Where an input method writes meanwhile: its words come without keys that could be held. */
type Lent = {
  readonly field: HTMLTextAreaElement;
  /** What had the keyboard before. */
  readonly before: HTMLElement;
  readonly key: KeyboardEvent;
};

/** Somebody must hear the letter behind these as well, so it can't come into the text in one piece with them. */
export const followedKeys = new WeakSet<KeyboardEvent>();

let lent: Lent | undefined;
let isComposing = false;
/** What the held keys wait for. Without it they are being typed, one by one. */
let awaited: Awaited | undefined;
const awaitedAnswer = () => (awaited?.what.kind === "answer" ? awaited.what : undefined);
const awaitedText = () => (awaited?.what.kind === "text" ? awaited.what : undefined);
/** How often it was looked for. On a busy computer time alone tells little. */
let turns = 0;
let holding: AbortController | undefined;

/** A draft opens that its writer may only want to read. */
const isGuess = (): boolean => held.length === 0 && Boolean(awaitedText()?.isNew);

/** Keys wait for a field at present, or for their turn. */
export const areKeysHeld = (): boolean => holding !== undefined && !isGuess();

const goesOn = (pressed: KeyboardEvent): boolean =>
  awaited !== undefined && pressedAt(pressed) > awaited.blindUntil;

/** False for somebody who has typed on for so long that they have no field in mind. */
export const mustWait = (pressed: KeyboardEvent): boolean => areKeysHeld() && !goesOn(pressed);

/** The keyboard will go to something that isn't there yet. */
export const isFieldAwaited = (): boolean => awaited !== undefined;

/** The words go where the keyboard is by then. */
function lendField(window: Window, pressed: KeyboardEvent): void {
  const { document } = window;
  const { activeElement } = document;
  // Between two words it is still there.
  if (lent && lent.field === activeElement && held.at(-1) === lent.key) return;
  const before = lent?.field === activeElement ? lent?.before : activeElement;
  if (!(before instanceof HTMLElement)) return;
  const field = document.createElement("textarea");
  field.className = "held-words";
  field.tabIndex = -1;
  (before.closest("dialog") ?? document.body).append(field);
  field.addEventListener("compositionstart", () => (isComposing = true));
  field.addEventListener("compositionend", () => (isComposing = false));
  lent = { field, before, key: pressed };
  field.focus({ preventScroll: true });
  texts.set(pressed, () => field.value);
  held.push(pressed);
}

/** Whoever got no field of their own goes on where they were. */
function takeFieldBack(): void {
  const { field, before } = lent ?? {};
  lent = undefined;
  isComposing = false;
  if (field?.ownerDocument.activeElement === field) before?.focus({ preventScroll: true });
  for (const each of field?.ownerDocument.querySelectorAll(".held-words") ?? []) each.remove();
}

function letGo(): readonly KeyboardEvent[] {
  takeFieldBack();
  holding?.abort();
  holding = undefined;
  awaited = undefined;
  return held.splice(0);
}

/** The keys no longer wait, since it comes too late for them. */
function giveUp(): void {
  const [answer, behind = 0] = [awaitedAnswer(), awaited?.behind];
  if (!answer) return;
  answer.callOff?.();
  // A shortcut before it may have opened something else that it closes.
  const next = held.findIndex((pressed, index) => index >= behind && !isWriting(pressed));
  if (held[next]?.key === "Escape") held.splice(next, 1);
}

/** The keys whose turn would come too late, for whoever types them at once; those of a field only if even they can't wait. */
export function takeHeldKeys(evenWaiting: boolean): readonly KeyboardEvent[] {
  if (awaited && !evenWaiting) return [];
  const text = awaitedText();
  giveUp();
  const keys = letGo();
  if (!text || !(text.isLoading || isNowhere(document))) return keys;
  for (const pressed of keys) text.write(pressed, textOfHeld(pressed));
  return [];
}

/** Whether those that wait can be written now. Others are for what the service still makes, or for a field to come. */
export function areForCaret(): boolean {
  // It knows its caret, also before its editor is there.
  if (awaitedText()) return true;
  const field = lent?.before ?? document.activeElement;
  const isInField = field?.matches("input, textarea, [contenteditable=true]") ?? false;
  // The page leads keys back to a line that is scrolled away. Nobody sees the notice of one that closes.
  const isOnPage = isPageClosing() && isNowhere(document);
  return (isInField || isOnPage) && !awaitedAnswer()?.isUnderWay();
}

/** The Escape may have been held already when a held key before it asked the question. */
function closeQuestion(): void {
  const [callOff, behind = 0] = [awaitedAnswer()?.callOff, awaited?.behind];
  const end = callOff ? held.findIndex(({ key }, index) => index >= behind && key === "Escape") : -1;
  if (end < 0) return;
  callOff?.();
  held.splice(behind, end + 1 - behind);
  awaited = undefined;
  if (held.length === 0) letGo();
}

const isNowhere = ({ activeElement, body }: Document): boolean =>
  !activeElement || activeElement === body || activeElement === lent?.field;

const isInText = ({ activeElement }: Document): boolean =>
  activeElement instanceof HTMLElement && activeElement.isContentEditable;

/** In a dialog without anything to use, such as that of a spinner, it has the keyboard itself, or has lent it. */
export const isInBareDialog = ({ activeElement }: Document): boolean =>
  (activeElement === lent?.field ? lent?.before : activeElement) instanceof HTMLDialogElement;

/** Whether it is for a text that is still to come, and so keeps its place among the words. */
function isForText(pressed: KeyboardEvent): boolean {
  if (isGuess()) return pressed.key !== " " && (writesSign(pressed) || isOfInputMethod(pressed));
  const chord = keyChord(keyDescriptor(pressed)) ?? "";
  // Before the first word there is nothing in it to copy or to undo. On a Mac the browser has Y.
  if (/^Mod-([CXZ]|S-Z)$/.test(chord) || (chord === "Mod-Y" && pressed.ctrlKey)) return held.length > 0;
  return isWriting(pressed) || /^Mod-([ABIU]|S-[UX])$/.test(chord);
}

/**
 * Whoever has come to a button since then, and waits with no words, means that one. Only the browser can press it or go
 * on from it.
 */
function isForControl(pressed: KeyboardEvent): boolean {
  const { activeElement: active, body } = document;
  const { what } = awaited ?? {};
  const hasMoved = what?.kind === "field" && what.before !== undefined && what.before !== active;
  if (!hasMoved || held.length > 0 || !(active instanceof HTMLElement) || active === body) return false;
  const isControl = active.tabIndex >= 0 && !active.matches("dialog, :read-write");
  return isControl && (pressed.key === " " || !writesSign(pressed));
}

/** The keyboard is where the next key is meant to go. */
const isReached = (): boolean =>
  !awaited || (awaited.what.kind === "field" && (awaited.what.enter?.() ?? false));

/** The key waits with those that are held. */
export function hold(pressed: KeyboardEvent): void {
  if (!pressed.isTrusted || pressed.isComposing || isModifier(pressed) || isForControl(pressed)) return;
  if (awaited && awaitedText()?.isLoading) {
    // The text may have the keyboard since a moment ago, and the held words come first.
    const isTooEarly = held.length > 0 && awaited.hasKeyboard();
    if (!isForText(pressed) || leavesPage(pressed) || !(isNowhere(document) || isTooEarly)) return;
  }
  // What is typed there may wait for long, which must bar nobody from closing it or from loading the page anew.
  if (isInBareDialog(document) && !isForText(pressed)) return;
  // The letter that a dead key has begun.
  if (lent?.key.key === "Dead" && held.at(-1) === lent.key && !lent.field.value) return;
  if (isOfInputMethod(pressed) || pressed.key === "Dead") {
    // Those before it are typed at once when its composition starts.
    if (awaited && pressed.view) lendField(pressed.view, pressed);
    return;
  }
  // The key that has asked for the field may still be down.
  if (awaited && pressed.repeat && held.length === 0) {
    pressed.stopImmediatePropagation();
    pressed.preventDefault();
    return;
  }
  // Only the browser can do all that a Tab does, so none waits for a field that is there.
  if (pressed.key === "Tab" && held.length === 0 && isReached()) {
    letGo();
    passOn(pressed);
    return;
  }
  // A dialog that is there already can be closed at any time.
  if (pressed.key === "Escape" && held.length === 0 && !awaitedAnswer()?.callOff && isCovered(window)) {
    // Its field will never have the keyboard then, and the service may not answer for long.
    if (awaitedAnswer()?.isUnderWay() ?? true) letGo();
    return;
  }
  if (awaited && goesOn(pressed)) {
    if (!awaitedAnswer()?.isUnderWay() || pressed.key === "Escape") awaited.until = 0;
    // Until something is typed, all other shortcuts work.
    else if (held.length === 0 && !isForText(pressed)) return;
  }
  pressed.stopImmediatePropagation();
  held.push(pressed);
  // The clipboard opens only for what the browser does by itself.
  if (!isPasting(pressed)) pressed.preventDefault();
  closeQuestion();
}

function holdPasted(paste: ClipboardEvent): void {
  const pressed = held.at(-1);
  if (!paste.isTrusted || !pressed || !isPasting(pressed)) return;
  paste.preventDefault();
  paste.stopImmediatePropagation();
  const clipping = paste.clipboardData?.getData("text/plain") ?? "";
  texts.set(pressed, () => clipping);
  if (paste.clipboardData) clippings.set(pressed, copyOf(paste.clipboardData));
}

/** Keys wait from now on. Whatever is opened last gets them, since a key among them may have opened it. */
function waitFor(
  window: Window,
  hasKeyboard: () => boolean,
  milliseconds: number,
  what: Awaited["what"],
): Awaited {
  const behind = awaited ? held.length : 0;
  const now = performance.now();
  // A text is worth any wait.
  const blindUntil = what.kind === "text" ? Number.POSITIVE_INFINITY : now + BLIND_MS;
  const next = { hasKeyboard, until: now + milliseconds, blindUntil, behind, what };
  awaited = next;
  forgetStop();
  turns = 0;
  const isGoingOn = holding !== undefined;
  holding ??= new AbortController();
  const { signal } = holding;
  // They were pressed before those that are held from now on.
  held.push(...keptKeys.splice(0));
  closeQuestion();
  if (isGoingOn) return next;
  let isWhereMeant = true;
  const step = () => {
    if (signal.aborted) return;
    turns += 1;
    // A word that is being composed would be cut in two; but some keyboards compose for as long as one writes.
    const until = (awaited?.until ?? 0) + (isComposing ? SEEN_MS : 0);
    const isLate = performance.now() >= until && turns > DRAWN_TURNS && !isInBareDialog(window.document);
    const isReady = (isLate || !isComposing) && (awaited?.hasKeyboard() ?? true);
    if (!isReady && !isLate) {
      window.setTimeout(step, FRAME_MS);
      return;
    }
    // By now something else may have the keyboard, such as a dialog.
    const isMissed = !isReady && awaitedText()?.isLoading;
    if (isLate && awaitedText() && (isMissed || isNowhere(window.document))) return void takeHeldKeys(true);
    // Whose words are in the text by now doesn't wait for a question.
    if (isLate && held.length > 0) giveUp();
    if (awaited) isWhereMeant = isReady;
    awaited = undefined;
    takeFieldBack();
    const pressed = held.shift();
    if (!pressed) return void letGo();
    // Each key finds drawn what the one before has changed; and if one fails, the others still have their turn.
    window.setTimeout(step);
    pressAgain(window.document, pressed, isWhereMeant);
  };
  signal.addEventListener("abort", hearKeys("held-keys", hold));
  window.addEventListener("paste", holdPasted, { capture: true, signal });
  window.setTimeout(step);
  return next;
}

let isBehind = false;

/** No field that `act` opens is given the keyboard, nor the next keys. */
export function withoutKeyboard(act: () => void): void {
  isBehind = true;
  try {
    act();
  } finally {
    isBehind = false;
  }
}

/**
 * Keeps the pressed keys for what the writer has asked for, until the returned function is called. They go to the field
 * that has taken the keyboard by then or takes it in the next moments; when none does, to where they would have gone.
 */
export function holdKeys(
  window: Window,
  callOff?: () => void,
  patience = BLIND_MS,
  isUnderWay = () => false,
): () => void {
  const press = awaited?.what.kind === "field" && awaited.what.press;
  if (isBehind || (press && press === window.event)) return () => {};
  const { document } = window;
  const before = document.activeElement;
  let last = before;
  const hasMoved = () => {
    const active = document.activeElement;
    // On its way there the keyboard may pass through the text.
    const isResting = active === last;
    last = active;
    return isResting && active !== before && active !== document.body && active !== lent?.field;
  };
  // Who is in the text goes on there. Something else may have opened that has to be answered first, such as a login.
  const isStillThere = () => document.activeElement === before && !isInText(document);
  const isAwaited = () => isUnderWay() && (isStillThere() || isNowhere(document));
  const hasKeyboard = () => {
    if (isAwaited()) asked.until = performance.now() + BLIND_MS;
    return false;
  };
  const asked = waitFor(window, hasKeyboard, patience, { kind: "answer", callOff, isUnderWay: isAwaited });
  return () => {
    if (awaited === asked) waitFor(window, hasMoved, DRAWN_MS, { kind: "field", before });
  };
}

type ComingText = Pick<AwaitedText, "isNew" | "draftId" | "write"> & { readonly isLoading: () => boolean };

/**
 * What is written waits for a text that is being loaded, and some seconds more until that takes the keyboard. When it
 * doesn't come, `write` gets the keys.
 */
export function holdWords(window: Window, { isLoading, write, isNew = false, draftId }: ComingText): void {
  const before = awaitedText();
  // It was left before it was there.
  if (before?.draftId && draftId && before.draftId !== draftId) takeHeldKeys(true);
  // What they wait for already is more than a guess.
  if (isNew && areKeysHeld()) return;
  const { document } = window;
  const hasKeyboard = () => {
    // Keys that wait already may do so for what is still on the screen.
    text.isLoading ||= isNowhere(document);
    if (!text.isLoading) return false;
    if (!isLoading()) return isInText(document) || isGuess();
    asked.until = performance.now() + BLIND_MS;
    return false;
  };
  const isOnlyLoading = awaitedText()?.isLoading ?? !areKeysHeld();
  const text: AwaitedText = { kind: "text", isLoading: isOnlyLoading, isNew, draftId, write };
  // The button that has led here would take the first space. A dialog may stay while a draft is loaded anew by itself.
  const { activeElement } = document;
  const stays = isNew && activeElement?.closest("dialog");
  if (text.isLoading && !stays && activeElement instanceof HTMLElement && activeElement.matches("button, a"))
    activeElement.blur();
  const asked = waitFor(window, hasKeyboard, BLIND_MS, text);
}

/**
 * Before the editor's code has come, a text can take no key: this one and those behind it wait for that, however long it
 * takes. `enterText` then gives the text the keyboard. Those of somebody who presses elsewhere or leaves are written at
 * once, with `write`.
 */
export function holdForText(
  window: Window,
  pressed: KeyboardEvent,
  code: Promise<unknown>,
  enterText: () => void,
  write: WriteKey,
): void {
  const { document } = window;
  const hasKeyboard = () => {
    if (isNowhere(document)) enterText();
    return !isNowhere(document);
  };
  held.unshift(pressed);
  pressed.stopImmediatePropagation();
  if (!isPasting(pressed)) pressed.preventDefault();
  const asked = waitFor(window, () => false, Number.POSITIVE_INFINITY, {
    kind: "text",
    isLoading: true,
    write,
  });
  void code.then(() => {
    if (awaited === asked) waitFor(window, hasKeyboard, BLIND_MS, { kind: "text", isLoading: false, write });
  });
}

function fieldAt(document: Document, place: FieldPlace): HTMLElement | null | undefined {
  if (typeof place === "string") return document.getElementById(place);
  const { "paragraph-id": id, field = ":content" } = place;
  const name = typeof field === "string" ? field : field.join(" ");
  const texts = document.querySelectorAll<HTMLElement>("[data-text-of][contenteditable=true]");
  return Array.from(texts).find(({ dataset }) => dataset["textOf"] === id && dataset["field"] === name);
}

/** In a text the caret goes behind what is there. */
function enter(element: HTMLElement): void {
  element.focus();
  if (!element.isContentEditable) return;
  const selection = element.ownerDocument.getSelection();
  selection?.selectAllChildren(element);
  selection?.collapseToEnd();
}

/** Gives the keyboard to a field as soon as it is there. The keys that are pressed before that are typed into it. */
export function focusField(window: Window, place: FieldPlace, isAnswer = false): void {
  if (isBehind) return;
  const { document } = window;
  const isEntered = () => Boolean(fieldAt(document, place)?.contains(document.activeElement));
  // Where one types already, no key has to wait.
  if (!holding && isEntered()) return;
  // Who has closed a dialog before its answer came types elsewhere, and waits for no field of it.
  const patience = isAnswer && !holding ? DRAWN_MS : MOST_MS;
  let hadKeyboard = false;
  let wasEntered = false;
  const enterField = () => {
    const element = fieldAt(document, place);
    // Who comes back finds the caret where it was.
    if (element && !isEntered()) wasEntered ? element.focus() : enter(element);
    const isThere = isEntered();
    wasEntered ||= isThere;
    return isThere;
  };
  const hasKeyboard = () => {
    // It has closed again, or is only being drawn anew.
    const soon = performance.now() + DRAWN_MS;
    if (wasEntered && !fieldAt(document, place) && asked.until > soon) [asked.until, turns] = [soon, 0];
    // A panel that closes at the same time may take the keyboard once more.
    const isResting = hadKeyboard && isEntered();
    hadKeyboard = enterField();
    return isResting;
  };
  // One that is there has it before the next key.
  hasKeyboard();
  const asked = waitFor(window, hasKeyboard, patience, {
    kind: "field",
    press: window.event,
    enter: enterField,
  });
}
