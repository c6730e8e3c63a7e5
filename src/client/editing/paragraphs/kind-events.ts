import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isProductionModeOpen } from "@client/core/state/production-modes";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { isSeen } from "@client/ui/seen";
import { getIn, indexOfId, type Keyword, lookup, ValueSet } from "@model/data";
import { listKinds, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { isRecordKind } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { isSpoken } from "@model/files/import/spoken-dashes";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { applyTextChange, deletionOf, isInsert } from "@model/operations/text/text-change";
import type { DocumentOperation, OperationParams, TextChange } from "@model/operations/types";
import { caretEffects, focusedId, neighbourOf } from "../focus/focus-ops";
import { offsetAfter, rangeIn } from "../focus/text-place";
import { completionOps } from "./autocompleter";
import { isPlumetta, kindChoices } from "./kind-choices";
import { fieldsBefore } from "./parting";
import { hasColumns } from "./remove-events";
import { setFieldsOp } from "./set-fields-op";

/** In paragraphs. */
const DIALOGUE_REACH = 20;

export function hasSkill(state: State, skill: Keyword | readonly Keyword[]): boolean {
  const acquired = getIn(state, [":current-account", ":settings", ":skills", ":acquired"]);
  return acquired instanceof ValueSet && acquired.has(skill);
}

/** A parenthetical gets its brackets with its kind and loses them with it. */
function bracketChange(content: RichText, from: Keyword, to: Keyword): TextChange {
  const { t } = content;
  const [opens, closes] = [t.startsWith("("), t.endsWith(")")];
  if (to === ":parens" && !opens && !closes)
    return [
      { p: t.length, i: ")" },
      { p: 0, i: "(" },
    ];
  if (from === ":parens" && opens && closes)
    return [...deletionOf(content, t.length - 1), ...deletionOf(content, 0, 1)];
  return [];
}

/** The closing bracket stays behind what others type at the end meanwhile, as text does that a merge has brought there. */
function contentOps(id: ParagraphId, change: TextChange): readonly DocumentOperation[] {
  const closing = change.findIndex((edit) => isInsert(edit) && edit.i === ")");
  const at = closing < 0 ? change.length : closing;
  const parts: readonly OperationParams[":change-content"][] = [
    { "paragraph-id": id, change: change.slice(0, at) },
    { "paragraph-id": id, change: change.slice(at, at + 1), "merged-from": [id] },
    { "paragraph-id": id, change: change.slice(at + 1) },
  ];
  return parts.filter((part) => part.change.length > 0).map((part) => [":change-content", part]);
}

/** What follows from the kind for fields other than the content. */
function otherFieldOps(paragraph: Paragraph, kind: Keyword): readonly DocumentOperation[] {
  const operations: DocumentOperation[] = [];
  if (hasColumns(kind) !== hasColumns(paragraph.kind))
    operations.push(setFieldsOp(paragraph, [":right-content", hasColumns(kind) ? emptyRichText : null]));
  if (paragraph["indent-level"] && !listKinds.has(kind))
    operations.push(setFieldsOp(paragraph, [":indent-level", null]));
  if (paragraph.kind === ":character" && getIn(paragraph, [":table-read-voice"]))
    operations.push(setFieldsOp(paragraph, [":table-read-voice", null]));
  return operations;
}

/** A new heading gets the card of the line right below, which the writer's deletion of another has given to that. */
function beatOps(state: State, paragraph: Paragraph, kind: Keyword): readonly DocumentOperation[] {
  const below = neighbourOf(state, null, paragraph.id, ":down");
  const beat = below?.["beat-id"];
  const [isHeading, ...plain] = [kind, paragraph.kind, below?.kind].map(
    (each) => reachOf(each) >= SCENE_REACH,
  );
  if (!beat || paragraph["beat-id"] || !isHeading || plain.includes(true)) return [];
  const givesBeat = ([cause, params]: DocumentOperation) =>
    cause === ":set-fields" && params["paragraph-id"] === below.id && lookup(params.to, ":beat-id") === beat;
  const isInherited = state.edit?.history?.undos?.some(
    ({ change }) => change.some(givesBeat) && change.some(([cause]) => cause === ":remove-paragraphs-after"),
  );
  if (!isInherited) return [];
  // In a document its name went with the deleted heading, unless somebody has called it otherwise since.
  const card = paragraphById(state, beat);
  const isNameGone = isPlumetta(state) && card?.title?.t && card.title.t === card["heading-name"];
  const change = isNameGone ? deletionOf(card.title, 0) : [];
  return [
    setFieldsOp(below, [":beat-id", null]),
    setFieldsOp(paragraph, [":beat-id", beat]),
    ...doneEverywhere(
      change.length > 0 ? [[":change-content", { "paragraph-id": beat, field: ":title", change }]] : [],
    ),
  ];
}

/** A heading that was removed and is made anew has again what it had. */
function fieldOps(state: State, paragraph: Paragraph, kind: Keyword): readonly DocumentOperation[] {
  const fields = kind === ":scene" ? fieldsBefore(state, paragraph) : [];
  return fields.length > 0 ? [setFieldsOp(paragraph, ...fields)] : [];
}

/** A line of text that may be changed now. */
export const isOpenLine = (state: State, paragraph: Paragraph | undefined): paragraph is Paragraph =>
  paragraph !== undefined && !isRecordKind(paragraph) && !isProductionModeOpen(state);

/** Two speeches side by side have more text than any other kind can show: they are broken apart instead. */
const keepsKind = (state: State, paragraph: Paragraph): boolean =>
  Boolean(getIn(paragraph, [":del"])) ||
  paragraph.kind === ":dual" ||
  Boolean(state.document?.cards?.has(paragraph.id));

/** For a paragraph of one text that has no caret. */
export function kindChangeOps(paragraph: Paragraph, kind: Keyword): readonly DocumentOperation[] {
  if (kind === paragraph.kind) return [];
  const change = bracketChange(paragraph.content ?? emptyRichText, paragraph.kind, kind);
  return [
    setFieldsOp(paragraph, [":kind", kind]),
    ...contentOps(paragraph.id, change),
    ...otherFieldOps(paragraph, kind),
  ];
}

/** Where somebody has just spoken with a dash, the next dash begins an answer and no list. */
function isAnswer(state: State, id: ParagraphId): boolean {
  const ids = orderIds(state, null);
  const index = indexOfId(ids, id);
  const dashed = ids
    .slice(Math.max(0, index - DIALOGUE_REACH), Math.max(0, index))
    .map((each) => paragraphById(state, each))
    .findLast((each) => each?.kind === ":list" || isSpoken(each?.content?.t ?? ""));
  return dashed !== undefined && dashed.kind !== ":list";
}

handle(":paragraphs/set-kind", ({ state, now }, payload) => {
  const { "paragraph-id": id, kind } = payload;
  const paragraph = paragraphById(state, id);
  if (!isOpenLine(state, paragraph) || keepsKind(state, paragraph)) return;
  if (payload["typed-text"] === "- " && isAnswer(state, id)) return;
  const { kind: oldKind, content = emptyRichText } = paragraph;
  const isChanged = kind !== oldKind;

  const typed = payload["typed-text"] ?? (payload["clear?"] ? content.t : "");
  const clears = isChanged && content.t.startsWith(typed) && (payload["force-clear?"] || !content.ms?.length);
  const clearing = clears ? deletionOf(content, 0, typed.length) : [];
  const cleared = applyTextChange(content, clearing);
  const brackets = isChanged ? bracketChange(cleared, oldKind, kind) : [];
  const bracketed = applyTextChange(cleared, brackets);
  const rightText = hasColumns(oldKind) && !hasColumns(kind) ? paragraph["right-content"]?.t : undefined;
  const change = [...clearing, ...brackets, ...(rightText ? [{ p: bracketed.t.length, i: rightText }] : [])];
  const text = bracketed.t + (rightText ?? "");

  const asked = payload["focus-offset"] ?? rangeIn(state, id)?.[0];
  const before = offsetAfter(typeof asked === "number" ? asked : content.t.length, clearing, false);
  const shift = brackets.length === 0 ? 0 : kind === ":parens" ? 1 : -1;
  const offset = Math.max(0, Math.min(text.length, before + shift));

  const skill = [":tabbed", oldKind] as const;
  // On touch screens two spaces, which go with the change, do what Tab does.
  const learns =
    (payload["tabbed?"] || payload["clear?"]) &&
    (oldKind === ":action" || oldKind === ":character") &&
    !hasSkill(state, skill);
  return mergeEffects(
    isChanged
      ? {
          "document-ops": [
            setFieldsOp(paragraph, [":kind", kind]),
            ...contentOps(id, change),
            ...otherFieldOps(paragraph, kind),
            ...beatOps(state, paragraph, kind),
            ...fieldOps(state, paragraph, kind),
          ],
        }
      : undefined,
    caretEffects(state, null, id, { offset }),
    {
      "apply-ops": [
        ...(isChanged && listKinds.has(kind) && state.edit?.analysis
          ? [setAt([":edit", ":analysis", ":paragraphs", id, ":list-order"], 1)]
          : []),
        setAt([":edit", ":last-typed-at"], now),
        setAt([":edit", ":element-mode"], {}),
        ...completionOps(state, { ...paragraph, kind }, text),
      ],
      dispatch: [
        event(":focus/expand-hover", false),
        ...eventList(
          learns && event(":skills/acquire", { "skill-id": skill }),
          learns && !isSeen(state, skill) && event(":ui/mark-seen", { item: skill }),
        ),
      ],
    },
  );
});

handle(":paragraphs/set-kind-num", ({ state }, payload) => {
  const { "use-focus?": usesFocus } = payload;
  const paragraph = paragraphById(state, usesFocus ? focusedId(state) : payload["paragraph-id"]);
  const isInNote = usesFocus && state.edit?.tfm?.focus === ":note";
  const kind = kindChoices(state, isInNote).find((choice) =>
    "kind" in payload ? choice.kind === payload.kind : choice.num === payload["kind-num"],
  )?.kind;
  if (usesFocus && kind && kind !== ":image" && state.edit?.selection?.["macro?"])
    return { dispatch: [event(":selection/set-kind", { kind })] };
  if (!isOpenLine(state, paragraph) || !kind || kind === paragraph.kind) return;
  // A picture comes with its file.
  if (kind === ":image") return { dispatch: [event(":images/add")] };
  return { dispatch: [event(":paragraphs/set-kind", { "paragraph-id": paragraph.id, kind })] };
});

handle(":paragraphs/toggle-action-character", ({ state }, { "paragraph-id": id }) => {
  const kind = paragraphById(state, id)?.kind;
  const isEither = kind === ":action" || kind === ":character";
  return {
    dispatch: eventList(isEither && event(":skills/acquire", { "skill-id": [":kind-toggle", kind] })),
    "dispatch-after": [
      event(":paragraphs/set-kind", {
        "paragraph-id": id,
        kind: kind === ":action" ? ":character" : ":action",
      }),
    ],
  };
});
