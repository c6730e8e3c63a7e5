import { dictById, entries, entriesOf, finishAtOnce, getIn, type Keyword, lookup, values } from "@model/data";
import { descendantParagraphIds } from "@model/document/containers";
import { newParagraph } from "@model/document/new-paragraph";
import { childIds, childOrderFields, documentOrders } from "@model/document/orders";
import { type Document, orderIds, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import {
  emptyRichText,
  formattingMarkKeys,
  mergeMarkRanges,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { textsOf } from "@model/merge/changes";
import { implies } from "@model/sharing/roles";
import { textFor } from "@service/accounts/language";
import { firstDocument } from "@service/drafts/first-document";
import { readableLists } from "@service/drafts/forks";
import { applied, Conflict } from "@service/drafts/rebase";
import { TooMuch } from "@service/drafts/weight";
import { longerSteps } from "@service/in-turns";
import { type Fields, wholeNumber } from "@service/requests/request-checks";
import { createScript } from "@service/scripts/new-script";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { isSeen, roleInDraft, writersOf } from "./access";
import { afterAccessChange } from "./change-access";
import "./last-seen";

// What somebody wrote before they learned that they no longer may can't go into the draft. The paragraphs that
// they changed, and no others, become a script of their own. So does what they wrote in a copy that only they saw.

declare module "@service/storage/store" {
  interface Records {
    /** By account and work: where its words are. */
    ":kept-words": { readonly "draft-id": string };
  }
}

recordKind(":kept-words", ["draft-id"]);

function withOutbox(base: Document, outbox: Fields): Document {
  return readableLists(outbox).reduce((document, ops) => {
    try {
      return applied(document, ops);
    } catch (error) {
      if (error instanceof Conflict || error instanceof TooMuch) return document;
      throw error;
    }
  }, base);
}

/** What is typed into plain fields, such as a scene's synopsis. A single word may as well be an id or a color. */
function plainTextsIn(paragraph: Paragraph | undefined): readonly RichText[] {
  const ofDay = [":department-notes", ":notice"].flatMap((key) => [...entriesOf(getIn(paragraph, [key]))]);
  const fields = [...Object.values(paragraph ?? {}), ...ofDay.map(([, value]) => value)];
  return fields.flatMap((t) => (typeof t === "string" && /\s/.test(t.trim()) ? [{ t }] : []));
}

/** All that is written in a paragraph: its own text, a title, the other side of a dialogue, translations. */
const textsIn = (paragraph: Paragraph | undefined): readonly RichText[] => [
  ...textsOf(paragraph).values(),
  ...values(paragraph?.translations),
  ...plainTextsIn(paragraph),
];

/** What says something without the rest of the document. A footnote goes along with its text. */
const lookMarks = [
  ...formattingMarkKeys.filter((key) => key !== "paragraph-link" && key !== "comment"),
  "footnote",
] as const;
const lookFields = ["format", "indent-level", "checked?", "image-id", "dims-px", "dims-printed"] as const;

const line = (kind: Keyword, { t, ms }: RichText, look?: Paragraph): Paragraph =>
  newParagraph(kind, {
    ...Object.fromEntries(lookFields.flatMap((key) => (look?.[key] === undefined ? [] : [[key, look[key]]]))),
    content: normaliseRichText(t, mergeMarkRanges(ms, { "keep-ms": lookMarks })),
  });

/** Those of the script, then list by list each paragraph with what stands in it, as the lines of a note. */
function inReadingOrder(document: Document): Set<ParagraphId> {
  const found = new Set<ParagraphId>();
  const add = (ids: readonly ParagraphId[]): void => {
    for (const id of ids) {
      if (found.has(id)) continue;
      found.add(id);
      const paragraph = lookup(document.paragraphs, id);
      for (const field of childOrderFields) add(childIds(paragraph, field) ?? []);
    }
  };
  for (const path of documentOrders) add(orderIds({ document }, path));
  return new Set([
    ...document["paragraph-order"],
    ...found,
    ...Array.from(entries(document.paragraphs), ([id]) => id),
  ]);
}

/** What goes into a script of its own. The footnotes keep the ids by which the text names them. */
type Kept = {
  readonly text: readonly Paragraph[];
  readonly footnotes: readonly Paragraph[];
  /** What the footnotes cite. */
  readonly references: readonly Paragraph[];
};

/** In reading order, but for words and pictures that the draft has already. What they were tied to stays behind. */
function changedText(before: readonly (Document | undefined)[], after: Document): Kept {
  const main = new Set(after["paragraph-order"]);
  const linesOf = (id: ParagraphId): readonly Paragraph[] => {
    const paragraph = lookup(after.paragraphs, id);
    if (!paragraph) return [];
    const known = before.map((document) => lookup(document?.paragraphs, id));
    const knownTexts = new Set(known.flatMap(textsIn).map(({ t }) => t));
    const own = main.has(id) && paragraph.kind !== ":dual" ? paragraph.content : undefined;
    const picture = paragraph["image-id"];
    const isNewPicture = picture !== undefined && !known.some((each) => each?.["image-id"] === picture);
    const isNew = (text: RichText) =>
      (text.t !== "" && !knownTexts.has(text.t)) || (isNewPicture && text === own);
    const lines = textsIn(paragraph)
      .filter(isNew)
      .map((text) => (text === own ? line(paragraph.kind, text, paragraph) : line(":general", text)));
    return isNewPicture && !own ? [line(":image", emptyRichText, paragraph), ...lines] : lines;
  };
  const found = Array.from(inReadingOrder(after), (id) => ({ id, lines: linesOf(id) }));
  const state = { document: after };
  const footnotes = orderParagraphs(state, null, footnoteIds(found.flatMap(({ lines }) => lines)));
  const references = footnotes.flatMap(({ id }) =>
    orderParagraphs(state, null, [...descendantParagraphIds(state, id)]),
  );
  const gone = new Set([...footnotes, ...references].map(({ id }) => id));
  return { text: found.flatMap(({ id, lines }) => (gone.has(id) ? [] : lines)), footnotes, references };
}

/** A script with this text alone; `like` lends its format. */
function scriptOf(
  service: Service,
  ownerId: string,
  { like, kept, title }: { readonly like: Document; readonly kept: Kept; readonly title: string },
): string {
  const { text, footnotes, references } = kept;
  const document: Document = {
    ...firstDocument(service.settings.flavour),
    format: like.format,
    "custom-elements": like["custom-elements"],
    paragraphs: dictById([...text, ...footnotes, ...references]),
    "paragraph-order": text.map(({ id }) => id),
    footnotes: footnotes.map(({ id }) => id),
  };
  return createScript(service, ownerId, { document, fields: { title } })["master-id"];
}

type Work = {
  readonly accountId: string;
  /** Who gets the script: the writer, or the account of a former guest. */
  readonly ownerId: string;
  readonly draftId: string;
  readonly id: string;
  readonly outbox: Fields;
};

/** The draft that now holds the words; null when there were none, nothing when the account never could write them. */
export function* keepUnsentWords(
  service: Service,
  { accountId, ownerId, draftId, id, outbox }: Work,
): Generator<undefined, string | null | undefined> {
  const { store, documents } = service;
  const key = `${accountId} ${id}`;
  const seen = store.get(":last-seen", `${accountId} ${draftId}`);
  const baseId = wholeNumber(outbox, "base-id");
  // A later base would show them what has been written since.
  const mayKnow = seen && baseId <= seen["change-id"] && !store.get(":kept-words", key);
  const states = mayKnow
    ? yield* longerSteps(documents.atAll(draftId, new Set([baseId, seen["change-id"]])))
    : undefined;
  // Another window may have brought the same words meanwhile.
  const kept = store.get(":kept-words", key);
  if (kept) return kept["draft-id"];
  const base = states?.get(baseId);
  if (!seen || !base) return undefined;
  const words = changedText([base, states?.get(seen["change-id"])], withOutbox(base, outbox));
  if (words.text.length === 0) return null;
  const text = textFor(store.get(":accounts", ownerId));
  const title = text("share/unsent-title", "%1 (unsent changes)", [
    seen.title || text("untitled", "Untitled"),
  ]);
  const keptIn = scriptOf(service, ownerId, { like: base, kept: words, title });
  return store.put(":kept-words", key, { "draft-id": keptIn })["draft-id"];
}

// Its maker, or the last who wrote there, loses a copy with their access; their words stay theirs. A published or merged
// one goes on for others, as long as there is the script.
afterAccessChange((service, accountId, { id }, before) => {
  const { store, documents, connections } = service;
  const draft = store.get(":drafts", id);
  const script = store.get(":scripts", draft?.["script-id"]);
  if (!draft || !script || draft.master) return;
  if ((draft["published?"] || draft["merged-at"]) && !script["deleted-at"]) return;
  if (!before || before === "owner" || store.get(":accounts", accountId)?.["deleted-at"]) return;
  if (roleInDraft(store, accountId, id)) return;
  const hasWritten = () => implies(before, "author") && finishAtOnce(writersOf(store, id)).has(accountId);
  if (draft["created-by"] !== accountId && (isSeen(store, draft) || !hasWritten())) return;
  const fork = store.get(":snapshots", draft["fork-snapshot-id"]);
  const { document, "change-id": changeId } = documents.head(id);
  // They may have been let in again, and have lost it once more.
  const key = `${accountId} ${id} ${changeId}`;
  if (!fork || store.get(":kept-words", key)) return;
  const words = changedText([documents.at(id, fork["change-id"])], document);
  if (words.text.length === 0) return;
  const text = textFor(store.get(":accounts", accountId));
  const copy = draft.description || text("share/branch-copy", "branch copy");
  const title = `${script.title || text("untitled", "Untitled")} (${copy})`;
  const keptIn = scriptOf(service, accountId, { like: document, kept: words, title });
  store.put(":kept-words", key, { "draft-id": keptIn });
  // Windows that are being sent away from other drafts forget what they were told before.
  store.afterCommit(() => {
    for (const window of connections.ofAccount(accountId))
      window.send(":sharing/words-kept", { "draft-id": keptIn, "from-copy?": true });
  });
});
