import { type Dict, decode, dict, type Keyword, keywordOf, remembered } from "@model/data";
import { environment, iosDevelopmentHost, serviceHost } from "@model/product/build";
import { decodedUri } from "../routes/addresses";

declare global {
  interface Window {
    /** Transit JSON that the hosting page writes. */
    extraData?: string;
    analyzerPath?: string;
    assetUrls?: Readonly<Record<string, string>>;
    alertBar?: Readonly<Record<string, unknown>>;
    /** Where the service is, for a page that comes from somewhere else, such as the desktop host's. */
    serviceHost?: string;
  }
}

export type AlertBar = {
  readonly kind: Keyword;
  readonly message?: string;
  readonly [key: string]: unknown;
};

/** Facts that are read from the page once and never change while it lives. */
export interface PageInputs {
  readonly isIos: boolean;
  readonly isDesktop: boolean;
  readonly hasPopoverApi: boolean;
  /** Knows what the client is written with. On iPhones a browser's number says nothing about that. */
  readonly isCurrent: boolean;
  readonly touchPoints: number;
  /** The pointer is no fine one. */
  readonly isCoarse: boolean;
  /** Missing in builds that don't have the switch. */
  readonly hasEntityCache: boolean | undefined;
  readonly colorScheme: "night" | "day";
  readonly protocol: ":http" | ":https";
  /** Host name and port of the service. */
  readonly host: string;
  readonly path: string;
  readonly queryParams: Dict<string, string>;
  readonly email: string | undefined;
  /** What the fragment holds in Transit JSON, else its text. */
  readonly urlFragment: unknown;
  readonly extraData: unknown;
  readonly alertBar: AlertBar | undefined;
  /** Which campaign brought the visitor. */
  readonly source: Dict<string, string> | undefined;
  readonly scriptPath: string;
  readonly target: HTMLElement | null;
  assetUrl(path: string): string;
  /** An address of the service. */
  url(...parts: readonly string[]): string;
}

const queryNames = [
  ..."response_type scope state redirect_uri client_id comment-id friend_of via settings board-id".split(" "),
  ..."mode view-id nav-focus-id note-id utm_source row-id paragraph-id view".split(" "),
];
const campaignNames = ["gclid", "utm_source", "utm_campaign", "utm_ad"];
const loopbackNames = ["localhost", "127.0.0.1", "[::1]"];
const hasScheme = (text: string) => /^[a-z][a-z\d+.-]*:\/\//i.test(text);

export const isIosApp = (userAgent: string): boolean => userAgent.includes("kestrane-ios");
/** The desktop host adds this name to the user agent of its windows. */
const isDesktopShell = (userAgent: string): boolean => userAgent.toLowerCase().includes("kestrane-desktop");

const present = (values: readonly (readonly [string, string | null])[]) =>
  values.filter((entry): entry is readonly [string, string] => entry[1] !== null);

/** Plain texts that scripts outside the client left; null where the browser forbids the store. */
function stored(window: Window, key: string): string | null {
  try {
    return window.localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** The service that a developer chose for a page of this machine; it stays chosen until another one is. */
function hostOverride(window: Window, query: URLSearchParams, protocol: string): string | undefined {
  if (!loopbackNames.includes(window.location.hostname)) return undefined;
  const asked = query.get("app-host")?.trim();
  const candidate = asked || stored(window, "app-host-override")?.trim();
  if (!candidate) return undefined;
  let host: string;
  try {
    host = new URL(hasScheme(candidate) ? candidate : `${protocol}://${candidate}`).host;
  } catch {
    console.warn("Ignoring invalid app-host override:", candidate);
    return undefined;
  }
  if (host && asked) {
    try {
      window.localStorage.setItem("app-host-override", host);
    } catch {
      // It then holds for this page load only.
    }
  }
  return host || undefined;
}

function service(window: Window, query: URLSearchParams): readonly [protocol: string, host: string] {
  const isLocalBuild = environment === "dev" || environment === "test";
  const protocol = isLocalBuild ? "http" : "https";
  const override = isLocalBuild ? hostOverride(window, query, protocol) : undefined;
  const host = override ?? (window.serviceHost || serviceHost);
  // The service that serves the page is the one to talk to, in whatever way the page came.
  if (!host) return [window.location.protocol.replace(":", ""), window.location.host];
  const address = hasScheme(host) ? new URL(host) : undefined;
  return address ? [address.protocol.replace(":", ""), address.host] : [protocol, host];
}

function fragmentOf(hash: string): unknown {
  if (hash.length < 2) return undefined;
  const text = decodedUri(hash.slice(1));
  try {
    return decode(text);
  } catch {
    return text;
  }
}

export function readPageInputs(window: Window & typeof globalThis): PageInputs {
  const { location, navigator, document } = window;
  const query = new URLSearchParams(location.search);
  const isIos = isIosApp(navigator.userAgent);
  const isDesktop = isDesktopShell(navigator.userAgent);
  const [protocol, host] = service(window, query);
  const campaign = present(campaignNames.map((name) => [name, stored(window, name)]));
  const isDark = window.matchMedia("(prefers-color-scheme: dark)").matches;

  return {
    isIos,
    isDesktop,
    hasPopoverApi: "showPopover" in window.HTMLElement.prototype,
    isCurrent: "Segmenter" in Intl && "toSorted" in Array.prototype,
    touchPoints: navigator.maxTouchPoints,
    isCoarse: window.matchMedia("(pointer: coarse)").matches,
    hasEntityCache:
      environment === "dev" || environment === "test"
        ? stored(window, "entity-cache-enabled") === "true"
        : undefined,
    colorScheme: isDark && !isIos && !isDesktop ? "night" : "day",
    protocol: protocol === "http" ? ":http" : ":https",
    host,
    path: location.pathname,
    queryParams: dict(present(queryNames.map((name) => [name, query.get(name)]))),
    email: query.get("email") ?? undefined,
    urlFragment: fragmentOf(location.hash),
    extraData: window.extraData === undefined ? null : decode(window.extraData),
    alertBar: window.alertBar && {
      ...window.alertBar,
      kind: keywordOf(String(window.alertBar["kind"] ?? "")),
    },
    source: isDesktop || campaign.length === 0 ? undefined : dict(campaign),
    scriptPath: window.analyzerPath ?? "",
    target: document.getElementById("app"),
    assetUrl(path) {
      if (isDesktop) return path;
      if (environment === "staging" || environment === "dev") return path;
      if (isIos) return `http://localhost:8080${path}`;
      return window.assetUrls?.[path] ?? path;
    },
    url: (...parts) =>
      `${protocol}://${(isIos && environment === "dev" && iosDevelopmentHost) || host}${parts.join("")}`,
  };
}

/** The inputs of the window's page, as they were when first asked for. */
export const pageInputs = remembered(readPageInputs);
