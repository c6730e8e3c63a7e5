// Pictures for cards and notes, and videos of pictures.
import { dict, isRecord, type Keyword } from "@model/data";
import { nameKey } from "@model/document/letter-case";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type HoldsDocument,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { markedText } from "@model/files/markdown-inline";
import { imageParagraph } from "@model/files/markdown-reader";
import { insertOp } from "@model/outline/beat-ops";
import { keysOn, listPath, setFieldOps } from "@model/outline/cards";
import { writableDraft } from "@service/outline/drafts";
import { limitedBody } from "@service/outside/limited-body";
import { tellFacts } from "@service/requests/facts";
import { serveMessage, serveQuery } from "@service/requests/registry";
import { type Fields, fieldsOf, notFound, requiredUuid } from "@service/requests/request-checks";
import { imageSize, isVideo, keepFile, keepImage, readKeptFile } from "@service/storage/files";
import { ModelFailure, refusedBy, unreachable } from "./model";
import { type Asker, askerOf, Declined, headOf, mayGoOn, reasonOf, write } from "./writing";

tellFacts(({ settings: { model } }) => ({
  "pictures?": Boolean(model?.imageName),
  "videos?": Boolean(model?.videoUrl),
}));

/**
 * Gives the host with its port, but no path, user name or password. An address that is unset or
 * cannot be parsed gives null.
 */
const hostOf = (url: string | undefined): string | null =>
  url && URL.canParse(url) ? new URL(url).host : null;

serveQuery(":ai/model-host", ({ settings: { model, speech } }) =>
  dict([[[":ai/model-host"], { host: hostOf(model?.url), "speech-host": hostOf(speech?.url) }]]),
);

/**
 * A picture arrives as base64 inside JSON, a third larger than its bytes, so an answer of 128 MiB
 * holds less than 96 MiB of picture.
 */
const MOST_BYTES = 128 * 1024 * 1024;
/**
 * Covers the whole exchange, the reading of the body included, since the signal stays tied to the
 * response.
 */
const TIMEOUT_MS = 10 * 60_000;

/** A job of the one runner, though it asks no chat model. */
function post(
  asker: Asker,
  isThere: () => boolean,
  url: string,
  key: string | undefined,
  request: object,
): Promise<Buffer> {
  const job = { account: asker.account, isWanted: () => mayGoOn(asker) && isThere() };
  // The model that the runner offers is ignored, so this request takes no turn among the chat
  // calls and is not repeated when the provider is busy. The account's AI setting and its hourly
  // limit still apply, and the runner aborts the signal once isWanted gives false.
  return asker.service.ai.run(job, async (_, signal) => {
    const timeout = AbortSignal.timeout(TIMEOUT_MS);
    try {
      const response = await fetch(url, {
        method: "POST",
        redirect: "error",
        signal: AbortSignal.any([signal, timeout]),
        headers: { "content-type": "application/json", ...(key && { authorization: `Bearer ${key}` }) },
        body: JSON.stringify(request),
      });
      const body = await limitedBody(response, MOST_BYTES);
      // The status is judged before the body, so a refusal is reported as one even if no usable
      // body came with it.
      if (!response.ok) throw refusedBy(url, response);
      if (!body) throw new ModelFailure("unusable");
      return body;
    } catch (error) {
      // The order decides the reason: failures thrown above keep their own, and a cancelled job
      // counts as cancelled even if its time has also run out. What remains is a failed
      // connection, which includes a redirect, because fetch rejects those here.
      if (error instanceof ModelFailure) throw error;
      if (signal.aborted) throw new ModelFailure("cancelled");
      throw timeout.aborted ? new ModelFailure("timed out") : unreachable(url, error);
    }
  });
}

/**
 * Takes the first entry of the data list and gives its bytes only if imageSize recognises them.
 * Broken JSON, an empty list and content of another type all end as "unusable".
 */
function pictureIn(answer: Buffer): Buffer {
  try {
    const json: unknown = JSON.parse(answer.toString());
    const [first] = isRecord(json) && Array.isArray(json["data"]) ? json["data"] : [];
    const content = Buffer.from(String(isRecord(first) && first["b64_json"]), "base64");
    if (imageSize(content)) return content;
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
  }
  throw new ModelFailure("unusable");
}

/**
 * The title "Anna" with the content "A sailor" gives "Anna: A sailor". Blank parts are dropped, so
 * a result of "" tells the callers that there is nothing to paint.
 */
const wordsOf = ({ title, content }: Paragraph): string =>
  [title?.t, content?.t].filter((text) => text?.trim()).join(": ");

/** With the characters and locations that it refers to or names. */
function describe(state: HoldsDocument, subject: Paragraph): string {
  const words = wordsOf(subject);
  const linked = keysOn(subject.refs);
  // A card counts if the subject refers to its id or if its title occurs in the subject's words:
  // "Anna at sea" brings in the character "Anna". Blank titles must be ruled out first, because
  // every text includes the empty string.
  const isMeant = ({ id, title }: Paragraph) =>
    linked.includes(id) ||
    (Boolean(title?.t.trim()) && nameKey(words).includes(nameKey(title?.t.trim() ?? "")));
  const cards = (["characters", "locations"] as const).flatMap((list) =>
    orderParagraphs(state, listPath(list)),
  );
  // The subject's own words come first, so the cut at 4000 characters falls on the cards before it
  // reaches them.
  return [words, ...cards.filter((card) => card !== subject && isMeant(card)).map(wordsOf)]
    .join("\n")
    .slice(0, 4000);
}

async function paint(asker: Asker, subject: Paragraph) {
  const { model } = asker.service.settings;
  // Declined before a job starts, so the attempt does not count towards the hourly limit.
  if (!model?.imageName) throw new Declined("No image model is set up on this service.");
  const request = {
    model: model.imageName,
    prompt: describe(headOf(asker), subject),
    n: 1,
    response_format: "b64_json",
  };
  // Looks at the newest state each time, so deleting the subject while the picture is being made
  // cancels the job.
  const isThere = () => paragraphById(headOf(asker), subject.id) !== undefined;
  const answer = await post(asker, isThere, `${model.url}/images/generations`, model.key, request);
  return keepImage(asker.service, asker.account.id, { name: "picture", content: pictureIn(answer) });
}

/**
 * Checks that the paragraph stands in the named note, and returns it with a function that inserts
 * a result right behind it.
 */
function paragraphInNote(asker: Asker, fields: Fields) {
  const path = childOrder(requiredUuid(fields, "note-id"));
  const id = requiredUuid(fields, "paragraph-id");
  const paragraph = paragraphById(headOf(asker), id);
  if (!paragraph || !orderIds(headOf(asker), path).includes(id)) throw notFound();
  const addAfter = (added: Paragraph) =>
    write(asker, (state) => {
      // Minutes may have passed since the first check. The order is read from the state being
      // written to, as a paragraph that is gone from this note can no longer mark the place.
      if (!orderIds(state, path).includes(id)) throw new ModelFailure("cancelled");
      return [insertOp(path, id, [added])];
    });
  return { paragraph, addAfter };
}

/** The work gives the event that ends it. */
function serveGeneration(
  id: Keyword,
  failed: Keyword,
  work: (asker: Asker, fields: Fields) => Promise<Keyword>,
): void {
  serveMessage(id, (service, connection, payload) => {
    const fields = fieldsOf(payload);
    const about = {
      "card-id": fields["card-id"],
      "note-id": fields["note-id"],
      "paragraph-id": fields["paragraph-id"],
    };
    // Being async, it turns even an immediate throw from askerOf into a rejection, so that the
    // failed event is sent for it too. Both events repeat the ids, by which the client can tell
    // which request has ended.
    const run = async () => work(askerOf(service, connection, fields["topic"]), fields);
    run().then(
      (done) => connection.send(done, about),
      (error: unknown) => connection.send(failed, { ...about, reason: reasonOf(error) }),
    );
  });
}

serveGeneration(":ai.image-gen/for-card", ":ai.image-gen/for-card-failed", async (asker, fields) => {
  const card = paragraphById(headOf(asker), requiredUuid(fields, "card-id"));
  if (!card) throw notFound();
  // Not a failure: this event goes out the same way as the one for a finished picture.
  if (!wordsOf(card)) return ":ai.image-gen/empty-card";
  const { id } = await paint(asker, card);
  write(asker, (state) => {
    // The card is read again, since its fields may have changed while the picture was made. An
    // image-id that it has by now is kept, and the new picture only joins its images.
    const now = paragraphById(state, card.id);
    const entry = card.kind.startsWith(":outline/") || { "enabled?": true };
    return [
      ...setFieldOps(now, [":images", id], entry),
      ...(now?.["image-id"] ? [] : setFieldOps(now, ":image-id", id)),
    ];
  });
  return ":ai.image-gen/for-card-done";
});

serveGeneration(":ai.image-gen/for-note", ":ai.image-gen/for-note-failed", async (asker, fields) => {
  const { paragraph, addAfter } = paragraphInNote(asker, fields);
  if (!wordsOf(paragraph)) throw new Declined("The paragraph has no text to make an image of.");
  const { id, size } = await paint(asker, paragraph);
  // The image-id leads back to the kept file: a later video request for this paragraph reads the
  // picture through it.
  addAfter({ ...imageParagraph("", "data:", size), "image-id": id });
  return ":ai.image-gen/for-note-done";
});

serveGeneration(":ai.video-gen/request", ":ai.image-gen/video-failed", async (asker, fields) => {
  const { service, account, draftId } = asker;
  const { paragraph, addAfter } = paragraphInNote(asker, fields);
  const url = service.settings.model?.videoUrl;
  if (!url) throw new Declined("No video model is set up on this service.");
  const picture = await readKeptFile(service.settings.dataDir, paragraph["image-id"] ?? "");
  if (!picture || !imageSize(picture)) throw new Declined("Image has no content to generate video from");
  const request = { image: picture.toString("base64"), description: paragraph.content?.t ?? "" };
  const isThere = () => paragraphById(headOf(asker), paragraph.id) !== undefined;
  // No key is passed, so the request carries no authorization header.
  const video = await post(asker, isThere, url, undefined, request);
  if (!isVideo(video)) throw new ModelFailure("unusable");
  // The draft is looked up before the file is kept, so a throw here leaves no stored video behind.
  const { script } = writableDraft(service, account.id, draftId);
  const link = `${service.url}/scripts/${script.id}/${await keepFile(service, account.id, video)}`;
  addAfter(newParagraph(":general", { content: markedText("Generated video", { link }) }));
  return ":ai.image-gen/video-done";
});
