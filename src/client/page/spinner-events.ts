import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { SpinnerDialog } from "@client/ui/displays/SpinnerPanel";
import { mainModalContent } from "@client/ui/overlays/MainModal";

type Message = string | { readonly message: string; readonly "delay-ms"?: number };

type Spinner = {
  readonly title?: string;
  readonly "all-messages"?: readonly Message[];
  /** Those still to show. */
  readonly messages?: readonly Message[];
  readonly "loop?"?: boolean;
  readonly "modal?"?: boolean;
  /** Tells the timer of the running cycle from that of an earlier one. */
  readonly "cycle-id"?: string;
};

declare module "@client/ui/interface-state" {
  interface WindowInterface {
    readonly spinner?: Spinner | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Shows that something takes a while, with messages that follow each other. */
    ":spinner/start": Pick<Spinner, "title" | "messages" | "loop?" | "modal?"> & {
      /** For whoever no longer waits for it. Without this the modal one stays until the work is done. */
      readonly "close-event"?: AppEvent;
    };
    ":spinner/set-messages": Pick<Spinner, "messages" | "loop?">;
    ":spinner/cycle": Pick<Spinner, "cycle-id">;
    /** The next message; after the last one the spinner ends. */
    ":spinner/next": null;
    ":spinner/show-message": { readonly message?: string };
    ":spinner/stop": null;
  }
}

const MESSAGE_MS = 2000;
const path = [":ui", ":spinner"] as const;

const spinnerOf = (state: State): Spinner => state.ui?.spinner ?? {};
const textOf = (entry: Message | undefined) => (typeof entry === "object" ? entry.message : entry);
const show = (entry: Message | undefined) => event(":spinner/show-message", { message: textOf(entry) });
const setMessages = (messages: readonly Message[]) => [setAt([...path, ":messages"], messages)];

handle(":spinner/start", ({ newId }, { "close-event": close, ...spinner }) => {
  const { messages = [], "loop?": loops } = spinner;
  const cycle = { "cycle-id": newId() };
  const set: Spinner = {
    ...spinner,
    ...cycle,
    "all-messages": messages,
    messages: loops ? messages : messages.slice(1),
  };
  return {
    "apply-ops": [setAt(path, set)],
    // Who types on behind it finds their words at the caret.
    ...(spinner["modal?"] && { "hold-keys": true }),
    "dispatch-after": [
      loops ? event(":spinner/cycle", cycle) : show(messages[0]),
      ...(spinner["modal?"]
        ? [event(":main-modal/open", { component: ":spinner", ...(close && { "shadow-event": close }) })]
        : []),
    ],
  };
});

handle(":spinner/set-messages", ({ state, newId }, { messages = [], "loop?": loops }) => {
  const cycle = { "cycle-id": newId() };
  return {
    "apply-ops": [
      setAt(path, { ...spinnerOf(state), ...cycle, "all-messages": messages, messages, "loop?": loops }),
    ],
    "dispatch-after": [event(":spinner/cycle", cycle)],
  };
});

handle(":spinner/cycle", ({ state }, cycle) => {
  const spinner = spinnerOf(state);
  const [entry, ...rest] = spinner.messages ?? [];
  if (!entry || cycle?.["cycle-id"] !== spinner["cycle-id"]) return;
  const delay = (typeof entry === "object" && entry["delay-ms"]) || MESSAGE_MS;
  return {
    "apply-ops": setMessages(rest.length === 0 && spinner["loop?"] ? (spinner["all-messages"] ?? []) : rest),
    dispatch: [show(entry), { event: event(":spinner/cycle", cycle), "delay-ms": delay }],
  };
});

handle(":spinner/next", ({ state }) => {
  const [entry, ...rest] = spinnerOf(state).messages ?? [];
  return { "apply-ops": setMessages(rest), "dispatch-after": [entry ? show(entry) : event(":spinner/stop")] };
});

handle(":spinner/show-message", (_, payload) => ({
  "dispatch-after": [
    event(":ui/set-value", { setting: ":spinner-message", value: payload?.message ?? null }),
  ],
}));

handle(":spinner/stop", ({ state }) => ({
  // What ends behind a spinner that was closed leaves the keyboard where it is.
  "apply-ops": [...setMessages([]), setAt([...path, ":modal?"], false)],
  ...(spinnerOf(state)["modal?"] && {
    "focus-field": true,
    "dispatch-after": [event(":main-modal/close", { component: ":spinner" })],
  }),
}));

mainModalContent(":spinner", SpinnerDialog);
