import { execFileSync } from "node:child_process";
import { join } from "node:path";
import { chromium, installTestPrograms } from "./chromium.js";
import { root } from "./install.js";

/** @param {string} command @param {string[]} args */
function step(command, ...args) {
  try {
    execFileSync(command, args, { cwd: root, stdio: "inherit", shell: process.platform === "win32" });
  } catch {
    process.exit(1); // What failed stands above.
  }
}

/** Everything that must hold before a change goes out. Arguments choose test files. */
export async function run() {
  process.env["CHROMIUM_PATH"] = chromium();
  installTestPrograms();
  step("npm", "run", "--silent", "check");
  const vitest = join(root, "node_modules/vitest/vitest.mjs");
  const chosen = process.argv.slice(3);
  const retry = chosen.some((each) => each.startsWith("--retry")) ? [] : ["--retry=1"];
  step(process.execPath, vitest, "run", ...retry, ...chosen);
}
