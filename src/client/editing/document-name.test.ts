import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { dictById } from "@model/data";
import { expect, test } from "vitest";
import { nameAwayFromTitle } from "./document-name";

type Given = {
  readonly line?: string;
  readonly name?: string;
  readonly draft?: string;
  readonly info?: { readonly "assigned-to": string };
  readonly isOnline?: boolean;
  /** How it was called when the writer came to the title line. */
  readonly seen?: string;
};

test.each<[string, Given, string | undefined]>([
  ["is corrected with its title line", {}, "The Lighthouse"],
  [
    "follows its title line when it was that of a duplicate",
    { name: "The Ligthouse (copy)", seen: "The Ligthouse (copy)" },
    "The Lighthouse",
  ],
  [
    "stays that of a duplicate while its line is the old one",
    { name: "The Lighthouse (copie)", seen: "The Lighthouse (copie)" },
    undefined,
  ],
  ["stays when somebody has given it", { name: "Storm" }, undefined],
  ["stays when the line is empty", { line: " " }, undefined],
  ["stays while a copy of the draft tries another title", { draft: "copy" }, undefined],
  ["stays that of the assignment", { info: { "assigned-to": "bea" } }, undefined],
  ["stays without a line, since it may have been renamed elsewhere", { isOnline: false }, undefined],
])("the name of a document %s", (_, given, expected) => {
  const {
    line = "The Lighthouse",
    name = "The Ligthouse",
    draft = "main",
    info,
    isOnline = true,
    seen = "The Ligthouse",
  } = given;
  const script = { id: "s", title: name, role: "owner", "master-id": "main", info };
  const state = {
    topic: topic(":drafts", draft),
    document: {
      paragraphs: dictById([{ id: "a", kind: ":title", content: { t: line } }]),
      "paragraph-order": ["a", "b"],
    },
    scripts: dictById([script]),
    edit: { draft: { id: draft, "script-id": "s" }, "title-name": seen, "subscribed?": isOnline },
  } as unknown as State;
  expect((nameAwayFromTitle(state, "b")?.[1] as { title?: string } | undefined)?.title).toBe(expected);
});
