/*
 * Checks that values survive Transit and the printed form, and that the encoded text agrees with
 * transit-js. Random values come from a seeded generator, and failure messages name the seed that
 * makes the same value again. The other tests each aim at one mechanism: decoding and parsing in
 * steps, the restart of the code cache, typed texts, mark ranges and writing in pieces.
 */
import transit from "transit-js";
import { expect, test } from "vitest";
import { decode, decodeForeign, dict, encode, encodeInPieces, equal, print, read, setOf, Tagged } from ".";
import { parseInSteps } from "./json-steps";

/** A small generator of its own, so that a failing seed can be tried again. */
function random(seed: number) {
  // `>>> 0` keeps the state an unsigned 32-bit integer, so the remainder below runs from 0 to
  // `below - 1`. `Math.imul` keeps the low 32 bits of the product, which a plain multiplication
  // would round away.
  let state = seed >>> 0;
  return (below: number) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 0x9e3779b9) >>> 0;
    return ((state ^ (state >>> 13)) >>> 0) % below;
  };
}

/**
 * `~x`, `^ `, `^0` and `` `b `` begin with characters that mean something in Transit, so they come
 * back only if the writer escapes them.
 */
const TEXTS = ["", "a", "~x", "^ ", "^0", "`b", ": no", "long enough", "12:30", "ünï 🎬", '"\\\n'];
const WORDS = ["kind", "paragraph-order", "open?", "id", "scene/number", "x", "ab"];
const UUID = "0b0c5f7e-6a3f-4c3b-9d0a-1f2e3d4c5b6a";

function randomValue(next: (below: number) => number, depth = 0): unknown {
  const many = <T>(make: () => T) => Array.from({ length: next(5) }, make);
  // Deeper than 3 only the first seven cases are drawn. None of them calls `randomValue` again, so
  // the recursion ends.
  switch (next(depth > 3 ? 7 : 12)) {
    case 0:
      return TEXTS[next(TEXTS.length)];
    case 1:
      return `:${WORDS[next(WORDS.length)]}`;
    case 2:
      return [null, true, false][next(3)];
    case 3:
      // The two powers are beyond the safe integers and take the `~i` form: 2 ** 60 is written as
      // `~i1152921504606846976` and is read back as a number, because the conversion is exact.
      return [0, -1, 1.5, 2 ** 53, 2 ** 60, 123456789][next(6)];
    case 4:
      return new Date(next(2 ** 31));
    case 5:
      return UUID.replace("0b", `${next(90) + 10}`);
    case 6:
      return new Tagged("point", [1, 2]);
    case 7:
      // The reference implementation writes the members of a set in an order of its own.
      return setOf(many(() => randomValue(next, depth + 2)).slice(0, 1));
    case 8:
      return dict(many(() => [TEXTS[next(TEXTS.length)]!, randomValue(next, depth + 1)] as const));
    case 9:
      return dict(many(() => [[next(9), next(9)], randomValue(next, depth + 1)] as const).slice(0, 1));
    case 10:
      return many(() => randomValue(next, depth + 1));
    default:
      return Object.fromEntries(many(() => [WORDS[next(WORDS.length)]!, randomValue(next, depth + 1)]));
  }
}

test("random values come back from Transit and from the printed form", () => {
  for (let seed = 0; seed < 3000; seed++) {
    const value = randomValue(random(seed));
    expect(equal(decode(encode(value)), value), `seed ${seed}: ${print(value)}`).toBe(true);
    expect(equal(read(print(value)), value), `seed ${seed}: ${print(value)}`).toBe(true);
  }
});

// Each of the five parts holds 3000 entries, more than the 2000 values that count as small, so
// none is read in a single step. The keys `[k]` are no texts, which also sends their hashes
// through the collision guard.
test("a long foreign text gives in steps what it gives at once", () => {
  const next = random(7);
  const many = <Item>(make: (k: number) => Item) => Array.from({ length: 3000 }, (_, k) => make(k));
  const value = {
    list: many(() => randomValue(next)),
    set: setOf(many((k) => [k])),
    texts: dict(many((k) => [`text ${k}`, randomValue(next)] as const)),
    "by-place": dict(many((k) => [[k, "~x"], { kind: ":a", ms: [] }] as const)),
    record: Object.fromEntries(many((k) => [`key-${k}`, k])),
  };
  const steps = decodeForeign(encode(value), 1_000_000);
  let step = steps.next();
  let count = 0;
  for (; !step.done; step = steps.next()) count++;
  expect(count).toBeGreaterThan(10);
  expect(equal(step.value, value)).toBe(true);
});

test("long arrays are read bit by bit, and nothing but well-formed ones", () => {
  // The inner strings contain a comma, brackets, a quote and a backslash, so these characters must
  // not be taken for structure there.
  const part = JSON.stringify(Array.from({ length: 30_000 }, (_, k) => [k, ['a,]\\"[', k % 7]]));
  // Hides the imported `read`: this one runs the parser in steps to its end and returns the final
  // value.
  const read = (text: string): unknown => {
    const steps = parseInSteps(text, 10_000_000);
    for (;;) {
      const { done, value } = steps.next();
      if (done) return value;
    }
  };
  for (const text of [
    part,
    `[${part}]`,
    `[1,${part},${part}, "b" ,2]`,
    ` [ ${part} , [ ${part} ] ]`,
    "[]",
    "7",
  ])
    expect(read(text)).toEqual(JSON.parse(text));
  for (const text of [
    `[,${part}]`,
    `[${part},]`,
    `[${part}${part}]`,
    `[1${part}]`,
    `[${part}1]`,
    `[${part},,${part}]`,
  ])
    expect(() => read(text)).toThrow(SyntaxError);
  // `{"a":1}` is valid JSON and must throw all the same, as must `{}` inside a list: the encoder
  // writes maps as arrays.
  for (const text of ["[", "]", `${part}]`, `[${part}`, `["a`, `{"a":1}`, `[${part},{}]`])
    expect(() => read(text)).toThrow(SyntaxError);
});

test("the text equals the one of the reference implementation", () => {
  const reader = transit.reader("json");
  const writer = transit.writer("json");
  for (let seed = 0; seed < 3000; seed++) {
    const text = encode(randomValue(random(seed)));
    expect(writer.write(reader.read(text)), `seed ${seed}`).toBe(text);
  }
});

test("the cache starts again after 1936 texts", () => {
  // 2500 different names overfill the cache. `key-1935` takes the last of the 1936 places; the
  // lookup for its value then clears the cache first, so `~:key-1935` is written in full again and
  // gets the first code, `^0`. The reader has to start over at the same text, or later codes would
  // point to wrong names.
  const names = Array.from({ length: 5000 }, (_, i) => `key-${i % 2500}`);
  const value = names.map((name) => ({ [name]: `:${name}` }));
  const text = encode(value);
  expect(decode(text)).toEqual(value);
  expect(transit.writer("json").write(transit.reader("json").read(text))).toBe(text);
});

test("what people type stays text, also when it looks like a keyword or an id", () => {
  // The same UUID stays as it is under `title`, a key of typed text, but gets `~u` under `id`.
  const typed = { t: ":cut", title: UUID, kind: ":scene", id: UUID };
  expect(encode(typed)).toBe(`["^ ","~:t",":cut","~:title","${UUID}","~:kind","~:scene","~:id","~u${UUID}"]`);
  expect(decode(encode(typed))).toEqual(typed);
});

test("mark ranges travel as a map keyed by their offsets", () => {
  const text = { t: "bold", ms: [{ start: 0, end: 4, marks: { b: true } }] };
  expect(encode(text)).toBe('["^ ","~:t","bold","~:ms",["~#cmap",[[0,4],["^ ","~:b",true]]]]');
  expect(decode(encode(text))).toEqual(text);
});

test("a text written in pieces is the one written at once", () => {
  for (let seed = 1; seed <= 20; seed++) {
    const next = random(seed);
    // The lengths run from 200 to 219, so with 100 items per piece the first seed ends exactly on
    // a border and the others leave a short last piece.
    const many = Array.from({ length: 199 + seed }, () => randomValue(next));
    const value = {
      title: ":typed",
      missing: undefined,
      nothing: null,
      content: { t: UUID, ms: [{ start: 0, end: 2, marks: { bold: true } }] },
      document: { order: many, paragraphs: dict(many.map((item, k) => [`id-${k}`, item])) },
      "by-number": dict(many.map((item, k) => [k, item])),
      other: randomValue(next),
      few: many.slice(0, 20),
    };
    // Keys that are vectors lead to the branch that writes a map entry by entry. Equal texts also
    // show that both ways hand out the cache codes in the same order.
    const byPath = dict<unknown, unknown>([
      [[":drafts", UUID], value],
      [[":scripts", seed], many],
    ]);
    expect([...encodeInPieces(byPath)].join(""), `seed ${seed}`).toBe(encode(byPath));
  }
});
