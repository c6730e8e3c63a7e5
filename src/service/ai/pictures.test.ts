/*
 * Runs picture and video generation from message to stored result against a local HTTP server that
 * plays the model provider. One signed-up account writes a card and a note over its connection,
 * asks for each generation, and waits for the event that ends it before it reads the draft again.
 * The steps build on each other: the video is made from the picture that the note received, and
 * the last request fails because the server's answer has been changed by then.
 */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Document, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { insertOp } from "@model/outline/beat-ops";
import { keysOn, listPath } from "@model/outline/cards";
import { newScript, signedUp, testService } from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";
import { modelSettingsFrom } from "./model-settings";

const GIF = "R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";

test("a card and a note get a picture, the picture a video, and what is no picture fails", {
  timeout: 60_000,
}, async () => {
  // The server reads this at each request, so assigning it later changes the next answer.
  let picture = GIF;
  const server = createServer((request, response) =>
    response.end(
      request.url === "/video" ? "\0\0\0\0ftypmp42" : JSON.stringify({ data: [{ b64_json: picture }] }),
    ),
  );
  await once(server.listen(0, "127.0.0.1"), "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const env = { AI_URL: url, AI_MODEL: "words", AI_IMAGE_MODEL: "paint", AI_VIDEO_URL: `${url}/video` };
  const service = await testService({ model: modelSettingsFrom(env, 24_000) });
  const ada = await signedUp(service, "Ada");
  onTestFinished(async () => {
    ada.close();
    server.close();
    await service.close();
  });
  // Without this setting the job runner throws its "off" failure before anything is fetched.
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  await ada.connected();
  const topic = [":drafts", (await newScript(ada)).draft];
  const read = async () => (await ada.ask(topic)) as { document: Document; "change-id": number };
  const card = newParagraph(":outline/character", { title: { t: "Anna" } });
  const note = newParagraph(":document/note", { "paragraph-order": [] });
  const line = newParagraph(":general", { content: { t: "Anna at sea" } });
  const ops = [
    insertOp(listPath("characters"), null, [card]),
    insertOp([":document", ":notes"], null, [note]),
    insertOp(childOrder(note.id), null, [line]),
  ];
  ada.send(":editor/opss", {
    topic,
    "envelope-id": randomUUID(),
    "base-id": (await read())["change-id"],
    opss: [ops],
  });
  const body = async () => orderParagraphs(await read(), childOrder(note.id));

  ada.send(":ai.image-gen/for-card", { topic, "card-id": card.id });
  await ada.next(":ai.image-gen/for-card-done");
  expect(keysOn(paragraphById(await read(), card.id)?.images)).toHaveLength(1);

  ada.send(":ai.image-gen/for-note", { topic, "note-id": note.id, "paragraph-id": line.id });
  await ada.next(":ai.image-gen/for-note-done");
  // The body is now the line, then its picture, so index 1 is the picture. The video's link goes
  // after it, at index 2.
  ada.send(":ai.video-gen/request", { topic, "note-id": note.id, "paragraph-id": (await body())[1]?.id });
  await ada.next(":ai.image-gen/video-done");
  const link = (await body())[2]?.content?.ms?.[0]?.marks.link;
  expect((await fetch(link!)).headers.get("content-type")).toBe("video/mp4");

  // Valid base64 in valid JSON, so only the check for an image can turn it down.
  picture = btoa("<html>");
  ada.send(":ai.image-gen/for-card", { topic, "card-id": card.id });
  expect((await ada.next(":ai.image-gen/for-card-failed"))["reason"]).toBe(
    "The AI model's answer could not be used.",
  );
});
