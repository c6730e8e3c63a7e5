import { execFileSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

/** What the user can act on: shown as this one line, without a stack. */
export class Message extends Error {
  /** @override */
  name = "Message";
}

/** @param {string} file @returns {Record<string, { version: string, optional?: boolean }>} */
const packagesIn = (file) => JSON.parse(readFileSync(join(root, file), "utf8")).packages;

function isInstalled() {
  if (!existsSync(join(root, "node_modules/.package-lock.json"))) return false;
  const installed = packagesIn("node_modules/.package-lock.json");
  return Object.entries(packagesIn("package-lock.json")).every(
    ([path, wanted]) => path === "" || wanted.optional || installed[path]?.version === wanted.version,
  );
}

/** Installs the packages that are missing or have another version than the lock file says. */
export function install() {
  if (isInstalled()) return;
  console.log("Installing packages …");
  // A folder that is only out of date is brought up to date in place, since something may be running from it.
  const how = existsSync(join(root, "node_modules")) ? ["install", "--no-save"] : ["ci"];
  try {
    execFileSync("npm", [...how, "--no-fund", "--no-audit", "--loglevel=error"], {
      cwd: root,
      stdio: "inherit",
      shell: process.platform === "win32",
      // Development packages hold the bundler, so they are needed whatever the environment says.
      env: { ...process.env, NODE_ENV: "development", npm_config_omit: "" },
    });
  } catch {
    throw new Message("The packages could not be installed; npm says why above.");
  }
}
