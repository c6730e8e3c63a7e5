import { GifReader } from "omggif";
import { PNG } from "pngjs";

const MOST_PIXELS = 50_000_000;

function firstFrameAsPng(bytes: Buffer): Buffer | undefined {
  const gif = new GifReader(bytes);
  if (gif.width * gif.height > MOST_PIXELS) return undefined;
  const png = new PNG({ width: gif.width, height: gif.height });
  gif.decodeAndBlitFrameRGBA(0, png.data);
  return PNG.sync.write(png);
}

/** As a JPEG or PNG that a PDF can hold; nothing for a broken picture. */
export function printablePicture(content: Uint8Array | undefined): Buffer | undefined {
  if (!content) return undefined;
  const bytes = Buffer.from(content);
  try {
    if (bytes.toString("latin1", 0, 3) === "GIF") return firstFrameAsPng(bytes);
    if (bytes.toString("latin1", 1, 4) !== "PNG") return bytes;
    if (bytes.readUInt32BE(16) * bytes.readUInt32BE(20) > MOST_PIXELS) return undefined;
    // The library unpacks a PNG later, where its failure could no longer be caught.
    PNG.sync.read(bytes);
    return bytes;
  } catch {
    return undefined;
  }
}
