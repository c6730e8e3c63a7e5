/*
 * Checks which changes of a script are sent, kept and dropped when the line breaks, the service
 * refuses or the page closes. Each page is a test system whose requests wait until the test
 * answers them, so a test chooses when an answer comes and whether it comes at all. Pages made
 * with the same store stand for a later visit or a second window: what one page leaves there, the
 * next one sends once `connect` is called.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { memoryStore, openLocalStorage } from "@client/core/storage/local-storage";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, getIn, newId } from "@model/data";
import { expect, test } from "vitest";
import "@client/core/records/mutate";
import "@client/core/records/unsent-actions";
import type { Unsent } from "@client/core/records/unsent-actions";
import "@features/formats/document-menu/tag-events";
import "./script-info";
import "./unsent-changes";

type Request = { readonly params: unknown; readonly then: AppEvent; readonly "on-error": AppEvent };

/** A page of a writer; further ones share what the browser keeps. */
function page(store = memoryStore()) {
  // Only the first store is shared between pages; the second is new for each page.
  const storage = openLocalStorage(store, memoryStore());
  const keeping = ["keep", "drop", "check", "find"].map((name) => `unsent-actions/${name}`);
  const system = testSystem({
    given: { ":editor.system/storage": storage, ":broadcast-channel": { tabId: newId() } as never },
    run: ["mutate", ...keeping],
    state: {
      "current-account": { id: "ada" },
      "env-info": { channel: { "connected?": true } },
      scripts: dictById([{ id: "s1", title: "Old" }]),
    } as unknown as State,
  });
  const lastRequest = () => system.effect("http") as Request;
  // Takes the event that the request carries for its outcome and adds the reply to its payload.
  // The default is the newest request, so an older one must be passed in. Status 0 plays a lost
  // line, after which the change is kept; 422 plays a refusal.
  const answer = (kind: "then" | "on-error", reply: object, request = lastRequest()) => {
    const [id, payload] = request[kind];
    system.dispatch([id, { ...(payload as object), reply }] as unknown as AppEvent);
  };
  // The path lies inside the info, so it comes back unchanged as a key of "info-changes", while
  // "typed-from" is keyed by the path in the whole record.
  const save = (value: unknown) =>
    system.dispatch(
      event(":scripts/update-info", {
        "script-id": "s1",
        overrides: dict([[[":title-page", ":contact", ":t"], value]]),
      }),
    );
  return {
    store,
    save,
    answer,
    lastRequest,
    // Without `from` the update has no "typed-from" at all, which lets tests compare it with
    // `toEqual`.
    title: (title: string, from?: string) =>
      system.dispatch(
        event(":scripts/update-fields", {
          "script-id": "s1",
          fields: { title },
          ...(from !== undefined && { "typed-from": { title: from } }),
        }),
      ),
    tag: (tag: string) => system.dispatch(event(":scripts/add-tag", { "script-id": "s1", tag })),
    connect: () => system.dispatch(event(":mutate/send-unsent")),
    close: () => {
      // The keys hold the account's id, so "ada" must match the "current-account" of the state
      // above.
      const keys = storage.keys().filter((key) => key.startsWith("unsent-action/ada/"));
      const unsent = keys.map((key) => storage.read(key) as Unsent);
      system.dispatch(event(":mutate/send-at-once", { unsent }));
    },
    // The second part of the action is the update itself; it is undefined as long as the page has
    // made no request.
    sent: () => getIn((system.effect("http") as Request | undefined)?.params, [":mutation", 1]),
    notices: () => system.events().flatMap(([id, notice]) => (id === ":notifications/show" ? [notice] : [])),
  };
}

test("what was written about a script without a line is sent by the next page, each place with its newest words", () => {
  const first = page();
  first.title("New");
  first.answer("on-error", { status: 0 });
  first.save("Call me");
  first.answer("on-error", { status: 0 });
  first.title("Newer"); // the page closes before the answer
  expect(first.notices()).toEqual([]);

  const second = page(first.store);
  second.connect();
  expect(second.sent()).toEqual({
    "script-id": "s1",
    fields: { title: "Newer" },
    "info-changes": dict([[[":title-page", ":contact", ":t"], "Call me"]]),
  });
  second.answer("then", {});
  const third = page(first.store);
  third.connect();
  expect(third.sent()).toBeUndefined();
});

test("a change that the service refuses is handed back and not tried again", () => {
  const first = page();
  first.save({ id: "c1", name: "New" });
  first.answer("on-error", { status: 422 });
  expect(first.notices()).toEqual([expect.objectContaining({ message: expect.stringMatching(/^ ?“New”$/) })]);
  const second = page(first.store);
  second.connect();
  expect(second.sent()).toBeUndefined();
});

test("what is typed while an answer is awaited goes in one request", () => {
  const { title, save, answer, lastRequest, sent } = page();
  title("N");
  const first = lastRequest();
  for (const typed of ["Ne", "New"]) title(typed);
  save("Call me");
  // The same object means that no second request went out while the first was unanswered.
  expect(lastRequest()).toBe(first);
  answer("then", {}, first);
  const second = lastRequest();
  expect(sent()).toEqual({
    "script-id": "s1",
    fields: { title: "New" },
    "info-changes": dict([[[":title-page", ":contact", ":t"], "Call me"]]),
  });
  answer("then", {}, second);
  expect(lastRequest()).toBe(second);
});

test("a text is sent with what stood there before all that the service hasn't taken yet", () => {
  const { title, answer, lastRequest, sent, store, notices } = page();
  title("Old b", "Old");
  const first = lastRequest();
  title("Old bo", "Old b");
  // Each change begins where the previous one ended, so merging leads back to "Old", the text
  // before the first of them.
  title("Old boat", "Old bo");
  const from = (text: string) => ({ "typed-from": dict([[[":title"], text]]) });
  expect(sent()).toMatchObject(from("Old"));
  // The answer is lost with the line, and the next page sends all of it.
  const second = page(store);
  second.connect();
  expect(second.sent()).toMatchObject({ fields: { title: "Old boat" }, ...from("Old") });
  // Now the service has "Old b", so what remains begins from there and no longer from "Old".
  answer("then", {}, first);
  expect(sent()).toMatchObject({ fields: { title: "Old boat" }, ...from("Old b") });
  answer("on-error", { status: 422 });
  expect(notices()).toEqual([expect.objectContaining({ message: expect.stringMatching(/^ ?“Old boat”$/) })]);
});

test("what is typed again without a line begins from what a co-writer has made of the text", () => {
  const { title, answer, store } = page();
  // The page showed "Old tide" once the first change was made, since a co-writer had written " tide".
  title("My Old", "Old");
  answer("on-error", { status: 0 });
  // The first change put "My " in front. Taking that back out of "My Old tide" leaves "Old tide",
  // which has the co-writer's word but not the writer's unsent one.
  title("My Old tides", "My Old tide");
  const next = page(store);
  next.connect();
  expect(next.sent()).toMatchObject({
    fields: { title: "My Old tides" },
    "typed-from": dict([[[":title"], "Old tide"]]),
  });
});

test("a list that is changed twice without a line goes with what stood there at first", () => {
  const { tag, answer, store } = page();
  tag("noir");
  answer("on-error", { status: 0 });
  // The second tag begins from a list with "noir" in it, which was never saved, so the merged
  // change still begins from the empty list.
  tag("sea");
  const next = page(store);
  next.connect();
  expect(next.sent()).toMatchObject({
    "info-changes": dict([[[":tags"], ["noir", "sea"]]]),
    "typed-from": dict([[[":info", ":tags"], []]]),
  });
});

test("of what one types in two windows at once nothing is left to be sent again", () => {
  const first = page();
  const second = page(first.store);
  first.title("The old quay", "The quay");
  second.title("The quay at noon", "The quay");
  // Both windows write to one store, and each gets the answer to its own request.
  for (const { answer } of [first, second]) answer("then", {});
  const next = page(first.store);
  next.connect();
  expect(next.sent()).toBeUndefined();
});

test("on a closing page no older words follow the newest", () => {
  const first = page();
  for (const title of ["N", "New", "Newest"]) first.title(title);
  // Held from before the close, so that the answer to "N" can arrive after "Newest" has been sent.
  const onItsWay = first.lastRequest();
  first.close();
  first.answer("then", {}, onItsWay);
  expect(first.sent()).toEqual({ "script-id": "s1", fields: { title: "Newest" } });
});
