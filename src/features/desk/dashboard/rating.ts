import type { Account } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { isSeen } from "@client/ui/seen";

declare module "@client/core/state/account" {
  interface AccountInfo {
    readonly "prompt-app-store-rating?"?: boolean;
  }
}

declare module "@client/core/state/state" {
  interface EnvInfo {
    /** This copy of the application came from a store. */
    readonly "app-store?"?: boolean;
    readonly "tablet?"?: boolean;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk/asks-for-rating?": () => boolean;
  }
}

export const RATING_PROMPT = ":app-review-prompt";

const asks = (info: State["env-info"], account: Account | null | undefined, isAnswered: boolean): boolean =>
  Boolean(info?.["app-store?"] && info["tablet?"] && account?.info?.["prompt-app-store-rating?"]) &&
  info?.app !== "plumetta" &&
  !isAnswered;

export const asksForRating = (state: State): boolean =>
  asks(state["env-info"], state["current-account"], isSeen(state, RATING_PROMPT));

query(":desk/asks-for-rating?", () => ({
  inputs: [question(":env-info"), question(":current-account"), question(":ui/seen?", RATING_PROMPT)],
  derive: asks,
}));
