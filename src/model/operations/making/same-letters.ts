// A dual dialogue and the speeches that it holds have the same letters in the same order. Only what stands between
// them differs: line breaks and indents. So where a letter stands in the one tells where it stands in the other.
import type { Keyword } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { dualFields } from "@model/document/screenplay/dual-dialogue";

type Paragraphs = readonly Paragraph[];

/** One of the texts that paragraphs hold. */
type Slot = { readonly id: ParagraphId; readonly field: Keyword; readonly t: string };
type Spot = { readonly slot: number; readonly p: number };
/** Where something goes. Beside the text of another line it needs a space. */
type Place = Spot & { readonly beside?: ":end" | ":start" };
type Stretch = { readonly p: number; readonly l: number; readonly to: Spot };

const contentOnly: readonly Keyword[] = [":content"];

export const textFieldsOf = ({ kind }: Paragraph): readonly Keyword[] =>
  kind === ":dual" ? dualFields : contentOnly;

const slotsOf = (paragraphs: Paragraphs): readonly Slot[] =>
  paragraphs.flatMap((paragraph) =>
    textFieldsOf(paragraph).map((field) => ({ id: paragraph.id, field, t: fieldValue(paragraph, field).t })),
  );

/** Asked for every letter whenever one is typed. */
const isSpace = (letter: string): boolean =>
  letter === " " || ((letter < " " || letter > "~") && /\s/.test(letter));

export const lettersOf = (paragraphs: Paragraphs): string =>
  slotsOf(paragraphs)
    .map(({ t }) => t.replace(/\s/g, ""))
    .join("");

export const haveSameLetters = (one: Paragraphs, other: Paragraphs): boolean =>
  lettersOf(one) === lettersOf(other);

/** The lines without a letter, each with the number of letters before it. */
function emptyLines(slots: readonly Slot[]) {
  let letters = 0;
  return slots.flatMap(({ t }, slot) => {
    let end = -1;
    return t.split("\n").flatMap((line) => {
      const start = end + 1;
      end = start + line.length;
      const found = { slot, start, end, letters };
      letters += line.replace(/\s/g, "").length;
      return letters === found.letters ? [found] : [];
    });
  });
}

/** Where the letters of some paragraphs stand in others that have the same ones. */
export class SameLetters {
  readonly from: readonly Slot[];
  readonly to: readonly Slot[];
  private readonly letters: readonly Spot[];
  private readonly spots: readonly (readonly (Spot | undefined)[])[];

  constructor(from: Paragraphs, to: Paragraphs) {
    this.from = slotsOf(from);
    this.to = slotsOf(to);
    const letters: Spot[] = [];
    for (const [slot, { t }] of this.to.entries())
      for (let p = 0; p < t.length; p++) if (!isSpace(t[p]!)) letters.push({ slot, p });
    this.letters = letters;
    let next = 0;
    const taken = this.to.map(() => new Set<number>());
    this.spots = this.from.map(({ t }) => {
      const spots: (Spot | undefined)[] = [];
      for (let p = 0; p < t.length; p++) spots.push(isSpace(t[p]!) ? undefined : letters[next++]);
      // A space has its like beside the same letter.
      const follow = (p: number, step: number) => {
        const beside = spots[p - step];
        if (spots[p] || !beside) return;
        const spot = { slot: beside.slot, p: beside.p + step };
        if (this.to[spot.slot]!.t[spot.p] !== t[p] || taken[spot.slot]!.has(spot.p)) return;
        taken[spot.slot]!.add(spot.p);
        spots[p] = spot;
      };
      for (let p = 1; p < t.length; p++) follow(p, 1);
      for (let p = t.length - 2; p >= 0; p--) follow(p, -1);
      return spots;
    });
  }

  slotOf(id: ParagraphId, field: Keyword): number {
    return this.from.findIndex((slot) => slot.id === id && slot.field === field);
  }

  /** What stands together in both, in the order of the text. */
  stretches(slot: number, start: number, end: number): readonly Stretch[] {
    const found: { readonly p: number; l: number; readonly to: Spot }[] = [];
    for (let p = start; p < end; p++) {
      const to = this.spots[slot]?.[p];
      const last = found.at(-1);
      if (!to) continue;
      if (last && last.p + last.l === p && last.to.slot === to.slot && last.to.p + last.l === to.p) last.l++;
      else found.push({ p, l: 1, to });
    }
    return found;
  }

  /** Where something goes that is put in here. */
  placeOf(slot: number, p: number): Place {
    const { t } = this.from[slot]!;
    const start = p === 0 ? 0 : t.lastIndexOf("\n", p - 1) + 1;
    const newline = t.indexOf("\n", p);
    const before = this.stretches(slot, start, p).at(-1);
    if (before) return { ...before.to, p: before.to.p + before.l };
    const after = this.stretches(slot, p, newline < 0 ? t.length : newline)[0];
    return after?.to ?? this.placeInEmptyLine(slot, start);
  }

  private placeInEmptyLine(slot: number, start: number): Place {
    const lines = emptyLines(this.from);
    const { letters } = lines.find((line) => line.slot === slot && line.start === start)!;
    const own = lines.filter((line) => line.letters === letters);
    const others = emptyLines(this.to).filter((line) => line.letters === letters);
    const at = own.findIndex((line) => line.slot === slot && line.start === start);
    const same = others[Math.min(at, others.length - 1)];
    if (same) return { slot: same.slot, p: same.end };
    const above = this.letters[letters - 1];
    if (above) return { slot: above.slot, p: above.p + 1, beside: ":end" };
    return { ...this.letters[0]!, beside: ":start" };
  }
}
