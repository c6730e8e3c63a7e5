/*
 * Searches the program's sources for literal `text("key", "English")` calls and for the reasons
 * given with refusals and errors, and holds the French catalogue against them. The calls are
 * gathered once on loading and shared by the first two tests; the third gathers the reasons
 * itself. Sources are read as plain text, so a key or text that is computed goes unnoticed.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import french from "./french.json";
import { textsOf } from "./texts";

const root = join(import.meta.dirname, "../..");
const sources = readdirSync(root, { recursive: true, encoding: "utf8" }).filter((name) =>
  /^(client|features|model|desktop-host|service)\/.*(?<!\.test)\.tsx?$/.test(name),
);
const call = /\btext\(\s*"([^"]+)",\s*("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*')/g;
const found = (pattern: RegExp) =>
  sources.flatMap((name) => [...readFileSync(join(root, name), "utf8").matchAll(pattern)]);
const calls = found(call);
/** What the service and its engines say to a writer, unless a name or number is filled in. */
const reason =
  /\b(?:refused|UnreadableFile|SpeechFailure|UnreadableText|Declined)\(\s*("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*')/g;
/**
 * Order and repetition don't count: "%2 of %1, %2" gives "%1,%2", and a text without marks gives
 * an empty string.
 */
const placeholders = (text: string) => [...new Set(text.match(/%[1-5]/g))].sort().join();

test.each(["kestranepro", "plumetta"] as const)(
  "French texts take what the English ones take in %s",
  (flavour) => {
    const texts = textsOf(french, flavour);
    const wrong = calls.filter(([, key = "", english = ""]) => {
      const own = texts.get(key);
      // A key without a French text passes, as its readers get the English one.
      return own !== undefined && placeholders(own) !== placeholders(english);
    });
    expect(wrong.map(([whole]) => whole)).toEqual([]);
  },
);

test("no key stands for two English texts, which would have one French text", () => {
  const known = new Map<string, string>();
  const shared = calls.filter(([, key = "", english = ""]) => {
    // Without the quotes, the same words in single and in double quotes count as one text.
    const words = english.slice(1, -1);
    const first = known.get(key) ?? words;
    known.set(key, first);
    return first !== words;
  });
  expect(shared.map(([whole]) => whole)).toEqual([]);
});

test("every reason that the service gives has its French text", () => {
  const texts = textsOf(french);
  const reasons = found(reason).map(([, quoted = ""]) => quoted.slice(1, -1).replaceAll('\\"', '"'));
  // What begins with a colon is for the window alone.
  expect(reasons.filter((each) => !/^:/.test(each) && !texts.has(`refusals/${each}`))).toEqual([]);
});
