import { type HttpRequest, withEntry } from "@client/core/channels/backend-request";
import { type AppEvent, event } from "@client/core/loop/events";
import { describe, expect, test, vi } from "vitest";
import "@client/core/records/mutate";
import { question } from "@client/core/views/queries";
import "@client/core/views/query-table/window";
import "@client/core/records/remote-data";
import { type Topic, topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/core/routes/transition";
import { dict, dictById, getIn, type Keyword, lookup, type Path, setOf } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import "@client/sync/connection";
import "@client/ui/overlays/main-modal-events";
import "@client/ui/overlays/prompt";
import "./database-index";
import "./desk-queries";
import "./fetch";
import "./projects/folder-events";
import "./imports/imports";
import "./projects/project-events";
import { type Folder, folderPath, folderTreeCounts } from "./projects/project-records";
import "./queries";
import "./scripts/script-events";
import {
  displayTitle,
  type FolderId,
  type ProjectId,
  type Script,
  type ScriptId,
} from "@client/core/records/script-records";
import { filteredScripts } from "./lists/filtered-scripts";
import { tagIndex } from "./scripts/tags";
import "./topics";

vi.spyOn(console, "warn").mockImplementation(() => {});

const p1 = "p1" as ProjectId;
const s1 = "s1" as ScriptId;
const [outer, inner] = ["outer", "inner"] as [FolderId, FolderId];
const folders: readonly Folder[] = [
  { id: outer, "project-id": p1, "parent-id": null, label: "Outer" },
  { id: inner, "project-id": p1, "parent-id": outer, label: "Inner" },
];
const pilot: Script = { id: s1, title: "Pilot", "project-id": p1, "folder-id": outer };
const inFolder = topic(":desk/project-folder", p1, outer);
const withFields = { id: "t1", info: { structure: { "mustache-data": { name: "" } } } };

function desk(shown: Topic = topic(":desk"), more: object = {}) {
  const project = {
    id: p1,
    name: "Saltmarsh",
    "folder-ids": [outer, inner],
    info: { "default-template-id": "t1" },
  };
  const state = {
    topic: shown,
    "current-account": { id: "a1", name: "Ann", settings: { onboarding: { "completed?": true } } },
    "extra-data": { "imports?": true },
    desk: { "script-ids": [s1], "project-ids": [p1] },
    projects: dictById([project]),
    folders: dictById(folders),
    scripts: dict([[s1, pilot]]),
    "scripts/stale": dict([[s1, pilot]]),
    ...more,
  };
  const system = testSystem({ state: state as unknown as State, run: ["mutate"] });
  const requests = (uri: string) =>
    system.effects
      .flatMap(([key, value]) => (key === "http" ? (value as HttpRequest) : []))
      .filter((each) => each.uri === uri);
  return Object.assign(system, {
    requests,
    answer: (next: AppEvent | null | undefined, reply: unknown = {}) =>
      system.dispatch(withEntry(next!, ":reply", reply)),
    notices: () =>
      system
        .events()
        .flatMap(([id, payload]) => (id.startsWith(":notifications/") && getIn(payload, [":message"])) || []),
  });
}

test("the way back leads to the project that was left", () => {
  const page = desk();
  page.dispatch(event(":transition", { topic: inFolder }));
  page.dispatch(event(":transition", { topic: topic(":desk", "starred") }));
  page.dispatch(event(":transition", { topic: topic(":desk", ":back") }));
  expect(page.state.topic).toEqual([":desk", ":projects", p1]);
  expect(page.effect("set-browser-path")).toMatchObject({ path: "/desk/projects/p1" });
});

test.each<[component: Keyword, isLeft: boolean]>([
  [":reports", false],
  // It ends with its work.
  [":spinner", true],
])("the dialog %s that was left open lies over the desk: %s", (component, isLeft) => {
  const page = desk(topic(":drafts", "d" as DraftId));
  page.dispatch(event(":main-modal/open", { component }));
  page.dispatch(event(":transition", { topic: topic(":desk") }));
  expect(page.state["desk/state"]?.["main-modal"]?.["open?"]).toBe(isLeft);
});

test.each([
  [[], 1],
  [["archived-for-inactivity"], 0],
])("an archived account that has seen %j is told so %i times", (dismissed, times) => {
  const page = desk(topic(":desk"), {
    "current-account": { id: "a1", "archived?": true, settings: { dismissed } },
  });
  page.dispatch(event(":desk/loaded", {}));
  expect(page.events().filter(([id]) => id === ":ui.prompt/open")).toHaveLength(times);
});

test("a copy of an assignment is named once after its student, and found by them in a list", () => {
  const student = { "access-level": ":project", info: { "assigned-to": "sam@example.com" } } as const;
  const essay: Script = { ...pilot, ...student, title: "Essay", "draft-ids": ["d" as DraftId] };
  const records = dict([[s1, essay]]);
  const list = {
    kind: ":all",
    "all?": false,
    isPlumetta: true,
    topic: undefined,
    account: undefined,
  } as const;
  const { scripts } = filteredScripts({ ...list, view: { query: "sam" }, records, stubs: records });
  const titles = [essay, ...scripts].map((each) => displayTitle(each, (_, english) => english));
  expect(titles).toEqual(["Essay – sam@example.com", "Essay – sam@example.com"]);
  // Its teacher has made it, and many others.
  const account = { id: "a1" } as never;
  const copies = dict([[s1, { ...essay, "created-by": "a1" }]]);
  const shown = ([":my", ":others"] as const).map(
    (id) =>
      filteredScripts({ ...list, account, view: { "filter-id": id }, records: copies, stubs: copies }).scripts
        .length,
  );
  expect(shown).toEqual([0, 1]);
});

test("a script is found by its title and subtitle together, as its row says them", () => {
  const dark: Script = { ...pilot, title: "Dark", subtitle: "Pilot", "draft-ids": ["d" as DraftId] };
  const records = dict([[s1, dark]]);
  const list = {
    kind: ":all",
    "all?": false,
    isPlumetta: false,
    topic: undefined,
    account: undefined,
  } as const;
  const { scripts } = filteredScripts({ ...list, view: { query: "dark pilot" }, records, stubs: records });
  expect(scripts).toHaveLength(1);
});

test("a record that was fetched earlier doesn't hide what the desk's answer says", () => {
  const page = desk();
  page.dispatch(event(":desk/fetch", { "force?": true }));
  const archived = { ...pilot, "archived?": true, "scripts/stale?": true };
  page.answer(
    page.requests("/data")[0]?.then,
    dict<Path, unknown>([[[":scripts/stale"], dict([[s1, archived]])]]),
  );
  expect(page.ask(question(":desk/scripts"))).toMatchObject([{ "archived?": true, "scripts/stale?": false }]);
  expect(page.requests("/data")).toHaveLength(1);
});

test.each([true, false])(
  "once there is a connection, a desk that failed to load (%s) is fetched",
  (hasFailed) => {
    const page = desk(topic(":desk"), { desk: { "remote/error": hasFailed } });
    page.dispatch(event(":backend/connected"));
    expect(page.requests("/data")).toHaveLength(hasFailed ? 1 : 0);
  },
);

test.each([
  ["The Baker’s Wife – Part 2", "delete The Baker's Wife - Part 2"],
  ['The "Best"...', "delete The “Best”…"],
])("the project %s is deleted by whoever types %s", (name, typed) => {
  const settings = dict([[":projects/delete-confirmation", typed]]);
  const page = desk(topic(":desk"), { projects: dictById([{ id: p1, name }]), edit: { ui: { settings } } });
  page.dispatch(event(":projects/delete", { "project-id": p1 }));
  expect(page.notices()).toEqual([]);
});

test("nested tags list their scripts at every level", () => {
  const { all, paths } = tagIndex([
    { id: s1, info: { tags: ["a/b"] } },
    { id: "s2" as ScriptId, info: { tags: ["a"] } },
  ]);
  expect([...all].sort()).toEqual(["a", "a/b"]);
  expect(lookup(paths, [])?.["sub-tags"]).toEqual(setOf(["a"]));
  expect([...lookup(paths, ["a"])!["script-ids"]].sort()).toEqual(["s1", "s2"]);
});

describe("folders", () => {
  test("count what lies in them at any depth", () => {
    const counts = folderTreeCounts(p1, folders, [pilot, pilot, { ...pilot, "folder-id": inner }]);
    expect([outer, inner].map((id) => Object.values(lookup(counts, id)!))).toEqual([
      [1, 2, 3],
      [0, 1, 1],
    ]);
  });

  test("that form a ring have a path all the same", () => {
    const ring = dictById(
      folders.map((each) => ({ ...each, "parent-id": each.id === outer ? inner : outer })),
    );
    expect(folderPath(ring, inner).map(({ id }) => id)).toEqual([outer, inner]);
  });

  test("aren't moved into themselves", () => {
    const page = desk();
    page.dispatch(event(":folders/move", { "folder-id": outer, "parent-id": inner }));
    expect([page.requests("/data"), page.notices()]).toEqual([[], ["A folder can't be moved into itself."]]);
  });

  test("get a script back when its move fails", () => {
    const page = desk();
    const places = () =>
      [":scripts", ":scripts/stale"].map((root) => getIn(page.state, [root, s1, ":folder-id"]));
    page.dispatch(event(":scripts/set-folder", { "script-id": s1, "folder-id": null }));
    expect(places()).toEqual([null, null]);
    page.answer(page.requests("/data")[0]?.["on-error"], { status: 0 });
    expect(places()).toEqual([outer, outer]);
    expect(page.notices()).toContain("The script could not be moved.");
  });
});

describe("a new script", () => {
  const templates = { "desk/state": { templates: { outline: [withFields], format: [{ id: "t2" }] } } };

  test("is asked for once, and again after a failure with what was typed", () => {
    const page = desk(inFolder);
    page.dispatch(event(":scripts/new"));
    page.dispatch(event(":scripts.new/set-meta-data", { title: "Bellows" }));
    page.dispatch(event(":scripts.new/create"));
    page.dispatch(event(":scripts.new/create"));
    page.answer(page.requests("/scripts")[0]?.then, { error: "Full" });
    expect(page.ask(question(":scripts/new"))).toMatchObject({ "open?": true, error: "Full" });
    page.dispatch(event(":scripts.new/create"));
    const params = {
      title: "Bellows",
      "written-by": "Ann",
      "page-target": 110,
      "project-id": p1,
      "folder-id": outer,
    };
    expect(page.requests("/scripts").map((request) => request.params)).toEqual([params, params]);
  });

  test("whose button was clicked twice still gets the next words", () => {
    const page = desk(topic(":desk"), { app: "plumetta" });
    page.dispatch(event(":scripts/new"));
    // The second press has let them go.
    page.dispatch(event(":scripts/new"));
    expect(page.requests("/scripts")).toHaveLength(1);
    expect(page.effects.filter(([key]) => key === "hold-keys")).toHaveLength(2);
  });

  test("made on the page of a project that can only be read becomes one's own", () => {
    const page = desk(inFolder, { projects: dictById([{ id: p1, role: "readonly" }]) });
    page.dispatch(event(":scripts/new"));
    page.dispatch(event(":scripts.new/create"));
    // Asked for while it could still be written in.
    page.dispatch(event(":scripts.new/cancel"));
    page.dispatch(event(":scripts.new/create", { "project-id": p1 }));
    expect(page.requests("/scripts")).toHaveLength(2);
    for (const { params } of page.requests("/scripts")) expect(params).not.toHaveProperty("project-id");
  });

  test("waits for the data of the project's template, unless another is chosen", () => {
    const page = desk(inFolder, templates);
    page.dispatch(event(":scripts/new"));
    page.dispatch(event(":scripts.new/create"));
    expect(page.requests("/scripts")).toEqual([]);
    page.dispatch(event(":scripts.new/set-meta-data", { title: "Bellows", "template-id": "t2" }));
    page.dispatch(event(":scripts.new/create"));
    expect(page.requests("/scripts")[0]?.params).toMatchObject({ title: "Bellows", template: { id: "t2" } });
  });

  test("isn't put into the project whose template asked for data until Back led away", () => {
    const page = desk(inFolder, { ...templates, app: "plumetta" });
    page.dispatch(event(":scripts/new"));
    expect(page.requests("/scripts")).toEqual([]);
    page.dispatch(event(":transition", { topic: topic(":desk") }));
    page.dispatch(event(":scripts/new"));
    expect(page.requests("/scripts")).toHaveLength(1);
    expect(page.requests("/scripts")[0]?.params).not.toHaveProperty("project-id");
  });

  test("names whoever begins a document, but not whoever imports one", () => {
    const page = desk(topic(":desk"), { app: "plumetta" });
    page.dispatch(event(":scripts/new"));
    expect(page.requests("/scripts")[0]?.params).toMatchObject({ "written-by": "Ann" });
    const other = desk(topic(":desk"), { app: "plumetta" });
    other.dispatch(event(":scripts.new/create", { file: new File([""], "a.md") }));
    expect(other.requests("/import_scripts")[0]?.params).not.toHaveProperty("written-by");
  });

  test("is made of each dropped file in turn, in the folder on screen and past any template", () => {
    const page = desk(inFolder, { ...templates, app: "plumetta" });
    const files = ["my_first SCRIPT.fdx", "photo.png", "v1.2.md"].map((name) => new File([""], name));
    page.dispatch(event(":import/drop-files", { "ok?": true, files }));
    expect(page.notices()).toContain('Not imported: "photo.png".');
    page.answer(page.requests("/import_scripts")[0]?.then, { "hash-id": "d1" });
    expect(page.requests("/import_scripts")).toMatchObject([
      { file: files[0], params: { title: "My First Script", "project-id": p1, "folder-id": outer } },
      { file: files[2], params: { title: "V1.2", "project-id": p1, "folder-id": outer } },
    ]);
  });
});
