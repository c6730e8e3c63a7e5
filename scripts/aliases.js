import { readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./install.js";

/** @type {Record<string, [string]>} */
const paths = JSON.parse(readFileSync(join(root, "tsconfig.json"), "utf8")).compilerOptions.paths;

/** The aliases of tsconfig.json as the bundler takes them, so that they hold in styles and glob patterns too. */
export const alias = Object.fromEntries(
  Object.entries(paths).map(([name, [folder]]) => [
    name.replace("/*", ""),
    join(root, folder.replace("/*", "")),
  ]),
);
