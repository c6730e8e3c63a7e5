import { sendToHost } from "@client/core/channels/host";
import { effect } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import type { Tagged } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

const exportMimeTypes = {
  ":pdf": "application/pdf",
  ":fdx": "application/octet-stream",
  ":fountain": "text/plain",
  ":plain-text": "text/plain",
  ":txt": "text/plain",
  ":csv": "text/csv",
  ":json": "application/json",
} as const;

export type BuiltFile = {
  /** Without the extension. */
  readonly title: string;
  readonly ext: string;
  readonly format: keyof typeof exportMimeTypes;
  /** Text, or the bytes of a PDF as the desktop host sends them. */
  readonly body: string | Tagged;
};

type SaveRequest = BuiltFile & { readonly filename: string; readonly "draft-id"?: DraftId | undefined };

declare module "@client/core/loop/events" {
  interface Events {
    /** Hands a file that was built in the window or by the desktop host to the writer. */
    ":scripts/save-body": Omit<BuiltFile, "body"> & {
      readonly body?: BuiltFile["body"];
      readonly reply?: string;
      /** Characters that no font has. */
      readonly missing?: readonly string[];
    };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "save-export"?: SaveRequest;
  }
}

type Texts = HandlerContext["text"];

/** What to say of characters that print as boxes. */
export function missingText(text: Texts, missing: readonly string[] | undefined): string | undefined {
  const boxes = missing?.slice(0, 12).join(" ");
  return (
    boxes &&
    text("export/missing-characters", "No font has these characters, so they print as boxes: %1", [boxes])
  );
}

export const warnings = (...messages: readonly (string | false | undefined)[]): readonly AppEvent[] =>
  messages.flatMap((message) =>
    message ? [event(":notifications/show", { kind: ":warn", message, "contact-support?": true })] : [],
  );

handle(":scripts/save-body", ({ state, text }, { title, ext, format, body, reply, missing }) => ({
  "save-export": {
    title,
    ext,
    format,
    filename: `${title}.${ext}`,
    "draft-id": state.edit?.draft?.id,
    body: reply ?? body ?? "",
  },
  dispatch: [...warnings(missingText(text, missing)), event(":scripts/finish-export")],
}));

function dataAddress(bytes: Uint8Array, type: string): string {
  const binary = Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
  return `data:${type};base64,${btoa(binary)}`;
}

effect("save-export", (request, system) => {
  const { window } = system.platform;
  if (window.desktopHost) return sendToHost(window, [":file/save", request]);
  const { body, format, filename } = request;
  const bytes =
    typeof body === "string"
      ? new TextEncoder().encode(body)
      : Uint8Array.from(atob(String(body.rep)), (letter) => letter.charCodeAt(0));
  const type = exportMimeTypes[format];
  const isIos = system[":environment-info"].platform === ":ios";
  const href = isIos ? dataAddress(bytes, type) : URL.createObjectURL(new Blob([bytes], { type }));
  Object.assign(window.document.createElement("a"), { href, download: filename }).click();
  if (!isIos) window.setTimeout(() => URL.revokeObjectURL(href), 60_000);
});
