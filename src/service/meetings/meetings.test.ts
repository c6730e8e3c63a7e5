import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { MeetingProvider } from "./provider";

const startMeeting = vi.fn<MeetingProvider["startMeeting"]>();
const meetings: MeetingProvider = {
  consentAddress: (state, returnTo) => `${returnTo}?code=yes&state=${state}`,
  grantOf: async (code) => `grant for ${code}`,
  startMeeting,
};

let service: Awaited<ReturnType<typeof testService>>;

beforeAll(async () => {
  service = await testService({ meetings });
});
afterAll(() => service.close());

async function connectedWriter(name: string): Promise<TestClient> {
  const writer = await signedUp(service, name);
  await writer.connected();
  return writer;
}

const askForMeeting = (writer: TestClient, draft: string) =>
  writer.send(":drafts.zoom/request-meeting", { topic: [":drafts", draft] });

/** The address that the provider sends the browser back to. */
async function consent(writer: TestClient): Promise<string> {
  const { token } = thenOf(await writer.mutate(":account/login-token"));
  const answer = await fetch(`${service.url}/oauth/zoom?login-token=${token}`, { redirect: "manual" });
  return answer.headers.get("location")!;
}

test("a writer consents once, and a co-writer joins the same meeting", async () => {
  const [ann, ben] = [await connectedWriter("Ann"), await connectedWriter("Ben")];
  const { script, draft } = await newScript(ann, { title: "Low Water" });
  await share(ann, ben, { "script-id": script });
  askForMeeting(ann, draft);
  await ann.next(":drafts.zoom/oauth!");

  const back = await consent(ann);
  expect([(await fetch(back)).status, (await fetch(back)).status]).toEqual([200, 400]);

  const url = "https://meet.example.com/1";
  startMeeting.mockResolvedValueOnce(url);
  for (const writer of [ann, ben]) {
    askForMeeting(writer, draft);
    expect(await writer.next(":drafts.zoom/meeting-created")).toEqual({ url });
    writer.close();
  }
  expect(startMeeting.mock.calls).toEqual([["grant for yes", "Low Water", expect.any(Function)]]);
});

test("an address that isn't https never reaches the writer, whose next try waits for a new consent", async () => {
  const cleo = await connectedWriter("Cleo");
  await fetch(await consent(cleo));
  startMeeting.mockResolvedValueOnce("javascript:alert(1)");
  const { draft } = await newScript(cleo);
  askForMeeting(cleo, draft);
  expect(await cleo.next(":notifications/show")).toMatchObject({ kind: ":warn" });
  askForMeeting(cleo, draft);
  await cleo.next(":drafts.zoom/oauth!");
  expect(await cleo.ask([":current-account"])).toMatchObject({ "zoom?": false });
  cleo.close();
});
