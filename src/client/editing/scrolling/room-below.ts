/** Moves the page up until a panel of that height fits below the line. */
export function makeRoomBelow(line: HTMLElement | null | undefined, height: number): void {
  if (!line) return;
  line.style.scrollMarginBottom = `${height}px`;
  line.scrollIntoView({ block: "nearest" });
  line.style.removeProperty("scroll-margin-bottom");
}
