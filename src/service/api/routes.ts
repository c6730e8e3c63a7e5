// What a project's key opens: the snapshots of its scripts' main drafts, read-only and in JSON.
import { nameOf } from "@model/data";
import { withoutPageCuts } from "@model/document/page-cuts";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { Snapshot } from "@service/drafts/records";
import { bearerOf, jsonAnswer, unknownBearer } from "@service/requests/answers";
import { type HttpRequest, serveRoute } from "@service/requests/registry";
import type { Script } from "@service/scripts/records";
import { hashToken } from "@service/storage/secrets";
import { type ApiKey, holds, offersApi } from "./keys";

const MINUTE = 60_000;

/** Its use is written at most once a minute. */
function presentedKey(request: HttpRequest): ApiKey | undefined {
  const { store } = request;
  const [key] = store.find(":api-keys", "secret-hash", hashToken(bearerOf(request.authorization) ?? ""));
  if (!key || !holds(request, key) || !offersApi(request)) return undefined;
  const wasJustUsed = Date.now() - (key["last-used-at"]?.getTime() ?? 0) < MINUTE;
  return wasJustUsed ? key : store.put(":api-keys", key.id, { ...key, "last-used-at": new Date() });
}

/** `answer` gets the scripts of the key's project, and gives nothing for what isn't there. */
function serveApi(path: string, answer: (request: HttpRequest, scripts: readonly Script[]) => unknown): void {
  const run = (request: HttpRequest) => {
    const key = presentedKey(request);
    if (!key) return unknownBearer();
    const isOwn = request.named["project"] === key["project-id"];
    const scripts = request.store.find(":scripts", "project-id", key["project-id"]);
    const value =
      isOwn &&
      answer(
        request,
        scripts.filter((script) => !script["deleted-at"]),
      );
    return value ? jsonAnswer(value) : jsonAnswer({ error: "not_found" }, 404);
  };
  serveRoute(`GET /api/projects/project_:project${path}`, run, { "any-session?": true });
}

/** The newest first. */
function namedSnapshots({ store, named }: HttpRequest, scripts: readonly Script[]): Snapshot[] | undefined {
  const script = scripts.find(({ id }) => id === named["script"]);
  return (
    script &&
    store
      .find(":snapshots", "draft-id", script["master-id"])
      .toSorted((a, b) => b["change-id"] - a["change-id"])
  );
}

const snapshotJson = (snapshot: Snapshot) => ({
  id: snapshot.id,
  name: snapshot.description ?? null,
  taken_at: snapshot["taken-at"].toISOString(),
});

/** Only a dual dialogue has more than its text. */
const paragraphJson = (paragraph: Paragraph) => ({
  kind: nameOf(paragraph.kind),
  text: paragraph.content?.t ?? "",
  character: paragraph.character?.t,
  right_character: paragraph["right-character"]?.t,
  right_text: paragraph["right-content"]?.t,
});

serveApi("/scripts", (_, scripts) => ({ scripts: scripts.map(({ id, title }) => ({ id, title })) }));

serveApi("/scripts/:script/snapshots", (request, scripts) => {
  const snapshots = namedSnapshots(request, scripts);
  return snapshots && { snapshots: snapshots.map(snapshotJson) };
});

serveApi("/scripts/:script/snapshots/:snapshot", (request, scripts) => {
  const snapshot = namedSnapshots(request, scripts)?.find(({ id }) => id === request.named["snapshot"]);
  if (!snapshot) return undefined;
  const document = request.documents.at(snapshot["draft-id"], snapshot["change-id"]);
  return {
    ...snapshotJson(snapshot),
    paragraphs: withoutPageCuts(orderParagraphs({ document })).map(paragraphJson),
  };
});
