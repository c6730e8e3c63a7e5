/*
 * Joins the character records of the board with the speakers that the analysis found, and counts
 * appearances and speech over a run of paragraphs. Names are the keys that tie records, cues,
 * analysis and mentions together, so each is brought to its lookup form before it is used.
 * characterList merges both sources, and charactersByLines narrows that list to those with lines.
 * characterStats walks the paragraphs in script order, since a speech belongs to the cue before
 * it.
 */
import { type Dict, dict, entries, lookup, mapValues, setOf, type ValueSet } from "@model/data";
import type { Analysis, CharacterReport } from "../analysis/analysis";
import { COLUMN_CHARS } from "../lines/paragraph-lines";
import { wrapByChars } from "../lines/wrap-lines";
import type { NameFinder } from "../names-in-text";
import { type HoldsDocument, orderParagraphs, type Paragraph } from "../paragraph";
import { characterParts } from "../paragraph-parts";
import { characterLookupName, nameAmong } from "../paragraph-text";
import type { ParagraphId } from "../rich-text";
import { countWords } from "../text-patterns";
import { dualSpeeches } from "./dual-dialogue";

export type HoldsAnalysis = HoldsDocument & {
  readonly edit?: { readonly analysis?: Partial<Analysis> | null } | null;
};

/** A character record of the board, or only a name that speaks in the script. */
export type ListedCharacter = Partial<Paragraph> & { readonly name: string };

const CHARACTERS = [":document", ":outline", ":characters"] as const;

/** The characters of the board, then those that only speak in the script. */
export function characterList(state: HoldsAnalysis): readonly ListedCharacter[] {
  const speakers = state.edit?.analysis?.characters;
  const records = orderParagraphs(state, CHARACTERS).map((record) => ({
    ...record,
    name: characterLookupName(record, speakers) ?? "",
  }));
  // Only names from the script are checked against the records. Two records with the same name
  // both stay in the list.
  const known = new Set(records.map(({ name }) => name));
  const found = Array.from(entries(speakers), ([name]) => name);
  return [...records, ...found.filter((name) => !known.has(name)).map((name) => ({ name }))];
}

/** The characters who speak, the most talkative first. */
export function charactersByLines(
  state: HoldsAnalysis,
): readonly (ListedCharacter & { readonly analysis: CharacterReport })[] {
  const analysed = state.edit?.analysis?.characters;
  return characterList(state)
    .flatMap((character) => {
      const analysis = lookup(analysed, character.name);
      // Without a report, or with zero lines, a character is dropped.
      return analysis?.lines ? [{ ...character, analysis }] : [];
    })
    .sort((a, b) => b.analysis.lines - a.analysis.lines || (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));
}

type CharacterFigures = {
  readonly scenes: ValueSet<ParagraphId>;
  readonly "dialogue-scenes": ValueSet<ParagraphId>;
  readonly lines: number;
  readonly words: number;
};

/** In which scenes each character appears, by the cues and the names that action mentions, and how much it says. */
export function characterStats(
  state: HoldsAnalysis,
  paragraphs: readonly Paragraph[],
  findNames: NameFinder,
): { readonly cast: Dict<string, CharacterFigures> } {
  const cast = new Map<
    string,
    { scenes: Set<ParagraphId>; dialogueScenes: Set<ParagraphId>; lines: number; words: number }
  >();
  // Creates the entry on first use, so even a name that is only mentioned in action ends up in the
  // cast, with 0 lines and 0 words.
  const figuresOf = (name: string) => {
    const figures = cast.get(name) ?? { scenes: new Set(), dialogueScenes: new Set(), lines: 0, words: 0 };
    cast.set(name, figures);
    return figures;
  };
  const analysed = state.edit?.analysis;
  // Stays set through parentheticals, action and new scenes until the next cue or dual dialogue.
  // Dialogue before any cue is counted for nobody.
  let speaker: string | undefined;
  for (const paragraph of paragraphs) {
    const { id, kind, content } = paragraph;
    const text = content?.t ?? "";
    const analysis = lookup(analysed?.paragraphs, id);
    const sceneId = analysis?.["scene-id"];
    if (kind === ":character") {
      speaker = nameAmong(analysed?.characters, characterParts(text)["character/name"]);
      const figures = figuresOf(speaker);
      if (sceneId) figures.scenes.add(sceneId);
    } else if (kind === ":dialogue" && speaker !== undefined) {
      const figures = figuresOf(speaker);
      if (sceneId) figures.dialogueScenes.add(sceneId);
      figures.lines += lookup(analysed?.lines, id)?.length ?? 0;
      // A count of 0 from the analysis is kept; the text is counted only when there is no figure.
      figures.words += analysis?.["word-count"] ?? countWords(text);
    } else if (kind === ":dual") {
      // Dialogue after a dual one has no single speaker, so it must not go to whoever spoke before
      // it.
      speaker = undefined;
      for (const { name, spoken } of dualSpeeches(paragraph)) {
        const figures = figuresOf(nameAmong(analysed?.characters, name));
        if (sceneId) figures.scenes.add(sceneId);
        if (sceneId && spoken.length > 0) figures.dialogueScenes.add(sceneId);
        // Each spoken line is wrapped on its own, so a short line still takes a whole one.
        figures.lines += spoken.flatMap((line) => wrapByChars(line, COLUMN_CHARS)).length;
        // The space keeps the last word of one line apart from the first of the next.
        figures.words += countWords(spoken.join(" "));
      }
    } else if (kind === ":action" && sceneId) {
      // A mention adds the scene to where the character appears, but not to the scenes with
      // dialogue.
      for (const { name } of findNames(text)) figuresOf(name).scenes.add(sceneId);
    }
  }
  return {
    cast: mapValues(dict(cast), ({ scenes, dialogueScenes, lines, words }) => ({
      scenes: setOf(scenes),
      "dialogue-scenes": setOf(dialogueScenes),
      lines,
      words,
    })),
  };
}
