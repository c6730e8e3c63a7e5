import { expect, test } from "vitest";
import { type Corner, type FlipOptions, placePopover, popoverPositionArea } from "./position";

const window = [1000, 1000] as const;

test.each<[string, Corner, Corner, readonly [number, number], FlipOptions, Corner, Corner]>([
  [
    "opens upwards low in the window",
    "bottom left",
    "top left",
    [500, 700],
    { autoFlip: true },
    "top left",
    "bottom left",
  ],
  [
    "a submenu low in the window keeps to its entry's lower edge",
    "top right",
    "top left",
    [500, 700],
    { autoFlip: true, sideAttached: true },
    "bottom right",
    "bottom left",
  ],
  [
    "opens to the left near the right edge",
    "bottom left",
    "top left",
    [900, 500],
    { autoFlip: true },
    "bottom left",
    "top right",
  ],
  [
    "also moves its hold on the anchor when asked",
    "top right",
    "top left",
    [900, 500],
    { autoFlip: true, flipHorizontalAttach: true },
    "top left",
    "top right",
  ],
  ["stays as it is without flips", "bottom left", "top left", [900, 900], {}, "bottom left", "top left"],
  [
    "opens downwards high in the window",
    "top left",
    "bottom left",
    [500, 100],
    { autoFlip: true },
    "bottom left",
    "top left",
  ],
])("a panel %s", (_, anchor, popover, point, options, anchorAfter, popoverAfter) => {
  const placed = placePopover(anchor, popover, point, window, options);
  expect([placed.anchorCorner, placed.popoverCorner]).toEqual([anchorAfter, popoverAfter]);
});

test("turns up when the panel doesn't fit below, unless its height is limited", () => {
  const place = (options: FlipOptions) =>
    placePopover("bottom left", "top left", [500, 600], window, { autoFlip: true, ...options }, 500)
      .popoverCorner;
  expect(place({})).toBe("bottom left");
  expect(place({ preventOverflow: true })).toBe("top left");
});

test.each<[Corner, number]>([
  ["top left", 296],
  ["bottom left", 496],
])("the room of a panel held at its %s", (corner, room) => {
  expect(placePopover("bottom left", corner, [0, 500], [1000, 800], { preventOverflow: true }).room).toBe(
    room,
  );
});

test("a pair of corners that nobody listed opens below on the right", () => {
  expect(popoverPositionArea("top center", "top left")).toBe("bottom right");
  expect(popoverPositionArea("bottom right", "top right")).toBe("bottom span-left");
});
