import { type HttpRequest, withEntry } from "@client/core/channels/backend-request";
import { type AppEvent, event } from "@client/core/loop/events";
import { describe, expect, test, vi } from "vitest";
import "@client/core/records/mutate";
import "@client/core/records/remote-data";
import { topic } from "@client/core/routes/topics";
import type { Account } from "@client/core/state/account";
import { unsentTextPath } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { memoryStore, openLocalStorage } from "@client/core/storage/local-storage";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import "@client/sync/connection";
import { dict, entries, getIn, type Path } from "@model/data";
import "./csrf";
import "./intent";
import "./queries";
import "./sign-in/login";
import "./logout";
import "./refresh";
import "./settings";
import "./welcome/welcome";
import "./welcome/welcome-finish";

vi.spyOn(console, "warn").mockImplementation(() => {});

const ann = { id: "a1", name: "Ann", "confirmed-at": new Date(0), "has-password?": true, settings: {} };
const signedIn: State = { "current-account": ann, "auth-token": "t1", topic: topic(":desk") };

function client(state: State = {}) {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const system = testSystem({
    state,
    run: ["mutate", "keep-guest-token"],
    given: { ":editor.system/storage": storage },
  });
  const asked = <Value>(key: string) =>
    system.effects.flatMap(([name, value]) => (name === key ? [value].flat() : [])) as Value[];
  const requests = (uri: string) => asked<HttpRequest>("http").filter((request) => request.uri === uri);
  return Object.assign(system, {
    storage,
    asked,
    requests,
    actions: (id: string) => requests("/data").filter(({ params }) => getIn(params, [":mutation", 0]) === id),
    answer: (next: AppEvent | null | undefined, reply: unknown = {}) =>
      system.dispatch(withEntry(next!, ":reply", reply)),
    count: (id: string) => system.events().filter(([ran]) => ran === id).length,
  });
}

describe("a refused CSRF token", () => {
  const refused = (uri: string, token: string) =>
    event(":login/hello", { redo: { uri }, "on-error": event(":catch-up/dismiss"), "csrf-token": token });

  test("is renewed once for all who wait, and not again when the new one is refused too", () => {
    const page = client();
    page.dispatch(refused("/a", "old"));
    page.dispatch(refused("/b", "old"));
    page.dispatch(event(":login/hello", { then: event(":reconnect") }));
    page.answer(page.requests("/hello")[0]?.then, { "csrf-token": "new" });
    page.dispatch(refused("/late", "old"));
    page.dispatch(refused("/again", "new"));

    expect(page.asked<HttpRequest>("http").map(({ uri }) => uri)).toEqual(["/hello", "/a", "/b", "/late"]);
    expect([page.count(":reconnect"), page.count(":catch-up/dismiss")]).toEqual([1, 1]);
  });

  test("an app that started without a line hears with its first connection what the service can do", () => {
    const page = client();
    page.dispatch(event(":login/hello"));
    page.answer(page.requests("/hello")[0]?.["on-error"]);
    page.dispatch(event(":backend/connected"));
    page.answer(page.requests("/hello")[1]?.then, { "csrf-token": "new", facts: { "imports?": true } });
    page.dispatch(event(":backend/disconnected"));
    page.dispatch(event(":backend/connected"));
    expect([page.state["extra-data"], page.requests("/hello").length]).toEqual([{ "imports?": true }, 2]);
  });

  test("fails the waiting requests when no new one comes, and can be renewed later", () => {
    const page = client();
    page.dispatch(refused("/a", "old"));
    page.dispatch(refused("/b", "old"));
    page.answer(page.requests("/hello")[0]?.["on-error"]);
    expect(page.count(":catch-up/dismiss")).toBe(2);
    page.dispatch(refused("/c", "old"));
    expect(page.requests("/hello")).toHaveLength(2);
  });
});

describe("unsent work at a logout", () => {
  const loggingOut = (asked: AppEvent) => {
    const page = client(signedIn);
    page.dispatch(asked);
    const [read] = page.asked<{ then: AppEvent }>("db");
    page.dispatch(withEntry(read!.then, ":data", { wips: ["work"], buffers: [] }));
    const isDeleted = () =>
      page.asked<{ "cache-only?"?: boolean }>("db/clear").some((what) => !what["cache-only?"]);
    return { page, isDeleted, upload: page.requests("/wips")[0] };
  };

  test("stops it until the writer decides", () => {
    const { page, isDeleted } = loggingOut(event(":logout", { "prompt?": true }));
    expect([page.count(":ui.prompt/open"), page.state["auth-token"], isDeleted()]).toEqual([1, "t1", false]);
  });

  test("goes when the writer gave it up, also if the upload fails", () => {
    const { page, isDeleted, upload } = loggingOut(event(":logout", { "force?": true, "discard?": true }));
    page.answer(upload?.["on-error"]);
    expect([page.state["auth-token"] ?? null, isDeleted()]).toEqual([null, true]);
  });

  test("outlives a session that ended by itself, also when support has its copy", () => {
    const { page, isDeleted, upload } = loggingOut(event(":logout/ended", {}));
    expect([page.state["auth-token"] ?? null, isDeleted()]).toEqual([null, false]);
    expect(upload).toMatchObject({ params: { wips: ["work"] } });
    expect(upload?.then).toBeUndefined();
  });
});

test("a second guest draft keeps the token of the first", () => {
  const page = client();
  for (const id of ["d1", "d2"]) {
    const reply = { account: { id: "g", info: { "guest?": true } }, token: "t", "guest-token": `for ${id}` };
    page.dispatch(event(":login/success", { "next-topic": topic(":drafts", id), reply }));
  }
  page.answer(page.requests("/hello")[0]?.then, { "csrf-token": "new" });
  expect(Object.fromEntries(entries(page.storage.readLocal("guest-tokens") as never))).toEqual({
    d1: "for d1",
    d2: "for d2",
  });
  expect(page.count(":transition")).toBe(2);
});

test("a login that ends at the welcome keeps the invitation for the account's next one, and for nobody else's", () => {
  const invitation = event(":invitations/accept", { id: "i1" });
  const welcomed = (id: string) => {
    const page = client({ ...signedIn, topic: topic(":welcome"), "auth-intent": invitation });
    page.dispatch(event(":logout/ended", {}));
    page.dispatch(event(":logout/forget-records"));
    expect(page.state["auth-intent"]).toBeFalsy();
    const account = { ...ann, id, settings: { onboarding: { "completed?": true } } };
    page.dispatch(event(":login/success", { reply: { account, token: "t2" } }));
    return page.count(":invitations/accept");
  };
  expect([welcomed("a1"), welcomed("b2")]).toEqual([1, 0]);
});

test("whoever signs in next can't report what the last writer did", () => {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const page = testSystem({
    state: signedIn,
    run: ["forget-login"],
    given: { ":editor.system/storage": storage },
  });
  page.dispatch(event(":settings/set", { p: [":note"], v: "Ann's own" }));
  expect(JSON.stringify(page.events())).toContain("Ann's own");
  page.dispatch(event(":logout/complete", {}));
  expect(JSON.stringify(page.events())).not.toContain("Ann's own");
});

test("a tab leaves alone what another one has stored on the device", () => {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const [writing, reading] = [1, 2].map(() =>
    testSystem({ run: ["storage/set-in"], given: { ":editor.system/storage": storage } }),
  );
  writing!.dispatch(event(":settings/set-local", { p: [":review-conclusions", "r"], v: "It moves." }));
  reading!.dispatch(event(":settings/set-local", { p: [":view", ":zoom"], v: 2 }));
  const stored = (...path: Path) => getIn(storage.read("local"), path);
  expect([stored(":review-conclusions", "r"), stored(":view", ":zoom")]).toEqual(["It moves.", 2]);
});

test("a tab that stays open while somebody else signs in leaves them their account for the next page", () => {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const [old, next] = [signedIn, {}].map((state: State) =>
    testSystem({ state, run: ["storage"], given: { ":editor.system/storage": storage } }),
  );
  next!.dispatch(event(":login/success", { reply: { account: { ...ann, id: "b2" }, token: "t2" } }));
  const zoom = (v: number) => event(":settings/set", { p: [":view", ":page-zoom"], v });
  next!.dispatch(zoom(2));
  old!.dispatch(zoom(3));
  const stored = (...path: Path) => getIn(storage.read("current-account"), path);
  expect([stored(":id"), stored(":settings", ":view", ":page-zoom")]).toEqual(["b2", 2]);
  // The browser's data has been deleted, and with it the login.
  for (const key of storage.keys()) storage.clear(key);
  old!.dispatch(zoom(4));
  expect(storage.keys()).not.toContain("current-account");
});

test("what was typed and not sent is there for the same account after its next login, and for no other", () => {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const run = ["storage/set-in", "storage/show", "forget-login"] as const;
  const page = testSystem({ state: signedIn, run, given: { ":editor.system/storage": storage } });
  const conclusion = [":review-conclusions", "r"] as const;
  page.dispatch(event(":settings/keep-unsent", { p: conclusion, v: "It moves." }));
  page.dispatch(event(":logout/complete", {}));
  page.dispatch(event(":logout/forget-records"));
  const found = (accountId: string) => {
    page.dispatch(event(":settings/find-unsent"));
    return getIn(page.state, unsentTextPath(accountId, conclusion));
  };
  expect([found("a1"), found("b2")]).toEqual(["It moves.", undefined]);
});

test("what an earlier version kept unsent is there until it is sent", () => {
  const path = [":review-conclusions", "r"] as const;
  const page = testSystem({ state: signedIn });
  page.dispatch(event(":settings/set-local", { p: path, v: "It moves." }));
  const shown = () => page.ask(question(":settings/unsent", path));
  expect(shown()).toBe("It moves.");
  page.dispatch(event(":settings/keep-unsent", { p: path, v: null }));
  expect(shown()).toBeUndefined();
});

test("settings reach the service in their order, also after a failure", () => {
  const page = client({ ...signedIn, "env-info": { channel: { "connected?": true } } } as State);
  for (const v of [1, 2, 3]) page.dispatch(event(":settings/set", { p: [":view", ":page-zoom"], v }));
  const sent = () => page.actions(":account/update-settings");
  expect(sent()).toHaveLength(1);
  page.answer(sent()[0]?.["on-error"], { status: 400 });
  expect(getIn(sent()[1]?.params, [":mutation", 1, ":changes"])).toMatchObject([{ v: 2 }, { v: 3 }]);

  // A line that is down only delays them.
  page.answer(sent()[1]?.["on-error"], { status: 0 });
  page.dispatch(event(":settings/set", { p: [":view", ":page-zoom"], v: 4 }));
  expect(sent()).toHaveLength(2);
  page.dispatch(event(":settings/send-unsaved"));
  expect(getIn(sent()[2]?.params, [":mutation", 1, ":changes"])).toMatchObject([
    { v: 2 },
    { v: 3 },
    { v: 4 },
  ]);
});

test("a setting that the last page couldn't save stays when the account is fetched at the start", () => {
  const stored = { ...ann, settings: { view: { "display-mode": "night" } } } as Account;
  const page = client({ ...signedIn, "current-account": stored });
  page.dispatch(event(":desk/refresh-current-account"));
  page.dispatch(event(":settings/set", { p: [":view", ":display-mode"], v: "night" }));
  const [fetched] = page.requests("/data").filter(({ params }) => getIn(params, [":query"]));
  page.answer(fetched?.then, dict([[[":current-account"], { ...ann, settings: {} }]]));
  expect(page.state["current-account"]?.settings).toEqual({ view: { "display-mode": "night" } });
});

test("a fetched account brings what is new, and undoes nothing that changed meanwhile", () => {
  const settings = { locale: ":en", view: { "page-zoom": 1, sound: 1 } };
  const page = client({ ...signedIn, "current-account": { ...ann, settings } as Account });
  page.dispatch(event(":settings/set", { p: [":view", ":page-zoom"], v: 2 }));
  page.dispatch(event(":desk/refresh-current-account"));
  page.dispatch(event(":settings/set", { p: [":locale"], v: ":fr" }));
  const answer = { ...ann, name: "Anna", settings: { ...settings, "key-bindings": { s1: {} } } };
  const [fetched] = page.requests("/data").filter(({ params }) => getIn(params, [":query"]));
  page.answer(fetched?.then, dict([[[":current-account"], answer]]));
  expect(page.state["current-account"]).toMatchObject({
    name: "Anna",
    settings: { locale: ":fr", view: { "page-zoom": 2, sound: 1 }, "key-bindings": { s1: {} } },
  });
});

test("two quick clicks on the last answer make one first script", () => {
  const settings = { experience: ":first-script", onboarding: { "ai-usage": ":never" } } as const;
  const page = client({ ...signedIn, app: "kestranepro", "current-account": { ...ann, settings } });
  const click = () => page.dispatch(event(":welcome/answer", { answer: ":solo" }));
  page.dispatch(event(":welcome/next-stage"));
  click();
  click();
  for (const request of page.actions(":account/update-settings")) page.answer(request.then);
  click();
  for (const request of page.actions(":accounts/complete-onboarding")) page.answer(request.then);
  expect(page.actions(":accounts/complete-onboarding")).toHaveLength(1);
  expect(page.count(":scripts.new/create")).toBe(1);
  expect(page.state["current-account"]?.settings?.["ai-features?"]).toBeUndefined();
});

test("the tab that was left at the questions makes no second first script", () => {
  const settings = { experience: ":first-script", onboarding: { "ai-usage": ":never" } } as const;
  const page = client({ ...signedIn, app: "kestranepro", "current-account": { ...ann, settings } });
  page.dispatch(event(":welcome/finish"));
  const [completion] = page.actions(":accounts/complete-onboarding");
  page.answer(completion?.then, { "then-params": { "has-work?": true } });
  expect(page.count(":scripts.new/create")).toBe(0);
});

test("a mailed link that has done its work can be opened again", () => {
  for (const [account, notices] of [
    [ann, 0],
    [{ ...ann, "confirmed-at": null }, 1],
  ] as const) {
    const page = client({ ...signedIn, "current-account": account });
    page.dispatch(event(":welcome/confirmation-error", { answer: { status: 422 } }));
    expect(page.count(":notifications/show")).toBe(notices);
  }
});
