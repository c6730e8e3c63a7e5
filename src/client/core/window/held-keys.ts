// Keys for a field that is still on its way. Without this they would be typed into the script.

/** Longer than this nobody types without seeing the words. */
const MOST_MS = 3000;
/** After its event a field may take some frames to come. */
const FIELD_MS = 1000;
const FRAME_MS = 16;
const modifiers: ReadonlySet<string> = new Set(["Control", "Shift", "Alt", "AltGraph", "Meta"]);

/** Also of the nameless keys with which a browser fills in a form. */
export const isModifier = ({ key }: KeyboardEvent): boolean => !key || modifiers.has(key);

/** What a browser does with a key that nobody else has used, as far as a line of text needs it. */
export function pressAgain(document: Document, pressed: KeyboardEvent): void {
  const target = document.activeElement ?? document.body;
  const { key, ctrlKey, altKey, metaKey } = pressed;
  if (!target.dispatchEvent(new KeyboardEvent("keydown", pressed))) return;
  // With both Control and Alt a key has its third letter.
  if (metaKey || ctrlKey !== altKey) return;
  if (key === "Backspace") document.execCommand("delete");
  else if ([...key].length === 1) document.execCommand("insertText", false, key);
}

/** Each gives up its keys, those that still wait for a field only when it is asked for them. */
const holders = new Set<(evenWaiting: boolean) => readonly KeyboardEvent[]>();

/** Keys wait for a field at present. */
export const areKeysHeld = (): boolean => holders.size > 0;

/** The keys whose turn would come too late, for whoever types them at once. */
export const takeHeldKeys = (evenWaiting: boolean): readonly KeyboardEvent[] =>
  [...holders].flatMap((giveUp) => giveUp(evenWaiting));

/**
 * Keeps the pressed keys. The returned function gives them, in their order, to the field that takes the keyboard from
 * then on; when none does they go where they would have gone.
 */
export function holdKeys(window: Window): () => void {
  const { document } = window;
  const held: KeyboardEvent[] = [];
  const holding = new AbortController();
  const hold = (pressed: KeyboardEvent) => {
    if (!pressed.isTrusted || pressed.isComposing || isModifier(pressed)) return;
    pressed.preventDefault();
    pressed.stopImmediatePropagation();
    held.push(pressed);
  };
  let isReplaying = false;
  const replay = () => {
    isReplaying = true;
    const pressed = held.shift();
    if (!pressed) return holding.abort();
    pressAgain(document, pressed);
    // Each key finds drawn what the one before has changed.
    window.setTimeout(replay);
  };
  let isReleased = false;
  const release = (wait: number) => {
    if (isReleased) return;
    isReleased = true;
    const [before, until] = [document.activeElement, performance.now() + wait];
    const giveBack = (last: Element | null) => {
      const active = document.activeElement;
      // On its way there the keyboard may pass through the text.
      const hasArrived = active === last && active !== before && active !== document.body;
      if (hasArrived || performance.now() >= until) replay();
      else window.setTimeout(giveBack, FRAME_MS, active);
    };
    giveBack(before);
  };
  const { signal } = holding;
  const giveUp = (evenWaiting: boolean) => {
    if (!isReplaying && !evenWaiting) return [];
    holding.abort();
    return held.splice(0);
  };
  holders.add(giveUp);
  signal.addEventListener("abort", () => holders.delete(giveUp));
  window.addEventListener("keydown", hold, { capture: true, signal });
  // Whoever presses somewhere means to write there. The keyboard goes there after this event.
  const press = () => window.setTimeout(release, 0, 0);
  window.addEventListener("pointerdown", press, { capture: true, signal });
  window.setTimeout(release, MOST_MS, 0);
  return () => release(FIELD_MS);
}
