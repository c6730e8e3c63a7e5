import { testStore } from "@service/storage/test-store";
import { expect, test } from "vitest";
import "@service/features";

test("no record that lets somebody in or out is written past changeAccess", () => {
  const store = testStore();
  const [of, now] = [{ "created-by": "ada", "inserted-at": new Date(), info: {} }, new Date()];
  const grant = { id: "g", "account-id": "ada", "script-id": "s", role: "owner", ...of } as const;
  const script = { id: "s", title: "", "master-id": "d", ...of };
  const draft = { id: "d", "script-id": "s", ...of };
  const change = (work: () => unknown) => store.changingAccess(() => {}, work);
  expect(() => store.put(":collaborators", "g", grant)).toThrow();
  change(() => {
    store.put(":collaborators", "g", grant);
    store.put(":scripts", "s", script);
    store.put(":drafts", "d", draft);
    store.put(":projects", "p", { id: "p", name: "", ...of });
  });
  for (const write of [
    () => store.put(":collaborators", "g", { ...grant, role: "readonly" }),
    () => store.remove(":collaborators", "g"),
    () => store.put(":scripts", "s", { ...script, "project-id": "p" }),
    () => store.put(":scripts", "s", { ...script, "deleted-at": now }),
    () => store.put(":drafts", "d", { ...draft, "published?": true }),
    () => store.remove(":drafts", "d"),
    () => store.put(":projects", "p", { id: "p", name: "", ...of, "deleted-at": now }),
  ])
    expect(write, String(write)).toThrow("Access may not change here");
  store.put(":scripts", "s", { ...script, title: "Birds" });
  expect(store.get(":scripts", "s")?.title).toBe("Birds");
});
