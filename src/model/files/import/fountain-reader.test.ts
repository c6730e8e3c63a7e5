import { makeScript } from "@model/document/fixtures";
import { marked } from "@model/document/fixtures/marked";
import { orderParagraphs } from "@model/document/paragraph";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { expect, test } from "vitest";
import { deskExportText } from "../draft-text";
import { fountainTitlePage } from "../fountain-front";
import { paragraphsToMarkdown } from "../markdown-writer";
import { documentOf, line, shown } from "../test-script";
import { readFountain } from "./fountain-reader";
import { readStyledLines } from "./styled-lines";

test("a title page ends where the script begins, also without an empty line", () => {
  const { fields, paragraphs } = readFountain("Title: LOW WATER\nAuthor: Ines\nINT. HALL - DAY\n\nDark.");
  expect(fields).toEqual({ title: "LOW WATER", subtitle: "", "written-by": "Ines" });
  expect(shown(paragraphs)).toEqual(["scene: INT. HALL - DAY", "action: Dark."]);
});

test("a file's title page, elements and what it doesn't print", () => {
  const file = readFountain(`Title: _**LOW WATER**_
    A tide story
Credit: Created by
Author: Ines
Draft date: 1/2/26
Contact:
    12 Quay Road

# Act one
= She arrives.

1   OVER BLACK   1

int. hall - day #2-B#

She *runs*. [[too slow]]
He waits.

/* INT. CUT - DAY

Gone. */

McANN (cont'd)
(low)
[[louder?]]
Hello.

BOB ^
No.

===

> THE END <

CUT TO:
`);
  expect(file.fields).toEqual({ title: "LOW WATER", subtitle: "A tide story", "written-by": "Ines" });
  expect(file.info).toMatchObject({
    "written-by": "Created by",
    "title-page": { "title/bold?": true, contact: { t: "12 Quay Road" }, "contact-left": { t: "1/2/26" } },
  });
  expect(shown(file.paragraphs)).toEqual([
    "scene 1: OVER BLACK",
    "scene 2-B: int. hall - day",
    "action: She i<runs>.",
    "action: He waits.",
    "dual: McANN (cont'd) |     (low)\nHello. | BOB | No.",
    "action center break: THE END",
    "transition: CUT TO:",
  ]);
  expect(file.unprinted?.join(" ")).toMatch(/int\. hall - day too slow.*Gone.*louder.*Act one She arrives/s);
});

test("headings of a Markdown file stay in the script", () => {
  const text =
    "# The tide\n\n## INT. HALL - DAY\nShe waits.\n\n### ACT TWO ###\nHe runs.\n\n---\n\n## Notes\n\nOld.\n";
  expect(shown(readFountain(text, { isMarkdown: true }).paragraphs)).toEqual([
    "action: The tide",
    "scene: INT. HALL - DAY",
    "action: She waits.",
    "shot: ACT TWO",
    "action: He runs.",
  ]);
});

test("what is written reads back as the same kinds and texts", () => {
  const actions = [
    "He points to:",
    ".45 in hand",
    "_now_ or file_name, 2 * 3",
    "Title: none",
    "# of days",
    "= 4",
    "@home",
    "!Hola",
    "BANG",
    "7 UP 7",
    "Int. means inside",
    ">not centred<",
    "a [[b]] /* c */ [d](e) C:\\*",
    "~tilde",
    "",
  ];
  const paragraphs = [
    line(":start-act", "ACT ONE"),
    ...actions.map((text) => line(":action", text)),
    line(":action", marked("bold and low", [0, 4, { b: true }], [9, 12, { u: true, i: true }])),
    line(":action", "Middle", { format: { align: ":center", "page-break?": true } }),
    line(":dialogue", "Nobody says this."),
    line(":character", "LONE"),
    line(":scene", "FLASHBACK #1#", { "scene-number": parseNumberText("12A") }),
    line(":scene", marked("INT. HALL", [0, 4, { b: true }])),
    line(":scene", ""),
    line(":character", marked("BOB", [0, 3, { b: true }])),
    line(":parens", marked("(low)", [1, 4, { i: true }])),
    line(":transition", marked("CUT TO:", [0, 7, { b: true }])),
    line(":character", "INT. AGENT"),
    line(":parens", "(low)"),
    line(":dialogue", "(all of it aside)"),
    line(":dialogue", ""),
    line(":dialogue", "CUT TO:", { format: { "page-break?": true } }),
    line(":character", "李"),
    line(":dialogue", "你好"),
    line(":dual", "    (low)\nYes.", {
      character: { t: "ANN" },
      "right-character": { t: "BOB" },
      "right-content": { t: "No.\n    (firm)\nNever." },
    }),
    line(":image", "A gull", { "image-id": "gull" }),
    line(":shot", "CLOSE ON"),
    line(":shot", "7 UP 7"),
    line(":shot", "BACK TO:"),
    line(":transition", "FADE OUT."),
    line(":end-act", "END OF ACT ONE"),
    line(":character", "NOBODY YET"),
  ];
  expect(shown(readFountain(paragraphsToMarkdown({}, paragraphs)).paragraphs)).toEqual(shown(paragraphs));
});

test("the title page and lines that stand close come back too", () => {
  const info = {
    "written-by": "Story by",
    "title-page": {
      "title/bold?": true,
      "title/underline?": null,
      "subtitle/bold?": null,
      "subtitle/underline?": true,
      source: { t: "After *a* tale" },
      "contact-left": { t: "Draft 2\n1/2/26" },
      contact: { t: "12 Quay Road" },
    },
  };
  const fields = { title: "Low_Water", subtitle: "Pilot", "written-by": "Ines & Bo" };
  const paragraphs = [line(":action", "One,"), line(":action", "two.", { format: { top: 0 } })];
  const text = fountainTitlePage({ ...fields, info }) + paragraphsToMarkdown({}, paragraphs).trim();
  expect(text).toMatch(/\n\nOne,\ntwo\.$/);
  const file = readFountain(text);
  expect([file.fields, file.info, file.paragraphs[1]?.format]).toEqual([fields, info, { top: 0 }]);
});

test.each([
  ["", ""],
  ["Why the clocks?", "Notes Why the clocks?"],
])("what the desk's export adds behind a script stays out of it: %o", (note, words) => {
  const [scene, item] = [line(":scene", "INT. HALL"), line(":note", note)];
  const document = {
    ...documentOf([scene, item]),
    "paragraph-order": [scene.id],
    notes: note ? [item.id] : [],
  };
  const { paragraphs, unprinted } = readFountain(deskExportText({ document }));
  expect(shown(paragraphs)).toEqual(["scene: INT. HALL"]);
  expect(unprinted?.join(" ").trim().replace(/\s+/g, " ")).toBe(words);
});

test("a cut passage on lines of its own parts what stands around it, but no speech", () => {
  const text =
    "She runs.\n\nCUT TO:\n/*\nINT. BARN\n\nHay.\n*/\nEXT. MANSION - DAY\n\nANN\n/* (low) */\nHello.\n/* No. */\nYes.";
  expect(shown(readFountain(text).paragraphs)).toEqual([
    "action: She runs.",
    "transition: CUT TO:",
    "scene: EXT. MANSION - DAY",
    "character: ANN",
    "dialogue: Hello.",
    "dialogue: Yes.",
  ]);
});

test("a note that was never closed takes no scenes along to the next one", () => {
  const { paragraphs, unprinted } = readFountain(
    "INT. BARN\n\nHay. [[more?]\n\nEXT. SEA\n\nWaves. [[too\n\nloud?]]",
  );
  expect(shown(paragraphs)).toEqual([
    "scene: INT. BARN",
    "action: Hay. [[more?]",
    "scene: EXT. SEA",
    "action: Waves.",
  ]);
  expect(unprinted?.filter(Boolean)).toEqual(["EXT. SEA", "too\n\nloud?"]);
});

test("a page break right under a speech doesn't draw what follows into it", () => {
  const text = "BOB\nHi.\n===\n\nINT. HOUSE - DAY\n\nRain.\n\nANN\nNo.\n===\nYes.\n===\n\nShe goes.";
  expect(shown(readFountain(text).paragraphs)).toEqual([
    "character: BOB",
    "dialogue: Hi.",
    "scene break: INT. HOUSE - DAY",
    "action: Rain.",
    "character: ANN",
    "dialogue: No.",
    "dialogue break: Yes.",
    "action break: She goes.",
  ]);
});

test("a whole script keeps its kinds and words", () => {
  const paragraphs = orderParagraphs(makeScript({ pages: 20 }));
  const words = (all: typeof paragraphs | ReturnType<typeof readFountain>["paragraphs"]) =>
    all.map(({ kind, content }) => `${kind} ${content?.t.trim().toUpperCase()}`);
  expect(words(readFountain(paragraphsToMarkdown({}, paragraphs)).paragraphs)).toEqual(words(paragraphs));
});

test.each([
  ["indents", ["INT. HALL - DAY", "BOOM", "", "\t\t\t\tANN", "\t\t\t(low)", "\t\tHello.", "She goes."]],
  ["nothing but its words", ["INT. HALL - DAY", "BOOM", "", "ANN", "(low)", "Hello.", "She goes."]],
])("a screenplay from a word processor is told by %s", (_, texts) => {
  const { paragraphs } = readStyledLines(texts.map((t) => ({ content: { t } })));
  expect(paragraphs.map(({ kind }) => kind).join("")).toBe(":scene:action:character:parens:dialogue:action");
});

test("a name that isn't all in capitals is told by its place", () => {
  const texts = [
    "INT. HALL - DAY",
    "دانا تدخل.",
    "\t\t\t\tدانا",
    "\t\tأنا هنا.",
    "\t\t\t\tDr. ANN",
    "\t\tNo.",
  ];
  const { paragraphs } = readStyledLines(texts.map((t) => ({ content: { t } })));
  expect(paragraphs.map(({ kind }) => kind).join("")).toBe(
    ":scene:action:character:dialogue:character:dialogue",
  );
});

test.each([
  [
    "with an empty line below each",
    "INT. HALL - DAY||Dark.||>>>ANN||>Who is it?||She goes.||>>>ANN||>Nobody.",
  ],
  ["with the names at the margin", "INT. HALL - DAY|Dark.||ANN|>Who is it?||She goes.||ANN|>Nobody."],
])("speeches from a word processor are found %s", (_, text) => {
  const lines = text.split("|").map((t) => ({ content: { t: t.replaceAll(">", "\t\t") } }));
  expect(shown(readStyledLines(lines).paragraphs)).toEqual([
    ...["scene: INT. HALL - DAY", "action: Dark."],
    ...["character: ANN", "dialogue: Who is it?", "action: She goes."],
    ...["character: ANN", "dialogue: Nobody."],
  ]);
});
