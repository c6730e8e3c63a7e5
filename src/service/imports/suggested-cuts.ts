// What somebody has suggested to change in a Word file. It comes in as if that were agreed, so the changes are noted.
import { attributeOf, type XmlElement } from "@model/files/xml";
import { parsedXml } from "./xml-parser";

/** Whoever has cut or added a piece of a paragraph. The name may be empty. */
type Changers = { readonly "cut-by"?: string | undefined; readonly "added-by"?: string | undefined };
export type Piece = Changers & { readonly text: string };

/** What one has added and another cut is a cut. */
const changerOf = (piece: Piece): string | undefined => piece["cut-by"] ?? piece["added-by"];

/** The platform's own segmenter takes the square of their number. */
const SENTENCE = /.*?(?:[.?!…]["”’')\]]*\s+|[。！？]|$)/gs;

/** The sentences in which something was cut or added, with signs around that: "Ann: She went [slowly ]{straight }home." */
export function notedCuts(pieces: readonly Piece[]): readonly string[] {
  const changes: { start: number; end: number; signs: string }[] = [];
  let text = "";
  for (const piece of pieces) {
    const [start, last] = [text.length, changes.at(-1)];
    text += piece.text;
    if (changerOf(piece) === undefined || !piece.text) continue;
    const signs = piece["cut-by"] === undefined ? "{}" : "[]";
    if (last?.end === start && last.signs === signs) last.end = text.length;
    else changes.push({ start, end: text.length, signs });
  }
  const words = changes.filter(({ start, end }) => text.slice(start, end).trim());
  if (words.length === 0) return [];
  const names = new Set(pieces.flatMap((piece) => changerOf(piece) || []));
  let [next, note] = [0, ""];
  for (const { 0: sentence, index } of text.matchAll(SENTENCE)) {
    const end = index + sentence.length;
    while (words[next] && words[next]!.end <= index) next++;
    if (!words[next] || words[next]!.start >= end) continue;
    let at = index;
    for (let place = next; words[place] && words[place]!.start < end; place++) {
      const change = words[place]!;
      const [opening, closing] = change.signs;
      const [from, to] = [Math.max(index, change.start), Math.min(end, change.end)];
      note += text.slice(at, from) + (change.start >= index ? opening : "");
      note += text.slice(from, to) + (change.end <= end ? closing : "");
      at = to;
    }
    note += text.slice(at, end);
  }
  return [(names.size > 0 ? `${[...names].join(", ")}: ` : "") + note.trim()];
}

/** The same text stands there once more for old programs, and where it was moved from. */
const LEFT_OUT = new Set(["mc:Fallback", "w:moveFrom"]);

const SIGNS: Readonly<Record<string, string>> = { "w:tab": " ", "w:br": " ", "w:noBreakHyphen": "-" };
const WORDS = new Set(["w:t", "w:delText", "m:t"]);

/** Who writes with tracking on has added all of the text, or nearly so. */
function isAllAdded(pieces: readonly Piece[]): boolean {
  const lengthOf = (some: readonly Piece[]) => some.reduce((sum, { text }) => sum + text.length, 0);
  const kept = pieces.filter((piece) => piece["cut-by"] === undefined);
  return lengthOf(kept.filter((piece) => piece["added-by"] !== undefined)) >= lengthOf(kept) * 0.9;
}

/** Those of a Word file, paragraph by paragraph. The text comes before its footnotes, which go with their references. */
export function suggestedCuts(parts: readonly string[]): readonly string[] {
  const paragraphs: Piece[][] = [];
  const cutNotes = new Map<string, string>();
  const read = (parent: XmlElement, pieces: Piece[], by: Changers = {}): void => {
    for (const child of parent.children) {
      if (typeof child === "string" || LEFT_OUT.has(child.name)) continue;
      const { name } = child;
      const note = `${name.replace("Reference", "")} ${attributeOf(child, "w:id")}`;
      const text = WORDS.has(name) ? child.children.join("") : SIGNS[name];
      if (text !== undefined) pieces.push({ ...by, text });
      else if (name === "w:p") {
        const inner: Piece[] = [];
        paragraphs.push(inner);
        read(child, inner, by);
      } else if (name.endsWith("noteReference")) {
        if (by["cut-by"] !== undefined) cutNotes.set(note, by["cut-by"]);
      } else {
        const author = attributeOf(child, "w:author") ?? "";
        read(child, pieces, {
          "cut-by": name === "w:del" ? author : (by["cut-by"] ?? cutNotes.get(note)),
          "added-by": name === "w:ins" ? author : by["added-by"],
        });
      }
    }
  };
  for (const part of parts) {
    const root = /<w:(?:del|ins)\b/.test(part) || cutNotes.size > 0 ? parsedXml(part) : undefined;
    if (root) read(root, []);
  }
  const hidesAdded = isAllAdded(paragraphs.flat());
  return paragraphs.flatMap((pieces) =>
    notedCuts(hidesAdded ? pieces.map((piece) => ({ ...piece, "added-by": undefined })) : pieces),
  );
}
