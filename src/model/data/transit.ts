import { parseInSteps } from "./json-steps";
import { isKeyword, isUuid } from "./keyword";
import { hashValue, isRecord, PersistentMap, setOf, Tagged, ValueSet } from "./values";

type Json = null | boolean | number | string | Json[];

// Long or repeated texts are written once and afterwards as a code of one or two digits in base 44.
const CACHE_SIZE = 44 * 44;
const digit = (n: number): string => String.fromCharCode(48 + n);
const CODES = Array.from(
  { length: CACHE_SIZE },
  (_, i) => `^${i < 44 ? "" : digit(Math.floor(i / 44))}${digit(i % 44)}`,
);

/**
 * Keys whose value is what people typed. It is always written as text, also where it looks like a keyword
 * or an id; under every other key a text of that form is one.
 */
const TYPED_TEXTS = new Set(
  "t i d title name first-name last-name nickname message text body query search-term search term replace-with password new-password old-password label description email subject comment note address phone filename written-by context conclusion".split(
    " ",
  ),
);

const escaped = (text: string): string => {
  const first = text.charCodeAt(0);
  return first === 126 || first === 94 || first === 96 ? `~${text}` : text;
};

type MarkRange = { readonly start: number; readonly end: number; readonly marks: unknown };

const isMarkRanges = (value: unknown): value is readonly MarkRange[] =>
  Array.isArray(value) && value.every((range) => isRecord(range) && "marks" in range);

function hasKeysLike(map: PersistentMap, isWanted: (key: unknown) => boolean): boolean {
  let areAll = true;
  map.forEach((_, key) => {
    areAll &&= isWanted(key);
  });
  return areAll;
}

const isText = (key: unknown): boolean => typeof key === "string";
const isPlainKey = (key: unknown): boolean => typeof key !== "object" || key === null;

/** Writes the parts of one text, in their order. */
function writer() {
  const cache = new Map<string, string>();
  const once = (text: string): string => {
    if (text.length < 4) return text;
    if (cache.size === CACHE_SIZE) cache.clear();
    const code = cache.get(text);
    if (code !== undefined) return code;
    cache.set(text, CODES[cache.size]!);
    return text;
  };
  const string = (text: string): string => {
    if (text.charCodeAt(0) === 58) return isKeyword(text) ? once(`~${text}`) : text;
    return isUuid(text) ? `~u${text}` : escaped(text);
  };
  const key = (value: string): string => {
    if (value.charCodeAt(0) === 58) return once(isKeyword(value) ? `~${value}` : value);
    return once(isUuid(value) ? `~u${value}` : escaped(value));
  };
  const number = (value: number): Json => {
    if (Number.isFinite(value)) {
      return Number.isInteger(value) && !Number.isSafeInteger(value) ? `~i${BigInt(value)}` : value;
    }
    return `~z${Number.isNaN(value) ? "NaN" : value > 0 ? "INF" : "-INF"}`;
  };
  const map = (value: PersistentMap): Json => {
    if (!hasKeysLike(value, isPlainKey)) {
      const tag = once("~#cmap");
      const pairs: Json[] = [];
      value.forEach((item, k) => {
        pairs.push(put(k), put(item));
      });
      return [tag, pairs];
    }
    const out: Json[] = ["^ "];
    value.forEach((item, k) => {
      const name =
        typeof k === "string"
          ? key(k)
          : once(`~${typeof k === "number" ? numberKey(k) : k === null ? "_" : `?${k ? "t" : "f"}`}`);
      out.push(name, put(item));
    });
    return out;
  };
  const record = (value: Readonly<Record<string, unknown>>): Json[] => {
    const out: Json[] = ["^ "];
    for (const name in value) {
      const item = value[name];
      if (item === undefined) continue;
      out.push(once(`~:${name}`));
      if (typeof item === "string") out.push(TYPED_TEXTS.has(name) ? escaped(item) : string(item));
      else if (name === "ms" && isMarkRanges(item)) out.push(marks(item));
      else out.push(put(item));
    }
    return out;
  };
  const marks = (ranges: readonly MarkRange[]): Json => {
    if (ranges.length === 0) return ["^ "];
    const tag = once("~#cmap");
    const pairs: Json[] = [];
    for (const range of ranges) pairs.push([range.start, range.end], put(range.marks));
    return [tag, pairs];
  };
  const list = (items: Iterable<unknown>): Json[] => {
    const out: Json[] = [];
    for (const item of items) out.push(put(item));
    return out;
  };
  const put = (item: unknown): Json => {
    switch (typeof item) {
      case "string":
        return string(item);
      case "boolean":
        return item;
      case "number":
        return number(item);
      case "undefined":
        return null;
      case "bigint":
        return `~i${item}`;
      case "object":
        break;
      default:
        throw new TypeError(`A ${typeof item} can't be written`);
    }
    if (item === null) return null;
    if (Array.isArray(item)) return list(item);
    if (isRecord(item)) return record(item);
    if (item instanceof PersistentMap) return map(item);
    if (item instanceof ValueSet) {
      const tag = once("~#set");
      return [tag, list(item)];
    }
    if (item instanceof Date) return `~m${item.getTime()}`;
    if (item instanceof Tagged) {
      if (item.tag.length === 1) return `~${item.tag}${String(item.rep)}`;
      const tag = once(`~#${item.tag}`);
      return [tag, put(item.rep)];
    }
    throw new TypeError(`A ${item.constructor?.name} can't be written`);
  };
  return { once, key, list, record, put };
}

/** Transit JSON, the form of values at every border: socket, HTTP, storage, database, worker, clipboard. */
export function encode(value: unknown): string {
  const top = writer().put(value);
  return JSON.stringify(typeof top === "object" && top !== null ? top : ["~#'", top]);
}

const ITEMS_PER_PIECE = 100;

const withoutBrackets = (items: readonly Json[]): string => JSON.stringify(items).slice(1, -1);

/** The text of `encode` bit by bit, so that other work can go on while a long document is written. */
export function encodeInPieces(value: object): Iterable<string> {
  const { once, key, list, record, put } = writer();
  function* pieces(item: unknown): Generator<string> {
    if (isRecord(item)) {
      yield '["^ "';
      for (const [name, field] of Object.entries(item)) {
        if (typeof field === "object" && name !== "ms") {
          yield `,${JSON.stringify(once(`~:${name}`))},`;
          yield* pieces(field);
        } else if (field !== undefined) yield `,${withoutBrackets(record({ [name]: field }).slice(1))}`;
      }
      yield "]";
    } else if (item instanceof PersistentMap && hasKeysLike(item, isText)) {
      yield '["^ "';
      // Safe: the keys were just looked at.
      for (const [name, entry] of item) yield `,${withoutBrackets([key(name as string), put(entry)])}`;
      yield "]";
    } else if (item instanceof PersistentMap && !hasKeysLike(item, isPlainKey)) {
      // What the service answers: a few records by their paths, some of them long.
      yield `[${JSON.stringify(once("~#cmap"))},[`;
      let isFirst = true;
      for (const [path, entry] of item) {
        yield `${isFirst ? "" : ","}${JSON.stringify(put(path))},`;
        yield* pieces(entry);
        isFirst = false;
      }
      yield "]]";
    } else if (Array.isArray(item) && item.length > ITEMS_PER_PIECE) {
      for (let at = 0; at < item.length; at += ITEMS_PER_PIECE)
        yield (at === 0 ? "[" : ",") + withoutBrackets(list(item.slice(at, at + ITEMS_PER_PIECE)));
      yield "]";
    } else if (Array.isArray(item)) {
      // Each of a few may be long, as a template is.
      yield "[";
      for (const [at, each] of item.entries()) {
        if (at > 0) yield ",";
        yield* pieces(each);
      }
      yield "]";
    } else yield JSON.stringify(put(item));
  }
  return pieces(value);
}

const numberKey = (value: number): string => `${Number.isInteger(value) ? "i" : "d"}${value}`;

/** The text and the value that each code stands for; `name` is set for a keyword, the key of a record. */
type Cached = {
  readonly length: number;
  readonly value: unknown;
  readonly name: string | undefined;
  readonly tag: string | undefined;
};

const codeIndex = (code: string): number =>
  code.length === 2 ? code.charCodeAt(1) - 48 : (code.charCodeAt(1) - 48) * 44 + code.charCodeAt(2) - 48;

function parseString(text: string): unknown {
  if (text.charCodeAt(0) !== 126) return text;
  const rest = text.slice(2);
  switch (text[1]) {
    case "~":
    case "^":
    case "`":
    case ":":
      return text.slice(1);
    case "i":
    case "n": {
      const number = Number(rest);
      if (Number.isSafeInteger(number)) return number;
      const exact = BigInt(rest);
      return BigInt(number) === exact ? number : exact;
    }
    case "d":
    case "f":
      return Number(rest);
    case "m":
      return new Date(Number(rest));
    case "t":
      return new Date(rest);
    case "u":
      // A string of its own: a slice of the message compares five times slower, and orders are searched by id.
      return [rest.slice(0, 8), rest.slice(8)].join("");
    case "r":
    case "c":
      return rest;
    case "?":
      return rest === "t";
    case "_":
      return null;
    case "z":
      return rest === "NaN"
        ? Number.NaN
        : rest === "INF"
          ? Number.POSITIVE_INFINITY
          : Number.NEGATIVE_INFINITY;
    default:
      return new Tagged(text[1]!, rest);
  }
}

/** Our own texts stay far below: a code stands for a key, and a value follows it. */
const MOST_GROWTH = 16;
const MOST_WITH_ONE_HASH = 32;
/** Of all its maps and sets with keys of any kind, which take far more memory than records and vectors. */
const MOST_MEMBERS = 2_000_000;

/** Each member would be compared with all the others of its hash. Among texts the map guards itself. */
function collisionGuard(): (members: Iterable<unknown>) => void {
  const counts = new Map<number, number>();
  return (members) => {
    for (const member of members) {
      if (typeof member === "string") continue;
      const code = hashValue(member);
      const count = (counts.get(code) ?? 0) + 1;
      if (count > MOST_WITH_ONE_HASH) throw new SyntaxError("Too many keys have one hash");
      counts.set(code, count);
    }
  };
}

type Pair = readonly [unknown, unknown];
type Fields = Record<string, unknown>;

function setField(record: Fields, name: string, item: unknown): void {
  // A plain assignment of this one name would change the prototype instead.
  if (name === "__proto__") Object.defineProperty(record, name, { value: item, enumerable: true });
  else record[name] = name === "ms" ? marksOf(item) : item;
}

const pairsOfRecord = (record: Fields | undefined): Pair[] =>
  Object.entries(record ?? {}).map(([name, item]) => [`:${name}`, item]);

const pairsOf = (items: readonly unknown[]): Pair[] => {
  const pairs: Pair[] = [];
  for (let i = 0; i < items.length; i += 2) pairs.push([items[i], items[i + 1]]);
  return pairs;
};

/** So much is read in one step. */
const VALUES_PER_STEP = 2000;
const MEMBERS_PER_STEP = 10_000;

function isSmall(json: Json): boolean {
  let rest = VALUES_PER_STEP;
  const count = (item: Json): void => {
    if (typeof item !== "object" || item === null) return;
    rest -= item.length;
    for (let i = 0; i < item.length && rest >= 0; i++) count(item[i]!);
  };
  count(json);
  return rest >= 0;
}

/** Looks at each part of a foreign text before it is used. */
function* checkedParts<Item>(
  items: readonly Item[],
  isForeign: boolean,
  keyOf: (item: Item) => unknown,
): Generator<readonly Item[]> {
  const check = collisionGuard();
  for (let at = 0; at < items.length; at += MEMBERS_PER_STEP) {
    const part = items.slice(at, at + MEMBERS_PER_STEP);
    if (isForeign) check(part.map(keyOf));
    yield part;
  }
}

/** Reads the parts of one text, in their order. */
function reader(text: string, isForeign: boolean) {
  let room = isForeign ? MOST_GROWTH * text.length : Number.POSITIVE_INFINITY;
  let members = isForeign ? MOST_MEMBERS : Number.POSITIVE_INFINITY;
  const countMembers = ({ length }: readonly unknown[]): void => {
    members -= length + 2;
    if (members < 0) throw new SyntaxError("Too many keys");
  };
  const dictionary = (pairs: readonly Pair[]): PersistentMap => {
    countMembers(pairs);
    if (isForeign) collisionGuard()(pairs.map(([key]) => key));
    return PersistentMap.from(pairs);
  };
  const cache: Cached[] = [];
  let next = 0;
  const keep = (raw: string): Cached => {
    if (next === CACHE_SIZE) next = 0;
    const kind = raw.charCodeAt(0) === 126 ? raw.charCodeAt(1) : 0;
    const entry: Cached = {
      length: raw.length,
      value: kind === 35 ? raw : parseString(raw),
      name: kind === 58 ? raw.slice(2) : undefined,
      tag: kind === 35 ? raw.slice(2) : undefined,
    };
    cache[next++] = entry;
    return entry;
  };
  const cached = (code: string): Cached => {
    const entry = cache[codeIndex(code)];
    if (!entry) throw new SyntaxError(`Unknown cache code ${code}`);
    room -= entry.length;
    if (room < 0) throw new SyntaxError("The codes stand for too much");
    return entry;
  };
  const isCode = (raw: string): boolean => raw.charCodeAt(0) === 94 && raw !== "^ ";
  const string = (raw: string): unknown => {
    if (isCode(raw)) return cached(raw).value;
    if (raw.charCodeAt(0) !== 126) return raw;
    const kind = raw.charCodeAt(1);
    return raw.length > 3 && (kind === 58 || kind === 36) ? keep(raw).value : parseString(raw);
  };
  const tagOf = (first: Json | undefined): string | undefined => {
    if (typeof first !== "string") return undefined;
    if (isCode(first)) return cached(first).tag;
    if (!first.startsWith("~#")) return undefined;
    return first.length > 3 ? keep(first).tag : first.slice(2);
  };
  const keyOf = (raw: string): Pick<Cached, "value" | "name"> => {
    if (isCode(raw)) return cached(raw);
    if (raw.length > 3) return keep(raw);
    return { value: parseString(raw), name: raw.startsWith("~:") ? raw.slice(2) : undefined };
  };
  const map = (items: readonly Json[]): unknown => {
    let record: Fields | undefined;
    let others: Pair[] | undefined;
    for (let i = 1; i < items.length; i += 2) {
      const { value: key, name } = keyOf(items[i] as string);
      const item = take(items[i + 1]!);
      if (name === undefined) {
        others ??= [];
        others.push([key, item]);
      } else {
        record ??= {};
        setField(record, name, item);
      }
    }
    return others ? dictionary(others.concat(pairsOfRecord(record))) : (record ?? {});
  };
  const tagged = (tag: string, value: unknown): unknown => {
    switch (tag) {
      case "'":
      case "list":
        return value;
      case "set":
        countMembers(value as unknown[]);
        if (isForeign) collisionGuard()(value as unknown[]);
        return setOf(value as unknown[]);
      case "cmap":
        return dictionary(pairsOf(value as unknown[]));
      default:
        return new Tagged(tag, value);
    }
  };
  const take = (json: Json): unknown => {
    if (typeof json === "string") return string(json);
    if (typeof json !== "object" || json === null) return json;
    if (json[0] === "^ ") return map(json);
    if (json.length === 2) {
      const tag = tagOf(json[0]);
      if (tag !== undefined) return tagged(tag, take(json[1]!));
      return [take(json[0]!), take(json[1]!)];
    }
    const out: unknown[] = new Array(json.length);
    for (let i = 0; i < json.length; i++) out[i] = take(json[i]!);
    return out;
  };

  function dictionaryInSteps(pairs: readonly Pair[]): Generator<undefined, PersistentMap> {
    countMembers(pairs);
    return PersistentMap.fromParts(checkedParts(pairs, isForeign, ([key]) => key));
  }
  function* mapInSteps(items: readonly Json[]): Generator<undefined, unknown> {
    const record: Fields = {};
    const others: Pair[] = [];
    for (let i = 1; i < items.length; i += 2) {
      const { value: key, name } = keyOf(items[i] as string);
      const item = yield* takeInSteps(items[i + 1]!);
      if (name === undefined) others.push([key, item]);
      else setField(record, name, item);
      yield;
    }
    return others.length > 0 ? yield* dictionaryInSteps(others.concat(pairsOfRecord(record))) : record;
  }
  function* takeInSteps(json: Json): Generator<undefined, unknown> {
    if (isSmall(json)) return take(json);
    // Safe: everything but a vector is small.
    const items = json as Json[];
    if (items[0] === "^ ") return yield* mapInSteps(items);
    const tag = items.length === 2 ? tagOf(items[0]) : undefined;
    if (tag === undefined) {
      const out: unknown[] = [];
      for (const item of items) {
        out.push(typeof item === "object" ? yield* takeInSteps(item) : take(item));
        yield;
      }
      return out;
    }
    const value = yield* takeInSteps(items[1]!);
    if (tag === "cmap") return yield* dictionaryInSteps(pairsOf(value as unknown[]));
    if (tag !== "set") return tagged(tag, value);
    countMembers(value as unknown[]);
    return yield* ValueSet.ofParts(checkedParts(value as unknown[], isForeign, (member) => member));
  }
  return { take, takeInSteps };
}

/** Reads Transit JSON; throws a `SyntaxError` when the text is none. */
export const decode = (text: string): unknown => reader(text, false).take(JSON.parse(text) as Json);

/** The same in steps, between which other work can go on. What holds more values is refused before any is built. */
export function* decodeInSteps(text: string, mostValues: number): Generator<undefined, unknown> {
  return yield* reader(text, false).takeInSteps((yield* parseInSteps(text, mostValues)) as Json);
}

/** The same for a foreign text, which is also refused when it is made to cost far more than its length. */
export function* decodeForeign(text: string, mostValues: number): Generator<undefined, unknown> {
  return yield* reader(text, true).takeInSteps((yield* parseInSteps(text, mostValues)) as Json);
}

/** Mark ranges travel as a map keyed by `[start end]` and live in memory as a sorted array. */
function marksOf(value: unknown): unknown {
  if (value instanceof PersistentMap) {
    const ranges: MarkRange[] = [];
    for (const [range, marks] of value) {
      if (!Array.isArray(range)) return value;
      ranges.push({ start: Number(range[0]), end: Number(range[1]), marks });
    }
    return ranges.sort((a, b) => a.start - b.start);
  }
  return isRecord(value) && Object.keys(value).length === 0 ? [] : value;
}
