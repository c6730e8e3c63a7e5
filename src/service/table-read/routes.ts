import { REFUSED_CLIP_PATH } from "@model/table-read/reading";
import { encodedName } from "@service/exports/kept-exports";
import { mediaAnswer } from "@service/requests/media";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";
import { notFound } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { makeClip, soundFile } from "./clips";

async function soundAnswer(
  request: HttpRequest,
  id: string,
  more: HttpAnswer["headers"] = {},
): Promise<HttpAnswer> {
  if (!/^[0-9a-f]{40}$/.test(id)) throw notFound();
  return mediaAnswer(request, soundFile(request, id), { "content-type": "audio/mpeg", ...more });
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
  const script = request.store.get(":scripts", run?.["script-id"]);
  if (run?.status !== "done" || !script || script["deleted-at"]) throw notFound();
  const name = `${script.title || "Untitled"} ${run["inserted-at"].toISOString().slice(0, 10)}.mp3`;
  return soundAnswer(request, run.token, {
    "content-disposition": `attachment; filename*=UTF-8''${encodedName(name)}`,
    "referrer-policy": "no-referrer",
  });
});
