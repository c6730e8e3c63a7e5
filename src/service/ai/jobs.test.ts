import type { Account } from "@service/accounts/records";
import { log } from "@service/log";
import { expect, onTestFinished, test, vi } from "vitest";
import { askForJson, WrongAnswer } from "./ask-for-json";
import { chatCompletions } from "./chat-completions";
import { type Job, openJobs } from "./jobs";
import type { ModelRequest } from "./model";
import { type Scripted, testModel } from "./test-model";

const account = { id: "ann", settings: { "ai-features?": true } } as unknown as Account;

const request = (content: string, signal: AbortSignal): ModelRequest => ({
  use: "default",
  system: "Be brief.",
  messages: [{ role: "user", content }],
  signal,
});

async function runner(answer: Parameters<typeof testModel>[0]) {
  const server = await testModel(answer);
  onTestFinished(server.close);
  const jobs = openJobs(chatCompletions(server.settings));
  const ask = (content: string, job: Partial<Job> = {}, more: Partial<ModelRequest> = {}) =>
    jobs
      .run({ account, ...job }, (model, signal) => model.ask({ ...request(content, signal), ...more }))
      .catch((failure) => `failed: ${failure.reason}`);
  return { jobs, ask, asked: server.asked, host: new URL(server.settings.url).host };
}

const never = () => new Promise<Scripted>(() => {});

test.each<[string, Scripted[], string]>([
  ["comes whole", ["Ein Wort für 😀 und noch viele mehr"], "Ein Wort für 😀 und noch viele mehr"],
  ["loses the model's thoughts", ["<think>Well …</think>\nYes."], "Yes."],
  ["is asked for again from a busy server", [429, "Yes."], "Yes."],
  ["comes after a connection that was dropped once", [null, "Yes."], "Yes."],
  ["fails when the server stays busy", [500, 503, 429], "failed: busy"],
  ["fails when it is refused", [401], "failed: refused"],
  ["fails when its stream ends early", [{ cut: "Half a sen" }], "failed: cut"],
])("an answer %s", async (_, answers, expected) => {
  const { ask } = await runner(() => answers.shift()!);
  expect(await ask("?")).toBe(expected);
});

test("an answer may take its time as long as it goes on", async () => {
  const text = "A model that writes slowly is heard to its end.";
  const { ask } = await runner(() => ({ slow: text, pauseMs: 150 }));
  expect(await ask("?", {}, { timeoutMs: 400 })).toBe(text);
  expect(await ask("?", {}, { timeoutMs: 50 })).toBe("failed: timed out");
});

test("bulk work waits for a busy model, and lets others have their turn", async () => {
  const bulk = "12345";
  const { ask } = await runner(({ messages }) => {
    const isLate = performance.now() - start > 3000;
    return bulk.includes(messages[1]!.content) && !isLate ? { busyFor: 1 } : "Yes.";
  });
  const start = performance.now();
  const answers = [...bulk].map((id) => ask(id, { isBulk: true }));
  expect(await ask("short")).toBe("Yes.");
  expect(await Promise.all(answers)).toEqual([...bulk].map(() => "Yes."));
});

test("the log says why the model refuses, and names no key", async () => {
  const told = vi.spyOn(log, "error").mockReturnValue();
  const { ask, host } = await runner(() => 401);
  await ask("?");
  await ask("?");
  expect(told.mock.calls).toEqual([[`The AI model at ${host} answered with 401`]]);
  told.mockRestore();
});

test("no text leaves for an account that has AI off", async () => {
  const { ask, asked } = await runner(() => "Yes.");
  expect(await ask("secret", { account: { ...account, settings: {} } })).toBe("failed: off");
  expect(asked).toEqual([]);
});

test("a job ends by its time, with its window, when nobody wants it, and with the service", async () => {
  const { ask, jobs } = await runner(never);
  const [ofWindow, lasting] = [ask("?", { connectionId: "w" }), ask("?")];
  expect(await ask("?", {}, { timeoutMs: 20 })).toBe("failed: timed out");
  jobs.cancelOf("w");
  expect(await ofWindow).toBe("failed: cancelled");
  expect(await ask("?", { isWanted: () => false })).toBe("failed: cancelled");
  await jobs.close();
  expect(await lasting).toBe("failed: cancelled");
});

test("a short request overtakes the bulk ones that wait", async () => {
  const { ask, asked, jobs } = await runner(never);
  for (const id of "123456") void ask(id, { isBulk: true, connectionId: id });
  void ask("short");
  await expect.poll(() => asked).toHaveLength(4);
  jobs.cancelOf("5");
  jobs.cancelOf("1");
  await expect.poll(() => asked[4]?.messages[1]?.content).toBe("short");
  await jobs.close();
});

test("JSON is asked for without its format after a 400, and once more with the fault named", async () => {
  const answers = ['{"n": "one"}', 'Sure!\n```json\n{"n": 1}\n```'];
  const { jobs, asked } = await runner((question) => (question.response_format ? 400 : answers.shift()!));
  const value = await jobs.run({ account }, (model, signal) =>
    askForJson(model, { ...request("?", signal), shape: { type: "object" } }, (json) => {
      const { n } = json as { n: unknown };
      if (typeof n !== "number") throw new WrongAnswer('"n" must be a number.');
      return n;
    }),
  );
  expect(value).toBe(1);
  expect(asked.at(-1)?.messages.at(-1)?.content).toContain('"n" must be a number.');
});
