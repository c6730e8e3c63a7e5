// @vitest-environment happy-dom
// The service takes its time, and the writer goes elsewhere: what they have asked for belongs where they did so.
import { onErrand } from "@client/core/loop/event-loop";
import { type AppEvent, event } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import { carriedEditState } from "@client/core/state/carried-state";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { formOf } from "@client/ui/forms";
import { newMemberSetting } from "@features/contacts/group-events";
import { copyForm, copyModal } from "@features/merge/copies/copy-events";
import { outlineFields } from "@features/outline/suggestions/suggestion-events";
import { chosenPeople } from "@features/sharing/invite";
import { assignmentEmails, assignmentFlag, closeAssignment } from "@features/teams/assignment-events";
import { decode, dict, encode, entries, getIn, lookup, type Path } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { expect, test, vi } from "vitest";
import "./features";
import "./late";

const draft = (id: string): Topic => topic(":drafts", id as DraftId);
const folder = (id: string): Topic => topic(":desk/project-folder", "p1" as never, id as never);

/** Both scripts have a main draft of their name. */
const scripts = dict(["a", "b"].map((id) => [id, { id, "master-id": id, "project-id": "p1", info: {} }]));

function stateIn(screen: Topic, more: object = {}): State {
  const id = screen[0] === ":drafts" ? screen[1] : undefined;
  const card = { ...newParagraph(":outline/character" as never), id: `card-${id}` as ParagraphId };
  return {
    topic: screen,
    scripts,
    projects: dict([["p1", { id: "p1", role: "owner", "folder-ids": ["f1", "f2"] }]]),
    "current-account": { id: "a1", settings: { onboarding: { "completed?": true } } },
    "env-info": { channel: { "connected?": true } },
    ...(id && {
      document: { paragraphs: dict([[card.id, card]]), "paragraph-order": [] },
      outbox: { "base-id": 1 },
      edit: { draft: { id, "script-id": id }, loading: ":done", "opened?": true },
    }),
    ...more,
  } as unknown as State;
}

/** A client whose requests are answered when the test says so. */
function open(state: State) {
  const waiting: { readonly asked: unknown; readonly answer: (reply: unknown) => void }[] = [];
  const fetch = async (_: unknown, options?: RequestInit) =>
    new Promise<Response>((resolve) => {
      const { body } = options ?? {};
      const asked = decode(String(body instanceof FormData ? body.get("body-params") : body));
      // Nobody waits for a list of scripts here.
      if (getIn(asked, [":query"]) === undefined && getIn(asked, [":queries"]) === undefined)
        waiting.push({ asked, answer: (reply) => resolve(new Response(encode(reply))) });
    });
  vi.stubGlobal("fetch", fetch);
  Object.assign(window, { fetch });
  const app = testSystem({
    state,
    run: ["http", "mutate", "resize-image"],
    given: {
      platform: { window, now: () => 0, newId: () => crypto.randomUUID() },
      ":broadcast-channel": { tabId: "t" },
      ":csrf-token-store": { value: null },
      ":analyzer": { post() {} },
    } as never,
  });
  // On a busy machine one longer timer would come before its turn.
  const settle = async () => {
    for (let turn = 0; turn < 10; turn++) await new Promise((resolve) => setTimeout(resolve));
  };
  return {
    app,
    waiting,
    settle,
    /** As if the writer had gone there. */
    goTo(next: State) {
      app.system[":app-state"].value = { ...app.state, ...next };
    },
    async answer(reply: unknown) {
      await settle();
      waiting.shift()!.answer(reply);
      await settle();
    },
  };
}

const at = (map: unknown, ...path: Path) => getIn(map as State, path);

test("a title page's picture goes to the script for which it was chosen", async () => {
  const { app, goTo, answer } = open(stateIn(draft("a")));
  const then = event(":page/set-title-image");
  app.dispatch(event(":scripts/add-image", { file: new File(["x"], "x.png"), then }));
  goTo(stateIn(draft("b")));
  await answer({ "then-params": { "image-id": "i1", "script-id": "a" } });
  const picture = (id: string) => at(app.state, ":scripts", id, ":info", ":title-page", ":image-id");
  expect([picture("a"), picture("b")]).toEqual(["i1", undefined]);
  expect(app.state.edit?.history).toBeUndefined();
});

const ann = { email: "ann@example.org" };

type Opened = ReturnType<typeof open>["app"];
const asksService = (app: Opened) => app.events().some(([id]) => id === ":when-all-sent");

test.each<[form: string, filled: readonly AppEvent[], opened: AppEvent, isFilled: (app: Opened) => boolean]>([
  [
    "an invitation",
    [
      event(":share-modal/toggle", { "open?": true }),
      event(":ui/add", { setting: ":share-modal/invitees", item: ann }),
      event(":invitations/create", {}),
      event(":share-modal/toggle", { "close?": true }),
    ],
    event(":share-modal/toggle", { "open?": true }),
    (app) => chosenPeople(app.state).length > 0,
  ],
  [
    "an assignment",
    [event(":ui/set-value", { setting: assignmentEmails("a"), value: ann.email })],
    event(":templates.assignment/create"),
    asksService,
  ],
  [
    "an outline by the assistant",
    [event(":ui/set-value", { setting: outlineFields("a").idea, value: { t: "A flood" } })],
    event(":ai.outlining/start"),
    asksService,
  ],
])("%s that was given up in one script begins empty in the next", async (_, filled, opened, isFilled) => {
  const isFilledIn = async (id: string) => {
    const { app, goTo, settle } = open(stateIn(draft("a")));
    for (const each of filled) app.dispatch(each);
    await settle();
    const next = stateIn(draft(id));
    goTo({ ...next, edit: { ...carriedEditState(app.state), ...next.edit } } as State);
    app.dispatch(opened);
    return isFilled(app);
  };
  expect([await isFilledIn("a"), await isFilledIn("b")]).toEqual([true, false]);
});

const files = ["one.txt", "two.txt", "three.txt"].map((name) => new File(["x"], name));
const dropFiles = event(":scripts.new/bulk-import", { items: files, "project-id": "p1" as never });

test("files go to the folder into which they were dropped", async () => {
  const { app, goTo, answer, waiting } = open(stateIn(folder("f1")));
  const folders: unknown[] = [];
  app.dispatch(dropFiles);
  for (const next of [folder("f2"), draft("a"), folder("f1")]) {
    folders.push(at(waiting[0]?.asked, ":folder-id"));
    goTo(stateIn(next));
    await answer({ "hash-id": "new", "script-id": "new" });
  }
  expect(folders).toEqual(["f1", "f1", "f1"]);
});

test("each drop of files says that it is being imported until its last one is there", async () => {
  const { app, answer } = open(stateIn(folder("f1")));
  const notices = () => Array.from(entries(app.state.edit?.notifications), ([, { message }]) => message);
  app.dispatch(event(":scripts.new/bulk-import", { items: files.slice(0, 2), "project-id": "p1" as never }));
  app.dispatch(event(":scripts.new/bulk-import", { items: files.slice(2), "project-id": "p1" as never }));
  const shown = [notices().length];
  const script = { "hash-id": "new", "script-id": "new" };
  // The first of two, the only one, and the second of two.
  for (const reply of [script, { error: "This can't be read" }, script]) {
    await answer(reply);
    shown.push(notices().filter((message) => message === "Importing...").length);
  }
  expect(shown).toEqual([2, 2, 1, 0]);
});

test("an account is kept if its writer says so before this device was searched for unsent work", () => {
  const isDeleted = (closes: boolean) => {
    const { app } = open(stateIn(topic(":desk")));
    app.dispatch(event(":desk/toggle-delete-account", {}));
    app.dispatch(event(":accounts/?delete", { reason: "" }));
    if (closes) app.dispatch(event(":desk/toggle-delete-account", { "close?": true }));
    app.dispatch(event(":accounts/work-read", { reason: "" }));
    return app.events().some(([id]) => id === ":accounts/delete");
  };
  expect([isDeleted(false), isDeleted(true)]).toEqual([true, false]);
});

test("files that are being imported leave the dialog for a new script alone", async () => {
  const { app, answer, waiting } = open(stateIn(folder("f1")));
  const dialog = () => app.state["desk/state"]?.["scripts/new"];
  const script = { "hash-id": "new", "script-id": "new" };
  app.dispatch(dropFiles);
  app.dispatch(event(":scripts/new", {}));
  app.dispatch(event(":scripts.new/set-meta-data", { title: "Heat", subtitle: "Draft" }));
  await answer(script);
  expect(at(waiting[0]?.asked, ":subtitle")).toBeUndefined();
  await answer({ error: "This can't be read" });
  await answer(script);
  expect([app.state.topic, dialog()?.["open?"], dialog()?.error]).toEqual([folder("f1"), true, undefined]);
  app.dispatch(event(":scripts.new/create", {}));
  expect(at(waiting.at(-1)?.asked, ":title")).toBe("Heat");
});

test("an import that was cancelled leaves the dialog to the next script", async () => {
  const { app, answer } = open(stateIn(folder("f1")));
  app.dispatch(event(":scripts/new", {}));
  app.dispatch(event(":scripts.new/create", { file: new File(["x"], "Alien.pdf") }));
  app.dispatch(event(":scripts.new/cancel"));
  app.dispatch(event(":scripts/new", {}));
  app.dispatch(event(":scripts.new/set-meta-data", { title: "Heat" }));
  await answer({ "hash-id": "new", "script-id": "new" });
  const { "scripts/new": dialog, "scripts.new/meta-data": typed } = app.state["desk/state"] ?? {};
  expect([app.state.topic, dialog?.["open?"], typed?.title]).toEqual([folder("f1"), true, "Heat"]);
});

test("a new document is made while files are still being imported", () => {
  const { app } = open(stateIn(folder("f1"), { app: "plumetta" }));
  app.dispatch(dropFiles);
  const before = app.effects.length;
  app.dispatch(event(":scripts/new", {}));
  // The keys are for the new text, however long that takes.
  const waits = app.effects.slice(before).find(([name]) => name === "hold-keys")?.[1] as Path;
  expect(getIn(app.state, waits)).toBe(true);
  // Nothing else here takes words, so their writer gets them back.
  app.dispatch(event(":scripts.new/failed", { "blank?": true }));
  expect([app.effect("drop-typing"), app.effect("focus-field")]).toEqual([true, undefined]);
});

test("a duplicated project leaves the dialog for a new one open", async () => {
  const { app, answer } = open(stateIn(topic(":desk", ":projects")));
  app.dispatch(event(":projects/create", { name: "Copy", "duplicate-of": "p1" as never }));
  app.dispatch(event(":projects/new"));
  await answer({ "then-params": { "project-id": "p2" } });
  expect(app.state["desk/state"]?.["projects/new"]).toMatchObject({ "open?": true });
});

const projects = topic(":desk", ":projects");
const copy = { "copy-id": "c" };
const createProject = event(":projects/create", { name: "New" });

test.each<
  [what: string, screen: Topic, asked: readonly AppEvent[], close: AppEvent | null, made: object, Topic]
>([
  [
    "a project",
    projects,
    [event(":projects/new"), createProject],
    event(":projects.new/cancel"),
    { "project-id": "p2" },
    topic(":desk", ":projects", "p2" as never),
  ],
  [
    "an assignment",
    draft("a"),
    [
      event(":ui/toggle-on", { flag: assignmentFlag }),
      event(":templates.assignment/send", { emails: [ann.email], "draft-id": "a" } as never),
    ],
    closeAssignment,
    { "project-id": "p2" },
    topic(":desk", ":projects", "p2" as never),
  ],
  [
    "a shared copy",
    draft("a"),
    [event(":ui/toggle-on", { flag: copyModal }), event(":drafts/fork", {})],
    event(":drafts/close-alt-draft-modal"),
    copy,
    draft("c"),
  ],
  [
    "a private copy",
    draft("a"),
    [event(":drafts/make-private-copy", { "draft-id": "a" as DraftId, form: {} })],
    null,
    copy,
    draft("c"),
  ],
])("%s takes only those along who still wait for it", async (_, screen, asked, close, made, there) => {
  const shownAfter = async (closes: boolean) => {
    const { app, answer } = open(stateIn(screen));
    for (const each of asked) app.dispatch(each);
    // A spinner has its own ×.
    if (closes) app.dispatch(close ?? app.state["desk/state"]!["main-modal"]!["shadow-event"]!);
    await answer({ "then-params": made });
    const offered = app
      .events()
      .flatMap(([id, to]) => (id === ":transition/offer" ? [at(to, ":topic")] : []));
    return [app.state.topic, offered, app.effect("hold-words")];
  };
  expect((await shownAfter(false)).slice(0, 2)).toEqual([there, []]);
  expect(await shownAfter(true)).toEqual([screen, [there], undefined]);
});

test("the dialog for the next project is left alone by one that was cancelled", async () => {
  const { app, answer } = open(stateIn(projects));
  const newProject = event(":projects/new");
  for (const each of [newProject, createProject, event(":projects.new/cancel"), newProject])
    app.dispatch(each);
  await answer({ "then-params": { "project-id": "p2" } });
  expect([app.state.topic, app.state["desk/state"]?.["projects/new"]]).toEqual([projects, { "open?": true }]);
});

test("the dialog for the next copy is left alone by one that was closed", async () => {
  const { app, answer } = open(stateIn(draft("a")));
  const next = { "snapshot-id": "s2", "draft-id": "a" as DraftId };
  const typed = { ...next, "form-values": { "welcome-notes": "Hello" } };
  for (const each of [
    event(":ui/toggle-on", { flag: copyModal }),
    event(":drafts/fork", {}),
    event(":drafts/close-alt-draft-modal"),
    event(":snapshots/copy-to-branch", typed),
  ])
    app.dispatch(each);
  await answer({ "then-params": copy });
  expect([app.state.topic, isUiToggled(app.state, copyModal)]).toEqual([draft("a"), true]);
  expect(formOf(app.state, copyForm)).toEqual({ ...next, "welcome-notes": "Hello" });
});

test("an export's options are kept for the script that was exported, and a dialog opened since stays", async () => {
  const { app, goTo, answer } = open(stateIn(draft("a"), { app: "kestranepro" }));
  app.dispatch(event(":scripts/export", { format: ":pdf", watermark: "A" } as never));
  goTo(stateIn(draft("b")));
  app.dispatch(event(":export-dialog/toggle"));
  await answer({ title: "A", ext: "pdf", url: "http://x.example/a.pdf" });
  const kept = (id: string) => at(app.state["current-account"], ":settings", ":scripts", id, ":export");
  expect([kept("a"), kept("b")]).toEqual([expect.anything(), undefined]);
  expect(app.state.edit?.["doc-menu"]?.["export-open?"]).toBe(true);
});

test.each([":scripts/export", ":scripts/export-cards", ":scripts/export-comments"] as const)(
  "the dialog in which %s was begun closes with its file",
  async (id) => {
    const { app, answer } = open(stateIn(draft("a"), { app: "kestranepro" }));
    app.dispatch(event(":export-dialog/toggle"));
    app.dispatch(event(id));
    await answer({ title: "A", ext: "pdf", url: "http://x.example/a.pdf" });
    expect(app.state.edit?.["doc-menu"]?.["export-open?"]).toBe(false);
  },
);

const picture = event(":cards/upload-character-pic", {
  "paragraph-id": "card-a" as ParagraphId,
  file: new File(["x"], "x.png", { type: "image/png" }),
});
const rewriting = event(":alts/add-ai-edit-session", {
  "paragraph-id": "card-a" as ParagraphId,
  pattern: ":shorter",
});

test.each([
  ["a card's picture", picture, { "image-id": "i1" }, ":image-id"],
  ["a rewritten paragraph", rewriting, { text: "New" }, ":session-alts"],
])("%s waits for its draft", async (_, asked, reply, field) => {
  const { app, goTo, answer } = open(stateIn(draft("a")));
  app.dispatch(asked);
  const left = app.state;
  goTo(stateIn(draft("b")));
  await answer({ "then-params": reply });
  const notices = app.events().filter(([id]) => id === ":notifications/show");
  expect(notices).toMatchObject([[":notifications/show", { "notification-id": ":transition/offer" }]]);
  goTo(left);
  app.dispatch(lookup(app.state["waiting-answers"], draft("a"))![0]!);
  expect(at(app.state, ":document", ":paragraphs", "card-a", field)).toBeTruthy();
});

test("a deleted contact closes itself only, and a new group belongs to its script", async () => {
  const { app, goTo, answer } = open(stateIn(draft("a")));
  const project = { "project-id": "p1" };
  const opened = () => at(app.state, ":edit", ":ui", ":settings", [":contacts/open-contact", "p1"]);
  app.dispatch(event(":contacts/open-contact", { ...project, "contact-id": "c1" }));
  app.dispatch(event(":contacts/delete", { ...project, "contact-id": "c1" }));
  app.dispatch(event(":contacts/open-contact", { ...project, "contact-id": "c2" }));
  await answer({});
  expect(opened()).toBe("c2");
  app.dispatch(event(":contact-groups/create", { name: "Crew" }));
  goTo(stateIn(draft("b")));
  await answer({ "then-params": { "group-id": "g1" } });
  const group = (id: string) => at(app.state, ":scripts", id, ":info", ":distro", ":group-id");
  expect([group("a"), group("b")]).toEqual(["g1", undefined]);
  const name = newMemberSetting("name", "g1");
  app.dispatch(event(":ui/set-value", { setting: name, value: "Ben" }));
  app.dispatch(
    event(":contact-groups/add-member", { "group-id": "g1", name: "Ada", email: "a@example.org" }),
  );
  await answer({});
  expect(uiSetting(app.state, name)).toBe("Ben");
});

test.each([
  [
    "status",
    "script-status",
    "script-id",
    event(":scripts/status-changed", { "script-id": "a" as never, "close?": true }),
  ],
  ["snapshot", "revision-config", "snapshot-id", event(":snapshots/close-revision-config")],
])("the dialog for the next %s stays open when the last one is saved", (_, dialog, key, saved) => {
  const openFor = (id: string) => stateIn(draft("a"), { edit: { [dialog]: { [key]: id, "open?": true } } });
  const app = testSystem({ state: openFor("b") });
  app.dispatch(onErrand(saved, { asked: openFor("a") }));
  expect(app.state.edit).toMatchObject({ [dialog]: { "open?": true } });
});

test("a project for the breakdown is made once, and opens it in its own script", async () => {
  const { app, goTo, answer, waiting, settle } = open(stateIn(draft("a")));
  const then = event(":breakdown-mode/toggle", { "open?": true });
  const create = event(":projects/create-for-breakdown", { "script-id": "a" as never, title: "A", then });
  app.dispatch(create);
  app.dispatch(create);
  await settle();
  expect(waiting).toHaveLength(1);
  await answer({ "then-params": { "project-id": "p2" } });
  goTo(stateIn(draft("b")));
  await answer({});
  expect(lookup(app.state["waiting-answers"], draft("a"))).toEqual([then]);
});

test.each([
  ["another script is open", stateIn(draft("b"))],
  ["it loads", stateIn(draft("a"), { document: undefined })],
])("what the assistant has made for a script waits for that while %s", (_, state) => {
  const app = testSystem({ state });
  const answers = [
    event(":translation-mode/ai-done", { topic: draft("a"), "translation-id": "t1" }),
    event(":ai.first-draft.backend/done", { topic: draft("a"), "draft-note-id": "n1" }),
    event(":ai.outlining.session.backend/changes", { topic: draft("a"), "session-id": "s1", changes: [] }),
  ];
  for (const each of answers) app.dispatch(each);
  expect(lookup(app.state["waiting-answers"], draft("a"))).toEqual(answers);
});

test("a finished review takes nobody away", () => {
  const app = testSystem({ state: stateIn(draft("b")) });
  const copy = { "draft-id": "c" as DraftId, "open-merge?": true, message: "Done", topic: draft("a") };
  app.dispatch(event(":ai.edits/finished", copy));
  expect(app.state.topic).toEqual(draft("b"));
});

test("what the service tells of one script leaves the next one alone", () => {
  const running = { "breakdown-mode": { "auto-running?": true } };
  const here = stateIn(draft("b"));
  const app = testSystem({ state: { ...here, edit: { ...here.edit, ...running } } });
  const snapshot = { "snapshot-id": "s", "draft-id": "a" as DraftId, "snapshot-record": {} as never };
  app.dispatch(event(":breakdown-mode/ai-finished", { topic: draft("a") }));
  app.dispatch(event(":snapshots/change-saved", snapshot));
  expect(app.state.edit).toMatchObject(running);
  expect(app.state.topic).toEqual(draft("b"));
  app.dispatch(event(":breakdown-mode/ai-finished", { topic: draft("b") }));
  expect(app.state.edit?.["breakdown-mode"]?.["auto-running?"]).toBe(false);
});

const sources = import.meta.glob<string>(["/src/{client,features}/**/*.{ts,tsx}", "!**/*.test.*"], {
  query: "?raw",
  import: "default",
  eager: true,
});

/** The events that a request to the service names for its answer. */
function answersIn(source: string): readonly string[] {
  const requests = source.matchAll(/\b(?:action: |method: ":|remote: |mutate: |requesting\(|add-image")/g);
  return [...requests].flatMap(({ index }) =>
    Array.from(
      source
        .slice(Math.max(0, index - 400), index + 900)
        .matchAll(/(?:then|"on-error")(?:: | = )(?:withEntry\()?event\(\s*"(:[^"]+)"/g),
      ([, id]) => id!,
    ),
  );
}

const rightElsewhere: ReadonlySet<string> = new Set([
  // Whoever signs in or out leaves the draft.
  ":login/fail",
  ":login/success",
  ":logout/complete",
  ":session/password-reset-done",
  // What waits until the open draft is sent is forgotten with it.
  ":production.distro/request-prepare",
  ":schedule.sync/-publish",
  // Asks for the comments on what is open.
  ":comments/reload-for-draft",
]);

test("an answer that was asked for in one script changes nothing in another", () => {
  const ids = new Set(Object.values(sources).flatMap(answersIn));
  const payload = {
    ...Object.fromEntries(["draft", "script"].map((kind) => [`${kind}-id`, "a"])),
    ...Object.fromEntries(["image", "group", "project", "snapshot"].map((kind) => [`${kind}-id`, "new"])),
    "paragraph-id": "card-a",
    dimensions: [10, 10],
    settings: { format: ":pdf" },
    reply: { "hash-id": "new", "script-id": "new", url: "http://x.example/a.pdf", title: "A", ext: "pdf" },
    then: event(":transition/done"),
    topic: draft("a"),
  };
  const other = "other";
  const records = dict(["a", other].map((id) => [id, { id, "master-id": id, "script-id": id, info: {} }]));
  const more = { app: "kestranepro", scripts: records, "draft-infos": records };
  const ofOther = (state: State) => [
    state.document,
    at(state, ":scripts", other),
    at(state, ":draft-infos", other),
  ];
  let tried = 0;
  const wrong = [...ids].filter((id) => {
    let hasFailed = false;
    const app = testSystem({
      state: stateIn(draft(other), more),
      onError: () => {
        hasFailed = true;
      },
    });
    const before = ofOther(app.state);
    const answer = [id, payload] as unknown as AppEvent;
    app.dispatch(onErrand(answer, { asked: stateIn(draft("a"), more) }));
    // It wants more than is made up here.
    if (hasFailed) return false;
    tried += 1;
    const sent = app.effects.filter(([name]) =>
      ["mutate", "backend", "http", "unsaved-settings/keep"].includes(name),
    );
    // Every request tells where the writer is.
    const named = encode(sent.map(([, value]) => value)).replaceAll(encode(draft(other)), "");
    return ofOther(app.state).some((value, k) => value !== before[k]) || named.includes(`"${other}"`);
  });
  expect(tried).toBeGreaterThan(100);
  expect(wrong.filter((id) => !rightElsewhere.has(id))).toEqual([]);
});

test.each<[string, State, offers: boolean]>([
  ["on the free desk", stateIn(topic(":desk")), false],
  ["into an open script", stateIn(draft("a")), true],
  [
    "over the name of a new folder",
    stateIn(topic(":desk"), { "desk/state": { "main-modal": { "open?": true } } }),
    true,
  ],
])("what was dropped %s opens or is offered", (_, state, offers) => {
  const { app } = open(state);
  app.dispatch(
    event(":scripts.new/created", {
      filename: "x.fdx",
      "remaining-files": [],
      reply: { "hash-id": "b", "script-id": "b" },
    } as never),
  );
  const asked = [":transition", ":transition/offer"].map((name) => app.events().some(([id]) => id === name));
  expect(asked).toEqual([!offers, offers]);
});

test.each([
  ["once the line is lost", false, false],
  ["before the first connection", undefined, true],
])("a new script that is asked for in another one, %s", async (_, isConnected, isSent) => {
  const { app, waiting, settle } = open(
    stateIn(draft("a"), { "env-info": { app: "plumetta", channel: { "connected?": isConnected } } }),
  );
  app.dispatch(event(":scripts.new/create", {}));
  await settle();
  expect(waiting.length > 0).toBe(isSent);
  expect(app.events().some(([id]) => id === ":notifications/show")).toBe(!isSent);
});
