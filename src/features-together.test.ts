// What every feature does to a draft, by two writers at once and at random. A longer run:
// SEEDS=200 npx vitest run src/features-together.test.ts
import { randomUUID } from "node:crypto";
import { runSearch } from "@client/analyzer/worker/search-run";
import type { WorkerMessage } from "@client/core/channels/worker-channel";
import { type AppEvent, event } from "@client/core/loop/events";
import { isUiToggled } from "@client/core/state/accessors";
import { applyToState } from "@client/core/state/app-state";
import { oneWriter, storedDraft, TestBrowser, type TestWindow } from "@client/sync/test-window";
import { OPEN_FLAG } from "@features/search/state";
import { dict, type Keyword, lookup, mapValues, setIn, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { allOrderPaths } from "@model/document/orders";
import { type Document, mainOrder, orderIds, orderParagraphs } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { type ParagraphId, stripAuthorMarks } from "@model/document/rich-text";
import { mergedDocument } from "@model/merge/merge";
import { documentDifference } from "@model/operations/applying/rebuild-document";
import { type Random, randomOf } from "@model/operations/random";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { documentProblems } from "@model/operations/validation";
import { createTaggingOps } from "@model/production/tagging-ops";
import { newScript, testService } from "@service/test-client";
import { afterAll, expect, test, vi } from "vitest";
import "./features";
import "./late";

vi.setConfig({ testTimeout: 120_000 });

const { service, client } = await oneWriter(testService());
await client.connected();
afterAll(() => service.close());

const FIRST_LETTER = 0x4e00;
const isCounted = (letter: string) => letter >= "\u4e00" && letter <= "\u9fff";

const script: readonly (readonly [Keyword, string])[] = [
  [":scene", "INT. HALL - DAY"],
  [":action", "Rain ticks on the roof of the tide house, and the lamp swings over the table."],
  [":character", "NORA"],
  [":dialogue", "Late again, and the road went under an hour ago."],
  [":character", "IVO"],
  [":dialogue", "Twice a day."],
  [":scene", "EXT. PIER - NIGHT"],
  [":action", "The lamp goes out."],
  [":scene", "INT. BOAT - NIGHT"],
  [":action", "Nora rows. The tide takes the house."],
];

type Doing = { readonly window: TestWindow; readonly random: Random; readonly document: Document };

const send = ({ window }: Doing, ...events: readonly AppEvent[]) => {
  for (const each of events) window.app.dispatch(each);
};

function anyParagraph({ random, document }: Doing) {
  const paragraphs = orderParagraphs({ document });
  return random.pick(paragraphs);
}
const anyBeat = ({ random, document }: Doing): ParagraphId | undefined =>
  random.pick([...(document.outline?.beats ?? []), undefined]);

/** Each leaves all letters in the document. */
const deeds: Readonly<Record<string, (doing: Doing) => void>> = {
  "replace all": (doing) => {
    const term = doing.random.pick(["the", "a", "lamp", "e t"]);
    send(
      doing,
      event(":search/open", { term }),
      event(":ui/set-value", {
        setting: ":search/replace-text",
        value: doing.random.pick(["", "the", "one", "lamps"]),
      }),
      event(":search/replace-all"),
    );
    const { id } = doing.window.state.edit?.search ?? {};
    send(doing, event(":search/start", { id: id! }));
    // The words are replaced once they are found.
    setTimeout(() => send(doing, event(":search/close")), 5);
  },
  "correct a word": (doing) => {
    const { id, content } = anyParagraph(doing);
    const found = /[a-z]+/i.exec(content?.t ?? "");
    if (!found) return;
    const selection = { offset: found.index, length: found[0].length };
    const word = { "paragraph-id": id, selection, word: found[0] };
    send(doing, event(":spellcheck/correct", { ...word, suggestion: "word" }));
  },
  "beats from scenes": (doing) => send(doing, event(":outline.beats/add-missing-scene-beats")),
  "board template": (doing) => send(doing, event(":outline.beats/add-template", { template: ":three-act" })),
  "new beat": (doing) =>
    send(doing, event(":outline/add-beat", { "beat-id": anyBeat(doing), "force-connect?": true })),
  "move a beat": (doing) => {
    const [from, to] = [anyBeat(doing), anyBeat(doing)];
    if (from) send(doing, event(":board/drop-beat", { "from-id": from, "to-id": to }));
  },
  "unlink a beat": (doing) => {
    const beat = anyBeat(doing);
    if (beat) send(doing, event(":outline.beats/disconnect", { "beat-id": beat }));
  },
  "remove a beat": (doing) => {
    const beat = anyBeat(doing);
    if (beat) send(doing, event(":outline.beats/remove", { "beat-id": beat, "keep-script?": true }));
  },
  "tag a word": (doing) => {
    const { id, content } = anyParagraph(doing);
    const found = /[a-z]{3,}/i.exec(content?.t ?? "");
    if (!found) return;
    const words = {
      "paragraph-id": id,
      field: ":content",
      offset: found.index,
      length: found[0].length,
      text: found[0],
    } as const;
    doing.window.write(...createTaggingOps(randomUUID(), randomUUID(), words));
  },
  "number scenes": (doing) => send(doing, event(":scenes/assign-numbers")),
  "number dialogue": (doing) => send(doing, event(":scenes/add-dialog-numbers")),
  "lock pages": (doing) => send(doing, event(":production/lock-pages")),
  "unlock pages": (doing) => send(doing, event(":production/unlock-pages")),
  omit: (doing) => {
    const { id, kind } = anyParagraph(doing);
    if (kind === ":scene")
      send(doing, event(":scenes/omit", { "paragraph-id": id, "order-path": mainOrder }));
  },
  "return a stash": (doing) => {
    const stash = doing.random.pick([...(doing.document.stash ?? []), undefined]);
    if (stash) send(doing, event(":stash/return-to-script", { "stash-id": stash }));
  },
  footnote: (doing) => {
    const { id } = anyParagraph(doing);
    send(doing, event(":footnotes/insert", { "paragraph-id": id, position: 0 }));
  },
  "page break": (doing) =>
    send(doing, event(":paragraphs/page-break", { "paragraph-id": anyParagraph(doing).id })),
  split: (doing) => {
    const { id, kind, content } = anyParagraph(doing);
    const offset = doing.random.below((content?.t.length ?? 0) + 1);
    if (kind !== ":dual")
      send(
        doing,
        event(":split-paragraph-at", { "paragraph-id": id, "order-path": mainOrder, offset } as never),
      );
  },
  "bring back": (doing) => {
    const stash = doing.random.pick([...(doing.document.stash ?? []), undefined]);
    if (stash) send(doing, event(":scenes/un-omit", { "stash-id": stash }));
  },
  "put a beat away": (doing) => {
    const beat = anyBeat(doing);
    if (beat) send(doing, event(":board/drop-beat", { "from-id": beat, "inbox?": true }));
  },
  "make a dual": (doing) =>
    send(doing, event(":dual/create", { "paragraph-id": anyParagraph(doing).id, "order-path": mainOrder })),
  "break a dual": (doing) => {
    const { id, kind } = anyParagraph(doing);
    if (kind === ":dual") send(doing, event(":dual/break", { "paragraph-id": id, "order-path": mainOrder }));
  },
};

/** For two drafts that meet in a merge. */
const cuts: typeof deeds = {
  ...deeds,
  "remove a paragraph": (doing) => {
    const [gone, ids] = [anyParagraph(doing), orderIds(doing)];
    if (ids.length < 4) return;
    const above = ids[ids.indexOf(gone.id) - 1] ?? null;
    doing.window.write([":remove-paragraphs-after", { "after-paragraph-id": above, paragraphs: [gone] }]);
  },
};

/** All that is written, without what repeats it: alternates, the titles of beats and the names of elements. */
function lettersOf(document: Document): string {
  const ids = new Set(
    allOrderPaths(document)
      .filter((path) => path.at(-1) !== ":alts" && path[1] !== ":outline" && path[1] !== ":production")
      .flatMap((path) => orderIds({ document }, path)),
  );
  const texts = [...ids].flatMap((id) => {
    const paragraph = lookup(document.paragraphs, id);
    return paragraph ? richTextKeys(paragraph).map((key) => paragraph[key]?.t ?? "") : [];
  });
  return [...texts.join("")].filter(isCounted).sort().join("");
}

async function start(isTracked: boolean) {
  const { draft } = await newScript(client);
  if (isTracked) {
    client.send(":snapshots/create", { topic: [":drafts", draft], "tracking-base?": true });
    await client.next(":snapshots/added");
  }
  const browsers = await Promise.all([1, 2].map(() => TestBrowser.of(client)));
  const windows = await Promise.all(browsers.map((browser) => browser.open(draft, { run: ["analyzer"] })));
  const first = orderParagraphs(windows[0]!.state);
  const paragraphs = script.map(([kind, t]) => newParagraph(kind, { content: { t } }));
  windows[0]!.write(
    [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": null, paragraphs }],
    [":remove-paragraphs-after", { path: mainOrder, paragraphs: first }],
  );
  for (const window of windows) {
    await window.settled();
    await window.until(() => orderIds(window.state).length === script.length);
    expect(Boolean(window.state.edit?.draft?.["tracking-base-id"])).toBe(isTracked);
    applyToState(window.app.system, [{ p: [":env-info", ":app"], set: "kestranepro" }]);
    const post = ([topic, request]: WorkerMessage) => {
      if (topic === ":analyzer.search/start")
        runSearch(request as never, window.app.state, "kestranepro", window.app.dispatch);
    };
    Object.assign(window.app.system, { ":analyzer": { post } });
  }
  return { draft, windows };
}

/** Without what a window sets for itself, and without who wrote what, which it notes only while it marks changes. */
const comparable = (document: Document): Document => {
  const plain = plainDocument(document);
  const paragraphs = mapValues(plain.paragraphs, (each) =>
    each.content ? { ...each, content: stripAuthorMarks(each.content) } : each,
  );
  return setIn({ ...plain, paragraphs }, [":format", ":short-breaks?"], false);
};

/** A writer may be late for a word, and a page lock for its page. */
const isExpected = (problem: unknown) =>
  problem === "spellcheck--word-not-selected" || problem === "page-lock--stale-locked-pages";

const seeds = Array.from({ length: Number(process.env["SEEDS"] ?? 4) }, (_, k) => k + 1);

/** Two writers at work, and what a failure has to tell of them. */
class Session {
  readonly random: Random;
  readonly done: string[] = [];
  typed = "";

  constructor(
    private readonly seed: number,
    readonly windows: readonly TestWindow[],
  ) {
    this.random = randomOf(seed);
  }

  private next(what: string): Doing {
    const at = this.random.below(2);
    const window = this.windows[at]!;
    this.done.push(`${at}: ${what}`);
    return { window, random: this.random, document: window.state.document! };
  }

  type(): void {
    const letter = String.fromCharCode(FIRST_LETTER + this.typed.length);
    const doing = this.next(`types ${letter}`);
    const { id, content, kind } = anyParagraph(doing);
    if (kind === ":dual") return;
    this.typed += letter;
    const p = this.random.below((content?.t.length ?? 0) + 1);
    doing.window.write([
      ":change-content",
      { "paragraph-id": id, field: ":content", change: [{ p, i: letter }] },
    ]);
  }

  act(all: typeof deeds): void {
    const deed = this.random.pick(Object.keys(all));
    all[deed]!(this.next(deed));
  }

  async settle(): Promise<void> {
    // Words that are still being looked for are about to be replaced.
    for (const window of this.windows)
      await window.until(() => window.isSettled && !isUiToggled(window.state, OPEN_FLAG));
  }

  async check(run: () => Promise<void>): Promise<void> {
    try {
      await run();
    } catch (error) {
      const problems = this.windows.flatMap((window) => window.problems).map(String);
      throw new Error([`Seed ${this.seed}`, ...this.done, ...problems].join("\n"), { cause: error });
    } finally {
      for (const window of this.windows) window.crash();
    }
  }
}

test.each(seeds)("no feature loses or doubles what a co-writer types (%i)", async (seed) => {
  const { draft, windows } = await start(seed % 2 === 0);
  const session = new Session(seed, windows);
  const { random } = session;
  await session.check(async () => {
    for (let turn = 0; turn < 60; turn++) {
      const choice = random.below(9);
      if (choice < 3) session.type();
      else if (choice < 5) await new Promise((resolve) => setTimeout(resolve, random.below(30)));
      else session.act(deeds);
    }
    await session.settle();
    const { document, "change-id": head } = await storedDraft(client, draft);
    for (const window of windows) {
      await window.until(() => window.isSettled && window.state.outbox?.["base-id"] === head);
      expect(documentDifference(comparable(window.state.document!), comparable(document))).toBeNull();
    }
    expect(lettersOf(document)).toBe(session.typed);
    // A heading may name a beat that a co-writer has just removed; it counts as one without.
    expect(documentProblems({ document }).filter(({ problem }) => problem !== ":nil-beat")).toEqual([]);
    expect(windows.flatMap((window) => window.problems).filter((each) => !isExpected(each))).toEqual([]);
  });
});

test("changes that are no longer marked leave no mark behind", async () => {
  const { draft, windows } = await start(true);
  const session = new Session(0, windows);
  await session.check(async () => {
    session.type();
    await session.settle();
    await client.mutate(":drafts/set-tracking-base", { "draft-id": draft });
    for (const window of windows) await window.until(() => !window.state.edit?.draft?.["tracking-base-id"]);
    session.type();
    await session.settle();
    expect(windows.flatMap((window) => window.problems)).toEqual([]);
  });
});

test.each(seeds)("a merge keeps the words of both sides, whatever was done to them (%i)", async (seed) => {
  const { windows } = await start(false);
  const session = new Session(seed, windows);
  const base = windows[0]!.state.document!;
  // From here on they are a main draft and its copy.
  for (const window of windows) window.disconnect();
  await session.check(async () => {
    for (let turn = 0; turn < 40; turn++) {
      if (session.random.once(3)) session.type();
      else session.act(cuts);
    }
    const [main, branch] = windows.map((window) => window.state.document!) as [Document, Document];
    for (const conflicts of [":alt-master", ":alt"] as const) {
      const document = mergedDocument({ base, main, branch }, dict(), { conflicts, changes: ":accept" });
      const shown = lettersOf(document);
      const alternates = [...values(document.paragraphs)].filter((each) => each["alt?"]);
      const others = JSON.stringify(alternates);
      const lost = [...lettersOf(main), ...lettersOf(branch)].filter(
        (letter) => !shown.includes(letter) && !others.includes(letter),
      );
      const doubled = [...shown].filter((letter, k) => shown[k - 1] === letter);
      expect({ conflicts, lost, doubled }).toEqual({ conflicts, lost: [], doubled: [] });
      expect(documentProblems({ document })).toEqual([]);
    }
  });
});
