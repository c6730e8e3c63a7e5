import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { buildEntries } from "./build.js";
import { root } from "./install.js";

/**
 * Bundles a source file for a Node.js process or thread of its own. A loader that translates file by file won't
 * do, since the model gathers its subjects by `import.meta.glob`.
 * @param {string} file from the project's folder
 * @param {string[]} jobs which it runs in threads, as `jobFile` takes them
 */
export async function bundleOf(file, ...jobs) {
  // Inside the project, where the bundle finds its packages.
  mkdirSync(join(root, ".cache"), { recursive: true });
  const folder = mkdtempSync(join(root, ".cache/source-"));
  const jobEntries = jobs.map((name) => [`jobs/${name}`, `src/${name}.job.ts`]);
  const entries = { "bundle/main": file, ...Object.fromEntries(jobEntries) };
  await buildEntries(entries, { folder, forNode: true });
  return {
    file: join(folder, "bundle/main.js"),
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}
