import { fork } from "node:child_process";
import { once } from "node:events";
import { text } from "node:stream/consumers";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { bundleOf } from "../../scripts/from-source.js";

test("a process that was asleep goes on, and one whose thread hangs tells where and ends", async () => {
  const bundle = await bundleOf("src/service/test-hanging.ts", "service/watcher");
  onTestFinished(bundle.remove);
  const child = fork(bundle.file, { stdio: ["ignore", "inherit", "pipe", "ipc"] });
  onTestFinished(() => void child.kill("SIGKILL"));
  const told = text(child.stderr!);
  await once(child, "message");
  child.kill("SIGSTOP");
  await pause(2500);
  child.kill("SIGCONT");
  await pause(500);
  expect(child.signalCode).toBeNull();
  child.send("hang");
  expect(await once(child, "exit")).toEqual([null, "SIGKILL"]);
  expect(await told).toContain("at countOn");
});
