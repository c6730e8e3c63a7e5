import type { CaseLanguage } from "@model/document/case-language";
import { inAllLanguages, type ScriptLanguage, scriptWords, wordKeys } from "@model/document/script-words";
import { withoutAccents } from "@model/spelling/words";
import { ellipsis, InputRule, inputRules } from "prosemirror-inputrules";
import { Plugin } from "prosemirror-state";
import type { EditorMarkKey } from "../marks/mark-html";
import { markOf, typingMarks } from "./editor-document";

// A rule changes as little as it can: text that it replaced would lose its author and its comments.

/** Text between two delimiters gets the mark once the second one is typed, and the delimiters go. */
function delimiterRule(delimiter: string, key: EditorMarkKey): InputRule {
  const sign = `\\${delimiter[0]}`;
  const fence = sign.repeat(delimiter.length);
  const edge = `[^\\s${sign}]`;
  const pattern = new RegExp(`(?<=(^|[\\s"'“‘„«(\\[—]))${fence}(${edge}(?:[^\\n${sign}]*${edge})?)${fence}$`);
  return new InputRule(pattern, (state, [, before = "", enclosed = ""], start, end) => {
    // Each sign has quotes or brackets of its own: "_id" and "_rev", or (*) and (*).
    if (before.trim() && /["“”‘()[\]]|\s'/.test(enclosed)) return null;
    const mark = markOf(state.schema, key, true);
    const from = start + delimiter.length;
    const to = from + enclosed.length;
    // The enclosed text may have come in one go with its delimiter, and then isn't in the document yet.
    if (!mark || !state.selection.empty || to > end) return null;
    return state.tr
      .delete(to, end)
      .addMark(from, to, mark)
      .delete(start, from)
      .setStoredMarks(typingMarks(state));
  });
}

/** Whether a quotation is open, and behind which signs one begins when none is. An apostrophe in a word closes none. */
const singleQuotes = { opening: "‘", closing: "’", open: /‘(?:[^’]|’(?=\p{L}))*$/u, joint: /[—–=]$/ };

function doubleQuotes({ quotes: [opening, closing] }: (typeof scriptWords)[ScriptLanguage], isOwn = false) {
  // German closes with the sign that opens English quotations, but not behind a space. Plain signs are all alike.
  const begins = "(?<=^|[\\s\\p{Pd}\\p{Ps}])";
  const [first, last] = [opening.trim(), closing.trim()];
  const open = isOwn
    ? new RegExp(`${first}[^${last}]*$|${begins}"[^"${last}]*$`, "u")
    : new RegExp(`${begins}${first}[^${last}]*$`, "u");
  return { opening, closing, open, joint: /[—–\-/:=*_’]$/ };
}

const anyQuotes = Object.values(scriptWords).map((row) => doubleQuotes(row));

/** Words that begin with an apostrophe. One more behind them ends a quotation, but for 'n'. */
const ELISION = /(?<=^|[\s“(—])‘((?:tis|twas|twere|twill|em|til|cause|\d\ds?)[^\p{L}\d']|n[^\p{L}\d])$/iu;

const behindWord: { readonly [typed: string]: string } = { "'": "’", '"': "”" };

// Keyboards with suggestions write several letters at once, and those aren't in the document yet.
const elision = new InputRule(ELISION, (state, [, word = ""], start, end, text) => {
  const written = `’${word.slice(0, -1)}${behindWord[word.slice(-1)] ?? word.slice(-1)}`;
  const typed = Math.max(1, text.length);
  return state.tr
    .insertText(written.slice(-typed), start + written.length - typed, end)
    .insertText("’", start, start + 1);
});

/** Behind a dash a quotation ends if one is open, and else begins. */
function smartQuote(language: ScriptLanguage): InputRule {
  const own = doubleQuotes(scriptWords[language], true);
  return new InputRule(/["']$/, (state, [sign], start, end) => {
    const before = state.doc.textBetween(0, start, "", "\ufffc");
    // A quotation ends as it began, though its words may have told another language since.
    const { opening, closing, open, joint } =
      sign === "'" ? singleQuotes : ([own, ...anyQuotes].find((quotes) => quotes.open.test(before)) ?? own);
    const isOpen = open.test(before);
    // Where a space belongs inside of them, a space before the sign tells nothing.
    const begins =
      (/(^|[\s{[(<'"‘“«„])$/.test(before) && !(isOpen && /^\s/.test(closing))) ||
      (joint.test(before) && !isOpen);
    const quote = begins ? opening : /\s$/.test(before) ? closing.trimStart() : closing;
    return state.tr.insertText(quote, start, end);
  });
}

/** Two make a dash. Three are a line of their own, as between scenes. */
const dashes = [new InputRule(/—-$/, "---"), new InputRule(/(?<!-)--$/, "—")];

const delimiterRules = [delimiterRule("*", "b"), delimiterRule("_", "i"), delimiterRule("~~", "s")];

/** "am 12. und 13. Mai" goes on: many languages write a day or place so. */
const SENTENCE_START = /(?<=^|(?:(?<![.…]|\b\d\d?)\.|(?<![.…])[?!])\s+)/;

/** Georgian has capitals, but begins no sentence with them. */
const SMALL_LETTER = "(?!\\p{Script=Georgian})\\p{Ll}";

const abbreviations = wordKeys(inAllLanguages("abbreviations"));

/** "M. le maire", "z. B."; but "So do I.", "Vas-y.", "Non c'è." and "Il y en a." are sentences. */
const INITIAL = /(?<!\p{L}['’-]?|(?<!\p{L})en\s)(?!I)\p{L}\.\s+$/u;

function isAbbreviated(before: string): boolean {
  const word = /(?<!\p{L})(\p{L}+)\.\s+$/u.exec(before)?.[1] ?? "";
  return INITIAL.test(before) || abbreviations.has(word.toLowerCase());
}

/**
 * Whether a sentence goes on behind its sign. In a line that begins with a dash, and within French quotes, "Quoi ?" is
 * what somebody says in it; two dashes only tell that somebody was interrupted.
 */
const goesOnBehindSign = (before: string): boolean =>
  /[?!]\s+$/.test(before) ? /^\s*[-–—](?!-)|(?<![^\s(])«\s[^»]*$/.test(before) : isAbbreviated(before);

/** The letter that was made a capital last, as it was typed, and its place. */
type Capitalized = { readonly letter: string; readonly at: number } | undefined;

export const capitalizedPlugin: Plugin<Capitalized> = new Plugin<Capitalized>({
  state: {
    init: () => undefined,
    apply: (transaction, before) =>
      transaction.getMeta(capitalizedPlugin) ??
      // Others write before it, too.
      (before && { ...before, at: transaction.mapping.map(before.at, -1) }),
  },
});

const capitalizeSentence = (language: CaseLanguage | "en", goesOn: boolean) =>
  new InputRule(
    new RegExp(`${SENTENCE_START.source}${SMALL_LETTER}$`, "u"),
    (state, [letter], start, end) => {
      // After a composition the rules see text that is in the document already; that one stays as it was composed.
      const isTyped = start === state.selection.from && end === state.selection.to;
      // Typed over a capital it is one, unless that was to become small, as in "iPhone".
      const replaced = state.doc.textBetween(start, end, "", "\ufffc");
      const capital = letter.toLocaleUpperCase(language);
      const staysSmall = start < end && (!/^\p{Lu}/u.test(replaced) || replaced.startsWith(capital));
      return isTyped &&
        !staysSmall &&
        !(goesOn && start === 0) &&
        !goesOnBehindSign(state.doc.textBetween(0, start, "", "\ufffc"))
        ? state.tr.insertText(capital, start, end).setMeta(capitalizedPlugin, { letter, at: start })
        : null;
    },
  );

/**
 * For "dd", programs that help to type Vietnamese send "d", Backspace and "đ". That Backspace may have taken back no more
 * than the capital. They go on so for "a", "â" and "ấ", each of which is to be deleted by one Backspace.
 */
const capitalizeCorrected = (language: CaseLanguage | "en") =>
  new InputRule(
    new RegExp(`${SENTENCE_START.source}([a-z]?)([^a-z\\P{Ll}])$`, "u"),
    (state, [, left = "", letter = ""], start, end) => {
      const typed = capitalizedPlugin.getState(state);
      const isCorrected =
        typed?.at === start &&
        typed.letter === withoutAccents(letter).replace("đ", "d") &&
        typed.letter.startsWith(left);
      return isCorrected && state.selection.empty && start + left.length === end
        ? state.tr.insertText(letter.toLocaleUpperCase(language), start, end)
        : null;
    },
    { undoable: false },
  );

/** "a)" names one of several, and begins no sentence. */
const smallListLetter = new InputRule(/^\p{Lu}\)$/u, (state, _, start, end) => {
  const typed = capitalizedPlugin.getState(state);
  return typed?.at === start ? state.tr.insertText(`${typed.letter})`, start, end) : null;
});

const plugins = new Map<string, Plugin>();

/** Fields with the same settings share one plugin. */
export function inputRulesPlugin(
  smartQuotes: ScriptLanguage | false = false,
  capitalizes: boolean | CaseLanguage = false,
  goesOn = false,
): Plugin {
  const name = `${smartQuotes} ${capitalizes} ${goesOn}`;
  const language = capitalizes === true ? "en" : capitalizes;
  const plugin =
    plugins.get(name) ??
    inputRules({
      rules: [
        ...delimiterRules,
        ...(smartQuotes ? [elision, smartQuote(smartQuotes), ellipsis, ...dashes] : []),
        ...(language
          ? [smallListLetter, capitalizeCorrected(language), capitalizeSentence(language, goesOn)]
          : []),
      ],
    });
  plugins.set(name, plugin);
  return plugin;
}
