import { lookup } from "@model/data";
import { type Components, component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { event } from "../loop/events";
import { pageInputs } from "../start/page-inputs";

declare module "../loop/components" {
  interface Components {
    /** The token that requests carry while the state holds no newer one. */
    readonly ":csrf-token-store": { value: string | null };
  }
}

declare module "../state/state" {
  interface State {
    readonly "csrf-token"?: string | null;
  }
}

declare module "../loop/effects" {
  interface Effects {
    /** Keeps a token that the service has just given. */
    readonly "csrf-token"?: string | null;
  }
}

/** The token that the service wrote into the page. */
export const pageCsrfToken = ({ document }: Window): string | null =>
  document.querySelector('meta[name="csrf-token"]')?.getAttribute("content") || null;

component(":csrf-token-store", {
  uses: [":editor.system/storage", ":main-events"],
  start(parts, { window }) {
    const { isDesktop, isIos } = pageInputs(window);
    if (!isDesktop && !isIos) return { value: pageCsrfToken(window) };
    // The pages of the shells don't come from the service, so they ask for a token and for what it can do.
    parts[":main-events"].put(event(":login/hello"));
    const stored = lookup(parts[":editor.system/storage"].startData, "csrf-token");
    return { value: typeof stored === "string" ? stored : null };
  },
  resume: kept,
});

effect("csrf-token", (token, system) => {
  system[":csrf-token-store"].value = token;
});

/** A renewed token stands in the state; the page's own one serves until then. */
export const currentCsrfToken = (
  system: Pick<Components, ":app-state" | ":csrf-token-store">,
): string | null => system[":app-state"].value["csrf-token"] || system[":csrf-token-store"].value;
