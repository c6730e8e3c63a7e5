import { statSync } from "node:fs";
import { dirname, isAbsolute } from "node:path";
import { errorEvent } from "@desktop-host/loop/host-events";
import { fieldsOf, textOf, topic } from "@desktop-host/loop/topics";
import type { WindowEvent } from "@desktop-host/loop/window-events";
import type { PrintOptions, Theme } from "@desktop-host/shell/shell";
import { component } from "@desktop-host/start/components";
import { storedTheme } from "@desktop-host/start/settings-store";
import { isKeyword, isRecord } from "@model/data";

declare module "@desktop-host/start/components" {
  interface Components {
    readonly ":app.system/video-viewer": (video: { readonly id: string; readonly title: string }) => void;
  }
}

component(":app.system/video-viewer", {
  start: (_, { log, shell, service }) => {
    log.info("booting :app.system/video-viewer");
    return ({ id, title }) => {
      log.info("showing vimeo", id, title);
      const query = new URLSearchParams({ video_id: id, title });
      shell.openPage({ address: `${service}/vimeo.html?${query}`, width: 721, height: 445 });
    };
  },
});

topic(":video/open-vimeo", ({ parts }, payload) => {
  const id = textOf(payload, "video-id");
  if (id) parts[":app.system/video-viewer"]({ id, title: textOf(payload, "title") ?? "" });
});

/** Links come from co-writers: others than these could start a program with what they name. */
const openedSchemes = ["http:", "https:", "mailto:"];

topic(":app/open-link", ({ host }, payload) => {
  const address = textOf(payload, "href") ?? "";
  const scheme = URL.canParse(address) ? new URL(address).protocol : "none";
  if (openedSchemes.includes(scheme)) host.shell.openAddress(address);
  else host.log.warn("Not opened: an address of the scheme", scheme);
});

topic(":app/show-item-in-folder", ({ host }, payload) => {
  const path = textOf(payload, "path") ?? "";
  // Opening anything but a folder could start a program.
  const isInFolder = isAbsolute(path) && statSync(dirname(path), { throwIfNoEntry: false })?.isDirectory();
  if (isInFolder) host.shell.showInFolder(path);
});

const documentOf = (payload: unknown): PrintOptions => ({
  html: textOf(payload, "html") ?? "",
  isLandscape: fieldsOf(payload)["landscape?"] === true,
});

topic(":app/print-element", ({ host, inBackground }, payload) =>
  inBackground(() => host.shell.print(documentOf(payload))),
);

/** The event that a page wants to hear, with more in its payload. */
function following(event: unknown, more: object): readonly WindowEvent[] {
  if (!Array.isArray(event) || !isKeyword(event[0])) return [];
  const payload = isRecord(event[1]) ? event[1] : {};
  // Safe: the window named its own event.
  return [[event[0], { ...payload, ...more }] as unknown as WindowEvent];
}

topic(":app/html-to-pdf", ({ host, reply, inBackground }, payload) => {
  const { "on-success": onSuccess, "on-error": onError, filename = null } = fieldsOf(payload);
  inBackground(async () => {
    try {
      const pdf = await host.shell.makePdf(documentOf(payload));
      reply(...following(onSuccess, { base64: Buffer.from(pdf).toString("base64"), filename }));
    } catch (error) {
      const message = error instanceof Error ? (error.stack ?? error.message) : String(error);
      reply(errorEvent(error, [":app/html-to-pdf"]), ...following(onError, { message }));
    }
  });
});

const COOKIE = "auth-token";

topic(":cookies/set-auth-token", ({ host, inBackground }, payload) => {
  const url = textOf(payload, "url");
  const token = textOf(payload, "auth-token");
  if (url && token)
    inBackground(() => host.shell.setCookie({ url, name: COOKIE, value: encodeURIComponent(token) }));
});

topic(":cookies/remove-auth-token", ({ host, inBackground }, payload) => {
  const url = textOf(payload, "url");
  if (url) inBackground(() => host.shell.removeCookie({ url, name: COOKIE }));
});

const themes: Readonly<Record<string, Theme>> = { day: "light", night: "dark", system: "system" };

topic(":settings/display-mode", ({ host }, payload) => {
  const mode = textOf(payload, "source-mode") ?? "";
  const theme = Object.hasOwn(themes, mode) ? themes[mode] : undefined;
  if (!theme) throw new Error(`No matching clause: ${mode}`);
  host.shell.setTheme(theme);
  if (storedTheme(host.store) !== theme) host.store.set("theme", theme);
});
