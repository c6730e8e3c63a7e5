/*
 * Drives a real headless Firefox over its remote-control socket and checks that typing, deleting
 * and undoing in a draft reach both the page and the stored text, and outlast a reload. The
 * browser starts on a throwaway profile, its port is read from that profile, and each command then
 * travels as one framed message whose answer is matched by number. The writer signs up outside the
 * browser, so the sign-in storage has to be copied in before the draft is opened. Whatever is
 * opened registers its own cleanup as it goes.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { findFirefox } from "../scripts/chromium.js";
import { startProduct } from "./browser";
import { patient } from "./gestures";
import { Writer } from "./writer";

/**
 * Run last in, first out: the socket is destroyed before the browser is killed, and the profile is
 * removed once the browser has ended.
 */
const cleanups: (() => unknown)[] = [];
afterAll(async () => {
  for (const clean of cleanups.reverse()) await clean();
});

/** Firefox has a remote control of its own: JSON behind its length, over a plain socket. */
function remoteControl(socket: Socket) {
  type Answer = { readonly value?: unknown };
  // Keyed by the command's number, so an answer finds its caller whatever order the answers come
  // in.
  const waiting = new Map<number, (error: unknown, answer: Answer) => void>();
  let received = Buffer.alloc(0);
  socket.on("data", (data) => {
    // A chunk may hold half a message or several, so what is left over stays here until more
    // arrives.
    received = Buffer.concat([received, data]);
    for (let colon = received.indexOf(":"); colon > 0; colon = received.indexOf(":")) {
      // The length counts the bytes behind the colon. For "5:[1,2]" the colon is at 1 and the end
      // at 2 + 5 = 7; with fewer than 7 bytes received, the loop waits for the next chunk.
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
      // The length must be in bytes: "ù" is one character but two bytes, and a count of characters
      // would cut the message short.
      socket.write(`${Buffer.byteLength(message)}:${message}`);
    });
}

async function openFirefox(program: string) {
  const profile = mkdtempSync(join(tmpdir(), "firefox-"));
  // Port 0 lets the system pick a free one, so the real number has to be read back from the
  // profile.
  writeFileSync(join(profile, "user.js"), 'user_pref("marionette.port", 0);');
  const options = ["--headless", "--marionette", "--no-remote", "--profile", profile];
  const child = spawn(program, options, { stdio: "ignore", env: { ...process.env, HOME: profile } });
  // Listened for from the start, so that a browser which ends before the cleanup doesn't leave it
  // waiting.
  const ended = new Promise((resolve) => child.once("close", resolve));
  cleanups.push(async () => {
    child.kill();
    await ended;
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });
  // Throws while the file is missing and gives 0 while it is empty; the poll tries again in both
  // cases.
  const port = () => Number(readFileSync(join(profile, "MarionetteActivePort"), "utf8"));
  await expect.poll(port, patient).toBeGreaterThan(0);
  const socket = connect(port(), "127.0.0.1");
  cleanups.push(() => socket.destroy());
  const send = remoteControl(socket);
  await send("WebDriver:NewSession");
  return {
    goTo: (url: string) => send("WebDriver:Navigate", { url }),
    evaluate: (script: string, ...args: readonly unknown[]) =>
      send("WebDriver:ExecuteScript", { script, args }),
    /** One after another, with `held` pressed all the while. */
    press(keys: Iterable<string>, held: readonly string[] = []) {
      const [down, up] = (["keyDown", "keyUp"] as const).map((type) => (value: string) => ({ type, value }));
      // Array.from splits by code point, so 😀 stays one key instead of two halves. "z" with
      // control held becomes control down, z down, z up, control up.
      const pressed = Array.from(keys).flatMap((key) => [down!(key), up!(key)]);
      const actions = [...held.map(down!), ...pressed, ...held.map(up!)];
      return send("WebDriver:PerformActions", { actions: [{ type: "key", id: "keyboard", actions }] });
    },
  };
}

/** As the remote control names them. */
const [backspace, enter, shift, control] = ["\uE003", "\uE007", "\uE008", "\uE009"] as const;
const [home, right] = ["\uE011", "\uE014"] as const;

const firefox = findFirefox();

// Without Firefox on this machine it is skipped.
test.skipIf(!firefox)(
  "in Firefox, what is typed, deleted and brought back is there after a reload",
  async () => {
    const product = await startProduct();
    const writer = await Writer.signUp(product);
    const draft = await writer.newDraft([[":general", ""]]);
    const page = await openFirefox(firefox!);
    const shown = () =>
      page.evaluate(
        "return Array.from(document.querySelectorAll('[data-text-of]'), (box) => box.textContent)",
      );
    const expectEverywhere = async (...expected: readonly string[]) => {
      await expect.poll(shown, patient).toEqual(expected);
      await expect
        .poll(async () => (await writer.texts(draft)).map(([, text]) => text), patient)
        .toEqual(expected);
    };

    // Local storage belongs to an origin, so the product's page must be open before the sign-in
    // can be put there.
    await page.goTo(product.url);
    for (const { name, value } of await writer.signedInStorage())
      await page.evaluate("localStorage.setItem(arguments[0], arguments[1])", name, value);
    await page.goTo(`${product.url}/drafts/${draft}`);
    const caret = ".is-settled:not(.is-read-only) [contenteditable=true]:focus";
    await expect
      .poll(() => page.evaluate("return !!document.querySelector(arguments[0])", caret), patient)
      .toBe(true);

    await page.press(`Où est-elle ?${enter}The quick brown foxx${backspace} 😀`);
    await expectEverywhere("Où est-elle ?", "The quick brown fox 😀");
    await page.press(home, [shift]);
    await page.press(backspace);
    await expectEverywhere("Où est-elle ?", "");
    await page.press("z", [control]);
    await expectEverywhere("Où est-elle ?", "The quick brown fox 😀");
    // The caret passes a dash inside a word in one step.
    await page.press(`${enter}So—no${home}${right.repeat(5)}!`);
    await expectEverywhere("Où est-elle ?", "The quick brown fox 😀", "So—no!");
    await page.goTo(`${product.url}/drafts/${draft}`);
    await expectEverywhere("Où est-elle ?", "The quick brown fox 😀", "So—no!");
  },
);
