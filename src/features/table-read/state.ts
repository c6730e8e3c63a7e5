import type { AppEvent } from "@client/core/loop/events";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { accountSetting } from "@client/core/state/account-settings";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Dict, getIn, type Path, type ValueSet } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { AudioRequest, Reading, Vocalized } from "@model/table-read/reading";
import { type LabelKey, type Narrator, providerOf, type Voice } from "@model/table-read/voices";

export type AudioItem = {
  readonly "paragraph-id": ParagraphId;
  readonly "audio-id": string;
  readonly url: string;
};

type Ids = ValueSet<ParagraphId>;

export type TableRead = {
  readonly "on?"?: boolean;
  readonly "once?"?: boolean;
  readonly "waiting-export?"?: boolean;
  readonly "play-status"?: ":loading" | ":playing" | ":stopped";
  readonly "loading-reason"?: string | null;
  /** The read whose voices are being settled; only it may start. */
  readonly "preparing-id"?: string | null;
  /** The read that has started. Answers for another one are dropped. */
  readonly "read-id"?: string;
  /** Names the present wait for a clip. */
  readonly "wait-id"?: string | null;
  readonly order?: readonly ParagraphId[];
  readonly cursor?: number;
  /** The paragraphs whose clips were asked for, each as it stood then. */
  readonly buffer?: Dict<ParagraphId, AudioRequest>;
  readonly items?: Dict<ParagraphId, AudioItem | null>;
  readonly "url-items"?: Dict<string, AudioItem>;
  readonly loaded?: Ids;
  readonly retried?: Ids;
  readonly errored?: Ids;
  readonly rejected?: Ids;
  /** The service makes no more clips for this read. */
  readonly "stopped?"?: boolean;
  readonly "current-id"?: ParagraphId | null;
  /** The last read went through to its end, which is this paragraph. */
  readonly "ended-at"?: ParagraphId | null;
  readonly "current-marks"?: Dict<ParagraphId, boolean>;
  readonly "review-voices?"?: boolean;
  readonly "auto-assigned-ids"?: readonly ParagraphId[];
  readonly "on-review-done"?: AppEvent;
  readonly "voice-assignment-failed?"?: boolean;
  readonly "base-voice-list"?: readonly Voice[];
  readonly "default-voice"?: Voice;
  readonly "voice-search"?: string;
  readonly "label-filters"?: { readonly [Key in LabelKey]?: string | null };
  readonly "export-modal-open?"?: boolean;
  /** Whoever listens was told that the voices don't know the script's language. */
  readonly "told-language?"?: boolean;
};

/** Kept with the account, for each script. */
export type ReadSettings = {
  readonly "no-autoplay-next?"?: boolean;
  readonly "playback-speed"?: number;
  readonly vocalized?: Vocalized;
  readonly provider?: unknown;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "table-read"?: TableRead | null;
  }
}

export const readPath = [":edit", ":table-read"] as const;
export const settingsPath = (scriptId: string | undefined): Path => [":scripts", scriptId ?? "", ":tts"];

export const tableRead = (state: State): TableRead => state.edit?.["table-read"] ?? {};

export const changes = (to: TableRead) => setKeysAt(readPath, to);

// Safe, both: only the panel writes them.
export const readSettings = (state: State) =>
  (accountSetting(state, settingsPath(editedScriptId(state))) ?? {}) as ReadSettings;
export const narratorOf = (script: unknown) => getIn(script, [":info", ":tts"]) as Narrator | undefined;

export const readingOf = (state: State): Reading => ({
  document: state.document,
  provider: providerOf(readSettings(state).provider ?? accountSetting(state, [":tts", ":provider"])),
  narrator: narratorOf(editedScript(state)),
});

/** A reader plays the clips that are there, and writes nothing. */
export const isListener = (state: State): boolean => Boolean(state.edit?.["readonly?"]);
