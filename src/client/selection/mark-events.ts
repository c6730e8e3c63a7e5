import type { Effects } from "@client/core/loop/effects";
import { type Events, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isMultiParagraphSelection, isTrackingChanges } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import { colorName } from "@client/editing/format-events";
import { impliedMarks } from "@client/editing/format-state";
import { kindChangeOps } from "@client/editing/paragraphs/kind-events";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import { type SelectedPart, touchedParts } from "@client/richtext/selected-paragraphs";
import { InvariantError, type Keyword, lookup } from "@model/data";
import { effectiveFormat, paragraphFormat } from "@model/document/document-format";
import { listKinds } from "@model/document/element-kinds";
import { MOST_INDENT } from "@model/document/keys/paragraph-keys";
import { orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, fieldValue, isRecordKind } from "@model/document/paragraph-text";
import { type Field, type Marks, markSegments } from "@model/document/rich-text";
import { formatFieldOps, paragraphPath } from "@model/operations/applying/document-operations";
import { exactMarkChange } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { newestFirst } from "@model/snapshots/snapshots";
import { intactParts, wholePart } from "./span";

const styles = ["b", "i", "u", "s", "upper-case"] as const;
type Switch = (typeof styles)[number] | "forcemark";

const marksByName = new Map<Keyword, Switch>([
  [":bold?", "b"],
  [":italic?", "i"],
  [":underline?", "u"],
  [":strike?", "s"],
  [":upper-case", "upper-case"],
  [":forcemark", "forcemark"],
]);

const holdsText = ([{ kind }, start, end]: SelectedPart) => kind !== ":dual" && start < end;

function carries(state: State, [paragraph, start, end]: SelectedPart, key: Switch, field?: Field): boolean {
  if (impliedMarks(state, paragraph)[key]) return true;
  const lacks = (_: string, marks: Marks, [from, to]: readonly [number, number]) =>
    from < end && to > start && !marks[key];
  return !markSegments(lacks, fieldValue(paragraph, field)).includes(true);
}

/** The two ends decide; what lies between them only when neither holds text. */
function isOn(state: State, parts: readonly SelectedPart[], key: Switch, field?: Field): boolean {
  const ends = [...parts.slice(0, 1), ...parts.slice(-1)].filter(holdsText);
  const deciding = ends.length > 0 ? ends : parts.filter(holdsText);
  return deciding.length > 0 && deciding.every((part) => carries(state, part, key, field));
}

/** The styles that a toggle would take away from the selection. */
export function selectionFormats(state: State): Marks {
  const parts = touchedParts(state);
  return Object.fromEntries(styles.filter((key) => isOn(state, parts, key)).map((key) => [key, true]));
}

function markOps(part: SelectedPart, m: Marks, field?: Field): readonly DocumentOperation[] {
  const [paragraph, p, end] = part;
  const change = exactMarkChange(fieldValue(paragraph, field), { p, l: end - p, m });
  return change.length > 0 ? [[":change-content", { "paragraph-id": paragraph.id, field, change }]] : [];
}

/** What the kind implies can only be taken away once it is a mark of the text. */
function removalOps(state: State, part: SelectedPart, key: Switch, field?: Field) {
  const [paragraph, p, end] = part;
  const m = { [key]: null };
  const format = paragraphFormat(effectiveFormat(state), paragraph);
  const laid = impliedMarks(state, paragraph)[key] && formatFieldOps(paragraph, field, format);
  if (!laid) return markOps(part, m, field);
  const change = [{ p, l: end - p, m }];
  return [...laid.ops, [":change-content", { "paragraph-id": paragraph.id, field, change }] as const];
}

const revising = (state: State, parts: readonly SelectedPart[], field?: Field): Effects => ({
  "document-ops": parts.flatMap((part) => [
    ...markOps(part, { forcemark: state.edit?.["mark-author"] ?? "owner", "un-changemark": null }, field),
    ...(part[0]["un-marked?"] ? [setFieldsOp(part[0], [":un-marked?", null])] : []),
  ]),
  "apply-ops": parts.map(([{ id }]) => setAt([...paragraphPath(id), ":edited?"], true)),
});

function toggling(state: State, all: readonly SelectedPart[], request: Events[":selection/toggle-mark"]) {
  const { field, mark } = request;
  const parts = all.filter(holdsText);
  const laying = (m: Marks): Effects => ({
    "document-ops": parts.flatMap((part) => markOps(part, m, field)),
  });
  if ("highlight" in request) return laying({ highlight: colorName(request.highlight) });
  if ("text-color" in request) return laying({ "text-color": colorName(request["text-color"]) });
  const key = mark && marksByName.get(mark);
  if (!key) throw new InvariantError(`No matching clause: ${mark}`);
  if (isOn(state, all, key, field))
    return { "document-ops": parts.flatMap((part) => removalOps(state, part, key, field)) };
  return key === "forcemark" ? revising(state, parts, field) : laying({ [key]: true });
}

handle(":selection/toggle-mark", ({ state }, request) => {
  const ids = request["paragraph-ids"];
  const parts = ids ? orderParagraphs(state, null, ids).map(wholePart) : intactParts(state);
  const effects = parts && toggling(state, parts, request);
  if (!effects?.["document-ops"]?.length) return;
  return mergeEffects(effects, { "dispatch-after": [event(":selection/settled")] });
});

handle(":selection/set-kind", ({ state }, { kind }) => {
  const { "anchor-id": anchor, "head-id": head, "order-path": path } = state.edit?.selection ?? {};
  if (!anchor || !head || !path || kind === ":image") return;
  const touched = (intactParts(state) ?? []).filter(
    ([paragraph, start, end]) =>
      isJoinable(paragraph) && !isRecordKind(paragraph) && (start < end || fieldTextLength(paragraph) === 0),
  );
  const operations = touched.flatMap(([paragraph]) => kindChangeOps(paragraph, kind));
  return {
    "document-ops": operations.length > 0 ? operations : undefined,
    "apply-ops": [setAt([":edit", ":element-mode"], {})],
  };
});

handle(":selection/indent", ({ state }, { by }) => {
  const focused = isMultiParagraphSelection(state) ? undefined : paragraphById(state, focusedId(state));
  const parts = focused ? [wholePart(focused)] : (intactParts(state) ?? []);
  const operations = parts.flatMap(([paragraph, start, end]) => {
    const { kind, "indent-level": from = 0 } = paragraph;
    const level = Math.min(MOST_INDENT, Math.max(0, from + by));
    const isTouched = start < end || fieldTextLength(paragraph) === 0;
    return listKinds.has(kind) && isTouched && level !== from
      ? [setFieldsOp(paragraph, [":indent-level", level])]
      : [];
  });
  return operations.length > 0 ? { "document-ops": operations } : undefined;
});

// Revision marks

type Stretch = Events[":selection/mark-revised"];

function selectedStretch(state: State, given: Stretch = {}) {
  const paragraph = paragraphById(state, given["paragraph-id"] ?? focusedId(state));
  const { tfm } = state.edit ?? {};
  const { offset = 0, length = 0 } = tfm?.["paragraph-id"] === paragraph?.id ? (tfm ?? {}) : given;
  return paragraph && { paragraph, offset, length };
}

const partOf = (paragraph: Paragraph, offset: number, length: number): SelectedPart =>
  length > 0 ? [paragraph, offset, offset + length] : wholePart(paragraph);

function newestNamedSnapshot({ snapshots, edit }: State) {
  const all = newestFirst(lookup(snapshots?.drafts, edit?.draft?.id ?? "")?.["by-id"]);
  return all.find(({ description }) => description && description !== "Blank screenplay");
}

handle(":selection/mark-revised", ({ state }, given) => {
  const { topic } = state;
  const stretch = selectedStretch(state, given);
  if (topic?.[0] !== ":drafts" || !stretch) return;
  const { paragraph, offset, length } = stretch;
  if (isTrackingChanges(state)) {
    if (isMultiParagraphSelection(state))
      return { dispatch: [event(":selection/toggle-mark", { mark: ":forcemark" })] };
    const part = partOf(paragraph, offset, length);
    const refocus = event(":focus/set", { "paragraph-id": paragraph.id, offset, length });
    return holdsText(part) ? { ...revising(state, [part]), "dispatch-after": [refocus] } : undefined;
  }
  // Marks show against an earlier version, which has to be there first.
  const again = event(":selection/mark-revised", { "paragraph-id": paragraph.id, offset, length });
  const base = newestNamedSnapshot(state);
  if (base) {
    const events = [again, event(":focus/set", { "paragraph-id": paragraph.id, offset })];
    return {
      dispatch: [
        event(":revisions/when-tracking", { events }),
        event(":drafts/set-tracking-base", { "draft-id": topic[1], "snapshot-id": base.id }),
      ],
    };
  }
  if (length === 0) return;
  return {
    dispatch: [event(":snapshots/prepare-adding", { description: "First Version", then: again })],
  };
});

const hidden: Marks = { "un-changemark": true, forcemark: null };

handle(":selection/hide-marks", ({ state }) => {
  const { paragraph, offset = 0, length = 0 } = selectedStretch(state) ?? {};
  if (!paragraph || length === 0) return;
  return { "document-ops": markOps(partOf(paragraph, offset, length), hidden) };
});

handle(":selection/hide-all-marks", ({ state }) => {
  const focused = selectedStretch(state)?.paragraph;
  const paragraphs = intactParts(state)?.map(([paragraph]) => paragraph) ?? (focused ? [focused] : []);
  return {
    "document-ops": paragraphs.flatMap((paragraph) => [
      ...markOps(wholePart(paragraph), hidden),
      setFieldsOp(paragraph, [":un-marked?", true]),
    ]),
  };
});
