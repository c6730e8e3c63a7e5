/*
 * Turns values into a text and back. `print` walks down the value and sorts set members and map
 * entries by their printed form; `read` takes tokens from one shared position and builds nested
 * values by recursion. Some values come back changed: `undefined` prints as `nil` and is read as
 * null, and an object of an unknown kind prints with the tag `#object` and is read as a `Tagged`.
 */
import { isKeyword } from "./keyword";
import { entriesOf } from "./maps";
import { isRecord, PersistentMap, setOf, Tagged, ValueSet } from "./values";

/**
 * Compares UTF-16 code units, so the order doesn't depend on the locale of the machine.
 */
const byText = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

/** The printed form. Equal values have equal texts: keys and members are sorted. */
export function print(value: unknown): string {
  switch (typeof value) {
    case "undefined":
      return "nil";
    case "string":
      return isKeyword(value) ? value : JSON.stringify(value);
    case "object":
      break;
    default:
      return String(value);
  }
  if (value === null) return "nil";
  if (Array.isArray(value)) return `[${value.map(print).join(" ")}]`;
  if (value instanceof ValueSet) return `#{${Array.from(value, print).sort(byText).join(" ")}}`;
  if (value instanceof Date) return `#inst ${JSON.stringify(value.toISOString())}`;
  if (value instanceof Tagged) return `#${value.tag} ${print(value.rep)}`;
  if (value instanceof PersistentMap || isRecord(value)) {
    const pairs = Array.from(entriesOf(value), ([key, item]) => [print(key), print(item)] as const);
    return `{${pairs
      .sort((a, b) => byText(a[0], b[0]))
      .map((pair) => pair.join(" "))
      .join(", ")}}`;
  }
  return `#object ${JSON.stringify(String(value))}`;
}

/**
 * Blanks, commas and `;` comments before a token are skipped outside group 1. The `y` flag lets a
 * match start only at `lastIndex`, so an unreadable character fails instead of being passed over.
 */
const TOKEN = /[\s,]*(?:;[^\n]*[\s,]*)*(#\{|#[^\s"[{(]+|"(?:\\.|[^"\\])*"|[()[\]{}]|[^\s,()[\]{}"]+)/y;

/** Reads one printed value. Throws a `SyntaxError` on anything else. */
export function read(text: string): unknown {
  let at = 0;
  const next = (): string => {
    // The pattern is shared by all calls and keeps state, so the position is set anew from `at`
    // each time.
    TOKEN.lastIndex = at;
    const match = TOKEN.exec(text);
    if (!match) throw new SyntaxError(`Unreadable printed value at ${at}`);
    at = TOKEN.lastIndex;
    return match[1]!;
  };
  const many = (end: string): unknown[] => {
    const items: unknown[] = [];
    // A closing bracket of the wrong kind goes to `take`, which throws because it is no number; a
    // text that ends too early makes `next` throw.
    for (let token = next(); token !== end; token = next()) items.push(take(token));
    return items;
  };
  const take = (token: string): unknown => {
    switch (token) {
      case "nil":
        return null;
      case "true":
        return true;
      case "false":
        return false;
      case "[":
        return many("]");
      case "(":
        return many(")");
      case "#{":
        return setOf(many("}"));
      case "{":
        return mapFrom(many("}"));
      default:
    }
    // JSON forbids a raw line break inside a string, so it is escaped before parsing.
    if (token.startsWith('"')) return JSON.parse(token.replaceAll("\n", "\\n"));
    if (token.startsWith("#")) {
      const rep = take(next());
      if (token === "#uuid") return rep;
      return token === "#inst" ? new Date(String(rep)) : new Tagged(token.slice(1), rep);
    }
    if (token.startsWith(":")) return token;
    // `NaN` is both a printed number and the sign of a failed conversion, hence the look at the
    // token itself.
    const number = Number(token);
    if (Number.isNaN(number) && token !== "NaN") throw new SyntaxError(`Unreadable printed value: ${token}`);
    return number;
  };
  const value = take(next());
  if (text.slice(at).trim() !== "") throw new SyntaxError(`Text after the printed value at ${at}`);
  return value;
}

/** A map of unknown keys in the form that memory holds: a plain object when all keys are keywords. */
function mapFrom(items: readonly unknown[]): unknown {
  const pairs: [unknown, unknown][] = [];
  for (let i = 0; i < items.length; i += 2) pairs.push([items[i], items[i + 1]]);
  // `every` holds for no pairs at all, so `{}` is read as a plain object.
  if (!pairs.every(([key]) => isKeyword(key))) return PersistentMap.from(pairs);
  return Object.fromEntries(pairs.map(([key, value]) => [String(key).slice(1), value]));
}
