import { equal, getIn, type Path, print, setIn } from "@model/data";
import {
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldPath, fieldValue } from "@model/document/paragraph-text";
import { type Field, type Marks, markSegments, type RichText } from "@model/document/rich-text";
import { applyTextChange, isDelete, isInsert } from "../text/text-change";
import type {
  DocumentOperation,
  OperationParams,
  PathOperation,
  TextChange,
  TextEdit,
  TextInsert,
} from "../types";
import { opOrderPath, paragraphPath, toPathOperations } from "./document-operations";
import { applyPathOperations } from "./path-operations";

/*
 * While changes are tracked, the page shows a second document in which deleted text still stands, marked `del`,
 * and new text is marked `ins`. Positions in operations count only the visible text, the one without `del`.
 */

/** A stretch of equally marked visible text, and where it stands in the full text. */
type Run = { readonly p: number; readonly text: string; readonly marks: Marks };

function visibleRuns(value: RichText, from: number, to: number): readonly Run[] {
  let seen = 0;
  return markSegments((text, marks, [start]): Run[] => {
    if (marks.del) return [];
    const [first, end] = [Math.max(0, from - seen), Math.min(text.length, to - seen)];
    seen += text.length;
    return first < end ? [{ p: start + first, text: text.slice(first, end), marks }] : [];
  }, value).flat();
}

function markedInsert(value: RichText, edit: TextInsert, isUndo: boolean): TextChange {
  // New text comes after the deleted text that stands at its place.
  const p = visibleRuns(value, edit.p, edit.p + 1)[0]?.p ?? value.t.length;
  const deletedFrom = (visibleRuns(value, edit.p - 1, edit.p)[0]?.p ?? -1) + 1;
  const isRestored = isUndo && value.t.slice(deletedFrom, p).startsWith(edit.i);
  if (!isRestored) return [{ ...edit, p, m: { ...edit.m, ins: true } }];
  return [
    { ...edit, p },
    { p: deletedFrom, d: edit.i },
  ];
}

function markedEdit(value: RichText, edit: TextEdit, isUndo: boolean): TextChange {
  if (isInsert(edit)) return markedInsert(value, edit, isUndo);
  const runs = visibleRuns(value, edit.p, edit.p + (isDelete(edit) ? edit.d.length : edit.l));
  // The last run first, so that the positions of the others hold.
  return runs.toReversed().map(({ p, text, marks }): TextEdit => {
    if (!isDelete(edit)) return { p, l: text.length, m: { ...edit.m, ins: true } };
    return marks.ins ? { p, d: text } : { p, l: text.length, m: { del: true } };
  });
}

/** What replaces a stretch comes before that goes, but stands behind it here, like all that is typed next. */
function deletionsFirst(change: TextChange): TextChange {
  const edits: TextEdit[] = [];
  for (const edit of change) {
    let [k, { p }] = [edits.length, edit];
    for (let last = edits[k - 1]; isDelete(edit) && last && isInsert(last); last = edits[--k - 1]) {
      if (last.p + last.i.length === p) p = last.p;
      // An undo puts the old text behind the one that goes.
      else if (p + edit.d.length === last.p) edits[k - 1] = { ...last, p };
      else break;
    }
    edits.splice(k, 0, { ...edit, p });
  }
  return edits;
}

/** The paragraph with the change shown as marks. In a paragraph that is new as a whole nothing is marked. */
function applyDiffTextChange(
  change: TextChange,
  field: Field | undefined,
  paragraph: Paragraph,
  isUndo = false,
): Paragraph {
  const value = fieldValue(paragraph, field);
  const changed = paragraph.ins
    ? applyTextChange(value, change)
    : deletionsFirst(change).reduce(
        (text, edit) => applyTextChange(text, markedEdit(text, edit, isUndo)),
        value,
      );
  return setIn(paragraph, fieldPath(field), changed);
}

type HoldsDiff = HoldsDocument & {
  readonly edit?: { readonly draft?: { readonly "tracking-base-id"?: unknown } | null } | null;
};

export type DiffOptions = {
  /** Where the state holds the marked document; the empty path for a state that is nothing else. */
  readonly "diff/base-path"?: Path;
  readonly report?: (report: {
    readonly "error-msg": "missing diff-p on state";
    readonly severity: "warning";
    readonly params: { readonly "base-p": string; readonly diff: unknown };
  }) => void;
};

/** What the operation does to the marked document. Removed and merged paragraphs stay there. */
function handleDiff(
  state: HoldsDiff,
  operation: DocumentOperation,
  { "diff/base-path": base = [":edit", ":diff"], report }: DiffOptions = {},
): readonly PathOperation[] {
  // Safe: what stands at the base path holds a document as the state does.
  const diff = (getIn(state, base) ?? {}) as HoldsDocument;
  const rooted = (steps: readonly PathOperation[]) =>
    steps.map((step) => ({ ...step, p: [...base, ...step.p] }));

  const insert = (p: OrderPath, after: unknown, paragraphs: readonly Paragraph[]) => {
    const ids = paragraphs.map(({ id }) => id);
    const standing = new Set(orderIds(diff, p));
    return rooted([
      // A paragraph that comes back by undo is still there and mustn't stand twice.
      ...ids.filter((id) => standing.has(id)).map((id) => ({ p, "remove-v": id })),
      { p, after: after ?? null, "insert-v": ids },
      ...paragraphs.map((paragraph) => ({
        p: paragraphPath(paragraph.id),
        set: { ...paragraph, ins: true },
      })),
    ]);
  };
  const changeText = (
    { "paragraph-id": id, field, change }: OperationParams[":change-content"],
    isUndo?: boolean,
  ) => {
    const [copy, own] = [paragraphById(diff, id), paragraphById(state, id)];
    if (!copy && !own?.ins) {
      const params = { "base-p": print(own ?? null), diff: { ...diff, document: undefined } };
      report?.({ "error-msg": "missing diff-p on state", severity: "warning", params });
    }
    const paragraph = copy ?? own;
    return paragraph
      ? rooted([{ p: paragraphPath(id), set: applyDiffTextChange(change, field, paragraph, isUndo) }])
      : [];
  };

  // What was new never was there for a reader, and only the main order shows what is gone.
  const remove = (p: OrderPath, paragraphs: readonly Paragraph[]) =>
    rooted(
      paragraphs.flatMap(({ id }): PathOperation[] => {
        const copy = paragraphById(diff, id);
        const stays = copy && !copy.ins && equal(p, mainOrder);
        return [stays ? { p: [...paragraphPath(id), ":del"], set: true } : { p, "remove-v": id }];
      }),
    );

  const [kind, params] = operation;
  switch (kind) {
    case ":change-content":
      return changeText(params, params["undo?"]);
    case ":insert-paragraphs-after":
      if (params["only-refs?"]) return rooted(toPathOperations(operation));
      return insert(opOrderPath(params), params["after-paragraph-id"], params.paragraphs);
    case ":remove-paragraphs-after":
      return remove(opOrderPath(params), params.paragraphs);
    case ":split":
      return [
        ...insert(opOrderPath({ path: params["order-path"] }), params["paragraph-id"], [params.paragraph]),
        ...changeText({ "paragraph-id": params["paragraph-id"], change: params.deletion }),
      ];
    case ":merge":
      return [
        ...changeText({ "paragraph-id": params["base-id"], change: params.insertion ?? [] }, params["undo?"]),
        ...remove(opOrderPath({ path: params["order-path"] }), [params.paragraph]),
      ];
    case ":paragraphs/move": {
      const moved = state.edit?.draft?.["tracking-base-id"] ? params["paragraph-ids"] : [];
      return [
        ...rooted(toPathOperations(operation)),
        ...moved.map((id) => ({ p: [":edit", ":moved"], add: id })),
      ];
    }
    case ":set-fields":
    case ":cards/add":
    case ":cards/remove":
      return rooted(toPathOperations(operation));
    default:
      return [];
  }
}

/** `handleDiff` for several operations; each sees the marked document that the one before has left. */
export function diffOps(
  state: HoldsDiff,
  operations: readonly DocumentOperation[],
  options?: DiffOptions,
): readonly PathOperation[] {
  let current = state;
  return operations.flatMap((operation) => {
    const steps = handleDiff(current, operation, options);
    current = applyPathOperations(current, steps);
    return steps;
  });
}
