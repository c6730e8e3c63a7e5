/*
 * Brings the flavour's build up to date, then runs its codes-off program in a process of its own,
 * against the chosen data folder.
 */
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { flavourNamed } from "./flavours.js";
import { Message, root } from "./install.js";
import { buildIfChanged, dataFolder } from "./start.js";

/** Turns an account's two-factor codes off, for a writer who sends in the phrase. */
export async function run() {
  const { values, positionals } = parseArgs({
    args: process.argv.slice(3),
    options: { flavour: { type: "string" }, data: { type: "string" } },
    allowPositionals: true,
  });
  if (positionals.length < 2) throw new Message("Name both: npm run codes-off -- ADDRESS PHRASE");
  const flavour = flavourNamed(values.flavour);
  const folder = join(root, "dist", flavour);
  buildIfChanged(flavour, folder);
  // The positionals go on in the order typed, address before phrase.
  const { status } = spawnSync(process.execPath, [join(folder, "service/codes-off.js"), ...positionals], {
    env: { ...process.env, DATA_DIR: dataFolder(flavour, values.data) },
    stdio: "inherit",
  });
  // `status` is null when a signal ended the child or it never started; that counts as failure.
  process.exitCode = status ?? 1;
}
