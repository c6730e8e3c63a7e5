import { expect, test, vi } from "vitest";
import { keepStoredWork } from "./browser-database";

test.each([
  ["Chrome/140.0.0.0 Safari/537.36", 1],
  ["Gecko/20100101 Firefox/140.0", 0],
])("%s is asked %i times to keep unsent work when the disk runs full", (userAgent, times) => {
  const persist = vi.fn(async () => true);
  keepStoredWork({ userAgent, storage: { persist } });
  expect(persist).toHaveBeenCalledTimes(times);
});
