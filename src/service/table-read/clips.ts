// Clips are files under ids that nobody can guess, since a player fetches them without a login.
import { createHmac } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { AudioRequest } from "@model/table-read/reading";
import { onForget } from "@service/accounts/forgetting";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { loadKey } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";
import type { Speech, Utterance } from "./speech";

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
  const file = soundFile(service, id);
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  try {
    await writeFile(`${file}.part`, parts, { mode: 0o600 });
    if (scriptId) service.store.put(":sound-files", id, { id, "script-id": scriptId });
    await rename(`${file}.part`, file);
  } finally {
    await rm(`${file}.part`, { force: true });
  }
}

const waiting = { live: [] as (() => void)[], background: [] as (() => void)[] };
let isBusy = false;

type Urgency = keyof typeof waiting;

/** One clip at a time, and what somebody waits to hear goes first. */
export async function inTurn<Result>(urgency: Urgency, work: () => Promise<Result>): Promise<Result> {
  if (isBusy) await new Promise<void>((resolve) => waiting[urgency].push(resolve));
  isBusy = true;
  try {
    return await work();
  } finally {
    const next = waiting.live.shift() ?? waiting.background.shift();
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

type ClipOrder = {
  readonly scriptId: string | null;
  readonly request: AudioRequest;
  readonly isDual?: boolean;
  readonly urgency: Urgency;
};

export function audioIdOf(service: Service, order: ClipOrder): string {
  const { speech } = service;
  const utterances = utterancesOf(speech, order.request, Boolean(order.isDual));
  return createHmac("sha256", loadKey(service.settings.dataDir))
    .update(JSON.stringify(["clip", order.scriptId, speech.name, utterances]))
    .digest("hex")
    .slice(0, 40);
}

/** Gives the id of the clip, which is made unless it is there. */
export async function makeClip(service: Service, order: ClipOrder): Promise<string> {
  const { speech } = service;
  const id = audioIdOf(service, order);
  const isThere = () => existsSync(soundFile(service, id));
  if (isThere()) return id;
  await inTurn(order.urgency, async () => {
    if (isThere()) return;
    const parts: Uint8Array[] = [];
    for (const utterance of utterancesOf(speech, order.request, Boolean(order.isDual)))
      parts.push(await (/[\p{L}\p{N}]/u.test(utterance.text) ? speech.speak(utterance) : speech.pause(0.5)));
    await keepSound(service, id, order.scriptId, parts);
  });
  return id;
}
