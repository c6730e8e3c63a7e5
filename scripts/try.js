import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { flavours } from "./flavours.js";
import { Message, root } from "./install.js";

/** @param {string} flavour */
async function answers(flavour) {
  const data = mkdtempSync(join(tmpdir(), "try-"));
  const args = ["start", "--silent", "--", "--flavour", flavour, "--port", "0", "--data", data];
  // A group of its own, so that npm and everything under it can be ended together.
  const child = spawn("npm", args, { cwd: root, stdio: ["ignore", "pipe", "inherit"], detached: true });
  // Its output closes when the service has ended too, which is after npm.
  const ended = new Promise((settle) => child.once("close", settle));
  try {
    const address = await new Promise((found, failed) => {
      let output = "";
      child.stdout.setEncoding("utf8").on("data", (text) => {
        output += text;
        const url = /https?:\/\/\S+(?=\s)/.exec(output)?.[0];
        if (url) found(url);
      });
      ended.then(() => failed(new Message(`${flavour} did not start:\n${output}`)));
      setTimeout(() => failed(new Message(`${flavour} did not start in time:\n${output}`)), 120_000).unref();
    });
    const page = await (await fetch(address)).text();
    const script = /src="([^"]*client-[^"]*)"/.exec(page)?.[1];
    const client = await fetch(new URL(script ?? "", address));
    if (!client.headers.get("content-type")?.startsWith("text/javascript"))
      throw new Message(`${flavour} started, but its page has no client script.`);
    console.log(`${flavour} starts and answers`);
  } finally {
    if (child.pid && child.exitCode === null) process.kill(-child.pid, "SIGTERM");
    await ended;
    rmSync(data, { recursive: true, force: true });
  }
}

/** Starts each flavour as a user would and asks for its page. */
export async function run() {
  for (const flavour of Object.keys(flavours)) await answers(flavour);
}
