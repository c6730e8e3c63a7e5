import type { System } from "../core/components";
import { event, handle, handlerOf } from "../core/events";
import { listenOnPage } from "../core/page-listeners";
import { type KeyDescriptor, keyDescriptor } from "./key-descriptor";

declare module "../core/events" {
  interface Events {
    ":environment/touch-detected": null;
  }
}

export type KeyPlace = { readonly "in-input?": boolean; readonly "input-id"?: string };

/** Gives the command that a key stands for at the moment, if there is one. */
type MatchShortcut = (system: System, descriptor: KeyDescriptor, place: KeyPlace) => object | undefined;

let matchShortcut: MatchShortcut | undefined;

/** Registers the table of shortcuts. It gets every key that no field has used. */
export function matchShortcutsWith(match: MatchShortcut): void {
  matchShortcut = match;
}

handle(":environment/touch-detected", () => ({ "apply-ops": [{ p: [":env-info", ":touch?"], set: true }] }));

const heldKeys = new Set(["Control", "Meta", "Shift"]);

listenOnPage((system) => {
  const { dispatch } = system;
  const { document, navigator } = system.platform.window;
  if (navigator.maxTouchPoints > 0) dispatch(event(":environment/touch-detected"));

  document.addEventListener("keydown", (pressed) => {
    if (pressed.isComposing) return;
    const descriptor = keyDescriptor(pressed);
    const input = (pressed.target as Element).closest?.("input, textarea");
    const command = matchShortcut?.(system, descriptor, {
      "in-input?": Boolean(input),
      "input-id": input?.id,
    });
    if (!command) return;
    pressed.preventDefault();
    dispatch(event(":keyboard/run-command", { ...descriptor, command }));
  });
  document.addEventListener("keyup", (released) => {
    if (heldKeys.has(released.key) && handlerOf(":keyboard/keyup"))
      dispatch(event(":keyboard/keyup", keyDescriptor(released)));
  });
});
