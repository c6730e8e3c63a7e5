declare module "word-extractor/lib/buffer-reader.js" {
  export default class BufferReader {
    constructor(bytes: Buffer);
  }
}

declare module "word-extractor/lib/word-ole-extractor.js" {
  import type BufferReader from "word-extractor/lib/buffer-reader.js";

  type Part = "Body" | "Headers" | "Textboxes" | "Footnotes" | "Endnotes" | "Annotations";
  export default class WordOleExtractor {
    protected readonly _pieces: readonly { text: string }[];
    protected writePieces(words: Buffer, table: Buffer): void;
    extract(reader: BufferReader): Promise<Record<`get${Part}`, (options: object) => string>>;
  }
}
