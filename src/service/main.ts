import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { log } from "./log";
import { mailFolder, missingMailProgram } from "./outside/mail";
import { SettingsError, settingsFrom } from "./settings";
import { type RunningService, startService } from "./start";
import { DataFolderError } from "./storage/store";
import { storageTrouble } from "./storage/trouble";
import { watchThread } from "./watch-thread";

function explain(error: unknown): string {
  if (error instanceof SettingsError || error instanceof DataFolderError) return error.message;
  const { code, port, syscall } = error as { code?: string; port?: number; syscall?: string };
  if (code === "EADDRINUSE")
    return `Port ${port} is taken by another program. Choose another one, for example: PORT=${(port ?? 0) + 1} npm start`;
  const { dataDir, host } = settingsFrom(process.env);
  if (code === "EADDRNOTAVAIL" || syscall === "getaddrinfo")
    return `This machine has no address "${host}". HOST=0.0.0.0 listens on all that it has.`;
  if (code === "EACCES" && port !== undefined) return `This account may not listen on port ${port}.`;
  if (code === "SQLITE_NOTADB" || code === "SQLITE_CORRUPT")
    return `The database in ${dataDir} is damaged. Put a copy of the whole folder in its place, and keep the damaged one.`;
  const trouble = storageTrouble(error);
  if (trouble) return `${trouble}. The service's data folder is ${dataDir}`;
  if (code === "ENOENT" || code === "ENOTDIR") return `The data folder ${dataDir} can't be made or opened.`;
  if (code === "EACCES") return `This account may not write to the data folder ${dataDir}.`;
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}

// Otherwise Node.js would end the service for everybody, as when an export fails on a full disk and can't note that.
process.on("unhandledRejection", (error) => log.error("Work in the background has failed", error));

let service: RunningService;
try {
  service = await startService(settingsFrom(process.env));
} catch (error) {
  console.error(explain(error));
  process.exit(1);
}
void watchThread(service.settings.dataDir);
// For the desktop application, which starts a service or joins the one that holds its data.
try {
  writeFileSync(join(service.settings.dataDir, "address"), service.url);
} catch (error) {
  // On a full disk people must still be able to read.
  console.error(explain(error));
}
process.send?.(service.url);
console.log(`Open ${service.url}`);
console.log(`Data: ${service.settings.dataDir}`);
if (!service.settings.mailCommand) console.log(`Mails: ${mailFolder(service.settings)}`);
const missing = missingMailProgram(service.settings);
if (missing) log.error(`MAIL_COMMAND names "${missing}", which isn't a program here. No mail goes out.`);

let isStopping = false;
const stop = () => {
  if (isStopping) process.exit(1);
  isStopping = true;
  service.close().then(
    () => process.exit(0),
    (error: unknown) => {
      console.error(error);
      process.exit(1);
    },
  );
};
/** The windows of an application that was killed outlive it by a moment, in which they send their last letters. */
const LAST_LETTERS_MS = 2000;
process.on("disconnect", () => {
  // Whoever starts the application again must not join a service that is about to end.
  service.refuseNewcomers();
  setTimeout(() => isStopping || stop(), LAST_LETTERS_MS);
});
process.on("SIGINT", stop);
process.on("SIGTERM", stop);
