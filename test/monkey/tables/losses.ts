// Somebody asks for something, and the line or the service goes at that moment. It has to happen once, and the window
// has to say what is true.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { newScript, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import type { Flavour } from "../../../scripts/flavours.js";
import type { Product } from "../../product";
import { type FrailLine, overFrailLine } from "../../slow-line";
import { Writer } from "../../writer";
import { type Action, type Asked, actions, HEAD } from "./actions";
import { type Case, isHere } from "./run";

/** A service behind a line that can be lost. */
export class Desk {
  private constructor(
    readonly product: Product,
    readonly line: FrailLine,
  ) {}

  static async open(product: Product): Promise<Desk> {
    const admins = [`${HEAD.toLowerCase()}@example.com`];
    const deployment = {
      organizations: [{ id: "dunes", name: "Dune Films", admins }],
      teams: [{ id: "class", name: "Class 1", classroom: true, capacity: 100, admins }],
    };
    writeFileSync(join(product.dataDir, "deployment.json"), JSON.stringify(deployment));
    // Websites that an action makes.
    process.env["REACHABLE_PRIVATE_ADDRESSES"] = "127.0.0.1";
    await product.restart();
    return new Desk(product, await overFrailLine(product));
  }

  /** A new writer's window with one script, which lies in a project. */
  async ask({ by, given, from }: Action): Promise<Asked> {
    const writer = await Writer.signUp(this.product, by);
    const project = thenOf(await writer.client.mutate(":projects/create", { name: "Saltmarsh" }));
    const { script, draft } = await newScript(writer.client, { ...project, title: "Pilot" });
    const { url } = this.line.product;
    const localStorage = await writer.signedInStorage();
    const ids = { script, draft, project: String(project["project-id"]), ...(await given?.(writer)) };
    const page = await this.line.product.open(from(ids), {
      viewport: { width: 1440, height: 900 },
      storageState: { cookies: [], origins: [{ origin: url, localStorage }] },
    });
    await page.waitForFunction(() => performance.getEntriesByName("late code").length > 0);
    page.setDefaultTimeout(PATIENCE);
    return { ...ids, product: this.product, writer, page };
  }

  async close(): Promise<void> {
    this.line.mend();
    await this.product.restart();
  }
}

/** What happens before somebody asks, and a while after it. */
type Moment = (desk: Desk) => (page: Page) => unknown;

const moments: Readonly<Record<string, Moment>> = {
  // So that a row can be trusted.
  "nothing lost": () => () => {},
  "the line lost before it": ({ line }) => {
    line.cut();
    return () => line.mend();
  },
  "the line lost before it, and a reload behind it": ({ line }) => {
    line.cut();
    return (page) => {
      line.mend();
      return page.reload();
    };
  },
  "the service killed in its moment": ({ line, product }) => {
    // Before it has begun, in its middle, or with the answer on its way.
    const moment = () => sleep(Math.random() * 150);
    const killed = line.sent().then(moment).then(product.kill);
    return () => killed.then(product.restart);
  },
  "done, and its answer lost": ({ line }) => {
    line.deafen();
    return () => {
      line.cut();
      line.mend();
    };
  },
};

/** How long somebody waits for what they have asked for, in milliseconds. */
const PATIENCE = 15_000;
/** Longer than an answer takes, and than the pause before another try. */
const REST = 2500;

const FAILED = /could not|couldn't|didn't work|error|failed|went wrong|try again/i;

/** Nobody knows how far it has come, and the writer is asked to look. */
const INTERRUPTED = /was stopped while it did this/;

/** What is wrong once an action was asked for and all is quiet again. */
async function fault(desk: Desk, action: Action, moment: string, asked: Asked): Promise<string | undefined> {
  const { page } = asked;
  const act = await action.lead(asked);
  const before = await action.count(asked);
  // Who heads an organization may have one from an earlier case.
  const shown = () => action.shown(page).filter({ visible: true }).count();
  const shownBefore = await shown();
  const count = async () => (await action.count(asked)) - before;
  // Some notices go by themselves.
  let isShown = false;
  const heard = new Set<string>();
  let isInterrupted = false;
  const watch = async (milliseconds: number, isEnough = async () => false) => {
    for (const end = Date.now() + milliseconds; Date.now() < end; await sleep(200)) {
      isShown ||= (await shown()) > shownBefore;
      isInterrupted ||= await page.getByText(INTERRUPTED).first().isVisible();
      for (const notice of await page.locator(".notice-toast").allTextContents()) heard.add(notice);
      if (await isEnough()) break;
    }
  };

  const end = moments[moment]!(desk);
  await act();
  await watch(REST);
  // A service that was killed can't tell.
  const isEarly = isShown && (await count().catch(() => 1)) === 0;
  await end(page);
  if (isEarly && !action["kept?"]) return "Shown before it was done";
  await watch(PATIENCE, async () => isShown && (await count()) !== 0);
  await watch(REST);

  const times = await count();
  const told = [...heard].join(" ");
  if (times > 1) return `Done ${times} times; told: ${told}`;
  if (isInterrupted) return undefined;
  if (times === 1 && FAILED.test(told)) return `Done, but told: ${told}`;
  const isReloaded = moment.includes("reload");
  if (times === 1 && !isReloaded && !isShown) return `Done, but not shown; told: ${told}`;
  if (times === 0 && isShown) return `Not done, but shown; told: ${told}`;
  const signs = [page.locator("dialog[open]"), ...(action.failed ? [action.failed(page)] : [])];
  const isAsked = told !== "" || (await Promise.all(signs.map((sign) => sign.count()))).some(Boolean);
  return times === 0 && !isReloaded && !isAsked ? "Not done, and nothing told" : undefined;
}

async function lose(desk: Desk, action: Action, moment: string): Promise<string | undefined> {
  const asked = await desk.ask(action);
  const { page } = asked;
  const picture = () => page.screenshot({ path: `.cache/monkey/${action.name}, ${moment}.png` });
  try {
    const found = await fault(desk, action, moment, asked);
    if (found) await picture();
    return found;
  } catch (error) {
    await picture();
    // The line or the service may still be gone, so the next case gets others.
    throw error;
  } finally {
    await page.context().close();
  }
}

export const losses = (flavour: Flavour): readonly Case<Desk>[] =>
  actions.filter(isHere(flavour)).flatMap((action) =>
    Object.keys(moments).map((moment) => ({
      name: `${action.name}, ${moment}`,
      run: (desk: Desk) => lose(desk, action, moment),
    })),
  );
