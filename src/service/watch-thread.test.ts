import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { bundleOf } from "../../scripts/from-source.js";
import { hungWorkFile } from "./hung-work";

test.each([
  ["a loop", "countOn"],
  ["a pattern", "isFound"],
])(
  "a process that was asleep goes on; one that hangs in %s tells where, notes over what, and ends",
  async (_, place) => {
    const folder = mkdtempSync(join(tmpdir(), "hanging-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const bundle = await bundleOf("src/service/test-hanging.ts", "service/watcher");
    onTestFinished(bundle.remove);
    const child = fork(bundle.file, [folder], { stdio: ["ignore", "inherit", "pipe", "ipc"] });
    onTestFinished(() => void child.kill("SIGKILL"));
    const told = text(child.stderr!);
    await once(child, "message");
    child.kill("SIGSTOP");
    await pause(2500);
    child.kill("SIGCONT");
    await pause(500);
    expect(child.signalCode).toBeNull();
    child.send(place);
    expect(await once(child, "exit")).toEqual([null, "SIGKILL"]);
    expect(await told).toContain(`at ${place}`);
    expect(readFileSync(hungWorkFile(folder), "utf8")).toMatch(new RegExp(`^\\d+ work-of-${place}\n$`));
  },
);
