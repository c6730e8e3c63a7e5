import { type AppEvent, event } from "@client/core/loop/events";
import { cleanText } from "@client/core/views/texts";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { isCovered, isMarkedBeside } from "@client/core/window/covered";
import { isOfInputMethod, keyChord, keyDescriptor, writesSign } from "@client/core/window/pressed-key";
import type { Direction } from "@client/richtext/editor/caret-moves";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { useLayoutEffect, useRef } from "react";
import { wideningEvent } from "./field-selection";
import "./selection.css";

const arrows: Readonly<Record<string, Direction>> = {
  ArrowUp: ":up",
  ArrowDown: ":down",
  ArrowLeft: ":left",
  ArrowRight: ":right",
  Home: ":left",
  End: ":right",
};

function keyEvent(pressed: KeyboardEvent): AppEvent | undefined {
  const { key, shiftKey, altKey } = pressed;
  if (key === "Tab") return event(":selection/indent", { by: shiftKey ? -1 : 1 });
  const widening = wideningEvent(keyChord(keyDescriptor(pressed)));
  const direction = arrows[key];
  if (widening || !direction) return widening;
  const isMod = pressed.ctrlKey || pressed.metaKey;
  const isVertical = direction === ":up" || direction === ":down";
  const isArrow = key.startsWith("Arrow");
  const isBack = direction === ":up" || direction === ":left";
  if (isMod && (isVertical || !isArrow))
    return event(":selection/jump-to-edge", { "top?": isBack, "shift?": shiftKey });
  // Home and End know no sides.
  const way = isArrow ? direction : isBack ? ":up" : ":down";
  if (!shiftKey) return event(":selection/clear-shift", { direction: way });
  // On a Mac Command leads to the end of the line.
  return isArrow
    ? event(":selection/shift-move", { direction, "alt?": altKey, "mod?": isMod, "edge?": pressed.metaKey })
    : event(":selection/shift-move", { direction, "edge?": true });
}

const typing = (text: string) =>
  event(":selection/delete", { typed: cleanText(text).replace(/[\r\n]+/g, " ") });

const inputEvents: Readonly<Record<string, AppEvent>> = {
  insertParagraph: typing(""),
  insertLineBreak: typing(""),
  historyUndo: event(":undo"),
  historyRedo: event(":redo"),
  formatBold: event(":selection/toggle-mark", { mark: ":bold?" }),
  formatItalic: event(":selection/toggle-mark", { mark: ":italic?" }),
  formatUnderline: event(":selection/toggle-mark", { mark: ":underline?" }),
};

function inputEvent({ inputType, data }: InputEvent): AppEvent | undefined {
  // A keyboard on a screen types several lines when it has them from the clipboard.
  if (inputType === "insertText" && data?.includes("\n"))
    return event(":paste", { text: cleanText(data), "document-paste?": true });
  if (inputType === "insertText" && data) return typing(data);
  if (/^delete.*(Backward|Forward)$/.test(inputType)) return event(":selection/delete", { direction: ":up" });
  return inputEvents[inputType];
}

const copies = (pressed: KeyboardEvent): boolean =>
  /^(Control|Meta)$/.test(pressed.key) || /^Mod-[CX]$/.test(keyChord(keyDescriptor(pressed)) ?? "");

function takeKeyboard(field: HTMLElement, dispatch: App["dispatch"]): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  // Browsers only copy and delete while they have something selected themselves.
  const select = () => getSelection()?.selectAllChildren(field);
  const focus = () => {
    field.textContent = "\u00a0";
    field.focus({ preventScroll: true });
    select();
  };
  const keyDown = (pressed: KeyboardEvent) => {
    if (isCovered(window)) return;
    // A menu that has closed leaves the keyboard nowhere. The browser writes where it is by now.
    if (document.activeElement === document.body) {
      if (isMarkedBeside() && copies(pressed)) return;
      focus();
      if (writesSign(pressed)) pressed.stopPropagation();
    }
    if (document.activeElement !== field || isOfInputMethod(pressed)) return;
    const found = keyEvent(pressed);
    if (!found) return;
    pressed.preventDefault();
    pressed.stopPropagation();
    dispatch(found);
  };
  const beforeInput = (input: InputEvent) => {
    input.preventDefault();
    const found = inputEvent(input);
    if (found) dispatch(found);
  };
  window.addEventListener("keydown", keyDown, { signal, capture: true });
  // A drag that began in an editor is still the browser's, and takes its selection along.
  window.addEventListener("mouseup", () => document.activeElement === field && focus(), { signal });
  // A dialog gives the keyboard back, but not the selection, without which nothing can be typed.
  field.addEventListener("focus", select, { signal });
  field.addEventListener("beforeinput", beforeInput, { signal });
  field.addEventListener("compositionend", ({ data }) => (data ? dispatch(typing(data)) : focus()), {
    signal,
  });
  focus();
  return () => listening.abort();
}

function Field() {
  const { dispatch, text } = useApp();
  const field = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => takeKeyboard(field.current!, dispatch), [dispatch]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: shortcuts of the page don't work in a text area
    <div
      ref={field}
      className="selection-keys"
      role="textbox"
      aria-label={text("selection/label", "Selected paragraphs")}
      tabIndex={-1}
      contentEditable
      spellCheck={false}
    />
  );
}

/**
 * Has the keyboard while several paragraphs are selected and none of them has an editor. Being editable, it gets
 * the letters of every layout and input method, and the browser's clipboard events.
 */
export const SelectionKeys = () =>
  useQuery(":selection/macro?") ? (
    <OverlayLayer>
      <Field />
    </OverlayLayer>
  ) : null;
