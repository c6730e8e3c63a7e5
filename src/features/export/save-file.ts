import { sendToHost } from "@client/core/channels/host";
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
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
  /** Bytes for a PDF, else text. */
  readonly body: string | ArrayLike<number>;
};

type SaveRequest = BuiltFile & { readonly filename: string; readonly "draft-id"?: DraftId | undefined };

declare module "@client/core/loop/events" {
  interface Events {
    /** Hands a file that was built in the window or by the desktop host to the writer. */
    ":scripts/save-body": Omit<BuiltFile, "body"> & {
      readonly body?: BuiltFile["body"];
      readonly reply?: string;
    };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "save-export"?: SaveRequest;
  }
}

handle(":scripts/save-body", ({ state }, { title, ext, format, body, reply }) => ({
  "save-export": {
    title,
    ext,
    format,
    filename: `${title}.${ext}`,
    "draft-id": state.edit?.draft?.id,
    body: reply ?? body ?? "",
  },
  dispatch: [event(":scripts/finish-export")],
}));

function dataAddress(bytes: Uint8Array, type: string): string {
  const binary = Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
  return `data:${type};base64,${btoa(binary)}`;
}

effect("save-export", (request, system) => {
  const { window } = system.platform;
  if (window.desktopHost) return sendToHost(window, [":file/save", request]);
  const { body, format, filename } = request;
  const bytes = typeof body === "string" ? new TextEncoder().encode(body) : Uint8Array.from(body);
  const type = exportMimeTypes[format];
  const isIos = system[":environment-info"].platform === ":ios";
  const href = isIos ? dataAddress(bytes, type) : URL.createObjectURL(new Blob([bytes], { type }));
  Object.assign(window.document.createElement("a"), { href, download: filename }).click();
  if (!isIos) window.setTimeout(() => URL.revokeObjectURL(href), 60_000);
});
