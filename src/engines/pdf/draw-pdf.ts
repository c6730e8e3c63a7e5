import { buffer } from "node:stream/consumers";
import { isRightToLeft } from "@model/document/direction";
import type { ExportRequest, FontId } from "@model/files/export-form";
import { LINE, type Paper, type Print, type PrintedItem, type PrintedLine } from "@model/print/sheets";
import { appName } from "@model/product/build";
import PdfDocument from "pdfkit";
import { shapingOf } from "./arabic-forms";
import { cutByFont, type Piece, widthOf } from "./fonts";
import { printablePicture } from "./pictures";
import { inVisualOrder } from "./reading-order";

export type PictureLoader = (id: string) => Promise<Uint8Array | undefined>;

export type DrawnPdf = {
  readonly bytes: Uint8Array;
  /** The characters that no font has; each is printed as a box. */
  readonly missing: readonly string[];
};

type Canvas = {
  readonly pdf: PDFKit.PDFDocument;
  readonly font: FontId;
  readonly missing: Set<string>;
  readonly pictures: ReadonlyMap<string | undefined, Buffer | undefined>;
};

const BLACK = "#000000";
/** Below the top of a line. */
const BASELINE = 0.78 * LINE;

/** Safe: they are handed on to the library that reads the fonts, and only the types know nothing but lists. */
const featuresOf = (text: string) => shapingOf(text) as PDFKit.Mixins.OpenTypeFeatures[];

function drawPiece({ pdf }: Canvas, { text, face }: Piece, x: number, y: number, size: number): void {
  // Without features a text is shaped word by word, which is far quicker, but wrong from right to left.
  const shaping = /^[ -~]*$/.test(text) ? {} : { features: featuresOf(text) };
  const characterSpacing = (face.spacing ?? 0) * size;
  pdf.registerFont(face.name, face.bytes).font(face.name).fontSize(size);
  pdf.text(text, x, y, { lineBreak: false, baseline: "alphabetic", characterSpacing, ...shaping });
}

const isReversed = ({ runs, isRightToLeft: given }: PrintedLine): boolean =>
  given ?? isRightToLeft(runs.map(({ text }) => text).join(""));

function measuredRuns({ font, missing }: Canvas, line: PrintedLine) {
  const { runs, size = LINE } = line;
  return inVisualOrder(runs, isReversed(line)).map((run) => {
    const cut = cutByFont(run.text, run, font, missing);
    const pieces = (run.isReversed ? cut.reverse() : cut).map((piece) => ({
      ...piece,
      width: widthOf(piece, size),
    }));
    return { run, pieces, width: pieces.reduce((sum, piece) => sum + piece.width, 0) };
  });
}

function drawLine(canvas: Canvas, line: PrintedLine): void {
  const { pdf } = canvas;
  const { y, size = LINE, align } = line;
  const runs = measuredRuns(canvas, line);
  const spare = line.width - runs.reduce((sum, { width }) => sum + width, 0);
  // Only letters that are wider than the grid need more room than the line has.
  const squeeze = spare < -size ? line.width / (line.width - spare) : 1;
  const share = align === ":center" ? 0.5 : align === ":right" || isReversed(line) ? 1 : 0;
  let x = line.x + (squeeze === 1 ? spare * share : 0);
  if (squeeze < 1) pdf.save().scale(squeeze, 1, { origin: [x, y] });
  const baseline = y + BASELINE;
  for (const { run, pieces, width } of runs) {
    const color = run.color ?? BLACK;
    const thickness = run.bold ? 1 : 0.6;
    if (run.background) pdf.rect(x, y, width, LINE).fill(run.background);
    if (run.underline) pdf.rect(x, baseline + 1.4, width, thickness).fill(color);
    if (run.strike) pdf.rect(x, baseline - 0.27 * size, width, thickness).fill(color);
    if (run.link) pdf.link(x, y, width, LINE, new URL(run.link).href);
    pdf.fillColor(color);
    for (const piece of pieces) {
      if (piece.text !== "") drawPiece(canvas, piece, x, baseline, size);
      x += piece.width;
    }
  }
  if (squeeze < 1) pdf.restore();
}

function drawPicture(
  { pdf, pictures }: Canvas,
  { id, x, y, width, height }: PrintedItem & { kind: "picture" },
) {
  const frame = () => pdf.rect(x, y, width, height).lineWidth(0.5).stroke("#A0A0A0");
  const picture = pictures.get(id);
  try {
    if (picture) pdf.image(picture, x, y, { fit: [width, height], align: "center", valign: "center" });
    else frame();
  } catch {
    frame();
  }
}

/** From corner to corner, as large as fits. */
function drawWatermark(canvas: Canvas, text: string, { width, height }: Paper): void {
  const diagonal = Math.hypot(width, height);
  const line = { kind: "line", runs: [{ text }], y: height / 2, align: ":center" } as const;
  const place = { x: (width - diagonal) / 2, width: diagonal };
  const atOnePoint = measuredRuns(canvas, { ...line, ...place, size: 1 }).reduce(
    (sum, run) => sum + run.width,
    0,
  );
  const size = Math.min(120, (0.7 * diagonal) / atOnePoint);
  const angle = (-Math.atan2(height, width) * 180) / Math.PI;
  canvas.pdf.save().rotate(angle, { origin: [width / 2, height / 2] });
  canvas.pdf.fillOpacity(0.1);
  drawLine(canvas, { ...line, ...place, y: line.y + size / 4 - BASELINE, size });
  canvas.pdf.restore();
}

async function loadPictures({ sheets }: Print, load: PictureLoader): Promise<Canvas["pictures"]> {
  const pictures = new Map<string | undefined, Buffer | undefined>();
  for (const item of sheets.flat())
    if (item.kind === "picture" && item.id && !pictures.has(item.id))
      pictures.set(item.id, printablePicture(await load(item.id)));
  return pictures;
}

export async function drawPdf(
  print: Print,
  { font = "courier_prime", watermark }: Pick<ExportRequest, "font" | "watermark">,
  loadPicture: PictureLoader,
): Promise<DrawnPdf> {
  const { paper } = print;
  const pdf = new PdfDocument({
    autoFirstPage: false,
    font: "",
    info: { Title: print.title, Creator: appName, ...(print.author && { Author: print.author }) },
  });
  const canvas: Canvas = { pdf, font, missing: new Set(), pictures: await loadPictures(print, loadPicture) };
  for (const sheet of print.sheets) {
    pdf.addPage({ size: [paper.width, paper.height], margin: 0 });
    for (const item of sheet) {
      if (item.kind === "line") drawLine(canvas, item);
      else if (item.kind === "picture") drawPicture(canvas, item);
      else pdf.rect(item.x, item.y, item.width, item.height).fill(item.color);
    }
    if (watermark?.trim()) drawWatermark(canvas, watermark.trim(), paper);
  }
  pdf.end();
  return { bytes: await buffer(pdf), missing: [...canvas.missing] };
}
