// Browsers that Playwright can't drive as they are sold.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect } from "vitest";
import { findFirefox, findWebKit } from "../scripts/chromium.js";
import { patient } from "./gestures";
import { hasScreen, openScreen } from "./screen";

/** Sends one command of the WebDriver standard. */
type Send = (command: "url" | "execute/sync" | "actions", parameters: object) => Promise<unknown>;

type Engine = { readonly send: Send; readonly close: () => Promise<void> };

/** Firefox has a remote control of its own: JSON behind its length, over a plain socket. */
function remoteControl(socket: Socket) {
  type Answer = { readonly value?: unknown };
  const waiting = new Map<number, (error: unknown, answer: Answer) => void>();
  let received = Buffer.alloc(0);
  socket.on("data", (data) => {
    received = Buffer.concat([received, data]);
    for (let colon = received.indexOf(":"); colon > 0; colon = received.indexOf(":")) {
      const end = colon + 1 + Number(received.subarray(0, colon));
      if (received.length < end) return;
      const message = JSON.parse(String(received.subarray(colon + 1, end)));
      received = received.subarray(end);
      // The first message only greets.
      if (Array.isArray(message)) waiting.get(message[1])?.(message[2], message[3]);
    }
  });
  let last = 0;
  return (command: string, parameters: object = {}) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++last;
      waiting.set(id, (error, answer) =>
        error ? reject(new Error(JSON.stringify(error))) : resolve(answer?.value),
      );
      const message = JSON.stringify([0, id, command, parameters]);
      socket.write(`${Buffer.byteLength(message)}:${message}`);
    });
}

async function openFirefox(): Promise<Engine> {
  const profile = mkdtempSync(join(tmpdir(), "firefox-"));
  writeFileSync(join(profile, "user.js"), 'user_pref("marionette.port", 0);');
  const options = ["--headless", "--marionette", "--no-remote", "--profile", profile];
  const child = spawn(findFirefox()!, options, { stdio: "ignore", env: { ...process.env, HOME: profile } });
  const ended = new Promise((resolve) => child.once("close", resolve));
  const port = () => Number(readFileSync(join(profile, "MarionetteActivePort"), "utf8"));
  await expect.poll(port, patient).toBeGreaterThan(0);
  const socket = connect(port(), "127.0.0.1");
  const ask = remoteControl(socket);
  await ask("WebDriver:NewSession");
  const names = { url: "Navigate", "execute/sync": "ExecuteScript", actions: "PerformActions" };
  return {
    send: (command, parameters) => ask(`WebDriver:${names[command]}`, parameters),
    async close() {
      socket.destroy();
      child.kill();
      await ended;
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** The engine of Safari, in the little browser that comes with its WebDriver. */
async function openWebKit(): Promise<Engine> {
  // Each has a screen of its own: only the newest window of one has the focus.
  const screen = await openScreen("MiniBrowser");
  const port = screen.environment.PORT;
  const driver = spawn(findWebKit()!, [`--port=${port}`], { stdio: "ignore", env: screen.environment });
  const ended = new Promise((resolve) => driver.once("close", resolve));
  const ask = async (path: string, method: "GET" | "POST" | "DELETE", parameters: object = {}) => {
    const body = method === "POST" ? { body: JSON.stringify(parameters) } : {};
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, ...body });
    const { value } = (await answer.json()) as { readonly value: unknown };
    if (!answer.ok) throw new Error(JSON.stringify(value));
    return value;
  };
  await expect.poll(() => ask("/status", "GET"), patient).toBeTruthy();
  const { sessionId } = (await ask("/session", "POST", { capabilities: {} })) as { sessionId: string };
  const session = `/session/${sessionId}`;
  return {
    send: (command, parameters) => ask(`${session}/${command}`, "POST", parameters),
    async close() {
      await ask(session, "DELETE");
      driver.kill();
      await ended;
      await screen.close();
    },
  };
}

export const engines = [
  { name: "Firefox", isInstalled: Boolean(findFirefox()), open: openFirefox },
  { name: "WebKit", isInstalled: hasScreen && Boolean(findWebKit()), open: openWebKit },
];

/** As WebDriver names them. */
export const key = {
  backspace: "\uE003",
  tab: "\uE004",
  enter: "\uE007",
  shift: "\uE008",
  control: "\uE009",
  escape: "\uE00C",
  end: "\uE010",
  home: "\uE011",
  right: "\uE014",
} as const;

/** What a writer does in a page of such a browser. */
export const pageOf = ({ send }: Engine) => ({
  goTo: (url: string) => send("url", { url }),
  evaluate: (script: string, ...args: readonly unknown[]) => send("execute/sync", { script, args }),
  /** One after another, with `held` pressed all the while. */
  press(keys: Iterable<string>, held: readonly string[] = []) {
    const [down, up] = (["keyDown", "keyUp"] as const).map((type) => (value: string) => ({ type, value }));
    const pressed = Array.from(keys).flatMap((each) => [down!(each), up!(each)]);
    const actions = [...held.map(down!), ...pressed, ...held.map(up!)];
    return send("actions", { actions: [{ type: "key", id: "keyboard", actions }] });
  },
});
