import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { openAlone } from "./browser";
import type { Core } from "./pages/core";
import type { PageOptions } from "./product";

declare const core: Core;

async function openCore(options?: PageOptions): Promise<Page> {
  const opened = await openAlone("test/pages/core.ts", options);
  await opened.waitForFunction(() => "core" in window);
  return opened;
}

let page: Page;
beforeEach(async () => {
  page = await openCore();
  return () => page.context().close();
});

test("a draft's work is its record with the lists stored after it", async () => {
  const result = await page.evaluate(async () => {
    const { ask } = core.database();
    const topic = [":drafts", "d1"] as const;
    const other = [":drafts", "d2"] as const;
    const list = (n: number) => [[":no-op", { n }]] as never;
    const empty = await ask(":db/read-wip", { topic });
    await ask(":db/init-wip", { topic, outbox: { buffer: [list(1)] } });
    await ask(":db/add-wip", { topic: other, ops: list(9) });
    const id = (await ask(":db/add-wip", { topic, ops: list(2) })) as number;
    await ask(":db/update-wip", { topic, ops: list(3), "update-id": id });
    const cancelled = (await ask(":db/add-wip", { topic, ops: list(4) })) as number;
    await ask(":db/update-wip", { topic, ops: null, "update-id": cancelled });
    const stored = await ask(":db/read-wip", { topic });
    await ask(":db/init-wip", { topic, outbox: { buffer: [] } });
    const replaced = await ask(":db/read-wip", { topic });
    await ask(":db/clean-wip", { topic });
    return {
      empty,
      stored,
      replaced,
      cleaned: await ask(":db/read-wip", { topic }),
      other: await ask(":db/read-wip", { topic: other }),
    };
  });
  const list = (n: number) => [[":no-op", { n }]];
  expect(result).toEqual({
    empty: null,
    stored: { topic: [":drafts", "d1"], outbox: { buffer: [list(1), list(3)] }, "buffered-ops": [list(3)] },
    replaced: { topic: [":drafts", "d1"], outbox: { buffer: [] }, "buffered-ops": [] },
    cleaned: null,
    other: { outbox: { buffer: [list(9)] }, "buffered-ops": [list(9)] },
  });
});

test("the cache keeps values by path and can be emptied alone", async () => {
  const result = await page.evaluate(async () => {
    const { ask } = core.database();
    const topic = [":drafts", "d1"] as const;
    await ask(":db/init-wip", { topic });
    const content = core.dict<readonly string[], unknown>([
      [[":scripts", "s1"], { title: "One" }],
      [[":scripts", "s2"], { title: "Two" }],
    ]);
    await ask(":db/set-cache", { content });
    await ask(":db/set-cache", { content: core.dict([[[":scripts", "s2"], null]]) });
    const all = [...core.entries((await ask(":db/hydrate-cache")) as typeof content)];
    await ask(":db/clear", { "cache-only?": true });
    const path = [":scripts", "s1"];
    return { all, after: await ask(":db/read-cache", { path }), work: await ask(":db/read-wip", { topic }) };
  });
  expect(result.all).toEqual([[[":scripts", "s1"], { title: "One" }]]);
  expect(result.after).toBeNull();
  expect(result.work).not.toBeNull();
});

test("a page that is left reads no more until it comes back", async () => {
  const result = await page.evaluate(async () => {
    const { ask } = core.database();
    const path = [":scripts", "s1"];
    await ask(":db/set-cache", { content: core.dict([[path, { title: "One" }]]) });
    const { abort } = IDBTransaction.prototype;
    let ended = 0;
    IDBTransaction.prototype.abort = function () {
      ended += 1;
      abort.call(this);
    };
    const reading = ask(":db/read-cache", { path });
    dispatchEvent(new PageTransitionEvent("pagehide", { persisted: true }));
    return { ended, title: await reading };
  });
  expect(result).toEqual({ ended: 1, title: { title: "One" } });
});

test("whatever is read, a text of any length comes whole", async () => {
  const onDisk = await openCore({ onDisk: true });
  const found = await onDisk.evaluate(async () => {
    const { ask } = core.database();
    const [path, topic] = [["long"], [":drafts", "d1"] as const];
    const text = Array.from({ length: 200_000 }, (_, n) => n.toString(36)).join(" ");
    await ask(":db/set-cache", { content: core.dict([[path, { text }]]) });
    await ask(":db/leave-wip", { topic, "work-id": "tab-1", text });
    await ask(":db/init-wip", { topic, text });
    const answers = {
      cached: await ask(":db/read-cache", { path }),
      allCached: [...core.entries((await ask(":db/hydrate-cache")) as ReturnType<typeof core.dict>)],
      listed: await ask(":db/list", { store: "state-cache" }),
      record: await ask(":db/read-wip", { topic }),
      leftWork: await ask(":db/read-left-wips", { topic }),
      allWork: await ask(":db/read-all-wips"),
    };
    return Object.entries(answers).flatMap(([name, answer]) =>
      JSON.stringify(answer).includes(text) ? name : [],
    );
  });
  expect(found).toEqual(["cached", "allCached", "listed", "record", "leftWork", "allWork"]);
});

test("work that couldn't be read when its draft opened survives the next record", async () => {
  const left = await page.evaluate(async () => {
    const topic = [":drafts", "d1"] as const;
    const before = core.database();
    await before.ask(":db/init-wip", { topic, text: "last night" });
    await before.ask(":db/leave-wip", { topic, "work-id": "tab-1", text: "of another window" });
    await before.ask(":db/init-wip", { topic, text: "last night" });

    let isBroken = true;
    const real = window.indexedDB;
    const open = (name: string, version: number) => real.open(name, isBroken ? 1 : version);
    const { ask, run, events } = core.database({ open } as never);
    const unread = await ask(":db/read-wip", { topic });
    isBroken = false;
    run([":db/re-open"]);
    while (events.at(-1) !== "opened") await new Promise((resolve) => setTimeout(resolve, 5));
    await ask(":db/init-wip", { topic, text: "today" });
    const records = (await ask(":db/read-left-wips", { topic })) as readonly { text: string }[];
    return {
      unread,
      texts: records.map((record) => record.text).sort(),
      now: await ask(":db/read-wip", { topic }),
    };
  });
  expect(left).toMatchObject({
    unread: "failed",
    texts: ["last night", "of another window"],
    now: { text: "today" },
  });
});

test("unreadable work is put aside instead of lost", async () => {
  const result = await page.evaluate(async () => {
    const { ask } = core.database();
    const topic = [":drafts", "d1"] as const;
    await ask(":db/add-wip", { topic, ops: [] });
    await new Promise((resolve) => {
      indexedDB.open("KestraneProDB").onsuccess = ({ target }) => {
        const database = (target as IDBOpenDBRequest).result;
        const transaction = database.transaction("wip", "readwrite");
        transaction.objectStore("wip").put("half a rec", '[:drafts "d1"]');
        transaction.oncomplete = resolve;
      };
    });
    const found = await ask(":db/read-wip", { topic });
    const all = (await ask(":db/read-all-wips")) as { wips: string[] };
    return { found, all: all.wips, again: await ask(":db/read-wip", { topic }) };
  });
  expect(result.found).toMatchObject({ "unreadable?": true, "ops-count": 1 });
  expect(result.all[0]).toContain("half a rec");
  expect(result.again).toBeNull();
});

test("without a database every command ends, and the failure is told", async () => {
  const result = await page.evaluate(async () => {
    const { ask, run, events } = core.database({ open: () => ({}) } as never, 50); // never opens
    const path = [":scripts"];
    const cached = await ask(":db/read-cache", { path });
    const untold = events.length;
    const work = await ask(":db/read-wip", { topic: [":drafts", "d1"] });
    const withoutFailure = await new Promise((resolve) => run([":db/read-cache", { path }], resolve));
    const missing = core.database(null as never);
    return {
      cached,
      untold,
      work,
      withoutFailure,
      events,
      missing: await missing.ask(":db/read-cache", { path }),
    };
  });
  expect(result).toEqual({
    cached: "failed",
    untold: 0,
    work: "failed",
    withoutFailure: null,
    missing: "failed",
    events: [
      { "error-msg": "db--not-open", "db-command": ":db/read-wip", "db-args": { topic: [":drafts", "d1"] } },
    ],
  });
});
