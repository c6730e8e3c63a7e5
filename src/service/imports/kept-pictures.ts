// A reader gives the source of a picture; the service keeps the picture itself.
import { imagePrintSize } from "@model/document/lines/image-size";
import type { Paragraph } from "@model/document/paragraph";
import type { ReadFile } from "@model/files/import/read-file";
import type { ReadParagraph } from "@model/files/markdown-reader";
import { keepRemoteImage, mayFetch } from "@service/drafts/remote-images";
import type { Service } from "@service/start";
import { keepImage } from "@service/storage/files";

/** Of a picture that isn't there yet. */
const FRAME = [320, 180] as const;

type Unkept = ReadParagraph & { readonly "__image-src": string };

export const isUnkept = (paragraph: ReadParagraph): paragraph is Unkept =>
  typeof paragraph["__image-src"] === "string";

/** What leads to a picture; one that stands in the text itself would make that long. */
const LONGEST_SOURCE = 2000;

/** One that can't be had keeps its place, where its writer can try again or choose another. */
export async function withKeptPicture(
  service: Service,
  accountId: string,
  { "__image-src": source, ...picture }: Unkept,
  deadline: number,
  embedded?: ReadFile["pictures"],
): Promise<Paragraph> {
  const keep = async () => {
    const data = /^data:[^,]*;base64,(.*)$/s.exec(source)?.[1];
    const content = data ? Buffer.from(data, "base64") : embedded?.get(source);
    if (content) return keepImage(service, accountId, { name: "", content: Buffer.from(content) });
    const isAllowed = /^https?:\/\//i.test(source) && Date.now() < deadline && mayFetch(accountId);
    return isAllowed ? keepRemoteImage(service, accountId, source, deadline) : undefined;
  };
  const kept = await keep().catch(() => undefined);
  // A file may say how large it is to be seen.
  const isSound = (size: readonly number[] | undefined) => size?.every((side) => side > 0 && side <= 100_000);
  const pixels = [picture["dims-px"], kept?.size].find(isSound) ?? FRAME;
  const sized = { ...picture, "dims-px": pixels, "dims-printed": imagePrintSize(pixels) };
  return kept
    ? { ...sized, "image-id": kept.id }
    : { ...sized, "source-url": source.slice(0, LONGEST_SOURCE) };
}
