import { type HttpFailure, isUnanswered } from "@client/core/channels/backend-request";
import { whenLineIsBack } from "@client/core/channels/line-back";
import { log } from "@client/core/errors/log";
import type { System } from "@client/core/loop/components";
import { type Effects, effect } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import { action } from "@client/core/records/mutations";
import { isChannelConnected } from "@client/core/state/accessors";
import {
  accountSetting,
  accountSettingPath,
  deviceSettingPath,
  type SettingsChange,
  settingsAction,
  unsentTextPath,
} from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import { UNSENT_TEXTS, unsavedSettingPrefix } from "@client/core/storage/local-storage";
import { listenOnPage } from "@client/core/window/page-listeners";
import { dict, equal, getIn, InvariantError, type Keyword, type Path, print } from "@model/data";

/** `then` follows when the service has the change. */
type Saving = SettingsChange & { readonly then?: AppEvent; readonly "on-error"?: AppEvent };

export type DisplayMode = "system" | "day" | "night";

declare module "@client/core/loop/events" {
  interface Events {
    /** Sets a setting of the account by its path, here and on the service. */
    ":settings/set": Saving;
    /** The first `count` of the unsaved changes were answered. */
    ":settings/sent": {
      readonly count: number;
      readonly "failed?"?: boolean;
      readonly answer?: HttpFailure;
    };
    ":settings/send-unsaved": null;
    /** Without `on?` it changes between on and off. */
    ":settings/toggle": { readonly path: Path; readonly "on?"?: boolean };
    /** Sets a setting of this browser or app. */
    ":settings/set-local": SettingsChange & { readonly "non-persistent?"?: boolean };
    /** Keeps what is typed into a form until it is sent. */
    ":settings/keep-unsent": SettingsChange;
    ":settings/find-unsent": null;
    ":settings/set-view": { readonly setting: readonly [key: Keyword, value: unknown] };
    ":settings/display-mode": { readonly mode: DisplayMode };
    ":settings/set-locale": { readonly locale: Keyword };
    ":settings/sync-tz-offset": null;
    /** Tells the service in which language to write to an account that has never chosen one. */
    ":settings/sync-shown-locale": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":account/set-tz-offset": (params: { readonly "tz-offset": number }) => object;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** Changes that the service hasn't answered, oldest first. */
    readonly "unsaved-settings"?: readonly Saving[] | null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Until they are forgotten, the next page saves them. */
    readonly "unsaved-settings/keep"?: readonly SettingsChange[];
    readonly "unsaved-settings/forget"?: readonly SettingsChange[];
  }
}

const prefixOf = (system: System): string =>
  `${unsavedSettingPrefix}${system[":app-state"].value["current-account"]?.id}/`;

effect("unsaved-settings/keep", (changes, system) => {
  const storage = system[":editor.system/storage"];
  try {
    for (const { p, v } of changes) storage.write(prefixOf(system) + print(p), { p, v });
  } catch (error) {
    log.warn("editor.settings", "The store is full", error);
  }
});

effect("unsaved-settings/forget", (changes, system) => {
  for (const { p } of changes) system[":editor.system/storage"].clear(prefixOf(system) + print(p));
});

listenOnPage((system) => {
  // Safe: only this file writes these keys.
  const left = system[":editor.system/storage"].under(prefixOf(system)) as [string, SettingsChange][];
  for (const [, change] of left) system.dispatch(event(":settings/set", change));
});

const inMemory: Path = [":env-info", ":storage", "settings-non-persistent"];

function assertPath(path: Path | undefined): void {
  if (!path?.length) throw new InvariantError("Assert failed: invalid settings path");
}

function send(batch: readonly Saving[]): Effects {
  const count = batch.length;
  const changes = batch.map(({ p, v }) => ({ p, v: v ?? null }));
  const requests = settingsAction(changes, { then: event(":settings/sent", { count }) });
  const onError = event(":settings/sent", { count, "failed?": true });
  return {
    mutate: count > 0 && requests.map((request) => ({ ...request, "on-error": onError, "gives-up?": true })),
  };
}

declare module "@client/core/state/account" {
  interface AccountSettings {
    /** The language of the interface. */
    readonly locale?: Keyword;
    /** What a window has shown last while no language was chosen. */
    readonly "shown-locale"?: Keyword;
  }
}

// One request at a time, so that an earlier value never arrives after a later one.
handle(":settings/set", ({ state }, saving) => {
  assertPath(saving.p);
  const local = { p: accountSettingPath(saving.p), set: saving.v ?? null };
  if (!state["current-account"]?.id) return { "apply-ops": [local] };
  const unsaved = state["unsaved-settings"] ?? [];
  return {
    "apply-ops": [local, setAt([":unsaved-settings"], [...unsaved, saving])],
    "unsaved-settings/keep": [{ p: saving.p, v: saving.v ?? null }],
    "dispatch-after": [event(":settings/store-account-locally")],
    ...(unsaved.length === 0 && send([saving])),
  };
});

const sendLater: Effects = { dispatch: [{ event: event(":settings/send-unsaved"), "delay-ms": 5000 }] };

handle(":settings/send-unsaved", ({ state }) => {
  const unsaved = state["unsaved-settings"] ?? [];
  // After a logout there are none, and the next login sends its own.
  if (unsaved.length === 0) return;
  return isChannelConnected(state) ? send(unsaved) : sendLater;
});

handle(":settings/sent", ({ state }, { count, "failed?": hasFailed, answer }) => {
  // Without a line they wait until there is one.
  if (hasFailed && isUnanswered(answer)) return sendLater;
  const unsaved = state["unsaved-settings"] ?? [];
  const rest = unsaved.slice(count);
  const following = unsaved.slice(0, count).map((saving) => (hasFailed ? saving["on-error"] : saving.then));
  return {
    "apply-ops": [setAt([":unsaved-settings"], rest)],
    "unsaved-settings/forget": unsaved
      .slice(0, count)
      .filter(({ p }) => !rest.some((later) => equal(later.p, p))),
    ...send(rest),
    dispatch: following.filter((next) => next !== undefined),
  };
});

handle(":settings/store-account-locally", ({ state }, payload) => {
  const account = state["current-account"];
  return {
    // An answer may come after the logout.
    ...(account?.id && { storage: { items: dict([["current-account", account]]) } }),
    dispatch: payload?.then ? [payload.then] : [],
  };
});

handle(":settings/toggle", ({ state }, { path, "on?": isOn }) => ({
  "dispatch-after": [event(":settings/set", { p: path, v: isOn || !accountSetting(state, path) })],
}));

handle(":settings/set-local", ({ state }, { p, v = null, "non-persistent?": isPassing }) => {
  assertPath(p);
  if (isPassing && !state["env-info"]?.["app?"]) return { "apply-ops": [{ p: [...inMemory, ...p], set: v }] };
  return {
    "apply-ops": [
      { p: deviceSettingPath(p), set: v },
      { p: [...inMemory, ...p], set: null },
    ],
    "storage/set-in": { key: "local", p, v },
  };
});

handle(":settings/keep-unsent", ({ state }, { p, v }) => {
  const accountId = state["current-account"]?.id;
  return {
    "apply-ops": [{ p: unsentTextPath(accountId, p), set: v }],
    "storage/set-in": { key: UNSENT_TEXTS, p: [accountId ?? "", ...p], v },
  };
});

// A logout has emptied the state, and another tab may have kept more.
followState(({ "current-account": before }, { "current-account": account }) => [
  account?.id && account.id !== before?.id && event(":settings/find-unsent"),
]);
handle(":settings/find-unsent", () => ({ "storage/show": UNSENT_TEXTS }));

handle(":settings/set-view", (_, { setting: [key, value] }) => ({
  "dispatch-after": [event(":settings/set-local", { p: [":view", key], v: value })],
}));

handle(":settings/display-mode", ({ state }, { mode }) => {
  const effective = mode === "system" ? (state["env-info"]?.["display-mode"] ?? "day") : mode;
  return {
    "host/events": [[":settings/display-mode", { mode: effective, "source-mode": mode }]],
    dispatch: [
      event(":settings/set", { p: [":view", ":display-mode"], v: mode }),
      event(":settings/set", { p: [":view", ":dark-mode?"], v: false }),
    ],
  };
});

handle(":settings/set-locale", (_, { locale }) => ({
  "apply-ops": [setAt([":env-info", ":locale"], locale)],
  storage: { items: dict([["locale", locale]]) },
  "locale/set": locale,
  "host/events": [[":app/changed-locale", { locale }]],
  "dispatch-after": [event(":settings/set", { p: [":locale"], v: locale })],
}));

// Chosen on another device.
followState(({ "current-account": before }, { "current-account": account, "env-info": info }) => {
  const locale = account?.settings?.locale;
  const isNews = locale && locale !== before?.settings?.locale && locale !== info?.locale;
  return [isNews && event(":settings/set-locale", { locale })];
});

/** How the open draft is shown follows its settings, whichever window they were chosen in. */
followState((before, now) => {
  const [was, is] = [before["current-account"]?.settings, now["current-account"]?.settings];
  const id = now.topic?.[1];
  if (was === is || !before.document || !now.document || typeof id !== "string") return [];
  const differs = (...path: Path) => (getIn(was, path) ?? null) !== (getIn(is, path) ?? null);
  const changesLines =
    differs(":view", ":condensed?") ||
    differs(":show-unassigned-scene-numbers?") ||
    differs(":merge", id, ":hover-deletes?");
  const changesMarks =
    differs(":drafts", id, ":live-deletes?") ||
    (differs(":drafts", id, ":changemark-mode") && getIn(is, [":drafts", id, ":live-deletes?"]));
  return [
    changesLines && event(":analyzer/init-order-path", { "load-draft?": true, "no-clean?": true }),
    differs(":view", ":page-zoom") && event(":layout/recalculate-format", { "zoom-changed?": true }),
    Boolean(changesMarks) && event(":drafts/rediff"),
  ];
});

handle(":settings/sync-tz-offset", ({ state, now }) => {
  // The device may have travelled since the window was opened.
  const offset = new Date(now).getTimezoneOffset();
  const path: Path = [":schedule", ":tz-offset"];
  if (!state["current-account"]?.id || Number.isNaN(offset) || offset === accountSetting(state, path)) return;
  return {
    "apply-ops": [{ p: accountSettingPath(path), set: offset }],
    mutate: [
      {
        action: action(":account/set-tz-offset", { "tz-offset": offset }),
        then: event(":settings/store-account-locally"),
      },
    ],
  };
});

// Who travels is without a line for a while.
whenLineIsBack(() => [event(":settings/sync-tz-offset")]);

handle(":settings/sync-shown-locale", ({ state }) => {
  const { id, settings } = state["current-account"] ?? {};
  const shown = state["env-info"]?.locale ?? ":en";
  if (!id || settings?.locale || shown === (settings?.["shown-locale"] ?? ":en")) return;
  return { "dispatch-after": [event(":settings/set", { p: [":shown-locale"], v: shown })] };
});
