import { expect, test } from "vitest";
import { startProduct } from "./browser";

test("a client that can't be loaded leaves a message instead of a spinner", async () => {
  const { open } = await startProduct();
  const page = await open("/", {});
  await page.route("**/client-*.js", (route) => route.abort());
  await page.reload();

  await page.getByText("Error starting app").waitFor();
  expect(await page.getByText("iOS 16.4 or later").isVisible()).toBe(true);
  expect(await page.locator("#load-logo").isVisible()).toBe(false);
});
