// Two writers, now and then a third, with one window each, which stay open from case to case.
import { setTimeout as sleep } from "node:timers/promises";
import type { Keyword } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, MarkRange, ParagraphId } from "@model/document/rich-text";
import { plainParagraph } from "@model/operations/text/strip-change-marks";
import type { Page } from "playwright-core";
import type { Product } from "../../product";
import { Writer } from "../../writer";
import { Player, type Stage } from "../player";
import { look } from "../probe";

/** A document as plain values, to be compared and searched. */
export type Plain = { readonly [key: string]: unknown };

/** Undoing leaves empty settings behind where there were none. */
const isEmpty = (value: unknown) =>
  (value ?? "") === "" || (typeof value === "object" && Object.keys(value!).length === 0);

export function plain(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(plain);
  // A dictionary in JSON.
  if ("map" in value) return plain(value.map);
  const sorted = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1));
  return Object.fromEntries(
    sorted.map(([key, item]) => [key, plain(item)]).filter(([, item]) => !isEmpty(item)),
  );
}

/** Who wrote a stretch of text stays behind when a case takes the sentence out of it, and a block's last heading. */
const withoutTraces = (key: string, value: unknown): unknown =>
  key === "heading-id" || key === "heading-name"
    ? undefined
    : key === "ms"
      ? (value as readonly MarkRange[]).flatMap((range) => {
          const { by: _, ins: __, ...marks } = range.marks;
          return Object.keys(marks).length > 0 ? [{ ...range, marks }] : [];
        })
      : value;

/** What the window works out for itself isn't stored, such as the marks of changes. */
function plainDocument(json: string): Plain {
  const { format, paragraphs = {}, ...document } = plain(JSON.parse(json, withoutTraces)) as Plain;
  // Safe: these are the document's own keys.
  const unmarked = Object.entries(paragraphs as Readonly<Record<ParagraphId, Paragraph>>).map(
    ([id, paragraph]) => [id, plainParagraph(paragraph)],
  );
  return plain({ ...document, paragraphs: Object.fromEntries(unmarked) }) as Plain;
}

/** Where a document holds a text, as `textsIn` tells it. */
export const pathOf = ({ id, name = ":content" }: TextField): string =>
  ["paragraphs", id, ...[name].flat().map((part) => part.replace(/^:/, ""))].join("/");

/** All texts of a document by their paths. */
export function textsIn(value: unknown, path = ""): (readonly [path: string, text: string])[] {
  if (typeof value === "string") return [[path, value]];
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, item]) => textsIn(item, path ? `${path}/${key}` : key));
}

/** The first place in which two documents differ. */
export function difference(is: unknown, should: unknown, path = ""): string | undefined {
  const [a, b] = [is, should].map((value) => JSON.stringify(value));
  if (a === b) return undefined;
  if (!(is && should && typeof is === "object" && typeof should === "object") || Array.isArray(is))
    return `${path} is ${a?.slice(0, 300)}, not ${b?.slice(0, 300)}`;
  for (const key of new Set([...Object.keys(should), ...Object.keys(is)])) {
    const [left, right] = [is, should].map((value) => (value as Plain)[key]);
    const found = difference(left, right, path ? `${path}/${key}` : key);
    if (found) return found;
  }
  return undefined;
}

/** A text of a paragraph, and where in the window it is meant. */
export type TextField = {
  readonly id: ParagraphId;
  readonly name?: Field;
  readonly within?: string;
  /** A plain field instead of a text. */
  readonly input?: string;
};

/** In milliseconds: after that the next letter begins a step, and on a busy machine it may come so late. */
const REST = 3000;
/** How long a message takes, and its answer again. */
const ONE_WAY = 150;
const PATIENCE = 15_000;
/** A busy machine may take that long to open a draft. */
const OPENING = 60_000;

/** One writer's window. */
export class Hands {
  constructor(
    readonly writer: Writer,
    readonly player: Player,
  ) {}

  get page(): Page {
    return this.player.page;
  }

  /** What a click ends in, for what takes many of them. */
  send(id: Keyword, payload: object | null = null): Promise<void> {
    return this.page.evaluate(
      ([name, data]) => {
        const button = document.createElement("button");
        // Safe: an event's id and payload, as the builder makes them.
        button.onclick = () => window.probe.system?.dispatch([name, data] as never);
        button.click();
      },
      [id, payload] as const,
    );
  }

  async enter(
    draft: string,
    shown = ".page-container.is-settled:not(.is-read-only) .page-loaded",
  ): Promise<void> {
    await this.lag(false);
    await this.press("Escape", "Escape");
    await this.send(":transition", { topic: [":drafts", draft] });
    await this.page.waitForURL(new RegExp(draft), { timeout: OPENING });
    const text = this.page.locator(shown).first();
    await text.waitFor({ timeout: OPENING }).catch(async () => {
      const { notices } = await this.shown();
      throw new Error(`Not open: ${[await this.stage(), notices, ...this.player.stage.faults].join("; ")}`);
    });
  }

  /** How far the opening of a draft has come. */
  private stage(): Promise<string> {
    return this.page.evaluate(() => {
      const { topic, edit, "env-info": info } = window.probe.system?.[":app-state"].value ?? {};
      const isDrawn = edit?.["page/window"]?.["rendered?"];
      return JSON.stringify([topic, edit?.loading, edit?.wip, info?.channel, edit?.["my-role"], isDrawn]);
    });
  }

  async press(...keys: readonly string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key);
  }

  /** Clicks into a text and goes to an offset of it. */
  async goTo({ id, name = ":content", within = "#page-container", input }: TextField, offset: number) {
    const field = [name].flat().join(" ");
    const place = input ?? `${within} [data-text-of="${id}"][data-field="${field}"]`;
    await this.page.locator(place).first().click({ timeout: PATIENCE });
    await this.page.locator(`${place}:focus`).first().waitFor({ timeout: PATIENCE });
    await this.press("Home", ...Array.from({ length: offset }, () => "ArrowRight"));
  }

  /** Selects a text, or puts the caret into it, as keys would. */
  async select(place: TextField & { readonly order: OrderPath }, offset: number, length = 0): Promise<void> {
    const { id, name = ":content", order } = place;
    await this.send(":focus/set", { "paragraph-id": id, "order-path": order, field: name, offset, length });
    await this.page.locator(`[data-text-of="${id}"]:focus`).waitFor({ timeout: PATIENCE });
  }

  /** As whole lines. A letter that comes to a single one at that moment makes it a selection inside its text. */
  async selectLines(order: OrderPath, from: ParagraphId, to = from): Promise<void> {
    const lines = { "anchor-id": from, "focus-id": to, "order-path": order };
    for (let turn = 0; turn < 20; turn++) {
      await this.send(":selection/select-paragraphs", lines);
      if (await this.page.locator(".selection-keys:focus").count()) return;
    }
    throw new Error("The lines can't be selected");
  }

  async drag(from: string, to: string): Promise<void> {
    const { mouse } = this.page;
    await this.page.locator(from).hover({ position: { x: 12, y: 5 }, timeout: PATIENCE });
    await mouse.down();
    // A place may widen while something is dragged.
    for (const x of [40, 44])
      await this.page.locator(to).hover({ position: { x, y: 10 }, force: true, timeout: PATIENCE });
    await mouse.up();
  }

  async lines(): Promise<readonly Paragraph[]> {
    const document = await this.document();
    // Safe: these are the document's own keys.
    const paragraphs = document["paragraphs"] as Readonly<Record<ParagraphId, Paragraph>>;
    return (document["paragraph-order"] as readonly ParagraphId[]).map((id) => paragraphs[id]!);
  }

  async textOf(field: TextField): Promise<string> {
    const path = pathOf(field);
    return textsIn(await this.document()).find(([each]) => [path, `${path}/t`].includes(each))?.[1] ?? "";
  }

  lag(isSlow: boolean): Promise<void> {
    return this.player.act(["lag", isSlow ? ONE_WAY : 0]);
  }

  async document(): Promise<Plain> {
    const json = await this.page.evaluate(() =>
      JSON.stringify(window.probe.system?.[":app-state"].value.document),
    );
    return plainDocument(json ?? "{}");
  }

  /** All that the window shows, also in its fields, and its notices alone. */
  shown(): Promise<{ readonly text: string; readonly notices: string }> {
    return this.page.evaluate(() => {
      const texts = (selector: string) =>
        Array.from(document.querySelectorAll(selector), (each) => each.textContent).join(" ");
      const fields = Array.from(
        document.querySelectorAll<HTMLInputElement>("input, textarea"),
        ({ value }) => value,
      );
      return { text: [texts("body"), ...fields].join("\n"), notices: texts(".notice-toast") };
    });
  }

  /** Until a co-writer's edit has come; whoever waits in vain for so many milliseconds goes on. */
  othersEdit(patience = PATIENCE): Promise<void> {
    return this.page.evaluate(async (most) => {
      // The document itself also changes when the marks of changes are drawn anew.
      const newest = () => window.probe.system?.[":app-state"].value.edit?.["page/others-edit"];
      const before = newest();
      for (const end = Date.now() + most; Date.now() < end && newest() === before; )
        await new Promise((resolve) => setTimeout(resolve, 10));
    }, patience);
  }

  /** How many steps of this writer can be undone; nothing before the first one was done. */
  undos(): Promise<number | undefined> {
    return this.page.evaluate(() => {
      const history = window.probe.system?.[":app-state"].value.edit?.history;
      return history && (history.undos?.length ?? 0);
    });
  }

  /** How many steps of this writer have begun after a rest. */
  rests(): Promise<number> {
    return this.page.evaluate((rest) => {
      const steps = window.probe.system?.[":app-state"].value.edit?.history?.undos ?? [];
      const times = steps.flatMap(({ written }) => (written ? [written] : []));
      return times.filter(([since], k) => k > 0 && since - times[k - 1]![1] > rest).length;
    }, REST);
  }
}

export class Pair {
  private guest?: Promise<Hands>;

  private constructor(
    readonly a: Hands,
    readonly b: Hands,
    private readonly join: () => Promise<Hands>,
    /** What the windows have reported since the case began. */
    readonly faults: string[],
  ) {}

  static async open(product: Product): Promise<Pair> {
    const faults: string[] = [];
    const stage: Stage = {
      faults,
      offers: [],
      deletions: [],
      crashService: () => {},
      withService: (work) => work(),
    };
    const [owner, writer] = await Promise.all([Writer.signUp(product), Writer.signUp(product)]);
    const draft = await owner.newDraft();
    const open = async (each: Writer) => {
      if (each !== owner) await owner.share(draft, each);
      return new Hands(each, await Player.open(each, draft, stage));
    };
    const [a, b] = await Promise.all([open(owner), open(writer)]);
    return new Pair(a, b, async () => open(await Writer.signUp(product)), faults);
  }

  get hands(): readonly Hands[] {
    return [this.a, this.b];
  }

  /** Who joins the two for some cases. */
  third(): Promise<Hands> {
    this.guest ??= this.join();
    return this.guest;
  }

  begin(): void {
    this.faults.length = 0;
  }

  async close(): Promise<void> {
    const all = [...this.hands, ...(this.guest ? [await this.guest] : [])];
    await Promise.all(all.map(({ page }) => page.context().close()));
  }

  /** They go to another draft, which the first one has made. */
  async enter(draft: string, hands = this.hands): Promise<void> {
    for (const { writer } of hands) if (writer !== this.a.writer) await this.a.writer.share(draft, writer);
    await Promise.all(hands.map((each) => each.enter(draft)));
  }

  /** Until all windows show the same, however slow the line is. */
  async inStep(hands = this.hands): Promise<void> {
    for (const end = Date.now() + PATIENCE; Date.now() < end; await sleep(80)) {
      const [first, ...others] = await Promise.all(hands.map((each) => each.document()));
      if (!others.some((each) => difference(each, first))) return;
    }
  }

  /** The document once all windows and the service hold the same. */
  async rest(draft: string, hands = this.hands): Promise<Plain> {
    await Promise.all(hands.map((each) => each.player.act(["rest"])));
    let apart: string | undefined;
    for (const end = Date.now() + PATIENCE; Date.now() < end; await sleep(80)) {
      const seen = await Promise.all(hands.map(({ page }) => page.evaluate(look)));
      const alarm = seen.find((each) => each.alarm)?.alarm;
      if (alarm) throw new Error(`Stopped: ${alarm}`);
      apart = "a window is never saved";
      if (!seen.every(({ isSaved }) => isSaved)) continue;
      const [mine, ...others] = await Promise.all(hands.map((each) => each.document()));
      apart = others.map((each) => difference(each, mine)).find(Boolean);
      if (apart) continue;
      const kept = plainDocument(JSON.stringify(await this.a.writer.document(draft)));
      apart = difference(mine, kept);
      if (!apart) return kept;
    }
    throw new Error(`Apart: ${apart}`);
  }
}
