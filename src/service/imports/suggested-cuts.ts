// What somebody has suggested to delete in a Word file. It comes in without these words, so they are noted.
import { attributeOf, type XmlElement } from "@model/files/xml";
import { parsedXml } from "./xml-parser";

/** A piece of a paragraph, with the name of whoever has cut it, which may be empty. */
export type Piece = { readonly text: string; readonly "cut-by"?: string | undefined };

/** The platform's own segmenter takes the square of their number. */
const SENTENCE = /.*?(?:[.?!…]["”’')\]]*\s+|[。！？]|$)/gs;

/** The sentences in which something was cut, with that in brackets: "Ann: She went [slowly] home." */
export function notedCuts(pieces: readonly Piece[]): readonly string[] {
  const cuts: { start: number; end: number }[] = [];
  let text = "";
  for (const piece of pieces) {
    const [start, last] = [text.length, cuts.at(-1)];
    text += piece.text;
    if (piece["cut-by"] === undefined || !piece.text) continue;
    if (last?.end === start) last.end = text.length;
    else cuts.push({ start, end: text.length });
  }
  const words = cuts.filter(({ start, end }) => text.slice(start, end).trim());
  if (words.length === 0) return [];
  const names = new Set(pieces.flatMap((piece) => piece["cut-by"] || []));
  let [next, note] = [0, ""];
  for (const { 0: sentence, index } of text.matchAll(SENTENCE)) {
    const end = index + sentence.length;
    while (words[next] && words[next]!.end <= index) next++;
    if (!words[next] || words[next]!.start >= end) continue;
    let at = index;
    for (let place = next; words[place] && words[place]!.start < end; place++) {
      const cut = words[place]!;
      const [from, to] = [Math.max(index, cut.start), Math.min(end, cut.end)];
      note += `${text.slice(at, from)}${cut.start >= index ? "[" : ""}${text.slice(from, to)}${cut.end <= end ? "]" : ""}`;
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

/** Those of a Word file, paragraph by paragraph. The text comes before its footnotes, which go with their references. */
export function suggestedCuts(parts: readonly string[]): readonly string[] {
  const paragraphs: Piece[][] = [];
  const cutNotes = new Map<string, string>();
  const read = (parent: XmlElement, pieces: Piece[], cutBy?: string): void => {
    for (const child of parent.children) {
      if (typeof child === "string" || LEFT_OUT.has(child.name)) continue;
      const { name } = child;
      const note = `${name.replace("Reference", "")} ${attributeOf(child, "w:id")}`;
      const text = WORDS.has(name) ? child.children.join("") : SIGNS[name];
      if (text !== undefined) pieces.push({ text, "cut-by": cutBy });
      else if (name === "w:p") {
        const inner: Piece[] = [];
        paragraphs.push(inner);
        read(child, inner, cutBy);
      } else if (name.endsWith("noteReference")) {
        if (cutBy !== undefined) cutNotes.set(note, cutBy);
      } else
        read(
          child,
          pieces,
          name === "w:del" ? (attributeOf(child, "w:author") ?? "") : (cutBy ?? cutNotes.get(note)),
        );
    }
  };
  for (const part of parts) {
    const root = part.includes("<w:del") || cutNotes.size > 0 ? parsedXml(part) : undefined;
    if (root) read(root, []);
  }
  return paragraphs.flatMap(notedCuts);
}
