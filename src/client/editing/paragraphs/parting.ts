// Where Enter parts a line, what belongs to it stays with its words: the newest steps tell which those are.
import { isOutboxEmpty } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { newestNow } from "@client/core/state/undo-steps";
import { equal, getIn, indexOfId, type Keyword, lookup } from "@model/data";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import {
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { isSameField } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import {
  applyDocumentOperations,
  opOrderPath,
  opsParagraphIds,
} from "@model/operations/applying/document-operations";
import { plainParagraph } from "@model/operations/text/strip-change-marks";
import { applyTextChange, invertTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";
import { leavingOut } from "@model/operations/undoing/undo";
import { takingBack } from "@model/outline/undone-links";

/** Whether a copy about one beat begins here. The line stays the first one, since it holds the beat. */
export const beginsCopy = ({ edit }: State, id: ParagraphId): boolean =>
  edit?.draft?.info?.["excerpt-config"]?.["focus-paragraph-id"] === id;

/** Whether the newest steps have typed all that stands in front of the offset, and nothing behind it. */
export function isTypedInFront(state: State, { id, content }: Paragraph, offset: number): boolean {
  const rest = content?.t.slice(offset) ?? "";
  let text = content ?? emptyRichText;
  const [newest, ...older] = state.edit?.history?.undos?.toReversed() ?? [];
  if (!newest || !opsParagraphIds(newest.change).has(id)) return false;
  // Others may be writing in the same line.
  const now = newestNow(state, newest);
  for (const { change, "remote-opss": remote = [] } of now ? [{ change: now.change }, ...older] : []) {
    const typed = change.flatMap(([kind, params]) =>
      kind === ":change-content" && params["paragraph-id"] === id && isSameField(params.field, ":content")
        ? [params.change]
        : [],
    );
    const isTyping = typed.length > 0 && change.every(([kind]) => kind === ":change-content");
    if (!isTyping || opsParagraphIds(remote.flat()).has(id)) return false;
    try {
      text = typed.reduceRight((value, each) => applyTextChange(value, invertTextChange(each)), text);
    } catch {
      return false; // The line has other words by now.
    }
    if (text.t === rest) return true;
    if (!text.t.endsWith(rest) || opsParagraphIds(now!.remote).has(id)) return false;
  }
  return false;
}

const leavesLines = ([kind]: DocumentOperation) => kind === ":change-content" || kind === ":set-fields";

/** The newest step in which lines have come, gone or moved, and all that was done since. */
function newestLineStep({ edit }: State): readonly [change: OperationList, since: OperationList] {
  const undos = edit?.history?.undos ?? [];
  const step = undos.findLastIndex(({ change }) => !change.every(leavesLines));
  const [change = [], ...since] = undos
    .slice(Math.max(step, 0))
    .flatMap((each) => [each.change, ...(each["remote-opss"] ?? [])]);
  return [change, since.flat()];
}

/** Whether the writer has just begun the upper line, and what it has beside its words and look is the same in the lower one. */
export function hasOnlyWords(state: State, above: Paragraph, below: Paragraph): boolean {
  const brings = ([kind, params]: DocumentOperation) =>
    kind === ":insert-paragraphs-after" && params.paragraphs.some(({ id }) => id === above.id);
  // It may have been joined and parted since. What was cut and pasted has more than one can see here.
  const isOwn = state.edit?.history?.undos?.some(({ change }) =>
    change.some((each) => brings(each) && !each[1]["undo?"]),
  );
  const isShared = ([key, value]: readonly [string, unknown]) =>
    key === "id" || key === "content" || key === "format" || equal(value, getIn(below, [`:${key}`]));
  return (
    newestLineStep(state)[0].some(brings) &&
    Boolean(isOwn) &&
    Object.entries(plainParagraph(above)).every(isShared)
  );
}

/** Of what takes back a step, the part that concerns the joined texts: the step may have deleted or stashed others. */
function partingOf(undoing: OperationList, joined: ReadonlySet<ParagraphId>): OperationList {
  const cards = undoing.map(([kind, params]) =>
    kind === ":split" ? params.paragraph["beat-id"] : undefined,
  );
  const isPart = ([kind, params]: DocumentOperation) => {
    if (kind === ":set-fields") {
      const card = lookup(params.from, ":beat-id");
      return !card || cards.some((each) => each === card);
    }
    if (kind === ":insert-paragraphs-after") return params.paragraphs.some(({ id }) => joined.has(id));
    if (kind === ":paragraphs/move") return params["to-path"]?.at(-1) === ":alts";
    return kind === ":split" || "other-id" in params;
  };
  return leavingOut(undoing, new Set(undoing.filter((each) => !isPart(each)))).operations;
}

/** Parts a line where the writer has joined two, so that each has again what belongs to it. */
export function partedAgain(
  state: State,
  path: OrderPath,
  { id, content = emptyRichText }: Paragraph,
  offset: number,
): readonly [next: ParagraphId, OperationList] | undefined {
  const [change, since] = newestLineStep(state);
  // Most lines have nothing to do with it, and all since then may be long.
  if (!opsParagraphIds(change).has(id)) return undefined;
  const joined = new Set(change.flatMap(([, params]) => ("other-id" in params && params["other-id"]) || []));
  if (joined.size === 0 && !change.some(([kind]) => kind === ":merge")) return undefined;
  const operations = partingOf(takingBack(state, change, since) ?? [], joined);
  const parted = applyDocumentOperations(state, operations);
  const [before, after] = [state, parted].map((each) => orderIds(each, path));
  const at = indexOfId(before!, id);
  const lines = orderParagraphs(parted, path, after!.slice(at, at + 2));
  const texts = lines.map((line) => line.content?.t);
  const isParted = after!.length > before!.length;
  return isParted && equal(texts, [content.t.slice(0, offset), content.t.slice(offset)])
    ? [lines[1]!.id, operations]
    : undefined;
}

/** The heading that the writer has just removed here: should a new line become a heading, it is that one. */
export function emptiedHeading(
  state: State,
  path: OrderPath,
  after: ParagraphId | null,
): ParagraphId | undefined {
  const [change] = newestLineStep(state);
  const removal = change.find(([kind]) => kind === ":remove-paragraphs-after");
  if (removal?.[0] !== ":remove-paragraphs-after" || removal[1]["after-paragraph-id"] !== after)
    return undefined;
  const [line, ...more] = removal[1].paragraphs;
  if (!line || more.length > 0 || !equal(opOrderPath(removal[1]), path)) return undefined;
  const order = orderIds(state, path);
  const below = paragraphById(state, order[after ? indexOfId(order, after) + 1 : 0]);
  // What was cut may come back elsewhere, and where nothing is left of a scene another one begins.
  const isGone = state.edit?.clipboard?.["cut?"] || !below || reachOf(below.kind) >= SCENE_REACH;
  // Until the service has answered, a co-writer may have written in it, and would bring it back with all its words.
  if (line.content?.t && (isGone || !isOutboxEmpty(state))) return undefined;
  const { id, kind, "beat-id": card } = line;
  // In a document it has become a plain line before it went.
  const isHeading = card || reachOf(kind) >= SCENE_REACH;
  return isHeading && !paragraphById(state, id) ? id : undefined;
}

/** What a heading has beside its words and its card. */
export const sceneFields = [":scene-number", ":synopsis", ":script-day", ":breakdown-status"] as const;

/** What a heading had before the writer removed it and began it anew. */
export function fieldsBefore(state: State, paragraph: Paragraph): readonly (readonly [Keyword, unknown])[] {
  const earlier = state.edit?.history?.undos?.flatMap(({ change }) =>
    change.flatMap(([kind, params]) =>
      kind === ":insert-paragraphs-after" || kind === ":remove-paragraphs-after"
        ? params.paragraphs.filter(({ id }) => id === paragraph.id)
        : [],
    ),
  );
  const isTaken = (value: unknown) =>
    orderParagraphs(state).some((each) => equal(each["scene-number"], value));
  return sceneFields.flatMap((field) => {
    const value = earlier?.map((each) => getIn(each, [field])).findLast((each) => each !== undefined);
    // What was cleared since is there, and empty.
    const isMissing = value && getIn(paragraph, [field]) === undefined;
    return isMissing && !(field === ":scene-number" && isTaken(value)) ? [[field, value] as const] : [];
  });
}
