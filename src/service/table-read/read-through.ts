// The whole script as one MP3, made in the background from the draft as it stood when it was asked for.
import { randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { dict } from "@model/data";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { audioRequest, type Reading } from "@model/table-read/reading";
import type { TableReadExports } from "@model/table-read/voices";
import type { Text } from "@model/texts/texts";
import { forgetWith } from "@service/accounts/forgetting";
import { textFor } from "@service/accounts/language";
import { allowedDraft } from "@service/drafts/joining";
import { log } from "@service/log";
import { onStart, serveMessage, serveQuery, takesLong } from "@service/requests/registry";
import { fieldsOf, Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { inTurn, keepSound, makeClip, soundFile } from "./clips";
import { askedIds, openReading, reasonOf } from "./reads";
import { refusedClip } from "./routes";
import { RefusedText, SpeechFailure, UnreadableText } from "./speech";

type ReadThrough = {
  readonly token: string;
  readonly "script-id": string;
  readonly "draft-id": string;
  readonly "account-id": string;
  readonly "inserted-at": Date;
  readonly status: "running" | "done";
};

declare module "@service/storage/store" {
  interface Records {
    ":read-throughs": ReadThrough;
  }
}

recordKind(":read-throughs", ["script-id", "status"]);
forgetWith(":scripts", ":read-throughs", "script-id");

/** Of the drafts that the account may read. */
function exportsOf(service: Service, accountId: string, scriptId: string): TableReadExports {
  const all = service.store
    .find(":read-throughs", "script-id", scriptId)
    .filter((each) => allowedDraft(service, accountId, each["draft-id"], "readonly"));
  return {
    exports: all
      .filter(({ status }) => status === "done")
      .map(({ token, "inserted-at": at }) => ({ token, "inserted-at": at })),
    "running?": all.some(({ status }) => status === "running"),
  };
}

const exportEntries = (service: Service, accountId: string, scriptId: string) =>
  dict([[[":table-read/script-exports", scriptId], exportsOf(service, accountId, scriptId)]]);

serveQuery(":table-read/script-exports", (request, id) =>
  exportEntries(request, request.account.id, String(id)),
);

function announce(service: Service, run: ReadThrough): void {
  const windows = [
    ...service.connections.ofAccount(run["account-id"]),
    ...service.presence.watchers(run["draft-id"]),
  ];
  for (const window of new Set(windows))
    window.send(":table-read/exports-changed", {
      updates: exportEntries(service, window.accountId, run["script-id"]),
    });
}

function mail(
  service: Service,
  run: ReadThrough,
  wordsIn: (text: Text) => readonly [subject: string, content: string],
): void {
  const account = service.store.get(":accounts", run["account-id"]);
  if (!account?.email) return;
  const text = textFor(account);
  const [subject, content] = wordsIn(text);
  const title = service.store.get(":scripts", run["script-id"])?.title || text("untitled", "Untitled");
  service
    .mail({
      to: account.email,
      subject: text("labelled", "%1: %2", [subject, title]),
      text: content,
    })
    .catch((error: unknown) => log.error("The mail about a table read was not sent", error));
}

function fail(service: Service, run: ReadThrough, reason: string): void {
  service.store.remove(":read-throughs", run.token);
  mail(service, run, (text) => [
    text("mails/table-read-failed", "Your table read could not be made"),
    `${text(`refusals/${reason}`, reason)}\n\n${text("mails/table-read-again", "You can export it again from the script.")}`,
  ]);
}

onStart((service) => {
  for (const run of service.store.find(":read-throughs", "status", "running"))
    fail(service, run, "The service was restarted while it was being made.");
});

async function* soundsOf(
  service: Service,
  run: ReadThrough,
  reading: Reading,
  paragraphs: readonly Paragraph[],
  leftOut: UnreadableText[],
) {
  const asker = { urgency: "background", accountId: run["account-id"] } as const;
  const pause = await inTurn(asker, () => service.speech.pause(0.2));
  for (const paragraph of paragraphs) {
    if (service.store.isClosed() || !allowedDraft(service, run["account-id"], run["draft-id"], "readonly"))
      throw new Refusal(404);
    const request = audioRequest(reading, paragraph);
    const order = { scriptId: run["script-id"], request, isDual: paragraph.kind === ":dual" };
    const id = await makeClip(service, { ...order, ...asker }).catch((error: unknown) => {
      if (error instanceof RefusedText) return refusedClip(service);
      if (error instanceof UnreadableText) return void leftOut.push(error);
      if (!(error instanceof SpeechFailure)) throw error;
      throw new SpeechFailure(`${error.message} It stopped at: "${request.text.slice(0, 80)}"`);
    });
    if (!id) continue;
    yield await readFile(soundFile(service, id));
    yield pause;
  }
  if (leftOut[0] && 2 * leftOut.length > paragraphs.length) throw leftOut[0];
}

async function record(
  service: Service,
  run: ReadThrough,
  reading: Reading,
  paragraphs: readonly Paragraph[],
): Promise<void> {
  const leftOut: UnreadableText[] = [];
  try {
    const sounds = soundsOf(service, run, reading, paragraphs, leftOut);
    await keepSound(service, run.token, run["script-id"], sounds);
    service.store.put(":read-throughs", run.token, { ...run, status: "done" });
    const link = `${service.url}/table_reads/${run.token}`;
    mail(service, run, (text) => {
      const parts = [text("mails/table-read-link", "Listen to it or download it here:"), link];
      if (leftOut[0]) {
        const reason = text(`refusals/${leftOut[0].message}`, leftOut[0].message);
        parts.push(text("mails/left-out", "Paragraphs left out: %1. %2", [leftOut.length, reason]));
      }
      return [text("mails/table-read-ready", "Your table read is ready"), parts.join("\n\n")];
    });
  } catch (error) {
    // The next start tells the writer.
    if (service.store.isClosed()) return;
    const message = reasonOf(error);
    fail(service, run, message);
    for (const window of service.connections.ofAccount(run["account-id"]))
      window.send(":notifications/show", {
        kind: ":error",
        title: "Your table read could not be made",
        message,
      });
  }
  announce(service, run);
}

takesLong(":table-read/read-through");
serveMessage(":table-read/read-through", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  try {
    const { draft, reading } = openReading(service, connection, fields);
    const runs = service.store.find(":read-throughs", "script-id", draft["script-id"]);
    if (runs.some(({ status }) => status === "running"))
      throw new SpeechFailure("An export of this script is already running.");
    const paragraphs = orderParagraphs(reading, null, [...new Set(askedIds(fields, 100_000))]);
    if (paragraphs.length === 0) throw new SpeechFailure("No readable paragraphs found. Check your settings");
    const token = randomBytes(20).toString("hex");
    const run = service.store.put(":read-throughs", token, {
      token,
      "script-id": draft["script-id"],
      "draft-id": draft.id,
      "account-id": connection.accountId,
      "inserted-at": new Date(),
      status: "running",
    });
    announce(service, run);
    service.store.afterCommit(() => void record(service, run, reading, paragraphs));
  } catch (error) {
    connection.send(":table-read/exports-changed", { error: reasonOf(error) });
  }
});
