// Windows hear of a change because it was stored, whoever stored it and for whatever reason. The folder that owns a
// kind of record says with `tellAbout` who shows such a record and what they fetch again.
import { AsyncLocalStorage } from "node:async_hooks";
import { equal, type Keyword } from "@model/data";
import { log } from "@service/log";
import type { Service } from "@service/start";
import type { RecordKind, Records } from "@service/storage/store";
import { type Connection, message } from "./connections";
import { onStart } from "./registry";

type Message = { readonly id: Keyword; readonly payload?: object };

/** One message for some windows. */
export type News = Message & {
  readonly windows: Iterable<Connection>;
  /** Says all that many such messages say: a window hears it instead of them. */
  readonly "for-many"?: Message;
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

/** So many messages at once are still better than the one that stands for all. */
const FEW = 5;

const textOf = ({ id, payload = {} }: Message): string => message(id, payload);

/** What a window hears, each with what may stand for it. The same text goes to a window once. */
type Heard = Map<string, string | undefined>;

function shortened(heard: Heard): ReadonlySet<string> {
  const counts = new Map<string, number>();
  for (const whole of heard.values()) if (whole) counts.set(whole, (counts.get(whole) ?? 0) + 1);
  const isSaid = (whole: string) => heard.has(whole) || counts.get(whole)! > FEW;
  return new Set(Array.from(heard, ([text, whole]) => (whole && isSaid(whole) ? whole : text)));
}

type Stored = {
  readonly kind: RecordKind;
  readonly id: string;
  readonly before: unknown;
  /** What the newest change has replaced. */
  last: unknown;
  readonly askers: Set<string | undefined>;
};

onStart((service) => {
  const { store } = service;
  const changed = new Map<string, Stored>();
  let isPlanned = false;
  let toldAt = Number.NEGATIVE_INFINITY;

  /** Adds who is told what. */
  function collect({ kind, id, before, last, askers }: Stored, told: Map<Connection, Heard>): void {
    const [asker] = askers.size === 1 ? askers : [];
    const now = store.get(kind, id);
    // A letter may be typed and taken back at once. Whoever has fetched the record in between shows it.
    // Safe: both are records of the teller's own kind.
    const change = { before: equal(before, now) ? last : before, now } as Change<never>;
    if (equal(change.before, change.now)) return;
    for (const news of tellers.get(kind)!.flatMap((teller) => teller(service, change))) {
      const text = textOf(news);
      const whole = news["for-many"] && textOf(news["for-many"]);
      for (const window of news.windows) {
        if (news["not-to-asker?"] && asker && window.tabId === asker) continue;
        const heard: Heard = told.get(window) ?? new Map();
        told.set(window, heard.set(text, whole));
      }
    }
  }

  function tell(): void {
    isPlanned = false;
    toldAt = performance.now();
    const all = [...changed.values()];
    changed.clear();
    if (store.isClosed()) return;
    try {
      const told = new Map<Connection, Heard>();
      for (const stored of all) collect(stored, told);
      for (const [window, heard] of told) for (const text of shortened(heard)) window.sendText(text);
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
      if (known) {
        known.askers.add(asker);
        known.last = before;
      } else changed.set(key, { kind, id, before, last: before, askers: new Set([asker]) });
      if (isPlanned) return;
      isPlanned = true;
      setTimeout(tell, Math.max(0, toldAt + PAUSE_MS - performance.now())).unref();
    });
  });
});
