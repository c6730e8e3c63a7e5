import { getIn } from "@model/data";
import { isDevelopment } from "@model/product/build";
import type { PlatformName } from "../start/environment";
import type { EnvInfo, State } from "../state/state";
import { query, question } from "./queries";

declare module "./queries" {
  interface Queries {
    /** What an answer hangs on can be anything. Only for a view that is seldom open. */
    ":state": () => State;
    ":env-info": () => EnvInfo | undefined;
    ":system/dev?": () => boolean;
    ":system/ios?": () => boolean | undefined;
    ":system/desktop?": () => boolean | undefined;
    /** In the desktop shell or the iOS app. */
    ":system/app?": () => boolean | undefined;
    ":system/finger-first?": () => boolean | undefined;
    ":system/platform": () => PlatformName | undefined;
    ":system/platform?": (platform: PlatformName) => boolean;
    /** The browser is too old to write in. */
    ":system/warn-browser?": () => boolean | undefined;
    ":system/fail-browser?": () => boolean | undefined;
    ":settings/dark?": () => boolean;
  }
}

query(":state", () => []);
query(":env-info", () => [":env-info"]);
query(":system/dev?", () => ({ inputs: [], derive: () => isDevelopment }));
query(":system/ios?", () => [":env-info", ":ios?"]);
query(":system/desktop?", () => [":env-info", ":desktop?"]);
query(":system/app?", () => [":env-info", ":app?"]);
query(":system/finger-first?", () => [":env-info", ":finger-first?"]);
query(":system/platform", () => [":env-info", ":platform"]);
query(":system/platform?", (platform) => ({
  inputs: [question(":system/platform")],
  derive: (current: PlatformName | undefined) => current === platform,
}));
query(":system/warn-browser?", () => [":env-info", ":warn-browser?"]);
query(":system/fail-browser?", () => [":env-info", ":unsupported-browser?"]);

const viewSettings = [":current-account", ":settings", ":view"] as const;

declare module "./queries" {
  interface Queries {
    ":settings/view": () => object | null | undefined;
  }
}
query(":settings/view", () => viewSettings);

/** The writer's choice, "day", "night" or "system"; older accounts only know whether it is dark. */
query(":settings/dark?", () => ({
  inputs: [question(":settings/view"), question(":env-info")],
  derive: (view: object | null | undefined, info: EnvInfo | undefined) => {
    const chosen = getIn(view, [":display-mode"]) ?? (getIn(view, [":dark-mode?"]) ? "night" : "system");
    const ofSystem = getIn(info, [":display-mode"]) ?? info?.["color-scheme"];
    return (chosen === "system" ? ofSystem : chosen) === "night";
  },
}));
