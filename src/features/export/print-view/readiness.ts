import { type AppEvent, event } from "@client/core/loop/events";
import { newId } from "@model/data";

export const PRINT_VIEW_ID = "print-view";

type Cleanup = () => void;
type Dispatch = (event: AppEvent) => void;

/** A picture that fails counts as done, so that it never holds up the print. */
function waitForImages(element: Element, done: () => void): Cleanup {
  const pending = new Set(Array.from(element.querySelectorAll("img")).filter((image) => !image.complete));
  const listeners = new AbortController();
  for (const image of pending) {
    // A lazy one would wait for ever outside the window.
    if (image.loading === "lazy") image.loading = "eager";
    const settled = () => {
      if (pending.delete(image) && pending.size === 0) done();
    };
    image.addEventListener("load", settled, { signal: listeners.signal });
    image.addEventListener("error", settled, { signal: listeners.signal });
  }
  if (pending.size === 0) done();
  return () => listeners.abort();
}

function startReadinessAttempt(dispatch: Dispatch, id: string): Cleanup {
  const attempt = { id, "attempt-id": newId() };
  dispatch(event(":print-view/attempt-started", attempt));
  let stopWaiting: Cleanup | undefined;
  const frame = requestAnimationFrame(() => {
    const element = document.getElementById(PRINT_VIEW_ID);
    if (element)
      stopWaiting = waitForImages(element, () => dispatch(event(":print-view/images-loaded", attempt)));
  });
  return () => {
    cancelAnimationFrame(frame);
    stopWaiting?.();
  };
}

/** Tells when the view's pictures are there, and starts over whenever its content changes. */
export function watchPrintView(dispatch: Dispatch, id: string): Cleanup {
  let stopAttempt = startReadinessAttempt(dispatch, id);
  const observer = new MutationObserver(() => {
    stopAttempt();
    stopAttempt = startReadinessAttempt(dispatch, id);
    dispatch(event(":print-view/content-changed", { id }));
  });
  const element = document.getElementById(PRINT_VIEW_ID);
  if (element)
    observer.observe(element, { childList: true, subtree: true, characterData: true, attributes: true });
  return () => {
    observer.disconnect();
    stopAttempt();
  };
}
