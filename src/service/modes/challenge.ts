// The month's writing challenge. Words are counted here, in the service's own copy of the main draft.
import { randomBytes } from "node:crypto";
import { dict, equal, getIn } from "@model/data";
import { wordsIn } from "@model/journal/word-count";
import {
  achievements,
  type Challenge,
  type ChallengeDate,
  challengeDate,
  type Days,
  dailyGoal,
  emptyDays,
  GOAL,
  recordDay,
} from "@model/modes/challenge";
import { forgetWith } from "@service/accounts/forgetting";
import { afterLastLeaves, allowedDraft } from "@service/drafts/joining";
import { afterPublish } from "@service/drafts/publishing";
import { log } from "@service/log";
import { serveAction, serveQuery } from "@service/requests/registry";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";

/** Kept under the account's id. */
export type Entry = {
  /** The same for all, so that all can be found. */
  readonly challenge: "nanowrimo";
  readonly "account-id": string;
  readonly "script-id": string;
  readonly "draft-id": string;
  readonly month: string;
  readonly days: Days;
  /** The first words of a month come before the mail about the last day of the one before. */
  readonly "last-month"?: { readonly month: string; readonly days: Days };
  readonly codes: readonly (readonly [achievement: string, code: string])[];
  /** The day on which the last report went out. */
  readonly "reported-on"?: string;
};

declare module "@service/storage/store" {
  interface Records {
    ":challenges": Entry;
  }
}

recordKind(":challenges", ["challenge", "account-id", "script-id", "draft-id"]);
forgetWith(":accounts", ":challenges", "account-id");
forgetWith(":scripts", ":challenges", "script-id");

export const dateOf = ({ store }: Service, accountId: string, at = Date.now()): ChallengeDate =>
  challengeDate(at, getIn(store.get(":accounts", accountId)?.settings, [":schedule", ":tz-offset"]));

export const isReadable = (service: Service, entry: Entry): boolean =>
  allowedDraft(service, entry["account-id"], entry["draft-id"], "readonly") !== undefined;

function inMonth(entry: Entry, { month, length }: ChallengeDate): Entry {
  if (entry.month === month) return entry;
  const last = { month: entry.month, days: entry.days };
  return { ...entry, month, days: emptyDays(length), codes: [], "last-month": last };
}

const newCode = (): string => randomBytes(5).toString("hex").toUpperCase();

/** Records today's words, while the account can still read the script. */
function counted(service: Service, stored: Entry): Entry {
  const date = dateOf(service, stored["account-id"]);
  const entry = inMonth(stored, date);
  if (!isReadable(service, entry)) return entry;
  const days = recordDay(entry.days, date.index, wordsIn(service.documents.head(entry["draft-id"]).document));
  const reached = achievements.filter(
    ({ id, isReached }) => isReached(days) && !entry.codes.some(([earned]) => earned === id),
  );
  const next = {
    ...entry,
    days,
    codes: [...entry.codes, ...reached.map(({ id }) => [id, newCode()] as const)],
  };
  return equal(next, stored) ? stored : service.store.put(":challenges", entry["account-id"], next);
}

function challengeOf(service: Service, accountId: string): Challenge {
  const stored = service.store.get(":challenges", accountId);
  const entry = stored && counted(service, stored);
  const { month, length } = dateOf(service, accountId);
  const days = entry?.days ?? emptyDays(length);
  const codes = new Map(entry?.codes);
  const { sweepstakesUrl, shareUrl, shareAccount } = service.settings.challenge;
  return {
    ...(entry && isReadable(service, entry) && { "script-id": entry["script-id"] }),
    month,
    days,
    goal: GOAL,
    "daily-goal": dailyGoal(days),
    achievements: achievements.map(({ id, label }) => ({
      id,
      label,
      tickets: "1 ticket",
      ...(codes.has(id) && { "ticket-code": codes.get(id) }),
    })),
    ...(sweepstakesUrl && { "sweepstakes-url": sweepstakesUrl }),
    ...(shareUrl && { "share-url": shareUrl }),
    ...(shareAccount && { "share-via": shareAccount }),
  };
}

const answer = (service: Service, accountId: string) =>
  dict([[[":nanowrimo"], challengeOf(service, accountId)]]);

serveQuery(":nanowrimo", (request) => answer(request, request.account.id));

serveAction(":nanowrimo/set-script", (request, _, { script }) => {
  const { store, account } = request;
  const before = store.get(":challenges", account.id);
  if (before?.["script-id"] !== script.id) {
    const { month, length } = dateOf(request, account.id);
    store.put(":challenges", account.id, {
      ...before,
      challenge: "nanowrimo",
      "account-id": account.id,
      "script-id": script.id,
      "draft-id": script["master-id"],
      month,
      days: emptyDays(length),
      // Changing to and fro earns nothing twice.
      codes: before?.month === month ? before.codes : [],
    });
  }
  return { updates: answer(request, account.id) };
});

const COUNT_AFTER_MS = 60_000;

/** The drafts that were edited since they were counted. */
const waiting = new Map<string, NodeJS.Timeout>();

function countDraft(service: Service, draftId: string): void {
  clearTimeout(waiting.get(draftId));
  waiting.delete(draftId);
  if (service.store.isClosed()) return;
  try {
    for (const entry of service.store.find(":challenges", "draft-id", draftId)) counted(service, entry);
  } catch (error) {
    log.error("The words of a challenge could not be counted", error);
  }
}

afterPublish((service, draftId) => {
  if (!waiting.has(draftId))
    waiting.set(draftId, setTimeout(countDraft, COUNT_AFTER_MS, service, draftId).unref());
});

afterLastLeaves((service, draftId) => {
  if (waiting.has(draftId)) setImmediate(countDraft, service, draftId);
});
