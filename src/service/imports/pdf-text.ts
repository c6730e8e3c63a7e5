import type { PrintedPage, TextPiece } from "@model/files/import/printed-rows";
import { UnreadableFile } from "@model/files/import/read-file";
import { getDocumentProxy } from "unpdf";

type PrintedFile = {
  readonly pages: readonly PrintedPage[];
  readonly info: { readonly title: string; readonly author: string; readonly subject: string };
};

/**
 * Ligatures and letters that look otherwise in their place are the typed ones. Mere parts of letters have no name, and
 * neither has the bullet of TeX's own fonts. Browsers print an apostrophe as the letter that looks like it.
 */
const typedText = (text: string): string =>
  text
    .replace(/\s/g, " ")
    .replaceAll("\u0088", "•")
    .replace(/\p{Cc} ?/gu, "")
    .replaceAll("\u02bc", "’")
    .replace(/[\ufb00-\ufbff\ufe70-\ufefc]/g, (form) => form.normalize("NFKC"));

export const printedPages = async (bytes: Uint8Array) => (await printedFile(bytes)).pages;

/** Where the words of each page stand. Slanted ones, as of a watermark, are left out. */
export async function printedFile(
  bytes: Uint8Array,
  mostPages = Number.POSITIVE_INFINITY,
): Promise<PrintedFile> {
  const pdf = await getDocumentProxy(new Uint8Array(bytes), { verbosity: 0 }).catch((error: Error) => {
    const isLocked = error.name === "PasswordException";
    throw new UnreadableFile(isLocked ? "it is protected by a password" : "the PDF is damaged");
  });
  try {
    if (pdf.numPages > mostPages)
      throw new UnreadableFile(`it has more than ${mostPages.toLocaleString("en-US")} pages`);
    const pages: PrintedPage[] = [];
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const view = page.getViewport({ scale: 1 });
      const { items } = await page.getTextContent();
      const pieces = items.flatMap((item): TextPiece[] => {
        if (!("str" in item)) return [];
        const [across = 0, up = 0, , , left = 0, bottom = 0]: number[] = item.transform;
        const [x = 0, y = 0]: number[] = view.convertToViewportPoint(left, bottom);
        const [, next = 0]: number[] = view.convertToViewportPoint(left + across, bottom + up);
        const isLevel = Math.abs(next - y) < 0.1 * Math.hypot(across, up);
        const place = { x, y, width: item.width, size: item.height || 12 };
        return isLevel ? [{ text: typedText(item.str), ...place, isReversed: item.dir === "rtl" }] : [];
      });
      pages.push({ width: view.width, height: view.height, pieces });
      page.cleanup();
    }
    const { info } = await pdf.getMetadata().catch(() => ({ info: {} }));
    const told = (name: string) => String(Reflect.get(info, name) ?? "");
    return { pages, info: { title: told("Title"), author: told("Author"), subject: told("Subject") } };
  } finally {
    await pdf.loadingTask.destroy();
  }
}
