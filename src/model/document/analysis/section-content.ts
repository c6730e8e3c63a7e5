/*
 * Collects what the paragraphs of one section contribute to the analysis: counts, ordered lists
 * and groups by key. `add` takes each paragraph and `addSpeech` each speech, both writing to the
 * same running state, which `summary` hands out as fields of a `Section`. Calls must follow the
 * order of the script, because the lists and groups keep the order in which things arrive.
 */
import type { Keyword } from "@model/data";
import type { MeasuredParagraph } from "../lines/measured-paragraph";
import type { NumberRecord } from "../paragraph";
import type { ParagraphId } from "../rich-text";
import { isOmitted } from "../screenplay/scene-heading";
import { isNumberedScene } from "../screenplay/scene-number";
import type { Entries, Section } from "./analysis";

/** Lists by key in the order in which the keys first came up. */
class Groups<Key, Value> {
  private readonly groups = new Map<Key, Value[]>();
  add(key: Key, value: Value): void {
    const group = this.groups.get(key);
    if (group) group.push(value);
    else this.groups.set(key, [value]);
  }
  get entries(): Entries<Key, readonly Value[]> {
    return [...this.groups];
  }
  /**
   * Merging counts in how many sections a member stands, so a value may come only once per
   * section: "a", "b", "a" gives ["a", "b"].
   */
  get distinctEntries(): Entries<Key, readonly Value[]> {
    return Array.from(this.groups, ([key, values]) => [key, [...new Set(values)]] as const);
  }
}

type Speaker = { lines: number; "scene-ids": ParagraphId[]; pages: number[] };

/** Collects what the paragraphs of one section hold, whatever pages they stand on. */
export class SectionContent {
  private readonly kinds = new Groups<Keyword, ParagraphId>();
  private readonly outline = new Groups<ParagraphId | null, ParagraphId>();
  private readonly footnotes = new Groups<ParagraphId, ParagraphId>();
  private readonly locations = new Groups<string, ParagraphId>();
  private readonly parts = new Groups<string, string>();
  private readonly subLocations = new Groups<string, string>();
  private readonly characters = new Map<string, Speaker>();
  private readonly outlineOrder: ParagraphId[] = [];
  private readonly beatOrder: ParagraphId[] = [];
  private readonly numbers: [ParagraphId, NumberRecord | null][] = [];
  private words = 0;
  private chars = 0;
  private checks = 0;
  private checked = 0;

  /** `outlineId` is the heading in force, which may be the paragraph itself. */
  add(
    measured: MeasuredParagraph,
    outlineId: ParagraphId | undefined,
    beatId: ParagraphId | undefined,
  ): void {
    const { paragraph, format, parts } = measured;
    const { id, kind, "scene-number": number } = paragraph;
    this.kinds.add(kind, id);
    // Paragraphs before the first heading are grouped under null, so they still belong to a group.
    this.outline.add(outlineId ?? null, id);
    if (format["outline-level"]) this.outlineOrder.push(id);
    if (beatId) this.beatOrder.push(beatId);
    // A numbered scene without a record of its own is listed with null, which keeps its place
    // among the numbers.
    if (number || isNumberedScene(paragraph)) this.numbers.push([id, number ?? null]);
    for (const footnote of measured.footnotes) this.footnotes.add(footnote, id);
    this.words += measured.words;
    this.chars += measured.chars;
    if (kind === ":list-check") {
      this.checks++;
      if (paragraph["checked?"]) this.checked++;
    }
    // An omitted scene has counted for words, outline and numbers by now, but adds no location or
    // other parts.
    if (kind === ":scene" && isOmitted(paragraph)) return;
    const location = parts["scene/location"]?.toLowerCase();
    if (kind === ":scene" && location) this.locations.add(location, id);
    for (const [part, text] of Object.entries(parts)) {
      const value = text.toLowerCase().trim();
      if (!value) continue;
      // Kept by location, so that the same name within two locations stays apart.
      if (part === "scene/sub-location") this.subLocations.add((location ?? "").trim(), value);
      else this.parts.add(part, value);
    }
  }

  addSpeech(name: string, outlineId: ParagraphId | undefined, page: number): void {
    // Those of a dual dialogue stand in no cue.
    this.parts.add("character/name", name);
    const speaker = this.characters.get(name) ?? { lines: 0, "scene-ids": [], pages: [] };
    this.characters.set(name, speaker);
    speaker.lines++;
    // A scene counts once per speaker and section, however many speeches it holds; merging relies
    // on that as well.
    if (outlineId && !speaker["scene-ids"].includes(outlineId)) speaker["scene-ids"].push(outlineId);
    // Compares with the last page only, so pages must not go backwards: 3, 3, 4 gives [3, 4], but
    // 3, 4, 3 would list 3 twice.
    if (speaker.pages.at(-1) !== page) speaker.pages.push(page);
  }

  /**
   * Most lists are handed out without a copy, so a later `add` would alter a summary already
   * taken; read it once everything is in.
   */
  get summary() {
    return {
      words: this.words,
      chars: this.chars,
      checklists: { total: this.checks, done: this.checked },
      kinds: this.kinds.entries,
      outline: this.outline.entries,
      "outline-order": this.outlineOrder,
      "beat-order": this.beatOrder,
      footnotes: this.footnotes.entries,
      characters: [...this.characters],
      locations: this.locations.entries,
      parts: this.parts.distinctEntries,
      "sub-locations": this.subLocations.distinctEntries,
      numbers: this.numbers,
    } satisfies Partial<Section>;
  }
}
