import type { Effects } from "@client/core/loop/effects";
import { type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isChannelConnected } from "@client/core/state/accessors";
import { isProductionModeOpen } from "@client/core/state/production-modes";
import type { State } from "@client/core/state/state";
import { endStepOps } from "@client/core/state/undo-steps";
import { currentOrder, fieldFor, focusedId, neighbourOf, takesCaret } from "@client/editing/focus/focus-ops";
import { rangeIn } from "@client/editing/focus/text-place";
import { movedMarkOps, releaseBeatOps } from "@client/editing/paragraphs/insert-events";
import { defaultKind, kindsOffered } from "@client/editing/paragraphs/kind-choices";
import { partedAgain } from "@client/editing/paragraphs/parting";
import { hasColumns, isJoinable, isPlannedScene } from "@client/editing/paragraphs/remove-events";
import { isWhole, selectedParts } from "@client/richtext/selected-paragraphs";
import { replacing, runsBeside, withTitle } from "@client/selection/replaced-lines";
import { caretAfterEdit } from "@client/selection/span";
import { alternatesOps } from "@model/alternates/alternates";
import { equal, getIn, type Keyword } from "@model/data";
import { takesPictures } from "@model/document/containers";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import { type OrderPath, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, fieldValue, isSameField, withoutLockedPage } from "@model/document/paragraph-text";
import {
  emptyRichText,
  type Field,
  layMarks,
  type ParagraphId,
  type RichText,
  stripRevisionMarks,
} from "@model/document/rich-text";
import { plainParagraphs } from "@model/files/import/plain-text";
import { withoutRows } from "@model/files/import/wrapped-lines";
import { markdownToParagraphs, type ReadParagraph } from "@model/files/markdown-reader";
import { withoutEvenGaps } from "@model/files/screenplay-lines";
import { footnotesIn } from "@model/notes/footnotes";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { patch } from "@model/operations/pairs/restored-pairs";
import { deletionOf } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { movingTo } from "@model/operations/undoing/undo";
import type { Operations } from "@model/outline/beat-ops";
import { withBelongings } from "./belongings";
import { checkedParagraphs } from "./checked-paragraphs";
import { type Copied, comingBack, isAway, isOfCopied, recalling } from "./copied";
import { cutParagraphs } from "./cut-paragraphs";
import {
  joiningNext,
  markdownFootnotes,
  missingFootnoteOps,
  newFootnoteIds,
  takesFootnotes,
  withNewIds,
} from "./footnotes";
import { formattedLine, hasPicture, htmlToParagraphs } from "./html-reader";
import { placeQuotations } from "./quotations";

declare module "@client/core/loop/events" {
  interface Events {
    /** Pastes paragraphs into a field, or with `document-paste?` over a selection of several. */
    ":paste": {
      /** As they were found under the application's own type, unchecked. */
      readonly paragraphs?: readonly unknown[];
      readonly topic?: unknown;
      /** Those of the text, unchecked. */
      readonly footnotes?: unknown;
      readonly text?: string;
      readonly html?: string;
      /** Of the paragraph from which the text was copied. */
      readonly kind?: Keyword;
      readonly "paragraph-id"?: ParagraphId;
      readonly field?: Field;
      readonly "order-path"?: OrderPath;
      readonly selection?: { readonly offset: number; readonly length: number };
      readonly "document-paste?"?: boolean;
      /** Other windows' copies have been looked through for it. */
      readonly "recalled?"?: boolean;
      /** The paragraphs are back from storing their pictures. */
      readonly "uploaded?"?: boolean;
    };
    /** Before and after a text is pasted into a line: it is undone apart from what is typed around it. */
    ":clipboard/end-step": null;
    /** An empty paragraph has got text that was copied from one of this kind. */
    ":clipboard/take-kind": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly kind: Keyword;
    };
  }
}

type Paste = Events[":paste"];

/** A kind that the place doesn't offer becomes its plain one; texts side by side then follow each other. */
function fitted(
  paragraph: ReadParagraph,
  offered: ReadonlySet<Keyword>,
  plain: Keyword,
): readonly ReadParagraph[] {
  const { character, content, "right-character": rightCue, "right-content": right, ...rest } = paragraph;
  if (offered.has(paragraph.kind)) {
    const sides =
      paragraph.kind === ":dual"
        ? ["character", "right-character", "right-content"]
        : hasColumns(paragraph.kind)
          ? ["right-content"]
          : [];
    return [{ ...Object.fromEntries(sides.map((key) => [key, emptyRichText])), ...paragraph }];
  }
  const oneLine = (text: RichText) => ({ ...text, t: text.t.replaceAll("\n", " ") });
  const [first, ...more] = [character, content, rightCue, right].flatMap((text) =>
    text?.t ? [oneLine(text)] : [],
  );
  if (!first && paragraph.kind === ":image") return [];
  const { "indent-level": _, "scene-number": _number, ...kept } = rest;
  return [
    { ...kept, kind: plain, content: first ?? emptyRichText },
    ...more.map((text) => newParagraph(plain, { content: text })),
  ];
}

/** Whether only its kind changes, so that others can go on in it. */
const keepsText = ({ content }: Paragraph, [first, ...more]: readonly ReadParagraph[]): boolean =>
  more.length === 0 && (first?.content?.t ?? "") === (content?.t ?? "");

/** Marks that tie a text to this draft. */
const draftMarks = ["comment", "tag", "container-ref", "production-tagging", "fact-id", "color"];

/** What another application has copied. */
function foreignParagraphs(
  { html, text = "" }: Paste,
  plain: Keyword,
  withFootnotes: boolean,
): readonly ReadParagraph[] {
  const fromHtml = html && plain === ":general" ? htmlToParagraphs(html, withFootnotes) : [];
  const typed = text.replace(/^\s*\n/, "");
  // A script is written in lines.
  const fromText = () =>
    plain === ":general"
      ? plainParagraphs(typed)
      : withoutRows(markdownToParagraphs(withoutEvenGaps(typed.split("\n")).join("\n"), plain));
  const read = fromHtml.length > 0 ? fromHtml : fromText();
  return withFootnotes ? markdownFootnotes(read) : read;
}

/** What the paste is of, when a window of this browser has copied that. */
function recordOf(state: State, paste: Paste): Copied | undefined {
  const copied = state.edit?.clipboard;
  return !paste["uploaded?"] && isOfCopied(state, copied, paste) ? copied : undefined;
}

function newParagraphs(state: State, given: readonly unknown[], recorded?: readonly Paragraph[]) {
  const author = state["current-account"]?.id;
  // A scene's number is its own, and stays with it unless it was cut.
  const keepsNumber = (index: number) => !recorded || isAway(state, recorded[index]?.id);
  return checkedParagraphs(state, given, recorded && draftMarks).map((paragraph, index): ReadParagraph => {
    const { "scene-number": number, "__image-src": source, content = emptyRichText, ...rest } = paragraph;
    return {
      ...rest,
      content: author ? layMarks(content, [0, content.t.length], { "pasted-by": author }) : content,
      ...(number && keepsNumber(index) && { "scene-number": number }),
      ...(source && (isChannelConnected(state) ? { "__image-src": source } : { "source-url": source })),
    };
  });
}

/** Where a part of a line has stayed, that has the alternates. */
function withOwnAlternates(state: State, line: Paragraph): Paragraph {
  const isOwn = (id: ParagraphId) => (paragraphById(state, id)?.["parent-id"] ?? line.id) === line.id;
  return line.alts?.every(isOwn) === false ? { ...line, alts: line.alts.filter(isOwn) } : line;
}

/** What is pasted, in kinds that the place takes. */
function pastedInto(state: State, path: OrderPath, paste: Paste, record: Copied | undefined) {
  // What this window has copied.
  const recorded = record && equal(record.topic, state.topic) ? record.paragraphs : undefined;
  const plain = defaultKind(state, path);
  const own = record?.paragraphs ?? paste.paragraphs;
  const foreign = own ? [] : foreignParagraphs(paste, plain, takesFootnotes(state, path));
  const offered = kindsOffered(state, path);
  const isSameOrder = equal(path, state.edit?.clipboard?.["order-path"]);
  const staySame =
    isSameOrder ||
    recorded?.every((each) => each.kind !== ":citation" && keepsText(each, fitted(each, offered, plain)));
  // They were cut, and come as what they are by now.
  const returning =
    recorded && staySame && !paste["document-paste?"] ? cutParagraphs(state, recorded) : undefined;
  const isMoved = ({ id }: Paragraph) =>
    returning ? returning.cut.has(id) : !state.edit?.clipboard?.["elsewhere?"] && !paragraphById(state, id);
  const moved = new Set(recorded?.filter(isMoved).map(({ id }) => id));
  // Without formatting the clipboard brings none, but what this window has copied has some.
  const found =
    paste.footnotes ??
    (recorded ? footnotesIn(state, recorded) : foreign.filter(({ kind }) => kind === ":footnote"));
  const newIds = newFootnoteIds(state, path, returning ? [] : found);
  const footnotes = withNewIds(found, newIds);
  const footnoteOps = missingFootnoteOps(state, footnotes);
  const copied = own?.map((paragraph) => withNewIds(paragraph, newIds));
  const withFootnotes = applyDocumentOperations(state, footnoteOps);
  const given = recorded
    ? recorded.flatMap((each, index) =>
        moved.has(each.id)
          ? withoutLockedPage(returning ? each : withOwnAlternates(state, each))
          : newParagraphs(withFootnotes, copied!.slice(index, index + 1), [each]),
      )
    : newParagraphs(withFootnotes, copied ?? foreign.filter(({ kind }) => kind !== ":footnote"));
  const whole = withBelongings(withFootnotes, record, given, recorded && draftMarks);
  // What stood in the script can stand there again, whatever its kind.
  const paragraphs: readonly ReadParagraph[] = whole.paragraphs.flatMap((each) =>
    each.kind === ":citation" || (isSameOrder && moved.has(each.id)) || (returning && offered.has(each.kind))
      ? [each]
      : fitted(each, offered, plain),
  );
  const isMove = moved.size > 0;
  // Where a whole text was cut one line is left, which is no title that somebody has made.
  const fillsOrder = moved.size > 1 && orderIds(state, path).length === 1;
  return { ...whole, paragraphs, footnotes, footnoteOps, recorded, returning, isMove, fillsOrder };
}

type Pasted = ReturnType<typeof pastedInto>;

const bringsCard = (lines: readonly Paragraph[], { "beat-id": card }: Paragraph): boolean =>
  lines.some((each) => each["beat-id"] === card);

/** Where lines land that are pasted over such a part of a line's text. It may be empty, or all of it. */
function landingOf(
  state: State,
  line: Paragraph,
  [start, end]: readonly [number, number],
  lines: readonly Paragraph[],
  { returning, fillsOrder }: Pasted,
): ":above" | ":below" | ":between" | ":instead" {
  const size = fieldTextLength(line);
  if (start > 0) return end < size ? ":between" : ":below";
  if (end < size) return ":above";
  const first = lines[0]!;
  const isScene = reachOf(first.kind) >= SCENE_REACH && !first["beat-id"];
  // A title gives its place to another one, a planned scene to what has its card or to a heading without any.
  const stays =
    line.kind === ":title"
      ? first.kind !== ":title" && !fillsOrder
      : size === 0 && isPlannedScene(line) && !isScene && !bringsCard(lines, line);
  if (!stays) return line.alts?.length ? ":above" : ":instead";
  if (!returning) return ":below";
  // What was cut from above it comes back there.
  const order = orderIds(applyDocumentOperations(state, returning.operations), returning.path);
  return order.indexOf(returning.ids[0]!) < order.indexOf(line.id) ? ":above" : ":below";
}

/** Parts a line for what comes between its halves. */
function partingOps(
  state: State,
  path: OrderPath,
  line: Paragraph,
  [start, end]: readonly [number, number],
  lines: readonly Paragraph[],
): Operations {
  const [next, parted] = (start === end && partedAgain(state, path, line, start)) || [];
  if (parted && !lines.some(({ id }) => id === next)) return parted;
  const { "indent-level": level, "formatted?": isFormatted } = line;
  const [kind, split] = splitParagraphOp(path, line, end, {
    ...(level && { "indent-level": level }),
    ...(isFormatted && { "formatted?": true }),
  });
  const tail = { ...split.paragraph, content: stripRevisionMarks(fieldValue(split.paragraph)) };
  return [[kind, { ...split, paragraph: tail }]];
}

function intoField({ state, text }: HandlerContext, paste: Paste, path: OrderPath, pasted: Pasted): Effects {
  const target = paragraphById(state, paste["paragraph-id"] ?? focusedId(state));
  if (!target) return {}; // a co-writer was faster
  if (target.kind === ":dual") {
    const message = text("paste/into-dual", "Cannot paste into dual");
    return { dispatch: [event(":notifications/show", { kind: ":warn", "report?": true, message })] };
  }
  const { id } = target;
  const { field, selection: { offset = 0, length = 0 } = {} } = paste;
  const { paragraphs: all, recorded, returning, isMove, fillsOrder } = pasted;
  const content = fieldValue(target, field);
  const size = content.t.length;
  // While pictures were stored a co-writer may have typed; the recorded caret has followed that.
  const range = (paste["uploaded?"] && rangeIn(state, id, field)) || [
    Math.min(size, offset),
    Math.min(size, offset + length),
  ];
  const [start, end] = range;
  // An empty line up to which was cut or copied is the last one itself.
  const isLast = size === 0 && all.length > 1 && recorded?.at(-1)?.id === id && !all.at(-1)?.content?.t;
  const given = isLast ? all.slice(0, -1) : all;
  const lines = start === 0 && end === size && !fillsOrder ? withTitle(given, target) : given;
  const isText = isJoinable(target) && isSameField(field, ":content");
  const landing = !isText ? ":below" : isLast ? ":above" : landingOf(state, target, range, lines, pasted);
  const isReplaced = landing === ":instead";
  const above = { path, "after-paragraph-id": neighbourOf(state, path, id, ":up")?.id ?? null };
  const replaced = isReplaced && !isMove ? replacing(state, above, [target], lines, false) : undefined;
  // The line is one of them, perhaps in other words.
  if (replaced?.gone.length === 0)
    return mergeEffects(
      { "document-ops": replaced.operations },
      caretAfterEdit(state, path, replaced.lines.at(-1)!.id, { offset: ":end" }),
    );
  const card = isReplaced && !bringsCard(lines, target) && target["beat-id"];
  const isAtTop = (landing === ":above" || isReplaced) && above["after-paragraph-id"] === null;
  const coming = lines.map((each, index) => ({
    ...each,
    ...(each.kind === ":title" && !isMove && !(isAtTop && index === 0) && { kind: ":heading-1" as const }),
    ...(card && index === 0 && !each["beat-id"] && { "beat-id": card }),
  }));
  const deletion = isReplaced ? [] : deletionOf(content, start, end);
  // What takes the place of a paragraph follows it: what was removed above that may come back.
  const place = landing === ":above" ? above : { path, "after-paragraph-id": id };
  const cut = returning?.cut ?? new Map<ParagraphId, Paragraph>();
  const how = { "paste?": true, ...(isMove && !returning && { "cut?": true }) };
  const operations: readonly (DocumentOperation | false)[] = [
    ...(returning?.operations ?? []),
    ...(landing === ":between" ? partingOps(state, path, target, range, lines) : []),
    deletion.length > 0 && [":change-content", { "paragraph-id": id, field, change: deletion }],
    ...(returning ? movingTo(returning, path, place["after-paragraph-id"]) : []),
    ...coming.flatMap((each) => (cut.has(each.id) ? patch(cut.get(each.id)!, each) : [])),
    ...runsBeside(place, coming, cut).map((run) => [":insert-paragraphs-after", { ...run, ...how }] as const),
    // After the insertion, so that the order is never empty.
    isReplaced && [":remove-paragraphs-after", { ...above, paragraphs: [target] }],
    ...releaseBeatOps(state, coming).filter(
      ([, params]) => !isReplaced || getIn(params, [":paragraph-id"]) !== id,
    ),
  ];
  const last = isLast ? target : coming.at(-1)!;
  return mergeEffects(
    {
      "document-ops": operations.filter((operation) => operation !== false),
      "apply-ops": isMove ? movedMarkOps(state, coming) : [],
    },
    caretAfterEdit(state, path, last.id, { field: fieldFor(last, undefined, ":up"), offset: ":end" }),
  );
}

function refusedPlace(path: OrderPath): string | undefined {
  const last = path.at(-1);
  return last === ":alts"
    ? "alts"
    : last === ":footnotes" || last === ":footnote-order"
      ? "footnotes"
      : undefined;
}

function pasting(context: HandlerContext, paste: Paste): Effects | undefined {
  const { state } = context;
  const { "order-path": path = currentOrder(state), "document-paste?": isOverSelection, text = "" } = paste;
  const record = recordOf(state, paste);
  const plain = defaultKind(state, path);
  const isLine =
    !text.trim().includes("\n") && !(plain === ":general" && takesPictures(path) && hasPicture(paste.html));
  if (isOverSelection && !record && !paste.paragraphs && isLine) {
    const isForeign = plain === ":general" && !paste.kind;
    const [line, marks] = formattedLine(isForeign ? paste.html : undefined, text);
    // With its marks it takes the place of whole paragraphs. What is left of others would come apart.
    if (marks.length === 0 || !selectedParts(state).every(isWhole)) {
      const typed = line.replace(/[\r\n]/g, "");
      const typing = event(":selection/delete", { direction: ":down", kind: paste.kind, typed });
      return typed === "" ? undefined : { "dispatch-after": [typing] };
    }
  }
  const refused = refusedPlace(path);
  if (refused) {
    const message = context.text("paste/refused", "Cannot paste paragraphs into %1", [refused]);
    return { dispatch: [event(":notifications/show", { "flash?": true, message })] };
  }
  const pasted = pastedInto(state, path, paste, record);
  const { paragraphs: fitting, footnotes, alternates, returning } = pasted;
  if (fitting.some((paragraph) => paragraph["__image-src"])) {
    const { html: _, text: _text, ...place } = paste;
    const again = event(":paste", { ...place, footnotes, "uploaded?": true });
    const upload = { "paste-params": again, paragraphs: fitting };
    return { dispatch: [event(":paste/upload-remote-images", upload)] };
  }
  const { before, after, ...found } = returning
    ? { paragraphs: fitting, before: [], after: [] }
    : placeQuotations(state, path, fitting, { plain, takesBlocks: !isOverSelection });
  const paragraphs = found.paragraphs.length > 0 ? found.paragraphs : [newParagraph(plain)];
  const brought = { "document-ops": [...pasted.definitions, ...pasted.footnoteOps, ...before] };
  const back = pasted.recorded ? comingBack(state, paragraphs) : [];
  if (!isOverSelection) {
    const noted = { ...context, state: applyPathOperations(state, back) };
    const effects = intoField(noted, paste, path, { ...pasted, paragraphs });
    const there = opsParagraphIds(effects["document-ops"] || []);
    const placed = paragraphs.filter(({ id }) => there.has(id));
    return mergeEffects(brought, effects, {
      "document-ops": effects["document-ops"] ? [...after, ...alternatesOps(placed, alternates)] : [],
      "apply-ops": back,
    });
  }
  if (!paste.selection)
    return {
      ...brought,
      "apply-ops": [...back, ...(brought["document-ops"].length > 0 ? [joiningNext] : [])],
      "dispatch-after": [
        event(":selection/delete", { direction: ":down", replacement: paragraphs, alternates }),
      ],
    };
  const params = { "document-paste?": isOverSelection, selection: paste.selection };
  return { "error-tracker": { "error-msg": "paste--inconsistent", severity: "warning", params } };
}

handle(":paste", (context, paste) => {
  const { state } = context;
  if (state.topic?.[0] !== ":drafts" || isProductionModeOpen(state)) return;
  if (!paste["recalled?"] && !paste["uploaded?"] && !recordOf(state, paste)) return recalling(paste);
  const { "paragraph-id": id, field: _, "order-path": __, ...atCaret } = paste;
  // A co-writer has removed the line while pictures were fetched. As with the next letter, one comes back.
  if (paste["uploaded?"] && id && !paragraphById(state, id))
    return {
      "dispatch-first": [event(":focus/restore"), event(":focus/write-on")],
      "dispatch-after": [event(":paste", atCaret)],
    };
  return mergeEffects(pasting(context, paste), { "dispatch-after": [event(":clipboard/reset-cut")] });
});

handle(":clipboard/end-step", ({ state }) => ({ "apply-ops": endStepOps(state) }));

handle(":clipboard/take-kind", ({ state }, { "paragraph-id": id, "order-path": path, kind }) => {
  const line = paragraphById(state, id);
  // A picture would be out of sight in any other kind.
  if (!line || line.kind === ":title" || !takesCaret(line)) return;
  return kindsOffered(state, path).has(kind) && isJoinable({ id, kind })
    ? {
        "dispatch-after": [
          event(":paragraphs/set-kind", { "paragraph-id": id, kind, "focus-offset": ":end" }),
        ],
      }
    : undefined;
});
