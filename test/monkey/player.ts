import type { CDPSession, Page } from "playwright-core";
import type { Writer } from "../writer";
import { doDeed } from "./deeds";
import { installProbe, locate, locateElement } from "./probe";
import { type Action, ELSEWHERE, isCounted, type Point } from "./steps";

/** What the players of a session have in common. */
export type Stage = {
  readonly faults: string[];
  /** All that completions have offered. */
  readonly offers: string[];
  /** What led to each deletion of letters. */
  readonly deletions: string[];
  /** Kills the service and has it start again while the writers go on. */
  crashService(): void;
  /** For what needs the service from its beginning to its end. */
  withService(work: () => Promise<void>): Promise<void>;
};

/** Reports that are made for support, although nothing went wrong. Without a line neither spelling, fonts nor change marks come. */
export const isIntended = (report: string): boolean =>
  /remove-paragraphs-after--too-many|Cannot paste into|backend--unexpected-ack|page-lock--stale|spans multiple pages|spellcheck--failed|analyzer-fonts--failed|Could not highlight changes/.test(
    report,
  );

/** An undo may have led to the board. */
const backToText: Action = ["pick", "nav.narrow-tabs button, #top-bar--show-script-btn", 0];

/** A writer's hands in one window. */
export class Player {
  private constructor(
    readonly page: Page,
    private readonly devtools: CDPSession,
    readonly stage: Stage,
  ) {}

  static async open(writer: Writer, draft: string, stage: Stage): Promise<Player> {
    const page = await writer.open("/img/logo.svg", { viewport: { width: 1280, height: 720 } });
    page.on("pageerror", (error) => stage.faults.push(`Uncaught: ${error.stack}`));
    page.on("popup", (popup) => popup.close());
    page.on("dialog", (dialog) => dialog.accept());
    page.on("console", (message) => {
      const text = message.text();
      if (/^(Reported|Not typed): /.test(text) && !isIntended(text.split("\n")[0]!)) stage.faults.push(text);
      if (text.startsWith("Deleted: ")) stage.deletions.push(text);
      if (text.startsWith("Offered: ")) stage.offers.push(text);
    });
    await page.addInitScript(installProbe);
    await page.goto(`/drafts/${draft}`);
    const player = new Player(page, await page.context().newCDPSession(page), stage);
    await player.opened();
    await player.act(["click", [30, 10, 50], 1]);
    return player;
  }

  async act(action: Action): Promise<void> {
    const { page, stage } = this;
    const { keyboard, mouse } = page;
    switch (action[0]) {
      case "type":
        for (const letter of action[1]) await this.type(letter);
        return;
      case "compose":
        for (const text of ["k", "ka", action[1]]) {
          const caret = { selectionStart: text.length, selectionEnd: text.length };
          await this.devtools.send("Input.dispatchKeyEvent", {
            type: "rawKeyDown",
            key: "Process",
            windowsVirtualKeyCode: 229,
          });
          await this.devtools.send("Input.imeSetComposition", { text, ...caret });
        }
        return keyboard.insertText(action[1]);
      case "resize":
        return page.setViewportSize({ width: action[1], height: 720 });
      case "press":
        for (const key of action.slice(1)) await keyboard.press(key);
        return;
      case "open":
        await keyboard.press(action[1]);
        await keyboard.type(ELSEWHERE);
        return this.act(["press", "Escape", "Escape"]);
      case "click":
        return this.at(action[1], (x, y) => mouse.click(x, y, { clickCount: action[2] }));
      case "shift-click":
        return this.at(action[1], async (x, y) => {
          // Only here: with Shift, the wheel would lead back to the page before.
          await keyboard.down("Shift");
          await mouse.click(x, y);
          await keyboard.up("Shift");
        });
      case "drag":
        return this.at(action[1], async (x, y) => {
          await mouse.move(x, y);
          await mouse.down();
          await this.at(action[2], (toX, toY) => mouse.move(toX, toY, { steps: 3 }));
          await mouse.up();
        });
      case "right-click":
        return this.at(action[1], (x, y) => mouse.click(x, y, { button: "right" }));
      case "button":
        return this.act(["pick", `button[aria-label^="${action[1]}"]:enabled`, 0]);
      case "pick": {
        const place = await page.evaluate(locateElement, [action[1], action[2]] as const);
        return place && mouse.click(...place);
      }
      case "deed":
        return page.evaluate(doDeed, [action[1], action[2], action[3]] as const);
      case "scroll":
        await mouse.move(page.viewportSize()!.width / 2, 360);
        return mouse.wheel(0, action[1]);
      case "lag":
        return page.evaluate((lag) => void Object.assign(window.probe, { lag }), action[1]);
      case "offline":
        await page.context().setOffline(true);
        return page.evaluate(() => {
          for (const socket of window.probe.sockets.splice(0)) socket.close();
        });
      case "online":
        return page.context().setOffline(false);
      case "reload":
        await this.toPage();
        return stage.withService(async () => {
          await page.reload();
          await this.opened();
        });
      case "leave":
        await this.toPage();
        return stage.withService(async () => {
          const { pathname } = new URL(page.url());
          await this.act(["pick", "#nav-bar-home-button", 0]);
          if (new URL(page.url()).pathname !== pathname) await page.goBack();
          await this.opened();
        });
      case "kill":
        return stage.crashService();
      case "rest":
        await this.act(["lag", 0]);
        return this.act(["online"]);
    }
  }

  private async toPage(): Promise<void> {
    await this.act(["online"]);
    // In a small window the tools for a text that has the caret take the place of all tabs.
    await this.act(["press", "Escape", "Escape"]);
    await this.act(backToText);
  }

  private opened(): Promise<void> {
    return this.page.locator(".page-container.is-settled:not(.is-read-only) .page-loaded").waitFor();
  }

  /** A letter that the driver's keyboard lacks would come without key events. */
  private async type(letter: string): Promise<void> {
    if (!isCounted(letter)) return this.page.keyboard.press(letter);
    await this.devtools.send("Input.dispatchKeyEvent", { type: "keyDown", key: letter, text: letter });
    await this.devtools.send("Input.dispatchKeyEvent", { type: "keyUp", key: letter });
  }

  /** Nobody types on without a text in sight, or after a press that has missed it. */
  private async at(point: Point, use: (x: number, y: number) => Promise<void>): Promise<void> {
    const { page } = this;
    for (let turn = 0; turn < 10; turn++) {
      const place = await page.evaluate(locate, point);
      if (place) {
        await use(...place);
        if (!(await page.evaluate(() => window.probe.hasMissed))) return;
      }
      // A menu may have been there instead, or a dialog has been opened by the press before.
      await this.act(["press", "Escape"]);
      if (!place) {
        // Something may still be closing, or the page shows an empty stretch.
        await page.waitForTimeout(300);
        await this.act(backToText);
        await this.act(["scroll", -100_000]);
        await page.waitForTimeout(300);
      }
    }
  }
}
