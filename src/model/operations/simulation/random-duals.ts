import { dict, dictById, lookup, mapValues, values } from "@model/data";
import {
  childOrder,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { breakDualDialogue, dualFields, makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { withAlternates } from "../making/dual-alternates";
import { exchangeDualOps } from "../making/dual-ops";
import { exactOperations } from "../making/exact-operations";
import { joinOps } from "../making/paragraph-ops";
import type { Random } from "../random";
import { deletionOf } from "../text/text-change";
import type { DocumentOperation } from "../types";
import { type Holder, plainWorld, randomChange, type Source, type World } from "./random-edits";

const kinds = [":character", ":dialogue", ":character", ":dialogue", ":parens", ":action"] as const;

function randomDocument(random: Random, source: Source): Holder {
  const all = Array.from(
    { length: 2 + random.below(5) },
    (_, k): Paragraph => ({
      id: source.newId(),
      kind: random.once(4) ? random.pick(kinds) : kinds[k % 4]!,
      content: { t: source.newLetters(random.below(4)) },
    }),
  );
  return { document: { paragraphs: dictById(all), "paragraph-order": all.map(({ id }) => id) } };
}

function exchange(
  state: Holder,
  source: Source,
  old: readonly Paragraph[],
  fresh: readonly Paragraph[],
): readonly DocumentOperation[] {
  const ids = orderIds(state);
  const place = { path: mainOrder, "after-paragraph-id": ids[ids.indexOf(old[0]!.id) - 1] ?? null };
  const paragraphs = fresh.map((each) =>
    paragraphById(state, each.id) ? { ...each, id: source.newId() } : each,
  );
  const [holders, links] = withAlternates(state, old, paragraphs);
  return [...exchangeDualOps(place, old, holders), ...links];
}

function randomOperations(random: Random, state: Holder, source: Source): readonly DocumentOperation[] {
  const path = mainOrder;
  const ids = orderIds(state);
  const at = random.below(ids.length);
  const paragraph = paragraphById(state, ids[at]);
  const newParagraph = (content = emptyRichText): Paragraph => ({
    id: source.newId(),
    kind: random.pick(kinds),
    content,
  });
  const choice = random.below(20);
  if (choice < 1 || !paragraph) {
    const place = random.below(ids.length + 1);
    const paragraphs = [newParagraph({ t: source.newLetters(random.below(3)) })];
    return [[":insert-paragraphs-after", { path, "after-paragraph-id": ids[place - 1] ?? null, paragraphs }]];
  }
  const { id } = paragraph;
  const isDual = paragraph.kind === ":dual";
  if (choice < 2) {
    const paragraphs = ids.slice(at, at + 1 + random.below(3)).map((each) => paragraphById(state, each)!);
    return [[":remove-paragraphs-after", { path, "after-paragraph-id": ids[at - 1] ?? null, paragraphs }]];
  }
  if (choice < 3) {
    const block = ids.slice(at, at + 1 + random.below(3));
    const left = ids.filter((each) => !block.includes(each));
    const to = left[random.below(left.length + 1) - 1] ?? null;
    return [
      [
        ":paragraphs/move",
        {
          "paragraph-ids": block,
          "from-path": path,
          "from-id": ids[at - 1] ?? null,
          "to-path": path,
          "to-id": to,
        },
      ],
    ];
  }
  if (choice < 9) {
    if (isDual) return exchange(state, source, [paragraph], breakDualDialogue(paragraph));
    const made = makeDualDialogue(orderParagraphs(state).slice(at));
    return made ? exchange(state, source, made[1], [made[0]]) : [];
  }
  const content = paragraph.content ?? emptyRichText;
  if (choice < 11 && !isDual) {
    const cut = random.below(content.t.length + 1);
    const tail = { ...newParagraph(splitRichText(content, cut)[1]), kind: paragraph.kind };
    return [
      [
        ":split",
        { "paragraph-id": id, "order-path": path, paragraph: tail, deletion: deletionOf(content, cut) },
      ],
    ];
  }
  const previous = paragraphById(state, ids[at - 1]);
  if (choice < 13 && !isDual && previous && previous.kind !== ":dual") {
    return joinOps(state, path, previous, paragraph);
  }
  const field = isDual ? random.pick(dualFields) : ":content";
  const value = fieldValue(paragraph, field);
  const isNewLine = isDual && /content$/.test(field) && random.once(4);
  const change = isNewLine
    ? [{ p: random.below(value.t.length + 1), i: "\n" }]
    : randomChange(random, value, source);
  return [[":change-content", { "paragraph-id": id, field, change }]];
}

/** Speeches that writers put side by side and one after the other again while they write in them. */
export const dualWorld: World = {
  randomDocument,
  randomStep(random, state, source, isWanted = () => true) {
    for (;;) {
      const operations = randomOperations(random, state, source);
      if (operations.length > 0 && (operations.length > 1 || isWanted(operations[0]!)))
        return exactOperations(state, operations);
    }
  },
};

/** The application never cuts or joins a dual dialogue, nor takes it out of the script. */
function fitsDuals(state: Holder, [kind, params]: DocumentOperation): boolean {
  const isDual = (id: ParagraphId | null | undefined) => paragraphById(state, id)?.kind === ":dual";
  switch (kind) {
    case ":paragraphs/move":
      return params["to-path"] === mainOrder || !params["paragraph-ids"].some(isDual);
    case ":split":
    case ":change-content":
    case ":set-fields":
      return !isDual(params["paragraph-id"]);
    case ":merge":
      return !isDual(params["base-id"]) && !isDual(params.paragraph.id);
    default:
      return true;
  }
}

/** The same beside notes and cards. */
export const mixedWorld: World = {
  randomDocument(random, source) {
    const { document } = plainWorld.randomDocument(random, source);
    const speeches = randomDocument(random, source).document;
    return {
      document: {
        ...document,
        paragraphs: dictById([...values(document.paragraphs), ...values(speeches.paragraphs)]),
        "paragraph-order": [...(speeches["paragraph-order"] ?? []), ...(document["paragraph-order"] ?? [])],
      },
    };
  },
  randomStep(random, state, source, isWanted = () => true) {
    if (random.once(2)) return dualWorld.randomStep(random, state, source, isWanted);
    return plainWorld.randomStep(random, state, source, (operation) => {
      return isWanted(operation) && fitsDuals(state, operation);
    });
  },
};

/** The same writers, whose speeches have alternates. */
export const versionsWorld: World = {
  ...dualWorld,
  randomStep(random, state, source, isWanted) {
    const holder = random.once(3) ? paragraphById(state, random.pick(orderIds(state))) : undefined;
    if (!holder) return dualWorld.randomStep(random, state, source, isWanted);
    const path = childOrder(holder.id, ":alts");
    const alternate = paragraphById(state, random.pick([undefined, ...(holder.alts ?? [])]));
    const added = { id: source.newId(), kind: random.pick(kinds), "parent-id": holder.id };
    const operation: DocumentOperation = !alternate
      ? [
          ":insert-paragraphs-after",
          { path, paragraphs: [{ ...added, content: { t: source.newLetters(2) } }] },
        ]
      : random.once(4)
        ? [":remove-paragraphs-after", { path, paragraphs: [alternate] }]
        : [
            ":change-content",
            {
              "paragraph-id": alternate.id,
              change: randomChange(random, alternate.content ?? emptyRichText, source),
            },
          ];
    return !isWanted || isWanted(operation)
      ? exactOperations(state, [operation])
      : dualWorld.randomStep(random, state, source, isWanted);
  },
};

const FRENCH = [":translations", "french"] as const;

/** The same writers beside a translator of the first lines. They neither cut lines nor join them: see docs/operations.md. */
export const translatedWorld: World = {
  randomDocument(random, source) {
    const { document } = randomDocument(random, source);
    const paragraphs = mapValues(document.paragraphs, (line) => {
      return { ...line, translations: dict([["french", { t: source.newLetters(random.below(4)) }]]) };
    });
    return { document: { ...document, paragraphs } };
  },
  randomStep(random, state, source, isWanted = () => true) {
    const line = random.once(3) ? paragraphById(state, random.pick(orderIds(state))) : undefined;
    const text = lookup(line?.translations, "french");
    if (line && text) {
      const change = randomChange(random, text, source);
      const typing: DocumentOperation = [
        ":change-content",
        { "paragraph-id": line.id, field: FRENCH, change },
      ];
      if (isWanted(typing)) return exactOperations(state, [typing]);
    }
    for (;;) {
      const operations = dualWorld.randomStep(random, state, source, isWanted);
      if (!operations.some(([kind]) => kind === ":split" || kind === ":merge")) return operations;
    }
  },
};
