// @vitest-environment happy-dom
import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { Script } from "@client/core/records/script-records";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext, useQuery } from "@client/core/views/view";
import { IndentGutter } from "@client/page/paragraphs/IndentGutter";
import { PlaceholderPanel } from "@client/page/paragraphs/PlaceholderPanel";
import { TitlePage } from "@client/page/title/TitlePage";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { DurationInput } from "@client/ui/inputs/DurationInput";
import { NoticeToast } from "@client/ui/overlays/NoticeLayer";
import { ContactSelect } from "@client/ui/pickers/ContactSelect";
import { panelOf } from "@features/settings/registry";
import { dict, dictById, getIn } from "@model/data";
import { statusesOf, withStatus } from "@model/statuses/statuses";
import { type ComponentType, useState } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { openContactSetting } from "./contacts/contact-events";
import "../features";
import "../late";
import { TimesOfDayRow } from "./formats/elements/TimesOfDayRow";
import { NoteCardPreview } from "./outline/cards/NoteCardPreview";
import { SceneFacts } from "./production/breakdown/BreakdownPanel";
import { ElementsBar } from "./production/elements/ElementsBar";
import { EditableCell } from "./schedule/board/cells";
import { useItem } from "./schedule/views/use-item";
import { KeyTable } from "./settings/api-keys/KeyTable";
import { StatusSettings } from "./statuses/StatusSettings";

declare module "@client/core/loop/events" {
  interface Events {
    ":test/bob-writes": Script;
    ":test/service-answers": { readonly name: string };
  }
}
handle(":test/bob-writes", (_, changes) => ({ "apply-ops": setKeysAt([":scripts", "s"], changes) }));
/** It has trimmed what was typed. */
handle(":test/service-answers", (_, { name }) => ({
  "apply-ops": [
    setAt([":contacts/info", "ann", ":name"], name),
    setAt([":scripts", "s", ":project-production", ":tags", "props", ":label"], name),
  ],
}));

/** Ada's window. Bob writes in the same script. */
function open(Form: ComponentType, more?: object) {
  const script = {
    id: "s",
    role: "owner",
    title: "Tide",
    subtitle: "A play",
    logline: "A house.",
    "current-status": { step: null, assigned: ["ada"], deadline: null },
  };
  const app = testSystem({
    run: ["mutate"],
    state: {
      "current-account": { id: "ada" },
      "env-info": { flavour: ":kestrane", channel: { "connected?": true } },
      edit: { draft: { "script-id": "s" } },
      scripts: dictById([script]),
      ...more,
    } as unknown as State,
  });
  const { dispatch, subscribe } = app;
  const context = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  // A menu that is just closing would still draw when the page is gone.
  onTestFinished(() => root.unmount());
  flushSync(() =>
    root.render(
      <AppContext value={context}>
        <Form />
      </AppContext>,
    ),
  );
  const field = (selector: string) => page.querySelector<HTMLInputElement>(selector)!;
  return {
    dispatch: (...events: readonly AppEvent[]) =>
      flushSync(() => {
        for (const each of events) dispatch(each);
      }),
    bob: (changes: Script) => flushSync(() => dispatch(event(":test/bob-writes", changes))),
    /** Behind what stands there, or in its place. */
    type(selector: string, letters: string, isOver = false) {
      const element = field(selector);
      element.focus();
      const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), "value")!;
      set!.call(element, isOver ? letters : element.value + letters);
      flushSync(() => element.dispatchEvent(new Event("input", { bubbles: true })));
    },
    field,
    leave: (selector: string) => flushSync(() => field(selector).blur()),
    /** To another window, which leaves the field the active one. */
    lookAway: (selector: string) =>
      flushSync(() => field(selector).dispatchEvent(new FocusEvent("focusout", { bubbles: true }))),
    sent: () => getIn(app.effect("http"), [":params", ":mutation", 1]),
  };
}

test("a letter in the document's info goes with what its field showed", () => {
  const ada = open(panelOf(":info")!);
  const logline = ada.field("#document-info-logline");
  logline.focus();
  logline.setSelectionRange(2, 2);
  ada.bob({ logline: "A house at sea." });
  expect(logline.selectionStart).toBe(2);
  ada.type("#document-info-logline", " Rain");
  const typed = "A house at sea. Rain";
  const sent = (from: string, logline: string) => ({
    "script-id": "s",
    fields: { logline },
    "typed-from": dict([[[":logline"], from]]),
  });
  expect(ada.sent()).toEqual(sent("A house at sea.", typed));
  // An answer to that letter, with Bob's next words.
  ada.bob({ logline: "A house. No rain." });
  expect(logline.value).toBe(typed);
  ada.leave("#document-info-logline");
  expect(logline.value).toBe("A house. No rain.");
});

test("a status that was only looked at keeps its new name", () => {
  const ada = open(StatusSettings);
  ada.dispatch(event(":status/edit", { kind: ":beat", "status-id": ":done" }));
  const statuses = withStatus(statusesOf(null), ":beat", { status: ":done", label: "Shot", color: ":teal" });
  ada.dispatch(event(":statuses/changed", { "script-id": "s", statuses }));
  ada.leave("#status-input-b-done");
  expect(ada.sent()).toBeUndefined();
  ada.type("#status-input-b-done", " twice");
  ada.leave("#status-input-b-done");
  expect(ada.sent()).toMatchObject({ label: "Shot twice" });
});

test("a line of the title page is saved when its writer presses what a notice offers", () => {
  const leave = event(":doc-menu/toggle", { "close?": true });
  const notice = {
    id: "n",
    message: "Ready",
    "shown-at": new Date(0),
    button: { label: "Open", event: leave },
  };
  const ada = open(() => (
    <>
      <TitlePage isSeason={false} />
      <NoticeToast notice={notice} />
    </>
  ));
  ada.dispatch(event(":doc-menu/toggle", { "open?": true }));
  ada.type(".is-author input", "Ada");
  const button = ada.field(".notice-toast button");
  // It leaves the keyboard in the field, and whoever only dismisses the notice types on there.
  const press = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
  expect([button.dispatchEvent(press), ada.sent()]).toEqual([false, undefined]);
  // The field goes with the click.
  flushSync(() => button.click());
  expect([ada.field(".is-author input"), ada.sent()]).toMatchObject([
    null,
    { fields: { "written-by": "Ada" } },
  ]);
});

test("a box of the title page stays open when its writer presses one of its styles or goes to another window", async () => {
  const ada = open(PlaceholderPanel);
  const edit = () => ada.dispatch(event(":page/open-placeholder-input", { field: ":contact" }));
  const field = () => document.querySelector<HTMLTextAreaElement>(".placeholder-panel textarea");
  edit();
  const box = field()!;
  box.focus();
  const press = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
  const isLeft = document.querySelector(".placeholder-panel button")!.dispatchEvent(press);
  await new Promise((done) => setTimeout(done));
  expect([isLeft, field() === box]).toEqual([false, true]);

  box.value = "Ada";
  // The field stays the active one.
  flushSync(() => box.dispatchEvent(new FocusEvent("focusout", { bubbles: true })));
  expect([field() === box, ada.sent()]).toMatchObject([true, { "script-id": "s" }]);
  box.value = "Ada, 555";
  flushSync(() => box.blur());
  expect(field() === null).toBe(true);
  edit();
  expect(field()!.value).toBe("Ada, 555");
});

test("who looks up the next name in another window goes on behind the space", () => {
  const ada = open(() => <TitlePage isSeason={false} />);
  ada.dispatch(event(":doc-menu/toggle", { "open?": true }));
  const author = ".is-author input";
  ada.type(author, "Ada and ");
  ada.lookAway(author);
  expect([ada.field(author).value, ada.sent()]).toMatchObject([
    "Ada and ",
    { fields: { "written-by": "Ada and" } },
  ]);
  ada.type(author, "Bob");
  ada.leave(author);
  expect(ada.field(author).value).toBe("Ada and Bob");
});

test("a field that shows what was typed in a form of its own does so once it is really left", () => {
  const committed: string[] = [];
  const ada = open(() => (
    <CommittedInput value="Harrow, Ada" onCommit={(typed) => void committed.push(typed)} />
  ));
  ada.type("input", "; ");
  ada.lookAway("input");
  ada.lookAway("input");
  ada.type("input", "Tom Reed");
  ada.leave("input");
  expect(committed).toEqual(["Harrow, Ada; ", "Harrow, Ada; Tom Reed"]);
  expect(ada.field("input").value).toBe("Harrow, Ada");
});

test("a field whose text is stored follows a co-writer while its writer is in another window", () => {
  let store = (_: string) => {};
  const ada = open(() => {
    const [name, setName] = useState("Props");
    store = setName;
    return <CommittedInput value={name} onCommit={setName} />;
  });
  ada.type("input", " big");
  ada.lookAway("input");
  expect(ada.field("input").value).toBe("Props big");
  flushSync(() => store("Costumes"));
  expect(ada.field("input").value).toBe("Costumes");
});

const ScriptDay = () => <SceneFacts sceneId="scene" />;

function Conditions() {
  const day = useItem("day", ":schedule/day");
  const value = day?.weather?.conditions;
  return <EditableCell id="day" col={[":weather", ":conditions"]} label="Conditions" value={value} />;
}

const Elements = () => <ElementsBar view={useQuery(":breakdown-taggings/view")} active={undefined} />;

const category = (id: string, label: string) => ({ id, label, color: ":teal" });

const draft = {
  topic: [":drafts", "d"],
  document: {
    "paragraph-order": ["scene"],
    paragraphs: dictById([
      { id: "scene", kind: ":scene", content: { t: "INT. ATTIC" } },
      { id: "day", kind: ":schedule/day" },
    ]),
  },
  scripts: dictById([
    {
      id: "s",
      role: "owner",
      "project-id": "p",
      "access-level": ":project",
      "project-production": {
        tags: dictById([category("props", "Props"), category("cars", "Cars")]),
        "tag-order": ["props", "cars"],
      },
      info: {
        production: { revisions: dictById([category("white", "White")]), "revision-order": ["white"] },
      },
    },
  ]),
  projects: dictById([{ id: "p", role: "owner" }]),
  "contacts/info": dictById([{ id: "ann", "project-id": "p", name: "Ann" }]),
};

const renaming = [
  event(":breakdown-taggings/set-selected-tag-id", { "tag-id": "props" }),
  event(":breakdown-taggings/edit-tag-title", { "tag-id": "props" }),
];

type Field = readonly [name: string, Form: ComponentType | undefined, field: string, before: AppEvent[]];

test.each<Field>([
  ["a schedule's cell", Conditions, "input", []],
  ["a script day", ScriptDay, "input", []],
  ["a revision", panelOf(":production/revisions"), "input", []],
  ["a category in the settings", panelOf(":production/breakdown"), "#tag-label-props", []],
  ["a category in the elements window", Elements, "#breadcrumb-tag-name", renaming],
  [
    "a status",
    StatusSettings,
    "#status-input-b-done",
    [event(":status/edit", { kind: ":beat", "status-id": ":done" })],
  ],
  ["the times of day", TimesOfDayRow, "textarea", []],
  [
    "a contact's name",
    panelOf(":project/contacts"),
    "#contact-name",
    [event(":ui/set-value", { setting: openContactSetting("p"), value: "ann" })],
  ],
])("who looks something up in another window finds %s as they left it", (_, Form, field, before) => {
  const ada = open(Form!, draft);
  ada.dispatch(...before);
  const shows = (text: string) => expect(ada.field(field).value).toBe(text);
  ada.type(field, "Rain and ", true);
  ada.lookAway(field);
  ada.dispatch(event(":test/service-answers", { name: "Rain and" }));
  ada.type(field, "wind");
  shows("Rain and wind");
  ada.type(field, "", true);
  ada.lookAway(field);
  ada.type(field, "Blue");
  shows("Blue");
  ada.leave(field);
  shows("Blue");
});

test("a click elsewhere keeps the name of a category in the elements window, and Escape takes it back", () => {
  const ada = open(Elements, draft);
  const field = "#breadcrumb-tag-name";
  const heading = () => ada.field("h3").textContent;
  const rename = () => ada.dispatch(...renaming);
  rename();
  ada.type(field, "Vehicles", true);
  ada.leave(field);
  ada.dispatch(event(":breakdown-taggings/set-selected-tag-id", { "tag-id": "cars" }));
  expect(heading()).toBe("Cars");
  ada.dispatch(event(":breakdown-taggings/set-selected-tag-id", { "tag-id": "props" }));
  expect(heading()).toBe("Vehicles");
  rename();
  ada.type(field, " and boats");
  flushSync(() =>
    ada.field(field).dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })),
  );
  expect(heading()).toBe("Vehicles");
});

test("who empties a length and comes back from another window types another one", () => {
  const lengths: unknown[] = [];
  const ada = open(() => (
    <DurationInput
      setting=":test/length"
      defaultValue={90}
      onBlur={(minutes) => void lengths.push(minutes)}
    />
  ));
  ada.type("input", "", true);
  ada.lookAway("input");
  ada.type("input", "2");
  ada.lookAway("input");
  expect([ada.field("input").value, lengths]).toEqual(["2", []]);
  ada.leave("input");
  expect([ada.field("input").value, lengths]).toEqual(["02", [150]]);
});

test("who looks up the end of an address in another window invites nobody by its first half", () => {
  const invited: unknown[] = [];
  const ada = open(() => (
    <ContactSelect chosen={[]} onAdd={({ email }) => void invited.push(email)} onRemove={() => {}} />
  ));
  ada.type("input", "tom@studio.co");
  ada.lookAway("input");
  ada.type("input", "m");
  ada.leave("input");
  expect(invited).toEqual(["tom@studio.com"]);
});

const key = { id: "k", label: "Agent", "inserted-at": new Date(0) };

const Speech = () => {
  const speech = useQuery(":paragraph-raw", "speech")!;
  return <IndentGutter paragraph={speech} isReadOnly={false} width={9} lineHeight={1} />;
};

test.each<readonly [name: string, Form: ComponentType, typed: string, before: AppEvent[]]>([
  [
    "an API key's name",
    () => <KeyTable ids={["k"]} />,
    "Agents ",
    [event(":api-keys/start-rename", { "api-key-id": "k" })],
  ],
  ["the number of a speech", Speech, "12", []],
  ["a beat's target", () => <NoteCardPreview id="beat" />, "", []],
])("the field of %s is still there for who comes back from another window", (_, Form, typed, before) => {
  const lines = [
    { id: "speech", kind: ":character", "dialogue-number": 7 },
    { id: "beat", kind: ":outline/beat", "word-target": { unit: ":words", count: 90 } },
  ];
  const ada = open(Form, {
    ...draft,
    edit: { draft: { "script-id": "s", master: true } },
    document: { "paragraph-order": ["speech"], paragraphs: dictById(lines) },
    "api-keys/by-id": dictById([key]),
  });
  ada.dispatch(...before);
  const field = ada.field("input");
  ada.type("input", typed, true);
  ada.lookAway("input");
  expect([ada.field("input") === field, field.value]).toEqual([true, typed]);
  ada.leave("input");
  expect(ada.field("input") === field).toBe(false);
});
