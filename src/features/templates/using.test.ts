import { event } from "@client/core/loop/events";
import { storedDraft, TestBrowser } from "@client/sync/test-window";
import { effectiveFormat } from "@model/document/document-format";
import "@client/ui/interface-state";
import { dict, keys, newId } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { allTemplates, type TemplateLists } from "@model/templates/template";
import { field, newScript, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { findTemplate } from "./lists";
import "./keeping";
import "./using";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;

beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
});
afterAll(() => service.close());

async function draftWithTemplate(kind: string, content: object) {
  const { body } = await ada.mutate(`:templates/new-${kind}`, { description: "Kept", ...content });
  const id = field(field(body, "then-params"), "template-id") as string;
  const { draft } = await newScript(ada);
  const window = await (await TestBrowser.of(ada)).open(draft);
  onTestFinished(() => window.close());
  const { dispatch } = window.app;
  const path = [":desk/state", ":templates"] as const;
  const lists = (await ada.ask([":templates"], path)) as TemplateLists;
  dispatch(event(":remote/loaded", { "pushed-updates": dict([[path, lists]]) }));
  dispatch(event(":ui/set-value", { setting: ":template-to-apply", value: id }));
  async function stored(): Promise<Document> {
    await window.settled();
    expect(window.problems).toEqual([]);
    return (await storedDraft(ada, draft)).document;
  }
  return { id, dispatch, stored, window };
}

test("each import is one step of undo, and doesn't count as writing", async () => {
  const note = { id: newId(), title: { t: "Cast" }, paragraphs: [{ id: newId(), content: { t: "Maud" } }] };
  const { id, dispatch, stored } = await draftWithTemplate("notes", { template: { notes: [note] } });
  dispatch(event(":templates/import", { "template-id": id }));
  dispatch(event(":templates/import", { "template-id": id }));
  const { notes = [] } = await stored();
  expect(notes).toHaveLength(2);
  expect(await ada.ask([":desk/journal-entries"])).toEqual({ "by-date": {} });
  dispatch(event(":undo"));
  expect((await stored()).notes).toEqual(notes.slice(0, 1));
});

test("a format and its elements are applied and undone together", async () => {
  const format = { page: { lines: 40 }, "custom-elements": { aside: { indent: 5 } }, "user-settings": {} };
  const { dispatch, stored } = await draftWithTemplate("format", { format });
  const before = await stored();
  dispatch(event(":templates/apply-format"));
  const after = await stored();
  expect([after.format?.page, [...keys(after["custom-elements"])]]).toEqual([{ lines: 40 }, [":aside"]]);
  dispatch(event(":undo"));
  const undone = await stored();
  expect(effectiveFormat({ document: undone })).toEqual(effectiveFormat({ document: before }));
  expect([...keys(undone["custom-elements"])]).toEqual([]);
});

test("a template without a format changes nothing and says so", async () => {
  const { dispatch, stored, window } = await draftWithTemplate("outline", { template: { beats: [] } });
  const before = await stored();
  dispatch(event(":templates/apply-format"));
  expect(await stored()).toEqual(before);
  expect(window.notices).toEqual([expect.stringContaining("no format")]);
});

test("a new name shows at once, also without a line, and can be taken back before the answer", async () => {
  const { id, dispatch, stored, window } = await draftWithTemplate("outline", { template: { beats: [] } });
  const shown = () => findTemplate(window.app.state, id)?.description;
  const rename = (description: string) => {
    dispatch(event(":template/rename", { "template-id": id, description }));
    return shown();
  };
  expect([rename("Other"), rename("Kept")]).toEqual(["Other", "Kept"]);
  await stored();
  const lists = (await ada.ask([":templates"], [":desk/state", ":templates"])) as TemplateLists;
  expect([shown(), allTemplates(lists).find((each) => each.id === id)?.description]).toEqual([
    "Kept",
    "Kept",
  ]);
});
