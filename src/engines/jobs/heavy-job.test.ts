import { expect, test } from "vitest";
import { heavyJob } from "./heavy-job";
import type job from "./test-limits.job";

const run = heavyJob<typeof job>("engines/jobs/test-limits", { seconds: 25, megabytes: 128 });

test("more jobs than threads are all answered, also beside one that throws", async () => {
  const failing = expect(run("throw")).rejects.toThrow("As wished");
  const answers = await Promise.all(Array.from({ length: 5 }, () => run("answer")));
  expect(new Set(answers).size).toBe(5);
  await failing;
});

test("one job waits for none of somebody else's, however long they take", async () => {
  const patient = heavyJob<typeof job>("engines/jobs/test-limits", { seconds: 5, megabytes: 128 });
  let ended = 0;
  const flood = Array.from({ length: 3 }, () => patient("loop", "eve").catch(() => ended++));
  await run("answer", "ada");
  expect(ended).toBe(0);
  await Promise.all(flood);
}, 30_000);

test("a job that takes too much memory is ended, and the next one runs", async () => {
  await expect(run("hoard")).rejects.toMatchObject({ limit: "memory" });
  expect(await run("answer")).toBeTypeOf("string");
});

test("a job that takes too long is ended", async () => {
  const hurried = heavyJob<typeof job>("engines/jobs/test-limits", { seconds: 1, megabytes: 128 });
  await expect(hurried("loop")).rejects.toMatchObject({ limit: "time" });
});
