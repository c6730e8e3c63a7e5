/*
 * Fills accounts until the service refuses and checks what still gets through: replacements, typed
 * words, small changes and whatever fits after something was removed. Each test starts a service
 * of its own, several with a small `maxAccountFileBytes`, so that a few uploads or texts reach the
 * limit. Answers go through `errorOf`, so an empty text means success and otherwise a part of the
 * message is compared.
 */
import { randomBytes } from "node:crypto";
import { newId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { GIF, upload } from "@service/imports/test-files";
import {
  type Answer,
  field,
  newScript,
  share,
  signedUp,
  type TestClient,
  testService,
} from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";

const KB = 1024;

/**
 * An answer that fails without an error text gives "undefined", which still isn't taken for
 * success.
 */
const errorOf = ({ status, body }: Answer) => (status === 200 ? "" : String(field(body, "error")));

/**
 * The zeros after the GIF make it as large as needed, so a file has slightly more than `bytes`.
 * The action travels with the upload.
 */
const addPicture = (client: TestClient, bytes: number, action: string, params = {}) =>
  upload(
    client,
    "picture.gif",
    Buffer.concat([GIF, Buffer.alloc(bytes)]),
    { mutation: [action, params] },
    "/data",
  );

test("one account's files fill no disk, and what it replaces makes room", async () => {
  const service = await testService({ maxAccountFileBytes: 100 * KB });
  onTestFinished(service.close);
  const [ada, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Eve")];
  // Four avatars would take 160 KB of the 100. They pass since each replaces the one before, and
  // even old and new together are only 80 KB.
  for (let k = 0; k < 4; k++)
    expect(errorOf(await addPicture(eve, 40 * KB, ":accounts/set-avatar"))).toBe("");
  const text = { "draft-id": (await newScript(eve)).draft };
  expect(errorOf(await addPicture(eve, 40 * KB, ":scripts/add-image", text))).toBe("");
  // The avatar and the first image take 80 KB; this one would make it 120.
  expect(errorOf(await addPicture(eve, 40 * KB, ":scripts/add-image", text))).toContain("all the room");
  // Ada's files are counted apart from Eve's, so she still has her whole room.
  expect(errorOf(await addPicture(ada, 40 * KB, ":accounts/set-avatar"))).toBe("");
});

test("who shares one draft alone puts pictures into it, but a reader doesn't", async () => {
  const service = await testService();
  onTestFinished(service.close);
  const [ada, eve, bob] = [
    await signedUp(service, "Ada"),
    await signedUp(service, "Eve"),
    await signedUp(service, "Bob"),
  ];
  // Names only the draft, so neither Eve nor Bob gets a role in the script as a whole.
  const text = { "draft-id": (await newScript(ada)).draft };
  await share(ada, eve, text);
  await share(ada, bob, text, "readonly");
  expect(errorOf(await addPicture(eve, KB, ":scripts/add-image", text))).toBe("");
  expect(errorOf(await addPicture(bob, KB, ":scripts/add-image", text))).not.toBe("");
});

test("copies stop when an account has no room left, and words still come", async () => {
  const service = await testService({ maxAccountFileBytes: 400 * KB });
  onTestFinished(service.close);
  const eve = await signedUp(service, "Eve");
  onTestFinished(() => eve.close());
  const { script, draft } = await newScript(eve);
  await eve.connected();
  const topic = [":drafts", draft];
  const { document, "change-id": head } = await eve.ask(topic);
  const id = (document as Document)["paragraph-order"][0];
  // Each change builds on the same `head`, so the service has to fit the later ones onto those
  // before. Waiting for the acknowledgement makes sure that one is taken before the next is sent.
  const write = async (i: string) => {
    const opss = [[[":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }]]];
    eve.send(":editor/opss", { topic, "envelope-id": newId(), "base-id": head, opss });
    await eve.next(":backend/ack");
  };
  // Random, so that it can hardly be compressed: 102,400 bytes become 136,536 characters.
  await write(randomBytes(100 * KB).toString("base64"));
  const copy = async () => errorOf(await eve.post("/scripts", { "script-id": script }));
  expect([await copy(), await copy()]).toEqual(["", ""]);
  expect(await copy()).toContain("all the room");
  // 50,000 characters are less than `TYPED_BYTES`, so the limit for them is at least 1.25 times
  // 400 KB, thus 500 KB. Without room no acknowledgement would come and the test would fail.
  await write("word ".repeat(10_000));
  await write("word ".repeat(10_000));
});

test("records count, too: past its room an account stores little, until it removes something", async () => {
  const service = await testService({ maxAccountFileBytes: 1000 * KB });
  onTestFinished(service.close);
  const eve = await signedUp(service, "Eve");
  const scripts = await Promise.all(Array.from({ length: 7 }, () => newScript(eve)));
  const set = async (index: number, value: string | null) => {
    const changes = { "script-id": scripts[index]!.script, "info-changes": { x: value } };
    return errorOf(await eve.mutate(":scripts/update", changes));
  };
  // Five characters 40,960 times, which is 200 KB. Four of them take 800 KB, and the fifth no
  // longer fits beside the records of the scripts.
  const large = "word ".repeat(40 * KB);
  for (let k = 0; k < 4; k++) expect(await set(k, large)).toBe("");
  expect(await set(4, large)).toContain("all the room");
  expect(await set(4, "Some words")).toBe("");
  // Gives back 200 KB, after which the same text that was refused is stored.
  expect(await set(0, null)).toBe("");
  expect(await set(4, large)).toBe("");
});

test("what is read whole with every answer has a limit as a whole, and may shrink again", async () => {
  const service = await testService();
  onTestFinished(service.close);
  const eve = await signedUp(service, "Eve");
  const set = async (name: string, v: unknown) =>
    errorOf(await eve.mutate(":account/update-settings", { changes: [{ p: [name], v }] }));
  // One such setting fits into 2 MB, two with their 3000 KB don't.
  const text = "x".repeat(1500 * KB);
  expect(await set(":a", text)).toBe("");
  expect(await set(":b", text)).toContain("2 MB");
  expect(await set(":a", null)).toBe("");
  expect(await set(":b", text)).toBe("");

  // About 9 MB each: two make 18 and are kept, a third would make 27.
  const template = () => ({
    "main-order": [newParagraph(":action", { content: { t: "x".repeat(9 * KB * KB) } })],
  });
  const keep = async () =>
    errorOf(await eve.mutate(":templates/new-outline", { description: newId(), template: template() }));
  expect([await keep(), await keep()]).toEqual(["", ""]);
  expect(await keep()).toContain("20 MB together");
});
