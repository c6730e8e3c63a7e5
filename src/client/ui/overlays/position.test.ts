import { expect, test } from "vitest";
import { boxAt, type Corner, type FlipOptions, placePopover, popoverPositionArea } from "./position";

const sight = { left: 0, top: 0, right: 1000, bottom: 1000 };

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
  [
    "stays beside its anchor near the left edge, too",
    "top right",
    "top left",
    [100, 500],
    { autoFlip: true, flipHorizontalAttach: true },
    "top right",
    "top left",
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
  const placed = placePopover(anchor, popover, boxAt(...point), sight, options);
  expect([placed.anchorCorner, placed.popoverCorner]).toEqual([anchorAfter, popoverAfter]);
});

test.each<[string, y: number, height: number, FlipOptions, Corner]>([
  ["doesn't fit below", 600, 500, { autoFlip: true }, "bottom left"],
  ["fits better above", 600, 700, { autoFlip: true, preventOverflow: true }, "bottom left"],
  ["fits nowhere, with more room below", 400, 700, { autoFlip: true }, "top left"],
  ["fits below its low field", 800, 150, { fitAbove: true }, "top left"],
  ["doesn't fit below its field", 800, 250, { fitAbove: true }, "bottom left"],
])("a panel that %s", (_, y, height, options, corner) => {
  const placed = placePopover("bottom left", "top left", boxAt(500, y), sight, options, height);
  expect(placed.popoverCorner).toBe(corner);
});

test.each<[Corner, number]>([
  ["top left", 296],
  ["bottom left", 396],
])("the room of a panel held at its %s, while a keyboard covers the rest", (corner, room) => {
  const seen = { left: 0, top: 100, right: 1000, bottom: 800 };
  const placed = placePopover("bottom left", corner, boxAt(0, 500), seen, { preventOverflow: true });
  expect(placed.room).toBe(room);
});

test("a pair of corners that nobody listed opens below on the right", () => {
  expect(popoverPositionArea("top center", "top left")).toBe("bottom right");
  expect(popoverPositionArea("bottom right", "top right")).toBe("bottom span-left");
});
