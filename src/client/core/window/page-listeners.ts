import { dict, read } from "@model/data";
import { log } from "../errors/log";
import type { System } from "../loop/components";
import { event, handle, receivedEvent } from "../loop/events";
import { receivedTopic, type Topic } from "../routes/topics";
import { type UrlTarget, urlTarget } from "../state/initial-state";
import { setAt } from "../state/set-at";
import { isInInput } from "./covered";
import { leaveScreen, leaveScreenOnClosing } from "./leaving";
import { stayInEntry } from "./page-effects";

declare module "../loop/events" {
  interface Events {
    /** Back or Forward has led to an address that names more than its topic. */
    ":address/revisited": UrlTarget;
    /** The same for the view of a draft or a merge, which may be the open one. */
    ":address/view-revisited": { readonly topic: Topic; readonly view: string | null };
    /** The system has gone dark or light; many do so every evening. */
    ":window/system-theme": { readonly "dark?": boolean };
  }
}

handle(":address/revisited", (_, target) => ({ "apply-ops": [setAt([":url-target"], target)] }));

handle(":window/system-theme", (_, { "dark?": isDark }) => ({
  "apply-ops": [setAt([":env-info", ":color-scheme"], isDark ? "night" : "day")],
}));

type Install = (system: System) => void;

const listeners: Install[] = [];

/** Registers listeners for input that belongs to no view. Each is installed once. */
export const listenOnPage = (install: Install): void => void listeners.push(install);

export function installPageListeners(system: System): void {
  for (const install of listeners.splice(0)) install(system);
}

/** The topic of a history entry; entries of other scripts and of older clients hold anything. */
function topicOf(state: unknown) {
  if (typeof state !== "string") return undefined;
  try {
    const value = receivedEvent(read(state)) as readonly unknown[] | undefined;
    return value && receivedTopic(value[0] as `:${string}`, ...value.slice(1));
  } catch (error) {
    log.warn("editor.core", "Unreadable history entry", error);
    return undefined;
  }
}

// Who selects the words of a field to beyond its edge ends that with a click on what lies around both places. There it
// means nothing, and mustn't close the field.
listenOnPage(({ platform: { window } }) => {
  let field: Element | null = null;
  let marked = "";
  const words = () => String(window.getSelection() ?? "");
  const begin = ({ target }: MouseEvent) => {
    // Safe: one can press nothing else.
    field = (target as Element).closest("input, textarea, [contenteditable=true]");
    marked = words();
  };
  /** Words beside the text that this press has marked. A trembling hand marks a letter or two. */
  const hasMarked = (target: Node): boolean => {
    const place = window.getSelection()?.anchorNode ?? null;
    const isText = place?.parentElement?.closest("[contenteditable=true], [data-text-of]");
    return target.contains(place) && !isText && !isInInput() && words().length > 2 && words() !== marked;
  };
  const end = (click: MouseEvent) => {
    // A key clicks, too.
    const target = click.target as Node;
    const endsBeside = field && !field.contains(target);
    // A double click marks a word, too, where somebody only clicks twice.
    if (click.detail > 0 && (endsBeside || (click.detail === 1 && hasMarked(target))))
      click.stopImmediatePropagation();
    field = null;
  };
  window.addEventListener("mousedown", begin, { capture: true });
  window.addEventListener("click", end, { capture: true });
});

listenOnPage(({ dispatch, platform: { window } }) => {
  leaveScreenOnClosing(window);
  window.addEventListener("popstate", ({ state }) => {
    const topic = topicOf(state);
    if (!topic) return;
    // A schedule keeps its view in the address, which entering the topic writes anew.
    const query = new URLSearchParams(window.location.search);
    const target = query.has("board-id") && urlTarget(dict([...query]), undefined);
    stayInEntry();
    leaveScreen(window);
    if (target) dispatch(event(":address/revisited", target));
    dispatch(event(":address/view-revisited", { topic, view: query.get("view") }));
    dispatch(event(":transition", { topic }));
  });
  window.addEventListener("focus", () => dispatch(event(":window/focused")));
  window.addEventListener("blur", () => dispatch(event(":window/blurred")));
  window
    .matchMedia("(prefers-color-scheme: dark)")
    .addEventListener("change", ({ matches }) =>
      dispatch(event(":window/system-theme", { "dark?": matches })),
    );
});

const buttons = 'a, button, [role="button"], [role="option"], [role^="menuitem"]';

type Hit = {
  readonly button: Element | null;
  /** As the button reads now. */
  readonly words: string | null | undefined;
  readonly isInDialog: boolean;
  readonly at: number;
  readonly x: number;
  readonly y: number;
};

function hitBy({ target, timeStamp: at, clientX: x, clientY: y }: MouseEvent): Hit {
  // Safe: one can press nothing else.
  const element = target as Element;
  const button = element.closest(buttons);
  return { button, words: button?.textContent, isInDialog: element.closest("dialog") !== null, at, x, y };
}

/** The longest that a system lets pass between the two presses of a double click. */
const DOUBLE_CLICK_MS = 1000;
const USUAL_DOUBLE_CLICK_MS = 500;
const DOUBLE_CLICK_PX = 2;

/** Whether the second click would hit what the first one has only brought there, and nobody has read yet. */
function isStray(first: Hit, second: Hit): boolean {
  if (second.at > first.at + DOUBLE_CLICK_MS) return false;
  // One that waits for its answer does nothing, but the press would let go the keys that wait with it.
  if (first.button?.matches(":disabled")) return true;
  if (first.button) return second.button !== first.button || second.words !== first.words;
  // A click beside a menu or a dialog closes it, and the next one is for what lies there. In a text it chooses a word.
  return second.isInDialog && !first.isInDialog;
}

// Some click everything twice. The second half would answer a question, press a button of the next screen or choose a
// word behind a menu, which the next letter replaces.
listenOnPage(({ platform: { window } }) => {
  let first: Hit | undefined;
  let isTaken = false;
  const take = (press: MouseEvent) => {
    if (press.type === "mousedown") {
      const hit = hitBy(press);
      // Whoever goes on clicking means what is there by then.
      isTaken = press.detail === 2 && first !== undefined && isStray(first, hit);
      first = press.detail < 2 ? hit : undefined;
    }
    if (!isTaken || press.detail !== 2) return;
    press.preventDefault();
    press.stopImmediatePropagation();
  };
  for (const type of ["mousedown", "mouseup", "click", "dblclick"] as const)
    window.addEventListener(type, take, { capture: true });
  // It comes first and counts no clicks. The keys that wait for what the first click has asked for would be let go.
  const point = (press: PointerEvent) => {
    if (!first || press.timeStamp > first.at + USUAL_DOUBLE_CLICK_MS) return;
    const hit = hitBy(press);
    const isNear = Math.hypot(hit.x - first.x, hit.y - first.y) <= DOUBLE_CLICK_PX;
    if (isNear && isStray(first, hit)) press.stopImmediatePropagation();
  };
  window.addEventListener("pointerdown", point, { capture: true });
});
