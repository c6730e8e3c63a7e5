import { newParagraph } from "@model/document/new-paragraph";
import type { ReadFile } from "@model/files/import/read-file";
import { readStyledLines } from "@model/files/import/styled-lines";
import BufferReader from "word-extractor/lib/buffer-reader.js";
import WordOleExtractor from "word-extractor/lib/word-ole-extractor.js";

const END_OF_CELL = "\ue000";

/** Left to itself, the library writes "undefined" for a soft hyphen, and a tab for the end of a cell. */
class OldWordReader extends WordOleExtractor {
  override writePieces(words: Buffer, table: Buffer): void {
    super.writePieces(words, table);
    for (const piece of this._pieces)
      piece.text = piece.text
        .replaceAll("\x07", END_OF_CELL)
        .replaceAll("\x1e", "\u2011")
        .replaceAll("\x1f", "\u00ad");
  }
}

const withRows = (text: string): string =>
  text.replaceAll(`${END_OF_CELL}\n`, "\n").replaceAll(END_OF_CELL, " | ");

/** Of the older format only the words can be had. */
export async function readDoc(bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const word = await new OldWordReader().extract(new BufferReader(Buffer.from(bytes)));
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
  if (!isDocument) return { ...readStyledLines(lines.map((t) => ({ content: { t } }))), unprinted };
  const filled = lines.map((line) => line.trim()).filter(Boolean);
  return { paragraphs: filled.map((t) => newParagraph(":general", { content: { t } })), unprinted };
}
