import { DEFAULT_LOCALE, isLocale, languageTag } from "@model/spelling/dictionaries";
import type { CheckedText, CheckerAnswer, CheckerRequest, Verdict } from "@model/spelling/messages";
import {
  isForeignScript,
  isOneWord,
  isOtherLanguage,
  learnedForms,
  nameBehindApostrophe,
  withoutAccents,
  withoutHyphenated,
  withStraightApostrophes,
  wordRanges,
} from "@model/spelling/words";
import { type Dictionary, type DictionaryFiles, openDictionary } from "./hunspell";

/** A folder, or what stands for one. */
export interface FileStore {
  names(): Promise<readonly string[]>;
  read(name: string): Promise<Uint8Array | undefined>;
  /** All of them or none. */
  write(files: readonly (readonly [name: string, content: Uint8Array])[]): Promise<void>;
}

type Correction = Extract<CheckerRequest, readonly [":spellcheck/correct", unknown]>[1];

export type Surroundings = {
  readonly files: FileStore;
  /** Fetches a path such as "en-GB/index.aff" from the repository of dictionaries; fails unless all of it came. */
  readonly download: (path: string) => Promise<Uint8Array>;
  readonly answer: (answer: CheckerAnswer) => void;
};

/** The first line of a word list is a count, which nobody relies on. */
const EMPTY_USER_FILE = "100\n";

const withCapital = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1);
const withoutApostrophes = (word: string): string => word.replace(/['’]/g, "");

/** Whether only two neighbouring letters have changed places. */
function isSwapped(a: string, b: string): boolean {
  let at = 0;
  while (at < a.length && a[at] === b[at]) at++;
  return at < a.length && a === b.slice(0, at) + b.charAt(at + 1) + b.charAt(at) + b.slice(at + 2);
}

/** The first of both lists, then the second of both, and so on; each word once. */
const byTurns = (a: readonly string[], b: readonly string[]): readonly string[] => [
  ...new Set([...a.flatMap((each, index) => [each, ...b.slice(index, index + 1)]), ...b.slice(a.length)]),
];

/** Holds one dictionary, and answers requests in their order: a batch waits for the dictionary asked for before it. */
export class Spellchecker {
  private loaded: { readonly locale: string; readonly dictionary: Dictionary } | undefined;
  private userFile = "user.dic";
  private turn: Promise<void> = Promise.resolve();

  constructor(private readonly around: Surroundings) {}

  /** The promise is kept once the request has been answered, and never broken. */
  take(request: CheckerRequest): Promise<void> {
    // A download may take minutes, and checking goes on meanwhile.
    if (request[0] === ":spellcheck/add-dict") return this.add(request[1].locale);
    this.turn = this.turn.then(() => this.carryOut(request)).catch((error) => this.fail(request, error));
    return this.turn;
  }

  close(): void {
    this.loaded?.dictionary.dispose();
    this.loaded = undefined;
  }

  private async carryOut([topic, payload]: CheckerRequest): Promise<void> {
    const { answer } = this.around;
    switch (topic) {
      case ":spellcheck/set-dict":
        return this.load(payload.locale, payload["account-id"]);
      case ":spellcheck/dicts":
        return answer([topic, { dicts: await this.installed() }]);
      case ":spellcheck": {
        const misspellings = payload.paragraphs.flatMap((paragraph) => this.check(paragraph) ?? []);
        const locale = this.loaded?.locale ?? null;
        return answer([":spellcheck/result", { "batch-id": payload["batch-id"], locale, misspellings }]);
      }
      case ":spellcheck/correct":
        return answer([":spellcheck/show", { ...payload, suggestions: this.suggest(payload) }]);
      case ":spellcheck/learn":
        return this.learn(payload.word);
    }
  }

  private fail([topic, payload]: CheckerRequest, error: unknown): void {
    this.around.answer([":spellcheck/failed", { message: String(error) }]);
    if (topic !== ":spellcheck") return;
    this.around.answer([
      ":spellcheck/result",
      { "batch-id": payload["batch-id"], locale: null, misspellings: [] },
    ]);
  }

  private async installed(): Promise<readonly string[]> {
    const names = await this.around.files.names().catch((): readonly string[] => []);
    const pairs = names.flatMap((name) =>
      name.endsWith(".aff") && names.includes(name.replace(/aff$/, "dic")) ? [name.slice(0, -4)] : [],
    );
    return [...new Set([DEFAULT_LOCALE, ...pairs.sort()])];
  }

  private async download(locale: string): Promise<DictionaryFiles> {
    if (!isLocale(locale)) throw new Error("No locale");
    const fetchFile = (ending: string) => this.around.download(`${languageTag(locale)}/index.${ending}`);
    const [aff, dic] = await Promise.all([fetchFile("aff"), fetchFile("dic")]);
    return { aff, dic };
  }

  private store(locale: string, { aff, dic }: DictionaryFiles): Promise<void> {
    return this.around.files.write([
      [`${locale}.aff`, aff],
      [`${locale}.dic`, dic],
    ]);
  }

  private async add(locale: string): Promise<void> {
    const { answer } = this.around;
    try {
      const files = await this.download(locale);
      (await openDictionary(files)).dispose();
      await this.store(locale, files);
      answer([":spellcheck/add-dict-success", { dicts: await this.installed(), locale }]);
    } catch {
      answer([":spellcheck/add-dict-error", { message: "Error downloading dictionary" }]);
    }
  }

  private async openStored(locale: string): Promise<Dictionary | undefined> {
    const [aff, dic] = await Promise.all(
      ["aff", "dic"].map((ending) => this.around.files.read(`${locale}.${ending}`)),
    );
    return aff && dic && openDictionary({ aff, dic });
  }

  /** Another device may have chosen the language, so what is missing or broken here is fetched. */
  private async open(locale: string): Promise<Dictionary> {
    if (!isLocale(locale)) throw new Error("No locale");
    const stored = await this.openStored(locale).catch(() => undefined);
    if (stored) return stored;
    const files = await this.download(locale);
    const dictionary = await openDictionary(files);
    // Without room to keep it, it serves all the same until the window closes.
    await this.store(locale, files).catch(() => undefined);
    return dictionary;
  }

  private async load(locale: string, accountId: string | undefined): Promise<void> {
    const userFile = accountId && /^[\w-]+$/.test(accountId) ? `user-${accountId}.dic` : "user.dic";
    if (this.loaded?.locale !== locale || this.userFile !== userFile) {
      this.close();
      this.userFile = userFile;
      this.loaded = { locale, dictionary: await this.open(locale) };
    }
    // Also when the dictionary stays: another window may have learned words.
    const learned = await this.userText().catch(() => EMPTY_USER_FILE);
    for (const word of learned.split("\n").slice(1).filter(isOneWord)) this.teach(word);
  }

  private teach(word: string): void {
    if (this.loaded && !this.loaded.dictionary.spell(word)) this.loaded.dictionary.addWord(word);
  }

  private async userText(): Promise<string> {
    const file = await this.around.files.read(this.userFile);
    return file ? new TextDecoder().decode(file) : EMPTY_USER_FILE;
  }

  private check({ id, t: text }: CheckedText): Verdict | undefined {
    if (!this.loaded) return undefined;
    const { dictionary, locale } = this.loaded;
    const isKnown = (given: string) => {
      const word = withStraightApostrophes(given);
      return dictionary.spell(word) || (locale.startsWith("en") && dictionary.spell(withoutAccents(word)));
    };
    const isRight = (word: string) => {
      const name = nameBehindApostrophe(word);
      return isKnown(word) || (name !== undefined && isKnown(name));
    };
    const words = wordRanges(text).filter((range) => !isForeignScript(text.slice(...range), locale));
    const doubtful = withoutHyphenated(text, isKnown);
    const ranges = words.filter((range) => {
      const word = doubtful.slice(...range).trim();
      return word !== "" && !isRight(word);
    });
    return { id, ranges, "other-language?": isOtherLanguage(words.length, ranges.length) };
  }

  private suggest({ word: given, "inside-sentence?": isInside }: Correction): readonly string[] {
    if (!this.loaded) return [];
    const { dictionary, locale } = this.loaded;
    const word = withStraightApostrophes(given.trim());
    const asWritten = dictionary.suggest(word);
    const small = word.toLowerCase();
    const hasCapital = word !== small && word.slice(1) === small.slice(1);
    // For a word with a capital, dictionaries think of names first, but the first one of a sentence is seldom one.
    const usual = hasCapital ? dictionary.suggest(small).map(withCapital) : [];
    // In German it is a noun more often.
    const isName = isInside || locale.startsWith("de");
    const suggestions = isName ? byTurns(asWritten, usual) : byTurns(usual, asWritten);
    const likeness = (right: string) =>
      withoutApostrophes(right) === withoutApostrophes(word)
        ? 2
        : Number(isSwapped(right.toLowerCase(), small));
    const sorted = suggestions.toSorted((a, b) => likeness(b) - likeness(a));
    return given.includes("’") ? sorted.map((each) => each.replaceAll("'", "’")) : sorted;
  }

  private async learn(given: string): Promise<void> {
    const word = given.trim();
    // A "/" or a line end would mean something else in the file.
    if (!isOneWord(word)) return;
    const forms = learnedForms(word);
    const text = `${await this.userText()}${forms.join("\n")}\n`;
    await this.around.files.write([[this.userFile, new TextEncoder().encode(text)]]);
    for (const form of forms) this.teach(form);
    this.around.answer([":spellcheck/learned", { word }]);
  }
}
