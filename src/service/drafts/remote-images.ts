// Pasted pictures are kept with the script: a draft must neither lose them nor call on other sites when it is read.

import { log } from "@service/log";
import { fetchPublic } from "@service/outside/public-web";
import type { Connection } from "@service/requests/connections";
import { hourlyLimit } from "@service/requests/limits";
import { serveMessage, takesLong } from "@service/requests/registry";
import { fieldsOf } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { keepImage, readKeptFile } from "@service/storage/files";
import { draftIdOf, signedInAccount } from "./topic";

const MOST_BYTES = 20 * 1024 * 1024;
const AT_ONCE = 4;
const PICTURE_MS = 15_000;
/** The window stops waiting soon after this. */
const PASTE_MS = 45_000;

export const mayFetch = hourlyLimit(500);

const sourceOf = (paragraph: unknown): unknown => fieldsOf(paragraph)["__image-src"];

/** A picture of this service, which a text brings back. Its own address may well be no public one. */
const ownPicture = ({ settings }: Service, address: string): Promise<Buffer | undefined> =>
  readKeptFile(settings.dataDir, /\/scripts\/[^/]+\/([^/?#]+)$/.exec(address)?.[1] ?? "");

/** Keeps the picture at a public address. The deadline is a time in milliseconds. */
export async function keepRemoteImage(
  service: Service,
  accountId: string,
  address: string,
  deadline: number,
) {
  const fetched = () =>
    fetchPublic(address, {
      mostBytes: Math.min(MOST_BYTES, service.settings.maxUploadBytes),
      signal: AbortSignal.timeout(Math.max(0, Math.min(PICTURE_MS, deadline - Date.now()))),
      exceptions: service.settings.reachablePrivateAddresses,
    });
  const content = (await ownPicture(service, address)) ?? (await fetched());
  return keepImage(service, accountId, { name: "", content });
}

/** Its page or text may say how large it is to be seen, but often gives it another shape, and cuts off the rest. */
function shownSize(given: unknown, [width, height]: readonly [number, number]): readonly [number, number] {
  const shown = Array.isArray(given) ? Number(given[0]) : 0;
  return shown > 0 ? [shown, Math.max(1, Math.round((shown * height) / width))] : [width, height];
}

/** The paragraph with its picture, or as it was when that can't be had. */
async function withPicture(
  service: Service,
  accountId: string,
  paragraph: unknown,
  deadline: number,
): Promise<unknown> {
  const { "__image-src": source, ...rest } = fieldsOf(paragraph);
  try {
    const { id, size } = await keepRemoteImage(service, accountId, String(source), deadline);
    return { ...rest, "image-id": id, "dims-px": shownSize(rest["dims-px"], size) };
  } catch (error) {
    log.info(`A pasted picture was not fetched: ${error instanceof Error ? error.message : error}`);
    return paragraph;
  }
}

async function withPictures(service: Service, connection: Connection, given: readonly unknown[]) {
  const deadline = Date.now() + PASTE_MS;
  const paragraphs = [...given];
  const waiting = [...given.keys()].filter((index) => sourceOf(given[index]));
  let open = waiting.length;
  const work = async () => {
    for (let index = waiting.shift(); index !== undefined; index = waiting.shift()) {
      if (Date.now() >= deadline || !mayFetch(connection.accountId)) return;
      paragraphs[index] = await withPicture(service, connection.accountId, given[index], deadline);
      if (--open > 0) connection.send(":spinner/next", null);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return paragraphs;
}

takesLong(":editor/upload-remote-images");
serveMessage(":editor/upload-remote-images", (service, connection, payload) => {
  const { topic, paragraphs: given } = fieldsOf(payload);
  draftFor(service.store, signedInAccount(service, connection).id, draftIdOf(topic), "author");
  withPictures(service, connection, Array.isArray(given) ? given : [])
    .then((paragraphs) => connection.send(":paste/remote-images-uploaded", { topic, paragraphs }))
    .catch((error: unknown) => log.error("Pasted pictures could not be answered", error));
});
