// A mail about the day before, for those who asked for it.
import { getIn } from "@model/data";
import { type Summary, summaryOf } from "@model/modes/challenge";
import type { Text } from "@model/texts/texts";
import { textFor } from "@service/accounts/language";
import { isMorning } from "@service/journal/journal";
import { log } from "@service/log";
import { onStart } from "@service/requests/registry";
import type { Service } from "@service/start";
import { dateOf, type Entry, isReadable } from "./challenge";

const DAY_MS = 24 * 60 * 60_000;
const LOOK_EVERY_MS = 30 * 60_000;

function reportText(service: Service, text: Text, entry: Entry, summary: Summary): string {
  return [
    text("mails/challenge-day", "Yesterday you wrote %1 of %2 words.", [
      summary.words,
      summary["daily-goal"],
    ]),
    text("mails/challenge-total", "Total: %1 of %2 words.", [summary["words-total"], summary.goal]),
    text("mails/challenge-row", "Days in a row: %1.", [summary["days-in-a-row"]]),
    "",
    text("mails/continue", "Continue writing: %1", [`${service.url}/drafts/${entry["draft-id"]}`]),
    "",
    text(
      "mails/challenge-off",
      'To stop these mails, turn off "Send me daily progress reports" on your desk.',
    ),
  ].join("\n");
}

async function report(service: Service, entry: Entry): Promise<void> {
  const account = service.store.get(":accounts", entry["account-id"]);
  if (!account?.email || !getIn(account.settings, [":schedule", ":reports", ":nanowrimo?"])) return;
  const { month, index } = dateOf(service, account.id);
  const today = `${month}-${index + 1}`;
  const yesterday = dateOf(service, account.id, Date.now() - DAY_MS);
  const written = [entry, entry["last-month"]].find((each) => each?.month === yesterday.month);
  if (!yesterday.isChallengeMonth || !written || entry["reported-on"] === today) return;
  if (!isReadable(service, entry) || !isMorning(service.store, account.id)) return;
  // Noted first: a mail that is lost is better than one at every restart.
  service.store.put(":challenges", account.id, { ...entry, "reported-on": today });
  const text = textFor(account);
  await service.mail({
    to: account.email,
    subject: text("mails/challenge", "Your NaNoWriMo progress"),
    text: reportText(service, text, entry, summaryOf(written.days, yesterday.index)),
  });
}

function sendReports(service: Service): void {
  if (service.store.isClosed()) return;
  for (const entry of service.store.find(":challenges", "challenge", "nanowrimo"))
    report(service, entry).catch((error: unknown) => log.error("A progress report was not sent", error));
  setTimeout(sendReports, LOOK_EVERY_MS, service).unref();
}

onStart(sendReports);
