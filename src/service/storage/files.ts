import { createReadStream } from "node:fs";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { fileOnDisk } from "@service/requests/media";
import type { HttpAnswer, UploadedFile } from "@service/requests/registry";
import { refused } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { countFile } from "./allowance";
import { newId } from "./ids";

type Kind = "image/png" | "image/jpeg" | "image/gif" | "application/pdf" | "video/mp4";
type ImageSize = readonly [width: number, height: number];

const startsWith = (content: Buffer, ...bytes: readonly number[]): boolean =>
  bytes.every((byte, index) => content[index] === byte);

export const isVideo = (content: Buffer): boolean => content.toString("latin1", 4, 8) === "ftyp";

/** What a file is, told by its content; its name can say anything. */
function kindOf(content: Buffer): Kind | undefined {
  if (startsWith(content, 0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)) return "image/png";
  if (startsWith(content, 0xff, 0xd8, 0xff)) return "image/jpeg";
  if (/^GIF8[79]a/.test(content.toString("latin1", 0, 6))) return "image/gif";
  if (isVideo(content)) return "video/mp4";
  return content.toString("latin1", 0, 5) === "%PDF-" ? "application/pdf" : undefined;
}

function jpegSize(content: Buffer): ImageSize | undefined {
  for (let at = 2; at + 9 <= content.length && content[at] === 0xff; ) {
    const marker = content[at + 1]!;
    if (marker === 0xff) {
      at++;
      continue;
    }
    // Frame headers; C4, C8 and CC in their midst are tables.
    if (marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc)
      return [content.readUInt16BE(at + 7), content.readUInt16BE(at + 5)];
    at += 2 + content.readUInt16BE(at + 2);
  }
  return undefined;
}

function sizeInHead(content: Buffer): ImageSize | undefined {
  const kind = kindOf(content);
  if (kind === "image/png" && content.length >= 24)
    return [content.readUInt32BE(16), content.readUInt32BE(20)];
  if (kind === "image/gif" && content.length >= 10) return [content.readUInt16LE(6), content.readUInt16LE(8)];
  return kind === "image/jpeg" ? jpegSize(content) : undefined;
}

/** Width and height in pixels, from the head of the file. No page has a place for a picture without either. */
export function imageSize(content: Buffer): ImageSize | undefined {
  const size = sizeInHead(content);
  return size?.includes(0) ? undefined : size;
}

const folder = (service: Service): string => join(service.settings.dataDir, "files");
const isId = (id: string): boolean => /^[a-z0-9]{16,64}$/.test(id);

/** Keeps an uploaded image. Images are fetched without a login, so nobody must be able to guess their ids. */
export async function keepImage(
  service: Service,
  accountId: string,
  file: UploadedFile | undefined,
): Promise<{ readonly id: string; readonly size: ImageSize }> {
  const size = file && imageSize(file.content);
  if (!file || !size) throw refused("Only PNG, JPEG and GIF images can be used.");
  return { id: await keepFile(service, accountId, file.content), size };
}

/** A file that is there whole, as everything in the database is, also after a power cut; or not at all. */
export async function writeWhole(path: string, content: Uint8Array): Promise<void> {
  const part = `${path}.part`;
  try {
    await writeFile(part, content, { mode: 0o600, flush: true });
    await rename(part, path);
  } catch (error) {
    // A part of it would keep a full disk full.
    await rm(part, { force: true });
    throw error;
  }
}

/** Writes a file that is named by its id, and counts it for the account. */
export async function writeCounted(
  service: Service,
  accountId: string,
  path: string,
  content: Uint8Array,
): Promise<void> {
  const id = basename(path);
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  countFile(service, accountId, id, content.length);
  try {
    await writeWhole(path, content);
  } catch (error) {
    if (!service.store.isClosed()) service.store.remove(":kept-files", id);
    throw error;
  }
}

/** For content that its caller has checked. Gives its id. */
export async function keepFile(service: Service, accountId: string, content: Buffer): Promise<string> {
  const id = newId() + newId();
  await writeCounted(service, accountId, join(folder(service), id), content);
  return id;
}

export async function removeFile(service: Service, id: string | null | undefined): Promise<void> {
  if (!id || !isId(id)) return;
  await rm(join(folder(service), id), { force: true });
  if (!service.store.isClosed()) service.store.remove(":kept-files", id);
}

export const readKeptFile = async (dataDir: string, id: string): Promise<Buffer | undefined> =>
  isId(id) ? readFile(join(dataDir, "files", id)).catch(() => undefined) : undefined;

/** Enough to tell what a file is. */
const HEAD_BYTES = 16;

async function headOf(path: string): Promise<Buffer> {
  const pieces: Buffer[] = [];
  for await (const piece of createReadStream(path, { end: HEAD_BYTES - 1 })) pieces.push(piece as Buffer);
  return Buffer.concat(pieces);
}

export async function sendFile(service: Service, id: string): Promise<HttpAnswer> {
  const path = join(folder(service), id);
  const found = isId(id) ? await fileOnDisk(path) : undefined;
  const type = found && kindOf(await headOf(path));
  if (!type) return { status: 404, body: {} };
  return {
    ...found,
    headers: {
      "content-type": type,
      // The policy below lets no player run.
      ...(type === "video/mp4" && { "content-disposition": 'attachment; filename="video.mp4"' }),
      "content-security-policy": "default-src 'none'; sandbox",
      "cache-control": "private, max-age=31536000, immutable",
    },
  };
}
