import { entries, equal, setIn } from "@model/data";
import { isChildOrderField } from "@model/document/orders";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { opOrderPath } from "../applying/document-operations";
import type { DocumentOperation, Moved, Origin } from "../types";
import { rearrangementOf } from "./arrange-paragraphs";
import { type Place, without } from "./known-orders";
import { changedBy, isContent, isKind, type Of } from "./pair-basics";

/*
 * Several may bring back one removed paragraph, each in the state in which they know it. It is there once only when
 * all bring back the same: so it comes back as it was removed, and what its writer had done to it follows.
 */

type Removal = Of<":remove-paragraphs-after">;

/** The removed paragraph and those that were cut from it. */
const membersOf = ({ paragraph, steps }: Origin): readonly ParagraphId[] => [
  paragraph.id,
  ...steps.flatMap((step) => (isKind(step, ":split") ? [step[1].paragraph.id] : [])),
];

const withOrigins = ([kind, params]: Removal, origins: readonly Origin[]): Removal => {
  const { origins: _, ...rest } = params;
  return [kind, origins.length > 0 ? { ...rest, origins } : rest];
};

const isWaiting = ([kind, params]: DocumentOperation): boolean =>
  kind === ":no-op" && Boolean(params.waiting);

/**
 * The operations as their writer would have made them now, without what has waited in vain. An insertion may be the
 * inverse of such a removal.
 */
export const withoutOrigins = (operations: readonly DocumentOperation[]): readonly DocumentOperation[] =>
  operations.some(
    (each) => isWaiting(each) || "origins" in each[1] || "moved" in each[1] || "erased" in each[1],
  )
    ? operations.flatMap((each) => {
        if (isWaiting(each)) return [];
        const [kind, params] = each;
        const { origins: _, moved: __, erased: ___, ...rest } = params as Removal[1] & Of<":split">[1];
        return [[kind, rest] as DocumentOperation]; // safe: no other kind has the keys
      })
    : operations;

export const originOf = ([, { origins = [] }]: Removal, id: ParagraphId): Origin | undefined =>
  origins.find((origin) => membersOf(origin).includes(id));

const withMoved = ([kind, params]: Removal, moved: readonly Moved[]): Removal => {
  const { moved: _, ...rest } = params;
  const left = moved.filter(({ ids }) => ids.length > 0);
  return [kind, left.length > 0 ? { ...rest, moved: left } : rest];
};

/** What is cut from a paragraph that has moved stands behind it. */
function withTail(removal: Removal, step: DocumentOperation): Removal {
  const { moved = [] } = removal[1];
  if (!isKind(step, ":split") || moved.length === 0) return removal;
  const { "paragraph-id": id, paragraph } = step[1];
  const ids = (each: Moved) => each.ids.flatMap((other) => (other === id ? [id, paragraph.id] : [other]));
  return withMoved(
    removal,
    moved.map((each) => ({ ...each, ids: ids(each) })),
  );
}

/** What has come to a part beside its main text comes back with that part. */
function withOneMore(steps: Origin["steps"], step: DocumentOperation): Origin["steps"] {
  if (!isKind(step, ":change-content") || isContent(step[1].field)) return [...steps, step];
  const id = step[1]["paragraph-id"];
  const at = steps.findLastIndex((each) => isKind(each, ":split") && each[1].paragraph.id === id);
  const split = steps[at];
  if (!split || !isKind(split, ":split")) return [...steps, step];
  return steps.with(at, [split[0], { ...split[1], paragraph: changedBy(split[1].paragraph, step) }]);
}

/** The removal, which doesn't take the paragraph as it was any more, but as the step has left it. */
export function withStep(removal: Removal, paragraph: Paragraph, step: DocumentOperation): Removal {
  const known = originOf(removal, paragraph.id);
  const { origins = [] } = removal[1];
  const origin: Origin = known ?? { paragraph, steps: [] };
  return withOrigins(withTail(removal, step), [
    ...origins.filter((each) => each !== known),
    { ...origin, steps: withOneMore(origin.steps, step) },
  ]);
}

/**
 * The removal without the history of paragraphs that are back, or that another removal takes now: what was cut apart
 * can come back only once.
 */
export function withoutOrigin(removal: Removal, ids: readonly ParagraphId[]): Removal {
  const { origins = [] } = removal[1];
  const left = origins.filter((each) => !membersOf(each).some((id) => ids.includes(id)));
  return left.length < origins.length ? withOrigins(removal, left) : removal;
}

/** The removal after something has left the paragraphs: nobody who has them back as they were has that, too. */
export function withoutHeld(removal: Removal, ids: readonly ParagraphId[]): Removal {
  const isLeaving = (step: DocumentOperation) =>
    isKind(step, ":paragraphs/move") && step[1]["paragraph-ids"].some((id) => ids.includes(id));
  const { origins = [] } = removal[1];
  const left = origins.map(({ paragraph, steps }): Origin => {
    const orders = Array.from(entries(paragraph)).filter(([field]) => isChildOrderField(field));
    return {
      steps: steps.filter((step) => !isLeaving(step)),
      paragraph: orders.reduce(
        // Safe: an order holds ids.
        (next, [field, held]) => setIn(next, [field], without(held as readonly ParagraphId[], ids)),
        paragraph,
      ),
    };
  });
  return withOrigins(removal, left);
}

const placeOf = ([, params]: Removal): Place => ({
  path: opOrderPath(params),
  after: params["after-paragraph-id"] ?? null,
});

const moveOf = (
  ids: readonly ParagraphId[],
  from: Place,
  to: Place,
  flags: { readonly "restoring?"?: true; readonly "revived?"?: true },
): Of<":paragraphs/move"> => [
  ":paragraphs/move",
  {
    ...flags,
    "paragraph-ids": ids,
    "from-path": from.path,
    "from-id": from.after,
    "to-path": to.path,
    "to-id": to.after,
  },
];

/**
 * What a removal has become for a writer who has taken the parts of a cut paragraph away from each other. They return
 * first, and go together: apart, none could come back without the words that others bring back as well.
 */
export function keptTogether(
  [kind, params]: Removal,
  parts: readonly DocumentOperation[],
): readonly DocumentOperation[] {
  const { origins = [], moved = [] } = params;
  // Safe: taking paragraphs out of different places takes several removals, and nothing else.
  const removals = parts as readonly Removal[];
  const takes = ([, { paragraphs }]: Removal, ids: readonly (ParagraphId | null)[]) =>
    paragraphs.some(({ id }) => ids.includes(id));
  const parted = origins.find(
    (origin) => removals.filter((removal) => takes(removal, membersOf(origin))).length > 1,
  );
  if (!parted) return parts;
  const home = removals.find((removal) => takes(removal, [parted.paragraph.id])) ?? removals[0]!;
  const away = removals.filter((removal) => removal !== home);
  const { path, after } = placeOf(home);
  const blocks = [home, ...away].map(([, { paragraphs }]) => paragraphs.map(({ id }) => id));
  const places = away.map((removal, k): Moved => ({ ids: blocks[k + 1]!, ...placeOf(removal) }));
  const earlier = moved.map((each) => ({
    ...each,
    ids: each.ids.filter((id) => !away.some((removal) => takes(removal, [id]))),
  }));
  const whole: Removal = [
    kind,
    {
      ...params,
      path,
      "after-paragraph-id": after,
      paragraphs: [home, ...away].flatMap(([, { paragraphs }]) => paragraphs),
    },
  ];
  return [
    ...places.map((place, k) =>
      moveOf(place.ids, place, { path, after: blocks[k]!.at(-1)! }, { "restoring?": true }),
    ),
    withMoved(whole, [
      ...earlier,
      ...places.filter((place) => !removals.some((removal) => takes(removal, [place.after]))),
    ]),
  ];
}

/** What takes a paragraph that is back from there to where its writer had moved it. */
export function returnToPlace(
  { moved = [] }: Removal[1],
  id: ParagraphId,
  from: Place,
): readonly Of<":paragraphs/move">[] {
  const place = moved.find(({ ids }) => ids.includes(id));
  return place ? [moveOf([id], from, place, { "revived?": true })] : [];
}

/** The removal after the paragraph has come back to where it was moved: what stood behind it still does. */
export const withoutMoved = (removal: Removal, id: ParagraphId): Removal =>
  withMoved(
    removal,
    (removal[1].moved ?? []).flatMap((each) => {
      const at = each.ids.indexOf(id);
      if (at < 0) return [each];
      return [
        { ...each, ids: each.ids.slice(0, at) },
        { ...each, ids: each.ids.slice(at + 1), after: id },
      ];
    }),
  );

/** The removal without the places that are gone by now. */
export const withoutPlaces = (removal: Removal, gone: readonly ParagraphId[]): Removal => {
  const { moved = [] } = removal[1];
  const left = moved.filter(({ path, after }) => ![after, path[2]].some((id) => gone.includes(id as string)));
  return left.length < moved.length ? withMoved(removal, left) : removal;
};

/** Beside those that the removal takes, the paragraphs that it can't do without as long as they are there. */
export const originIds = ({ origins = [], moved = [] }: Removal[1]): readonly ParagraphId[] => [
  ...origins.flatMap(membersOf),
  ...moved.flatMap(({ path, after }) => [after, path[2]].filter((id) => typeof id === "string")),
];

/** The paragraphs that the steps have made of the first one, in their order. */
export function outcomeOf({ paragraph, steps }: Origin): readonly Paragraph[] {
  return steps.reduce<readonly Paragraph[]>(
    (members, step) =>
      members.flatMap((each) => {
        if (!isKind(step, ":split")) return [changedBy(each, step)];
        const { "paragraph-id": id, paragraph: tail, deletion } = step[1];
        return each.id === id
          ? [changedBy(each, [":change-content", { "paragraph-id": id, change: deletion }]), tail]
          : [each];
      }),
    [paragraph],
  );
}

/** The removal without a history that doesn't lead to what it takes now. */
export const withTrueOrigins = (removal: Removal): Removal => {
  const { paragraphs, origins = [] } = removal[1];
  const texts = new Map(paragraphs.map(({ id, content }) => [id, content?.t]));
  const isTrue = ({ id, content }: Paragraph) => !texts.has(id) || texts.get(id) === content?.t;
  const left = origins.filter((origin) => outcomeOf(origin).every(isTrue));
  return left.length < origins.length ? withOrigins(removal, left) : removal;
};

/** The step as it follows a paragraph that has come back to the order. */
export const repeated = (step: DocumentOperation, path: OrderPath): DocumentOperation =>
  isKind(step, ":split")
    ? [step[0], { ...step[1], "order-path": path, "keeps-seam?": true, "revived?": true }]
    : ([step[0], { ...step[1], "revived?": true }] as DocumentOperation); // safe: every kind may carry it

/** What came to it or left it since has a place of its own. */
const withOrdersOf = (paragraph: Paragraph, origin: Origin): Origin => ({
  ...origin,
  paragraph: Array.from(entries(paragraph)).reduce(
    (first, [field, value]) => (isChildOrderField(field) ? setIn(first, [field], value) : first),
    origin.paragraph,
  ),
});

/** What brings the paragraphs back to the place: a single one, or several that were cut from one. */
export function revival(
  { path, after, gone = [] }: Place,
  paragraphs: readonly Paragraph[],
  known: Origin | undefined,
): readonly DocumentOperation[] {
  const place = {
    path,
    "after-paragraph-id": after,
    ...(gone.length > 0 && { "gone-above": gone }),
  };
  const first = paragraphs.find(({ id }) => id === known?.paragraph.id);
  const origin = first && known ? withOrdersOf(first, known) : known;
  const outcome = origin ? outcomeOf(origin) : [];
  const wanted = outcome.filter(({ id }) => paragraphs.some((each) => each.id === id));
  if (!origin || !equal(wanted, paragraphs))
    return [[":insert-paragraphs-after", { ...place, paragraphs, "revived?": true }]];
  const removals: DocumentOperation[] = [];
  let above = after;
  for (const each of outcome) {
    if (wanted.includes(each)) above = each.id;
    else
      removals.push([
        ":remove-paragraphs-after",
        { path, "after-paragraph-id": above, paragraphs: [each], "revived?": true },
      ]);
  }
  return [
    [":insert-paragraphs-after", { ...place, paragraphs: [origin.paragraph], "revived?": true }],
    ...origin.steps.map((step) => repeated(step, path)),
    ...removals,
  ];
}

/** Whoever brings back parts of a paragraph that a co-writer has removed brings them as others do. */
export function asRemoved(
  operation: DocumentOperation,
  removal: DocumentOperation,
): readonly DocumentOperation[] {
  if (!isKind(operation, ":insert-paragraphs-after") || !isKind(removal, ":remove-paragraphs-after"))
    return [operation];
  const groups: { readonly origin: Origin | undefined; readonly paragraphs: Paragraph[] }[] = [];
  for (const paragraph of removal[1].origins ? operation[1].paragraphs : []) {
    const origin = originOf(removal, paragraph.id);
    const group = groups.at(-1);
    if (group && group.origin === origin) group.paragraphs.push(paragraph);
    else groups.push({ origin, paragraphs: [paragraph] });
  }
  const origins = groups.flatMap(({ origin }) => origin ?? []);
  // What stands apart can't come back in one piece.
  if (origins.length === 0 || new Set(origins).size < origins.length) return [operation];
  let params = operation[1];
  return groups.flatMap(({ origin, paragraphs }) => {
    const plain: typeof operation = [operation[0], { ...params, paragraphs }];
    const steps = origin ? revival(rearrangementOf(plain).to!, paragraphs, origin) : [];
    // What has gone above the first of them stood above all.
    const { "gone-above": _, ...others } = params;
    params = { ...others, "after-paragraph-id": paragraphs.at(-1)!.id };
    return steps.length > 1 ? steps : [plain];
  });
}
