import { dict, encode, entries, lookup } from "@model/data";
import { expect, test } from "vitest";
import { COPIED, memoryStore, openLocalStorage, unfinishedCommentPrefix } from "./local-storage";

const stored = (store: ReturnType<typeof memoryStore>) =>
  Array.from({ length: store.length }, (_, index) => store.key(index)).sort();

test("the start skips what other scripts stored as plain text", () => {
  const local = memoryStore();
  local.setItem("utm_source", "news letter");
  local.setItem("last-topic", encode([":drafts", "d1"]));
  local.setItem("guest-tokens", encode(dict([["d1", "t"]])));
  const storage = openLocalStorage(local, memoryStore());
  expect([...entries(storage.startData)].map(([key]) => key).sort()).toEqual(["guest-tokens", "last-topic"]);
  expect(lookup(storage.startData, "last-topic")).toEqual([":drafts", "d1"]);
  expect(lookup(storage.guestTokens as ReturnType<typeof dict<string, string>>, "d1")).toBe("t");
});

test("a tab of its own stays so after a reload, until a lasting login", () => {
  const local = memoryStore();
  const tab = memoryStore();
  const before = openLocalStorage(local, tab);
  before.writeLocal("guest-tokens", "shared");
  before.use(":tab");
  before.write("auth-token", "short");
  const after = openLocalStorage(local, tab);
  expect(lookup(after.startData, "auth-token")).toBe("short");
  expect(after.guestTokens).toBe("shared");
  after.use(":local");
  after.write("auth-token", "long");
  expect(stored(tab)).toEqual([]);
  expect(lookup(openLocalStorage(local, tab).startData, "auth-token")).toBe("long");
});

test.each([
  [":local", ["guest-tokens", "has-logged-in"]],
  [":tab", ["has-logged-in"]],
] as const)("a logout with the backend %s keeps only what the next start needs", (backend, kept) => {
  const stores = { ":local": memoryStore(), ":tab": memoryStore() };
  const storage = openLocalStorage(stores[":local"], stores[":tab"]);
  storage.use(backend);
  storage.writeLocal("guest-tokens", "t");
  storage.write("has-logged-in", true);
  storage.write("auth-token", "secret");
  storage.clearAll();
  expect(stored(stores[backend])).toEqual(kept);
});

test("what wasn't sent waits for the next login, also after one that ended with its tab", () => {
  const [local, tab] = [memoryStore(), memoryStore()];
  const storage = openLocalStorage(local, tab);
  storage.use(":tab");
  storage.write(`${unfinishedCommentPrefix}a1/d1/`, "Half a rem");
  expect(lookup(openLocalStorage(local, tab).startData, `${unfinishedCommentPrefix}a1/d1/`)).toBe(
    "Half a rem",
  );
  storage.clearAll();
  storage.use(":local");
  for (const backend of [":local", ":tab"] as const) {
    const next = openLocalStorage(local, memoryStore());
    next.use(backend);
    expect(next.under(unfinishedCommentPrefix)).toEqual([[`${unfinishedCommentPrefix}a1/d1/`, "Half a rem"]]);
  }
});

test("what an earlier version kept in the tab alone is still sent", () => {
  const [local, tab] = [memoryStore(), memoryStore()];
  tab.setItem("use-session-storage", encode(true));
  tab.setItem("left-work d1", encode(["Its last words"]));
  tab.setItem("last-topic", encode("d1"));
  const storage = openLocalStorage(local, tab);
  expect([storage.read("left-work d1"), storage.read("last-topic")]).toEqual([["Its last words"], "d1"]);
  storage.use(":local");
  expect(storage.under("left-work ")).toEqual([["left-work d1", ["Its last words"]]]);
});

test("unsent work takes the room of the last copy when there is no other", () => {
  const local = memoryStore();
  const setItem = (key: string, value: string) => {
    if (local.getItem(COPIED)) throw new Error("full");
    local.setItem(key, value);
  };
  const storage = openLocalStorage({ ...local, setItem }, memoryStore());
  storage.write(COPIED, "A whole script");
  expect(() => storage.write("last-topic", "d1")).toThrow("full");
  storage.write("left-work d1", ["Its last words"]);
  expect(stored(local)).toEqual(["left-work d1"]);
});
