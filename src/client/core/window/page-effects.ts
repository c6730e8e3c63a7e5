import { encode, getIn, type Path, print } from "@model/data";
import { flushSync } from "react-dom";
import { log } from "../errors/log";
import { effect } from "../loop/effects";
import { onErrand } from "../loop/event-loop";
import { type AppEvent, event } from "../loop/events";
import { action } from "../records/mutations";
import type { Topic } from "../routes/topics";
import { pageInputs } from "../start/page-inputs";
import { type FieldPlace, focusField, holdKeys } from "./held-keys";
import { leaveField } from "./leaving";

type OpenUrl = {
  readonly href: string;
  readonly target?: string;
  /** Leaves this page for the address. */
  readonly "same-window?"?: boolean;
};

declare module "../loop/effects" {
  interface Effects {
    /** The address of a topic, as a new entry of the browser's history or in place of the current one. */
    readonly "set-browser-path"?: {
      readonly path: string;
      readonly topic: Topic;
      readonly "replace?"?: boolean;
    };
    readonly "set-title"?: string;
    /** Query parameters of the page's address; null removes one. */
    readonly "set-url-params"?: {
      readonly params: readonly { readonly p: string; readonly v: string | null | undefined }[];
    };
    /** Always the last effect of an event. */
    readonly "open-url"?: OpenUrl | null;
    /** For what needs the views that this event brings to the page: they are drawn when all its events are handled. */
    readonly "when-drawn"?: readonly AppEvent[];
    readonly "scroll-to-selector"?: { readonly selector: string; readonly block?: ScrollLogicalPosition };
    /** Hands page elements to functions, for what can't be said as data. */
    readonly dom?: readonly {
      readonly id: string;
      readonly "with-element": (element: HTMLElement) => void;
    }[];
    /**
     * Gives the keyboard to the field that this event opens, at once or after an answer. The next keys wait for it. Only
     * a view that is drawn with the event may take the keyboard by itself; "true" stands for its field.
     */
    readonly "focus-field"?: FieldPlace | true;
    /**
     * The next keys wait some seconds for the "focus-field" of a later event. With a path, words wait for as long as the
     * state has something there.
     */
    readonly "hold-keys"?: true | Path;
    /** For what a draft opens with: a view that comes in this task is no step that Back would lead before. */
    readonly "stay-in-entry"?: true;
    /** Takes the keyboard from a field outside the text, which hands over what was typed by an event of its own. */
    readonly "leave-field"?: true;
    readonly reload?: true | { readonly "same-page?"?: boolean };
    /** What the writer uses, for the service's statistics. */
    readonly metrics?: readonly (readonly [name: string, properties?: object])[];
  }
}

declare module "../records/mutations" {
  interface Mutations {
    ":track/event": (what: { readonly "event-name": string; readonly props?: object }) => void;
  }
}

effect("set-browser-path", ({ path: ofTopic, topic, "replace?": replaces }, { platform }) => {
  const { window } = platform;
  const { history } = window;
  // In the desktop application the address says what a reload is to show again.
  const path = pageInputs(window).isDesktop ? `/#${encodeURIComponent(encode({ topic }))}` : ofTopic;
  // After Back or Forward the entry is there already; another one would bar the way on.
  if (replaces || history.state === print(topic)) history.replaceState(print(topic), "", path);
  else history.pushState(print(topic), "", path);
});

effect("focus-field", (place, { ":dispatcher": { errand }, platform: { window } }) => {
  if (place === true) holdKeys(window)();
  else focusField(window, place, errand !== undefined);
});

effect("hold-keys", (path, { platform, ":app-state": app }) => {
  const isUnderWay = () => path !== true && Boolean(getIn(app.value, path));
  holdKeys(platform.window, undefined, undefined, isUnderWay);
});

effect("leave-field", (_, { platform }) => leaveField(platform.window));

effect("set-title", (title, { platform }) => {
  platform.window.document.title = title;
});

let hasOwnEntry = false;

/** What the address becomes in this task belongs to the current entry of the history. */
export function stayInEntry(): void {
  hasOwnEntry = true;
  // No timer: a click may come before it.
  queueMicrotask(() => {
    hasOwnEntry = false;
  });
}

effect("stay-in-entry", stayInEntry);

effect("set-url-params", ({ params }, { platform, ":app-state": { value: state } }) => {
  const { window } = platform;
  const { history, location } = window;
  const address = new URL(location.href);
  const viewBefore = address.searchParams.get("view");
  for (const { p, v } of params) {
    if (v === null || v === undefined) address.searchParams.delete(p);
    else address.searchParams.set(p, v);
  }
  // Back leads from one view of a draft to the one before. The way there may pass through others.
  const isStep = address.searchParams.get("view") !== viewBefore && state.edit?.loading === ":done";
  if (isStep && !hasOwnEntry) {
    stayInEntry();
    history.pushState(history.state, "", address);
  } else history.replaceState(history.state, "", address);
});

/** Links come from documents and from the service's answers as well; such an address would run in this page. */
const runsHere = (address: URL): boolean => ["javascript:", "data:", "vbscript:"].includes(address.protocol);

effect("open-url", ({ href, target, "same-window?": isSameWindow }, { platform }) => {
  const { window } = platform;
  const address = URL.canParse(href, window.location.href) ? new URL(href, window.location.href) : undefined;
  if (!address || runsHere(address)) {
    log.warn("editor.state.effects", "Not an address that can be opened", href.slice(0, 100));
    return;
  }
  if (isSameWindow || (!target && address.origin === window.location.origin))
    window.location.assign(address.href);
  else window.open(address.href, target ?? "_blank", "noopener");
});

function whenDrawn(act: () => void): void {
  queueMicrotask(() => {
    flushSync(() => {});
    act();
  });
}

effect("when-drawn", (events, { dispatch, ":dispatcher": { errand } }) => {
  const later = events.map((each) => onErrand(each, errand));
  whenDrawn(() => later.forEach(dispatch));
});

effect("scroll-to-selector", ({ selector, block = "start" }, { platform }) => {
  whenDrawn(() => platform.window.document.querySelector(selector)?.scrollIntoView({ block }));
});

effect("dom", (calls, { platform }) => {
  for (const { id, "with-element": use } of calls) {
    const find = () => platform.window.document.getElementById(id);
    const element = find();
    if (element) use(element);
    else
      whenDrawn(() => {
        const drawn = find();
        if (drawn) use(drawn);
      });
  }
});

effect("reload", (how, { platform }) => {
  const { location } = platform.window;
  // A plain reload starts over at the last topic, the other kind keeps the address.
  if (how !== true && how["same-page?"]) location.reload();
  else location.assign("/");
});

effect("metrics", (events, { dispatch }) => {
  for (const [name, props] of events)
    dispatch(
      event(":mutate", { action: action(":track/event", { "event-name": name, props }), "gives-up?": true }),
    );
});
