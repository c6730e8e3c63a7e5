import type { Path } from "../data";

declare module "../core/events" {
  interface Events {
    /** Sets a setting of the account by its path, here and on the service. */
    ":settings/set": { readonly p: Path; readonly v: unknown };
  }
}
