// What somebody does in one of two drafts that are merged then.
import { dict, dictById, type Keyword, setOf } from "@model/data";
import { headingLevel } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { noteById, notesPath, removeNoteOps } from "@model/notes/note-ops";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import { joinOps, splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { stashParagraphsOps } from "@model/operations/making/stash";
import type { DocumentOperation } from "@model/operations/types";
import { type HoldsOutline, moveOps, removeBeatsOps, removeOps } from "@model/outline/beat-ops";
import { dropBeatsOps } from "@model/outline/board-drops";
import { setFieldOps } from "@model/outline/cards";
import { actsOf } from "@model/outline/outline";
import { after } from "@model/outline/test-outline";
import { omitScene } from "@model/production/numbers";
import { deleteShotOps, scriptShots } from "@model/production/shots";
import { createTaggingOps } from "@model/production/tagging-ops";
import { shotListsOrder, shotOrder } from "@model/production/types";
import type { Flavour } from "../../../scripts/flavours.js";

type Ops = readonly DocumentOperation[];
/** All that it writes begins with the mark, so that each word of a case is there once. */
type Edit = (state: HoldsOutline, at: string, mark: string) => Ops | undefined;

/**
 * For "a1" and 4 this gives "a1a a1b a1c a1d". There are four letters to take from, so a higher
 * count still gives four words.
 */
const wordsOf = (id: string, count: number) => [..."abcd".slice(0, count)].map((k) => `${id}${k}`).join(" ");

/** "S1:scene a1:action". The acts begin with the cards of their headings. */
function draft(app: string, written: string, acts: Readonly<Record<string, string>> = {}): HoldsOutline {
  // "S1:scene" becomes a heading with the single word "S1a" and the card id "beat-S1", while
  // "a1:action" gets four words and no card. Names above speeches have one word as well.
  const text = written.split(" ").map((item): Paragraph => {
    const [id, name] = item.split(":") as [string, string];
    const isHeading = /scene|heading/.test(name);
    const content = { t: wordsOf(id, isHeading || name === "character" ? 1 : 4) };
    return { id, kind: `:${name}`, content, ...(isHeading && { "beat-id": `beat-${id}` }) };
  });
  // Only headings carry a card id, so other lines yield nothing here. The card takes the heading's
  // words as its title, and an act name if the heading's id is a key of acts.
  const beats = text.flatMap(({ id: heading, content, "beat-id": id }): Paragraph[] => {
    const act = acts[heading] && { "act-name": acts[heading] };
    return id ? [{ id, kind: ":outline/beat", title: content!, content: { t: "" }, ...act }] : [];
  });
  // Cards lie among the paragraphs like the lines do, but only the outline lists them; the order
  // of the text holds lines alone.
  const document = {
    paragraphs: dictById([...text, ...beats]),
    "paragraph-order": text.map(({ id }) => id),
    outline: { beats: beats.map(({ id }) => id) },
  };
  return { "env-info": { app }, document };
}

/** From 1 for the highest; 0 for what is no heading. */
export const levelOf = (paragraph: Paragraph | undefined): number =>
  paragraph?.kind === ":scene" ? 1 : headingLevel(paragraph?.kind);

/** The heading above, and all that lies under it. */
function sectionOf(state: HoldsOutline, at: string): readonly [string, ...string[]] {
  // Walks back from the line to the nearest heading, then on to the next heading of the same or a
  // higher level. In the book, a1 gives P1 with everything down to e1, since P2 and P3 are lower,
  // while b1 gives just P2, b1 and b2.
  const text = orderParagraphs(state);
  const place = text.findIndex(({ id }) => id === at);
  const start = text.findLastIndex((each, k) => k <= place && levelOf(each) > 0);
  // A line above the first heading, or an id that is not in the text, stands for itself, so the
  // list is never empty and its first id need not be a heading.
  if (start < 0) return [at];
  const isNext = (each: Paragraph, k: number) =>
    k > start && levelOf(each) > 0 && levelOf(each) <= levelOf(text[start]);
  const end = text.findIndex(isNext);
  return [text[start]!.id, ...text.slice(start + 1, end < 0 ? undefined : end).map(({ id }) => id)];
}

const isBook = (state: HoldsOutline) => state["env-info"]?.app === "plumetta";
const kindAt = (state: HoldsOutline, at: string) => paragraphById(state, at)?.kind;
const isSpoken = (state: HoldsOutline, at: string) =>
  kindAt(state, at) === ":dialogue" || kindAt(state, at) === ":parens";
/** Neither a heading nor the name above a speech. */
const isLine = (state: HoldsOutline, at: string) =>
  levelOf(paragraphById(state, at)) === 0 && kindAt(state, at) !== ":character";

/**
 * The id is forced and the words grow out of it, so a line made with "X1" reads "X1a X1b" and can
 * be told apart from what the other draft adds.
 */
const line = (id: string, kind: Keyword, count = 2) =>
  newParagraph(kind, { "force-id": id, content: { t: wordsOf(id, count) } });
const insert = (after: string, ...paragraphs: readonly Paragraph[]): Ops => [
  [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": after, paragraphs }],
];
const addLine: Edit = (state, at, mark) =>
  insert(at, line(`${mark}1`, isBook(state) ? ":general" : ":action"));
const write: Edit = (state, at, mark) => {
  // Inserts at the very end of the text: in a1, with its 15 characters, " Xw" goes in at 15 for
  // the mark "X". The paragraph must exist and have content.
  const change = [{ p: paragraphById(state, at)!.content!.t.length, i: ` ${mark}w` }];
  return [[":change-content", { "paragraph-id": at, field: ":content", change }]];
};
const cut = (state: HoldsOutline, at: string, id: string, fields = {}): Ops | undefined => {
  const own = paragraphById(state, at)!;
  // The cut falls behind the second space: "a1a a1b a1c a1d" is split at 8, before "a1c". Text
  // with fewer than two spaces gives 0 and is not cut.
  const offset = own.content!.t.indexOf(" ", own.content!.t.indexOf(" ") + 1) + 1;
  return isLine(state, at) && offset > 0
    ? [splitParagraphOp(mainOrder, own, offset, { "force-id": id, ...fields })]
    : undefined;
};
const moveScene = (state: HoldsOutline, at: string, after: string | null) =>
  moveOps(state, mainOrder, sectionOf(state, at), after);
/** Moves the scene to the front, and does something in it. */
const moveAnd =
  (edit: Edit): Edit =>
  (state, at, mark) => {
    // Both parts are made from the state before the move. That works because the edit names its
    // paragraph by id and not by its position.
    const move = moveScene(state, at, null);
    // No move means no case, as with a scene that is in front already. An edit passed to moveAnd
    // must return operations wherever it gets this far, because spreading undefined would throw.
    return move.length > 0 && kindAt(state, at) !== ":character"
      ? [...move, ...edit(state, at, mark)!]
      : undefined;
  };

/** The card of the scene, and those of its act. */
function cardsAt(state: HoldsOutline, at: string): readonly [Paragraph | undefined, readonly string[]] {
  // The way goes from the line to its heading, from there to the card, and then to the act that
  // contains this card. Without a card or an act the list is empty, and callers that take its
  // first id get undefined.
  const card = paragraphById(state, paragraphById(state, sectionOf(state, at)[0])?.["beat-id"]);
  return [card, actsOf(state).find((act) => act.includes(card?.id ?? "")) ?? []];
}
const noteAt = (state: HoldsOutline, at: string) => noteById(state, cardsAt(state, at)[0]?.["note-id"]);
const shotAt = (state: HoldsOutline, at: string) =>
  scriptShots(state).find((shot) => shot["scene-id"] === sectionOf(state, at)[0]);

/**
 * Tags the last word: in "a1a a1b a1c a1d" that is offset 12 and length 3. A text of one word has
 * no space, so the offset is 0 and the whole of it is tagged.
 */
function tagOps(state: HoldsOutline, at: string, id: string): Ops {
  const { content } = paragraphById(state, at)!;
  const offset = content!.t.lastIndexOf(" ") + 1;
  const text = content!.t.slice(offset);
  const words = { "paragraph-id": at, field: ":content", offset, length: text.length, text } as const;
  return createTaggingOps(id, ":prop", words);
}

/**
 * One fixed time for all operations that want one, so that it does not vary from run to run.
 */
const now = new Date(0);

/** What hangs on a scene without being a line of it: its card's note, and in a screenplay a tagged word and a shot. */
function withMore(state: HoldsOutline, heading: string, at: string): HoldsOutline {
  // Has to follow the way draft names its cards, or the note would point to a card that does not
  // exist.
  const card = `beat-${heading}`;
  const note = newParagraph(":document/note", { "force-id": "N", "card-id": card, "paragraph-order": [] });
  const list = newParagraph(":production/shot-list", { "force-id": "L", "shot-order": [] });
  const shot = { ...line("h", ":production/shot"), "scene-id": heading };
  // The order counts: the note has to be there before its line goes into it, and the list before
  // its shot. Note and card refer to each other, the note by its card id and the card by the field
  // set here.
  return after(state, [
    [":insert-paragraphs-after", { path: notesPath, paragraphs: [note] }],
    [":insert-paragraphs-after", { path: childOrder(note.id), paragraphs: [line("n", ":general")] }],
    [":set-fields", { "paragraph-id": card, to: dict([[":note-id", note.id]]) }],
    ...(isBook(state)
      ? []
      : ([
          [":insert-paragraphs-after", { path: shotListsOrder, paragraphs: [list] }],
          [":insert-paragraphs-after", { path: shotOrder(list.id), paragraphs: [shot] }],
          ...tagOps(state, at, "T"),
        ] as const)),
  ]);
}

/**
 * S3 has two speeches in a row, so at d3 a second name and speech follow directly; behind d1 comes
 * a heading and behind d2 an action.
 */
const script = draft(
  "kestranepro",
  "S0:scene o1:action S1:scene a1:action c1:character d1:dialogue S2:scene b1:action c2:character d2:dialogue b2:action S3:scene e1:action c3:character d3:dialogue c4:character d4:dialogue e2:action",
  { S0: "One", S2: "Two" },
);
const book = draft(
  "plumetta",
  "P0:heading-1 o1:general P1:heading-1 a1:general P2:heading-2 b1:general b2:general P3:heading-2 e1:general P4:heading-1 f1:general f2:general",
);

/** Each with the lines at which something is done. */
export const drafts: Readonly<Record<Flavour, readonly [HoldsOutline, readonly string[]]>> = {
  kestrane: [withMore(script, "S1", "a1"), ["a1", "d1", "S2", "b1", "d2", "b2", "d3"]],
  plumetta: [withMore(book, "P1", "a1"), ["a1", "P2", "b1", "b2", "f1"]],
};

/**
 * Undefined says that the edit does not apply at this line. The operations are made for the state
 * that was passed in, so a list must be applied in its own order.
 */
export const edits: Readonly<Record<string, Edit>> = {
  "adds a line below": addLine,
  "adds a speech below": (state, at, mark) =>
    isBook(state) || kindAt(state, at) === ":character"
      ? undefined
      : insert(at, line(`${mark}1`, ":character", 1), line(`${mark}2`, ":dialogue")),
  "begins a scene below": (state, at, mark) =>
    kindAt(state, at) === ":character"
      ? undefined
      : insert(at, line(`${mark}S`, kindAt(state, sectionOf(state, at)[0])!, 1)),
  "adds a scene behind": (state, at, mark) => {
    const section = sectionOf(state, at);
    // Takes the kind of the heading above, so in the book a new heading below P2 is of the second
    // level too.
    const heading = line(`${mark}S`, kindAt(state, section[0])!, 1);
    // Both go directly behind the same line, and the later one pushes the earlier one down: after
    // d1 the text reads d1, the new heading, the new line. Swapped, the new line would end up in
    // the old scene.
    return section.at(-1) === at ? [...addLine(state, at, mark)!, ...insert(at, heading)] : undefined;
  },
  "cuts with Enter": (state, at, mark) => cut(state, at, `${mark}h`),
  "cuts for a page lock": (state, at, mark) => {
    // The new half gets its page along with the split, because the order read below does not know
    // its id yet.
    const half = cut(state, at, `${mark}h`, { "locked-page": { base: 2 }, "lock-split-from": at });
    if (!half || isBook(state)) return undefined;
    const order = orderIds(state);
    const lock = (id: string, k: number): DocumentOperation => {
      // Everything down to the cut line is on page 1 and the rest on page 2. At b1 that puts S0 to
      // b1 on page 1 and c2 onwards on page 2, where the new half belongs as well.
      const page = { base: k <= order.indexOf(at) ? 1 : 2 };
      return [":set-fields", { "paragraph-id": id, to: dict([[":locked-page", page]]) }];
    };
    return [...order.map(lock), ...half];
  },
  "joins with the line above": (state, at) => {
    const order = orderIds(state);
    // Only two lines of the same kind are joined. Among the lines listed in drafts that is so just
    // for b2 of the book, which has b1 above it.
    const above = paragraphById(state, order[order.indexOf(at) - 1]);
    return above && isLine(state, at) && above.kind === kindAt(state, at)
      ? joinOps(state, mainOrder, above, paragraphById(state, at)!)
      : undefined;
  },
  "deletes the line": (state, at) => (isLine(state, at) ? removeOps(state, mainOrder, [at]) : undefined),
  "deletes the scene": (state, at) => removeOps(state, mainOrder, sectionOf(state, at)),
  "stashes the scene": (state, at) => {
    const section = sectionOf(state, at);
    // Lines without a card drop out here. A section of the book may bring several cards, as P1
    // does with those of P2 and P3.
    const beats = section.flatMap((id) => paragraphById(state, id)?.["beat-id"] ?? []);
    const choice = { "move-ids": section, now };
    // Skips the first operation of the result and keeps the two behind it, in their order. If
    // there is no third one, the edit does not apply.
    const [, item, move] = stashParagraphsOps(state, { "beat-ids": setOf(beats) }, choice);
    return move && [item, move];
  },
  "omits the scene": (state, at) =>
    isBook(state) ? undefined : omitScene(state, sectionOf(state, at)[0], mainOrder, now)?.operations,
  "drags the card into the inbox": (state, at) => {
    const beat = paragraphById(state, sectionOf(state, at)[0])?.["beat-id"];
    return beat ? dropBeatsOps(state, { "beat-ids": [beat], "inbox?": true, now }) : undefined;
  },
  "moves the scene to the front": (state, at) => moveScene(state, at, null),
  "moves the scene to the end": (state, at) => moveScene(state, at, orderIds(state).at(-1)!),
  "moves the scene and writes in it": moveAnd(write),
  "moves the scene and adds a line in it": moveAnd(addLine),
  "moves the line to the end": (state, at) =>
    isLine(state, at) ? moveOps(state, mainOrder, [at], orderIds(state).at(-1)!) : undefined,
  "makes a dual dialogue": (state, at) => {
    const order = orderIds(state);
    // The name has to stand directly above, so only the first line of a speech qualifies. The text
    // is handed on from that name to the end.
    const cue = order.indexOf(at) - 1;
    if (!isSpoken(state, at) || kindAt(state, order[cue]!) !== ":character") return undefined;
    const made = makeDualDialogue(orderParagraphs(state, null, order.slice(cue)));
    // Null stands for the front of the text, in case the name is its first line.
    const place = { path: mainOrder, "after-paragraph-id": order[cue - 1] ?? null };
    return made && exchangeDualOps(place, made[1], [made[0]]);
  },
  "puts (beat) into the speech": (state, at, mark) =>
    isSpoken(state, at)
      ? [...cut(state, at, `${mark}h`)!, ...insert(at, line(`${mark}p`, ":parens", 1))]
      : undefined,
  "goes on with (beat) and a line": (state, at, mark) =>
    isSpoken(state, at)
      ? insert(at, line(`${mark}p`, ":parens", 1), line(`${mark}h`, ":dialogue"))
      : undefined,
  writes: write,
  "changes the kind": (state, at) =>
    isLine(state, at)
      ? [[":set-fields", { "paragraph-id": at, to: dict([[":kind", isBook(state) ? ":quote" : ":shot"]]) }]]
      : undefined,
  "renames the act": (state, at, mark) =>
    setFieldOps(paragraphById(state, cardsAt(state, at)[1][0]), ":act-name", `${mark}A`),
  "drags the act's first card behind the next": (state, at) => {
    // An act with a single card has no next one, and then there is nothing to drag.
    const [first, next] = cardsAt(state, at)[1];
    return next ? dropBeatsOps(state, { "beat-ids": [first!], "to-id": next, now }) : undefined;
  },
  "deletes the card, but not its scene": (state, at) => {
    const [card] = cardsAt(state, at);
    return card && removeBeatsOps(state, [card.id], { "keep-script?": true });
  },
  "tags a word": (state, at, mark) => (isBook(state) ? undefined : tagOps(state, at, `${mark}T`)),
  "comments on a word": (state, at, mark) => {
    const { content } = paragraphById(state, at)!;
    // Covers the last word up to the end of the text, p being its start and l its length: 12 and 3
    // in a1. No letters are inserted, only the mark is laid on them.
    const p = content!.t.lastIndexOf(" ") + 1;
    const change = [{ p, l: content!.t.length - p, m: { comment: `${mark}C` } }];
    return [[":change-content", { "paragraph-id": at, field: ":content", change }]];
  },
  "adds an alternate": (state, at, mark) =>
    isLine(state, at)
      ? [
          [
            ":insert-paragraphs-after",
            {
              path: childOrder(at, ":alts"),
              paragraphs: [{ ...line(`${mark}t`, kindAt(state, at)!), "parent-id": at }],
            },
          ],
        ]
      : undefined,
  "writes in the scene's note": (state, at, mark) => {
    // Writes in the first line of the note, so a note must have at least one; withMore gives it
    // exactly one.
    const note = noteAt(state, at);
    return note && write(state, note["paragraph-order"]![0]!, mark);
  },
  "deletes the scene's note": (state, at) => removeNoteOps(state, noteAt(state, at)?.id ?? ""),
  "writes in the scene's shot": (state, at, mark) => {
    // A shot is no line of the text, but write finds its paragraph by id and needs no place in the
    // order.
    const shot = shotAt(state, at);
    return shot && write(state, shot.id, mark);
  },
  "deletes the scene's shot": (state, at) => deleteShotOps(state, shotAt(state, at)?.id ?? ""),
};
