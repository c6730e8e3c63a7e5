import { log } from "@client/core/errors/log";
import { type Effects, effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { pageInputs } from "@client/core/start/page-inputs";
import { openDraftId } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { Video } from "@features/help/videos/video-events";
import { lineOfLink } from "@model/document/own-links";
import { mainOrder, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { flavourId, introVideoId, iosAppAddress } from "@model/product/build";

export type Link = {
  readonly href?: string;
  readonly url?: string;
  /** A path of the service. */
  readonly "backend-path"?: string;
  /** A path of the application's own pages and files. */
  readonly path?: string;
  readonly target?: string;
  readonly "same-window?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens the first address that is given. */
    ":open-link": Link;
    ":open-link/checked": Pick<Link, "target" | "same-window?"> & { readonly href: string };
    /** Downloads the app for this system. */
    ":open/download": { readonly "arm?"?: boolean };
    ":open/vimeo": Video;
    ":open/plumet-intro": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** An effect, since only the page knows where the service and its own files are. */
    readonly "open-link"?: Link;
  }
}

const schemes = ["http:", "https:", "mailto:", "tel:", `${flavourId}:`];

/** Links come from pastes, imports and co-writers; other schemes would run scripts or programs. */
export const isSafeLink = (address: string, page: string): boolean =>
  URL.canParse(address, page) && schemes.includes(new URL(address, page).protocol);

/** Also in a copy, whose text still has the main draft's address in its cross-references. */
function lineHere(state: State, { href = "" }: Link): ParagraphId | undefined {
  const ids = [openDraftId(state), editedScript(state)?.["master-id"]];
  const isOwn = ids.some((id) => id && href.includes(`/drafts/${id}?`));
  return isOwn ? lineOfLink(href, new Set(orderIds(state))) : undefined;
}

handle(":open-link", ({ state }, link) => {
  const line = lineHere(state, link);
  if (!line) return { "open-link": link };
  const place = { "paragraph-id": line, "order-path": mainOrder };
  return { dispatch: [event(":focus/scroll-to", { ...place, "force-scroll-top?": true, "focus?": true })] };
});

effect("open-link", ({ href, url, path, "backend-path": backendPath, ...how }, system) => {
  const { window } = system.platform;
  const page = pageInputs(window);
  const address = href ?? url ?? (backendPath ? page.url(backendPath) : path && page.assetUrl(path));
  if (!address || !isSafeLink(address, window.location.href)) {
    log.warn("editor.events.links", "Not a link that is opened");
    return;
  }
  system.dispatch(event(":open-link/checked", { ...how, href: address }));
});

handle(
  ":open-link/checked",
  ({ state }, link): Effects =>
    state["env-info"]?.["ios?"]
      ? { "host/events": [[":app/open-link", { href: link.href }]] }
      : { "open-url": link },
);

handle(":open/download", ({ state }, payload) => {
  const platform = state["env-info"]?.platform;
  const build = platform === ":win" ? "win" : payload?.["arm?"] ? "mac-arm64" : "mac";
  const link: Link =
    platform === ":ios" ? { url: iosAppAddress } : { "backend-path": `/download/${build}`, target: "_blank" };
  return {
    "dispatch-after": [
      event(":open-link", link),
      event(":ui/toggle", { flag: ":download/started?", "open?": true }),
    ],
  };
});

handle(":open/vimeo", ({ state }, video): Effects => {
  const info = state["env-info"];
  const url = video["direct-url"];
  if (info?.["ios?"] && url) return { "host/events": [[":app/open-video", { url }]] };
  return info?.["desktop?"] ? { "host/events": [[":video/open-vimeo", video]] } : { "vimeo-overlay": video };
});

handle(":open/plumet-intro", ({ text }) => ({
  "dispatch-after": [
    event(":ui/mark-seen", { item: ":onboarding/intro-video-prompt" }),
    event(":open/vimeo", { "video-id": introVideoId, title: text("videos/welcome", "Welcome to Plumetta!") }),
  ],
}));
