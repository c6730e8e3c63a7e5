// Windows hear of a change because it was stored, whoever stored it and for whatever reason. The folder that owns a
// kind of record says with `tellAbout` who shows such a record and what they fetch again.
import { AsyncLocalStorage } from "node:async_hooks";
import { equal, type Keyword } from "@model/data";
import { log } from "@service/log";
import type { Service } from "@service/start";
import type { RecordKind, Records } from "@service/storage/store";
import { type Connection, message } from "./connections";
import { onStart } from "./registry";

/** One message for some windows. */
export type News = {
  readonly windows: Iterable<Connection>;
  readonly id: Keyword;
  readonly payload?: object;
  /** The window that asked for the change has it by its answer, or shows it already. */
  readonly "not-to-asker?"?: boolean;
};

/** `before` is missing for a new record, `now` for a removed one. */
type Change<Kind extends RecordKind> = {
  readonly before: Records[Kind] | undefined;
  readonly now: Records[Kind] | undefined;
};

type Teller<Kind extends RecordKind> = (service: Service, change: Change<Kind>) => readonly News[];

const tellers = new Map<RecordKind, Teller<never>[]>();

export function tellAbout<Kind extends RecordKind>(kind: Kind, teller: Teller<Kind>): void {
  tellers.set(kind, [...(tellers.get(kind) ?? []), teller]);
}

const asking = new AsyncLocalStorage<string | undefined>();

/** All that the work stores was asked for by this window. */
export const askedBy = <Result>(tabId: string | undefined, work: () => Result): Result =>
  asking.run(tabId, work);

/** Some forms save every letter: windows hear of a record's changes together, at most so often. */
const PAUSE_MS = 500;

type Stored = {
  readonly kind: RecordKind;
  readonly id: string;
  readonly before: unknown;
  readonly askers: Set<string | undefined>;
};

onStart((service) => {
  const { store } = service;
  const changed = new Map<string, Stored>();
  let isPlanned = false;
  let toldAt = Number.NEGATIVE_INFINITY;

  /** Adds who is told what; the same text goes to a window once. */
  function collect({ kind, id, before, askers }: Stored, told: Map<string, Set<Connection>>): void {
    const [asker] = askers.size === 1 ? askers : [];
    // Safe: `before` is a record of the teller's own kind.
    const change = { before, now: store.get(kind, id) } as Change<never>;
    if (equal(change.before, change.now)) return;
    for (const news of tellers.get(kind)!.flatMap((teller) => teller(service, change))) {
      const text = message(news.id, news.payload ?? {});
      const windows = told.get(text) ?? new Set();
      told.set(text, windows);
      for (const window of news.windows)
        if (!news["not-to-asker?"] || !asker || window.tabId !== asker) windows.add(window);
    }
  }

  function tell(): void {
    isPlanned = false;
    toldAt = performance.now();
    const all = [...changed.values()];
    changed.clear();
    if (store.isClosed()) return;
    try {
      const told = new Map<string, Set<Connection>>();
      for (const stored of all) collect(stored, told);
      for (const [text, windows] of told) for (const window of windows) window.sendText(text);
    } catch (error) {
      log.error("Windows could not be told of a change", error);
    }
  }

  store.onWrite((kind, id, before) => {
    if (!tellers.has(kind)) return;
    const asker = asking.getStore();
    store.afterCommit(() => {
      const key = `${kind} ${id}`;
      const known = changed.get(key);
      if (known) known.askers.add(asker);
      else changed.set(key, { kind, id, before, askers: new Set([asker]) });
      if (isPlanned) return;
      isPlanned = true;
      setTimeout(tell, Math.max(0, toldAt + PAUSE_MS - performance.now())).unref();
    });
  });
});
