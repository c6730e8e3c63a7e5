import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { signInLink } from "@model/account/sign-in-link";
import { newScript, thenOf } from "@service/test-client";
import { afterAll, expect, test } from "vitest";
import { root } from "../scripts/install.js";
import type { Product } from "./product";
import { hasScreen, openScreen } from "./screen";
import { Writer } from "./writer";

const dataDir = mkdtempSync(join(tmpdir(), "data-"));
const screen = hasScreen ? await openScreen() : undefined;
const patience = { timeout: 90_000, interval: 300 };
let application: ChildProcess | undefined;

afterAll(() => {
  if (application?.pid && application.exitCode === null) process.kill(-application.pid, "SIGKILL");
  screen?.close();
  rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
});

/** Runs the command as a writer does. The process that it returns leads a group. */
function desktop(...args: readonly string[]): ChildProcess {
  const command = ["run", "--silent", "desktop", "--", "--data", dataDir, ...args];
  return spawn("npm", command, { cwd: root, env: screen!.environment, stdio: "inherit", detached: true });
}

const ended = (process: ChildProcess) =>
  new Promise<number | null>((resolve) => process.once("exit", (code) => resolve(code)));

/** Waits for the service that the application has started. */
async function service(): Promise<Product> {
  const file = join(dataDir, "address");
  const isThere = async () => existsSync(file) && (await fetch(`${readFileSync(file, "utf8")}/hello`)).ok;
  await expect.poll(() => isThere().catch(() => false), patience).toBe(true);
  // Safe: to sign up and to read, a writer needs no more of it.
  return { url: readFileSync(file, "utf8"), dataDir } as Product;
}

const isBackup = (name: string) => name.endsWith("snapshot");

test.skipIf(!hasScreen)(
  "a writer signs in by a link, writes, uses the menu, and finds every word after closing",
  async () => {
    const { press, type, titles, home } = screen!;
    application = desktop();
    const writer = await Writer.signUp(await service());
    const { draft } = await newScript(writer.client, { title: "Winter" });
    await expect.poll(titles, patience).toContain("Plumetta");

    const { token } = thenOf(await writer.client.mutate(":account/login-token"));
    const link = signInLink({ token: String(token), "to-topic": [":drafts", draft] });
    expect(await ended(desktop(link))).toBe(0);
    // Nobody in the application has asked for the link, so it wants a word first.
    const enter = async () => {
      await press("Return");
      return titles();
    };
    await expect.poll(enter, { ...patience, interval: 1500 }).toContain("Winter");

    const texts = async () => (await writer.texts(draft)).map(([kind, text]) => `${kind} ${text}`).join("|");
    const write = async () => {
      await type("a");
      return texts();
    };
    await expect.poll(write, { ...patience, interval: 1000 }).toContain("a");
    await press("Return");
    await type("A heading");
    // Format, Paragraph type, Heading 1
    await press("F10", "Right", "Right", "Right", "Down", "Right", "Return");
    await expect.poll(texts, patience).toContain(":heading-1 A heading");
    await press("Return");
    await type("The last words");
    await press("alt+F4");
    expect(await ended(application)).toBe(0);

    const kept = readdirSync(join(home, "data"), { recursive: true, encoding: "utf8" }).filter(isBackup);
    expect(kept).toHaveLength(1);
    application = desktop();
    await service();
    await expect.poll(titles, patience).toContain("Winter");
    expect(await texts()).toContain("The last words");
    process.kill(-application.pid!, "SIGTERM");
    await ended(application);
  },
  300_000,
);
