import type { PathValues } from "@client/core/records/remote-data";
import type { ParagraphId } from "@model/document/rich-text";
import type { LabelKey, Voice } from "@model/table-read/voices";

export type Start = {
  readonly "read-id"?: string;
  readonly "start-from"?: ParagraphId;
  readonly "once?"?: boolean | undefined;
  /** The whole script as an export. */
  readonly mode?: ":read-through";
};

/** The paragraphs whose speakers need voices. Without `start` they only get them ahead of time. */
type Preparation = { readonly "paragraph-ids": readonly ParagraphId[]; readonly start?: Start };

export type ReadyAudio = {
  readonly "paragraph-id": ParagraphId;
  readonly "audio-id"?: string | undefined;
  readonly "refused?"?: boolean;
};

export type VoicePicker = {
  readonly "char-id": ParagraphId | null;
  readonly "voice-id": string | undefined;
  readonly "char-name": string;
};

type OfRead = { readonly "read-id"?: string | undefined };
type OfUrl = { readonly url?: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":table-read/toggle": {
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
      readonly "keep-sidebar?"?: boolean;
    };
    /** From the caret, unless a paragraph is named. */
    ":table-read/play-from": { readonly "paragraph-id"?: ParagraphId; readonly "once?"?: boolean };
    ":table-read/prepare-audios": Preparation;
    ":table-read/assign-voices": Preparation;
    ":table-read/start": Start;
    ":table-read/tell-language": null;
    /** A soft stop lets a read that is loading go on. */
    ":table-read/stop": { readonly "soft?"?: boolean };
    ":table-read/resume": null;
    ":table-read/set-current": { readonly "paragraph-id": ParagraphId | undefined };
    /** What follows the line that sounds is chosen anew. */
    ":table-read/settings-changed": null;
    /** Asks for the clips from the cursor on. */
    ":table-read/fill-buffer": null;
    ":table-read/audios-ready": OfRead & { readonly audios: readonly ReadyAudio[] };
    ":table-read/backend-rejected": OfRead & {
      readonly "paragraph-id": ParagraphId;
      readonly message: string;
      readonly "force?"?: boolean;
      /** Only this paragraph is left out. */
      readonly "goes-on?"?: boolean;
    };
    ":table-read.play/play": { readonly "next?"?: boolean; readonly "previous?"?: boolean };
    ":table-read.play/next-scene": { readonly "previous?"?: boolean };
    ":table-read.play/audio-url-loaded": OfUrl;
    /** Notes the failure at the paragraph, which is no step to be undone. */
    ":table-read.play/load-error": OfUrl & { readonly error?: string | null; readonly "undo?": true };
    ":table-read.play/audio-started": OfUrl;
    ":table-read.play/audio-ended": OfUrl;
    ":table-read.play/waited-too-long": { readonly "wait-id": string };

    ":table-read/review-voices": {
      readonly "auto-assigned-ids"?: readonly ParagraphId[];
      readonly "on-review-done": AppEvent;
      readonly "assignment-failed?"?: boolean;
    };
    ":table-read/review-voices-done": null;
    ":table-read/close-review": null;
    ":table-read/pick-voice": {
      readonly "char-id"?: ParagraphId | undefined;
      readonly "narrator?"?: boolean;
      /** A name that has no card yet. */
      readonly "missing?"?: boolean;
      readonly name?: string;
      readonly "close?"?: boolean;
    };
    ":table-read/set-voice": { readonly "voice-id": string };
    ":table-read/voices-listed": {
      readonly "result-v2"?: readonly Voice[];
      readonly "default-voice"?: Voice;
    };
    ":table-read/voices-failed": object;
    ":table-read/search": { readonly query: string };
    ":table-read/filter-label": { readonly key: LabelKey; readonly value: string | null };
    ":table-read/preview-voice": { readonly "preview-url": string };

    ":table-read/export": null;
    ":table-read/exports-changed": { readonly updates?: PathValues; readonly error?: string };
    ":table-read/play-export": { readonly token: string };
    ":table-read/toggle-export-modal": null;
    ":table-read/close-exports": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":table-read/list-voices": () => object;
  }
}

declare module "@client/ui/forms" {
  interface Forms {
    /** The panel as a modal, in a narrow window. */
    ":table-read/settings": { readonly "open?"?: boolean };
  }
}
