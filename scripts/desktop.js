/*
 * Brings the flavour's build up to date, then runs the desktop host inside this same process by
 * rewriting the arguments and importing its bundle.
 */
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { parseArgs } from "node:util";
import { flavourNamed } from "./flavours.js";
import { root } from "./install.js";
import { buildIfChanged, dataFolder } from "./start.js";

/** Builds what has changed and opens the application in windows of its own. */
export async function run() {
  const { values, positionals } = parseArgs({
    args: process.argv.slice(3),
    allowPositionals: true,
    options: {
      flavour: { type: "string" },
      data: { type: "string" },
      service: { type: "string" },
      dev: { type: "boolean" },
      reset: { type: "boolean" },
    },
  });
  const flavour = flavourNamed(values.flavour);
  const folder = join(root, "dist", flavour);
  buildIfChanged(flavour, folder);
  const host = resolve(folder, "desktop-host/main.js");
  // A given service address replaces the local data folder; the host gets one or the other.
  const place = values.service ? ["--service", values.service] : ["--data", dataFolder(flavour, values.data)];
  // `parseArgs` sets a key only for options that were given, so `in` is enough here.
  const switches = ["dev", "reset"].flatMap((name) => (name in values ? [`--${name}`] : []));
  // Must come before the import, so that the host finds its own arguments while it loads.
  process.argv = [process.execPath, host, ...place, ...switches, ...positionals];
  process.setSourceMapsEnabled(true);
  await import(pathToFileURL(host).href);
}
