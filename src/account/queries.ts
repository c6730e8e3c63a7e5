import type { Account, AccountSettings } from "../core/account";
import { query, question } from "../core/queries";
import { pathQueries } from "../core/query-table/path-queries";
import type { Id, Keyword } from "../data";

/** What others may know of an account. */
export type PublicAccount = {
  readonly id: Id<"account">;
  readonly name?: string;
  readonly email?: string;
  readonly "image-id"?: string;
};

declare module "../core/queries" {
  interface Queries {
    ":current-account": () => Account | null | undefined;
    ":admin?": () => boolean | undefined;
    ":showrunner?": () => boolean | undefined;
    ":settings": () => AccountSettings | undefined;
    ":current-account/zotero": () => unknown;
    ":zotero/first-sync?": () => boolean | undefined;
    ":zotero/started-setup?": () => boolean | undefined;
    ":login-form": () => unknown;
    ":session/password-reset": () => unknown;
    ":welcome": () => unknown;
    ":welcome/current-question": () => unknown;
    ":try/signup-form?": () => boolean | undefined;
    ":account-info": (id: string) => PublicAccount | undefined;
    ":teams/mine": () => unknown;
    ":oauth-idp/client": (id: string) => unknown;
  }
}

pathQueries({
  ":current-account": [":current-account"],
  ":admin?": [":current-account", ":admin?"],
  ":showrunner?": [":current-account", ":info", ":showrunner?"],
  ":settings": [":current-account", ":settings"],
  ":current-account/zotero": [":current-account", ":zotero"],
  ":zotero/first-sync?": [":edit", ":zotero", ":first-sync?"],
  ":zotero/started-setup?": [":edit", ":zotero", ":started-setup?"],
  ":login-form": [":login-form"],
  ":session/password-reset": [":password-reset"],
  ":welcome": [":welcome"],
  ":welcome/current-question": [":welcome", ":current-question"],
  ":try/signup-form?": [":edit", ":signup-form?"],
});

const minutes = (count: number) => count * 60_000;
const remote = (kind: Keyword, id: string, maxAge: number) => ({ path: [kind, id], "max-age": maxAge });

query(":account-info", (id) => ({
  remote: question(":account-info", id),
  ...remote(":account-info", id, minutes(61)),
}));
query(":teams/mine", () => ({
  remote: question(":teams/mine"),
  path: [":teams/mine"],
  "max-age": minutes(1),
}));
// Seconds on purpose: the client's name and rights are shown while the writer decides about them.
query(":oauth-idp/client", (id) => ({
  remote: question(":oauth-idp/client", id),
  ...remote(":oauth-idp/client", id, 3600),
}));
