import { heavyJob, JobLimitError } from "@engines/jobs/heavy-job";
import { shownTitle } from "@model/document/citations/wording";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { UnreadableFile } from "@model/files/import/read-file";
import { newNoteOps, noteById } from "@model/notes/note-ops";
import { insertOp } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import { withKeptPicture } from "@service/imports/kept-pictures";
import { limitReasons } from "@service/imports/limit-reasons";
import { othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import { beginFilling, endFilling, failFilling } from "@service/notes/unfinished";
import { type Author, headOf, mayWriteIn, write } from "@service/notes/writing";
import { hourlyLimit } from "@service/requests/limits";
import { refused } from "@service/requests/request-checks";
import type readJob from "./read-source.job";
import type { Material } from "./read-source.job";
import type { SourcePiece, SourceText } from "./source-text";

/** Between two such changes, other writers get their turn. */
const PIECES_PER_CHANGE = 100;

const readSource = heavyJob<typeof readJob>("service/sources/read-source", { seconds: 120, megabytes: 1024 });
const mayImport = hourlyLimit(200);

export type SourceImport = {
  readonly id: ParagraphId;
  /** The note's title until the work tells its own. */
  readonly name: string;
  readonly type: ":url" | ":file";
  readonly load: () => Promise<Material>;
  /** Of a Zotero attachment: it knows better than the file what the work is. */
  readonly known?: Pick<Paragraph, "zotero-item"> & { readonly work: SourceText["work"] };
};

export type Outcome =
  | { readonly status: "imported"; readonly lostPictures: number }
  | { readonly status: "deleted" }
  | { readonly status: "failed"; readonly reason: string };

function reasonOf(error: unknown): string {
  if (error instanceof UnreadableFile) return error.message;
  if (error instanceof JobLimitError) return limitReasons[error.limit];
  log.error("A source could not be imported", error);
  return "something went wrong on the service";
}

const MOST_PICTURES = 100;
const PICTURES_AT_ONCE = 4;
const PICTURES_MS = 45_000;

/** The pictures of a text, as far as they can be had. */
async function picturesOf({ service, accountId }: Author, pieces: SourceText["pieces"]) {
  const pictures = new Map<SourcePiece, Paragraph>();
  const deadline = Date.now() + PICTURES_MS;
  const waiting = pieces.filter(({ picture }) => picture).entries();
  const work = async () => {
    for (const [index, piece] of waiting) {
      const image = newParagraph(":image", { content: { t: piece.text } });
      const unkept = { ...image, "__image-src": piece.picture! };
      // Nobody fetches those for which it is too late.
      const until = index < MOST_PICTURES ? deadline : 0;
      pictures.set(piece, await withKeptPicture(service, accountId, unkept, until));
    }
  };
  await Promise.all(Array.from({ length: PICTURES_AT_ONCE }, work));
  return pictures;
}

/** Gives the pictures; nothing when the note or the right went away meanwhile. */
async function fill(
  author: Author,
  { id, name, type, known }: SourceImport,
  text: SourceText,
): Promise<ReadonlyMap<SourcePiece, Paragraph> | undefined> {
  const work = known?.work ?? text.work;
  const title = work.title || name;
  const { note: content, ops } = newNoteOps(
    {
      title: shownTitle(title),
      "note-type": ":source-content",
      "source-id": id,
      metadata: { csljson: { id, ...work, title } },
      "zotero-item": known?.["zotero-item"],
    },
    [],
  );
  const source = { "source-type": type, "content-id": content.id };
  if (!mayWriteIn(author, id)) return undefined;
  const pictures = await picturesOf(author, text.pieces);
  if (!mayWriteIn(author, id)) return undefined;
  write(author, (state) => [
    ...ops,
    ...setFieldOps(noteById(state, id), ":source", { ...source, "processing?": true }),
  ]);
  const path = childOrder(content.id);
  for (let start = 0; start < text.pieces.length; start += PIECES_PER_CHANGE) {
    const paragraphs = text.pieces.slice(start, start + PIECES_PER_CHANGE).map(
      (piece) =>
        pictures.get(piece) ??
        newParagraph(":source/page", {
          content: { t: piece.text },
          ...(piece.page && { page: piece.page }),
        }),
    );
    write(author, (state) => [insertOp(path, orderIds(state, path).at(-1), paragraphs)]);
    await othersTurn();
    if (!mayWriteIn(author, content.id)) return undefined;
  }
  endFilling(author, id, (state) => {
    const note = noteById(state, id);
    const keepsName = note?.title?.t !== name;
    return [
      ...setFieldOps(note, ":source", source),
      ...(keepsName ? [] : setFieldOps(note, ":title", shownTitle(title))),
    ];
  });
  return pictures;
}

async function run(author: Author, request: SourceImport): Promise<Outcome> {
  try {
    const text = await readSource(await request.load(), author.accountId);
    if ("reason" in text) throw new UnreadableFile(text.reason);
    const pictures = await fill(author, request, text);
    if (pictures) {
      const lost = [...pictures.values()].filter((picture) => !picture["image-id"]);
      return { status: "imported", lostPictures: lost.length };
    }
    failFilling(author, request.id);
    return { status: "deleted" };
  } catch (error) {
    failFilling(author, request.id);
    return { status: "failed", reason: reasonOf(error) };
  }
}

/** Puts the source's note into the draft at once, or refuses. Its content follows; the file isn't kept. */
export function importSource(author: Author, request: SourceImport, onEnd: (outcome: Outcome) => void): void {
  const { id, name, type } = request;
  if (paragraphById(headOf(author), id)) throw refused("This source exists already.");
  if (!mayImport(author.accountId))
    throw refused("There have been many imports in the last hour. Please go on later.");
  const source = { "source-type": type, "processing?": true };
  beginFilling(
    author,
    id,
    () => newNoteOps({ "force-id": id, title: { t: name }, "note-type": ":source", source }).ops,
  );
  othersTurn()
    .then(() => run(author, request))
    .then((outcome) => author.service.store.isClosed() || onEnd(outcome))
    .catch((error: unknown) => log.error("An import could not be ended", error));
}
