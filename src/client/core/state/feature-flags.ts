import type { ValueSet } from "@model/data";
import type { FeatureFlag } from "@model/product/feature-flags";
import { query, question } from "../views/queries";
import type { State } from "./state";

type Whitelist = ValueSet<FeatureFlag> | undefined;

declare module "./account" {
  interface Account {
    readonly "feature-whitelist"?: ValueSet<FeatureFlag>;
  }
}

declare module "../views/queries" {
  interface Queries {
    ":feature-whitelist": () => Whitelist;
    ":feature-enabled?": (flag: FeatureFlag) => boolean;
  }
}

/** An account that an older version has stored has no list until the service has described it anew. */
const isAllowed = (whitelist: Whitelist, flag: FeatureFlag): boolean => whitelist?.has(flag) ?? true;

export const isFeatureEnabled = (state: State, flag: FeatureFlag): boolean =>
  isAllowed(state["current-account"]?.["feature-whitelist"], flag);

query(":feature-whitelist", () => [":current-account", ":feature-whitelist"]);
query(":feature-enabled?", (flag) => ({
  inputs: [question(":feature-whitelist")],
  derive: (whitelist: Whitelist) => isAllowed(whitelist, flag),
}));
