import { getIn } from "@model/data";
import { component } from "../loop/components";
import { windowDimensions } from "../state/accessors";
import type { State } from "../state/state";
import { isIosApp, pageInputs } from "./page-inputs";

type BrowserName = ":chrome" | ":edge" | ":ie" | ":firefox" | ":safari" | ":other";
export type PlatformName = ":ios" | ":mac" | ":win" | ":android" | ":other";

export interface EnvironmentInfo {
  readonly browser: BrowserName;
  readonly "browser-version": string;
  readonly platform: PlatformName;
  readonly "win?": boolean;
  readonly "non-windows?": boolean;
  readonly "mac?": boolean;
  /** A finger is the first pointer, and the keyboard mostly one on the screen. */
  readonly "finger-first?": boolean;
  readonly "popover-api?": boolean;
  /** Too old to run the client; missing in our own apps, which bring their browser. */
  readonly "unsupported-browser?"?: boolean;
  readonly "warn-browser?": boolean;
}

declare module "../loop/components" {
  interface Components {
    readonly ":environment-info": EnvironmentInfo;
  }
}

declare module "../state/state" {
  interface EnvInfo extends Partial<EnvironmentInfo> {}
}

// In this order: each browser also carries the names of those below it.
const browsers: readonly (readonly [BrowserName, isIt: RegExp, version: RegExp, minimum: string])[] = [
  [":edge", /Edge\//, /Edge\/([\d.]+)/, "14"],
  [":ie", /MSIE |Trident\//, /(?:MSIE |rv:)([\d.]+)/, "Infinity"],
  [":chrome", /Chrome\/|CriOS\//, /(?:Chrome|CriOS)\/([\d.]+)/, "51"],
  [":firefox", /Firefox\/|FxiOS\//, /(?:Firefox|FxiOS)\/([\d.]+)/, "29"],
  [":safari", /Safari\//, /Version\/([\d.]+)/, "17"],
];

const isIosSystem = (userAgent: string) => /iPhone|iPad|iPod/.test(userAgent);

function isLower(version: string, minimum: string): boolean {
  const parts = version.split(".").map(Number);
  const wanted = minimum.split(".").map(Number);
  for (let index = 0; index < wanted.length; index++) {
    const difference = (parts[index] ?? 0) - wanted[index]!;
    if (difference !== 0) return difference < 0;
  }
  return false;
}

export function environmentInfo(
  userAgent: string,
  {
    isIos = false,
    isDesktop = false,
    hasPopoverApi = true,
    isCurrent = true,
    touchPoints = 0,
    isCoarse = false,
  } = {},
): EnvironmentInfo {
  const found = browsers.find(([name, isIt]) => (isDesktop ? name === ":chrome" : isIt.test(userAgent)));
  const [browser, , version, minimum] = found ?? [":other" as const, undefined, /(?!)/, "0"];
  const browserVersion = version.exec(userAgent)?.[1] ?? "";
  const platform: PlatformName =
    isIos || isIosSystem(userAgent)
      ? ":ios"
      : userAgent.includes("Macintosh")
        ? ":mac"
        : userAgent.includes("Windows")
          ? ":win"
          : userAgent.includes("Android")
            ? ":android"
            : ":other";
  // Tablets call themselves computers. On Windows some say "coarse" with their keyboard on.
  const isTablet =
    platform === ":mac" ? touchPoints > 1 : platform === ":other" && userAgent.includes("Linux") && isCoarse;
  const isApp = isIos || isDesktop;
  // A browser inside another app may name no version.
  const isOld = !isCurrent || (browserVersion !== "" && isLower(browserVersion, minimum));
  const isWellTested = browser === ":chrome" || browser === ":firefox" || browser === ":safari";
  return {
    browser,
    "browser-version": browserVersion,
    platform,
    "win?": platform === ":win",
    "non-windows?": platform !== ":win",
    "mac?": platform === ":mac",
    "finger-first?": platform === ":ios" || platform === ":android" || isTablet,
    "popover-api?": hasPopoverApi,
    ...(isApp ? {} : { "unsupported-browser?": isOld }),
    "warn-browser?": !isApp && !isWellTested && platform !== ":ios",
  };
}

component(":environment-info", {
  start: (_, { window }) => environmentInfo(window.navigator.userAgent, pageInputs(window)),
});

const ownUserAgent = typeof navigator === "undefined" ? "" : (navigator.userAgent ?? "");

/** Whether Meta is the command key; Control is, elsewhere. */
export const isApplePlatform: boolean =
  ownUserAgent.includes("Macintosh") || isIosSystem(ownUserAgent) || isIosApp(ownUserAgent);

/** Whether the interface is laid out for a phone; a narrow window on a computer doesn't count. */
export function isPhoneLayout(state: State): boolean {
  const info = (key: `:${string}`) => getIn(state, [":env-info", key]);
  if (info(":ios?") && !info(":tablet?")) return true;
  const dimensions = windowDimensions(state);
  if (info(":app?") || !dimensions) return false;
  return (
    Math.min(...dimensions) < 450 && (info(":browser") === ":safari" || info(":platform") === ":android")
  );
}
