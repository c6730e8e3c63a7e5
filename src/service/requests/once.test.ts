import { newScript, signedUp, testService } from "@service/test-client";
import { expect, test, vi } from "vitest";

test("what a closing page has sent and its next page sends again undoes nothing that came between", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  const service = await testService();
  const ada = await signedUp(service, "Ada");
  const { script } = await newScript(ada, { title: "Old" });
  const naming = (title: string, once?: string) =>
    ada.post("/data", { mutation: [":scripts/update", { "script-id": script, fields: { title } }], once });
  await naming("Typed last", "a");
  await naming("Changed by another");
  expect((await naming("Typed last", "a")).status).toBe(200);
  expect(await ada.ask([":scripts", script])).toMatchObject({ title: "Changed by another" });
  await service.close();
});
