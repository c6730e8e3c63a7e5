import { stat } from "node:fs/promises";
import type { HttpAnswer, HttpRequest } from "./registry";
import { notFound } from "./request-checks";

/** First and last byte. Without an answer to ranges a player can't seek. */
function rangeOf(header: string | undefined, size: number): readonly [number, number] | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (from) return [Number(from), Math.min(to ? Number(to) : size, size - 1)];
  return to ? [Math.max(0, size - Number(to)), size - 1] : undefined;
}

/** A file from the disk, sent as it is read: its readers may be many and slow. Nothing when there is none. */
export async function fileOnDisk(path: string): Promise<Pick<HttpAnswer, "part" | "file"> | undefined> {
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) return undefined;
  return found.size > 0 ? { part: { path, start: 0, end: found.size - 1 } } : { file: Buffer.alloc(0) };
}

/** A sound or a video, or the part of it that the player asks for. */
export async function mediaAnswer(
  { range: asked }: HttpRequest,
  path: string,
  headers: HttpAnswer["headers"],
): Promise<HttpAnswer> {
  const size = (await stat(path).catch(() => undefined))?.size;
  if (!size) throw notFound();
  const range = rangeOf(asked, size);
  const [start, end] = range ?? [0, size - 1];
  if (start > end) return { status: 416, headers: { "content-range": `bytes */${size}` } };
  return {
    status: range ? 206 : 200,
    part: { path, start, end },
    headers: {
      "accept-ranges": "bytes",
      "cache-control": "private, max-age=3600",
      ...(range && { "content-range": `bytes ${start}-${end}/${size}` }),
      ...headers,
    },
  };
}
