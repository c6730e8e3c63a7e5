// The editors that go through a text paragraph by paragraph.
import type { Keyword } from "@model/data";
import { childOrder, type HoldsDocument, orderParagraphs } from "@model/document/paragraph";
import { FOOTNOTE_MARKER } from "@model/files/inline-writer";
import { paragraphsToMarkdown } from "@model/files/markdown-writer";
import type { Message } from "./chat";

export type AiEditsMode = ":ai.edits.mode/branch" | ":ai.edits.mode/live";

/** The answer for a paragraph that stays as it is. */
export const UNCHANGED = "__OK__";

/**
 * The fixed part of one kind of edit. Only id and examples reach editMessages, so whoever sends
 * its messages has to pass on the system text separately.
 */
export type EditPrompt = {
  readonly id: Keyword;
  readonly label: string;
  /**
   * Not every prompt has one: ":passive" and ":inline-instructions" go without, so a reader of
   * this field needs a fallback.
   */
  readonly "short-name"?: string;
  readonly description?: string;
  readonly color: string;
  readonly icon: `:phosphor/${string}`;
  readonly system: string;
  /**
   * Pairs become turns of the chat in this order. The list may be empty, as for the style guide.
   */
  readonly examples: readonly (readonly [given: string, answer: string])[];
};

/**
 * Ends a system text with the one fixed answer for "no change". The examples use the same
 * constant, so instruction and demonstration can't drift apart when it changes.
 */
const ok = (when: string) => `If ${when}, answer exactly ${UNCHANGED}.`;

/**
 * "as const" keeps each id a literal type, which EditPromptId needs, while "satisfies" still
 * checks the entries against EditPrompt. A plain type annotation would widen the ids to Keyword.
 * Where a system text allows UNCHANGED and there are examples, the last pair shows a paragraph
 * that needs no edit, so that the model also sees when to leave one alone.
 */
export const aiEditPrompts = [
  {
    id: ":typos",
    label: "Proofread",
    "short-name": "Proof",
    description: "Correct errors in spelling, grammar and punctuation",
    color: "blue-50",
    icon: ":phosphor/check-circle",
    system: `Rewrite the paragraph without errors of spelling, grammar and punctuation. ${ok("it is already correct")}`,
    examples: [
      ["She could not bare the whether.", "She could not bear the weather."],
      ["Their is a light in there window.", "There is a light in their window."],
      ["He walks the dog everyday.", "He walks the dog every day."],
      ["The news had no affect on her.", "The news had no effect on her."],
      ["The train left at noon.", UNCHANGED],
    ],
  },
  {
    id: ":simplify",
    label: "Simplify",
    "short-name": "Simplify",
    description: "Limit vocabulary to the top 5,000 most common words",
    color: "cyan-50",
    icon: ":phosphor/feather",
    system: `Rewrite the paragraph with the 5000 most common words, but keep words that are important to the context. ${ok("nothing needs to change")}`,
    examples: [
      ["We endeavoured to ascertain his whereabouts.", "We tried to find out where he was."],
      ["The edifice was dilapidated.", "The building was falling apart."],
      ["She opened the door.", UNCHANGED],
    ],
  },
  {
    id: ":no-filler",
    label: "Cut filler words",
    "short-name": "Filler",
    description: "Remove filler words that don't add meaning",
    color: "green-50",
    icon: ":phosphor/broom",
    system: `Cut filler words and phrases that add nothing, such as "very", "basically" and "in my opinion". Cut less when the meaning could change. Use no conversation markers. ${ok("nothing needs to be cut")}`,
    examples: [
      ["The plan is basically finished.", "The plan is finished."],
      ["In my opinion, the ending comes too soon.", "The ending comes too soon."],
      ["It was a very cold morning.", "It was a cold morning."],
      ["He had just enough money for the ticket.", UNCHANGED],
      ["Nobody answered.", UNCHANGED],
    ],
  },
  {
    id: ":brevity",
    label: "Brevity",
    "short-name": "Brevity",
    description: "Reword sentences for maximum concision",
    color: "grape-50",
    icon: ":phosphor/scissors",
    system: `Omit needless words. Be brief and simple, and cut as many words as possible. ${ok("the paragraph is already concise")}`,
    examples: [
      ["Due to the fact that it rained, we made the decision to stay.", "It rained, so we stayed."],
      ["She is a person who is always on time.", "She is always on time."],
      ["At this point in time we have no plans.", "We have no plans now."],
      ["There are many readers who skip the preface.", "Many readers skip the preface."],
      ["The bridge is closed.", UNCHANGED],
    ],
  },
  {
    id: ":cliches",
    label: "Remove clichés",
    "short-name": "Clichés",
    description: "Identify and replace clichés with original expressions",
    color: "teal-50",
    icon: ":phosphor/recycle",
    system: `Replace over-used phrases. Allow no clichés or idioms: use plain words that international readers understand without the cultural context. ${ok("there are none")}`,
    examples: [
      ["The exam was a piece of cake.", "The exam was easy."],
      ["We are back to square one.", "We have to start again."],
      ["He let the cat out of the bag.", "He revealed the secret."],
      ["She visits once in a blue moon.", "She rarely visits."],
      ["The exam was easy.", UNCHANGED],
    ],
  },
  {
    id: ":jargon",
    label: "Remove jargon",
    "short-name": "Jargon",
    description: "Rephrase technical jargon for better accessibility",
    color: "violet-50",
    icon: ":phosphor/flag",
    system: `Remove the jargon from the paragraph. ${ok("it is free of jargon")}`,
    examples: [
      ["Let's leverage our core competencies.", "Let's use what we do best."],
      ["The patient presented with acute cephalalgia.", "The patient came with a sudden headache."],
      ["I lack the bandwidth to action this.", "I have no time to do this."],
      ["We will sunset the legacy solution.", "We will retire the old product."],
      ["We will retire the old product.", UNCHANGED],
    ],
  },
  {
    id: ":passive",
    label: "Active voice",
    description: "Switch content to adapt a more active voice",
    color: "pink-50",
    icon: ":phosphor/person-simple-run",
    system: `Rewrite the paragraph so that it avoids the passive voice. ${ok("it uses none")}`,
    examples: [
      ["The letter was written by Ann.", "Ann wrote the letter."],
      ["The town was flooded by the river.", "The river flooded the town."],
      ["The rules are ignored by most drivers.", "Most drivers ignore the rules."],
      ["The prize will be given by the mayor.", "The mayor will give the prize."],
      ["The mayor will give the prize.", UNCHANGED],
    ],
  },
  {
    id: ":style-guide",
    label: "Custom style guide",
    "short-name": "Style",
    description: "Use note as style guide",
    color: "indigo-50",
    icon: ":phosphor/notebook",
    system: `Improve the paragraph by the style guide. Stick to the guide, and otherwise preserve the paragraph. ${ok("no revision is needed")}`,
    examples: [],
  },
  {
    id: ":inline-instructions",
    label: "Follow ((instructions))",
    color: "orange-50",
    icon: ":phosphor/brackets-square",
    system:
      'Rewrite the sentence following the instructions inside double parentheses, as in "((follow instructions here))", and drop them.',
    examples: [
      ["The captain, ((a Norwegian name)), came aboard.", "The captain, Ingrid Dahl, came aboard."],
      ["The capital of Peru is ___ ((fill in)).", "The capital of Peru is Lima."],
      ["It was necessary ((sp?)) to leave.", "It was necessary to leave."],
      ["They sleep in seperate ((sp?)) rooms.", "They sleep in separate rooms."],
    ],
  },
] as const satisfies readonly EditPrompt[];

/**
 * Follows from the list: a new entry there adds its id here, and a removed one makes code that
 * still names it fail to compile.
 */
export type EditPromptId = (typeof aiEditPrompts)[number]["id"];

/**
 * Finds the guide among the document's own notes and renders it as Markdown. It reads the state
 * twice with orderParagraphs: first the notes, then the children of the note that was found. The
 * result fits the guide parameter of editMessages.
 */
export function styleGuideText(state: HoldsDocument): string {
  const notes = orderParagraphs(state, [":document", ":notes"]);
  // The whole title has to match, whatever its case or outer spaces: " Style " is found, "Style
  // guide" is not. A note without a title is passed over, and of several matches the first in
  // order wins.
  const note = notes.find(({ title }) => title?.t.trim().toLowerCase() === "style");
  // Without such a note there are no paragraphs to render, so a missing guide is no error.
  const body = note ? orderParagraphs(state, childOrder(note.id)) : [];
  // Footnotes of the guide turn into plain words, so a marker in the request can only come from
  // the paragraph that is being edited.
  return paragraphsToMarkdown(state, body).trim().replaceAll(FOOTNOTE_MARKER, "[footnote]");
}

/**
 * Builds the turns of the chat, and the last one always comes from the user and holds the text to
 * edit. For ":typos" the five examples give ten messages, and the text makes eleven. The guide is
 * ignored unless the prompt is ":style-guide".
 */
export function editMessages(
  prompt: Pick<EditPrompt, "id" | "examples">,
  text: string,
  guide: string,
): Message[] {
  // Here guide and paragraph share one message, so tags mark where each begins and ends. This
  // branch returns before the examples are read, so any added to this prompt would not be sent.
  if (prompt.id === ":style-guide") {
    // An empty guide yields an empty string, so no bare styleguide tags are sent and the message
    // starts with the paragraph.
    const before = guide && `<styleguide>\n${guide}\n</styleguide>\n`;
    return [{ role: "user", content: `${before}<paragraph>\n${text}\n</paragraph>` }];
  }
  // User and assistant alternate, as if the model had already given these answers, and the real
  // text then follows as the next question.
  const examples = prompt.examples.flatMap(([given, answer]): Message[] => [
    { role: "user", content: given },
    { role: "assistant", content: answer },
  ]);
  // The text goes in bare, in the same form as the examples before it.
  return [...examples, { role: "user", content: text }];
}
