import { newParagraph } from "@model/document/new-paragraph";
import { type ReadFile, UnreadableFile, withEmptyLines } from "@model/files/import/read-file";
import { readStyledLines } from "@model/files/import/styled-lines";
import BufferReader from "word-extractor/lib/buffer-reader.js";
import WordOleExtractor from "word-extractor/lib/word-ole-extractor.js";
import { notedCuts } from "./suggested-cuts";

const END_OF_CELL = "\ue000";
const EMPTY_ROW = new RegExp(`^${END_OF_CELL}+$`, "gm");

/** Says of words that a tracked change has deleted them. */
const DELETED = 0x0800;

/** Says of a paragraph that it is no more than the large initial of the next. */
const INITIAL = 0x442c;

/** How many bytes follow the name of a property, by the highest three bits of that. With none the next one tells. */
const PROPERTY_SIZES = [1, 1, 2, 4, 2, 2, undefined, 3];

/** What the properties say by the name, or nothing. */
function propertyOf(properties: Buffer, name: number): number {
  for (let at = 0; at + 2 < properties.length; ) {
    const found = properties.readUInt16LE(at);
    if (found === name) return properties[at + 2]!;
    at += 2 + (PROPERTY_SIZES[found >> 13] ?? properties[at + 2]! + 1);
  }
  return 0;
}

type Run = { readonly from: number; readonly to: number; readonly properties: Buffer };

/** The runs of words with their properties, or the paragraphs with theirs. They lie in pages of the file. */
function* runsOf(words: Buffer, table: Buffer, isParagraph: boolean): Generator<Run> {
  const [place, entrySize] = isParagraph ? [0x102, 13] : [0xfa, 1];
  const [start, length] = [words.readUInt32LE(place), words.readUInt32LE(place + 4)];
  const pageCount = (length - 4) / 8;
  for (let index = 0; index < pageCount; index++) {
    const pageStart = 512 * table.readUInt32LE(start + 4 * (pageCount + 1 + index));
    const page = words.subarray(pageStart, pageStart + 512);
    const runCount = page.readUInt8(511);
    for (let run = 0; run < runCount; run++) {
      const at = 2 * page.readUInt8(4 * (runCount + 1) + entrySize * run);
      if (at === 0) continue;
      const size = page.readUInt8(at);
      // The name of its style stands before what a paragraph says itself.
      const properties = !isParagraph
        ? page.subarray(at + 1, at + 1 + size)
        : size > 0
          ? page.subarray(at + 3, at + 2 * size)
          : page.subarray(at + 4, at + 2 + 2 * page.readUInt8(at + 1));
      yield { from: page.readUInt32LE(4 * run), to: page.readUInt32LE(4 * run + 4), properties };
    }
  }
}

/** How the words begin in files of Word 6 and 95. */
const WORD_95 = 0xa5dc;

/** Both are as long; in the second the cut words are gone. */
function cutsBetween(all: string, kept: string): readonly string[] {
  if (all === kept) return [];
  return Array.from(all.matchAll(/[^\r\n\f\ue000]+/g)).flatMap(({ 0: line, index }) => {
    const left = kept.slice(index, index + line.length);
    const pieces = left.matchAll(/\0+|[^\0]+/g);
    return notedCuts(
      Array.from(pieces, ({ 0: piece, index: at }) => ({
        text: line.slice(at, at + piece.length).replaceAll("\0", ""),
        "cut-by": piece.startsWith("\0") ? "" : undefined,
      })),
    );
  });
}

/** Left to itself, the library writes "undefined" for a soft hyphen, and a tab for the end of a cell. */
class OldWordReader extends WordOleExtractor {
  cuts: readonly string[] = [];

  override extractWordDocument(file: object, words: Buffer) {
    if (words.readUInt16LE(0) === WORD_95) throw new UnreadableFile("it was written by Word 95 or older");
    return super.extractWordDocument(file, words);
  }

  override writePieces(words: Buffer, table: Buffer): void {
    super.writePieces(words, table);
    for (const piece of this._pieces)
      piece.text = piece.text
        .replaceAll("\x07", END_OF_CELL)
        .replaceAll("\x1e", "\u2011")
        .replaceAll("\x1f", "\u00ad");
  }

  /** The library also takes words for deleted whose letters stand closer or wider, or have some colours. */
  override writeCharacterProperties(words: Buffer, table: Buffer): void {
    const all = this._pieces.map(({ text }) => text);
    for (const { from, to, properties } of runsOf(words, table, false))
      if (propertyOf(properties, DELETED) & 1) this.leaveOut(from, to);
    this.cuts = cutsBetween(all.join(""), this._pieces.map(({ text }) => text).join(""));
  }

  override writeParagraphProperties(words: Buffer, table: Buffer): void {
    super.writeParagraphProperties(words, table);
    for (const { to, properties } of runsOf(words, table, true))
      if (propertyOf(properties, INITIAL) & 7) this.leaveOut(to - 1, to);
  }

  /** The library passes over the signs that take the place of the words. */
  private leaveOut(from: number, to: number): void {
    for (const piece of this._pieces) {
      const placeOf = (byte: number) =>
        Math.min(Math.max(0, Math.floor((byte - piece.startFilePos) / piece.bpc)), piece.text.length);
      const [start, end] = [placeOf(from), placeOf(to)];
      if (start < end)
        piece.text = piece.text.slice(0, start) + "\0".repeat(end - start) + piece.text.slice(end);
    }
  }
}

const withRows = (text: string): string =>
  text.replace(EMPTY_ROW, "").replaceAll(`${END_OF_CELL}\n`, "\n").replaceAll(END_OF_CELL, " | ");

/** Of the older format only the words can be had. */
export async function readDoc(bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const reader = new OldWordReader();
  const word = await reader.extract(new BufferReader(Buffer.from(bytes)));
  const { cuts } = reader;
  const asTyped = { filterUnicode: false };
  const lines = withRows(word.getBody(asTyped)).split("\n");
  const margins = word.getHeaders(asTyped).split("\n");
  const unprinted = [
    word.getTextboxes(asTyped),
    word.getFootnotes(asTyped),
    word.getEndnotes(asTyped),
    word.getAnnotations(asTyped),
    ...new Set(margins.filter((line) => /\p{L}/u.test(line))),
  ].map(withRows);
  if (!isDocument) return { ...readStyledLines(lines.map((t) => ({ content: { t } }))), unprinted, cuts };
  const typed = lines.map((line) => newParagraph(":general", { content: { t: line.trim() } }));
  const filled = typed.filter(({ content }) => content?.t);
  const belowEmpty = typed.filter(
    (each, index) => index > 0 && each !== filled[0] && !typed[index - 1]?.content?.t,
  );
  const ids = new Set(belowEmpty.flatMap(({ id, content }) => (content?.t ? [id] : [])));
  return { paragraphs: withEmptyLines(filled, ids), unprinted, cuts };
}
