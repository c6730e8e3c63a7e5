/*
 * Reads from the environment which providers people can sign in with, and checks their settings at
 * once, so that a missing value or a broken key shows here and not at somebody's first sign-in.
 */
import { createPrivateKey, type KeyObject } from "node:crypto";
import type { Provider } from "@model/product/service-facts";

type AppleKey = { readonly teamId: string; readonly keyId: string; readonly privateKey: KeyObject };

export type ProviderSettings = {
  /**
   * Serves as the base of the discovery address, as the issuer expected in tokens and as the
   * audience of a signed secret.
   */
  readonly issuer: string;
  readonly clientId: string;
  /** Apple has no fixed secret: one is signed for each request. */
  readonly secret: string | AppleKey;
};

export type Providers = { readonly [Name in Provider]?: ProviderSettings };

type Environment = Readonly<Record<string, string | undefined>>;

/** A provider is set up by its client id; `fail` is told what else is missing then. */
export function providersFrom(env: Environment, fail: (message: string) => never): Providers {
  // An empty variable counts as missing. `fail` never returns, so the result is always a text with
  // something in it.
  const needed = (name: string): string => env[name] || fail(`${name} must be set along with the client id`);
  const privateKey = (name: string): KeyObject => {
    // A key kept on one line has its line breaks written as a backslash and an n; PEM needs real
    // ones.
    const pem = needed(name).replaceAll("\\n", "\n");
    try {
      return createPrivateKey(pem);
    } catch {
      return fail(`${name} must be a private key in PEM form`);
    }
  };
  // Without a client id the spread below adds nothing, so the provider's key is absent altogether
  // and its other variables are not even read.
  const { APPLE_CLIENT_ID: apple, GOOGLE_CLIENT_ID: google } = env;
  return {
    ...(apple && {
      ":apple": {
        issuer: env["APPLE_ISSUER"] || "https://appleid.apple.com",
        clientId: apple,
        secret: {
          teamId: needed("APPLE_TEAM_ID"),
          keyId: needed("APPLE_KEY_ID"),
          privateKey: privateKey("APPLE_PRIVATE_KEY"),
        },
      },
    }),
    ...(google && {
      ":google": {
        issuer: env["GOOGLE_ISSUER"] || "https://accounts.google.com",
        clientId: google,
        secret: needed("GOOGLE_CLIENT_SECRET"),
      },
    }),
  };
}
