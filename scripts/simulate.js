import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { buildEntries } from "./build.js";
import { root } from "./install.js";

/** The long run of the simulation of writers, bundled as the product is. */
export async function run() {
  mkdirSync(join(root, ".cache"), { recursive: true });
  const folder = mkdtempSync(join(root, ".cache/simulate-"));
  try {
    await buildEntries({ simulate: "bench/simulate.ts" }, { folder, forNode: true });
    const { status } = spawnSync(process.execPath, [join(folder, "simulate.js"), ...process.argv.slice(3)], {
      stdio: "inherit",
    });
    if (status !== 0) process.exitCode = 1;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
