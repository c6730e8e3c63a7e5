declare module "@model/product/service-facts" {
  interface ServiceFacts {
    /** The voices know no other language. */
    readonly "english-voices?"?: boolean;
  }
}

/** Stored names only: both lead to the engine that the service has. */
export type VoiceProvider = ":eleven-labs" | ":murf";

export type CardVoices = { readonly "voice-id"?: string | null; readonly "murf-voice-id"?: string | null };

/** What a script's info holds under `tts`. */
export type Narrator = {
  readonly "narrator-voice-id"?: string | null;
  readonly "narrator-murf-voice-id"?: string | null;
};

export type LabelKey = "gender" | "accent" | "age" | "use_case";

export type Voice = {
  readonly "voice-id": string;
  readonly name: string;
  readonly description?: string;
  /** A path of the service. */
  readonly "preview-url": string;
  readonly labels: { readonly [Key in LabelKey]?: string };
};

export type TableReadExports = {
  readonly exports?: readonly { readonly token: string; readonly "inserted-at": Date }[];
  readonly "running?"?: boolean;
};

export const providerOf = (stored: unknown): VoiceProvider => (stored === ":murf" ? ":murf" : ":eleven-labs");

export const voiceKey = (provider: VoiceProvider) => (provider === ":murf" ? "murf-voice-id" : "voice-id");

export const narratorKey = (provider: VoiceProvider) => `narrator-${voiceKey(provider)}` as const;

/** The least used voice of that gender; the narrator's only when there is no other. */
export function chooseVoice(
  voices: readonly Voice[],
  gender: string | null | undefined,
  used: readonly string[],
  narratorId: string,
): Voice {
  const others = voices.filter((voice) => voice["voice-id"] !== narratorId);
  const fitting = others.filter(({ labels }) => `:${labels.gender}` === gender);
  const offered = [fitting, others].find((list) => list.length > 0) ?? voices;
  const uses = (voice: Voice) => used.filter((id) => id === voice["voice-id"]).length;
  return offered.reduce((least, voice) => (uses(voice) < uses(least) ? voice : least));
}
