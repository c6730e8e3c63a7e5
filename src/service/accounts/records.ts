import type { FeatureFlag } from "@model/product/feature-flags";
import { recordKind } from "@service/storage/store";

/** The signed-in account as its own client sees it. */
export type Account = {
  readonly id: string;
  readonly name?: string;
  readonly email: string;
  readonly "image-id"?: string;
  readonly "inserted-at": Date;
  readonly "confirmed-at"?: Date;
  readonly "set-up?": boolean;
  readonly "has-password?": boolean;
  /** It is connected to the provider of meetings. */
  readonly "zoom?"?: boolean;
  /** Its scripts are copied to its Google Drive. */
  readonly "gdrive-connected?"?: boolean;
  /** Features that it has turned on for itself. */
  readonly "own-flags"?: readonly FeatureFlag[];
  /** Signing in takes a code as well. */
  readonly "tfa?"?: boolean;
  /** Of a guest: the account that has taken their place. */
  readonly "heir-id"?: string;
  /** Of a closed account only the id is left. */
  readonly "deleted-at"?: Date;
  readonly info: Readonly<Record<string, unknown>>;
  readonly settings: Readonly<Record<string, unknown>>;
};

export type TwoFactor = {
  /** Of the Base32 text that the authenticator has. */
  readonly "sealed-secret": string;
  /** Of the phrase by which support turns the codes off. */
  readonly "phrase-hash": string;
  /** The step of time of the last code taken; no code up to it works again. */
  readonly "last-step"?: number;
};

/** What must never leave the service stands apart from the record that does. */
export type AccountSecrets = {
  readonly "password-hash"?: string;
  /** Hashes of the browsers from which somebody has signed in since the account has this password, the latest last. */
  readonly "known-browsers"?: readonly string[];
  readonly "two-factor"?: TwoFactor;
  /** Until the first code has shown that the authenticator has it. */
  readonly "pending-two-factor"?: TwoFactor;
};

/** One login. It is found by the hash of its token; the token itself is only in the client. */
export type Session = {
  readonly id: string;
  readonly "account-id": string;
  readonly "token-hash": string;
  readonly "inserted-at": Date;
  readonly "last-used-at": Date;
  /** Days that the login lasts; 0 for one that ends with the browser. */
  readonly "max-age": number;
  readonly "user-agent": string;
};

export type TokenPurpose =
  | ":confirm-email"
  | ":change-email"
  | ":reset-password"
  | ":login"
  | ":second-step"
  | ":oauth-code"
  | ":oauth-access"
  | ":meeting-consent"
  | ":backup-consent";

/** Something secret that was handed out once, under its hash. */
export type Token = {
  readonly hash: string;
  readonly purpose: TokenPurpose;
  readonly "account-id": string;
  readonly "expires-at": Date;
  readonly email?: string;
  /** Of another website: which one it is for, and where its code was sent. */
  readonly "client-id"?: string;
  readonly redirect?: string;
};

declare module "@service/storage/store" {
  interface Records {
    ":accounts": Account;
    ":account-secrets": AccountSecrets;
    ":sessions": Session;
    ":tokens": Token;
  }
}

recordKind(":accounts", ["email"]);
recordKind(":account-secrets");
recordKind(":sessions", ["account-id", "token-hash"]);
recordKind(":tokens", ["account-id"]);
