/*
 * Starts a service and floods one account's login with wrong passwords from a second browser,
 * while the two browsers that have signed in to that account must still get through. It then
 * changes the password and expects the laptop, which was let through a moment earlier, to be held
 * up like a stranger.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { field, signedUp, TestClient, testService } from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";

/**
 * Drops the old token first, so that each try goes out as from a signed-out browser.
 */
async function logIn(browser: TestClient, password: string): Promise<number> {
  browser.authToken = undefined;
  const { status, body } = await browser.post("/login", { email: "ada@example.com", password });
  browser.authToken = field(body, "token") as string | undefined;
  return status;
}

test("who has signed in from a browser does so again beside any number of guesses, until the password changes", async () => {
  const service = await testService();
  const [laptop, eve] = [new TestClient(service.url), new TestClient(service.url)];
  const ada = await signedUp(service, "Ada");
  await Promise.all([laptop, eve].map((browser) => browser.hello()));
  expect(await logIn(laptop, "Ada-secret")).toBe(200);

  // Always more than may wait.
  let isOver = false;
  const guess = async () => {
    for (; !isOver; await sleep(100)) await logIn(eve, "guess").catch(() => 0);
  };
  // Each of the forty loops sends its next guess 100 ms after its last one was answered or failed.
  const guesses = Array.from({ length: 40 }, guess);
  onTestFinished(async () => {
    // The flag comes before the close, or the loops would go on guessing at a closed service and
    // the last wait would never end.
    isOver = true;
    await service.close();
    await Promise.all(guesses);
  });
  expect(await logIn(laptop, "Ada-secret")).toBe(200);
  expect(await logIn(ada, "Ada-secret")).toBe(200);

  const change = { password: "changed", "old-password": "Ada-secret" };
  expect((await ada.mutate(":accounts/edit", change)).status).toBe(200);
  expect(await logIn(ada, "changed")).toBe(200);
  // It stands in the line of all others, or is sent away from it.
  expect(await Promise.race([logIn(laptop, "changed").catch(() => 0), sleep(2000, 429)])).toBe(429);
});
