// @vitest-environment happy-dom
import { event } from "@client/core/loop/events";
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
