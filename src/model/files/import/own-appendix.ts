// What our own exports add behind the text: its notes, its outline and the like, or nothing but the rule.

const SECTION = "## (?:Blocks|Notes|Stash|Storylines|Characters|Locations|Beats|Scenes|Headings)\n";
/** Without an outline there are two rules in a row. */
const APPENDIX = new RegExp(`\n\n---(?:\\s*|\n+(?:---\n+)?${SECTION}[^]*)$`);
const TITLED = new RegExp(`${SECTION}\n(?:#{3,4} .+\n){0,2}\\*(?![\\s*]).+\\*\n`);
/** Ours part nothing but sections. */
const FOREIGN_RULE = new RegExp(`\n\n---\n+(?!---\n|${SECTION})\\S`);

/**
 * The text, and the words behind it. Where others write rules and such headings, too, only a title in stars tells
 * that they are ours.
 */
export function withoutAppendix(text: string, isOursByRule = true): readonly [text: string, words: string] {
  const end = APPENDIX.exec(text)?.index ?? text.length;
  const appendix = text.slice(end);
  const isOurs = (isOursByRule || TITLED.test(appendix)) && !FOREIGN_RULE.test(appendix);
  return isOurs || !/[^\s-]/.test(appendix)
    ? [text.slice(0, end), appendix.replace(/^(?:---|#+ +)/gm, "")]
    : [text, ""];
}
