import { entrySum, getIn, type Keyword, type Path, remembered } from "@model/data";
import { childIds } from "@model/document/orders";
import type { Document, Paragraph } from "@model/document/paragraph";

/**
 * The orders that count, by their paths in the document and by their fields. No later one may be added: after an update,
 * open windows and a new service compare the hashes of two versions, and another one means that words were lost.
 */
const countedOrders: readonly Path[] = [
  ...[[":paragraph-order"], [":notes"], [":stash"], [":footnotes"]],
  ...[":beats", ":plots", ":characters", ":locations", ":storylines"].map((name) => [":outline", name]),
  ...[[":ai-sessions"], [":production", ":taggings"], [":production", ":shot-lists"]],
  ...[":boards", ":resources", ":groups"].map((name) => [":schedule", name]),
  ...[":user-sheets", ":sheet-views", ":resource-views"].map((name) => [":schedule", name]),
];
const countedFields: readonly Keyword[] = [
  ...([":paragraph-order", ":alts", ":steps", ":session-alts", ":shot-order"] as const),
  ...([":board-order", ":inbox-order", ":board-views", ":dood-views", ":calendar-views"] as const),
];

const seed = 0x811c9dc5 | 0;

/** FNV-1a; the length marks where the text ends. */
function withText(hash: number, text: unknown): number {
  const letters = typeof text === "string" ? text : "";
  let next = hash;
  for (let k = 0; k < letters.length; k++) next = Math.imul(next ^ letters.charCodeAt(k), 0x01000193);
  return Math.imul(next ^ letters.length, 0x9e3779b1);
}

/** Spreads every bit over all others, so that hashes can be added up without cancelling each other. */
function mixed(hash: number): number {
  const first = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  const second = Math.imul(first ^ (first >>> 13), 0xc2b2ae35);
  return second ^ (second >>> 16);
}

type Order = readonly unknown[];

const orderHashes = new WeakMap<Order, number>();

const LONG_ORDER = 500;
/** The long orders that were hashed last, of which a new one is most likely an edit. The service has many drafts. */
const recentOrders: Order[] = [];
const MOST_RECENT = 16;

/** Puts a long order among the recent ones, in the place of the one that it seems to come from, and gives that. */
function replaceRecent(ids: Order): Order | undefined {
  const at = recentOrders.findIndex((known) => known[0] === ids[0] || known.at(-1) === ids.at(-1));
  const [known] = at < 0 ? [] : recentOrders.splice(at, 1);
  if (recentOrders.unshift(ids) > MOST_RECENT) recentOrders.pop();
  return known;
}

/** Adds up the pairs of neighbours that meet at the places `from` to `to`; the two ends pair with nothing. */
function pairSum(ids: Order, from: number, to: number): number {
  let sum = 0;
  let left = withText(seed, ids[from - 1]);
  for (let k = from; k <= to; k++) {
    const right = withText(seed, ids[k]);
    sum = (sum + mixed(mixed(left) + right)) | 0;
    left = right;
  }
  return sum;
}

/** An id stands in an order once, so its pairs tell the whole order, and an edit changes only those it touches. */
function orderHash(ids: Order, known: Order | undefined): number {
  if (!known) return pairSum(ids, 0, ids.length);
  const shorter = Math.min(ids.length, known.length);
  let [start, end] = [0, 0];
  // `Object.is` answers for the very same text without reading it.
  while (start < shorter && Object.is(ids[start], known[start])) start++;
  while (start + end < shorter && Object.is(ids[ids.length - 1 - end], known[known.length - 1 - end])) end++;
  if (start + end < known.length / 2) return pairSum(ids, 0, ids.length);
  const kept = orderHashes.get(known)! - pairSum(known, start, known.length - end);
  return (kept + pairSum(ids, start, ids.length - end)) | 0;
}

/** An order that was never made is as good as an empty one. */
function withOrder(hash: number, ids: unknown): number {
  if (!Array.isArray(ids) || ids.length === 0) return mixed(hash + 1);
  let own = orderHashes.get(ids);
  if (own === undefined) {
    own = orderHash(ids, ids.length >= LONG_ORDER ? replaceRecent(ids) : undefined);
    orderHashes.set(ids, own);
  }
  return mixed(hash ^ own);
}

function paragraphHash(paragraph: Paragraph | null, id: unknown): number {
  const texts = [
    id,
    paragraph?.content?.t,
    paragraph?.character?.t,
    paragraph?.["right-content"]?.t,
    paragraph?.["right-character"]?.t,
    paragraph?.title?.t,
  ];
  return countedFields.reduce(
    (hash, field) => withOrder(hash, childIds(paragraph, field)),
    texts.reduce<number>(withText, seed),
  );
}

const LONG_TEXT = 10_000;
/** A long text isn't read again for every letter that is typed beside it. */
const longHash = remembered((paragraph: Paragraph, id: unknown) => paragraphHash(paragraph, id));

const paragraphsHash = entrySum((paragraph: Paragraph | null, id) =>
  paragraph && (paragraph.content?.t?.length ?? 0) > LONG_TEXT
    ? longHash(paragraph, id)
    : paragraphHash(paragraph, id),
);

/**
 * Eight letters that stand for the orders and texts of a document, without marks and formats. The first call
 * reads the whole document; for a later state of it, only what has changed is read.
 */
export function documentHash(document: Document): string {
  const orders = countedOrders.map((path) => getIn(document, path));
  return (orders.reduce<number>(withOrder, paragraphsHash(document.paragraphs)) >>> 0)
    .toString(16)
    .padStart(8, "0");
}

/** Reads a long document in steps, after which its hash is known. */
export function* hashInSteps({ paragraphs }: Document): Generator<undefined, void> {
  yield* paragraphsHash.inSteps(paragraphs);
}
