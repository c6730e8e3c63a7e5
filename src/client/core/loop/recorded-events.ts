import { entriesOf, getIn, isMap, isRecord, type Keyword, removeIn } from "@model/data";
import { putAny } from "@model/data/maps";
import type { AppEvent, EventId } from "./events";

const REDACTED = ":redacted";

/** Frequent events of the interface and events with bulk data would push out what explains a crash. */
const skipped: ReadonlySet<string> = new Set<EventId>([
  ":ui/tooltip-soon",
  ":ui/tooltip-now",
  ":ui/tooltip-done",
  ":ui/tooltip-leave",
  ":ui/tooltip-hide-all",
  ":autocompleter/show",
  ":selection/extend",
  ":support/set-body",
  ":comments/hover",
  ":comments/unhover",
  ":comments/offer",
  ":comments/reindex",
  ":comments/reindex-soon",
  ":comments/set-new-content",
  ":comments/set-edit-content",
  ":chat/set-content",
  ":chat/sync",
  ":format-check/changed",
  ":format-check/rested",
  ":nanowrimo/record-words",
  ":journal/wrote-offline",
  ":target-mode/check",
  ":target-mode/toggle-counter",
  ":target-mode/hide-counter",
  ":drunk-mode/stroke",
  ":drunk-mode/idle",
  ":schedule.call-sheet/auto-save",
  ":schedule.call-sheet/gather",
  ":schedule.call-sheet/type",
  ":remote/fetch",
  ":remote/loaded",
  ":remote/after-cache",
  ":cache/loaded",
  ":spellcheck/enqueue",
  ":spellcheck/check-next",
  ":spellcheck/result",
  ":spellcheck/edited",
  ":spellcheck/paused",
  ":spellcheck/word-left",
  ":doc-bar/in",
  ":doc-bar/out",
  ":nav-outline/set-focus-id",
  ":nav-outline/-set-focus-id",
  ":page/update-window",
  ":app/dispatch",
  ":sync/check-document",
]);

/** Payloads with documents, operations, credentials or search results never leave the client. */
const redacted: ReadonlySet<string> = new Set<EventId>([
  ":drafts/wip-loaded",
  ":drafts/cache-loaded",
  ":drafts/drop-stored-work",
  ":sync/left-work-read",
  ":sync/set-aside-uploaded",
  ":sharing/guest-work-listed",
  ":sharing/work-of-guest-listed",
  ":sharing/work-of-guest-read",
  ":bulk-apply-remote-ops",
  ":drafts/reset-wip",
  ":backup/create",
  ":backup/recover-done",
  ":scripts/save-body",
  ":print-view/pdf-ready",
  ":backend/comments",
  ":comments/fetched",
  ":comments/unsent-found",
  ":comments/unfinished-found",
  ":comments/hand-back-unfinished",
  ":schedule.call-sheet/unsent-found",
  ":schedule.call-sheet/templates-changed",
  ":schedule.call-sheet/template-created",
  ":schedule.call-sheet/template-saved",
  ":schedule.call-sheet/request-template",
  ":schedule.distro/pdf-ready",
  ":clipboard/found",
  ":comments/send",
  ":comments/add",
  ":comments/submit",
  ":comments/give-back",
  ":comments/take-back",
  ":backend/opened",
  ":backend/subscribed",
  ":backend/ack",
  ":backend/remote-ops",
  ":settings/sync-tz-offset",
  ":login/update-form",
  ":login/submit",
  ":login/success",
  ":open-link",
  ":open-link/checked",
  ":logout/wips-loaded",
  ":logout/rescue-work",
  ":logout/end-session",
  ":logout/end-unanswered",
  ":welcome/reconfirm",
  ":analyzer/result",
  ":analyzer/error",
  ":analyzer.search/results",
  ":analyzer.search/done",
  ":search/maybe-rebuild-index",
  ":search/rebuild-index",
  ":search/set-term",
  ":commands.palette/set-query",
]);

/** These carry an action of the service; its arguments may be a new password, so only its id is recorded. */
const mutations: ReadonlySet<string> = new Set([":mutate", ":mutate/done", ":mutate/error"]);

/** Topics whose address is a key: who has the link gets in. */
const tokenTopics: ReadonlySet<string> = new Set([":collaborate", ":invites", ":reviews-pre"]);

const SECRET =
  /password|secret|token|csrf|two-factor|qr-code|api-key$|(^|[^a-z])(pw|otp|one-time-code)([^a-z]|$)/i;

const isSecret = (key: unknown): boolean => typeof key === "string" && SECRET.test(key);

export const isRecorded = (event: AppEvent): boolean => !skipped.has(event[0]);

const without = (id: Keyword): AppEvent => [id, REDACTED] as unknown as AppEvent;

/** A writer's words go from the ring alone: elsewhere, as in an outbox, support may need them to restore the text. */
const typing: ReadonlySet<string> = new Set<EventId>([
  ":change-content",
  ":paste",
  ":clipboard/recall",
  ":settings/keep-unsent",
]);

/** The event as it is kept: bulk payloads go at once, so that the ring doesn't hold documents in memory. */
export const keptForm = (event: AppEvent): AppEvent =>
  redacted.has(event[0]) || typing.has(event[0]) ? without(event[0]) : event;

/** The event as it may be shown, logged or sent: without credentials. */
export const recordedForm = (event: AppEvent): AppEvent => withoutSecrets(event) as AppEvent;

/** A value with passwords, codes and tokens replaced, at any depth. Returns the value itself when it has none. */
export function withoutSecrets(value: unknown): unknown {
  if (Array.isArray(value)) {
    const [id, payload] = value;
    if (typeof id === "string" && id.startsWith(":")) {
      if (redacted.has(id) || tokenTopics.has(id)) return value.length === 1 ? value : [id, REDACTED];
      if (mutations.has(id)) return [id, { action: [getIn(payload, [":action", 0])] }];
    }
    const items = value.map(withoutSecrets);
    return items.some((item, index) => item !== value[index]) ? items : value;
  }
  if (!isMap(value)) return value;
  const hidesValue = isRecord(value) && (isSecret(value.setting) || value.type === "password");
  let clean = value;
  for (const [key, item] of entriesOf(value)) {
    const shown =
      isSecret(key) || (hidesValue && key === ":value")
        ? REDACTED
        : key === ":mutation" || key === ":redo"
          ? actionId(item)
          : withoutSecrets(item);
    if (shown !== item) clean = putAny(clean, key, shown) as typeof clean;
  }
  return clean;
}

/** Of an action, or of the request that carries one, only the id. */
const actionId = (value: unknown): unknown =>
  Array.isArray(value) ? [value[0]] : [getIn(value, [":params", ":mutation", 0]) ?? getIn(value, [":uri"])];

/** The client's state as it may be sent with a report. */
export const reportableState = <State>(state: State): State =>
  withoutSecrets(removeIn(state, [":env-info", ":storage"])) as State;
