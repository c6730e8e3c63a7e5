// A draft may be taken from its writer in the middle of a sentence. What they go on typing belongs neither into the
// next screen's text nor to its shortcuts. They get it back when they pause.
import type { System } from "@client/core/loop/components";
import { effect } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { openDraftId } from "@client/core/state/accessors";
import { isInInput } from "@client/core/window/covered";
import { areKeysHeld, holdKeys, holdWords, SEEN_MS, takeHeldKeys } from "@client/core/window/held-keys";
import { hearKeys } from "@client/core/window/key-order";
import { isInText } from "@client/core/window/keyboard-back";
import { leaveField } from "@client/core/window/leaving";
import { listenOnPage } from "@client/core/window/page-listeners";
import { writesSign } from "@client/core/window/pressed-key";
import { keptKeys, textOfHeld } from "@client/core/window/waiting-keys";

declare module "@client/core/loop/effects" {
  interface Effects {
    /**
     * The screen or text in which the writer may be typing makes way for another one: the rest of the words doesn't go
     * there, `after` those that were taken out of it. Nobody needs to say so of a field that just goes.
     */
    readonly "drop-typing"?: true | { readonly after: string };
    /** The same, but for words for the text itself: where the caret is, the next one goes on with them. */
    readonly "drop-typing-beside"?: { readonly "in-text?": boolean };
    /**
     * The draft is loaded anew by itself, or a copy of it. Words for its text wait until that is back. A field beside
     * it, as on the title page, hands over what was typed, and the rest must not go into the script.
     */
    readonly "before-reload"?: { readonly "in-text?": boolean };
    /** A draft opens: the next words wait for its text. In a new one the writer has no caret to go on at. */
    readonly "hold-words"?: true | { readonly "new?": boolean };
    /** Comes when the writer pauses, unless they type for what it opens. */
    readonly "after-typing"?: AppEvent;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The writer pauses, after words for a field that had gone. */
    ":typing/hand-back": { readonly typed: string };
    /** The same text opens in another draft, which keeps the caret. A field beside it hands over what was typed. */
    ":typing/leave-beside": { readonly "in-text?": boolean };
  }
}

/** They only say what the next key means. */
const modifying: ReadonlySet<string> = new Set(["Shift", "Control", "Meta", "Alt", "AltGraph", "CapsLock"]);
const editingKeys: ReadonlySet<string> = new Set(["Enter", "Backspace", "Dead", "Process", "Unidentified"]);
const movingKeys = /^(Arrow|Home|End|Page)/;

function isTyped(pressed: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = pressed;
  return writesSign(pressed) || (editingKeys.has(key) && !(ctrlKey || metaKey || altKey));
}

/** Also Enter with a modifier, which would send a comment. */
const isForField = (pressed: KeyboardEvent): boolean => isTyped(pressed) || pressed.key === "Enter";

const isField = (target: EventTarget | null): boolean =>
  (target as HTMLElement).matches?.("input, textarea") ?? false;

let typedAt = Number.NEGATIVE_INFINITY;
let typedIn: HTMLElement | null = null;
/** Whether that is a part of the document, whose caret goes along when it moves. */
let isTypedInText = false;
/** When what is typed in has gone by itself. */
let goneAt = Number.NEGATIVE_INFINITY;
let isDropping = false;

/** What has been typed for a field that had gone. */
let dropped = "";
/** While it is set, the writer hasn't seen yet what happened. */
let handingBack: number | undefined;
/** While a page is busy it shows nothing, so a pause counts in parts, and one long task takes only one of them. */
const PARTS = 4;

function keepDropped({ dispatch, platform: { window } }: System, words: string): void {
  dropped = words;
  typedAt = window.performance.now();
  const wait = (parts: number): void => {
    window.clearTimeout(handingBack);
    handingBack = window.setTimeout(() => {
      if (parts > 1) return wait(parts - 1);
      handingBack = undefined;
      if (dropped) dispatch(event(":typing/hand-back", { typed: dropped }));
      dropped = "";
    }, SEEN_MS / PARTS);
  };
  wait(PARTS);
}

function dropKey(system: System, pressed: KeyboardEvent): void {
  const { key } = pressed;
  const sign = key === "Enter" ? "\n" : [...key].length === 1 && isTyped(pressed) ? key : "";
  const isErased = key === "Backspace";
  keepDropped(
    system,
    isErased ? [...dropped].slice(0, -1).join("") : dropped + (textOfHeld(pressed) ?? sign),
  );
}

handle(":typing/leave-beside", (_, place) => ({ "leave-field": true, "drop-typing-beside": place }));

handle(":typing/hand-back", ({ state, text }, { typed }) => {
  const words = typed.trim();
  // After a logout somebody else may sit there.
  if (!words || !state["current-account"]?.id) return;
  const notice = event(":notifications/show", {
    kind: ":warn",
    title: text("editor/typed-past-field", "What you typed last has no place any more"),
    message: `“${words.slice(0, 300)}”`,
    button: {
      label: text("comments/copy-text", "Copy text"),
      event: event(":clipboard/copy", { text: words }),
    },
  });
  return { dispatch: [notice] };
});

const isGoingOn = (now: number): boolean => handingBack !== undefined || now - typedAt < SEEN_MS;

/** Whether the key is one of those that go nowhere. */
export const isDropped = (pressed: KeyboardEvent): boolean =>
  isDropping && isForField(pressed) && isGoingOn(pressed.timeStamp);

const drop = (system: System, isMeantElsewhere = typedAt > Number.NEGATIVE_INFINITY): void => {
  isDropping = isMeantElsewhere;
  // Who was thinking about their next word doesn't see it at once either.
  if (isDropping) keepDropped(system, dropped);
};

/** Some of it may have waited for the text, or for its turn on a busy page. */
export function dropWaiting(system: System): void {
  for (const pressed of [...keptKeys.splice(0), ...takeHeldKeys(true)]) dropKey(system, pressed);
}

function dropTyping(system: System): void {
  dropWaiting(system);
  drop(system);
}

effect("drop-typing", (what, system) => {
  if (what !== true && what.after) keepDropped(system, dropped + what.after);
  dropTyping(system);
});

effect("drop-typing-beside", ({ "in-text?": isInText }, system) => {
  // A plain field leaves the caret in its text.
  if (!isInText || isInInput()) dropTyping(system);
});

/** Keys that may go on in another field or line, which is still to come. */
const areKeysWaiting = (): boolean => areKeysHeld() || keptKeys.length > 0;

/** A text that one may no longer change keeps the caret. */
export const takesWords = (field: Element): boolean =>
  field !== document.body && field.isConnected && !field.matches("[aria-readonly=true]");

/** Whether the key is meant for what has just gone, and not for where the keyboard is now. */
function isFieldGone(target: Element, { timeStamp }: KeyboardEvent): boolean {
  // A dialog hands the keyboard on to one of its buttons, and the next space would press that.
  const isLeft = !takesWords(target) || (!isTypedInText && isInText(target)) || target.matches("button, a");
  return isLeft && timeStamp - goneAt < SEEN_MS && !areKeysWaiting();
}

effect("hold-words", (what, system) => {
  const { ":app-state": app, platform } = system;
  const isLoading = () => openDraftId(app.value) !== undefined && app.value.edit?.loading !== ":done";
  const write = (pressed: KeyboardEvent) => dropKey(system, pressed);
  // Otherwise it may be a copy that is still to open.
  const { "new?": isNew, id } = what === true ? {} : { ...what, id: openDraftId(app.value) };
  holdWords(platform.window, { isLoading, write, isNew, draftId: id });
});

effect("before-reload", ({ "in-text?": isInText }, system) => {
  const { window } = system.platform;
  // A field outside the document leaves the caret in its text.
  if (isInText && !isInInput()) return void holdKeys(window);
  leaveField(window);
  drop(system);
});

export function afterTyping(window: Window, act: () => void): void {
  if (isGoingOn(window.performance.now()) && !areKeysHeld())
    window.setTimeout(() => afterTyping(window, act), 100);
  else act();
}

effect("after-typing", (then, { dispatch, platform: { window } }) =>
  afterTyping(window, () => dispatch(then)),
);

listenOnPage((system) => {
  const { ":app-state": app, platform } = system;
  const { window } = platform;
  const { document } = window;
  /** Whether the last key closes what it was typed in. */
  let closes = () => false;
  const watching = new window.MutationObserver(() => {
    if (!typedIn || takesWords(typedIn)) return;
    watching.disconnect();
    // The document knows where its caret goes on.
    const isFollowed = isTypedInText && !typedIn.isConnected;
    if (!isFollowed && !closes() && typedAt > Number.NEGATIVE_INFINITY) goneAt = window.performance.now();
  });
  const typeIn = (field: HTMLElement | null) => {
    typedIn = field;
    isTypedInText = field !== null && isInText(field);
    goneAt = Number.NEGATIVE_INFINITY;
    closes = () => false;
    watching.disconnect();
    const attributeFilter = ["aria-readonly"];
    if (field && takesWords(field))
      watching.observe(document, { childList: true, subtree: true, attributeFilter });
  };
  const take = (pressed: KeyboardEvent) => {
    // A browser that fills in a form, such as the login's, sends keys without a name.
    if (!pressed.key || modifying.has(pressed.key)) return;
    // Safe: keys go to what has the keyboard.
    const target = pressed.target as HTMLElement;
    if (isFieldGone(target, pressed)) drop(system, true);
    // A field beside the text, such as that of a search or a reply, may still be there. Enter ends the typing in it.
    const isStillThere = target === typedIn && !isTypedInText && takesWords(target);
    // On a draft's page no sign but a space does anything without a text, so it is still meant for the one that has gone.
    const isForNothing =
      !takesWords(target) && pressed.key !== " " && openDraftId(app.value) !== undefined && !areKeysWaiting();
    const hasGone = isDropping || goneAt > Number.NEGATIVE_INFINITY;
    isDropping = isDropped(pressed) || (hasGone && isForField(pressed) && isForNothing);
    if (isStillThere && pressed.key === "Enter") isDropping = false;
    const isText = isDropping || isField(target) || target.isContentEditable;
    // The next screen may have given the keyboard to a field of its own.
    if (!isDropping) typeIn(target);
    // Not the key's own time: what took the text away may have kept the window busy since then.
    const isWriting = isTyped(pressed) || movingKeys.test(pressed.key);
    typedAt = isText && isWriting ? window.performance.now() : Number.NEGATIVE_INFINITY;
    // A letter closes nothing but a list that has used it, and any other key what goes at once. The service may have to
    // answer an Enter first.
    let isNew = !writesSign(pressed);
    window.setTimeout(() => (isNew = false));
    closes = () => isNew || (isField(target) && (pressed.key === "Enter" || pressed.defaultPrevented));
    if (!isDropping || isStillThere) return;
    pressed.preventDefault();
    pressed.stopImmediatePropagation();
    if ((typedIn as HTMLInputElement | null)?.type !== "password") dropKey(system, pressed);
  };
  hearKeys("typed-on", take);
  // Whoever presses somewhere means to write there.
  window.addEventListener(
    "pointerdown",
    ({ target }) => {
      isDropping = false;
      typeIn((target as Element).closest<HTMLElement>("input, textarea, [contenteditable=true]"));
      // Without the caret, a paragraph has no editor yet.
      const isText = (target as Element).closest("[data-text-of], :read-write");
      typedAt = isText ? window.performance.now() : Number.NEGATIVE_INFINITY;
    },
    { capture: true },
  );
});
