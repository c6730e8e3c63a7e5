import { fairTurns } from "@engines/jobs/fair-turns";
import {
  decodeForeign,
  encode,
  entries,
  finishAtOnce,
  isKeyword,
  isRecord,
  isUuid,
  type Path,
  Tagged,
  ValueSet,
} from "@model/data";
import { TOO_WEAK } from "@model/sharing/rights";
import { finishInTurns } from "@service/in-turns";

/**
 * A request that is turned down. The body is what the client acts on; 403 is only for a stale page token,
 * since the client then fetches a new one and asks again.
 */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 413 | 422 | 429 | 500 | 507,
    readonly body: Readonly<Record<string, unknown>> = {},
  ) {
    super(`Refused with ${status}`);
  }
}

/** Turned down for a reason that the client shows to its user. */
export const refused = (reason: string): Refusal =>
  new Refusal(422, { "backend.mutations/error": reason, error: reason });

/** For what isn't there and for what this account may not know about; nobody can tell the two apart. */
export const notFound = (): Refusal => new Refusal(404, { "backend.mutations/error": "Not found" });

/** For who sees a thing but has too weak a role for what they ask. */
export const tooWeak = (): Refusal => refused(TOO_WEAK);

const malformed = (what: string): Refusal =>
  new Refusal(400, { "backend.mutations/error": `Malformed ${what}` });

const MAX_DEPTH = 60;
/** To delete 200,000 paragraphs takes as many, when each has marks. */
const MOST_VALUES = 6_000_000;

/** So many are looked at in one step. */
const VALUES_PER_STEP = 500;

/** Nobody types one, and what counts on from it or shows it would never end, or throw. */
const isNoNumber = (value: unknown): boolean =>
  typeof value === "bigint" ||
  (typeof value === "number" && !Number.isFinite(value)) ||
  (value instanceof Date && Number.isNaN(value.getTime()));

/** With a list of its own in place of calls within calls, which take several times as long. */
function* checkInSteps(value: unknown, depth: number, isStored = false): Generator<undefined> {
  const waiting: unknown[] = [];
  const depths: number[] = [];
  let looked = 0;
  const add = (item: unknown, at: number): void => {
    if (isStored && isNoNumber(item)) throw malformed("data");
    if (typeof item !== "object" || item === null) return;
    waiting.push(item);
    depths.push(at);
  };
  add(value, depth);
  while (waiting.length > 0) {
    const next = waiting.pop();
    const inside = depths.pop()! + 1;
    if (typeof next !== "object" || next === null || next instanceof Date) continue;
    if (inside > MAX_DEPTH + 1 || next instanceof Tagged) throw malformed("data");
    if (++looked % VALUES_PER_STEP === 0) yield;
    if (Array.isArray(next) || next instanceof ValueSet) {
      for (const item of next) {
        add(item, inside);
        if (++looked % VALUES_PER_STEP === 0) yield;
      }
    } else if (isRecord(next)) {
      // Copied key by key, such a map would get another prototype, and could never be written again.
      if (Object.hasOwn(next, "__proto__")) throw malformed("data");
      let fields = 0;
      for (const name in next) {
        if (isStored && ++fields > MOST_FIELDS) throw malformed("data");
        add(next[name], inside);
      }
    } else {
      for (const [key, item] of entries(next as never) as Iterable<[unknown, unknown]>) {
        add(key, inside);
        add(item, inside);
        if (++looked % VALUES_PER_STEP === 0) yield;
      }
    }
  }
}

function* receiveInSteps(text: string, mostValues: number): Generator<undefined, unknown> {
  let value: unknown;
  try {
    value = yield* decodeForeign(text, mostValues);
  } catch {
    throw malformed("data");
  }
  yield* checkInSteps(value, 0);
  return value;
}

/**
 * Reads what a client sent; only in a thread of its own may it be long. Unreadable text, unknown kinds of values and
 * endless nesting are refused.
 */
export const receive = (text: string): unknown =>
  finishAtOnce(receiveInSteps(text, Number.POSITIVE_INFINITY));

/** A text of this length is read in some 10 ms, whatever it holds. */
const LONGEST_AT_ONCE = 128 * 1024;
export const isLong = (text: string): boolean => text.length > LONGEST_AT_ONCE;

/** Their values would fill the memory together. */
const longTexts = fairTurns(1);

/** The same for a text of any length: others are answered meanwhile, and too many values are refused, too. */
export const receiveInTurns = async (text: string, sender: string): Promise<unknown> =>
  isLong(text)
    ? longTexts.run(sender, () => finishInTurns(receiveInSteps(text, MOST_VALUES)))
    : receive(text);

/** What is stored travels again inside operations, envelopes and outboxes, which need levels of their own. */
const MAX_STORED_DEPTH = 30;
/** Of one paragraph or other record of a document, which is copied for each that is set. */
export const MOST_FIELDS = 2000;

/** Whether a client could show it and send it back, when it is stored so many levels down. */
export function isStorable(value: unknown, levelsDown = 0): boolean {
  try {
    finishAtOnce(checkInSteps(value, MAX_DEPTH - MAX_STORED_DEPTH + levelsDown, true));
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

export type Fields = Readonly<Record<string, unknown>>;

export function fieldsOf(value: unknown): Fields {
  if (!isRecord(value)) throw malformed("parameters");
  return value;
}

/** A text, "" when it is missing. */
export function optionalText(fields: Fields, name: string, maxLength = 10_000): string {
  const value = fields[name];
  if (value === undefined || value === null) return "";
  if (typeof value !== "string") throw malformed(name);
  if (value.length > maxLength) throw refused("This text is too long.");
  return value;
}

/** What somebody types; they may have left it empty. */
export function requiredText(fields: Fields, name: string, maxLength = 10_000): string {
  const value = optionalText(fields, name, maxLength);
  if (value === "") throw refused("Please fill in every field.");
  return value;
}

/** Ids of records are texts; only their form is checked here, never whose they are. */
export function requiredId(fields: Fields, name: string): string {
  const value = optionalText(fields, name, 100);
  if (value === "") throw malformed(name);
  return value;
}

export const optionalId = (fields: Fields, name: string): string | undefined =>
  optionalText(fields, name, 100) || undefined;

export function requiredUuid(fields: Fields, name: string): string {
  const value = fields[name];
  if (!isUuid(value)) throw malformed(name);
  return value;
}

export function wholeNumber(fields: Fields, name: string): number {
  const value = fields[name];
  if (typeof value !== "number" || !Number.isSafeInteger(value) || value < 0) throw malformed(name);
  return value;
}

/** A keyword, or the id of an account, a picture or the like. No map may get a key that `receive` refuses. */
export const isSegment = (key: unknown): key is string =>
  typeof key === "string" &&
  (key.startsWith(":") ? isKeyword(key) && key !== ":__proto__" : key.length <= 200);

/** A value for a place in a map that takes any key. Only keys that are bound to a digit are numbers. */
export function requiredChange(path: unknown, value: unknown): readonly [Path, unknown] {
  const isKey = (key: unknown) => isSegment(key) || Number.isSafeInteger(key);
  if (!Array.isArray(path) || path.length === 0 || path.length > 20 || !path.every(isKey))
    throw malformed("path");
  if (!isStorable(value)) throw malformed("value");
  return [path, value];
}

const MOST_BYTES_OF_MAP = 2 * 1024 * 1024;

/** For a map that takes any key, and is read and written whole. One that is too long already may shrink. */
export function hasOutgrown(before: object, after: object): boolean {
  const length = encode(after).length;
  return length > MOST_BYTES_OF_MAP && length > encode(before).length;
}

export function refuseGrowth(before: object, after: object, what: string): void {
  if (hasOutgrown(before, after)) throw refused(`${what} can hold at most 2 MB.`);
}

export const isText = (value: unknown): value is string => typeof value === "string";
