import type { Keyword } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    ":reports/set-tab": { readonly tab?: Keyword | undefined };
    ":reports/bible-loaded": { readonly tab?: Keyword | undefined };
    ":production.distro/open": null;
  }
}
