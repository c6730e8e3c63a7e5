import type { Account, AccountSettings } from "@client/core/state/account";
import type { Session, SignupForm } from "@client/core/state/state";
import { UNSENT_TEXTS } from "@client/core/storage/local-storage";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, getIn, type Id, type Keyword, type Path } from "@model/data";
import type { LoginForm } from "./sign-in/login";
import type { PasswordReset } from "./sign-in/password-reset";
import type { AskedQuestion } from "./welcome/questions";
import type { Welcome } from "./welcome/welcome";

/** What others may know of an account. */
type PublicAccount = {
  readonly id: Id<"account">;
  readonly name?: string;
  readonly email?: string;
  readonly "image-id"?: string;
};

declare module "@client/core/views/queries" {
  interface Queries {
    /** Nothing for a visitor, whose settings stand at the account's place. */
    ":current-account": () => Account | undefined;
    ":current-account/record": () => Account | null | undefined;
    ":admin?": () => boolean | undefined;
    ":showrunner?": () => boolean | undefined;
    ":settings": () => AccountSettings | undefined;
    ":settings/value": (path: Path) => unknown;
    /** Until the account has sent it. */
    ":settings/unsent": (path: Path) => unknown;
    ":session/stored": (key: string) => Dict<string, unknown> | undefined;
    ":settings/ai-features?": () => boolean | undefined;
    ":login-form": () => LoginForm | undefined;
    ":signup-form": () => SignupForm | undefined;
    ":signin-requested?": () => boolean | undefined;
    ":continue-at": () => string | null | undefined;
    ":session/query-param": (name: string) => string | undefined;
    ":session/logging-out?": () => boolean | undefined;
    /** Set while the login page follows a login that the service has ended. */
    ":session/left-at": () => Session["left-at"];
    ":session/password-reset": () => PasswordReset | undefined;
    ":welcome": () => Welcome | undefined;
    ":welcome/current-question": () => AskedQuestion | null | undefined;
    ":try/signup-form?": () => boolean | undefined;
    ":account-info": (id: string) => PublicAccount | undefined;
    ":oauth-idp/client": (
      id: string,
    ) => { readonly info?: string | null; readonly "remote/last-fetched-at"?: number } | undefined;
  }
}

pathQueries({
  ":current-account/record": [":current-account"],
  ":admin?": [":current-account", ":admin?"],
  ":showrunner?": [":current-account", ":info", ":showrunner?"],
  ":settings": [":current-account", ":settings"],
  ":settings/value": (path) => [":current-account", ":settings", ...path],
  ":settings/ai-features?": [":current-account", ":settings", ":ai-features?"],
  ":login-form": [":login-form"],
  ":signup-form": [":signup-form"],
  ":signin-requested?": [":signin-requested?"],
  ":continue-at": [":continue-at"],
  ":session/query-param": (name) => [":session", ":query", name],
  ":session/stored": (key) => [":env-info", ":storage", key],
  ":session/logging-out?": [":session", ":logging-out?"],
  ":session/left-at": [":session", ":left-at"],
  ":session/password-reset": [":password-reset"],
  ":welcome": [":welcome"],
  ":welcome/current-question": [":welcome", ":current-question"],
  ":try/signup-form?": [":edit", ":signup-form?"],
});

query(":current-account", () => ({
  inputs: [question(":current-account/record")],
  derive: (account: Account | null | undefined) => (account?.id ? account : undefined),
}));

query(":settings/unsent", (path) => ({
  inputs: [
    question(":current-account"),
    question(":session/stored", UNSENT_TEXTS),
    question(":session/stored", "local"),
  ],
  derive: (account: Account | null | undefined, texts: unknown, settings: unknown) => {
    const kept = getIn(texts, [account?.id ?? "", ...path]);
    // Earlier versions kept it among the settings of the device. Null stands for what was sent since.
    return (kept === undefined ? getIn(settings, path) : kept) ?? undefined;
  },
}));

const remote = (kind: Keyword, id: string, maxAge: number) => ({ path: [kind, id], "max-age": maxAge });

query(":account-info", (id) => ({
  remote: question(":account-info", id),
  ...remote(":account-info", id, minutes(61)),
}));
// Seconds on purpose: the client's name and rights are shown while the writer decides about them.
query(":oauth-idp/client", (id) => ({
  remote: question(":oauth-idp/client", id),
  ...remote(":oauth-idp/client", id, 3600),
}));
