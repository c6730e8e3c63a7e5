import type { IncomingMessage } from "node:http";
import type { UploadedFile } from "./registry";
import { Refusal } from "./request-checks";

type Body = { readonly params: unknown; readonly file: UploadedFile | undefined };

/** A sender who is silent for so long has lost the line. What has come would take the room of others for hours. */
const SILENT_MS = 60_000;

/** `count` hears of each piece as it comes. */
export async function receiveBody(
  request: IncomingMessage,
  limit: number,
  count: (bytes: number) => void = () => {},
): Promise<readonly Buffer[]> {
  if (Number(request.headers["content-length"]) > limit) throw new Refusal(413, { error: "Too large" });
  const chunks: Buffer[] = [];
  let size = 0;
  request.setTimeout(SILENT_MS, () => request.destroy());
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    count(chunk.length);
    if (size > limit) throw new Refusal(413, { error: "Too large" });
    chunks.push(chunk);
  }
  request.setTimeout(0);
  return chunks;
}

/** Our pages send a file with its parameters, and forms of a few fields. */
const MOST_PARTS = 10;
const MOST_FORM_BYTES = 64 * 1024;
/** The standard's own. A longer one that nearly stands everywhere in a body would be looked for without end. */
const LONGEST_BOUNDARY = 70;
/** Of a part: its names and its type. */
const MOST_HEAD_BYTES = 8 * 1024;

export const isUpload = (type: string): boolean => type.startsWith("multipart/form-data");

type Part = { readonly name: string; readonly filename: string | undefined; readonly content: Buffer };

/** As browsers write it: in UTF-8, with percent signs for what would end it. */
const quotedIn = (head: string, name: string): string | undefined =>
  new RegExp(`[;\\s]${name}="([^"]*)"`, "i")
    .exec(head)?.[1]
    ?.replace(/%(0A|0D|22)/gi, (code) => decodeURIComponent(code));

function partsOf(body: Buffer, type: string): Part[] {
  const [, quoted, plain] = /;\s*boundary=(?:"([^"]+)"|([^;\s]+))/i.exec(type) ?? [];
  const boundary = quoted ?? plain ?? "";
  const malformed = () => new Refusal(400, { error: "Malformed upload" });
  if (boundary === "" || boundary.length > LONGEST_BOUNDARY) throw malformed();
  const mark = `--${boundary}`;
  const parts: Part[] = [];
  let at = body.indexOf(mark) + mark.length;
  if (at < mark.length) throw malformed();
  while (body.toString("latin1", at, at + 2) !== "--") {
    const headLength = body.subarray(at, at + MOST_HEAD_BYTES).indexOf("\r\n\r\n");
    const headEnd = at + headLength;
    const end = headLength < 0 ? -1 : body.indexOf(`\r\n${mark}`, headEnd + 2);
    if (end < 0 || parts.length === MOST_PARTS) throw malformed();
    const head = body.toString("utf8", at, headEnd);
    const content = body.subarray(headEnd + 4, end);
    parts.push({ name: quotedIn(head, "name") ?? "", filename: quotedIn(head, "filename"), content });
    at = end + 2 + mark.length;
  }
  return parts;
}

/** `read` gets the parameters as they were written. */
export async function readBody(
  chunks: readonly Buffer[],
  type: string,
  read: (text: string) => Promise<unknown>,
): Promise<Body> {
  const body = Buffer.concat(chunks);
  if (isUpload(type)) {
    const parts = partsOf(body, type);
    const file = parts.find(({ name, filename }) => name === "file" && filename !== undefined);
    const params = parts.find(({ name }) => name === "body-params")?.content.toString("utf8");
    return {
      params: params ? await read(params) : {},
      file: file && { name: file.filename!, content: file.content },
    };
  }
  if (type.startsWith("application/x-www-form-urlencoded")) {
    if (body.length > MOST_FORM_BYTES) throw new Refusal(413, { error: "Too large" });
    return { params: Object.fromEntries(new URLSearchParams(body.toString("utf8"))), file: undefined };
  }
  return {
    params: body.length === 0 ? {} : await read(body.toString("utf8")),
    file: undefined,
  };
}
