import { type Dict, getIn, isUuid, type Keyword, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { appName, asksForCaptcha, flavourId, version } from "@model/product/build";
import { component, kept } from "../loop/components";
import type { Topic } from "../routes/topics";
import type { EnvironmentInfo } from "../start/environment";
import { type PageInputs, pageInputs } from "../start/page-inputs";
import type { LocalStorage } from "../storage/local-storage";
import { startLocale } from "../views/translation";
import type { Account } from "./account";
import { carryOver } from "./carried-state";
import type { State } from "./state";

/** Where to look first inside the first topic. */
export type UrlTarget = {
  readonly "paragraph-id"?: ParagraphId;
  readonly "comment-id"?: string;
  readonly "note-id"?: ":footnote" | ParagraphId;
  readonly "nav-focus-id"?: ParagraphId;
  readonly view?: string;
  readonly settings?: string;
  readonly "view-id"?: string;
  readonly "board-id"?: string;
  readonly mode?: string;
  readonly "row-id"?: string;
};

declare module "./state" {
  interface State {
    readonly app?: string;
    readonly session?: Session;
    readonly "extra-data"?: unknown;
    readonly source?: Dict<string, string>;
    readonly "url-target"?: UrlTarget;
    readonly "signup-form"?: SignupForm;
  }
  interface Session {
    readonly query?: Dict<string, string>;
  }
  interface SignupForm {
    readonly email?: string;
  }
  interface EditState {
    /** The desktop host opened this window for one topic. */
    readonly "ephemeral-window?"?: boolean;
    readonly "alert-bar"?: PageInputs["alertBar"];
  }
  interface EnvInfo {
    readonly "captcha?"?: boolean;
    readonly app?: string;
    readonly "app-name"?: string;
    /** Of the interface; English without one. */
    readonly locale?: Keyword | null;
    /** As browsers name it: "de-AT". */
    readonly "browser-language"?: string;
    /** What was stored when the page started. It holds credentials and never leaves the client. */
    readonly storage?: Dict<string, unknown> | null;
    readonly "storage-guest-tokens"?: unknown;
    readonly "color-scheme"?: "night" | "day";
    readonly "desktop?"?: boolean;
    /** The desktop host has everything that it does at its start behind it. */
    readonly "host-ready?"?: boolean;
    /** Somebody has touched the screen. */
    readonly "touch?"?: boolean;
    readonly "ios?"?: boolean;
    /** Runs in the desktop shell or the iOS app. */
    readonly "app?"?: boolean;
    readonly version?: string;
    /** Minutes from the device's time to UTC. */
    readonly "tz-offset"?: number | null;
  }
}

carryOver("ephemeral-window?", "alert-bar");

const idIn = (text: string, mark: RegExp): string | undefined => mark.exec(text)?.[1];

/** The paragraph that an address fragment names: `p` or `pid=` and its id. */
function urlParagraphId(fragment: unknown): UrlTarget | undefined {
  if (typeof fragment !== "string") return undefined;
  const id = idIn(fragment, /p([a-z\d-]{36})/) ?? idIn(fragment, /pid=([a-z\d-]{36})/);
  // Anyone can write an address: what is no id names nothing.
  return id && isUuid(id) ? { "paragraph-id": id } : undefined;
}

export function urlTarget(query: Dict<string, string>, fragment: unknown): UrlTarget | undefined {
  const uuid = (name: string): string | undefined => {
    const text = lookup(query, name);
    return isUuid(text) ? text : undefined;
  };
  const noteId = lookup(query, "note-id") === "footnote" ? ":footnote" : uuid("note-id");
  const named = {
    "paragraph-id": lookup(query, "paragraph-id"),
    "comment-id": lookup(query, "comment-id"),
    "note-id": noteId,
    "nav-focus-id": uuid("nav-focus-id"),
    view: lookup(query, "view"),
    settings: lookup(query, "settings"),
    "view-id": lookup(query, "view-id"),
    "board-id": lookup(query, "board-id"),
    mode: lookup(query, "mode"),
    "row-id": lookup(query, "row-id"),
  };
  const present = Object.fromEntries(Object.entries(named).filter(([, value]) => value !== undefined));
  if (Object.keys(present).length > 0) return present;
  return (getIn(fragment, [":url-target"]) as UrlTarget | undefined) ?? urlParagraphId(fragment);
}

type InitialInputs = {
  readonly page: PageInputs;
  readonly environment: EnvironmentInfo;
  readonly navigator: Navigator;
  readonly storage: Pick<LocalStorage, "startData" | "guestTokens">;
  readonly account: Account | null;
  readonly topic: Topic | undefined;
  readonly timeZoneOffset: number | null;
};

function initialState(inputs: InitialInputs): State {
  const { page, environment, navigator, storage, account, topic, timeZoneOffset } = inputs;
  const stored = storage.startData;
  const target = urlTarget(page.queryParams, page.urlFragment);
  const isEphemeral = Boolean(getIn(page.urlFragment, [":ephemeral-window?"]));
  return {
    ...(topic && { topic }),
    app: flavourId,
    "current-account": account,
    // Safe: only this client writes these keys.
    "auth-token": (lookup(stored, "auth-token") ?? null) as string | null,
    session: { query: page.queryParams },
    "env-info": {
      ...environment,
      "captcha?": asksForCaptcha,
      app: flavourId,
      "app-name": appName,
      locale: startLocale(stored, navigator),
      "browser-language": navigator.language,
      storage: stored,
      "storage-guest-tokens": storage.guestTokens,
      "color-scheme": page.colorScheme,
      "desktop?": page.isDesktop,
      "ios?": page.isIos,
      "app?": page.isIos || page.isDesktop,
      version,
      "tz-offset": timeZoneOffset,
    },
    "extra-data": page.extraData,
    edit: {
      ...(isEphemeral && { "ephemeral-window?": true }),
      ...(page.alertBar?.message && { "alert-bar": page.alertBar }),
    },
    ...(page.email !== undefined && { "signup-form": { email: page.email } }),
    ...(page.source && { source: page.source }),
    ...(target && { "url-target": target }),
  };
}

component(":app-state", {
  uses: [
    ":environment-info",
    ":editor.system/error-tracker",
    ":editor.system/topic",
    ":editor.system/storage",
    ":initial-account",
  ],
  start(parts, { window, now }) {
    const { report } = parts[":editor.system/error-tracker"];
    let timeZoneOffset: number | null = null;
    try {
      timeZoneOffset = new Date(now()).getTimezoneOffset();
    } catch (error) {
      report(error, { context: "tz-offset" });
    }
    const environment = parts[":environment-info"];
    if (environment["popover-api?"] === false) {
      const message = "env--no-popover-api";
      report(new Error(message), { "error-msg": message, severity: "warning" });
    }
    const value = initialState({
      page: pageInputs(window),
      environment,
      navigator: window.navigator,
      storage: parts[":editor.system/storage"],
      account: parts[":initial-account"],
      topic: parts[":editor.system/topic"],
      timeZoneOffset,
    });
    return { value };
  },
  resume: kept,
});
