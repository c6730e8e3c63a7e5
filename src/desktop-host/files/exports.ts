// Files that the writer asked for: built by a window or by this host, or fetched from the service.
import { existsSync } from "node:fs";
import { dirname, extname } from "node:path";
import { fieldsOf, textOf, topic } from "@desktop-host/loop/topics";
import { windowEvent } from "@desktop-host/loop/window-events";
import type { Host } from "@desktop-host/start/host";
import { Tagged } from "@model/data";
import { download } from "./download";
import { documentsFolder } from "./places";
import { replaceFileSlowly } from "./replace-file";

/** For each draft, where its last export went. */
const FOLDERS = "exports.folders";

function extensionOf(payload: unknown): string {
  const named = textOf(payload, "ext") ?? textOf(payload, "format")?.slice(1) ?? "";
  return named === "plain-text" ? "txt" : named.replace(/\W/g, "");
}

/** Of a name without its ending; disks take 255. */
const MOST_BYTES = 220;

function offeredName(payload: unknown, extension: string): string {
  const given = textOf(payload, "filename") ?? textOf(payload, "title") ?? "";
  const ending = `.${extension}`;
  const base = given.toLowerCase().endsWith(ending) ? given.slice(0, -ending.length) : given;
  const letters = Array.from(base.replace(/[\p{Cc}/\\:*?"<>|]/gu, "_").replace(/^\.+/, ""));
  while (Buffer.byteLength(letters.join("")) > MOST_BYTES) letters.pop();
  return `${letters.join("").trim() || "export"}${ending}`;
}

/** The writer has agreed to replace what they chose, but no other file. */
function withExtension(path: string, extension: string): string {
  if (extname(path).toLowerCase() === `.${extension}`) return path;
  let free = `${path}.${extension}`;
  for (let count = 2; existsSync(free); count++) free = `${path} ${count}.${extension}`;
  return free;
}

async function chooseFile(host: Host, payload: unknown): Promise<string | undefined> {
  const extension = extensionOf(payload);
  const draftId = textOf(payload, "draft-id");
  const folders = fieldsOf(host.store.get(FOLDERS));
  const remembered = draftId ? folders[draftId] : undefined;
  const folder =
    typeof remembered === "string" && existsSync(remembered) ? remembered : documentsFolder(host);
  const chosen = await host.shell.dialogs.saveFile({
    title: "Save",
    folder,
    name: offeredName(payload, extension),
  });
  return chosen && withExtension(chosen, extension);
}

/** Only once it has taken a file: a folder that can't be written isn't worth offering again. */
function rememberFolder(host: Host, payload: unknown, path: string): void {
  const draftId = textOf(payload, "draft-id");
  if (draftId) host.store.set(FOLDERS, { ...fieldsOf(host.store.get(FOLDERS)), [draftId]: dirname(path) });
}

/** Nothing when the file has to be fetched. */
function contentOf(payload: unknown): Uint8Array | string | undefined {
  const { body, base64 } = fieldsOf(payload);
  if (typeof body === "string") return body;
  if (typeof base64 === "string") return Buffer.from(base64, "base64");
  if (body instanceof Tagged && body.tag === "b") return Buffer.from(String(body.rep), "base64");
  return Array.isArray(body) ? Uint8Array.from(body) : undefined;
}

/** The place can't be written or is full, while the service has done its part. */
const isOfDisk = (error: unknown): boolean => error instanceof Error && "syscall" in error;

const NOT_SAVED = `Could not save at location.\n${" ".repeat(53)}Choose a different folder.`;

/** The service may know itself under another name than this host does, and no page may name another machine. */
const addressOf = (host: Host, url: string): string => {
  const { pathname, search } = new URL(url, host.service);
  return host.service + pathname + search;
};

topic(":file/save", ({ host, reply, inBackground }, payload) => {
  const content = contentOf(payload);
  const finish = () => reply(windowEvent(":scripts/finish-export"));

  const tellNotSaved = () =>
    reply(
      windowEvent(":notifications/show", { kind: ":error", message: NOT_SAVED, "disappear-after": null }),
    );

  const save = async (bytes: Uint8Array | string) => {
    try {
      const path = await chooseFile(host, payload);
      if (!path) return finish();
      await replaceFileSlowly(path, (file) => file.writeFile(bytes));
      rememberFolder(host, payload, path);
    } catch (error) {
      host.log.error("An export was not saved", error);
      tellNotSaved();
    }
  };

  const fetchFile = async () => {
    try {
      const path = await chooseFile(host, payload);
      if (path) {
        host.log.info("save-url", path);
        await download(addressOf(host, textOf(payload, "url") ?? ""), path);
        rememberFolder(host, payload, path);
      }
      finish();
    } catch (error) {
      host.log.error("An export was not fetched", error);
      reply(windowEvent(":file/save-error", { error: { message: String(error) }, "told?": isOfDisk(error) }));
      if (isOfDisk(error)) tellNotSaved();
    }
  };

  inBackground(() => (content === undefined ? fetchFile() : save(content)));
});
