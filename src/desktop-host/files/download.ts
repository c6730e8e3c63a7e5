import { writeFile } from "node:fs/promises";
import { replaceFileSlowly } from "./replace-file";

const SILENCE_MS = 60_000;

type Options = {
  readonly onProgress?: (bytes: number, total: number | undefined) => void;
  readonly redirect?: "error" | "follow";
};

/** Fetches an address into a file. The file appears, or is replaced, only when all has come. */
export async function download(
  address: string,
  path: string,
  { onProgress, redirect = "error" }: Options = {},
): Promise<void> {
  const silence = new AbortController();
  const startTimer = () =>
    setTimeout(() => silence.abort(new Error("Nothing more came of the download")), SILENCE_MS);
  let timer = startTimer();
  async function* heard(chunks: AsyncIterable<Uint8Array>, total: number | undefined) {
    let bytes = 0;
    for await (const chunk of chunks) {
      clearTimeout(timer);
      timer = startTimer();
      bytes += chunk.length;
      onProgress?.(bytes, total);
      yield chunk;
    }
  }
  try {
    const response = await fetch(address, { redirect, signal: silence.signal });
    const { body, headers } = response;
    if (!response.ok || !body) throw new Error(`The download was answered with ${response.status}`);
    const total = Number(headers.get("content-length")) || undefined;
    await replaceFileSlowly(path, (file) => writeFile(file, heard(body, total)));
  } finally {
    clearTimeout(timer);
  }
}
