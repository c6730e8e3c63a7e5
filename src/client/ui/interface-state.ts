import { toggleOp } from "@client/core/loop/effect-builders";
import type { Effects } from "@client/core/loop/effects";
import { effect } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { awaitsLateCode } from "@client/core/loop/late-code";
import { isDocumentFlavour, isScriptHidden, windowDimensions } from "@client/core/state/accessors";
import { carryOver } from "@client/core/state/carried-state";
import { readId } from "@client/core/state/reading-position";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { type Dict, getIn, isTruthy, keys, type Path, print } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { type ConfettiOptions, playConfetti } from "./displays/confetti";
import type { ContextMenuState } from "./overlays/context-menu";
import type { Flag } from "./overlays/open-flag";

/** The name of a value in the interface state; a vector makes it the value of one instance. */
export type Setting = Flag;

/** The open prompt; its view declares what it holds. */
// biome-ignore lint/suspicious/noEmptyInterface: the prompt fills it
export interface PromptRequest {}

type TooltipState = { readonly "active?"?: boolean; readonly "clicked?"?: boolean };
type TooltipId = string | readonly unknown[];

export type CursorGuide = {
  readonly "element-id"?: string;
  /** In pixels of the window. */
  readonly pos?: readonly [x: number, y: number];
  readonly kind?: ":eye" | (string & {});
  readonly [key: string]: unknown;
};

/** The state of panels, menus and fields that others than their own view have to see. None of it is stored. */
export interface InterfaceState {
  readonly toggles?: Dict<Flag, boolean>;
  /** Flags that wait for a delayed change; one that comes at once takes the mark away. */
  readonly "pending-toggles"?: Dict<Flag, boolean>;
  readonly settings?: Dict<Setting, unknown>;
  readonly prompt?: PromptRequest | null;
  /** The prompt whose answer is on its way to the service. */
  readonly "sent-prompt"?: PromptRequest | null;
  readonly "context-menu"?: ContextMenuState | null;
  readonly window?: { readonly "last-scroll"?: number; readonly "scrolled?"?: boolean };
}

export interface WindowInterface {
  /** The child popover that was opened last inside each parent. */
  readonly "nested-popover"?: Dict<Flag, Flag>;
  readonly tooltips?: {
    readonly "pending-id"?: TooltipId | null;
    /** One shows or has just shown, so the next one needs no delay. */
    readonly "active?"?: boolean;
    readonly components?: Dict<TooltipId, TooltipState>;
  };
  readonly "cursor-guide"?: CursorGuide | null;
  readonly virtuoso?: Dict<string, { readonly "at-bottom?"?: boolean }>;
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly ui?: InterfaceState;
  }
  interface State {
    readonly ui?: WindowInterface;
  }
}

carryOver("ui");

type ToggleOptions = { readonly "open?"?: unknown; readonly "close?"?: unknown };
type Delayed = { readonly flag: Flag; readonly path?: Path; readonly "delay-ms"?: number | null | false };
type OfElement = { readonly "element-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":ui/toggle": ToggleOptions & { readonly flag: Flag; readonly path?: Path };
    ":ui/toggle-on": { readonly flag: Flag; readonly path?: Path };
    ":ui/toggle-off": { readonly flag: Flag; readonly path?: Path };
    ":ui/toggle-on-soon": Delayed;
    ":ui/toggle-off-soon": Delayed;
    ":ui/set": { readonly setting: Setting; readonly value?: unknown };
    ":ui/set-value": { readonly setting: Setting; readonly value?: unknown };
    ":ui/change-set": { readonly setting: Setting; readonly item: unknown; readonly "remove?"?: boolean };
    ":ui/add": { readonly setting: Setting; readonly item: unknown; readonly "remove?"?: boolean };
    ":ui/rem": { readonly setting: Setting; readonly item: unknown };
    ":ui/step": { readonly setting: Setting; readonly "dec?"?: boolean; readonly number?: number };
    ":ui/inc": { readonly setting: Setting };
    ":ui/dec": { readonly setting: Setting };
    ":ui/reset-values": {
      readonly settings: readonly Setting[];
      readonly "input?"?: boolean;
      readonly "inputs?"?: boolean;
    };
    ":ui.input/set-value": OfElement & {
      readonly "value-text"?: string;
      readonly "select?"?: boolean;
      readonly "focus?"?: boolean;
    };
    ":ui.input/select": OfElement;
    ":ui.input/focus": OfElement;
    ":ui.input/blur": OfElement;
    ":ui.input/reset-textarea-height": OfElement;
    ":ui.scroll/end": OfElement;
    ":ui/scroll-to-selector": { readonly selector: string; readonly block?: ScrollLogicalPosition };
    ":ui.mobile/set-editor-tab": { readonly tab: MobileTab };
    ":ui/confetti": ConfettiOptions & { readonly right?: number; readonly top?: number };
    /** Without a payload the guide goes away. */
    ":ui/cursor-guide": CursorGuide;
    ":ui/cursor-guide-off": null;
    ":ui/tooltip-soon": {
      readonly id: TooltipId;
      readonly "no-delay?"?: boolean;
      readonly "delay-ms"?: number;
    };
    ":ui/tooltip-now": { readonly id: TooltipId };
    ":ui/tooltip-leave": { readonly id: TooltipId; readonly "clicked?"?: boolean };
    ":ui/tooltip-done": { readonly id?: TooltipId; readonly "force?"?: boolean };
    ":ui/tooltip-hide-all": null;
    ":ui/popover-on": { readonly flag: Flag; readonly "parent-flag"?: Flag };
    ":ui/popover-off-soon": { readonly flag: Flag; readonly "parent-flag"?: Flag };
    ":view/cycle-view": { readonly "previous?"?: boolean };
  }
}

export type MobileTab = ":document" | ":comments" | ":notes" | (`:${string}` & {});

declare module "@client/core/views/queries" {
  interface Queries {
    ":ui/toggled?": (flag: Flag) => boolean | undefined;
    ":ui/set": (setting: Setting) => unknown;
    ":ui/setting-value": (setting: Setting) => unknown;
    ":ui.prompt/open": () => PromptRequest | null | undefined;
    ":ui/context-menu": () => ContextMenuState | null | undefined;
    ":ui/cursor-guide": () => CursorGuide | null | undefined;
    ":ui/tooltip?": (id: TooltipId) => TooltipState | undefined;
    ":ui/at-bottom?": (listId: string) => boolean | undefined;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly confetti?: ConfettiOptions | null;
  }
}

const togglesPath: Path = [":edit", ":ui", ":toggles"];
const settingPath = (setting: Setting): Path => [":edit", ":ui", ":settings", setting];
const pendingPath = (flag: Flag): Path => [":edit", ":ui", ":pending-toggles", flag];
const tooltips: Path = [":ui", ":tooltips"];

query(":ui/toggled?", (flag) => [...togglesPath, flag]);
query(":ui/set", settingPath);
query(":ui/setting-value", settingPath);
query(":ui.prompt/open", () => [":edit", ":ui", ":prompt"]);
query(":ui/context-menu", () => [":edit", ":ui", ":context-menu"]);
query(":ui/cursor-guide", () => [":ui", ":cursor-guide"]);
query(":ui/tooltip?", (id) => [...tooltips, ":components", id]);
query(":ui/at-bottom?", (listId) => [":ui", ":virtuoso", listId, ":at-bottom?"]);

/** The id of the page input that shows a setting's value. */
export const valueElementId = (setting: Setting): string => `value ${print(setting)}`;

const set = (path: Path, value: unknown): PathOperation => ({ p: path, set: value });

/** Turns the flag at a path on, off or over; a feature may keep flags at places of its own. */
export function toggleAtPath(path: Path, state: State, options: ToggleOptions = {}): Effects {
  const isSet = isTruthy(options["open?"]) || (isTruthy(options["close?"]) ? false : undefined);
  return toggleOp(state, path, false, isSet);
}

handle(":ui/toggle", ({ state }, payload) => {
  if (!payload?.flag) throw new Error("Assert failed: flag");
  return toggleAtPath([...(payload.path ?? togglesPath), payload.flag], state, payload);
});

const toggleTo =
  (options: ToggleOptions) =>
  (
    { state }: HandlerContext,
    { flag, path = togglesPath }: { readonly flag: Flag; readonly path?: Path },
  ): Effects => {
    const toggled = toggleAtPath([...path, flag], state, options);
    return { "apply-ops": [...(toggled["apply-ops"] || []), set(pendingPath(flag), false)] };
  };

const toggleOn = toggleTo({ "open?": true });
handle(":ui/toggle-on", toggleOn);
handle(":ui/toggle-off", toggleTo({ "close?": true }));

const toggleSoon =
  (soon: ":ui/toggle-on-soon" | ":ui/toggle-off-soon", now: ":ui/toggle-on" | ":ui/toggle-off") =>
  ({ state }: HandlerContext, payload: Delayed): Effects | undefined => {
    const { flag, path } = payload;
    const delay = isTruthy(payload["delay-ms"]) ? Number(payload["delay-ms"]) : 1000;
    const what = { flag, ...(path ? { path } : {}) };
    const pending = pendingPath(flag);
    if (delay > 0) {
      const later = event(soon, { ...what, "delay-ms": 0 });
      return { "apply-ops": [set(pending, true)], dispatch: [{ event: later, "delay-ms": delay }] };
    }
    if (delay < 0 || !getIn(state, pending)) return undefined;
    return { "apply-ops": [set(pending, false)], dispatch: [event(now, what)] };
  };

const toggleOffSoon = toggleSoon(":ui/toggle-off-soon", ":ui/toggle-off");
handle(":ui/toggle-on-soon", toggleSoon(":ui/toggle-on-soon", ":ui/toggle-on"));
handle(":ui/toggle-off-soon", toggleOffSoon);

const setValue = (
  context: HandlerContext,
  payload: { readonly setting: Setting; readonly value?: unknown },
): Effects => {
  // Only the id: the value may be what somebody types into a password field.
  if (!payload?.setting) console.warn("did not receive setting and value", context.event[0]);
  return { "apply-ops": [set(settingPath(payload?.setting), payload?.value ?? null)] };
};
handle(":ui/set", setValue);
handle(":ui/set-value", setValue);

const changeSet = (setting: Setting, item: unknown, removes?: boolean): Effects => ({
  "apply-ops": [{ p: settingPath(setting), ...(removes ? { rem: item } : { add: item }) }],
});
handle(":ui/change-set", (_, payload) => changeSet(payload.setting, payload.item, payload["remove?"]));
handle(":ui/add", (_, payload) => changeSet(payload.setting, payload.item, payload["remove?"]));
handle(":ui/rem", (_, payload) => changeSet(payload.setting, payload.item, true));

handle(":ui/step", ({ state }, { setting, number, "dec?": isDown }) => {
  const current = getIn(state, settingPath(setting)) as number | null | undefined;
  const value = number ?? (current ?? (isDown ? 0 : -1)) + (isDown ? -1 : 1);
  return { "dispatch-after": [event(":ui/set-value", { setting, value })] };
});
handle(":ui/inc", (_, { setting }) => ({ "dispatch-after": [event(":ui/step", { setting })] }));
handle(":ui/dec", (_, { setting }) => ({ "dispatch-after": [event(":ui/step", { setting, "dec?": true })] }));

handle(":ui/reset-values", (_, payload) => ({
  "apply-ops": payload.settings.map((setting) => set(settingPath(setting), null)),
  "dispatch-after":
    payload["input?"] || payload["inputs?"]
      ? payload.settings.map((setting) =>
          event(":ui.input/set-value", { "element-id": valueElementId(setting) }),
        )
      : [],
}));

// Things on the page

type Field = HTMLInputElement | HTMLTextAreaElement;
const isField = (element: HTMLElement): element is Field => "value" in element && "select" in element;

const withElement = (id: string, run: (element: HTMLElement) => void): Effects => ({
  dom: [{ id, "with-element": run }],
});

handle(":ui.input/set-value", (_, payload) =>
  withElement(payload["element-id"], (element) => {
    if (isField(element)) {
      element.value = payload["value-text"] ?? "";
      if (payload["select?"]) element.select();
    }
    if (payload["focus?"]) element.focus();
  }),
);
handle(":ui.input/select", (_, payload) =>
  withElement(payload["element-id"], (element) => {
    if (isField(element)) element.select();
  }),
);
handle(":ui.input/focus", (_, payload) => ({ "focus-field": payload["element-id"] }));
handle(":ui.input/blur", (_, payload) => withElement(payload["element-id"], (element) => element.blur()));
handle(":ui.input/reset-textarea-height", (_, payload) =>
  withElement(payload["element-id"], (element) => {
    element.style.height = "auto";
  }),
);
handle(":ui.scroll/end", (_, payload) =>
  withElement(payload["element-id"], (element) => {
    element.scrollTop = element.scrollHeight;
  }),
);
handle(":ui/scroll-to-selector", (_, where) => ({ "scroll-to-selector": where }));

handle(":ui.mobile/set-editor-tab", ({ state }, { tab }) => {
  const current = getIn(state, settingPath(":mobile/editor-tab")) ?? ":document";
  const isText = (value: unknown) => value === ":comments" || value === ":document";
  const draftId = readId(state);
  const remembered = [
    event(":focus/scroll-to-remembered"),
    ...(draftId ? [event(":settings/remember-focus-auto", { "draft-id": draftId, "init?": true })] : []),
  ];
  const show = [
    event(":ui/set-value", { setting: ":mobile/editor-tab", value: tab }),
    ...(isText(current) && !isText(tab) ? [event(":settings/remember-focus-exit")] : []),
    ...(isText(tab) && !isText(current) ? remembered : []),
    ...(tab === ":notes" ? [event(":focus/unset")] : []),
  ];
  // An open comment would lie over what takes the text's place. Before the late code has come, there is none.
  const keepsComment = isText(tab) || awaitsLateCode();
  return { dispatch: keepsComment ? show : [event(":comments/?close", { "after-events": show })] };
});

handle(":ui/confetti", ({ state }, payload) => {
  const { right, top, ...options } = payload ?? {};
  const size = windowDimensions(state);
  const [width = 1, height = 1] = size ?? [];
  return {
    confetti: {
      "particle-count": 100,
      spread: 70,
      ...options,
      origin: {
        y: 0.7,
        ...options.origin,
        ...(top === undefined ? {} : { y: top / height }),
        ...(right === undefined ? {} : { x: 1 - right / width }),
      },
    },
  };
});
effect("confetti", (options, { platform }) => playConfetti(platform.window, options));

const guidePath: Path = [":ui", ":cursor-guide"];

handle(":ui/cursor-guide", (_, guide) => {
  if (!guide) return { "apply-ops": [set(guidePath, null)] };
  // The one thing that a handler reads from the page: the guide has to start where the element is now.
  const element = guide.pos ? null : document.getElementById(guide["element-id"] ?? "");
  if (!element) return { "apply-ops": [set(guidePath, guide)] };
  const { left, top, width, height } = element.getBoundingClientRect();
  // An eye looks at the element from above.
  const pos = [left + width / 2, guide.kind === ":eye" ? top - 16 : top + height / 2] as const;
  return { "apply-ops": [set(guidePath, { ...guide, pos })] };
});
handle(":ui/cursor-guide-off", () => ({ "dispatch-after": [event(":ui/cursor-guide")] }));

// Tooltips: the first one waits, its neighbours show at once

const activePath = (id: TooltipId): Path => [...tooltips, ":components", id, ":active?"];
const pendingId: Path = [...tooltips, ":pending-id"];
const isShowing: Path = [...tooltips, ":active?"];

handle(":ui/tooltip-soon", ({ state }, { id, "no-delay?": isAtOnce, "delay-ms": delay = 500 }) => ({
  "apply-ops": [set(pendingId, id)],
  dispatch: [
    { event: event(":ui/tooltip-now", { id }), "delay-ms": isAtOnce || getIn(state, isShowing) ? 0 : delay },
  ],
}));

const isPending = (state: State, id: TooltipId | undefined): boolean =>
  id !== undefined && print(id) === print(getIn(state, pendingId) ?? null);

handle(":ui/tooltip-now", ({ state }, { id }) =>
  isPending(state, id) ? { "apply-ops": [set(activePath(id), true), set(isShowing, true)] } : undefined,
);

handle(":ui/tooltip-leave", ({ state }, { id, "clicked?": isClicked = false }) => ({
  "apply-ops": [
    set(activePath(id), false),
    set([...tooltips, ":components", id, ":clicked?"], isClicked),
    ...(getIn(state, activePath(id)) ? [] : [set(pendingId, null)]),
  ],
  dispatch: [{ event: event(":ui/tooltip-done", { id }), "delay-ms": 200 }],
}));

handle(":ui/tooltip-done", ({ state }, { id, "force?": isForced }) =>
  isForced || isPending(state, id)
    ? { "apply-ops": [set(isShowing, false), set(pendingId, null)] }
    : undefined,
);

handle(":ui/tooltip-hide-all", ({ state }) => ({
  "apply-ops": Array.from(keys(state.ui?.tooltips?.components), (id) => set(activePath(id), false)),
  "dispatch-after": [event(":ui/tooltip-done", { "force?": true })],
}));

// Popovers inside popovers: one child at a time

handle(":ui/popover-on", (context, { flag, "parent-flag": parent }) => {
  if (!parent) return toggleOn(context, { flag });
  const child: Path = [":ui", ":nested-popover", parent];
  const previous = getIn(context.state, child) as Flag | undefined;
  const hasSibling = isTruthy(previous) && print(previous) !== print(flag);
  return {
    "dispatch-first": [event(":ui/toggle-on", { flag })],
    "apply-ops": [set(child, flag)],
    "dispatch-after": hasSibling
      ? [event(":ui/toggle-off-soon", { flag: previous as Flag, "delay-ms": 60 })]
      : [],
  };
});

handle(":ui/popover-off-soon", (context, { flag, "parent-flag": parent }) => {
  const what = { flag, "delay-ms": 256 };
  if (!parent) return toggleOffSoon(context, what);
  return {
    "dispatch-after": [event(":ui/toggle-off-soon", what)],
    "apply-ops": [set([":ui", ":nested-popover", parent], flag)],
  };
});

/** The views of a script, as they are stepped through. Only the open draft of a screenplay has a treatment. */
handle(":view/cycle-view", ({ state }, payload) => {
  // A copy without its outline has only the text.
  if (state.edit?.draft?.info?.["excerpt-config"]?.["outline?"] === false) return;
  const isBack = payload?.["previous?"];
  const isBoard = isTruthy(getIn(state, [...togglesPath, ":outline/board?"]));
  const isTreatment = getIn(state, settingPath(":board-layout")) === ":treatment";
  const views: readonly AppEvent[] = [
    event(":outline/hide-board"),
    event(":outline/show-board", isBack ? {} : { layout: null }),
    ...(state.topic?.[0] === ":drafts" && !isDocumentFlavour(state)
      ? [event(":outline/show-board", { layout: ":treatment" })]
      : []),
  ];
  const at = !isBoard ? 0 : isTreatment ? 2 : 1;
  const step = isBack ? -1 : 1;
  const next = (at + step) % views.length;
  return { dispatch: [views.at(next === 0 && isScriptHidden(state) ? step : next)!] };
});
