// Clips are files under ids that nobody can guess, since a player fetches them without a login.
import { createHmac } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fairQueue } from "@engines/jobs/fair-queue";
import type { AudioRequest } from "@model/table-read/reading";
import { onForget } from "@service/accounts/forgetting";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { hasRoomOnDisk } from "@service/storage/allowance";
import { newId } from "@service/storage/ids";
import { loadKey } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";
import { type Speech, SpeechFailure, type Utterance } from "./speech";

declare module "@service/storage/store" {
  interface Records {
    /** Ties the file of this id to its script, with which it goes. */
    ":sound-files": { readonly id: string; readonly "script-id": string };
  }
}

recordKind(":sound-files", ["script-id"]);

export const soundFile = ({ settings }: Service, id: string): string =>
  join(settings.dataDir, "table-reads", `${id}.mp3`);

onForget(":scripts", (service, scriptId) => {
  const files = service.store
    .find(":sound-files", "script-id", scriptId)
    .map(({ id }) => soundFile(service, id));
  service.store.removeAll(":sound-files", "script-id", scriptId);
  service.store.afterCommit(() => {
    for (const file of files)
      rm(file, { force: true }).catch((error: unknown) => log.error("A clip stays", error));
  });
});

/** Without a script it stays for good. */
export async function keepSound(
  service: Service,
  id: string,
  scriptId: string | null,
  parts: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): Promise<void> {
  if (!hasRoomOnDisk(service)) throw new SpeechFailure("The service has no room left for sounds.");
  const file = soundFile(service, id);
  const part = `${file}.${newId()}.part`;
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  try {
    await writeFile(part, parts, { mode: 0o600 });
    if (scriptId) service.store.put(":sound-files", id, { id, "script-id": scriptId });
    await rename(part, file);
  } finally {
    await rm(part, { force: true });
  }
}

const waiting = { live: fairQueue<() => void>(), background: fairQueue<() => void>() };
let isBusy = false;

/** Who waits for a sound, and whether to hear it now. Fixed ones are nobody's. */
export type Asker = { readonly urgency: keyof typeof waiting; readonly accountId?: string };

/** One sound at a time. What somebody waits to hear goes first, and accounts take turns. */
export async function inTurn<Result>(
  { urgency, accountId = "" }: Asker,
  work: () => Promise<Result>,
): Promise<Result> {
  if (isBusy) await new Promise<void>((resolve) => waiting[urgency].add(accountId, resolve));
  isBusy = true;
  try {
    return await work();
  } finally {
    const next = waiting.live.next() ?? waiting.background.next();
    if (next) next();
    else isBusy = false;
  }
}

/** Hosted engines take no more at a time. */
const MOST_CHARACTERS = 4000;

/** Cut at sentences, else at words. */
export function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > MOST_CHARACTERS) {
    const head = rest.slice(0, MOST_CHARACTERS);
    const end = (/^[\s\S]*[.!?]\s/.exec(head) ?? /^[\s\S]*\s/.exec(head))?.[0].length ?? head.length;
    pieces.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return [...pieces, rest];
}

/** An unknown voice reads with the default. */
function utterancesOf({ voices }: Speech, request: AudioRequest, isDual: boolean): readonly Utterance[] {
  const voiceIds = [request["voice-id"] ?? request["murf-voice-id"], request["right-voice-id"]];
  return (isDual ? request.text.split("\n") : [request.text]).flatMap((speech, side) => {
    const voiceId = (voices.find((voice) => voice["voice-id"] === voiceIds[side]) ?? voices[0])["voice-id"];
    return piecesOf(speech).map((text) => ({ text, voiceId, manner: request.parens }));
  });
}

type ClipOrder = Asker & {
  readonly scriptId: string | null;
  readonly request: AudioRequest;
  readonly isDual?: boolean;
};

export function audioIdOf(service: Service, order: ClipOrder): string {
  const { speech } = service;
  const utterances = utterancesOf(speech, order.request, Boolean(order.isDual));
  return createHmac("sha256", loadKey(service.settings.dataDir))
    .update(JSON.stringify(["clip", order.scriptId, speech.name, utterances]))
    .digest("hex")
    .slice(0, 40);
}

/** A long paragraph gives the turn back after each piece. */
async function* soundsOf({ speech }: Service, order: ClipOrder): AsyncGenerator<Uint8Array> {
  for (const utterance of utterancesOf(speech, order.request, Boolean(order.isDual)))
    yield await inTurn(order, () =>
      /[\p{L}\p{N}]/u.test(utterance.text) ? speech.speak(utterance) : speech.pause(0.5),
    );
}

const making = new Map<string, Promise<void>>();

/** Gives the id of the clip, which is made unless it is there. */
export async function makeClip(service: Service, order: ClipOrder): Promise<string> {
  const id = audioIdOf(service, order);
  if (existsSync(soundFile(service, id))) return id;
  // Whoever waits to hear it doesn't wait for an export's turn.
  const key = `${order.urgency} ${soundFile(service, id)}`;
  const known = making.get(key);
  const made = known ?? keepSound(service, id, order.scriptId, soundsOf(service, order));
  if (!known) making.set(key, made);
  try {
    await made;
  } finally {
    making.delete(key);
  }
  return id;
}
