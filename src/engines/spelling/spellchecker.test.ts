import { readFile } from "node:fs/promises";
import { dictionaryPackages } from "@model/spelling/dictionaries";
import type { CheckerAnswer } from "@model/spelling/messages";
import { isInsideSentence, wordRanges } from "@model/spelling/words";
import { expect, test } from "vitest";
import { Spellchecker } from "./spellchecker";

function fromPackages(path: string): Promise<Uint8Array> {
  const [tag = "", name] = path.split("/");
  return readFile(`node_modules/${dictionaryPackages.get(tag.replace("-", "_"))}/${name}`);
}

function checker(disk = new Map<string, Uint8Array>(), download = fromPackages) {
  const answers: CheckerAnswer[] = [];
  const checks = new Spellchecker({
    download,
    answer: (answer) => answers.push(answer),
    files: {
      names: async () => [...disk.keys()],
      read: async (name) => disk.get(name),
      write: async (files) => {
        for (const [name, content] of files) disk.set(name, content);
      },
    },
  });
  return {
    answers,
    disk,
    take: checks.take.bind(checks),
    async suggestions(text: string, locale = "en_US"): Promise<readonly string[]> {
      const [start, end] = wordRanges(text).at(-1)!;
      const word = text.slice(start, end);
      void checks.take([":spellcheck/set-dict", { locale, "account-id": "ann" }]);
      await checks.take([":spellcheck/correct", { word, "inside-sentence?": isInsideSentence(text, start) }]);
      const [id, result] = answers.at(-1)!;
      return id === ":spellcheck/show" ? result.suggestions : [];
    },
    /** Doesn't wait for the dictionary, as a window doesn't. */
    async wrong(t: string, locale = "en_US", account = "ann") {
      void checks.take([":spellcheck/set-dict", { locale, "account-id": account }]);
      await checks.take([":spellcheck", { "batch-id": "1", paragraphs: [{ id: "p", t }] }]);
      const [id, result] = answers.at(-1)!;
      return id === ":spellcheck/result" && result.misspellings[0]?.ranges.map((range) => t.slice(...range));
    },
  };
}

test.each([
  ["en_US", "✅ [beat] ❤️ don’t 'recieve' 1984 (60s) «teh»", ["recieve", "teh"]],
  ["en_US", "x".repeat(101), []],
  ["en_US", "H2O on A4: שלום, 日本, привет teh", ["teh"]],
  ["en_US", "recieve (https://exmpl.org/teh), www.teh.org or j.teh@exmpl.org, teh", ["recieve", "teh"]],
  ["ru", "Привет, Beethoven, превет", ["превет"]],
  ["en_GB", "Two naïve cafés, très chic", ["très"]],
  ["it", "l’uomo e la donnna", ["donnna"]],
  ["fr", "Un week-end, un talkie-walkie, un weeek-end d’ami, d’amii", ["weeek", "end", "d’amii"]],
  ["de", "„Hallo“, sagte das Mädchen zum Huhnd", ["Huhnd"]],
])("%s finds the mistakes in %j", async (locale, text, wrong) => {
  expect(await checker().wrong(text, locale)).toEqual(wrong);
});

test.each([
  ["en_US", "Teh", "The"],
  ["en_US", "Adn", "And"],
  ["en_US", "Hte", "The"],
  ["en_US", "TEH", "THE"],
  ["en_US", "dont", "don't"],
  ["en_US", "Didnt", "Didn't"],
  ["en_US", "Goerge", "George"],
  ["en_US", "Herny", "Henry"],
  ["en_US", "She waits for Thmas", "Thomas"],
  ["en_US", "She waits. Becase", "Because"],
  ["de", "Arbiet", "Arbeit"],
])("%s first suggests for the last word of %j", async (locale, text, first) => {
  expect((await checker().suggestions(text, locale))[0]).toBe(first);
});

test("learned words last through a restart without a line, for their account alone", async () => {
  const first = checker();
  await first.wrong("");
  for (const word of ["Zörblat’s", "a/b", "qq\nzz"]) await first.take([":spellcheck/learn", { word }]);
  const { wrong } = checker(first.disk, () => Promise.reject(new Error("offline")));
  expect(await wrong("Zörblat Zörblat's d’Zörblat qq")).toEqual(["qq"]);
  expect(await wrong("Zörblat", "en_US", "bob")).toEqual(["Zörblat"]);
});

test.each<[string, string, typeof fromPackages]>([
  ["cut off", "en_GB", async (path) => (await fromPackages(path)).subarray(0, 9000)],
  ["a web page", "en_GB", async () => new TextEncoder().encode("<!doctype html>")],
  ["named by a path", "../en_GB", () => fromPackages("en-GB/index.dic")],
])("a dictionary that is %s is not installed, and checks nothing", async (_, locale, download) => {
  const { take, wrong, answers, disk } = checker(new Map(), download);
  await take([":spellcheck/add-dict", { locale }]);
  expect(await wrong("teh", locale)).toBeUndefined();
  expect(answers.map(([id]) => id)).toEqual([
    ":spellcheck/add-dict-error",
    ":spellcheck/failed",
    ":spellcheck/result",
  ]);
  expect(disk.size).toBe(0);
});
