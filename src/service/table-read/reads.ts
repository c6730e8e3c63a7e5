import { getIn, indexBy, isKeyword, isRecord, isUuid, values } from "@model/data";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { setFieldOps } from "@model/outline/cards";
import { assistantAccountId } from "@model/product/assistant";
import {
  type AudioRecord,
  audioRecordsOf,
  audioRequest,
  characterCards,
  type Reading,
  voicesOfCard,
} from "@model/table-read/reading";
import { toldGenders } from "@model/table-read/told-gender";
import { chooseVoice, type Narrator, narratorKey, providerOf, voiceKey } from "@model/table-read/voices";
import { writtenDraft } from "@service/drafts/head-edits";
import { publish } from "@service/drafts/publishing";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { tellFacts } from "@service/requests/facts";
import { hourlyLimit } from "@service/requests/limits";
import { onDisconnect, serveAction, serveMessage, takesLong } from "@service/requests/registry";
import { type Fields, fieldsOf, notFound, optionalId, Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { audioIdOf, inTurn, makeClip } from "./clips";
import { RefusedText, SpeechFailure, UnreadableText } from "./speech";

/** The draft as it stands now; throws when the window may not write in it. */
export function openReading(service: Service, connection: Connection, fields: Fields) {
  const draft = writtenDraft(service, connection, fields["topic"]);
  const narrator = getIn(service.store.get(":scripts", draft["script-id"]), [":info", ":tts"]);
  const reading: Reading = {
    document: service.documents.head(draft.id).document,
    provider: providerOf(fields["provider"]),
    // Safe: an id that is none of a voice reads with the default.
    narrator: narrator as Narrator | undefined,
  };
  return { draft, reading };
}

export function askedIds(fields: Fields, most: number): readonly ParagraphId[] {
  const ids = fields["paragraph-ids"];
  if (!Array.isArray(ids) || ids.length > most || !ids.every(isUuid)) throw notFound();
  return ids;
}

export function reasonOf(error: unknown): string {
  if (error instanceof SpeechFailure) return error.message;
  if (error instanceof Refusal) return "You can't have this draft read.";
  log.error("A clip could not be made", error);
  return "The audio could not be made.";
}

tellFacts(({ speech }) => ({ "english-voices?": speech.name === "built-in" }));

const byAssistant = { account: assistantAccountId, "envelope-id": null };

serveAction(":table-read/list-voices", ({ speech, account }) => {
  // The engine takes seconds to start, which the writer would otherwise wait after pressing play.
  const warmUp = () =>
    speech.name === "built-in" ? speech.speak({ text: "a", voiceId: "", manner: null }) : speech.pause(0.1);
  inTurn({ urgency: "background", accountId: account.id }, warmUp).catch(reasonOf);
  const [first] = speech.voices;
  return { then: { "result-v2": speech.voices, "default-voice": first, "default-voice-murf": first } };
});

function assignVoices(service: Service, connection: Connection, fields: Fields): void {
  const { draft, reading } = openReading(service, connection, fields);
  const { voices } = service.speech;
  const key = voiceKey(reading.provider);
  const given = fields["characters"];
  const asked = new Set((Array.isArray(given) ? given : []).map((card) => isRecord(card) && card["id"]));
  const cards = characterCards(reading);
  const used = cards.flatMap((card) => voicesOfCard(card)?.[key] ?? []);
  const narratorId = reading.narrator?.[narratorKey(reading.provider)] ?? voices[0]["voice-id"];
  const toldGender = toldGenders(reading);
  const ops = cards
    .filter((card) => asked.has(card.id) && !voicesOfCard(card)?.[key])
    .flatMap((card) => {
      const voiceId = chooseVoice(voices, card.gender ?? toldGender(card), used, narratorId)["voice-id"];
      used.push(voiceId);
      return setFieldOps(card, [":tts", `:${key}`], voiceId);
    });
  if (ops.length > 0) publish(service, draft.id, { ...byAssistant, ops: doneEverywhere(ops) });
}

takesLong(":table-read/assign-voices");
serveMessage(":table-read/assign-voices", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  // The event goes back to the window that wrote it, and to no other.
  const answer = (event: unknown) => {
    if (Array.isArray(event) && isKeyword(event[0])) connection.send(event[0], event[1]);
  };
  try {
    assignVoices(service, connection, fields);
    answer(fields["then"]);
  } catch (error) {
    reasonOf(error);
    answer(fields["on-error"]);
  }
});

const KEPT_RECORDS = 3;

function recordOps(paragraph: Paragraph | undefined, record: AudioRecord) {
  const older = [...values(audioRecordsOf(paragraph))]
    .filter((each) => each?.["audio-id"] && each["audio-id"] !== record["audio-id"])
    .sort((a, b) => Number(b["made-at"] ?? 0) - Number(a["made-at"] ?? 0));
  const kept = [record, ...older].slice(0, KEPT_RECORDS);
  return setFieldOps(
    paragraph,
    ":tts",
    indexBy((each) => each["audio-id"], kept),
  );
}

const mayHaveClip = hourlyLimit(5000);

async function generate(service: Service, connection: Connection, fields: Fields, id: ParagraphId) {
  const { draft, reading } = openReading(service, connection, fields);
  const paragraph = paragraphById(reading, id);
  // A co-writer has removed it: the answer names no audio.
  if (!paragraph?.kind || paragraph.kind.startsWith(":outline/")) return { "paragraph-id": id };
  if (!mayHaveClip(connection.accountId))
    throw new SpeechFailure("Much was read this hour. Please try again later.");
  const request = audioRequest(reading, paragraph);
  const order = {
    scriptId: draft["script-id"],
    request,
    isDual: paragraph.kind === ":dual",
    urgency: "live",
    accountId: connection.accountId,
  } as const;
  const isRefused = await makeClip(service, order).then(
    () => false,
    (error: unknown) => error instanceof RefusedText || Promise.reject(error),
  );
  const record: AudioRecord = {
    ...request,
    "audio-id": audioIdOf(service, order),
    "made-at": new Date(),
    ...(isRefused && { "usage-policy-error?": true }),
  };
  if (service.store.isClosed()) return { "paragraph-id": id };
  service.store.transaction(() => {
    const ops = recordOps(paragraphById(openReading(service, connection, fields).reading, id), record);
    if (ops.length > 0) publish(service, draft.id, { ...byAssistant, ops: doneEverywhere(ops) });
  });
  return { "paragraph-id": id, "audio-id": record["audio-id"], "refused?": isRefused };
}

type Read = {
  readonly id: string | undefined;
  done: Promise<void>;
  /** Lines in another language, one after the other. */
  unreadable: number;
};

/** A window's requests are answered in their order, until it starts another read or goes. */
const reads = new Map<Connection, Read>();

/** After so many lines in a row there is nothing to be heard here. */
const MOST_UNREADABLE = 5;

onDisconnect((_, connection) => void reads.delete(connection));

serveMessage(":table-read/generate", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const readId = optionalId(fields, "read-id");
  const known = reads.get(connection);
  const read = known && known.id === readId ? known : { id: readId, done: Promise.resolve(), unreadable: 0 };
  reads.set(connection, read);
  const tell = (event: `:${string}`, told: object) => {
    if (!service.store.isClosed()) connection.send(event, { ...told, "read-id": readId });
  };
  for (const id of askedIds(fields, 100)) {
    read.done = read.done.then(async () => {
      if (reads.get(connection) !== read || service.store.isClosed()) return;
      try {
        const audio = await generate(service, connection, fields, id);
        read.unreadable = 0;
        tell(":table-read/audios-ready", { "paragraph-ids": [id], audios: [audio] });
      } catch (error) {
        if (service.store.isClosed()) return;
        if (error instanceof UnreadableText) read.unreadable++;
        tell(":table-read/backend-rejected", {
          "paragraph-id": id,
          message: reasonOf(error),
          "force?": error instanceof Refusal,
          "goes-on?": error instanceof UnreadableText && read.unreadable < MOST_UNREADABLE,
        });
      }
    });
  }
});
