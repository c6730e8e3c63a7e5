// Every client with the real desktop host around it: a change of screen there ends as it does in a browser.
import { type AppEvent, event } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { unsentTextPath } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { testHost } from "@desktop-host/test-host";
import { conclusionText } from "@features/reviews/queries";
import { assignmentFlag } from "@features/teams/assignment-events";
import { dict, entries, setIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { DraftId } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "./features";
import "./late";

const line = newParagraph(":action", { content: { t: "One" } });
const document = { paragraphs: dict([[line.id, line]]), "paragraph-order": [line.id] };
const [main, copy] = ["main", "copy"].map((id) => topic(":drafts", id as DraftId)) as [Topic, Topic];
const desk = topic(":desk");

const signedIn = {
  app: "plumetta",
  "current-account": { id: "a1", settings: { experience: ":pro", onboarding: { "completed?": true } } },
  scripts: dict([["s1", { id: "s1", "master-id": "main", "draft-ids": ["main", "copy"] }]]),
  "draft-infos": dict(["main", "copy"].map((id) => [id, { id, "script-id": "s1" }])),
} as unknown as State;

const inDraft = {
  topic: main,
  document,
  outbox: { "base-id": 1 },
  edit: { draft: { id: "main", "script-id": "s1" }, loading: ":done", "opened?": true, "subscribed?": true },
} as unknown as State;

const windowWith = (state: State) =>
  testSystem({
    state: { ...signedIn, ...state },
    onError: (error) => {
      throw error;
    },
  });

const noticesOf = ({ edit }: State) =>
  Array.from(entries(edit?.notifications), ([, each]) => each.title ?? each.message);

/** A window of the application, which hears what the host says to it. */
async function open(state: State, host = testHost(), index = 0) {
  const app = windowWith({ ...state, "env-info": { ...state["env-info"], "desktop?": true, "app?": true } });
  let [asked, heard] = [0, 0];
  const settle = async () => {
    for (; asked < app.effects.length; asked++) {
      const [name, messages] = app.effects[asked]!;
      if (name !== "host/events" || !Array.isArray(messages)) continue;
      for (const message of messages) if (message[0] === ":transition") await host.say(message, index);
    }
    const { sent } = host.shell.windows[index]!;
    const texts = sent.slice(heard).flatMap(([channel, text]) => (channel === "app-dispatch" ? [text!] : []));
    heard = sent.length;
    for (const text of texts) app.dispatch(event(":app/dispatch", text));
    if (texts.length > 0) await settle();
  };
  await host.say([":app/ready", {}], index);
  await host.say([":transition", { topic: state.topic, "app-ok?": true }], index);
  await settle();
  return {
    host,
    app,
    async do(...events: readonly AppEvent[]) {
      for (const each of events) app.dispatch(each);
      await settle();
    },
    settle,
    notices: () => noticesOf(app.state),
  };
}

test.each<[string, AppEvent, State, Topic, string]>([
  [
    "edits that don't fit are in a copy",
    event(":backend/open-forked-draft", { "draft-id": "copy" as DraftId, topic: main }),
    inDraft,
    copy,
    "Could not auto-resolve conflict",
  ],
  [
    "an invitation wasn't mailed",
    event(":drafts/forked", { "copy-id": "copy" as DraftId, "not-mailed": ["b@example.org"] } as never),
    { ...inDraft, ui: { spinner: { "modal?": true } } } as never,
    copy,
    "The invitation could not be mailed to b@example.org.",
  ],
  [
    "a script was lost",
    event(":drafts/recovered", { topic: main, "draft-id": "copy" } as never),
    inDraft,
    copy,
    "The service has gone back",
  ],
  [
    "a comment wasn't sent",
    event(":backend/access-refused", { topic: main, "may-read?": false }),
    {
      ...inDraft,
      edit: { ...inDraft.edit, comments: { "new-comment": { content: { t: "Why?" } } } } as never,
    },
    desk,
    "Your comment was not sent",
  ],
  [
    "one has left",
    event(":collaborators/removed", { "self?": true } as never),
    inDraft,
    desk,
    "You removed yourself",
  ],
  [
    "a draft can't be read",
    event(":rejoin"),
    { ...inDraft, outbox: {}, "env-info": { channel: { "connected?": true } } } as never,
    desk,
    "Error accessing script",
  ],
  [
    "a project has gone",
    event(":desk/resolve-topic"),
    { topic: topic(":desk", ":projects", "p1") },
    topic(":desk", ":projects"),
    "This project was deleted",
  ],
  [
    "there are assignments",
    event(":templates.assignment/created", { "project-id": "p1", "invalid-emails": ["x"] } as never),
    { topic: desk, edit: { ui: { toggles: dict([[assignmentFlag, true]]) } } } as never,
    topic(":desk", ":projects", "p1"),
    "Assignment created. But not for",
  ],
  [
    "a merge has to wait",
    event(":merge/stored-work-found", { "draft-id": "copy" as DraftId }),
    {
      topic: topic(":merge", "copy" as DraftId),
      edit: { merge: { id: "copy", state: ":preflight" } },
    } as never,
    copy,
    "This draft has changes that weren't sent",
  ],
  [
    "a merge is done",
    event(":backend/merge-done", { "draft-id": "copy" } as never),
    { ...inDraft, topic: copy },
    main,
    "Merge done",
  ],
  [
    "a draft was reset",
    event(":revert-mode/reset-done"),
    { topic: topic(":snapshots", "n1" as never, "main" as DraftId) },
    main,
    "Draft reset",
  ],
  [
    "the assistant has finished",
    event(":ai.edits/finished", {
      "draft-id": "copy" as DraftId,
      message: "Done",
      "open-merge?": true,
      "rested?": true,
    }),
    inDraft,
    topic(":merge", "copy" as DraftId),
    "AI Edits",
  ],
  [
    "a review was taken back",
    event(":reviews/closed", { "review-id": "r1" } as never),
    { topic: topic(":reviews", "r1" as never, "main" as DraftId) },
    desk,
    "Review was removed",
  ],
  [
    "a conclusion wasn't sent",
    event(":reviews/closed", { "review-id": "r1" } as never),
    {
      topic: topic(":reviews", "r1" as never, "main" as DraftId),
      ...(setIn({}, unsentTextPath("a1", conclusionText("r1")), "Strong.") as State),
    },
    desk,
    "Your comment was not sent",
  ],
  [
    "a comment on an earlier version wasn't sent",
    event(":backend/access-refused", { topic: main, "may-read?": false }),
    {
      ...inDraft,
      topic: topic(":snapshots", "n1" as never, "main" as DraftId),
      edit: { ...inDraft.edit, comments: { "new-comment": { content: { t: "Why?" } } } as never },
    },
    desk,
    "Your comment was not sent",
  ],
])(
  "in a browser and in the application the next screen tells that %s",
  async (_, cause, state, next, notice) => {
    const browser = windowWith(state);
    browser.dispatch(cause);
    const window = await open(state);
    await window.do(cause);
    expect(browser.state.topic).toEqual(next);
    expect(window.app.state.topic).toEqual(next);
    expect(window.notices().join()).toContain(notice);
    expect(window.notices()).toEqual(noticesOf(browser.state));
  },
);

test("what the menu wants of the desk happens there", async () => {
  const window = await open(inDraft);
  const file = window.app.state["app-menu"]?.find(({ label }) => label === "File");
  const eventsOf = (label: string) =>
    file?.items.flatMap(
      (item) => ("label" in item && item.label === label && item.events) || [],
    ) as AppEvent[];
  await window.do(...eventsOf("New document..."));
  expect(window.app.effect("http")).toMatchObject({ uri: "/scripts" });
  await window.do(event(":transition", { topic: main }), ...eventsOf("Import..."));
  expect([window.app.state.topic, window.notices()]).toEqual([
    desk,
    [expect.stringContaining("drop any files")],
  ]);
});

test("a draft that another window shows comes forward there, and this one stays where it is", async () => {
  const first = await open(inDraft);
  await first.do(event(":transition", { topic: copy, "new-window?": true }));
  const second = await open({ ...inDraft, topic: copy }, first.host, 1);
  await first.settle();
  const then = event(":scripts/new", { "import?": true });
  await first.do(event(":transition", { topic: copy, dispatch: [event(":drafts/when-loaded", { then })] }));
  await second.settle();
  expect([first.app.state.topic, second.notices().length]).toEqual([main, 1]);
  expect(first.host.shell.windows[1]!.done).toContain("focus");
  // Once it is free, it opens here.
  await second.do(event(":transition", { topic: desk }));
  await first.settle();
  await first.do(event(":transition", { topic: copy }));
  expect(first.app.state.topic).toEqual(copy);
});

test.each<[string, AppEvent, object, string[]?]>([
  ["it was merged", event(":backend/merge-done", { "draft-id": "copy" as DraftId }), {}],
  [
    "nothing has changed in it",
    event(":merge/snapshots-loaded"),
    {
      topic: topic(":merge", "copy" as DraftId),
      edit: { merge: { id: "copy", "main-id": "main", state: ":loading" } },
    },
  ],
  [
    "it was archived",
    event(":drafts/leave-archived", { "draft-id": "copy" as DraftId, "script-id": "s1" as never }),
    { edit: { ...inDraft.edit, comments: { "new-comment": { content: { t: "Why?" } } } } },
    ["Your comment was not sent"],
  ],
])(
  "a copy's window goes to the desk when %s, and the main draft's tells of it",
  async (_, cause, state, own = []) => {
    const first = await open(inDraft);
    await first.do(event(":transition", { topic: copy, "new-window?": true }));
    const second = await open({ ...inDraft, topic: copy, ...state } as State, first.host, 1);
    await second.do(cause);
    await first.settle();
    expect([first.app.state.topic, second.app.state.topic]).toEqual([main, desk]);
    expect([first.notices().length, second.notices()]).toEqual([1, own]);
    expect(first.host.shell.windows[0]!.done).toContain("focus");
  },
);

test("half a remark on a copy that is merged goes on in the window that shows the main draft", async () => {
  const withComments = (id: string, comments: object) =>
    ({ ...inDraft, edit: { ...inDraft.edit, comments: { "draft-id": id, ...comments } } }) as never as State;
  const first = await open(withComments("main", {}));
  await first.do(event(":transition", { topic: copy, "new-window?": true }));
  const written = { id: "c1", "paragraph-id": line.id, content: { t: "Why?" } };
  const state = { ...withComments("copy", { "new-comment": written }), topic: copy };
  const second = await open(state, first.host, 1);
  await second.do(event(":backend/merge-done", { "draft-id": "copy" as DraftId }));
  await first.settle();
  expect(first.app.state.edit?.comments?.["new-comment"]).toMatchObject(written);
});
