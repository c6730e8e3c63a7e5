/*
 * Mounts a page that shows the child paragraphs of one note through the app's own block component,
 * over a state built by hand. The paragraphs become a table by id, the table goes into the state,
 * and testSystem turns that state into a system. The components reach the system through the
 * context, where Note looks up the note's child order and draws one block per id.
 */
import "@client/ui/styles";
import { createRoot } from "react-dom/client";
import "../../src/features";
import "../../src/late";
import { openFieldCommands } from "@client/core/loop/field-commands";
import { testSystem } from "@client/core/test-system";
import { appOf } from "@client/core/views/app";
import { AppContext, useQuery } from "@client/core/views/view";
import { ParagraphBlock } from "@client/page/paragraphs/ParagraphBlock";
import { dictById, setIn } from "@model/data";
import { childOrder, type Paragraph } from "@model/document/paragraph";

const csljson = { author: [{ family: "Reed" }], issued: { raw: "1999" } };
/**
 * Used twice below: the entries are spread into the table, and their ids become the order of
 * "note". An entry added here is therefore both stored and shown, in this sequence.
 */
const body: readonly Paragraph[] = [
  { id: "head", kind: ":heading-2", content: { t: "Sources" } },
  { id: "task", kind: ":list-check", content: { t: "Ask the archive" } },
  {
    id: "cited",
    kind: ":citation",
    "paragraph-order": ["quoted"],
    "zotero-item": { csljson },
    pages: [4, 6],
  },
  { id: "copied", kind: ":citation", "paragraph-order": ["quoted"], "source-content-id": "source" },
  { id: "changed", kind: ":general", content: { t: "The river moved." } },
];
const paragraphs = dictById<Paragraph>([
  ...body,
  { id: "note", kind: ":document/note", "paragraph-order": body.map(({ id }) => id) },
  { id: "source", kind: ":document/note", title: { t: "Field diary" } },
  { id: "quoted", kind: ":general", content: { t: "A river is not a line." } },
]);
/**
 * Offsets count from zero and the end is exclusive: 4 to 8 covers "old " with its space, so
 * dropping the marked text leaves "The river moved.", the content of "changed" in the table above.
 */
const withDeletions = dictById<Paragraph>([
  {
    id: "changed",
    kind: ":general",
    content: { t: "The old river moved.", ms: [{ start: 4, end: 8, marks: { del: true } }] },
  },
]);
/**
 * The path is the same pair as the topic in the state below, and its second part is the id of the
 * draft under ":edit". Change them together.
 */
const settings = setIn({}, [":drafts", "draft"], { "live-deletes?": true, "inline-deletes?": true });
const state = {
  topic: [":drafts", "draft"],
  "env-info": { app: "plumetta" },
  "current-account": { id: "me", settings },
  document: { paragraphs, "paragraph-order": [], notes: ["note", "source"] },
} as const;
const { system } = testSystem({
  state: setIn(state, [":edit"], {
    draft: { id: "draft", "tracking-base-id": "base" },
    diff: { document: { paragraphs: withDeletions } },
  }),
  given: { ":paragraph-command-pub": openFieldCommands(window.setTimeout) },
});
/**
 * While the note or its order is absent the optional chain gives undefined, and React draws
 * nothing.
 */
function Note() {
  return useQuery(":paragraph-raw", "note")?.["paragraph-order"]?.map((id) => (
    <ParagraphBlock key={id} id={id} orderPath={childOrder("note")} docKind=":note" fillsWidth />
  ));
}

createRoot(document.getElementById("app")!).render(
  <AppContext value={appOf(system)}>
    <main style={{ width: 400, margin: 40 }}>
      <Note />
    </main>
  </AppContext>,
);
