// A mail about the day before, for those who asked for it.
import { getIn } from "@model/data";
import { summaryOf } from "@model/modes/challenge";
import { log } from "@service/log";
import { onStart } from "@service/requests/registry";
import type { Service } from "@service/start";
import { dateOf, type Entry, isReadable } from "./challenge";

const LOOK_EVERY_MS = 30 * 60_000;

function reportText(service: Service, entry: Entry, yesterday: number, days: Entry["days"]): string {
  const summary = summaryOf(days, yesterday);
  return [
    `Yesterday you wrote ${summary.words} of ${summary["daily-goal"]} words.`,
    `Total: ${summary["words-total"]} of ${summary.goal} words.`,
    `Days in a row: ${summary["days-in-a-row"]}.`,
    "",
    `Continue writing: ${service.url}/drafts/${entry["draft-id"]}`,
    "",
    'To stop these mails, turn off "Send me daily progress reports" on your desk.',
  ].join("\n");
}

async function report(service: Service, entry: Entry): Promise<void> {
  const account = service.store.get(":accounts", entry["account-id"]);
  if (!account?.email || !getIn(account.settings, [":schedule", ":reports", ":nanowrimo?"])) return;
  const { month, index, isChallengeMonth } = dateOf(service, account.id);
  const today = `${month}-${index + 1}`;
  const isDue = isChallengeMonth && index > 0 && entry.month === month && entry["reported-on"] !== today;
  if (!isDue || !isReadable(service, entry)) return;
  // Noted first: a mail that is lost is better than one at every restart.
  service.store.put(":challenges", account.id, { ...entry, "reported-on": today });
  const text = reportText(service, entry, index - 1, entry.days);
  await service.mail({ to: account.email, subject: "Your NaNoWriMo progress", text });
}

function sendReports(service: Service): void {
  if (service.store.isClosed()) return;
  for (const entry of service.store.find(":challenges", "challenge", "nanowrimo"))
    report(service, entry).catch((error: unknown) => log.error("A progress report was not sent", error));
  setTimeout(sendReports, LOOK_EVERY_MS, service).unref();
}

onStart(sendReports);
