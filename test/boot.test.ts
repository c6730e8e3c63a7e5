import { expect, test } from "vitest";
import { startProduct } from "./browser";

test.each([
  ["plumetta", "Plumetta"],
  ["kestrane", "Kestrane"],
] as const)(
  "a new visitor of %s gets the sign-up, also from an address with half an escape",
  async (flavour, name) => {
    const page = await (await startProduct({ flavour })).open("/#100%");
    await page.locator("input[type=email]").waitFor();
    expect([new URL(page.url()).pathname, await page.title()]).toEqual(["/signup", name]);
  },
);

test("a client that can't be loaded leaves a message instead of a spinner", async () => {
  const { open } = await startProduct();
  const page = await open("/", {});
  await page.route("**/client-*.js", (route) => route.abort());
  await page.reload();

  await page.getByText("Error starting app").waitFor();
  expect(await page.getByText("iOS 16.4 or later").isVisible()).toBe(true);
  expect(await page.locator("#load-logo").isVisible()).toBe(false);
});
