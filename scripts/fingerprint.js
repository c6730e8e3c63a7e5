/*
 * Condenses the build's constants and the path, size and modification time of its source files
 * into one SHA-256 digest, without reading their contents.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { constants } from "./flavours.js";
import { root } from "./install.js";

const sources = ["src", "public", "scripts", "index.html", "tsconfig.json", "package-lock.json"];

/** @param {string} path @returns {string[]} */
function describe(path) {
  // A missing path adds nothing, so creating it later changes the digest.
  if (!existsSync(path)) return [];
  const file = statSync(path);
  if (!file.isDirectory()) return [`${path} ${file.size} ${file.mtimeMs}`];
  // Sorted, so that the listing's order can't alter the digest.
  return readdirSync(path)
    .sort()
    .flatMap((name) => describe(join(path, name)));
}

/** Changes whenever a build would come out differently. @param {import("./flavours.js").Flavour} flavour */
export const fingerprint = (flavour) =>
  createHash("sha256")
    .update(JSON.stringify([constants(flavour, "prod"), sources.map((name) => describe(join(root, name)))]))
    .digest("hex");
