import { type Random, randomOf } from "@model/operations/random";
import { type Deed, deeds } from "./deeds";

/**
 * What a session proves besides equal texts. "adding": two writers delete nothing, so each letter is there once.
 * "alone": one writer does anything and undoes it all. "together": two writers do anything.
 */
export const modes = ["adding", "alone", "together"] as const;
export type Mode = (typeof modes)[number];

/** Which of the visible fields, and where in it from left to right and top to bottom; each from 0 to 99. */
export type Point = readonly [field: number, x: number, y: number];

export type Action =
  | readonly ["type", text: string]
  /** By an input method. */
  | readonly ["compose", text: string]
  | readonly ["press", ...keys: string[]]
  /** Opens a field by a shortcut, types into it at once and closes it. */
  | readonly ["open", chord: string]
  | readonly ["click", at: Point, count: number]
  | readonly ["shift-click", at: Point]
  | readonly ["drag", from: Point, to: Point]
  | readonly ["button", name: string]
  /** Clicks one of the visible elements of that selector, chosen by a number from 0 to 99. */
  | readonly ["pick", selector: string, which: number]
  | readonly ["right-click", at: Point]
  | readonly ["deed", deed: Deed, first: number, second: number]
  | readonly ["resize", width: number]
  | readonly ["scroll", pixels: number]
  /** How long the writer's messages and their answers are on their way from now on, in milliseconds. */
  | readonly ["lag", time: number]
  | readonly ["offline" | "online" | "reload" | "leave" | "kill" | "rest"];

/** Each writer takes their steps in order and without waiting for the other, until both have come to a "rest". */
export type Step = readonly [writer: number, ...actions: Action[]];

/** What is typed into other fields, and never belongs into the text. */
export const ELSEWHERE = "zqx";

/** Letters from here on are typed once in a session, so that each can be looked for. */
const FIRST_LETTER = 0x4e00;
export const isCounted = (letter: string): boolean => /[\u4e00-\u9fff]/.test(letter);

const arrows = ["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown"];
const moves = [...arrows, ...arrows, "Home", "End", "Control+ArrowLeft", "Control+ArrowRight"];
const jumps = ["Control+Home", "Control+End", "PageUp", "PageDown"];
const words = [
  "int ",
  "ext. ",
  " - ",
  "(",
  ")",
  "CUT TO:",
  "*a*",
  "--",
  "...",
  '"',
  ". a",
  "N",
  "a",
  "c",
  "- ",
];

type Choice = readonly [weight: number, make: () => readonly Action[]];

function choices(random: Random, mode: Mode): readonly Choice[] {
  const { below, once, pick } = random;
  let letters = 0;
  const letter = () => String.fromCharCode(FIRST_LETTER + letters++);
  const some = <T>(most: number, make: () => T): T[] => Array.from({ length: 1 + below(most) }, make);
  const typing = (): Action => ["type", some(5, letter).join("") + (once(3) ? " " : "")];
  const press = (...keys: string[]): Action => ["press", ...keys];
  const repeat = (most: number, key: string) => press(...some(most, () => key));
  const point = (): Point => [below(100), once(2) ? below(100) : below(20), below(100)];
  const click = (): Action => ["click", point(), 1];
  const choose = (selector: string): Action => ["pick", selector, below(100)];
  const kind = () => press(`Control+${below(9)}`);
  const format = () => press(`Control+${pick(["b", "i", "u"])}`);
  const select = (): Action =>
    pick<() => Action>([
      () => repeat(4, `Shift+${pick(arrows)}`),
      () => press(...some(4, () => `Shift+${pick(moves)}`)),
      () => ["drag", point(), point()],
      () => ["shift-click", point()],
      () => ["click", point(), 2 + below(2)],
      () => (once(4) ? press("Control+a") : repeat(3, "Shift+ArrowDown")),
    ])();
  const deed = (all: readonly Deed[]): Action => ["deed", pick(all), below(100), below(100)];
  const adding: Choice[] = [
    [4, () => [deed(deeds.keeping), click()]],
    [24, () => [typing()]],
    [3, () => [["compose", some(3, letter).join("")]]],
    [2, () => [["button", pick(["Bold", "Italic"])]]],
    [3, () => [["open", pick(["Control+f", "Control+k"])], click()]],
    [1, () => [["resize", pick([1280, 1280, 900, 500])]]],
    [10, () => [press(pick(["Enter", "Enter", "Enter", "Shift+Enter", "Control+Enter"]))]],
    [4, () => [press(once(4) ? "Shift+Tab" : "Tab")]],
    [10, () => [press(...some(3, () => pick(moves)))]],
    [1, () => [press(pick(jumps))]],
    [6, () => [click()]],
    [4, () => [kind()]],
    [2, () => [format()]],
    [4, () => [select(), once(3) ? press("Control+c") : format(), press(pick(["ArrowLeft", "ArrowRight"]))]],
    [2, () => [["scroll", below(3000) - 1500]]],
  ];
  const erase = () => repeat(4, pick(["Backspace", "Backspace", "Delete", "Control+Backspace"]));
  const overSelection = [
    typing,
    (): Action => ["compose", letter()],
    erase,
    kind,
    format,
    () => press("Enter"),
    () => press("Control+x"),
    () => press("Control+c"),
    () => press("Control+v"),
    (): Action => ["button", "Stash"],
  ];
  const deleting: Choice[] = [
    [5, () => [["type", pick(words)]]],
    [6, () => [erase()]],
    [5, () => [once(2) ? press("Home", "Backspace") : press("End", "Delete")]],
    [3, () => [select()]],
    [14, () => [select(), pick(overSelection)()]],
    [5, () => [press("Control+v")]],
    [3, () => [press("Control+Alt+u")]],
    [1, () => [press("Escape", "ArrowDown")]],
    [2, () => [deed(deeds.removing), click()]],
    [2, () => [["button", pick(["Undo", "Redo"])]]],
    [
      3,
      () => [
        ["right-click", point()],
        ...some(3, () => choose("[role^=menuitem]")),
        press("Escape", "Escape", "Escape", "Escape", "ArrowLeft"),
        click(),
      ],
    ],
    [
      3,
      () => [select(), ["button", "Stash"], choose("#sidebar-right-btn"), choose(".stash-preview"), click()],
    ],
    [1, () => [["button", pick(["Return stash", "Delete stash"])], click()]],
    [7, () => [repeat(4, "Control+z")]],
    [3, () => [repeat(3, "Control+z"), repeat(3, "Control+Shift+z")]],
  ];
  const line: Choice[] = [
    [8, () => [["lag", pick([0, 100, 400, 1500])]]],
    [2, () => [["offline"]]],
    [2, () => [["online"]]],
    [1, () => (once(3) ? [["kill"]] : [["online"]])],
  ];
  // A reload forgets what could be undone.
  const reloads: Choice[] =
    mode === "alone" ? [] : [[2, () => [[pick(["reload", "leave"] as const)], click()]]];
  return [...adding, ...(mode === "adding" ? [] : deleting), ...line, ...reloads, [2, () => [["rest"]]]];
}

export function randomSteps(seed: number, mode: Mode, count: number): Step[] {
  const random = randomOf(seed);
  const makers = choices(random, mode).flatMap(([weight, make]) =>
    Array.from({ length: weight }, () => make),
  );
  return Array.from({ length: count }, () => [
    mode === "alone" ? 0 : random.below(2),
    ...random.pick(makers)(),
  ]);
}
