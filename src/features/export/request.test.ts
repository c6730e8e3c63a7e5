import type { State } from "@client/core/state/state";
import { dict } from "@model/data";
import type { ExportForm } from "@model/files/export-form";
import { expect, test } from "vitest";
import { exportRequest } from "./request";

test.each<[string, string, ExportForm, string, boolean]>([
  ["in blue as on the screen", ":by-blue", { "change-marking": ":screen" }, ":by-blue", true],
  ["not at all while the screen hides them", ":hide", { "change-marking": ":screen" }, ":hide", false],
  [
    "as chosen, whatever the screen hides",
    ":hide",
    { "change-marking": ":custom", highlight: ":by-type", "show-stars?": true },
    ":by-type",
    true,
  ],
])("a PDF marks changes %s", (_, mode, form, colors, hasStars) => {
  const settings = { drafts: dict([["d", { "changemark-mode": mode }]]) };
  const state = {
    topic: [":drafts", "d"],
    "current-account": { id: "a", settings },
    edit: { draft: { id: "d" } },
  } as unknown as State;
  expect(exportRequest(state, [":drafts", "d"] as never, { format: ":pdf", ...form }, 0)).toMatchObject({
    "change-colors": colors,
    "revision-indicators?": hasStars,
  });
});

test.each([
  [
    "of sides has their character",
    true,
    { "export-area": "sides", character: "Mara" },
    /^Tide-MARA-current_draft_/,
  ],
  ["of a copy has what that is called", false, {}, /^Tide-Second_chapter_/],
] as const)("the name of a file %s", (_, master, form, name) => {
  const state = {
    topic: [":drafts", "d"],
    scripts: dict([["s", { id: "s", title: "Tide" }]]),
    edit: { draft: { id: "d", "script-id": "s", master, description: "Second chapter" } },
  } as unknown as State;
  const request = exportRequest(state, [":drafts", "d"] as never, { format: ":pdf", ...form }, 0);
  expect(request.title).toMatch(name);
});
