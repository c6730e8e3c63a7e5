import { isOfInputMethod } from "@client/core/window/pressed-key";
import type { EditorView } from "prosemirror-view";

/** What the editor keeps to itself. */
type Composing = EditorView & { readonly input: { compositionEndedAt: number } };

/** Some keyboards keep a composition open for as long as the caret is in a word; saving must not wait for that. */
const LONGEST_PAUSE_MS = 10_000;
/** The editor reads the composed text a moment after the composition has ended. */
const SETTLE_MS = 30;

/**
 * Tells while a composition is open: a co-writer's edit in the same text would break it off. Returns the function
 * that stops watching.
 */
export function watchComposition(view: EditorView, tell: (isOpen: boolean) => void): () => void {
  const { dom, input } = view as Composing;
  let isOpen = false;
  let timer: number | undefined;
  const set = (next: boolean) => {
    window.clearTimeout(timer);
    if (next === isOpen) return;
    isOpen = next;
    tell(next);
  };
  const endIn = (milliseconds: number) => {
    window.clearTimeout(timer);
    timer = window.setTimeout(() => set(false), milliseconds);
  };
  const goesOn = () => {
    set(true);
    endIn(LONGEST_PAUSE_MS);
  };
  const listening = new AbortController();
  const { signal } = listening;
  dom.addEventListener("compositionstart", goesOn, { signal });
  dom.addEventListener("compositionupdate", goesOn, { signal });
  dom.addEventListener("compositionend", () => endIn(SETTLE_MS), { signal });
  // In Safari the editor takes every Enter right behind a composition for the input method's, also behind an accent.
  const trust = (pressed: KeyboardEvent) => {
    if (!isOfInputMethod(pressed)) input.compositionEndedAt = 0;
  };
  dom.addEventListener("keydown", trust, { capture: true, signal });
  return () => {
    listening.abort();
    set(false);
  };
}
