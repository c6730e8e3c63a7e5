// The morning after a chosen day, one mail with what was written on it.
import { getDayOfWeek } from "@internationalized/date";
import { getIn } from "@model/data";
import { weekdays } from "@model/journal/report-days";
import { appName } from "@model/product/build";
import { changeSettings } from "@service/accounts/actions";
import { forgetWith } from "@service/accounts/forgetting";
import { log } from "@service/log";
import { onStart, serveAction } from "@service/requests/registry";
import { fieldsOf } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { offsetOf, todayOf } from "./journal";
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

const MORNING_HOUR = 7;
const DAY_MS = 24 * 60 * 60_000;
const LOOK_EVERY_MS = 10 * 60_000;

type Written = Awaited<ReturnType<typeof wordsWritten>>;

const counted = (words: number): string =>
  `${words.toLocaleString("en-US")} ${words === 1 ? "word" : "words"}`;

function textOf({ url }: Service, dayName: string, written: Written): string {
  const sum = written.reduce((total, { words }) => total + words, 0);
  return [
    written.length > 0 ? `On ${dayName} you wrote ${counted(sum)}.` : `On ${dayName} you didn't write.`,
    "",
    ...written.map(({ script, words }) => `${script.title || "Untitled"}: ${counted(words)}`),
    ...(written.length > 0 ? [""] : []),
    `Go on writing: ${url}/desk`,
    "",
    'To stop these mails, turn off "Send me progress reports the following day" in your settings, under "Notifications".',
  ].join("\n");
}

async function report(service: Service, accountId: string): Promise<void> {
  const { store } = service;
  const account = store.get(":accounts", accountId);
  const subscription = store.get(":progress-reports", accountId);
  const offset = offsetOf(store, accountId) * 60_000;
  const day = yesterdayOf(service, accountId);
  const isMorning = new Date(Date.now() - offset).getUTCHours() >= MORNING_HOUR;
  // Later also when the writer has travelled west, where the day before has come again.
  if (!account || !subscription || !isMorning || subscription["done-with"] >= day.toString()) return;
  // Noted first: a mail that is lost is better than one at every restart.
  store.put(":progress-reports", accountId, { ...subscription, "done-with": day.toString() });
  const isChosen = getIn(account.settings, [":schedule", ":days", weekdays[getDayOfWeek(day, "en-GB")]!]);
  if (isChosen !== true || !account["confirmed-at"]) return;
  const from = new Date(Date.UTC(day.year, day.month - 1, day.day) + offset);
  const written = await wordsWritten(service, accountId, { from, to: new Date(from.getTime() + DAY_MS) });
  if (store.isClosed()) return;
  const dayName = day.toDate("UTC").toLocaleDateString("en-US", { weekday: "long", timeZone: "UTC" });
  const subject = `What you wrote in ${appName} on ${dayName}`;
  await service.mail({ to: account.email, subject, text: textOf(service, dayName, written) });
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
