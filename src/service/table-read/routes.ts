import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { buffer } from "node:stream/consumers";
import { REFUSED_CLIP_PATH } from "@model/table-read/reading";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";
import { notFound } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { makeClip, soundFile } from "./clips";

/** First and last byte. Without an answer to ranges a player can't seek. */
function rangeOf(header: string | undefined, size: number): readonly [number, number] | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (from) return [Number(from), Math.min(to ? Number(to) : size, size - 1)];
  return to ? [Math.max(0, size - Number(to)), size - 1] : undefined;
}

async function soundAnswer(
  request: HttpRequest,
  id: string,
  more: HttpAnswer["headers"] = {},
): Promise<HttpAnswer> {
  const file = soundFile(request, id);
  const size = /^[0-9a-f]{40}$/.test(id) && (await stat(file).catch(() => undefined))?.size;
  if (!size) throw notFound();
  const range = rangeOf(request.range, size);
  const [start, end] = range ?? [0, size - 1];
  if (start > end) return { status: 416, headers: { "content-range": `bytes */${size}` } };
  return {
    status: range ? 206 : 200,
    file: await buffer(createReadStream(file, { start, end })),
    headers: {
      "content-type": "audio/mpeg",
      "accept-ranges": "bytes",
      "cache-control": "private, max-age=3600",
      ...(range && { "content-range": `bytes ${start}-${end}/${size}` }),
      ...more,
    },
  };
}

const fixedClip = (service: Service, text: string, voiceId?: string): Promise<string> =>
  makeClip(service, {
    scriptId: null,
    request: { text, parens: null, "voice-id": voiceId },
    urgency: "live",
  });

export const refusedClip = (service: Service) => fixedClip(service, "This paragraph can't be read aloud.");

serveRoute(`GET ${REFUSED_CLIP_PATH}`, async (request) => soundAnswer(request, await refusedClip(request)));

serveRoute("GET /table-reads/scripts/:script/:paragraph/:file", (request) =>
  soundAnswer(request, (request.named["file"] ?? "").replace(/\.mp3$/, "")),
);

serveRoute("GET /table-reads/samples/:file", async (request) => {
  const voice = request.speech.voices.find((each) =>
    each["preview-url"].endsWith(`/${request.named["file"]}`),
  );
  if (!voice) throw notFound();
  const sample = "Hello. This is how I would read your script.";
  return soundAnswer(request, await fixedClip(request, sample, voice["voice-id"]));
});

serveRoute("GET /table_reads/:token", (request) => {
  const run = request.store.get(":read-throughs", request.named["token"]);
  if (run?.status !== "done") throw notFound();
  return soundAnswer(request, run.token, {
    "content-disposition": 'attachment; filename="table-read.mp3"',
    "referrer-policy": "no-referrer",
  });
});
