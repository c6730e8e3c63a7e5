/** In pixels of the window. */
export type Box = {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
};

/** The part of the window that one can see. The keyboard of an iPhone or iPad lies over the page and doesn't shorten it. */
export function windowInSight({ innerWidth, innerHeight, visualViewport: view }: Window): Box {
  // Whoever zooms with two fingers moves about in the whole window.
  const seen = view?.scale === 1 ? view : { offsetTop: 0, height: innerHeight };
  return {
    left: 0,
    top: Math.max(0, seen.offsetTop),
    right: innerWidth,
    bottom: Math.min(innerHeight, seen.offsetTop + seen.height),
  };
}

/** Calls back when the page scrolls, and when more or less of it is in sight. The answer ends that. */
export function followSight(window: Window, place: () => void): () => void {
  const listening = new AbortController();
  const options = { capture: true, passive: true, signal: listening.signal };
  for (const source of [window, window.visualViewport])
    for (const kind of ["scroll", "resize"]) source?.addEventListener(kind, place, options);
  return () => listening.abort();
}
