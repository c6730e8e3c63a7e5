import { command } from "@client/core/loop/commands";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { equal, getIn, type Keyword, lookup, values } from "@model/data";
import { defaultFormat } from "@model/document/document-format";
import {
  ACT_REACH,
  cardReach,
  endsSection,
  listKinds,
  reachOf,
  SCENE_REACH,
} from "@model/document/element-kinds";
import { type OrderPath, orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import { paragraphTextLength } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { joinOps, lockedPagesOf, pageBreakFieldOp } from "@model/operations/making/paragraph-ops";
import { frontOps } from "@model/operations/making/transfer-ops";
import type { DocumentOperation } from "@model/operations/types";
import {
  caretEffects,
  fieldFor,
  focusedId,
  focusPosition,
  neighbourOf,
  neighbourOnPage,
  takesCaret,
  writableBeside,
} from "../focus/focus-ops";
import { deletionMarkOps } from "./operation-events";
import { beginsCopy, hasOnlyWords } from "./parting";
import { setFieldsOp } from "./set-fields-op";

export const hasColumns = (kind: Keyword): boolean =>
  Boolean(lookup(defaultFormat.elements, kind)?.["columns?"]);

/** Text joined to any other paragraph would be out of sight, and joining that one would lose what it shows. */
export const isJoinable = (paragraph: Paragraph): boolean =>
  takesCaret(paragraph) && paragraph.kind !== ":dual" && !hasColumns(paragraph.kind);

/** Whether the paragraph begins another locked page than the one before it is on. What was written since has no lock. */
function beginsLockedPage(state: State, path: OrderPath, paragraph: Paragraph, before: Paragraph): boolean {
  const lock = paragraph["locked-page"];
  if (!lock || equal(lock, before["locked-page"]) || !state.document?.production?.["page-lock-level"])
    return false;
  const paragraphs = orderParagraphs(state, path);
  const pages = lockedPagesOf(paragraphs);
  const [page, own] = [before, paragraph].map((each) => pages[paragraphs.indexOf(each)]);
  return Boolean(page && !equal(page, own));
}

/** Whether the card of a line that goes passes to this one, since that belongs to it, too. */
const inheritsBeat = (gone: Paragraph, heir: Paragraph | undefined): heir is Paragraph =>
  Boolean(heir && !heir["beat-id"] && !endsSection(cardReach(gone.kind), heir.kind, false));

/** Who gets the card of a line that goes. The text goes on under a heading that was written right above the old one. */
function heirOf(gone: Paragraph, below: Paragraph | undefined, above?: Paragraph): Paragraph | undefined {
  if (!inheritsBeat(gone, below)) return undefined;
  const reach = reachOf(above?.kind);
  const isFreeHeading =
    reach >= SCENE_REACH && reach < ACT_REACH && !above?.["beat-id"] && above?.content?.t.trim();
  // An emptied heading of a document has become a plain line before it goes.
  const isReplaced = isFreeHeading && (above?.kind === gone.kind || !gone.content?.t);
  return isReplaced && reachOf(below.kind) < SCENE_REACH ? above : below;
}

/** The one beat that loses its paragraph goes on with its text. */
export function passingBeatOps(
  gone: readonly Paragraph[],
  below: Paragraph | undefined,
  inserted: readonly Paragraph[] = [],
  above?: Paragraph,
): readonly DocumentOperation[] {
  const [holder, ...more] = gone.filter((paragraph) => paragraph["beat-id"]);
  const beat = holder?.["beat-id"];
  const isLost = beat && !inserted.some((paragraph) => paragraph["beat-id"] === beat);
  const heir = isLost && more.length === 0 ? heirOf(holder, below, above) : undefined;
  return heir ? [setFieldsOp(heir, [":beat-id", beat])] : [];
}

/** Whether the line is the heading of a scene on the board. That may be all there is of it yet. */
export const isPlannedScene = ({ kind, "beat-id": beat }: Paragraph): boolean =>
  Boolean(beat) && reachOf(kind) >= SCENE_REACH;

/** Whether nobody would miss the line. The title of a document stays, for the words that come to it. */
const isEmpty = ({ kind, content, alts, translations }: Paragraph): boolean =>
  !content?.t.trim() &&
  !alts?.length &&
  kind !== ":title" &&
  !Array.from(values(translations)).some((translation) => translation?.t);

/** Whether Enter has just parted the line from the one above. */
const isJustParted = ({ edit }: State, id: ParagraphId): boolean =>
  Boolean(
    edit?.history?.undos
      ?.at(-1)
      ?.change.some(
        ([kind, params]) =>
          (kind === ":split" && params.paragraph.id === id) ||
          ("other-id" in params && params["other-id"] === id),
      ),
  );

handle(":paragraphs/join", ({ state, text }, { "paragraph-id": id, "order-path": path, direction }) => {
  const pair = [neighbourOnPage(state, path, id, direction), paragraphById(state, id)];
  const [kept, removed] = direction === ":up" ? pair : pair.toReversed();
  const isItem = direction === ":up" && removed && listKinds.has(removed.kind);
  const isEmptyAbove = kept && isJoinable(kept) && isEmpty(kept);
  // An item first loses its sign, and with the next press its line.
  if (isItem && !isEmptyAbove && !isJustParted(state, id)) {
    const plain = event(":paragraphs/set-kind", { "paragraph-id": id, kind: ":general", "focus-offset": 0 });
    return { "dispatch-after": [plain] };
  }
  if (!kept || !removed) return;
  if (beginsLockedPage(state, path, removed, kept)) {
    const message = text("locked-pages/no-join", "Cannot delete across page breaks when pages are locked.");
    return { dispatch: [event(":notifications/show", { kind: ":warn", message, "disappear-after": 3000 })] };
  }
  if (!isJoinable(kept) || !isJoinable(removed)) return;
  // The words keep all that is theirs, and get the place that was kept for them. For a planned scene they are the heading
  // that it lacks.
  const isHeadingWanted =
    beginsCopy(state, kept.id) || (isPlannedScene(kept) && reachOf(removed.kind) < SCENE_REACH);
  const empty = (isHeadingWanted ? [removed] : [kept, removed]).find(isEmpty);
  if (empty) {
    const isTaken = empty === kept;
    const gone = { "paragraph-id": empty.id, "order-path": path, "taken?": isTaken };
    return {
      "dispatch-after": [event(":paragraphs/delete", { ...gone, direction: isTaken ? ":down" : ":up" })],
    };
  }
  const seam = paragraphTextLength(kept);
  if (hasOnlyWords(state, kept, removed)) {
    const above = neighbourOf(state, path, kept.id, ":up");
    return mergeEffects(
      {
        "document-ops": [
          ...frontOps(kept.content ?? emptyRichText, kept.id, removed.id, removed.id),
          [":remove-paragraphs-after", { paragraphs: [kept], path, "after-paragraph-id": above?.id ?? null }],
          ...(kept.format && !equal(kept.format, removed.format)
            ? [setFieldsOp(removed, [":format", kept.format])]
            : []),
        ],
      },
      caretEffects(state, path, removed.id, { offset: seam }),
    );
  }
  const citationsOf = (of: Paragraph) => [":edit", ":analysis", ":paragraphs", of.id, ":citations"];
  const citations = getIn(state, citationsOf(removed));
  const card = kept["beat-id"] ? undefined : removed["beat-id"];
  return mergeEffects(
    {
      "document-ops": [
        ...(card ? [setFieldsOp(kept, [":beat-id", card])] : []),
        ...joinOps(state, path, kept, removed),
      ],
      "apply-ops": citations ? [{ p: citationsOf(kept), set: citations }] : [],
    },
    caretEffects(state, path, kept.id, { offset: seam }),
  );
});

handle(":paragraphs/delete", ({ state, text }, payload) => {
  const { "paragraph-id": id, "order-path": path, direction, field } = payload;
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  const above = neighbourOf(state, path, id, ":up");
  const below = neighbourOf(state, path, id, ":down");
  const [up, down] = [writableBeside(state, path, id, ":up"), writableBeside(state, path, id, ":down")];
  const next = direction === ":up" ? (up ?? down) : (down ?? up);
  const caretId = focusedId(state) ?? id;
  const stay = {
    "send-commands": [{ "paragraph-id": caretId, field, command: command(":quill/enable-and-focus") }],
  };
  // Who has emptied the first line with Backspace goes on writing there, even after one press too many.
  const isFirst = direction === ":up" && !neighbourOnPage(state, path, id, ":up");
  if (!next || (isFirst && !paragraph.content?.t.trim())) return stay;

  const { "beat-id": beatId, "locked-page": page } = paragraph;
  const isTaken = payload["taken?"] && below && !below["beat-id"];
  const heir = beatId && (isTaken ? below : heirOf(paragraph, below, above));
  const startsPage = payload["taken?"] && paragraph.format?.["page-break?"];
  if (beatId && !heir && !payload["remove-beat?"]) {
    const question = event(":ui.prompt/open", {
      message: text("paragraphs/delete-with-beat", "Delete paragraph and send beat to inbox?"),
      then: event(":paragraphs/delete", { ...payload, "remove-beat?": true }),
      "cancel-event": event(":focus/set", {
        "paragraph-id": caretId,
        "order-path": path,
        offset: focusPosition(state, caretId)?.offset,
      }),
    });
    return { ...stay, dispatch: [question] };
  }
  const isAbove = next === up;
  return mergeEffects(
    {
      "document-ops": [
        [
          ":remove-paragraphs-after",
          { paragraphs: [paragraph], path, "after-paragraph-id": above?.id ?? null },
        ],
        ...(heir ? [setFieldsOp(heir, [":beat-id", beatId])] : []),
        ...(startsPage && below && !below.format?.["page-break?"] ? [pageBreakFieldOp(below)] : []),
        // What was written since the pages were locked is on the page of the line above.
        ...(page && below && !below["locked-page"] ? [setFieldsOp(below, [":locked-page", page])] : []),
      ],
      // What was new is simply there no more.
      "apply-ops": paragraph.ins ? [] : deletionMarkOps(state, above?.id),
    },
    caretEffects(state, path, next.id, {
      field: fieldFor(next, field, isAbove ? ":up" : ":down"),
      offset: isAbove ? ":end" : 0,
    }),
  );
});
