// Where Enter parts a line, what belongs to it stays with its words: the newest steps tell which those are.
import type { State } from "@client/core/state/state";
import { equal, indexOfId } from "@model/data";
import { type OrderPath, orderIds, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { isSameField } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import { applyTextChange, invertTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { linkedParagraph } from "@model/outline/outline";
import { takingBack } from "@model/outline/undone-links";
import { isJoinable, isPlannedScene } from "./remove-events";

/** Whether the newest steps have typed all that stands in front of the offset, and nothing behind it. */
export function isTypedInFront({ edit }: State, { id, content }: Paragraph, offset: number): boolean {
  const rest = content?.t.slice(offset) ?? "";
  let text = content ?? emptyRichText;
  for (const { change, "remote-opss": remote = [] } of edit?.history?.undos?.toReversed() ?? []) {
    const typed = change.flatMap(([kind, params]) =>
      kind === ":change-content" && params["paragraph-id"] === id && isSameField(params.field, ":content")
        ? [params.change]
        : [],
    );
    const isTyping = typed.length > 0 && change.every(([kind]) => kind === ":change-content");
    if (!isTyping || opsParagraphIds(remote.flat()).has(id)) return false;
    text = typed.reduceRight((value, each) => applyTextChange(value, invertTextChange(each)), text);
    if (text.t === rest) return true;
    if (!text.t.endsWith(rest)) return false;
  }
  return false;
}

/**
 * Whether Enter may bring the line back. A picture, a dual dialogue, a planned scene and what has left the board were
 * deleted on purpose.
 */
const mayReturn = (state: State, line: Paragraph): boolean =>
  isJoinable(line) &&
  !isPlannedScene(line) &&
  (!line["beat-id"] || linkedParagraph(state, line["beat-id"]) !== undefined);

/** Where the newest step has joined two lines or removed an empty one, Enter takes that back: both are what they were. */
export function partedAgain(
  state: State,
  path: OrderPath,
  { id, content = emptyRichText }: Paragraph,
  offset: number,
): readonly [next: ParagraphId, readonly DocumentOperation[]] | undefined {
  const { change = [], "remote-opss": remote = [] } = state.edit?.history?.undos?.at(-1) ?? {};
  const takesLine = ([kind, params]: DocumentOperation) =>
    kind === ":merge" ||
    (kind === ":remove-paragraphs-after" &&
      params.paragraphs.length === 1 &&
      params.paragraphs.every((each) => mayReturn(state, each)));
  const operations = change.some(takesLine) && takingBack(state, change, remote.flat());
  if (!operations) return undefined;
  const parted = applyDocumentOperations(state, operations);
  const [before, after] = [state, parted].map((each) => orderIds(each, path));
  const at = indexOfId(before!, id);
  const [line, next] = orderParagraphs(parted, path, after!.slice(at, at + 2));
  const isBack =
    after!.length === before!.length + 1 &&
    [line, next].some((each) => each && indexOfId(before!, each.id) < 0);
  const texts = [line, next].map((each) => each?.content?.t);
  return isBack && equal(texts, [content.t.slice(0, offset), content.t.slice(offset)])
    ? [next!.id, operations]
    : undefined;
}
