import { dict, dictById, has, lookup, mapValues, put, putAll, setOf } from "@model/data";
import {
  childOrder,
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import {
  emptyRichText,
  type Field,
  type Marks,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";
import { exactOperations } from "../making/exact-operations";
import { joinOps, splitParagraphOp } from "../making/paragraph-ops";
import { swapTextsOps } from "../making/transfer-ops";
import { handingOps } from "../pairs/handed-fields";
import type { Random } from "../random";
import { applyTextChange, applyTextOp, deletionOf, insertionOf, isDelete } from "../text/text-change";
import type { DocumentOperation, OperationParams, TextChange, TextEdit } from "../types";

export type Holder = { readonly document: Document };

/** Where new ids and letters come from; letters that occur once show whether a text is whole. */
export type Source = { readonly newId: () => ParagraphId; readonly newLetters: (count: number) => string };

export function newSource(): Source {
  let [ids, letters] = [0, 0];
  // Basic Latin first, which reads best in a failed test, then a large block of other letters.
  const letter = (k: number) => String.fromCharCode(k < 26 ? 97 + k : k < 52 ? 39 + k : 0x4e00 + k);
  return {
    // In the form that the service takes.
    newId: () => `00000000-0000-4000-8000-${String(ids++).padStart(12, "0")}`,
    newLetters: (count) => Array.from({ length: count }, () => letter(letters++)).join(""),
  };
}

const notes: OrderPath = [":document", ":notes"];

const ordersOf = (state: Holder): readonly OrderPath[] => [
  mainOrder,
  mainOrder,
  notes,
  ...(state.document.notes ?? []).map((id) => childOrder(id)),
];

const newCard = (source: Source): Paragraph => ({
  id: source.newId(),
  kind: ":card",
  title: { t: source.newLetters(2) },
});

export function randomDocument(random: Random, source: Source): Holder {
  const paragraph = (): Paragraph => ({
    id: source.newId(),
    kind: ":action",
    content: { t: source.newLetters(random.below(6)) },
  });
  const many = (limit: number) => Array.from({ length: random.below(limit) }, paragraph);
  const main = many(7);
  const children = many(4);
  const containers = [children, []].map(
    (items): Paragraph => ({
      id: source.newId(),
      kind: ":document/note",
      title: { t: source.newLetters(2) },
      "paragraph-order": items.map(({ id }) => id),
    }),
  );
  const card = newCard(source);
  return {
    document: {
      paragraphs: dictById([...main, ...children, ...containers, card]),
      cards: setOf([card.id]),
      "paragraph-order": main.map(({ id }) => id),
      notes: containers.map(({ id }) => id),
    },
  };
}

const marks: readonly Marks[] = [
  { b: true },
  { i: true },
  { b: null },
  { color: "red" },
  { color: "blue", b: null },
];

function randomEdit(random: Random, { t }: RichText, source: Source): TextEdit {
  const p = random.below(t.length + 1);
  const length = 1 + random.below(t.length - p || 1);
  const choice = p === t.length ? 0 : random.below(5);
  if (choice === 4) return { p, l: length, m: random.pick(marks) };
  if (choice === 3) return { p, d: t.slice(p, p + length) };
  const i = source.newLetters(1 + random.below(3));
  return random.once(4) ? { p, i, m: random.pick(marks) } : { p, i };
}

export function randomChange(random: Random, value: RichText, source: Source): TextChange {
  const first = randomEdit(random, value, source);
  return random.once(4) ? [first, randomEdit(random, applyTextOp(value, first), source)] : [first];
}

const colors = "red orange yellow green teal blue indigo grape gray".split(" ");

/** Sets or removes fields of the paragraph, or of the document itself. */
function randomFields(random: Random, id: ParagraphId | null): DocumentOperation {
  const field = random.pick<Field>([":color", ":format", [":format", ":top"], [":format", ":align"]]);
  if (random.once(4)) return [":set-fields", { "paragraph-id": id, unset: [field] }];
  const n = random.below(colors.length);
  const value = field === ":format" ? { top: n, align: ":left" } : field === ":color" ? colors[n] : n;
  const to = dict<Field, unknown>([[field, value]]);
  const kind = random.pick([":scene", ":action"]);
  return [":set-fields", { "paragraph-id": id, to: id && random.once(3) ? put(to, ":kind", kind) : to }];
}

function randomCardOperation(random: Random, state: Holder, source: Source): DocumentOperation {
  const card = paragraphById(state, random.pick([...(state.document.cards ?? [])]));
  if (!card || random.once(4)) return [":cards/add", { paragraph: newCard(source) }];
  if (random.once(3)) return [":cards/remove", { paragraph: card }];
  if (random.once(3)) return randomFields(random, card.id);
  const change = randomChange(random, card.title ?? emptyRichText, source);
  return [":change-content", { "paragraph-id": card.id, field: ":title", change }];
}

/** One edit as the application's handlers make them, of any kind; undefined when there is nothing to edit so. */
function randomOperation(random: Random, state: Holder, source: Source): DocumentOperation | undefined {
  const path = random.pick(ordersOf(state));
  const ids = orderIds(state, path);
  const at = random.below(ids.length);
  const id = ids[at];
  const paragraph = paragraphById(state, id);
  const place = random.below(ids.length + 1);
  const block = ids.slice(at, at + 1 + random.below(3));
  const isContainers = path === notes;
  const newParagraph = (content: RichText): Paragraph => ({ id: source.newId(), kind: ":action", content });
  const choice = random.below(22);
  if (choice === 21) return randomCardOperation(random, state, source);
  if (choice === 20 && random.once(2)) return randomFields(random, null);
  if (choice < 3) {
    const paragraphs = Array.from({ length: 1 + random.below(2) }, (): Paragraph => {
      const text = { t: source.newLetters(random.below(4)) };
      return isContainers
        ? { id: source.newId(), kind: ":document/note", title: text, "paragraph-order": [] }
        : newParagraph(text);
    });
    return [":insert-paragraphs-after", { path, "after-paragraph-id": ids[place - 1] ?? null, paragraphs }];
  }
  if (!paragraph || !id) return undefined;
  if (choice < 5) {
    const paragraphs = block.map((item) => paragraphById(state, item)!);
    return [":remove-paragraphs-after", { path, "after-paragraph-id": ids[at - 1] ?? null, paragraphs }];
  }
  if (choice < 9) {
    const target = isContainers ? notes : random.pick(ordersOf(state).filter((order) => order !== notes));
    const left = orderIds(state, target).filter((item) => !block.includes(item));
    return [
      ":paragraphs/move",
      {
        "paragraph-ids": block,
        "from-path": path,
        "from-id": ids[at - 1] ?? null,
        "to-path": target,
        "to-id": left[random.below(left.length + 1) - 1] ?? null,
      },
    ];
  }
  if (choice === 10 && !isContainers && random.once(4)) {
    return [":set-fields", { "paragraph-id": id, to: dict([[":content", { t: source.newLetters(3) }]]) }];
  }
  if (choice < 11) return randomFields(random, id);
  const field = isContainers ? ":title" : ":content";
  const content = (isContainers ? paragraph.title : paragraph.content) ?? emptyRichText;
  const previous = paragraphById(state, ids[at - 1]);
  if (choice < 13 && !isContainers) {
    const cut = random.below(content.t.length + 1);
    return [
      ":split",
      {
        "paragraph-id": id,
        "order-path": path,
        paragraph: newParagraph(splitRichText(content, cut)[1]),
        deletion: deletionOf(content, cut),
      },
    ];
  }
  if (choice < 15 && !isContainers && previous) {
    const insertion = insertionOf(content, previous.content?.t.length ?? 0);
    return [":merge", { "base-id": previous.id, "order-path": path, paragraph, insertion }];
  }
  const change = randomChange(random, content, source);
  // At either end of what goes may be a co-writer's caret.
  const caret = change.some(isDelete)
    ? ([undefined, ":start", ":end"] as const)[change[0]!.p % 3]
    : undefined;
  return [":change-content", { "paragraph-id": id, field, change, ...(caret && { "writer-at": caret }) }];
}

/** A plain text that stands beside the rich ones. */
const NAME = ":act-name";

function shortensName({ from, to }: OperationParams[":set-fields"]): boolean {
  const [before, after] = [from, to].map((values) => String(lookup(values, NAME) ?? ""));
  return [...before!].some((letter) => !after!.includes(letter));
}

export const isDeletion = ([kind, params]: DocumentOperation): boolean =>
  kind === ":remove-paragraphs-after" ||
  kind === ":cards/remove" ||
  (kind === ":set-fields" && has(params.to, ":content")) ||
  (kind === ":set-fields" && !params["other-id"] && shortensName(params)) ||
  (kind === ":change-content" && params.change.some(isDelete));

/** A random edit in the form in which the application applies and sends it. */
export function randomStep(
  random: Random,
  state: Holder,
  source: Source,
  isWanted: (operation: DocumentOperation) => boolean = () => true,
): readonly DocumentOperation[] {
  for (;;) {
    const operation = randomOperation(random, state, source);
    if (operation && isWanted(operation)) return exactOperations(state, [operation]);
  }
}

/** What writers have before them, and what they do. */
export type World = {
  readonly randomDocument: typeof randomDocument;
  readonly randomStep: typeof randomStep;
  /** Nobody puts one text before another, so everybody goes on reading the letters in the order that they know. */
  readonly "keepsOrder?"?: boolean;
};

export const plainWorld: World = { randomDocument, randomStep };

/** Writers who only type and part lines. */
export const partingWorld: World = {
  "keepsOrder?": true,
  randomDocument(random, source) {
    const lines = Array.from({ length: 2 + random.below(3) }, (): Paragraph => {
      return { id: source.newId(), kind: ":action", content: { t: source.newLetters(random.below(6)) } };
    });
    return { document: { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) } };
  },
  randomStep(random, state, source) {
    const line = paragraphById(state, random.pick(orderIds(state)))!;
    const p = random.below((line.content?.t.length ?? 0) + 1);
    const edit: DocumentOperation =
      p > 0 && random.once(3)
        ? splitParagraphOp(mainOrder, line, p, { "force-id": source.newId() })
        : [":change-content", { "paragraph-id": line.id, change: [{ p, i: source.newLetters(1) }] }];
    return exactOperations(state, [edit]);
  },
};

/** Steps of several operations, as they are made by stashing, bringing back, and pasting a note with its lines. */
function randomCompound(random: Random, state: Holder, source: Source): readonly DocumentOperation[] {
  const ids = orderIds(state);
  const at = random.below(ids.length);
  const notesNow = state.document.notes ?? [];
  const holder = random.pick([...notesNow, undefined]);
  const note = (order: readonly ParagraphId[]): Paragraph => ({
    id: source.newId(),
    kind: ":document/note",
    title: { t: source.newLetters(1) },
    "paragraph-order": order,
  });
  const adding = (path: OrderPath, after: ParagraphId | null, paragraphs: readonly Paragraph[]) =>
    [":insert-paragraphs-after", { path, "after-paragraph-id": after, paragraphs }] as const;
  const moving = (moved: readonly ParagraphId[], from: OrderPath, to: OrderPath, after: ParagraphId | null) =>
    [
      ":paragraphs/move",
      { "paragraph-ids": moved, "from-path": from, "to-path": to, "to-id": after },
    ] as const;
  const fresh = note([]);
  const choice = random.below(3);
  if (choice === 0 && ids.length > 0) {
    const block = ids.slice(at, at + 1 + random.below(3));
    return [adding(notes, null, [fresh]), moving(block, mainOrder, childOrder(fresh.id), null)];
  }
  if (choice === 1 && holder) {
    const held = orderIds(state, childOrder(holder));
    const place = ids[random.below(ids.length + 1) - 1] ?? null;
    const back = held.length > 0 ? [moving(held, childOrder(holder), mainOrder, place)] : [];
    const emptied = { ...paragraphById(state, holder)!, "paragraph-order": [] };
    return [...back, [":remove-paragraphs-after", { path: notes, paragraphs: [emptied] }]];
  }
  const lines = Array.from({ length: 1 + random.below(3) }, (): Paragraph => {
    return { id: source.newId(), kind: ":action", content: { t: source.newLetters(random.below(3)) } };
  });
  return [adding(notes, notesNow.at(-1) ?? null, [fresh]), adding(childOrder(fresh.id), null, lines)];
}

/** The same writers, who often do several things in one step. */
export const compoundWorld: World = {
  randomDocument,
  randomStep(random, state, source, isWanted = () => true) {
    if (!random.once(4)) return randomStep(random, state, source, isWanted);
    const operations = randomCompound(random, state, source);
    return operations.every((each) => !isDeletion(each) || isWanted(each))
      ? exactOperations(state, operations)
      : randomStep(random, state, source, isWanted);
  },
};

const FRENCH = [":translations", "french"] as const;

/** The same writers beside a translator. Whoever joins two paragraphs joins all that they have. */
export const linesWorld: World = {
  randomDocument(random, source) {
    const { document } = randomDocument(random, source);
    const alternates: Paragraph[] = [];
    const lines = mapValues(document.paragraphs, (paragraph): Paragraph => {
      if (paragraph.kind !== ":action" || random.once(2)) return paragraph;
      const alternate: Paragraph = {
        id: source.newId(),
        kind: ":action",
        "parent-id": paragraph.id,
        content: { t: source.newLetters(2) },
      };
      const translations = dict([["french", { t: source.newLetters(random.below(4)) }]]);
      if (random.once(2)) return { ...paragraph, translations };
      alternates.push(alternate);
      return { ...paragraph, translations, alts: [alternate.id] };
    });
    const paragraphs = putAll(
      lines,
      alternates.map((each) => [each.id, each] as const),
    );
    return { document: { ...document, paragraphs } };
  },
  randomStep(random, state, source, isWanted = () => true) {
    const path = random.pick(ordersOf(state).filter((order) => order !== notes));
    const ids = orderIds(state, path);
    const at = random.below(ids.length);
    const paragraph = paragraphById(state, ids[at]);
    if (paragraph?.kind === ":action" && random.once(3)) {
      const before = lookup(paragraph.translations, "french") ?? emptyRichText;
      const change = randomChange(random, before, source);
      const typing: DocumentOperation = [
        ":change-content",
        { "paragraph-id": paragraph.id, field: FRENCH, change },
      ];
      if (isWanted(typing)) return exactOperations(state, [typing]);
    }
    if (paragraph?.kind === ":action" && random.once(8)) {
      const alternate = paragraphById(state, random.pick([undefined, ...(paragraph.alts ?? [])]));
      const operation: DocumentOperation = alternate
        ? [
            ":change-content",
            {
              "paragraph-id": alternate.id,
              change: randomChange(random, alternate.content ?? emptyRichText, source),
            },
          ]
        : [
            ":insert-paragraphs-after",
            {
              path: childOrder(paragraph.id, ":alts"),
              paragraphs: [
                {
                  id: source.newId(),
                  kind: ":action",
                  "parent-id": paragraph.id,
                  content: { t: source.newLetters(2) },
                },
              ],
            },
          ];
      if (isWanted(operation)) return exactOperations(state, [operation]);
    }
    const above = paragraphById(state, ids[at - 1]);
    if (paragraph && above && random.once(5))
      return exactOperations(state, joinOps(state, path, above, paragraph));
    const isOther = (operation: DocumentOperation) => operation[0] !== ":merge" && isWanted(operation);
    return randomStep(random, state, source, isOther);
  },
};

/** The same writers, who also put alternates in the place of their lines. */
export const alternatesWorld: World = {
  ...linesWorld,
  randomStep(random, state, source, isWanted) {
    const ids = ordersOf(state).flatMap((path) => orderIds(state, path));
    const lines = ids.flatMap((id) => paragraphById(state, id) ?? []).filter(({ alts }) => alts?.length);
    const line = random.once(6) && lines.length > 0 ? random.pick(lines) : undefined;
    const alternate = line && paragraphById(state, random.pick(line.alts!));
    return line && alternate
      ? exactOperations(state, swapTextsOps(":content", line, alternate))
      : linesWorld.randomStep(random, state, source, isWanted);
  },
};

/** The notes are parts of a whole, and one of them has the name of the chapter that begins there. */
function randomNaming(random: Random, state: Holder, source: Source): readonly DocumentOperation[] {
  const [named, other] = [0, 0].map(() => paragraphById(state, random.pick(orderIds(state, notes))));
  const name = named?.["act-name"];
  if (typeof name !== "string") return [];
  if (random.once(4))
    return other && typeof other["act-name"] !== "string" ? handingOps(NAME, name, named!.id, other.id) : [];
  const typed = applyTextChange({ t: name }, randomChange(random, { t: name }, source)).t;
  const [from, to] = [name, typed].map((text) => dict<Field, unknown>([[NAME, text]]));
  return [[":set-fields", { "paragraph-id": named!.id, from: from!, to: to!, "typed?": true }]];
}

/** The same writers, who also type in plain texts that stand beside the rich ones, and hand them over. */
export const namesWorld: World = {
  randomDocument(random, source) {
    const { document } = randomDocument(random, source);
    const name = source.newLetters(3);
    const named = document.notes?.[0];
    const paragraphs = mapValues(document.paragraphs, (each) =>
      each.id === named ? { ...each, "act-name": name } : each,
    );
    return { document: { ...document, paragraphs } };
  },
  randomStep(random, state, source, isWanted = () => true) {
    const operations = random.once(2) ? randomNaming(random, state, source) : [];
    return operations.length > 0 && operations.every(isWanted)
      ? exactOperations(state, operations)
      : randomStep(random, state, source, isWanted);
  },
};
