// Random screenplays, as people type and set them: each line comes in once, in order, and as what it is.
import { SeededRandom } from "@model/document/fixtures/random";
import { scriptWords } from "@model/document/script-words";
import { shown } from "@model/files/test-script";
import * as word from "docx";
import { expect, test } from "vitest";
import { readAnyFile } from "./read-any-file";

type Kind = "title" | "scene" | "action" | "character" | "dialogue" | "transition";
/**
 * A line below a gap has an empty line above it; the others follow directly, as dialogue does its
 * character.
 */
type Line = { readonly kind: Kind; readonly text: string; readonly isBelowGap: boolean };
type Language = keyof typeof scriptWords;

/**
 * The same seed and language give the same script, so a failure can be repeated from the two that
 * its message names.
 */
function randomScript(seed: number, language: Language): readonly Line[] {
  const random = new SeededRandom(seed);
  const row = scriptWords[language];
  const name = () => Array.from({ length: 3 }, () => random.pick(["ba", "lo", "mi", "nu", "re"])).join("");
  const sentence = () => {
    // The common words of the language are mixed in so that its lines look like that language. The
    // filter drops the empty word that splitting an empty list would give.
    const words = Array.from({ length: random.between(1, 30) }, () =>
      random.pick([name(), ...row.common.split("|").filter(Boolean)]),
    );
    return `She ${words.join(" ")}.`;
  };
  const above = (kind: Kind, text: string): Line => ({ kind, text, isBelowGap: true });
  const below = (kind: Kind, text: string): Line => ({ kind, text, isBelowGap: false });
  const speech = () => [above("character", name().toUpperCase()), below("dialogue", sentence())];
  const action = () => [above("action", sentence())];
  // A language without markers of its own gets "INT. ". Markers are put right before the name, so
  // the space has to be part of them.
  const heading = () =>
    above(
      "scene",
      `${random.pick((row.markers || "INT. ").split("|"))}${name().toUpperCase()} - ${row.times.split("|")[0]}`,
    );
  const front = [above("title", "LOW WATER"), above("title", "Written by"), below("title", "Ada Lund")];
  // Half of the scripts have a title page. Then comes nothing, an action, a speech or a transition
  // before the first heading, and after that three scenes, each with an action and five more
  // pieces.
  return [
    ...(random.chance(0.5) ? front : []),
    ...random.pick([() => [], action, speech, () => [above("transition", row.transitions.split("|")[0]!)]])(),
    ...Array.from({ length: 3 }, () => [
      heading(),
      ...action(),
      ...Array.from({ length: 5 }, () => random.pick([speech, action])()).flat(),
    ]).flat(),
  ];
}

const isTitle = ({ kind }: Line) => kind === "title";
/**
 * These are steps of half an inch, as Word counts 720 to one: dialogue stands 1 inch in and a
 * character 2. Kinds that aren't named stay at the margin.
 */
const setIn: Partial<Record<Kind, number>> = { title: 4, character: 4, dialogue: 2, transition: 8 };

/**
 * Gaps become empty paragraphs. The first line after the title page starts a new page, and how a
 * line is set is left to the function passed in.
 */
const wordFile = (lines: readonly Line[], look: (line: Line) => word.IParagraphOptions) =>
  word.Packer.toBuffer(
    new word.Document({
      sections: [
        {
          children: lines.flatMap((line, index) => [
            ...(line.isBelowGap ? [new word.Paragraph("")] : []),
            new word.Paragraph({
              text: line.text,
              pageBreakBefore: index > 0 && isTitle(lines[index - 1]!) && !isTitle(line),
              ...look(line),
            }),
          ]),
        },
      ],
    }),
  );
const centred = { alignment: "center" } as const;

/**
 * The keys are also the file names given to the reader, so their endings have to fit what is made.
 * In "broken lines" the whole script is one paragraph, where two breaks make a gap and one only a
 * new line.
 */
const ways: Readonly<Record<string, (lines: readonly Line[]) => string | Promise<Uint8Array>>> = {
  "set in.docx": (lines) => wordFile(lines, ({ kind }) => ({ indent: { left: 720 * (setIn[kind] ?? 0) } })),
  "centred.docx": (lines) =>
    wordFile(lines, ({ kind }) => (["title", "character", "dialogue"].includes(kind) ? centred : {})),
  "broken lines.docx": (lines) =>
    word.Packer.toBuffer(
      new word.Document({
        sections: [
          {
            children: [
              new word.Paragraph({
                children: lines.map(
                  ({ text, isBelowGap }, index) =>
                    new word.TextRun({ text, break: index === 0 ? 0 : isBelowGap ? 2 : 1 }),
                ),
              }),
            ],
          },
        ],
      }),
    ),
  "text.txt": (lines) => lines.map(({ text, isBelowGap }) => (isBelowGap ? "\n" : "") + text).join("\n"),
  "without gaps.txt": (lines) => lines.map(({ text }) => text).join("\n"),
};

test.each(Object.keys(ways))("every line comes in whole from %s", async (name) => {
  for (const language of Object.keys(scriptWords) as Language[])
    for (let seed = 0; seed < 10; seed++) {
      // Title lines are kept only for the two ways that set them apart by their place on the page.
      // The other ways leave them out.
      const lines = randomScript(seed, language).filter(
        (line) => /^(?:set|cent)/.test(name) || !isTitle(line),
      );
      const { fields, paragraphs } = await readAnyFile(name, Buffer.from(await ways[name]!(lines)), false);
      // The title page isn't expected among the paragraphs, because it has to arrive in the
      // fields, which are checked below.
      const expected = lines.flatMap(({ kind, text }) => (kind === "title" ? [] : `${kind}: ${text}`));
      expect(shown(paragraphs), `${language} ${seed}`).toEqual(expected);
      if (lines.some(isTitle))
        expect(fields).toEqual({ title: "LOW WATER", subtitle: "", "written-by": "Ada Lund" });
    }
});
