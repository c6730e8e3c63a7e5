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
};

test.each<[string, Given, string | undefined]>([
  ["is corrected with its title line", {}, "The Lighthouse"],
  ["stays when somebody has given it", { name: "Storm" }, undefined],
  ["stays when the line is empty", { line: " " }, undefined],
  ["stays while a copy of the draft tries another title", { draft: "copy" }, undefined],
  ["stays that of the assignment", { info: { "assigned-to": "bea" } }, undefined],
  ["stays without a line, since it may have been renamed elsewhere", { isOnline: false }, undefined],
])("the name of a document %s", (_, given, expected) => {
  const { line = "The Lighthouse", name = "The Ligthouse", draft = "main", info, isOnline = true } = given;
  const script = { id: "s", title: name, role: "owner", "master-id": "main", info };
  const state = {
    topic: topic(":drafts", draft),
    document: {
      paragraphs: dictById([{ id: "a", kind: ":title", content: { t: line } }]),
      "paragraph-order": ["a", "b"],
    },
    scripts: dictById([script]),
    edit: { draft: { id: draft, "script-id": "s" }, "title-name": "The Ligthouse", "subscribed?": isOnline },
  } as unknown as State;
  expect((nameAwayFromTitle(state, "b")?.[1] as { title?: string } | undefined)?.title).toBe(expected);
});
