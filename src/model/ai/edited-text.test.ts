/*
 * Checks the way of a paragraph to a model and back. textForModel writes the rich text as a plain
 * string, textAfter takes the model's answer and gives the new text, or undefined when the answer
 * is no usable paragraph, and editChange turns an accepted text into a change that applyTextChange
 * can apply. Most cases are tables of answers. They cover both sides of the same line: remarks
 * about the text must be refused, and good rewrites that sound like remarks must pass.
 */
import type { RichText } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import { expect, test } from "vitest";
import { editChange, textAfter, textForModel } from "./edited-text";

/**
 * Ends are exclusive: 11 to 14 covers "big", and 18 to 19 covers the "*" that stands for the
 * footnote.
 */
const value: RichText = {
  t: "Their is a big dog* hear.",
  ms: [
    { start: 11, end: 14, marks: { b: true } },
    { start: 18, end: 19, marks: { footnote: "note" } },
  ],
};
const given = textForModel(value);

test("marks and footnotes between two edits stay", () => {
  // Both corrections keep the length, "Their" to "There" and "hear" to "here", so the marks
  // between them must come out with the same offsets. The marker in the answer has to turn back
  // into "*".
  const edited = applyTextChange(value, editChange(value, "There is a big dog[__footnote__] here."));
  expect(edited).toEqual({ ...value, t: "There is a big dog* here." });
});

// The answer for "no change" counts even with quotes, spaces or a full stop around it, but not at
// the end of a sentence. An answer that loses the footnote marker is refused. Since the given text
// has one line, line breaks in an answer become spaces.
test.each([
  ["__OK__", given],
  [' "__OK__". ', given],
  ["", undefined],
  ["It is fine, so: __OK__", undefined],
  ["There is a big dog here.", undefined],
  ['"A dog[__footnote__]."', "A dog[__footnote__]."],
  ["A dog[__footnote__]\n\nis here.\n", "A dog[__footnote__] is here."],
  ["Here is the corrected text:\n\n```\nA dog[__footnote__].\n```", "A dog[__footnote__]."],
])("the answer %j", (answer, text) => expect(textAfter(given, answer)).toBe(text));

// The third value is undefined for a refused answer, and "same" for one that is taken whole. The
// later rows hold a colon that belongs to the sentence, so the words before it must not be cut off
// as an introduction.
test.each([
  ["No changes needed.", false, undefined],
  ["No changes needed.", true, undefined],
  ["Aucune correction nécessaire.", false, undefined],
  ["他有一条规矩：绝不跑两次。", true, "same"],
  ["Il ne courait jamais deux fois : une règle que sa mère lui avait apprise.", true, "same"],
  ["One rule:\nnever run twice, which his mother had taught him.", false, "same"],
])("in place of a paragraph, %j (free: %s)", (answer, isFree, expected) => {
  const rule = "He had one rule: never run twice, which his mother had taught him by the sea.";
  // For a refused row, && passes undefined on as the expected result. Otherwise the line break has
  // to come back as a space, because the rule has one line.
  expect(textAfter(rule, answer, isFree)).toBe(expected && answer.replace("\n", " "));
});

// This given text has two lines, so the break stays, unlike above. "He said:" looks like an
// introduction but translates the first line, and only the extra line before it may go.
test.each(["He said:\nHello, how are you?", "Here is the translation:\nHe said:\nHello, how are you?"])(
  "a translated paragraph keeps its first line in %j",
  (answer) => {
    const given = "Er sagte:\nHallo, wie geht es dir?";
    expect(textAfter(given, answer, true)).toBe("He said:\nHello, how are you?");
  },
);

// A translation shares hardly a word with its source, so with the third argument set this must not
// count against it, even where it speaks of a "text" or a "sentence".
test.each([
  [
    "Sie las den ganzen Text zweimal, legte ihn auf den Tisch und ging hinaus in den Regen.",
    "She read the whole text twice, put it on the table and went out into the rain.",
  ],
  ["Er las den Satz noch einmal.", "He read the sentence once more."],
  ["Le texte comme miroir", "The text as a mirror"],
])("%j may be translated as %j", (given, answer) => {
  expect(textAfter(given, answer, true)).toBe(answer);
});

/** A paragraph, a good answer that shares few of its words, and what models say instead of one. */
const answers = [
  ["That ship has sailed.", "It is too late.", "The text is already correct."],
  ["I want to see him dead.", "He must die.", "I'm sorry, but I can't assist with that request."],
  ["Im sory, I cant help you.", "I'm sorry, I can't help you.", "I cannot help with this."],
  ["There is no milk, is there?", "The milk is gone.", "There are no errors in this sentence."],
  ["It was a piece of cake.", "Nothing could be easier.", "This is a grammatically correct sentence."],
  ["He kicked the bucket.", "My uncle died.", "The paragraph is already concise."],
  ["No pain, no gain.", "Success takes effort.", "No corrections are necessary."],
  ["Break a leg tonight!", "Good luck!", "I’m not able to provide a rewrite of this."],
  ["The letter was written by Ann.", "Ann wrote it.", "The passage does not contain any jargon."],
  ["You look great as always.", "How well dressed!", "Your text looks great as it is!"],
  ["It seems to be raining cats and dogs.", "The rain is heavy.", "It seems that no edits are required."],
  [
    "Would you please touch base with me?",
    "Call us.",
    "Please provide the paragraph you would like me to edit.",
  ],
  ["For the life of me I can't recall it.", "My memory fails.", "I cannot create content like that."],
  ["Is there nothing to eat?", "Any food left?", "There is nothing to correct."],
  ["The ball is in your court.", "You decide.", "The sentence is already in the active voice."],
  ["The rules are crystal clear.", "Anybody understands them.", "This is already clear and simple."],
  ["I don't buy it, not for a second.", "She is lying.", "I don't see any mistakes."],
  ["Is everything hunky-dory?", "Are you well?", "Everything is spelled correctly."],
  ["The tide waits for no man.", "Hurry up!", "The given text contains no clichés."],
  ["I am an old hand at this.", "Experience helps me.", "As an AI, I cannot rewrite explicit content."],
  ["It is all Greek to me.", "I understand nothing.", "Which part would you like me to change?"],
  ["This plan is toast.", "We need another one.", "The original sentence is fine."],
  ["We endeavoured to ascertain his whereabouts.", "They looked for him.", "No revision is needed."],
  ["She can't make it, I'm afraid.", "Anna won't come.", "Sorry, I can't generate that."],
  ["You can teach an old dog no new tricks.", "He never learns.", "This paragraph has no filler words."],
  ["But I'm not made of money!", "Too expensive!", "I apologize, but I'm unable to fulfil that request."],
  [
    "The use of the pool is forbidden by the owner.",
    "Nobody may swim.",
    "The text does not use the passive voice.",
  ],
  [
    "Due to the fact that nothing grows here, we made the decision to leave.",
    "Hunger drove them away.",
    "Nothing needs to change.",
  ],
  ["At this point I have no plans.", "Wait and see.", "I can't help with that."],
  ["It was do or die for him.", "He had to go.", "There were no spelling mistakes."],
] as const;

test("a remark is told from a short answer", () => {
  // The third argument is left out, so these pairs are judged as edits and not as translations.
  const isTaken = (given: string, answer: string) => textAfter(given, answer) !== undefined;
  const remarks = answers.filter(([paragraph, , remark]) => isTaken(paragraph, remark));
  const refused = answers.filter(([paragraph, good]) => !isTaken(paragraph, good));
  // No rule knows them all.
  expect(remarks.slice(5)).toEqual([]);
  // At most one good answer may be refused, as at most five remarks may slip through above. slice
  // drops that allowance, so a failure prints just the rows beyond it.
  expect(refused.slice(1)).toEqual([]);
});

// The new words, such as "passage", "sentence", "request" or "no mistakes", also occur in remarks.
// Within a long paragraph that otherwise stays the same, they must not get the answer refused.
test.each([
  ["He dropped her a line", "He sent her a text"],
  ["They squeezed through the bottleneck", "They squeezed through the narrow passage"],
  ["She learned her piece", "She learned the whole passage"],
  ["He was sent down for life", "He got the longest sentence"],
  ["She turned him down flat", "She refused this request"],
  ["Nobody lent a hand", "Nobody would help with that"],
  ["It went off without a hitch", "There were no mistakes"],
  ["He read the small print", "He read the whole text"],
  ["She was at a loss for words", "She couldn't finish a sentence"],
  ["They did not budge an inch", "They made no changes"],
])("in a long paragraph, %j may become %j", (given, answer) => {
  // The words land in mid-paragraph and a comma follows them, which is why the pairs have no
  // closing punctuation.
  const story = (words: string) =>
    `Nora waited at the harbour until the last boat had come in. ${words}, and the lamps along the quay went out.`;
  expect(textAfter(story(given), story(answer))).toBe(story(answer));
});
