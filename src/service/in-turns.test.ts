import { newScript, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

const FLOOD = 400;

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let eve: TestClient;
let draft: string;
beforeAll(async () => {
  service = await testService();
  [ada, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Eve")];
  await Promise.all([ada.connected(), eve.connected()]);
  ({ draft } = await newScript(eve));
});
afterAll(async () => {
  ada.close();
  eve.close();
  await service.close();
});

test("one request waits for no flood of somebody else's", async () => {
  // Lines that are open already: what is sent then comes at once.
  await Promise.all(Array.from({ length: FLOOD + 1 }, () => eve.hello()));
  let answered = 0;
  const flood = Array.from({ length: FLOOD }, async () => {
    await eve.query(":drafts", draft);
    answered++;
  });
  await ada.query(":desk");
  expect(answered).toBeLessThan(FLOOD / 2);
  await Promise.all(flood);
});

test("one message waits for no flood of somebody else's", async () => {
  const open = { topic: [":drafts", draft] };
  for (let k = 0; k < 4 * FLOOD; k++) eve.send(":editor/open", open);
  await eve.next(":backend/opened");
  ada.send(":editor/open", open);
  await ada.next(":backend/opened");
  const answered = eve.received.length;
  expect(answered).toBeLessThan(2 * FLOOD);
  await expect.poll(() => eve.received.length).toBe(4 * FLOOD - 1);
});
