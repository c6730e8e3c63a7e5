import { dict, type Keyword } from "@model/data";
import { expect, test } from "vitest";
import "./mutate";
import "./unsent-actions";
import { event } from "../loop/events";
import { memoryStore, openLocalStorage } from "../storage/local-storage";
import { testSystem } from "../test-system";
import { action } from "./mutations";

declare module "./mutations" {
  interface Mutations {
    ":test/name": (name: string) => object;
  }
}

/** Windows of one browser whose requests the test answers. */
function browser() {
  const store = memoryStore();
  let windows = 0;
  return (role = "admin") => {
    const { dispatch, effects } = testSystem({
      state: {
        "current-account": { id: "ada" },
        "env-info": { channel: { "connected?": true } },
        projects: dict([["series", { role }]]),
      } as never,
      run: ["keep", "drop", "check", "find"].map((name) => `unsent-actions/${name}`).concat("mutate"),
      given: {
        ":editor.system/storage": openLocalStorage(store, memoryStore()),
        ":broadcast-channel": { tabId: String(++windows) } as never,
      },
    });
    const requests = () => effects.filter(([key]) => key === "http").map(([, request]) => request as Request);
    const answer = (status: number) => {
      const { then, "on-error": failed } = requests().at(-1)!;
      const [id, payload] = status === 200 ? then : failed;
      dispatch([id, { ...payload, reply: { status } }] as never);
    };
    return {
      name: (name: string) =>
        dispatch(event(":mutate", { action: action(":test/name", name), "keep-as": ["name", "of", "it"] })),
      renameProject: (name: string) => {
        const renaming = action(":projects/rename", { "project-id": "series", name });
        dispatch(event(":mutate", { action: renaming, "keep-as": [":projects", "series", ":name"] }));
      },
      connect: () => dispatch(event(":mutate/send-unsent")),
      sent: () => requests().map(({ params }) => params.mutation[1]),
      answer,
    };
  };
}
type Request = {
  readonly params: { readonly mutation: readonly unknown[] };
  readonly then: readonly [Keyword, object];
  readonly "on-error": readonly [Keyword, object];
};

test("a name that was typed without a line is sent with the next one, also by another page, and only the newest", () => {
  const open = browser();
  const first = open();
  first.name("Old");
  first.answer(0);
  first.name("New");
  // The service's disk is full.
  first.answer(507);
  first.connect();
  expect(first.sent()).toEqual(["Old", "New", "New"]);
  const second = open();
  second.connect();
  expect(second.sent()).toEqual(["New"]);
  second.answer(200);
  const third = open();
  third.connect();
  expect(third.sent()).toEqual([]);
});

test("a name that waits without a line doesn't follow the newer one of another window", () => {
  const open = browser();
  const first = open();
  first.name("Old");
  first.answer(0);
  const second = open();
  second.name("New");
  second.answer(200);
  for (const page of [second, first]) page.connect();
  expect([second.sent(), first.sent()]).toEqual([["New"], ["Old"]]);
});

test("what the service refuses is given up", () => {
  const open = browser();
  const page = open();
  page.name("Taken");
  page.answer(422);
  page.connect();
  expect(page.sent()).toEqual(["Taken"]);
});

test("a change for which the writer has lost the right holds up no other one", () => {
  const open = browser();
  const first = open();
  first.renameProject("Second Season");
  first.name("New");
  const second = open("readonly");
  second.connect();
  expect(second.sent()).toEqual(["New"]);
});
