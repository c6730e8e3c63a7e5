import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { buildEntries } from "./build.js";
import { root } from "./install.js";

/**
 * Runs a program of bench/ with the command's arguments, bundled as the product is.
 * @param {string} name
 */
export async function longRun(name) {
  mkdirSync(join(root, ".cache"), { recursive: true });
  const folder = mkdtempSync(join(root, `.cache/${name}-`));
  try {
    await buildEntries({ [name]: `bench/${name}.ts` }, { folder, forNode: true });
    const { status } = spawnSync(process.execPath, [join(folder, `${name}.js`), ...process.argv.slice(3)], {
      stdio: "inherit",
    });
    if (status !== 0) process.exitCode = 1;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
