// What the desktop host tells its windows about the system around them.

import type { HostMessage } from "@client/core/channels/host";
import { log } from "@client/core/errors/log";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { DisplayMode } from "@features/account/settings";
import { isRecord } from "@model/data";

/**
 * Every field is optional: the host's value is only checked for being a record, so readers must
 * cope with missing ones.
 */
type OsInfo = { readonly kind?: string; readonly release?: string | null; readonly "old?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    ":app/unsupported-os": OsInfo;
    /** Fills the screen with the window, or gives it its size back. */
    ":window/toggle-maximize": null;
  }
}

declare module "@client/core/state/state" {
  interface EnvInfo {
    readonly "app-store?"?: boolean;
    /**
     * The opposite of "app-store?", set together with it. Both are absent until the first system
     * config; one that doesn't name a store counts as outside it.
     */
    readonly "outside-store?"?: boolean;
    readonly "os-info"?: OsInfo;
    /** Whether the system is light or dark at present. */
    readonly "display-mode"?: "night" | "day";
  }
}

/** The host's own dialogs follow the account's theme. */
export function displayModeForHost(
  state: State,
  ofSystem = state["env-info"]?.["display-mode"],
): HostMessage {
  const saved = (accountSetting(state, [":view", ":display-mode"]) ?? "system") as DisplayMode;
  // A saved "night" or "day" wins. With "system" the system's mode decides, and "day" stands in
  // while that is unknown: saved "system" in a dark system gives mode "night" and source-mode
  // "system".
  const mode = saved === "system" ? (ofSystem ?? "day") : saved;
  return [":settings/display-mode", { mode, "source-mode": saved }];
}

// The theme is handed to `displayModeForHost` because `state` doesn't have it yet; if the message
// has none, the stored mode is used. Outside the desktop application nothing goes to the host. The
// reset flag, system info and theme are written only when given, so a later message without them
// keeps the earlier values, while the tablet and store flags are set anew each time.
handle(":app/system-config", ({ state }, config) => {
  const { theme, "app-store?": isFromStore = false, "os-info": info } = config;
  const osInfo: OsInfo | undefined = isRecord(info) ? info : undefined;
  return {
    "host/events": state["env-info"]?.["desktop?"] && [displayModeForHost(state, theme)],
    "apply-ops": [
      setAt([":env-info", ":tablet?"], Boolean(config["tablet?"])),
      setAt([":env-info", ":app-store?"], isFromStore),
      setAt([":env-info", ":outside-store?"], !isFromStore),
      ...(config["reset?"] ? [setAt([":reset-local-changes?"], true)] : []),
      ...(osInfo ? [setAt([":env-info", ":os-info"], osInfo)] : []),
      ...(theme ? [setAt([":env-info", ":display-mode"], theme)] : []),
    ],
    dispatch: osInfo?.["old?"] ? [event(":app/unsupported-os", osInfo)] : [],
  };
});

// Stored only; `displayModeForHost` picks it up as the system's mode the next time it is called
// without one.
handle(":app/theme-changed", (_, { theme }) => ({
  "apply-ops": [setAt([":env-info", ":display-mode"], theme)],
}));

/**
 * Any kind but ":windows", a missing one included, gets the macOS texts.
 */
function unsupportedTexts({ text }: Pick<HandlerContext, "text">, { kind, release }: OsInfo) {
  // Takes the place of %1 in the text. A missing release leaves that place empty.
  const version = [release ?? ""];
  return kind === ":windows"
    ? {
        message: text("app/unsupported-windows-title", "Unsupported Windows version"),
        info: text(
          "app/unsupported-windows",
          "Kestrane requires a supported Windows version. You're currently using Windows %1. Some features may not work correctly. Please update to Windows 11 or later. In the near future, the app won't support your system anymore.",
          version,
        ),
      }
    : {
        message: text("app/unsupported-macos-title", "Unsupported macOS version"),
        info: text(
          "app/unsupported-macos",
          "Kestrane requires a supported macOS version. You're currently using macOS %1. Some features may not work correctly. Please update to macOS 12 or later. In the near future, the app won't support your system anymore.",
          version,
        ),
      };
}

// The single button carries no events, so agreeing just ends the prompt and the application goes
// on.
handle(":app/unsupported-os", (context, info) => ({
  dispatch: [
    event(":ui.prompt/open", {
      ...unsupportedTexts(context, info),
      "no-cancel?": true,
      buttons: [{ label: context.text("ok", "OK"), events: [], "primary-button?": true }],
    }),
  ],
}));

handle(":window/toggle-maximize", () => ({ "host/events": [[":expand-win"]] }));

// The tracker gets the error together with the event that failed, while the user sees just the
// error's message.
handle(":app/error", ({ text }, { error, event: failed }) => ({
  "error-tracker": { "error-msg": "desktop--host-error", error, failed },
  dispatch: [
    event(":notifications/show", {
      "notification-id": ":app/error",
      kind: ":error",
      message: text("app/host-error", "Something went wrong in the desktop application: %1", [error.message]),
    }),
  ],
}));

handle(":app/log", (_, value) => {
  log.info("editor.app", value);
});
