// Browsers prefer keys to all other work. Where they come faster than the page can draw (a slow computer, a device that
// types), no timer, no answer of the service and no write of the disk would get its turn until they pause. So such
// keys are kept for a moment, and what they write comes into the text in longer pieces.

import {
  areForCaret,
  areKeysHeld,
  followedKeys,
  isInBareDialog,
  takeHeldKeys,
} from "@client/core/window/held-keys";
import { hearKeys } from "@client/core/window/key-order";
import { LEAVING_SCREEN } from "@client/core/window/leaving";
import { listenOnPage } from "@client/core/window/page-listeners";
import { pressAgain } from "@client/core/window/press-again";
import { isOfInputMethod, writesSign } from "@client/core/window/pressed-key";
import { copyOfKey, isModifier, keptKeys, passOn } from "@client/core/window/waiting-keys";
import { flushSync } from "react-dom";
import { editorOf } from "../mounted-editors";
import { dropWaiting } from "./typed-on";

/** A key that comes to an idle page waits less. */
const IDLE_MS = 10;
/** Everything else has waited behind so many keys for so long. */
const MOST_KEYS = 5;
const MOST_MS = 1000;
/** From then on the kept keys and the others take turns. */
const KEYS_MS = 200;
const OTHERS_MS = 50;

// No key and no rule makes anything else of these than text. A space can choose the kind of a paragraph, but only
// behind its first word, and the first letter of a sentence may become a capital.
const word = /^[\p{L}\p{N}]+/u;
const words = /^[\p{L}\p{N}]+(?:(?:[,;]? |[.?!] (?!\p{Ll}))[\p{L}\p{N}]+)*/u;

/** What an input method writes isn't the letter of its key. */
const isText = (pressed: KeyboardEvent): boolean =>
  writesSign(pressed) && pressed.key !== "Dead" && !isOfInputMethod(pressed);

const isPlainEnter = (pressed: KeyboardEvent): boolean =>
  pressed.key === "Enter" &&
  !(pressed.repeat || pressed.ctrlKey || pressed.altKey || pressed.metaKey || isOfInputMethod(pressed));

/** The browser alone knows what its other keys do. */
const canWait = (pressed: KeyboardEvent): boolean =>
  (isText(pressed) || isPlainEnter(pressed)) && editorOf(pressed.target) !== undefined;

/** Does what the keys would have done, until the time is over, and takes away those that are done. */
function write(document: Document, keys: KeyboardEvent[], until: number): void {
  let isBehindSpace = false;
  while (keys.length > 0 && !areKeysHeld() && performance.now() < until) {
    const pressed = keys.shift()!;
    const editor = editorOf(document.activeElement);
    const copy = copyOfKey(pressed);
    if (!editor || !isText(pressed)) pressAgain(document, pressed);
    else if (editor.view.dom.dispatchEvent(copy)) {
      editor.type(pressed.key);
      const isWord = word.test(pressed.key);
      isBehindSpace = pressed.key === " " || (isBehindSpace && isWord);
      const end = keys.findIndex((key) => !isText(key));
      const next = keys.slice(0, end < 0 ? undefined : end).map(({ key }) => key);
      const more =
        isWord && !followedKeys.has(copy) && (isBehindSpace ? words : word).exec(next.join(""))?.[0];
      if (more) {
        editor.type(more);
        keys.splice(0, [...more].length);
      }
    }
    // The next key may be for a field that this one has opened.
    flushSync(() => {});
  }
}

listenOnPage((system) => {
  const { window } = system.platform;
  const { port1, port2 } = new MessageChannel();
  let isKeeping = false;
  let keysSinceTurn = 0;
  let lastTurn = 0;
  port1.onmessage = () => {
    keysSinceTurn = 0;
  };

  const writeFor = (milliseconds: number) =>
    write(window.document, keptKeys, performance.now() + milliseconds);
  const takeTurn = () => {
    isKeeping = keptKeys.length > 0;
    if (!isKeeping) return;
    try {
      writeFor(KEYS_MS);
    } finally {
      // One key may fail. Without another turn, all that follow would be kept for good.
      window.setTimeout(takeTurn, OTHERS_MS);
    }
  };

  const take = (pressed: KeyboardEvent) => {
    if (!pressed.isTrusted || isModifier(pressed) || areKeysHeld()) return;
    const now = performance.now();
    if (!isKeeping && now < pressed.timeStamp + IDLE_MS) return;
    if (keysSinceTurn === 0) {
      lastTurn = now;
      port2.postMessage(null);
    }
    keysSinceTurn += 1;
    if (!isKeeping) {
      if (keysSinceTurn <= MOST_KEYS || now < lastTurn + MOST_MS) return;
      isKeeping = true;
      window.setTimeout(takeTurn);
    }
    const waits = canWait(pressed);
    if (waits) keptKeys.push(pressed);
    // Backspace, held down, would go on deleting long after the writer has let it go.
    if (waits || pressed.repeat) {
      pressed.preventDefault();
      pressed.stopImmediatePropagation();
    } else {
      const isBehind = keptKeys.length > 0;
      writeFor(Number.POSITIVE_INFINITY);
      // An Enter before it may have moved the keyboard on, or opened the bar of elements.
      if (!areKeysHeld()) passOn(pressed, isBehind);
    }
  };
  hearKeys("keys-ahead", take);
  // What was typed before these has to be in the text by then.
  const writeAll = ({ type }: Event) => {
    // Whoever presses somewhere no longer waits for a field: the letters stay where the caret was seen. A spinner shows
    // none, and takes no letters; they go on waiting until it closes, or the screen goes.
    const isPress =
      type === LEAVING_SCREEN || (type !== "compositionstart" && !isInBareDialog(window.document));
    do {
      keptKeys.push(...takeHeldKeys(isPress));
      keptKeys.sort((a, b) => a.timeStamp - b.timeStamp);
      writeFor(Number.POSITIVE_INFINITY);
      // One of them may have asked for the next field.
    } while (isPress && areKeysHeld());
    // What another field's keys hold up has its turn later.
    if (!isKeeping) takeTurn();
  };
  for (const type of ["pointerdown", "compositionstart"])
    window.addEventListener(type, writeAll, { capture: true });
  window.addEventListener(LEAVING_SCREEN, (leaving) =>
    areForCaret() ? writeAll(leaving) : dropWaiting(system),
  );
});
