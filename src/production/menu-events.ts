import type { Keyword } from "../data";

declare module "../core/events" {
  interface Events {
    ":reports/toggle": { readonly "open?"?: boolean; readonly tab?: Keyword };
    ":production.distro/open": null;
  }
}
