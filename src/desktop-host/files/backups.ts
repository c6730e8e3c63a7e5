import { setTimeout as pause } from "node:timers/promises";
import { fieldsOf, type TopicContext, textOf, topic } from "@desktop-host/loop/topics";
import { type WindowEvent, windowEvent } from "@desktop-host/loop/window-events";
import type { Host } from "@desktop-host/start/host";
import { backupPath, setBackupPath, writeMarkdownCopy } from "./markdown-copies";
import { documentsFolder } from "./places";
import { newestSnapshot, readSnapshot, snapshotList, writeSnapshot } from "./snapshots";

const MOST_WAITING_MS = 5000;
/** What went wrong as a window closed, for whoever looks at the next one. */
const MISSED = "backups.missed";
const LATE = "The drive took too long to answer";

const told = (error: unknown) => ({ message: error instanceof Error ? error.message : String(error) });

/** An unplugged drive must not keep the window open, nor may a drive that hangs. */
async function copyMarkdown(host: Host, payload: unknown, tell: (error: unknown) => void): Promise<void> {
  const copy = writeMarkdownCopy(host, payload).catch((error: unknown) => {
    host.log.error("No readable backup was written", error);
    tell(error);
  });
  const isLate = await Promise.race([copy.then(() => false), pause(MOST_WAITING_MS, true, { ref: false })]);
  if (!isLate || fieldsOf(payload)["close?"] !== true) return;
  // This process may end with the window, and the copy with it.
  host.store.set(MISSED, LATE);
  void copy.then(() => {
    if (host.store.get(MISSED) === LATE) host.store.set(MISSED, undefined);
  });
}

async function create(context: TopicContext, payload: unknown): Promise<void> {
  const { host, parts, reply } = context;
  const closing = fieldsOf(payload)["close?"] === true ? context.window() : undefined;
  const copying = copyMarkdown(host, payload, (error) => {
    if (closing) host.store.set(MISSED, told(error).message);
    else reply(windowEvent(":backup/backup-error", { error: told(error) }));
  });
  const data = textOf(payload, "data");
  let file: string | undefined;
  try {
    if (data !== undefined) file = await writeSnapshot(host, payload, data);
  } catch (error) {
    host.log.error("No snapshot was written", error);
    reply(windowEvent(":backup/create-failed", { error: told(error), "close?": closing !== undefined }));
    return;
  }
  await copying;
  if (closing) {
    parts[":app.system/!can-close"].add(closing.id);
    closing.window.close();
  } else if (file) reply(windowEvent(":backup/created", { file, list: await snapshotList(host, payload) }));
}

topic(":backups/create", (context, payload) => context.inBackground(() => create(context, payload)));

topic(":backups/fetch-list", ({ host, reply, inBackground }, payload) =>
  inBackground(async () => {
    const list = await snapshotList(host, payload);
    reply(windowEvent(":backup/list", { path: backupPath(host), list }));
    const missed = host.store.get(MISSED);
    if (typeof missed !== "string") return;
    host.store.set(MISSED, undefined);
    reply(windowEvent(":backup/backup-error", { error: { message: missed } }));
  }),
);

topic(":backups/choose-path", ({ host, reply, inBackground }) =>
  inBackground(async () => {
    const folder = backupPath(host) ?? documentsFolder(host);
    const chosen = await host.shell.dialogs.chooseFolder({ title: "Choose backup directory", folder });
    if (!chosen) return;
    try {
      await setBackupPath(host, chosen);
      reply(windowEvent(":backup/path-chosen", { path: chosen }));
    } catch (error) {
      host.log.warn("The folder takes no backups", error);
      reply(windowEvent(":backup/path-error"));
    }
  }),
);

async function recovered(host: Host, payload: unknown, name: string | undefined): Promise<WindowEvent> {
  const fields = fieldsOf(payload);
  // Safe: they go back to the window that sent them.
  const asked = { "draft-id": fields["draft-id"] as never, ...(name !== undefined && { path: name }) };
  try {
    if (name === undefined) throw new Error("There is no backup of this draft");
    const data = await readSnapshot(host, payload, name);
    return windowEvent(":backup/recover-done", {
      ...asked,
      path: name,
      "silent?": fields["silent?"] === true,
      "user-recovery?": fields["user-recovery?"] === true,
      data,
    });
  } catch (error) {
    host.log.warn("A backup was not recovered", error);
    return windowEvent(":backup/recover-failed", { ...asked, error: told(error) });
  }
}

topic(":backups/recover", ({ host, reply, inBackground }, payload) =>
  inBackground(async () => reply(await recovered(host, payload, textOf(payload, "path") ?? ""))),
);

topic(":backups/recover-last", ({ host, reply, inBackground }, payload) =>
  inBackground(async () => reply(await recovered(host, payload, await newestSnapshot(host, payload)))),
);
