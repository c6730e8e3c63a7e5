// What somebody has suggested to delete in a Word file. It comes in without these words, so they are noted.
import { attributeOf, type XmlElement } from "@model/files/xml";
import { parsedXml } from "./xml-parser";

/** A piece of a paragraph, with the name of whoever has cut it, which may be empty. */
export type Piece = { readonly text: string; readonly "cut-by"?: string | undefined };

const sentences = new Intl.Segmenter(undefined, { granularity: "sentence" });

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
  for (const { index, segment } of sentences.segment(text)) {
    const end = index + segment.length;
    while (words[next] && words[next]!.end <= index) next++;
    if (!words[next] || words[next]!.start >= end) continue;
    let at = index;
    for (const cut of words.slice(next)) {
      if (cut.start >= end) break;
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

/** Those of a part of a Word file, paragraph by paragraph. */
export function cutsInPart(xml: string): readonly string[] {
  if (!xml.includes("<w:delText")) return [];
  const notes: string[] = [];
  const piecesIn = (parent: XmlElement, cutBy?: string): readonly Piece[] =>
    parent.children.flatMap((child): readonly Piece[] => {
      if (typeof child === "string" || LEFT_OUT.has(child.name)) return [];
      if (child.name === "w:p") {
        const place = notes.push("") - 1;
        notes[place] = notedCuts(piecesIn(child)).join("\n");
        return [];
      }
      if (child.name === "w:t" || child.name === "w:delText")
        return [{ text: child.children.join(""), "cut-by": cutBy }];
      if (child.name === "w:tab" || child.name === "w:br") return [{ text: " ", "cut-by": cutBy }];
      return piecesIn(child, child.name === "w:del" ? (attributeOf(child, "w:author") ?? "") : cutBy);
    });
  const root = parsedXml(xml);
  if (root) piecesIn(root);
  return notes.filter(Boolean);
}
