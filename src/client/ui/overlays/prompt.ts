import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { equal, getIn, isMap, lookup, type PathSegment } from "@model/data";
import type { ReactNode } from "react";
import { type PromptRequest, type Setting, valueElementId } from "../interface-state";
import { isSeen } from "../seen";
import type { Flag } from "./open-flag";

export type PromptInput = {
  readonly "value-key": Setting;
  readonly caption?: string;
  /** Beside the caption. */
  readonly hint?: string;
  readonly placeholder?: string;
  /** The type of the field; "color" shows swatches. */
  readonly type?: string;
  /** A password that is being chosen: the browser fills in none that it knows. */
  readonly "new-password?"?: boolean;
  readonly "default-value"?: string | null;
};

export type PromptToggle = { readonly label: ReactNode; readonly "toggle-key": Flag };

export type PromptButton = {
  readonly label: string;
  readonly event?: AppEvent;
  readonly events?: readonly AppEvent[];
  readonly "primary-button?"?: boolean;
};

type PromptLink = { readonly href: string; readonly label: string; readonly target?: string };

declare module "../interface-state" {
  /** A question to the writer. */
  interface PromptRequest {
    /** The title. */
    readonly message: ReactNode;
    readonly "beta?"?: boolean;
    /** What there is to know; a vector gives a list of points. */
    readonly info?: ReactNode | readonly (ReactNode | PromptLink)[];
    readonly "info-kind"?: ":info" | ":warn" | ":error";
    readonly body?: ReactNode;
    readonly select?: {
      readonly "none-label"?: string;
      readonly items: readonly (readonly [label: string, value: unknown])[];
      readonly "disallow-blank?"?: boolean;
    };
    /** The interface value that the single input or the select writes. */
    readonly "value-key"?: Setting;
    readonly "default-value"?: unknown;
    readonly input?: Omit<PromptInput, "value-key"> & { readonly "value-key"?: Setting };
    readonly inputs?: readonly PromptInput[];
    /** The value whose field takes the focus. */
    readonly "focus-key"?: Setting;
    readonly toggles?: readonly PromptToggle[];
    /** Nothing can be chosen until it is on. */
    readonly "required-toggle"?: PromptToggle;
    readonly toggle?: Omit<PromptToggle, "toggle-key"> & { readonly "toggle-key"?: Flag };
    readonly "toggle-key"?: Flag;
    /** What OK does; without it there is no OK. */
    readonly then?: AppEvent;
    /**
     * The key of the action that `then` sends. The prompt keeps what is typed until the service has taken it; when
     * there is nothing to send, `then` closes it.
     */
    readonly "closed-by"?: PathSegment;
    readonly "ok-label"?: string;
    readonly buttons?: readonly PromptButton[];
    readonly "cancel-label"?: string;
    readonly "cancel-event"?: AppEvent;
    readonly "no-cancel?"?: boolean;
    /** A prompt that is shown once is known by it. */
    readonly id?: string;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":ui.prompt/open": PromptRequest;
    ":ui.prompt/open-once": PromptRequest;
    ":ui.prompt/choose": { readonly events?: readonly AppEvent[] };
    ":ui.prompt/answered": null;
    /** With a request, closes that one only. */
    ":ui.prompt/close": { readonly request?: PromptRequest };
  }
}

/** For what only somebody else could bring back. */
export const askFirst = (text: Text, then: AppEvent, info?: string): AppEvent =>
  event(":ui.prompt/open", { message: text("ui/are-you-sure", "Are you sure?"), info, then });

const promptPath = [":edit", ":ui", ":prompt"] as const;

const sentPath = [":edit", ":ui", ":sent-prompt"] as const;

const openRequest = (state: State) => getIn(state, promptPath) as PromptRequest | null | undefined;

const setValue = (setting: Setting, value: unknown) => event(":ui/set-value", { setting, value });

export const assertKey = <Key>(key: Key | undefined, name: string): Key => {
  if (key === undefined || key === null) throw new Error(`Assert failed: ${name}`);
  return key;
};

export function inputsOf(request: PromptRequest): readonly PromptInput[] {
  if (request.inputs) return request.inputs;
  if (!request.input) return [];
  const key = request["value-key"] ?? request.input["value-key"];
  const initial = request["default-value"];
  return [
    {
      "default-value": typeof initial === "string" || typeof initial === "number" ? String(initial) : null,
      ...request.input,
      "value-key": assertKey(key, "value-key"),
    },
  ];
}

handle(":ui.prompt/open", (_, request) => {
  const { "focus-key": focusKey, "value-key": valueKey, "required-toggle": required } = request;
  const isSetAbove = ({ "value-key": key, "default-value": initial }: PromptInput) =>
    equal(key, valueKey) && (!initial || initial === String(request["default-value"]));
  return {
    "apply-ops": [setAt(promptPath, request)],
    ...(focusKey && { "focus-field": valueElementId(focusKey) }),
    "dispatch-after": [
      ...(valueKey ? [setValue(valueKey, request["default-value"])] : []),
      // Consent to an earlier question doesn't count for this one.
      ...(required ? [event(":ui/toggle-off", { flag: required["toggle-key"] })] : []),
      event(":main-modal/open", { component: ":prompt", "shadow-event": event(":ui.prompt/close", {}) }),
      // OK must act on what the fields show, never on what an earlier question left under their keys.
      ...inputsOf(request)
        .filter((input) => !isSetAbove(input))
        .map((input) => setValue(input["value-key"], input["default-value"])),
    ],
  };
});

handle(":ui.prompt/open-once", ({ state }, request) => {
  const { id } = request;
  if (!id) throw new Error("Assert failed: id");
  if (isSeen(state, id)) return undefined;
  return { "dispatch-after": [event(":ui.prompt/open", request), event(":ui/mark-seen", { item: id })] };
});

handle(":ui.prompt/choose", ({ state }, { events = [] }) => {
  // What was chosen may ask the next question, which must stay.
  const request = openRequest(state);
  const key = request?.["closed-by"];
  if (key !== undefined && events.some((chosen) => chosen === request?.then))
    return {
      "apply-ops": [setAt(sentPath, request)],
      dispatch: [event(":mutate/clear", { key }), ...events],
    };
  return { dispatch: [...events, event(":ui.prompt/close", request ? { request } : {})] };
});

handle(":ui.prompt/answered", ({ state }) => {
  const request = state.edit?.ui?.["sent-prompt"];
  const key = request?.["closed-by"];
  const status = lookup(state.edit?.mutations, key);
  if (!request || key === undefined || !status) return undefined;
  // What is refused on the spot is never sent, and the next keys correct it.
  if ("pending?" in status)
    return openRequest(state) === request
      ? { "hold-keys": [":edit", ":mutations", key, ":pending?"] }
      : undefined;
  return {
    "apply-ops": [setAt(sentPath, null)],
    "focus-field": true,
    dispatch: "error" in status ? [] : [event(":ui.prompt/close", { request })],
  };
});
afterChangesOf([[":edit", ":mutations"]], event(":ui.prompt/answered"));

handle(":ui.prompt/close", ({ state }, payload) => {
  const open = openRequest(state);
  const closed = payload?.request ?? open;
  const valueKey = closed?.["value-key"];
  const clear = valueKey ? [setValue(valueKey, null)] : [];
  if (closed !== open) return { "dispatch-after": valueKey === open?.["value-key"] ? [] : clear };
  return {
    "apply-ops": [setAt(promptPath, null)],
    "dispatch-after": [event(":main-modal/close", { component: ":prompt" }), ...clear],
  };
});

export const isPromptLink = (point: unknown): point is PromptLink =>
  isMap(point) && lookup(point as PromptLink, ":href") !== undefined;
