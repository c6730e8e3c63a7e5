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

/** A plain "firefox" may be locked in, and then can't read a test's profile. */
export const findFirefox = () => process.env["FIREFOX_PATH"] || onPath("firefox-esr");

export const findWebKit = () => onPath("WebKitWebDriver");

/** Installs Debian's packages where that is possible. @param {string[]} packages */
function install(...packages) {
  const isRoot = process.getuid?.() === 0;
  if (!onPath("apt-get") || !(isRoot || onPath("sudo"))) return;
  console.log(`Installing ${packages.join(", ")} for the tests …`);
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
    run("install", "-y", "--no-install-recommends", ...packages);
  } catch {
    // The caller looks at what is there, and says what to do.
  }
}

/** The other engines, and a screen that nobody sees for them and the desktop application. */
export function installTestPrograms() {
  const missing = () =>
    [
      findFirefox() ? "" : "firefox-esr",
      findWebKit() ? "" : "webkit2gtk-driver",
      ...["Xvfb", "openbox", "xdotool"].map((name) => (onPath(name) ? "" : name.toLowerCase())),
    ].filter(Boolean);
  if (missing().length > 0) install(...missing());
  if (missing().length > 0)
    console.log(`Some tests are skipped, since these are missing: ${missing().join(", ")}`);
}

/** The browser that tests drive; installed where that is possible. */
export function chromium() {
  const given = process.env["CHROMIUM_PATH"];
  if (given && !isProgram(given)) throw new Message(`CHROMIUM_PATH names no program: ${given}`);
  const found = findChromium();
  if (found) return found;
  install("chromium");
  const installed = findChromium();
  if (installed) return installed;
  throw new Message("The browser tests need Chromium: install it, or set CHROMIUM_PATH to the program.");
}
