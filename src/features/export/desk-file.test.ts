// @vitest-environment happy-dom
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, type Path } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "./export-events";
import "./print-view/DocumentPrint";
import "./save-file";

test.each([
  [{}, true],
  [{ "excerpt-config": { "script?": false, "outline?": true } }, false],
])("a file from the desk holds what the draft shows: %o", (info, isShown) => {
  const document: Document = {
    paragraphs: dictById([{ id: "a", kind: ":general", content: { t: "Waves." } }]),
    "paragraph-order": ["a"],
  };
  const page = testSystem();
  // Safe: the file needs no other part of the config.
  const draft = { document, info } as { readonly document: Document };
  const reply = dict<Path, typeof draft>([[[":drafts", "d"], draft]]);
  page.dispatch(event(":scripts/desk-export-loaded", { "script-id": "s", "draft-id": "d", reply }));
  expect(JSON.stringify(page.effect("save-export")).includes("Waves.")).toBe(isShown);
});

test.each([":fountain", ":plain-text", ":fdx"] as const)(
  "the translation that shows leaves as %s",
  (format) => {
    const translations = dict([["de", { t: "Regen." }]]);
    const document: Document = {
      paragraphs: dictById([{ id: "a", kind: ":action", content: { t: "Rain." }, translations }]),
      "paragraph-order": ["a"],
    };
    const edit = { draft: { id: "d" }, "translation-mode": { "translation-id": "de" } };
    const page = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
    page.dispatch(event(":scripts/export", { format }));
    const file = JSON.stringify(page.effect("save-export"));
    expect([file.includes("Regen."), file.includes("Rain.")]).toEqual([true, false]);
  },
);

test("copies of an assignment are called after their students in every file, and otherwise by their title line", () => {
  const document: Document = {
    paragraphs: dictById([{ id: "a", kind: ":title", content: { t: "The Tide" } }]),
    "paragraph-order": ["a"],
  };
  const namesFor = (student: string | undefined) => {
    const shared = { "access-level": ":project", "project-id": "p", info: { "assigned-to": student } };
    const scripts = dictById([{ id: "s", title: "Essay", "master-id": "d", ...(student && shared) }]);
    const edit = { draft: { id: "d", "script-id": "s" } };
    const state = { topic: [":drafts", "d"], document, edit, scripts } as unknown as State;
    const page = testSystem({ state });
    const reply = dict<Path, { readonly document: Document }>([[[":drafts", "d"], { document }]]);
    page.dispatch(event(":scripts/desk-export-loaded", { "script-id": "s", "draft-id": "d", reply }));
    const saved = () => (page.effect("save-export") as { title: string }).title;
    const fromDesk = saved();
    page.dispatch(event(":scripts/export", { format: ":plain-text" }));
    page.dispatch(event(":scripts/print"));
    const printed = page.events().findLast(([id]) => id === ":print-view/open")?.[1] as { title: string };
    return [fromDesk, saved().replace(/-current_draft.*/, ""), printed.title];
  };
  expect(namesFor("bea")).toEqual(["Essay-bea", "Essay-bea", "The Tide-bea"]);
  expect(namesFor("cleo")).toEqual(["Essay-cleo", "Essay-cleo", "The Tide-cleo"]);
  expect(namesFor(undefined)).toEqual(["Essay", "Essay", "The Tide"]);
});
