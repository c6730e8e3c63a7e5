// @vitest-environment happy-dom
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, type Path } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "./export-events";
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
