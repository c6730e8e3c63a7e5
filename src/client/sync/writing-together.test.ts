import { serviceProcess } from "@service/test-process";
import { afterAll, expect, test } from "vitest";
import { writeTogether } from "./test-session";
import { oneWriter } from "./test-window";

// A longer run: SEEDS=200 npx vitest run src/client/sync/writing-together.test.ts
const seeds = Array.from({ length: Number(process.env["SEEDS"] ?? 3) }, (_, k) => k + 1);
const slow = { timeout: 120_000 };

const { service, client } = await oneWriter(serviceProcess());
afterAll(() => service.close());

test.each(seeds)(
  "on failing lines and in closing windows no letter is lost or doubled (%i)",
  slow,
  async (seed) => {
    expect(await writeTogether(client, { seed, turns: 400 })).toEqual([]);
  },
);

test.each(seeds)(
  "with deleting and undoing letters go only by those who have seen them (%i)",
  slow,
  async (seed) => {
    expect(await writeTogether(client, { seed: -seed, turns: 400, deletes: true })).toEqual([]);
  },
);

test.each(seeds)(
  "between tabs of one browser, on a disk that gets stuck and full, no letter is lost or doubled (%i)",
  slow,
  async (seed) => {
    await writeTogether(client, { seed: seed + 2000, turns: 400, inTabs: true });
  },
);

test("a service that is killed and started again costs no letter", slow, async () => {
  const disaster = () => service.kill().then(service.startAgain);
  expect(await writeTogether(client, { seed: 1000, turns: 900, disaster })).toEqual([]);
});
