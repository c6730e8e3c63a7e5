import { readFileSync } from "node:fs";
import { join } from "node:path";
import { Message, root } from "./install.js";

/**
 * @typedef {"plumetta" | "kestrane"} Flavour
 * @typedef {"dev" | "test" | "staging" | "prod"} Environment
 */

/** @param {string} file */
const readJson = (file) => JSON.parse(readFileSync(join(root, file), "utf8"));

/** @type {string} */
export const version = readJson("package.json").version;
/** @type {Record<Flavour, { name: string, support: string }>} */
export const flavours = readJson("src/model/product/flavours.json");

/** The flavour that was asked for, else the one of the environment, else the default. @param {string} [name] */
export function flavourNamed(name = process.env["FLAVOUR"] || "plumetta") {
  if (Object.hasOwn(flavours, name)) return /** @type {Flavour} */ (name);
  throw new Message(`There is no flavour "${name}", only ${Object.keys(flavours).join(" and ")}.`);
}

/**
 * The constants that src/model/product/build.ts reads.
 * @param {Flavour} flavour @param {Environment} environment
 */
export const constants = (flavour, environment) => ({
  __FLAVOUR__: JSON.stringify(flavour),
  __ENVIRONMENT__: JSON.stringify(environment),
  __VERSION__: JSON.stringify(version),
  __SERVICE_HOST__: JSON.stringify(process.env["SERVICE_HOST"] ?? ""),
  __UPLOAD_HOST__: JSON.stringify(process.env["UPLOAD_HOST"] ?? ""),
  __CONTINUE_HOSTS__: JSON.stringify(process.env["CONTINUE_HOSTS"] ?? ""),
  __TRACKER_KEY__: JSON.stringify(process.env["TRACKER_KEY"] ?? ""),
  __TRACKER_HOST__: JSON.stringify(process.env["TRACKER_HOST"] ?? ""),
  __IOS_DEV_HOST__: JSON.stringify(process.env["IOS_DEV_HOST"] ?? ""),
});
