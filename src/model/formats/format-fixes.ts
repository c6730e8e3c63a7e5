import { indexOfId, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type HoldsDocument, mainOrder, orderIds, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { deletionOf } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import {
  checkedParagraphs,
  type Issue,
  type IssueId,
  parentheticalSpan,
  repeatedCue,
  textOf,
} from "./format-check";

type Operations = readonly DocumentOperation[];

/** An issue that holds, in the document as it is now. */
type Scene = {
  readonly state: HoldsDocument;
  readonly issue: Issue;
  readonly paragraphs: readonly Paragraph[];
  readonly index: number;
  readonly paragraph: Paragraph;
};

export type Fix = {
  readonly "fix-id": Keyword;
  readonly label: string;
  readonly operations: (scene: Scene) => Operations;
};

function idBefore(state: HoldsDocument, { id }: Paragraph): ParagraphId | null {
  const order = orderIds(state);
  return order[indexOfId(order, id) - 1] ?? null;
}

const insertAfter = (id: ParagraphId | null, kind: Keyword): DocumentOperation => [
  ":insert-paragraphs-after",
  { path: mainOrder, "after-paragraph-id": id, paragraphs: [newParagraph(kind)] },
];

function remove({ state, paragraphs }: Scene, paragraph: Paragraph): Operations {
  const removal: DocumentOperation = [
    ":remove-paragraphs-after",
    { path: mainOrder, "after-paragraph-id": idBefore(state, paragraph), paragraphs: [paragraph] },
  ];
  return paragraphs.length === 1 ? [insertAfter(paragraph.id, ":action"), removal] : [removal];
}

const changeText = ({ id }: Paragraph, change: TextChange): Operations =>
  change.length > 0 ? [[":change-content", { "paragraph-id": id, change }]] : [];

const removeIt = (scene: Scene) => remove(scene, scene.paragraph);
const addBefore = (kind: Keyword) => (scene: Scene) => [
  insertAfter(idBefore(scene.state, scene.paragraph), kind),
];
const addDialogue = ({ paragraph }: Scene) => [insertAfter(paragraph.id, ":dialogue")];
const secondCue = ({ paragraphs, index }: Scene): Paragraph => repeatedCue(paragraphs, index)!;

function deleteSpaces({ paragraph }: Scene): Operations {
  const count = textOf(paragraph).search(/[^ ]/);
  return changeText(paragraph, deletionOf(paragraph.content ?? emptyRichText, 0, count));
}

/** Split off and not copied, so that marks, comments and a co-writer's typing stay with their words. */
function splitOffParenthetical({ paragraph }: Scene): Operations {
  const content = paragraph.content ?? emptyRichText;
  const [start, end] = parentheticalSpan(content.t)!;
  const [upToEnd, rest] = splitRichText(content, end);
  const tail = rest.t.trim()
    ? [splitParagraphOp(mainOrder, paragraph, end)]
    : changeText(paragraph, deletionOf(content, end));
  const [, split] = splitParagraphOp(mainOrder, { ...paragraph, kind: ":parens", content: upToEnd }, start);
  return [...tail, [":split", split]];
}

function wrapInParentheses({ paragraph }: Scene): Operations {
  const text = textOf(paragraph);
  return changeText(paragraph, [
    ...(text.endsWith(")") ? [] : [{ p: text.length, i: ")" }]),
    ...(text.startsWith("(") ? [] : [{ p: 0, i: "(" }]),
  ]);
}

type Remedy = readonly [name: string, label: string, operations: Fix["operations"]];

const table: { readonly [Id in IssueId]: readonly [message: string, ...fixes: readonly Remedy[]] } = {
  ":blank-line": ["Lines should not be blank.", ["delete", "Delete the blank line", removeIt]],
  ":starts-with-space": [
    "Lines should not start with spaces.",
    ["delete", "Delete the spaces", deleteSpaces],
  ],
  ":same-subsequent-char": [
    "Characters should not speak twice in a row without another element in between.",
    ["combine", "Combine the two dialogues", (scene) => remove(scene, secondCue(scene))],
    [
      "add-action",
      "Insert an action element in-between",
      (scene) => [insertAfter(idBefore(scene.state, secondCue(scene)), ":action")],
    ],
  ],
  ":contains-parens": [
    "Dialogue should not include parentheticals.",
    ["create-parenthetical", "Turn (...) into a parenthetical", splitOffParenthetical],
  ],
  ":dialogue-without-char": [
    "The dialogue is not preceded by a character.",
    ["insert-char", "Insert a character before the dialogue", addBefore(":character")],
  ],
  ":char-without-dialogue": [
    "The character has no dialogue.",
    ["delete-char", "Delete this character element", removeIt],
    ["add-dialogue", "Insert a dialogue element", addDialogue],
  ],
  ":parens-not-followed-by-dialogue": [
    "The parenthetical is not followed by dialogue.",
    ["add-dialogue", "Insert a dialogue element", addDialogue],
  ],
  ":parens-invalid-previous": [
    "The parenthetical does not follow a dialogue or character.",
    ["add-dialogue", "Insert a dialogue element", addBefore(":dialogue")],
    ["add-character", "Insert a character element", addBefore(":character")],
  ],
  ":parenthetical-not-in-parens": [
    "The parenthetical is not enclosed in ().",
    ["add-parens", "Put in parentheses", wrapInParentheses],
  ],
  // They are planned: without its heading no beat has a place on the board.
  ":empty-beat-scenes": ["%1 empty scene(s)"],
};

export const messageOf = (id: IssueId): string => table[id][0];

/** The first is the one that is recommended. */
export function fixesOf(id: IssueId): readonly Fix[] {
  const [, ...remedies] = table[id];
  return remedies.map(([name, label, operations]) => ({ "fix-id": `${id}/${name}`, label, operations }));
}

/** The issue must be one that a check of this very state has found. */
export function fixOperations(state: HoldsDocument, issue: Issue, fixId: Keyword): Operations {
  const fix = fixesOf(issue["issue-id"]).find((each) => each["fix-id"] === fixId);
  const paragraphs = checkedParagraphs(state);
  const index = paragraphs.findIndex(({ id }) => id === issue["paragraph-id"]);
  return fix?.operations({ state, issue, paragraphs, index, paragraph: paragraphs[index]! }) ?? [];
}
