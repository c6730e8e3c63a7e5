// The morning after a chosen day, one mail with what was written on it.
import { type CalendarDate, getDayOfWeek } from "@internationalized/date";
import { getIn } from "@model/data";
import { weekdays } from "@model/journal/report-days";
import { appName } from "@model/product/build";
import { changeSettings } from "@service/accounts/actions";
import { forgetWith } from "@service/accounts/forgetting";
import { languageOf, textFor } from "@service/accounts/language";
import type { Account } from "@service/accounts/records";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import { onStart, serveAction } from "@service/requests/registry";
import { fieldsOf } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { isMorning, offsetOf, todayOf } from "./journal";
import { wordsWritten } from "./words-written";

type Subscription = {
  readonly "account-id": string;
  readonly state: "on";
  /** The last day that was reported, or that nobody wanted to hear of, as "2027-01-31". */
  readonly "done-with": string;
};

declare module "@service/storage/store" {
  interface Records {
    /** By account. */
    ":progress-reports": Subscription;
  }
}

recordKind(":progress-reports", ["account-id", "state"]);
forgetWith(":accounts", ":progress-reports", "account-id");

const yesterdayOf = ({ store }: Service, accountId: string) =>
  todayOf(store, accountId).subtract({ days: 1 });

serveAction(":account/set-progress-report", (request, params) => {
  const { store, account } = request;
  const isOn = fieldsOf(params)["enabled?"] === true;
  if (!isOn) store.remove(":progress-reports", account.id);
  // The first report is about today.
  else if (!store.get(":progress-reports", account.id))
    store.put(":progress-reports", account.id, {
      "account-id": account.id,
      state: "on",
      "done-with": yesterdayOf(request, account.id).toString(),
    });
  return changeSettings(request, [[[":schedule", ":progress-report", ":active?"], isOn]]);
});

const DAY_MS = 24 * 60 * 60_000;
const LOOK_EVERY_MS = 10 * 60_000;

type Written = Awaited<ReturnType<typeof wordsWritten>>;

function mailOf({ url }: Service, account: Account, day: CalendarDate, written: Written): Mail {
  const text = textFor(account);
  const tag = languageOf(account);
  const counted = (words: number): string =>
    words === 1
      ? text("mails/one-word", "1 word")
      : text("mails/words", "%1 words", [words.toLocaleString(tag)]);
  const dayName = day.toDate("UTC").toLocaleDateString(tag, { weekday: "long", timeZone: "UTC" });
  const sum = written.reduce((total, { words }) => total + words, 0);
  const lines = [
    sum > 0
      ? text("mails/written", "On %1 you wrote %2.", [dayName, counted(sum)])
      : written.length > 0
        ? text("mails/revised", "On %1 you revised your text.", [dayName])
        : text("mails/nothing-written", "On %1 you didn't write.", [dayName]),
    "",
    ...written.map(({ script, words }) => {
      const title = script.title || text("untitled", "Untitled");
      return words > 0 ? text("labelled", "%1: %2", [title, counted(words)]) : title;
    }),
    ...(written.length > 0 ? [""] : []),
    text("mails/write-on", "Go on writing: %1", [`${url}/desk`]),
    "",
    text(
      "mails/progress-off",
      'To stop these mails, turn off "Send me progress reports the following day" in your settings, under "Notifications".',
    ),
  ];
  const subject = text("mails/progress", "What you wrote in %1 on %2", [appName, dayName]);
  return { to: account.email, subject, text: lines.join("\n") };
}

async function report(service: Service, accountId: string): Promise<void> {
  const { store } = service;
  const account = store.get(":accounts", accountId);
  const subscription = store.get(":progress-reports", accountId);
  const offset = offsetOf(store, accountId) * 60_000;
  const day = yesterdayOf(service, accountId);
  // Later also when the writer has travelled west, where the day before has come again.
  if (!account || !subscription || !isMorning(store, accountId)) return;
  if (subscription["done-with"] >= day.toString()) return;
  // Noted first: a mail that is lost is better than one at every restart.
  store.put(":progress-reports", accountId, { ...subscription, "done-with": day.toString() });
  const isChosen = getIn(account.settings, [":schedule", ":days", weekdays[getDayOfWeek(day, "en-GB")]!]);
  if (isChosen !== true || !account["confirmed-at"]) return;
  const from = new Date(Date.UTC(day.year, day.month - 1, day.day) + offset);
  const written = await wordsWritten(service, accountId, { from, to: new Date(from.getTime() + DAY_MS) });
  if (store.isClosed()) return;
  await service.mail(mailOf(service, account, day, written));
}

async function sendReports(service: Service): Promise<void> {
  const { store } = service;
  if (store.isClosed()) return;
  for (const { "account-id": accountId } of store.find(":progress-reports", "state", "on")) {
    if (store.isClosed()) return;
    await report(service, accountId).catch((error: unknown) =>
      log.error("A progress report was not sent", error),
    );
  }
  if (!store.isClosed()) setTimeout(() => void sendReports(service), LOOK_EVERY_MS).unref();
}

onStart((service) => void sendReports(service));
