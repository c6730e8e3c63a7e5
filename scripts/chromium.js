import { execFileSync } from "node:child_process";
import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";
import { Message } from "./install.js";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "chrome"];

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** @param {string} name */
const onPath = (name) =>
  (process.env["PATH"] ?? "")
    .split(delimiter)
    .flatMap((folder) => [join(folder, name), join(folder, `${name}.exe`)])
    .find(isProgram);

export const findChromium = () =>
  process.env["CHROMIUM_PATH"] || names.map(onPath).find((file) => file !== undefined);

/** For the one test that needs it. A plain "firefox" may be locked in, and then can't read a test's profile. */
export const findFirefox = () => process.env["FIREFOX_PATH"] || onPath("firefox-esr");

/** The browser that tests drive; installed from Debian's packages where that is possible. */
export function chromium() {
  const given = process.env["CHROMIUM_PATH"];
  if (given && !isProgram(given)) throw new Message(`CHROMIUM_PATH names no program: ${given}`);
  const found = findChromium();
  if (found) return found;
  const isRoot = process.getuid?.() === 0;
  if (onPath("apt-get") && (isRoot || onPath("sudo"))) {
    console.log("Installing Chromium for the browser tests …");
    // "-n": without a password at hand, sudo fails at once instead of waiting for one.
    const apt = isRoot ? ["apt-get"] : ["sudo", "-n", "apt-get"];
    /** @param {string[]} args */
    const run = (...args) =>
      execFileSync(/** @type {string} */ (apt[0]), [...apt.slice(1), "-qq", ...args], {
        stdio: ["ignore", "ignore", "inherit"],
        env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
      });
    try {
      run("update");
      run("install", "-y", "--no-install-recommends", "chromium");
    } catch {
      // The line below says what to do.
    }
  }
  const installed = findChromium();
  if (installed) return installed;
  throw new Message("The browser tests need Chromium: install it, or set CHROMIUM_PATH to the program.");
}
