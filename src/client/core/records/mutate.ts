import {
  type Dict,
  entries,
  entriesOf,
  equal,
  getIn,
  has,
  isEmptyMap,
  isKeyword,
  isMap,
  type Keyword,
  keys,
  lookup,
  type Path,
  type PathSegment,
} from "@model/data";
import { putAny, removeAny } from "@model/data/maps";
import type { PathOperation } from "@model/operations/types";
import { type HttpFailure, type HttpRequest, isUnanswered, withEntry } from "../channels/backend-request";
import { errorNotice } from "../errors/error-notice";
import { refusalText } from "../errors/refusal-text";
import { type Effects, effect } from "../loop/effects";
import { type AppEvent, event, handle } from "../loop/events";
import { mergeEffects } from "../loop/merge-effects";
import { isChannelConnected } from "../state/accessors";
import { carryOver } from "../state/carried-state";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";
import { query } from "../views/queries";
import { mergedAction } from "./merged-actions";
import type { Action } from "./mutations";

/** An action of the service together with what follows it here. */
export type MutationRequest = {
  readonly action: Action;
  /** Where views find the status; the action's id when absent. */
  readonly key?: PathSegment;
  /**
   * The state path of the record that the action changes. Actions on one record are sent one after the other,
   * so that a later one never loses against an earlier one. What is kept has a queue by itself.
   */
  readonly queue?: Path;
  readonly file?: Blob;
  /**
   * Names the place that a typed text belongs to. What changes there while an answer is awaited goes in one request.
   * When no answer comes, the newest change of the place waits on this device for the next connection: neither `then`
   * nor `on-error` follows. The action must do no harm twice.
   */
  readonly "keep-as"?: Path;
  /**
   * Fetches the record of a kept action anew: after a refusal the screen shows what nobody has, and after an arrival
   * by a later connection it may lack it.
   */
  readonly refetch?: AppEvent | undefined;
  /** Of an action that is sent anew by another page; others get a new one. */
  readonly once?: string;
  /** The window that has kept it, of an action that was found on the device. */
  readonly "kept-by"?: string;
  /** See there. */
  readonly "gives-up?"?: HttpRequest["gives-up?"];
  /** The dialog that sends it closes with the answer: what is typed meanwhile goes on in the text. */
  readonly "closes-dialog?"?: boolean;
  /** Shows this text, or "Working...", until the answer is there. */
  readonly "working-notice"?: boolean | string;
  /** Gets the reply as `answer`. */
  readonly then?: AppEvent | null;
  /** Gets the failure as `answer` and the service's words as `mutation/error`. */
  readonly "on-error"?: AppEvent | null;
  /** Without `on-error`: show the service's words. */
  readonly "on-error-alert?"?: boolean;
  /** Without `on-error`: a notice to show, with its own message for when the service gave none. */
  readonly "error-notice"?: { readonly "default-message"?: string; readonly [key: string]: unknown };
};

/** What became of an action: it stays until it is cleared or the next one with its key is sent. */
export type MutationStatus =
  | { readonly "pending?": true }
  | { readonly error: string | ":error" }
  | { readonly "done?": true; readonly [key: string]: unknown };

type Sent = MutationRequest & { readonly "working-notice-id"?: string };

declare module "../loop/events" {
  interface Events {
    ":mutate": MutationRequest;
    ":mutate/done": Sent & { readonly reply?: unknown };
    ":mutate/error": Sent & { readonly reply?: HttpFailure };
    ":mutate/clear": { readonly key: unknown };
  }
}

declare module "../views/queries" {
  interface Queries {
    ":mutation-queues": () => State["mutation-queues"];
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly mutate?: readonly MutationRequest[] | null | false;
  }
}

declare module "../state/state" {
  interface State {
    /** What waits behind the request on its way, for each record that has one on its way. */
    readonly "mutation-queues"?: Dict<Path, readonly Sent[]>;
    /** How many of those requests were answered; a fetch tells by it whether a save has crossed it. */
    readonly "answered-saves"?: Dict<Path, number>;
  }
  interface EditState {
    readonly mutations?: Dict<unknown, MutationStatus>;
  }
}

const keyOf = (request: MutationRequest): PathSegment => request.key ?? request.action[0];
const statusPath = (key: unknown): Path => [":edit", ":mutations", key as Keyword];

const dismissed = (id: PathSegment | undefined): readonly AppEvent[] =>
  id ? [event(":notifications/dismiss", { "notification-id": id, "force?": true })] : [];

carryOver("mutations");

const queuePath = (record: Path): Path => [":mutation-queues", record];

const waitingOf = (state: State, { queue }: MutationRequest) =>
  queue && lookup(state["mutation-queues"], queue);

/** The service hasn't answered yet for a record that was changed. */
export const isSaving = (state: State): boolean => !isEmptyMap(state["mutation-queues"]);

query(":mutation-queues", () => [":mutation-queues"]);

const requestOf = (sent: Sent): HttpRequest => ({
  method: ":post",
  uri: "/data",
  params: { mutation: sent.action },
  ...(sent.once && { once: sent.once }),
  // What is kept on the device goes with the next connection.
  "gives-up?": sent["keep-as"] !== undefined || sent["gives-up?"],
  "quiet?": !(sent["on-error"] || sent["on-error-alert?"] || sent["error-notice"]),
  ...(sent.file ? { file: sent.file } : {}),
  then: event(":mutate/done", sent),
  "on-error": event(":mutate/error", sent),
});

function withWaiting(waiting: readonly Sent[], sent: Sent): readonly Sent[] {
  const last = waiting.at(-1);
  const isSamePlace =
    last?.["keep-as"] !== undefined &&
    last.action[0] === sent.action[0] &&
    (["keep-as", "then", "once"] as const).every((key) => equal(last[key], sent[key]));
  return isSamePlace
    ? [...waiting.slice(0, -1), { ...sent, action: mergedAction(last.action, sent.action) }]
    : [...waiting, sent];
}

/** Takes out of all queues what is kept on the device, too: the newest of it is sent past them. */
export const dropKeptWaiting = (state: State): readonly PathOperation[] =>
  Array.from(entries(state["mutation-queues"]), ([record, waiting]) => ({
    p: queuePath(record),
    set: waiting.filter((sent) => sent["keep-as"] === undefined),
  }));

/** For a request that failed while the line stands, so that no connection will follow. In milliseconds. */
const RETRY_AFTER = 5000;

const keysGoOn = (sent: Sent): Effects => (sent["closes-dialog?"] ? { "focus-field": true } : {});

/** An answer has come: the next action on the same record may go. */
function nextInQueue(state: State, sent: Sent): Effects {
  if (!sent.queue) return {};
  const [next, ...rest] = waitingOf(state, sent) ?? [];
  const counted = setAt(
    [":answered-saves", sent.queue],
    (lookup(state["answered-saves"], sent.queue) ?? 0) + 1,
  );
  return next
    ? { "apply-ops": [counted, { p: queuePath(sent.queue), set: rest }], http: requestOf(next) }
    : { "apply-ops": [counted, { p: [":mutation-queues"], unset: sent.queue }] };
}

handle(":mutate", ({ state, newId, text }, request) => {
  const notice = request["working-notice"];
  const id = notice ? newId() : undefined;
  const queue = request.queue ?? request["keep-as"];
  const sent: Sent = {
    ...request,
    ...(queue && { queue }),
    key: keyOf(request),
    ...(id ? { "working-notice-id": id } : {}),
  };
  const waiting = waitingOf(state, sent);
  const hasFailed = getIn(state, [...statusPath(keyOf(request)), ":error"]) !== undefined;
  return {
    "apply-ops": [
      { p: statusPath(sent.key), set: { "pending?": true } },
      ...(queue ? [{ p: queuePath(queue), set: waiting ? withWaiting(waiting, sent) : [] }] : []),
    ],
    dispatch: [
      // What went wrong the last time is past.
      ...dismissed(hasFailed ? keyOf(request) : undefined),
      ...(id
        ? [
            event(":notifications/flash", {
              "notification-id": id,
              "working?": true,
              "disappear-after": null,
              message: typeof notice === "string" ? notice : text("mutation/working", "Working..."),
            }),
          ]
        : []),
    ],
    ...(waiting ? {} : { http: requestOf(sent) }),
    ...(request["keep-as"] !== undefined && { "unsent-actions/keep": request }),
    ...(request["closes-dialog?"] && { "hold-keys": [...statusPath(sent.key), ":pending?"] }),
  };
});

/** The caller's event with what the service adds to it: all or nothing, so that no entry is overwritten. */
function withParams(then: AppEvent, params: unknown): AppEvent {
  const added = [...entriesOf(params)] as [Keyword, unknown][];
  const payload = then[1] as Dict<unknown, unknown> | undefined;
  if (added.some(([key]) => has(payload, key))) return then;
  return added.reduce((changed, [key, value]) => withEntry(changed, key, value), then);
}

handle(":mutate/done", ({ state }, sent) => {
  const { reply, then } = sent;
  const all = getIn(reply, [":state-updates"]);
  // The record as it is answered lacks the changes that still wait.
  const updates = all && waitingOf(state, sent)?.length ? removeAny(all, sent.queue) : all;
  const answer = isMap(reply) ? removeAny(removeAny(reply, ":state-updates"), ":then-params") : {};
  return mergeEffects(nextInQueue(state, sent), {
    ...(sent["keep-as"] !== undefined && { "unsent-actions/drop": sent }),
    ...keysGoOn(sent),
    "apply-ops": [{ p: statusPath(keyOf(sent)), set: putAny(answer, ":done?", true) }],
    dispatch: [
      ...dismissed(sent["working-notice-id"]),
      ...(updates ? [event(":remote/loaded", { "pushed-updates": updates as Dict<Path, unknown> })] : []),
      ...(then ? [withParams(withEntry(then, ":answer", reply), getIn(reply, [":then-params"]))] : []),
    ],
  });
});

/** The words among the values of an action. A refused one is the last place that holds them. */
function typedIn(value: unknown, key?: unknown): readonly string[] {
  if (/\btyped-from$/.test(String(key))) return [];
  if (isMap(value)) return Array.from(entriesOf(value)).flatMap(([name, each]) => typedIn(each, name));
  const isTyped = typeof value === "string" && !isKeyword(value) && !/\bid$/.test(String(key));
  return isTyped && value.trim() ? [value.trim()] : [];
}

handle(":mutate/error", ({ state, text }, sent) => {
  const { reply, "on-error": onError, "error-notice": notice, "keep-as": place } = sent;
  if (place !== undefined && isUnanswered(reply))
    return mergeEffects(nextInQueue(state, sent), {
      "apply-ops": [{ p: statusPath(keyOf(sent)), set: null }],
      "unsent-actions/check": sent,
      dispatch: isChannelConnected(state)
        ? [{ event: event(":mutate/send-unsent"), "delay-ms": RETRY_AFTER }]
        : [],
    });
  const reason = getIn(reply?.response, [":backend.mutations/error"]) as string | undefined;
  const error = reason && refusalText(text, reason);
  const followUp = (): readonly AppEvent[] => {
    if (onError) return [withEntry(withEntry(onError, ":answer", reply), ":mutation/error", error)];
    if (error && sent["on-error-alert?"]) return [errorNotice(error)];
    if (!notice) return [];
    const { "default-message": fallback, ...own } = notice;
    const message = error ?? fallback;
    const told = { kind: ":error", ...(message ? { message } : {}), ...own } as const;
    const typed = place === undefined ? [] : typedIn(sent.action[1]);
    if (typed.length === 0)
      return [event(":notifications/show", { "notification-id": keyOf(sent), ...told })];
    const words = typed.join("\n");
    const handedBack = {
      "notification-id": words,
      ...(fallback && { title: fallback }),
      message: `${error ?? ""} “${typed.join("”, “").slice(0, 300)}”`,
      button: {
        label: text("comments/copy-text", "Copy text"),
        event: event(":clipboard/copy", { text: words }),
      },
    };
    // Each letter of a field may be refused: the newest notice has the words of the earlier ones.
    const shown = getIn(state, [":edit", ":notifications"]) as Dict<string, unknown> | undefined;
    const earlier = [...keys(shown)].filter((id) => id !== words && words.includes(id));
    return [...earlier.flatMap(dismissed), event(":notifications/show", { ...told, ...handedBack })];
  };
  return mergeEffects(nextInQueue(state, sent), {
    ...(place !== undefined && { "unsent-actions/drop": sent }),
    ...keysGoOn(sent),
    "apply-ops": [{ p: statusPath(keyOf(sent)), set: { error: error ?? ":error" } }],
    dispatch: [
      ...dismissed(sent["working-notice-id"]),
      ...followUp(),
      ...(sent.refetch ? [sent.refetch] : []),
    ],
  });
});

handle(":mutate/clear", (_, { key }) => ({ "apply-ops": [{ p: statusPath(key), set: null }] }));

effect("mutate", (requests, { dispatch }) => {
  for (const request of requests) dispatch(event(":mutate", request));
});
