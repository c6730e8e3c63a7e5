declare module "word-extractor/lib/buffer-reader.js" {
  export default class BufferReader {
    constructor(bytes: Buffer);
  }
}

declare module "word-extractor/lib/word-ole-extractor.js" {
  import type BufferReader from "word-extractor/lib/buffer-reader.js";

  type Part = "Body" | "Headers" | "Textboxes" | "Footnotes" | "Endnotes" | "Annotations";
  type WordDocument = Record<`get${Part}`, (options: object) => string>;
  export default class WordOleExtractor {
    /** `bpc` is the number of bytes of one character. */
    protected readonly _pieces: readonly {
      text: string;
      readonly startFilePos: number;
      readonly bpc: number;
    }[];
    protected writePieces(words: Buffer, table: Buffer): void;
    protected writeCharacterProperties(words: Buffer, table: Buffer): void;
    protected writeParagraphProperties(words: Buffer, table: Buffer): void;
    protected extractWordDocument(file: object, words: Buffer): Promise<WordDocument>;
    extract(reader: BufferReader): Promise<WordDocument>;
  }
}
