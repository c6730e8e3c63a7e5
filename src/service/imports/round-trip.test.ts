import type { Keyword } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import { SeededRandom } from "@model/document/fixtures/random";
import type { Paragraph } from "@model/document/paragraph";
import { layMarks, type Marks } from "@model/document/rich-text";
import { makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { documentOf, line, shown } from "@model/files/test-script";
import { bookOf } from "@service/exports/book";
import { wordFile } from "@service/exports/word-writer";
import { expect, test } from "vitest";
import { readAnyFile } from "./read-any-file";

/** Lines that some format would take for more than their letters. */
const typed = `
**two** *one* ***three*** * alone* 2*3*4 * * *
_under_ file_name _open close_ ___
~~gone~~ ==marked== ~5 km \`code\` ^ ANN ^
# heading #tag #1# x ##
- item
+ item
1. one
12) twelve
1986. A year.
12 INT. HALL
[ ] open
[x] done
[]
> quote
>centred<
<
.45 in hand
... and then
@home a@b.c
!loud
!!LOUD
~lyric
= synopsis
===
---
(aside)
(aside) then more
INT. HALL - DAY
BANG
CUT TO:
he points to:
FADE OUT.
FADE IN:
Title: none
Notes: BACK TO:
[[note]] /* cut */ his/her
<!-- from here
to here -->
[a](b) ![a](https://b.c/d) [^1] [^1]: x
[a]: https://b.c
[word]{.mark}
<b>x</b> a<br>b R&D &amp; &nbsp;
C:\\dir\\* \\\\server\\share \\# \\"so\\" end\\
\`\`\`
| a | b |
$\\{a_i\\} * \\hat{b}_i \\\\ c$ or $5 \\ 6$
two  spaces\tand a tab
`
  .trim()
  .split("\n");

const proseKinds: readonly Keyword[] = [
  ":general",
  ":heading-2",
  ":list",
  ":list-numbered",
  ":list-check",
  ":quote",
];
const scriptKinds: readonly Keyword[] = [
  ":action",
  ":scene",
  ":character",
  ":parens",
  ":dialogue",
  ":shot",
  ":transition",
  ":start-act",
  ":end-act",
];
const keepsCase = (kind: Keyword) => [...proseKinds, ":action", ":parens", ":dialogue"].includes(kind);

const asText = (all: readonly Paragraph[]) => documentToMarkdown({ document: documentOf(all) }, all);

test.each([
  ["a.md", proseKinds, asText],
  ["a.fountain", scriptKinds, asText],
  ["a.fdx", scriptKinds, (all: readonly Paragraph[]) => fdxXml(documentOf(all), {})],
])("each line comes back from %s as it was typed, and as what it was", async (name, kinds, textOf) => {
  const paragraphs = typed.flatMap((text) =>
    kinds.map((kind) => {
      const spoken = kind === ":parens" ? `(${text})` : text;
      return line(kind, keepsCase(kind) ? spoken : text.toUpperCase());
    }),
  );
  const file = await readAnyFile(name, Buffer.from(textOf(paragraphs)), kinds === proseKinds);
  expect(shown(file.paragraphs)).toEqual(shown(paragraphs));
});

test.each([
  ["a.md", (all: readonly Paragraph[]) => asText(all)],
  [
    "a.docx",
    async (all: readonly Paragraph[]) => wordFile(await bookOf(documentOf(all), {}, async () => undefined)),
  ],
])("the further lines of a paragraph come back from %s", async (name, fileOf) => {
  // One of them once began a page.
  const further = { format: { top: 0, "page-break?": false } };
  const paragraphs = typed.flatMap((text) =>
    [":general" as const, ":quote" as const].flatMap((kind) => [line(kind, text), line(kind, text, further)]),
  );
  const file = await readAnyFile(name, Buffer.from(await fileOf(paragraphs)), true);
  const lines = (all: readonly Paragraph[]) =>
    shown(all).map((text, index) => (all[index]?.format?.top === 0 ? `… ${text}` : text));
  expect(lines(file.paragraphs)).toEqual(lines(paragraphs));
});

test("a parenthetical of a dual dialogue is one in an FDX file, and comes back to its place", async () => {
  const cue = (name: string) => line(":character", name);
  const spoken = [line(":dialogue", "Well."), line(":parens", "(smiles)"), line(":dialogue", "No.")];
  const [dual] = makeDualDialogue([cue("ANN"), ...spoken, cue("BEN"), line(":dialogue", "Yes.")])!;
  const text = fdxXml(documentOf([dual]), {});
  expect(text).toMatch(/<Paragraph Type="Parenthetical">\s*<Text[^>]*>\(smiles\)</);
  const { paragraphs } = await readAnyFile("a.fdx", Buffer.from(text), false);
  expect(shown(paragraphs)).toEqual(shown([dual]));
});

test("the words under a picture come back from Markdown as they were typed", async () => {
  const paragraphs = typed.map((text) => line(":image", text, { "image-id": "a" }));
  const file = await readAnyFile("a.md", Buffer.from(asText(paragraphs)), true);
  expect(shown(file.paragraphs)).toEqual(shown(paragraphs));
});

test("a footnote between an exclamation mark and a bracket makes no picture of the words", async () => {
  const note = line(":footnote", "Twice.");
  const paragraph = line(":general", marked("No!*(laughs)", [3, 4, { footnote: note.id }]));
  const written = documentToMarkdown({ document: documentOf([paragraph, note]) }, [paragraph]);
  const file = await readAnyFile("a.md", Buffer.from(written), true);
  expect(shown(file.paragraphs)).toEqual(shown([paragraph]));
});

test("linked words stay linked beside a footnote among them", async () => {
  const note = line(":footnote", "Twice.");
  const linked = marked("The report* on tides", [4, 20, { link: "https://b.c/d" }]);
  const paragraph = line(":general", layMarks(linked, [10, 11], { footnote: note.id }));
  const written = documentToMarkdown({ document: documentOf([paragraph, note]) }, [paragraph]);
  const file = await readAnyFile("a.md", Buffer.from(written), true);
  expect(shown(file.paragraphs)).toEqual(["general: The link<report>footnote<*> link<on tides>"]);
});

test("lists come back from Markdown however far they are set in", async () => {
  const random = new SeededRandom(3);
  for (let turn = 0; turn < 500; turn++) {
    const paragraphs = Array.from({ length: 5 }, (_, k) => {
      const kind = random.pick([":general", ":list", ":list-check"] as const);
      return line(kind, `Item ${k}.`, kind === ":general" ? {} : { "indent-level": random.between(0, 3) });
    });
    const last = line(":list", "", { "indent-level": 1 });
    const file = await readAnyFile("a.md", Buffer.from(asText([...paragraphs, last])), true);
    expect(shown(file.paragraphs)).toEqual(shown(paragraphs));
  }
});

const words =
  "she ran to * ** / his/her #1 (so there) “No.” a*b \\ \\\\ C:\\d ! ~ <b> <br> R&amp;D [^1] 5* [x] [ ] rock'n'roll हिन्दी".split(
    " ",
  );
const looks: readonly Marks[] = [
  { b: true },
  { i: true },
  { b: true, i: true },
  { u: true },
  { link: "https://b.c/d_(e)_*f*" },
  { i: true, link: "https://b.c/d" },
];

test.each([
  ["a.md", ":general", [...looks, { s: true }, { s: true, b: true }]],
  ["a.fountain", ":action", looks],
] as const)("no sign in or beside marked words gets lost in %s", async (name, kind, chosen) => {
  const paragraphs = Array.from({ length: 1500 }, (_, seed) => {
    const random = new SeededRandom(seed);
    const text = `So ${Array.from({ length: 6 }, () => random.pick(words) + random.pick([" ", " ", ""])).join("")}.`;
    const [start, end] = [0, 0].map(() => random.between(0, text.length - 1)).sort((a, b) => a - b);
    const pieces = [start!, end! + 1, text.length] as const;
    const look = () => random.pick(chosen);
    return line(kind, marked(text, [pieces[0], pieces[1], look()], [pieces[1], pieces[2], look()]));
  });
  const file = await readAnyFile(name, Buffer.from(asText(paragraphs)), kind === ":general");
  const texts = (all: readonly Paragraph[]) => all.map(({ content }) => content?.t);
  expect(texts(file.paragraphs)).toEqual(texts(paragraphs));
});

const link = "https://b.c/d_(e)_*f*";
test.each<readonly [string, Paragraph]>([
  ["a linked word in capitals", line(":action", marked("NASA", [0, 4, { link }]))],
  ["what looks like a picture", line(":action", "[A](B)")],
  ["an underlined link", line(":action", marked("Go there now.", [3, 8, { u: true, link }]))],
  ["an underlined text that begins like a heading", line(":action", marked("Int one", [0, 7, { u: true }]))],
  ["what a picture shows", line(":image", "Map [detail] *A*", { "image-id": "a" })],
  [
    "a bold speech of several lines",
    line(":dual", marked("So.\nI go. Now.", [0, 3, { b: true }], [4, 9, { b: true }]), {
      character: { t: "ANN" },
      "right-character": { t: "BEN" },
      "right-content": { t: "No." },
    }),
  ],
])("%s comes back from a screenplay's text", async (_, paragraph) => {
  const file = await readAnyFile("a.fountain", Buffer.from(asText([paragraph])), false);
  expect(shown(file.paragraphs)).toEqual(shown([paragraph]));
});
