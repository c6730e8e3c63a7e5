// A draft may be taken from its writer in the middle of a sentence. What they go on typing is no shortcut of the desk.
import { listenOnPage } from "@client/core/window/page-listeners";

/** Who pauses for so long has seen that the text is gone. */
const PAUSE_MS = 1000;
const shifting: ReadonlySet<string> = new Set(["Shift", "AltGraph", "CapsLock"]);
const editingKeys: ReadonlySet<string> = new Set(["Enter", "Backspace", "Dead", "Process"]);

function isTyped(pressed: KeyboardEvent): boolean {
  const isChord = pressed.ctrlKey || pressed.metaKey || pressed.altKey;
  if (isChord && !pressed.getModifierState("AltGraph")) return false;
  return editingKeys.has(pressed.key) || [...pressed.key].length === 1;
}

listenOnPage((system) => {
  const { window } = system.platform;
  let typedAt = Number.NEGATIVE_INFINITY;
  const forget = () => {
    typedAt = Number.NEGATIVE_INFINITY;
  };
  const take = (pressed: KeyboardEvent) => {
    if (shifting.has(pressed.key)) return;
    const isInText = (pressed.target as HTMLElement).isContentEditable;
    const goesOn =
      isTyped(pressed) &&
      (isInText ||
        (pressed.target === window.document.body &&
          system[":app-state"].value.topic?.[0].startsWith(":desk") &&
          pressed.timeStamp - typedAt < PAUSE_MS));
    if (!goesOn) return forget();
    typedAt = pressed.timeStamp;
    if (isInText) return;
    pressed.preventDefault();
    pressed.stopImmediatePropagation();
  };
  window.addEventListener("keydown", take, { capture: true });
  // Whoever presses somewhere has left on purpose.
  window.addEventListener("pointerdown", forget, { capture: true });
});
