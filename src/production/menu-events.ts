import type { Keyword } from "../data";

declare module "../core/events" {
  interface Events {
    ":reports/set-tab": { readonly tab?: Keyword | undefined };
    ":reports/bible-loaded": { readonly tab?: Keyword | undefined };
    ":production.distro/open": null;
  }
}
