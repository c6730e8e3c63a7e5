import { heavyJob } from "@engines/jobs/heavy-job";
import type { Voice } from "@model/table-read/voices";
import { logFailure } from "@service/outside/failures";
import { limitedBody } from "@service/outside/limited-body";
import type soundJob from "./sound.job";
import type { Quality } from "./sound.job";

export type SpeechSettings = {
  readonly url: string;
  readonly model: string;
  readonly key: string | undefined;
  /** Each a name, or a name and a gender: "nova:female". The first narrates. */
  readonly voices: readonly string[];
};

export type Utterance = { readonly text: string; readonly voiceId: string; readonly manner: string | null };

/** Everything comes as MP3 of one quality. */
export interface Speech {
  /** Part of every clip's id. */
  readonly name: string;
  /** The first is the default. */
  readonly voices: readonly [Voice, ...Voice[]];
  speak(utterance: Utterance): Promise<Uint8Array>;
  pause(seconds: number): Promise<Uint8Array>;
}

/** Its message is for the writer. */
export class SpeechFailure extends Error {}

/** The engine doesn't know the language. The rest can still be heard. */
export class UnreadableText extends SpeechFailure {}

/** The provider won't read this text in any voice. */
export class RefusedText extends SpeechFailure {}

const sound = heavyJob<typeof soundJob>("service/table-read/sound", { seconds: 60, megabytes: 512 });

const voiceOf = (id: string, name: string, labels: Voice["labels"]): Voice => ({
  "voice-id": id,
  name,
  labels,
  "preview-url": `/table-reads/samples/${encodeURIComponent(id)}.mp3`,
});

/** Different speakers come first, so that a small cast is easy to tell apart. */
const builtIn = [
  ["rms", "Robert", "rms", 1, "male", "american"],
  ["slt", "Sally", "slt", 1, "female", "american"],
  ["awb", "Angus", "awb", 1, "male", "scottish"],
  ["kal16", "Kevin", "kal16", 1, "male", "american"],
  ["slt-high", "Sally, higher", "slt", 1.25, "female", "american"],
  ["awb-low", "Angus, lower", "awb", 0.8, "male", "scottish"],
  ["kal16-high", "Kevin, higher", "kal16", 1.25, "male", "american"],
  ["slt-low", "Sally, lower", "slt", 0.82, "female", "american"],
  ["awb-high", "Angus, higher", "awb", 1.25, "male", "scottish"],
  ["kal16-low", "Kevin, lower", "kal16", 0.8, "male", "american"],
] as const;

const builtInVoice = ([id, name, , , gender, accent]: (typeof builtIn)[number]): Voice =>
  voiceOf(id, name, { gender, accent, use_case: id === "rms" ? "narration" : "characters" });

/** The engine knows only ASCII, and would spell out some words in capitals. */
const plainEnglish = (text: string): string =>
  text
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .replace(/[‘’]/g, "'")
    .replace(/[—–]/g, ", ")
    .replace(/[^ -~]/g, " ")
    .replace(/\b[A-Z]{4,}\b/g, (word) => word.toLowerCase());

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;
const telephone: Quality = { rate: 16000, bitrate: 32 };

const builtInSpeech: Speech = {
  name: "built-in",
  voices: [builtInVoice(builtIn[0]), ...builtIn.slice(1).map(builtInVoice)],
  pause: (seconds) => sound({ ...telephone, seconds }),
  async speak({ text, voiceId }) {
    if (2 * count(text, /\p{Script=Latin}/gu) < count(text, /\p{L}/gu))
      throw new UnreadableText("The built-in voices read English only.");
    const [, , speaker, pitch] = builtIn.find(([id]) => id === voiceId) ?? builtIn[0];
    return sound({ ...telephone, text: plainEnglish(text), speaker, pitch });
  },
};

const WHO = "The speech service";
const MOST_WAV_BYTES = 64 * 1024 * 1024;

async function fetchSpeech({ url, model, key }: SpeechSettings, utterance: Utterance): Promise<Uint8Array> {
  const { text: input, voiceId: voice, manner } = utterance;
  const response = await fetch(`${url}/audio/speech`, {
    method: "POST",
    redirect: "error",
    signal: AbortSignal.timeout(60_000),
    headers: { "content-type": "application/json", ...(key && { authorization: `Bearer ${key}` }) },
    body: JSON.stringify({
      model,
      voice,
      input,
      response_format: "wav",
      ...(manner && { instructions: manner }),
    }),
  });
  const body = await limitedBody(response, MOST_WAV_BYTES);
  if (response.ok && body) return body;
  if (response.status === 400 && /content.policy|moderation/i.test(String(body))) throw new RefusedText();
  logFailure(WHO, url, response);
  throw new SpeechFailure("The speech service refused the request.");
}

/** A server that speaks the common "/audio/speech" protocol. */
function hostedSpeech(settings: SpeechSettings): Speech {
  const quality: Quality = { rate: 24000, bitrate: 64 };
  const named = (entry: string): Voice => {
    const [id = "", gender] = entry.split(":");
    return voiceOf(id, id, gender ? { gender } : {});
  };
  const [first = "", ...others] = settings.voices;
  return {
    name: `${settings.url} ${settings.model}`,
    voices: [named(first), ...others.map(named)],
    pause: (seconds) => sound({ ...quality, seconds }),
    async speak(utterance) {
      const wav = await fetchSpeech(settings, utterance).catch((error: unknown) => {
        if (error instanceof SpeechFailure) throw error;
        logFailure(WHO, settings.url, error);
        throw new SpeechFailure("The speech service could not be reached.");
      });
      return sound({ ...quality, wav });
    },
  };
}

export const openSpeech = (settings: SpeechSettings | undefined): Speech =>
  settings ? hostedSpeech(settings) : builtInSpeech;
