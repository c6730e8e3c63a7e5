import { equal } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation, Origin } from "../types";
import { changedBy, isKind, type Of } from "./pair-basics";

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

/** The operations as their writer would have made them now. An insertion may be the inverse of such a removal. */
export const withoutOrigins = (operations: readonly DocumentOperation[]): readonly DocumentOperation[] =>
  operations.some(([, params]) => "origins" in params)
    ? operations.map(([kind, params]) => {
        const { origins: _, ...rest } = params as Removal[1];
        return [kind, rest] as DocumentOperation; // safe: no other kind has the key
      })
    : operations;

export const originOf = ([, { origins = [] }]: Removal, id: ParagraphId): Origin | undefined =>
  origins.find((origin) => membersOf(origin).includes(id));

/** The removal, which doesn't take the paragraph as it was any more, but as the step has left it. */
export function withStep(removal: Removal, paragraph: Paragraph, step: DocumentOperation): Removal {
  const known = originOf(removal, paragraph.id);
  const { origins = [] } = removal[1];
  const origin: Origin = known ?? { paragraph, steps: [] };
  return withOrigins(removal, [
    ...origins.filter((each) => each !== known),
    { ...origin, steps: [...origin.steps, step] },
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

export const originIds = ({ origins = [] }: Removal[1]): readonly ParagraphId[] => origins.flatMap(membersOf);

/** The paragraphs that the steps have made of the first one, in their order. */
function outcomeOf({ paragraph, steps }: Origin): readonly Paragraph[] {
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

/** What brings the paragraph back to the place. */
export function revival(
  path: OrderPath,
  after: ParagraphId | null,
  paragraph: Paragraph,
  origin: Origin | undefined,
): readonly DocumentOperation[] {
  const place = { path, "after-paragraph-id": after };
  const outcome = origin ? outcomeOf(origin) : [];
  const at = outcome.findIndex((each) => each.id === paragraph.id);
  if (!origin || !equal(outcome[at], paragraph))
    return [[":insert-paragraphs-after", { ...place, paragraphs: [paragraph] }]];
  const steps = origin.steps.map(
    (step): DocumentOperation =>
      isKind(step, ":split") ? [step[0], { ...step[1], "order-path": path, "keeps-seam?": true }] : step,
  );
  const removal = (
    paragraphs: readonly Paragraph[],
    above: ParagraphId | null,
  ): readonly DocumentOperation[] =>
    paragraphs.length > 0
      ? [[":remove-paragraphs-after", { path, "after-paragraph-id": above, paragraphs }]]
      : [];
  // Whoever wants the others back still gets them.
  const flags = outcome.length > 1 ? { "revived?": true } : {};
  return [
    [":insert-paragraphs-after", { ...place, paragraphs: [origin.paragraph], ...flags }],
    ...steps,
    ...removal(outcome.slice(0, at), after),
    ...removal(outcome.slice(at + 1), paragraph.id),
  ];
}
