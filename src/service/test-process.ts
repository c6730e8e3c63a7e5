import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

/** A service in a process of its own, which a test can kill. Tests and benchmarks run in the project's folder. */
export async function serviceProcess() {
  const dataDir = mkdtempSync(join(tmpdir(), "service-"));
  // Not as a part of a benchmark's bundle, where the bundler wouldn't find the project.
  const { bundleOf }: typeof import("../../scripts/from-source.js") = await import(
    /* @vite-ignore */ pathToFileURL("scripts/from-source.js").href
  );
  const bundle = await bundleOf("src/service/main.ts", "service/watcher");
  let child: ChildProcess;

  async function start(port: string): Promise<string> {
    child = spawn(process.execPath, [bundle.file], {
      env: { ...process.env, PORT: port, DATA_DIR: dataDir },
      stdio: ["ignore", "pipe", "inherit", "ipc"],
    });
    const [output] = (await once(child.stdout!, "data")) as [Buffer];
    return /http:\S+/.exec(output.toString())![0];
  }

  async function kill(): Promise<void> {
    if (child.exitCode !== null || child.signalCode !== null) return;
    const ended = once(child, "exit");
    child.kill("SIGKILL");
    await ended;
  }

  /** As if the application that has started it were killed. Settles when the service has ended, too. */
  async function orphan(): Promise<void> {
    const ended = once(child, "exit");
    child.disconnect();
    await ended;
  }

  const url = await start("0");
  return {
    url,
    dataDir,
    kill,
    orphan,
    startAgain: async (): Promise<void> => void (await start(new URL(url).port)),
    async close(): Promise<void> {
      await kill();
      bundle.remove();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}
