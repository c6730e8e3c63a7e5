import { readFdx } from "@model/files/fdx/fdx-reader";
import { extensionOf } from "@model/files/import/file-names";
import { readFountain } from "@model/files/import/fountain-reader";
import { laidOutPages } from "@model/files/import/laid-out-text";
import { readPlainText } from "@model/files/import/plain-text";
import { readPrintedDocument } from "@model/files/import/printed-document";
import { hasScenes, readPrintedScreenplay } from "@model/files/import/printed-screenplay";
import { type ReadFile, UnreadableFile } from "@model/files/import/read-file";
import { isWithoutGaps, readStyledLines } from "@model/files/import/styled-lines";
import { isHeadingInCapitals, TITLE_KEY, withoutEvenGaps } from "@model/files/screenplay-lines";
import { type XmlElement, xmlSafe } from "@model/files/xml";
import { readMarkdown } from "./markdown-file";
import { readDoc } from "./old-word-file";
import { printedPages } from "./pdf-text";
import { readDocx } from "./word-file";
import { parsedXml } from "./xml-parser";

const binaryExtensions = ["pdf", "docx", "doc"];

/** Bytes 0x80 to 0x9f; all others are those of Latin-1. */
const WINDOWS_1252 = "€?‚ƒ„…†‡ˆ‰Š‹Œ?Ž??‘’“”•–—˜™š›œ?žŸ";

/** Letters of several bytes each, or else one byte that needs the table. */
const UTF8_OR_WINDOWS =
  /(?:[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3})+|[\x80-\x9f]/g;

const windowsLetter = (sign: string): string => WINDOWS_1252[sign.charCodeAt(0) - 0x80]!;
const countOf = (text: string, signs: RegExp): number => text.match(signs)?.length ?? 0;

/** How many signs beyond ASCII stand where words have them: letters among their like, quotes at a word's edge. */
const sense = (text: string): number =>
  countOf(text, /(?<=\p{Ll})(?![a-z])\p{Ll}|(?<=\p{Lu})(?![A-Z])\p{Lu}/gu) +
  2 * countOf(text, /(?<!\p{L})[“‘](?=\p{L})|(?<=[\p{L}.,!?])[”’](?!\p{L}{3})/gu) -
  countOf(text, /(?<=[\p{Ll}.,!?])(?![A-Z])\p{Lu}/gu);

/** Nothing if it can't have been written so. */
function strictly(encoding: string, bytes: Uint8Array): string {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return "";
  }
}

/** An encoding from before Unicode, or UTF-8 with a few odd bytes. */
function oldText(bytes: Uint8Array): string {
  const latin = Buffer.from(bytes).toString("latin1");
  const foreign = countOf(latin, /[\x80-\xff]/g);
  const odd = countOf(
    latin.replace(UTF8_OR_WINDOWS, (found) => (found.length > 1 ? "" : found)),
    /[\x80-\xff]/g,
  );
  if (odd * 4 < foreign)
    return latin.replace(UTF8_OR_WINDOWS, (found) =>
      found.length > 1 ? Buffer.from(found, "latin1").toString() : windowsLetter(found),
    );
  const japanese = strictly("shift_jis", bytes);
  if (countOf(japanese, /[\u3040-\u30ff]/g) * 8 > foreign) return japanese;
  // Where most letters are beyond ASCII, the language is no Western one.
  if (foreign > 2 * countOf(latin, /[a-z]/gi)) {
    const russian = new TextDecoder("windows-1251").decode(bytes);
    const isRussian = countOf(russian, /\p{Ll}(?=\p{Lu})/gu) * 20 < foreign;
    return (!isRussian && strictly("gbk", bytes)) || russian;
  }
  const western = latin.replace(/[\x80-\x9f]/g, windowsLetter);
  // A few such signs are those of "12 m³".
  const polish = new TextDecoder("windows-1250").decode(bytes);
  if ((sense(polish) - sense(western)) * 5 > foreign) return polish;
  if (!latin.includes("\r") || latin.includes("\n")) return western;
  // Lines ended so on old Macs, but some programs write them still.
  const mac = new TextDecoder("macintosh").decode(bytes);
  return sense(western) > sense(mac) ? western : mac;
}

/** UTF-16 without its mark has an empty half in most letters. */
function unmarkedUtf16(bytes: Uint8Array): string | undefined {
  const head = bytes.subarray(0, 400);
  const empty = [0, 1].map((half) => head.filter((byte, index) => byte === 0 && index % 2 === half).length);
  const half = empty.findIndex((count) => count > head.length / 4);
  return half < 0 ? undefined : ["utf-16be", "utf-16le"][half];
}

export function textOfBytes(bytes: Uint8Array): string {
  const mark = Buffer.from(bytes.subarray(0, 2)).toString("hex");
  const wide = mark === "fffe" ? "utf-16le" : mark === "feff" ? "utf-16be" : unmarkedUtf16(bytes);
  if (wide) return new TextDecoder(wide).decode(bytes);
  return strictly("utf-8", bytes) || oldText(bytes);
}

/** What XML forbids may stand there as a number, too. Two halves of a letter become one. */
const withoutForbidden = (text: string): string =>
  text.replace(/&#(x[\da-f]+|\d+);/gi, (whole, code: string) => {
    const sign = String.fromCodePoint(Number(`0${code}`));
    return xmlSafe(sign) ? whole : sign;
  });

function fdxRoot(text: string): XmlElement {
  if (text.includes("<!ENTITY")) throw new UnreadableFile("it declares XML entities");
  // Not every program escapes what is typed.
  const root = parsedXml(withoutForbidden(text.trimStart().replace(/&(?!#?\w+;)/g, "&amp;")));
  if (root?.name !== "FinalDraft") throw new UnreadableFile("it is no FDX file");
  return root;
}

async function readPdf(bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const pages = await printedPages(bytes);
  if (!pages.some(({ pieces }) => pieces.some(({ text }) => text.trim())))
    throw new UnreadableFile("it has no text, perhaps because it is a scan");
  return isDocument && !hasScenes(pages)
    ? { ...readPrintedDocument(pages), "words-only?": true }
    : readPrintedScreenplay(pages);
}

/** Tells the kind of a file by its content, then by its name. */
export async function readAnyFile(name: string, bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const head = Buffer.from(bytes.subarray(0, 1024)).toString("latin1");
  if (/^.{0,100}%PDF-/s.test(head)) return readPdf(bytes, isDocument);
  if (head.startsWith("PK\x03\x04")) return readDocx(bytes, isDocument);
  if (head.startsWith("\xd0\xcf\x11\xe0"))
    return { ...(await readDoc(bytes, isDocument)), "words-only?": true };
  const text = textOfBytes(bytes).replace(/\r\n?/g, "\n");
  const extension = extensionOf(name);
  if (extension === "fdx" || /<FinalDraft[\s>]/.test(text.slice(0, 1024))) return readFdx(fdxRoot(text));
  const isForeign = text.includes("\0") || /^\s*(?:\{\\rtf|<!doctype html|<html)/i.test(head);
  if (isForeign || binaryExtensions.includes(extension))
    throw new UnreadableFile("this kind of file can't be read");
  const pages = ["fountain", "md"].includes(extension) ? undefined : laidOutPages(text);
  if (pages) return readPrintedScreenplay(pages);
  if (!isDocument && extension === "txt") {
    const all = text.split("\n");
    const lines = withoutEvenGaps(all);
    if (lines !== all || isWithoutGaps(lines)) {
      const hasKeys = TITLE_KEY.test(text.trimStart());
      const start = hasKeys ? lines.findIndex((line) => isHeadingInCapitals(line.trim())) : 0;
      const front = readFountain(lines.slice(0, start).join("\n"));
      const body = readStyledLines(lines.slice(start).map((t) => ({ content: { t } })));
      return { ...front, ...body, paragraphs: [...front.paragraphs, ...body.paragraphs] };
    }
  }
  if (!isDocument || extension === "fountain") return readFountain(text, { isMarkdown: extension === "md" });
  return extension === "txt" ? readPlainText(text) : readMarkdown(text);
}
