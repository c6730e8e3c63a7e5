import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { signInLink } from "@model/account/sign-in-link";
import { makeScript } from "@model/document/fixtures";
import { newScript, thenOf } from "@service/test-client";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { root } from "../scripts/install.js";
import type { Product } from "./product";
import { hasScreen, openScreen, processesWith } from "./screen";
import { paragraphsOf, Writer } from "./writer";

/** Each test has its own, and with it a browser that knows no login. */
let dataDir: string;
const screen = hasScreen ? await openScreen("kestranepro-desktop") : undefined;
const patience = { timeout: 90_000, interval: 300 };

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "data-"));
});

afterEach(() => {
  if (screen) for (const id of processesWith(dataDir)) process.kill(id, "SIGKILL");
  rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
});

afterAll(() => screen?.close());

/** Runs the command as a writer does. The process that it returns leads a group. */
function desktop(...args: readonly string[]): ChildProcess {
  const command = ["run", "--silent", "desktop", "--", "--flavour", "kestrane", "--data", dataDir, ...args];
  return spawn("npm", command, { cwd: root, env: screen!.environment, stdio: "inherit", detached: true });
}

/** The process may have ended before anybody asks. */
const ended = (process: ChildProcess) =>
  new Promise<number | null>((resolve) => {
    if (process.exitCode !== null) resolve(process.exitCode);
    else process.once("exit", resolve);
  });

/** Waits for the service that the application has started. */
async function service(): Promise<Product> {
  const file = join(dataDir, "address");
  const isThere = async () => existsSync(file) && (await fetch(`${readFileSync(file, "utf8")}/hello`)).ok;
  await expect.poll(() => isThere().catch(() => false), patience).toBe(true);
  // Safe: to sign up and to read, a writer needs no more of it.
  return { url: readFileSync(file, "utf8"), dataDir } as Product;
}

/** Ends the service and keeps it from coming back. Returns how to let it. */
async function stopService(): Promise<() => void> {
  const [running] = processesWith("service/main.js", `DATA_DIR=${dataDir}\0`);
  process.kill(running!, "SIGKILL");
  const blocker = createServer((connection) => connection.destroy());
  const listen = () =>
    new Promise<boolean>((resolve) => {
      blocker.once("error", () => resolve(false));
      blocker.listen(Number(screen!.environment.PORT), "127.0.0.1", () => resolve(true));
    });
  await expect.poll(listen, patience).toBe(true);
  return () => blocker.close();
}

const filesIn = (folder: string, ending: string) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(ending));

/** Opens a draft by a link, which signs the writer in when it has a token. */
const follow = async (id: string, token?: unknown) => {
  // The tests themselves are of the other flavour.
  const link = signInLink({ token: String(token), "to-topic": [":drafts", id] });
  expect(await ended(desktop(link.replace(/^\w+/, "kestranepro")))).toBe(0);
};

/** Nobody in the application has asked for the link, so it wants a word first. */
async function signIn(writer: Writer, draft: string, title: string): Promise<void> {
  await follow(draft, thenOf(await writer.client.mutate(":account/login-token"))["token"]);
  const enter = async () => {
    await screen!.press("Return");
    return screen!.titles();
  };
  await expect.poll(enter, { ...patience, interval: 1500 }).toContain(title);
}

test.skipIf(!hasScreen)(
  "a writer signs in by a link, writes in two windows, makes a PDF offline and finds every word after closing",
  async () => {
    const { press, type, titles, activate, click, home } = screen!;
    const application = desktop();
    const writer = await Writer.signUp(await service());
    const { draft: winter } = await newScript(writer.client, { title: "Winter" });
    const { draft: summer } = await newScript(writer.client, { title: "Summer" });
    const textsOf = async (id: string) =>
      (await writer.texts(id)).map(([kind, text]) => `${kind} ${text}`).join("|");
    await expect.poll(titles, patience).toContain("Kestrane");

    await signIn(writer, winter, "Winter");

    /** Until a window has started, it takes no keys. */
    const write = async (letter: string) => {
      const tryIt = async () => {
        await press("Escape");
        await click(620, 400);
        await type(letter);
        return textsOf(winter);
      };
      await expect.poll(tryIt, { ...patience, interval: 1000 }).toMatch(new RegExp(` .*${letter}`, "i"));
    };
    await write("a");
    await press("Return");
    await type("A step");
    // Format, Element, Shot
    await press("F10", "Right", "Right", "Right", "Down", "Down", "Down", "Right");
    await press("Down", "Down", "Down", "Down", "Down", "Return");
    await expect.poll(() => textsOf(winter), patience).toMatch(/:shot a step/i);

    // The home button opens the desk in a second window, from which the writer returns to the first script by its name.
    // The script that was opened last is now the other window's.
    await click(28, 52, "shift");
    await expect.poll(titles, patience).toMatch(/^Kestrane$/m);
    await follow(summer);
    await expect.poll(titles, patience).toContain("Summer");
    const open = async () => {
      // The window of the other script may take the keyboard late.
      await activate("^(Kestrane|Winter)");
      await press("Escape", "ctrl+k");
      await type("Winter");
      await press("ctrl+o");
      return titles();
    };
    await expect.poll(open, { ...patience, interval: 3000 }).toContain("Winter");
    await write("z");

    const letServiceStart = await stopService();
    const exported = async () => {
      await press("Return");
      return filesIn(home, ".pdf").length;
    };
    await press("ctrl+e");
    await expect.poll(exported, { ...patience, interval: 2000 }).toBe(1);
    letServiceStart();

    await press("Escape");
    await click(620, 400);
    await type("The last words");
    await press("alt+F4");
    await expect.poll(titles, patience).toMatch(/^.+\n$/);
    await press("alt+F4");
    expect(await ended(application)).toBe(0);
    const backups = filesIn(join(home, "data"), "snapshot");
    for (const id of [winter, summer]) expect(backups.some((file) => file.includes(id))).toBe(true);

    const again = desktop();
    await service();
    await expect.poll(titles, patience).toMatch(/Summer|Winter/);
    // What the service had no time to take waits on this machine until its draft is opened.
    await follow(winter);
    await expect.poll(() => textsOf(winter), patience).toContain("The last words");
    process.kill(-again.pid!, "SIGTERM");
    // The command ends at once, the application when its windows have kept their words.
    await expect.poll(() => processesWith(dataDir), patience).toEqual([]);
  },
  400_000,
);

test.skipIf(!hasScreen)(
  "a script of full length takes words without a line after it was closed, and at once after a crash of its page",
  async () => {
    const { press, type, titles, click, home } = screen!;
    const application = desktop();
    const writer = await Writer.signUp(await service());
    const draft = await writer.newDraft(paragraphsOf(makeScript({ pages: 120 }).document));
    const { "script-id": script } = await writer.client.ask([":draft-infos", draft]);
    await writer.client.mutate(":scripts/update", { "script-id": script, fields: { title: "Autumn" } });
    const text = async () => (await writer.texts(draft)).map(([, words]) => words).join("|");
    await expect.poll(titles, patience).toContain("Kestrane");
    await signIn(writer, draft, "Autumn");
    await press("Escape");
    await click(28, 52);
    await expect.poll(titles, patience).not.toContain("Autumn");

    const letServiceStart = await stopService();
    const open = async () => {
      await press("ctrl+g");
      return titles();
    };
    await expect.poll(open, { ...patience, interval: 3000 }).toContain("Autumn");
    // Nobody can tell from outside when the text is there.
    for (let tries = 0; tries < 5; tries++) {
      await pause(1000);
      await click(620, 400);
      await type("qx");
    }
    letServiceStart();
    await expect.poll(text, patience).toMatch(/qx/i);

    for (const id of processesWith("--type=renderer", home)) process.kill(id, "SIGKILL");
    const typeOn = async () => {
      await type("qj");
      return text();
    };
    await expect.poll(typeOn, { ...patience, interval: 1500 }).toMatch(/qj/i);
    process.kill(-application.pid!, "SIGTERM");
    await expect.poll(() => processesWith(dataDir), patience).toEqual([]);
  },
  400_000,
);
