// What the assistant proposes stands in the outline at once, marked, until the writer decides.

import { isRecord, type Keyword, newId } from "@model/data";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import {
  frontOfSection,
  type HoldsOutline,
  inSteps,
  isHeadingKind,
  isUnwritten,
  newBeatOps,
  type Operations,
  removeBeatOps,
  removeTextOps,
} from "./beat-ops";
import { isBeat, pendingChange, type Suggestion, setFieldOps } from "./cards";
import { beatOrder, type Ids, isOnBoard, linkedParagraph, sectionIds } from "./outline";

/** The id of an addition holds within its answer only. */
export type OutlineChange = {
  readonly change: "add" | "remove";
  readonly id: string;
  readonly "prev-id"?: string | null;
  readonly text?: string;
  readonly synopsis?: string;
  readonly "scene-kind"?: Keyword | null;
};

export const MOST_CHANGES = 500;

const infoWith = (beat: Paragraph | undefined, suggestion: Suggestion | undefined) => {
  const info = isRecord(beat?.info) ? beat.info : {};
  const { "ai/suggestion": _, ...others } = info as { readonly [key: string]: unknown };
  return suggestion ? { ...others, "ai/suggestion": suggestion } : others;
};

type Applied = { readonly ops: Operations; readonly "beat-ids": Ids };

/** Nothing when a change names a beat that neither exists nor comes earlier in the same answer. */
export function suggestionOps(
  start: HoldsOutline,
  changes: readonly OutlineChange[],
  { actName, isFinal }: { readonly actName: string; readonly isFinal?: boolean },
): Applied | undefined {
  if (changes.length > MOST_CHANGES) return undefined;
  const added = new Map<string, ParagraphId>();
  const beatIds = new Set<ParagraphId>();
  const ops: Operations[] = [];
  let state = start;
  for (const change of changes) {
    const named = change.change === "add" ? change["prev-id"] : change.id;
    const beat = named ? paragraphById(state, added.get(named) ?? named) : undefined;
    if ((named || change.change !== "add") && !isBeat(beat)) return undefined;
    const id = change.change === "add" || !beat ? newId() : beat.id;
    const kind = change["scene-kind"];
    const step =
      change.change === "add"
        ? newBeatOps(state, {
            fields: {
              "force-id": id,
              title: { t: change.text ?? "" },
              content: { t: change.synopsis ?? "" },
              ...(!isFinal && { info: infoWith(undefined, { change: ":add", "accepted-at": null }) }),
              ...(kind === ":heading-1" && { "act-name": actName }),
            },
            "connect?": true,
            "scene-kind":
              state["env-info"]?.app === "plumetta" && isHeadingKind(kind ?? undefined) ? kind : null,
            ...(isOnBoard(state, beat?.id)
              ? { "previous-beat-id": beat?.id }
              : // Without a place in the script it stands before all that have one.
                { "previous-scene-id": frontOfSection(state, beatOrder(state)[0]) }),
          }).ops
        : setFieldOps(beat, ":info", infoWith(beat, { change: ":remove", "accepted-at": null }));
    if (change.change === "add") added.set(change.id, id);
    beatIds.add(id);
    ops.push(step);
    state = applyDocumentOperations(state, step);
  }
  return { ops: ops.flat(), "beat-ids": [...beatIds] };
}

/** Whatever was written under a suggested heading stays, and so does a heading with words in it. */
function withdrawOps(state: HoldsOutline, id: ParagraphId): Operations {
  const heading = linkedParagraph(state, id);
  const removal = removeBeatOps(state, id, { "keep-script?": true, "keep-heading?": true });
  return heading && isUnwritten(state, heading)
    ? [...removal, ...removeTextOps(applyDocumentOperations(state, removal), [heading.id])]
    : removal;
}

/** The model has seen titles and synopses only: what is written in the script stays there. */
function acceptRemovalOps(state: HoldsOutline, id: ParagraphId): Operations {
  const heading = linkedParagraph(state, id);
  const isEmpty = heading && isUnwritten(state, heading) && sectionIds(state, id).length === 1;
  return removeBeatOps(state, id, { "keep-script?": !isEmpty });
}

/** Goes by the mark alone, and does nothing where somebody has decided already. */
export const decisionOps = (start: HoldsOutline, ids: Ids, accepts: boolean, now: Date): Operations =>
  inSteps(start, ids, (state, id) => {
    const beat = paragraphById(state, id);
    switch (pendingChange(beat)) {
      case ":add":
        return accepts
          ? setFieldOps(beat, ":info", infoWith(beat, { change: ":add", "accepted-at": now }))
          : withdrawOps(state, id);
      case ":remove":
        return accepts ? acceptRemovalOps(state, id) : setFieldOps(beat, ":info", infoWith(beat, undefined));
      default:
        return [];
    }
  });
