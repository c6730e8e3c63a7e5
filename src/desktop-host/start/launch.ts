import { createHash } from "node:crypto";
import { homedir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { flavourId } from "@model/product/build";

/** What the user can act on: shown as this one line. */
export class Message extends Error {}

/** What the command line, the environment and the place of the built files say. */
export function readLaunch(args: readonly string[], environment: NodeJS.ProcessEnv, mainFile: string) {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: {
      data: { type: "string" },
      service: { type: "string" },
      dev: { type: "boolean" },
      "dev-mas": { type: "boolean" },
      reset: { type: "boolean" },
    },
  });
  const service = values.service?.replace(/\/+$/, "");
  if (service !== undefined && !/^https?:\/\/[^/]/.test(service))
    throw new Message(`--service must be an address such as https://write.example.org, not "${service}"`);
  const dataFolder = resolve(values.data ?? join("data", flavourId));
  const dataHome = environment["XDG_DATA_HOME"] || join(homedir(), ".local/share");
  // Each service has its own place here, so that the work of one never comes before the accounts of another.
  const profile = createHash("sha256")
    .update(service ?? dataFolder)
    .digest("hex")
    .slice(0, 12);
  const program = fileURLToPath(mainFile);
  return {
    /** Another service than the one of the data folder. */
    service,
    dataFolder,
    dataHome,
    profile,
    userFolder: join(dataHome, `${flavourId}-desktop`, profile),
    applicationFolder: dirname(dirname(program)),
    isDevelopment: environment["KESTRANE_DEV"] === "true" || Boolean(values.dev || values["dev-mas"]),
    isAppStore: Boolean(values["dev-mas"]),
    isReset: Boolean(values.reset),
    isHeadless: environment["DESKTOP_HEADLESS"] === "true",
    links: positionals,
    /** Starts the same application again; a link may follow. */
    command: [
      process.execPath,
      program,
      ...(service ? ["--service", service] : ["--data", dataFolder]),
    ] as const,
  };
}

export type Launch = ReturnType<typeof readLaunch>;
