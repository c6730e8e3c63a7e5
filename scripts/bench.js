import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { buildEntries } from "./build.js";
import { Message, root } from "./install.js";

/** Runs the files of bench/, or those whose names hold one of the arguments, one after the other. */
export async function run() {
  const wanted = process.argv.slice(3);
  const names = readdirSync(join(root, "bench"))
    .filter((file) => file.endsWith(".bench.ts"))
    .map((file) => basename(file, ".ts"))
    .filter((name) => wanted.length === 0 || wanted.some((part) => name.includes(part)));
  if (names.length === 0) throw new Message("No file in bench/ has such a name.");

  mkdirSync(join(root, ".cache"), { recursive: true });
  const folder = mkdtempSync(join(root, ".cache/bench-"));
  try {
    // Bundled as the product is: a loader that translates while it runs would be measured too.
    await buildEntries(Object.fromEntries(names.map((name) => [name, `bench/${name}.ts`])), {
      folder,
      forNode: true,
    });
    for (const name of names) {
      console.log(`\n${name.replace(".bench", "")}`);
      const { status } = spawnSync(process.execPath, ["--expose-gc", join(folder, `${name}.js`)], {
        stdio: "inherit",
      });
      if (status !== 0) process.exitCode = 1;
    }
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
