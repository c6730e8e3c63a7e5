import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isTrackingChanges, isUiToggled, paragraphSceneId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, getIn, InvariantError, nameOf, values } from "@model/data";
import { listKinds, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { nameKey } from "@model/document/letter-case";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, type OrderPath, type Paragraph, paragraphById } from "@model/document/paragraph";
import { isSameField, previousCharacterParagraph, withoutLockedPage } from "@model/document/paragraph-text";
import { emptyRichText, joinRichTexts, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { opOrderPath, paragraphPath } from "@model/operations/applying/document-operations";
import {
  characterFormatOp,
  pageBreakFieldOp,
  splitParagraphOp,
} from "@model/operations/making/paragraph-ops";
import { frontOps } from "@model/operations/making/transfer-ops";
import { deletionOf } from "@model/operations/text/text-change";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { nameAfterTitle } from "../document-name";
import { caretEffects, changeTextCommand, fieldFor, neighbourOf, neighbourOnPage } from "../focus/focus-ops";
import { defaultKind, isPlumetta, kindAfter } from "./kind-choices";
import { docInfoEvents, isOwnEdit } from "./operation-events";
import { beginsCopy, emptiedHeading, isTypedInFront, partedAgain, sceneFields } from "./parting";
import { isPlannedScene } from "./remove-events";
import { setFieldsOp } from "./set-fields-op";

type Insertion = Events[":insert-paragraphs-after"];

const scrollTo = (id: ParagraphId, path: OrderPath): Effects => ({
  dispatch: equal(path, mainOrder)
    ? [event(":focus/scroll-to", { "paragraph-id": id, "order-path": path, "behind?": true })]
    : [],
});

/** A beat has one paragraph: those that were cut take the link from whichever held it meanwhile. */
export function releaseBeatOps(state: State, inserted: readonly Paragraph[]): readonly DocumentOperation[] {
  const beats = new Set(inserted.flatMap((paragraph) => paragraph["beat-id"] ?? []));
  if (beats.size === 0) return [];
  const ids = new Set(inserted.map(({ id }) => id));
  return Array.from(values(state.document?.paragraphs))
    .filter((holder) => holder["beat-id"] && beats.has(holder["beat-id"]) && !ids.has(holder.id))
    .map((holder) => setFieldsOp(holder, [":beat-id", null]));
}

/** While changes are marked, paragraphs that were cut elsewhere show as moved. */
export const movedMarkOps = (state: State, paragraphs: readonly Paragraph[]): readonly PathOperation[] =>
  isTrackingChanges(state)
    ? paragraphs.flatMap(({ id }) => [
        setAt([...paragraphPath(id), ":mov"], true),
        { p: [":edit", ":moved"], add: id },
      ])
    : [];

export function insertParagraphsAfter(state: State, insertion: Insertion): Effects {
  const {
    "focus-offset": offset = ":end",
    "dismissed?": keepsCaret,
    "no-scroll?": staysPut,
    ...params
  } = insertion;
  const isOwn = isOwnEdit(params);
  const paragraphs =
    isOwn && !params["keep-locked-pages?"] ? params.paragraphs.map(withoutLockedPage) : params.paragraphs;
  // Without a container the field only says where the caret goes, which is nothing to tell co-writers.
  const container = params["paragraph-id"] ? params.field : undefined;
  const operation: DocumentOperation = [
    ":insert-paragraphs-after",
    { ...params, field: container, paragraphs },
  ];
  const last = paragraphs.at(-1);
  if (!last) return { "document-ops": [operation] };
  const path = opOrderPath(params);
  const previous = paragraphById(state, params["after-paragraph-id"]);
  // Until the analysis has seen the paragraph: completion offers the speakers of its scene.
  const sceneId = previous && paragraphSceneId(state, previous.id);
  const field = last.kind === ":dual" ? fieldFor(last, params.field, ":up") : fieldFor(last, params.field);
  return mergeEffects(
    {
      "document-ops": [operation, ...(isOwn && params["cut?"] ? releaseBeatOps(state, paragraphs) : [])],
      "apply-ops": [
        ...(sceneId ? [setAt([":edit", ":analysis", ":paragraphs", last.id, ":scene-id"], sceneId)] : []),
        ...(params["remote?"] && params["cut?"] ? movedMarkOps(state, paragraphs) : []),
      ],
      "dispatch-after": docInfoEvents(path),
      dispatch: isOwn
        ? eventList(
            nameAfterTitle(state, previous?.id),
            isUiToggled(state, ":drunk-mode") && event(":drunk-mode/stroke", { i: "Enter" }),
          )
        : [],
    },
    isOwn && !keepsCaret ? caretEffects(state, path, last.id, { field, offset }) : undefined,
    isOwn && !staysPut ? scrollTo(last.id, path) : undefined,
  );
}

handle(":insert-paragraphs-after", ({ state }, insertion) => insertParagraphsAfter(state, insertion));

handle(":insert-kind-after", ({ state }, payload) => {
  const isIos = state["env-info"]?.["ios?"];
  const asked = isIos && payload["after-dialogue?"] ? kindAfter(state, ":dialogue") : payload.kind;
  if (!asked) throw new InvariantError("Assert failed: kind", { payload });
  const isPlainInScript = asked === ":general" && !isPlumetta(state) && state.edit?.tfm?.focus !== ":note";
  const { format: given, ...overrides } = payload.overrides ?? {};
  const { top: _, ...withoutTop } = given ?? {};
  const format = {
    ...(isIos && payload["shift-enter?"] ? withoutTop : given),
    ...(payload["page-break?"] && { "page-break?": true }),
  };
  const after = payload["after-paragraph-id"] ?? null;
  const path = payload["order-path"] ?? mainOrder;
  const emptied = emptiedHeading(state, path, after);
  const kind = isPlainInScript ? ":action" : asked;
  // It gets back what it had with its kind.
  const isHeadingAgain = emptied && reachOf(kind) >= SCENE_REACH;
  const paragraph = newParagraph(isHeadingAgain ? defaultKind(state, path) : kind, {
    ...(emptied && { "force-id": emptied }),
    ...overrides,
    ...(Object.keys(format).length > 0 && { format }),
  });
  const { field, "keep-locked-pages?": keepsLocks } = payload;
  const inserting = insertParagraphsAfter(state, {
    "after-paragraph-id": after,
    paragraphs: [paragraph],
    path: payload["order-path"],
    "focus-offset": payload["focus-offset"],
    "no-scroll?": payload["no-scroll?"],
    ...(field && { field }),
    ...(keepsLocks && { "keep-locked-pages?": true }),
  });
  return mergeEffects(inserting, {
    "dispatch-after": isHeadingAgain
      ? [event(":paragraphs/set-kind", { "paragraph-id": paragraph.id, kind })]
      : [],
  });
});

/** A notice, not a dialog: it comes in the middle of a speech, and the writer may not be looking at the screen. */
function continuedQuestion({ text }: HandlerContext): AppEvent {
  const answer = (isAutomatic: boolean) => event(":set-fields", characterFormatOp(isAutomatic)[1]);
  return event(":notifications/show", {
    "notification-id": ":auto-contd",
    title: text("auto-contd/question", "Do you want to add CONT'D automatically in this script?"),
    message: text(
      "auto-contd/info",
      "We can add this indicator when a character speaks in subsequent dialogue. You can change this anytime in document settings. When in doubt, choose No.",
    ),
    button: { label: text("no", "No"), event: answer(false) },
    "other-button": { label: text("yes", "Yes"), event: answer(true) },
  });
}

/** A new document has an empty line below its title. Enter leads there, and doesn't leave it behind at the end. */
function lineBelowTitle(state: State, { id, kind }: Paragraph, path: OrderPath): Paragraph | undefined {
  const next =
    kind === ":title" && equal(path, mainOrder) ? neighbourOf(state, path, id, ":down") : undefined;
  const isUnused = next?.kind === kindAfter(state, kind) && !next.content?.t && !next.format;
  return isUnused && !neighbourOf(state, path, next.id, ":down") ? next : undefined;
}

handle(":insert-next-after", (context, payload) => {
  const { state } = context;
  const { "completed-cue": completed, "writes-on?": writesOn, ...place } = payload;
  const paragraph = paragraphById(state, place["after-paragraph-id"]);
  if (!paragraph) return; // a co-writer was faster
  // Whoever translates has all lines already, but for those behind the last one.
  const isTranslating = place.field && typeof place.field !== "string";
  if (isTranslating && neighbourOf(state, place["order-path"], paragraph.id, ":down")) {
    const { "order-path": path, field } = place;
    const from = { "paragraph-id": paragraph.id, "order-path": path, field };
    return {
      "dispatch-after": [event(":focus/move-to-adjacent", { ...from, direction: ":down", offset: ":start" })],
    };
  }
  const below = lineBelowTitle(state, paragraph, place["order-path"]);
  if (below)
    return mergeEffects(caretEffects(state, place["order-path"], below.id, { offset: 0 }), {
      dispatch: eventList(nameAfterTitle(state, paragraph.id)),
    });
  const kind = kindAfter(state, paragraph.kind);
  const next = writesOn ? neighbourOnPage(state, place["order-path"], paragraph.id, ":down") : undefined;
  if (next?.kind === kind && !next.del)
    return caretEffects(state, place["order-path"], next.id, { offset: 0 });
  const level = listKinds.has(kind) && listKinds.has(paragraph.kind) ? paragraph["indent-level"] : undefined;
  const insert = event(":insert-kind-after", {
    ...place,
    kind,
    overrides: level ? { "indent-level": level } : {},
  });

  const answer = getIn(state.document, [":format", ":elements", ":character", ":auto-contd?"]);
  const name = nameKey(completed ?? paragraph.content?.t ?? "");
  const asks =
    paragraph.kind === ":character" &&
    typeof answer !== "boolean" &&
    name !== "" &&
    nameKey(previousCharacterParagraph(state, paragraph, place["order-path"])?.content?.t ?? "") === name;
  return {
    "dispatch-after": asks ? [insert, continuedQuestion(context)] : [insert],
    // Enter may have written another name than the typed one.
    dispatch: completed ? [event(":notifications/flash", { "heard?": true, message: completed })] : [],
  };
});

/** Begins a line above this one, with the words in front of the offset. These stay where they are, and look the same. */
function pushDown(state: State, path: OrderPath, paragraph: Paragraph, offset = 0): Effects {
  const { id, kind, content = emptyRichText, "indent-level": level, "locked-page": page } = paragraph;
  const { format, "formatted?": isFormatted } = offset > 0 ? paragraph : {};
  const above = newParagraph(kind === ":image" ? kindAfter(state, kind) : kind, {
    ...(level && { "indent-level": level }),
    ...(page && { "locked-page": page }),
    ...(format && { format }),
    ...(isFormatted && { "formatted?": true }),
  });
  const [words] = splitRichText(content, offset);
  const distances = (["page-break?", "top"] as const).filter((key) => format?.[key] !== undefined);
  return mergeEffects(
    insertParagraphsAfter(state, {
      "after-paragraph-id": neighbourOf(state, path, id, ":up")?.id ?? null,
      paragraphs: [above],
      path,
      "keep-locked-pages?": true,
      ...(offset > 0 && { "goes-on?": true }),
      "dismissed?": true,
      "no-scroll?": true,
    }),
    {
      "document-ops": [
        ...frontOps(words, id, above.id, id),
        ...(distances.length > 0
          ? [setFieldsOp(paragraph, ...distances.map((key) => [[":format", `:${key}`], null] as const))]
          : []),
      ],
    },
    scrollTo(id, path),
  );
}

handle(":insert-same-before", ({ state }, { "before-paragraph-id": id, "order-path": path }) => {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  const parted = partedAgain(state, path, paragraph, 0);
  if (!parted) return pushDown(state, path, paragraph);
  const [next, operations] = parted;
  // The words may be in the line that has come back.
  const caret = next === id ? undefined : caretEffects(state, path, next, { offset: 0 });
  return mergeEffects({ "document-ops": operations }, caret);
});

handle(":split-paragraph-at", ({ state }, payload) => {
  const { "paragraph-id": id, "order-path": path, field, offset, overrides } = payload;
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  // A split cuts the content, where the offset of another field means nothing.
  if (paragraph.kind === ":dual" || !isSameField(field, ":content")) {
    const place = { "after-paragraph-id": id, "order-path": path, field };
    const startsPage = overrides?.format?.["page-break?"];
    return { "dispatch-after": [event(":insert-next-after", { ...place, "page-break?": startsPage })] };
  }
  const parted = overrides ? undefined : partedAgain(state, path, paragraph, offset);
  if (!overrides && !parted && !beginsCopy(state, id) && isTypedInFront(state, paragraph, offset))
    return mergeEffects(
      pushDown(state, path, paragraph, offset),
      caretEffects(state, path, id, { offset: 0 }),
    );
  const { "indent-level": level, "formatted?": isFormatted } = paragraph;
  const split = splitParagraphOp(path, paragraph, offset, {
    ...(level && { "indent-level": level }),
    ...(isFormatted && { "formatted?": true }),
    ...overrides,
  });
  const { paragraph: tail, deletion } = split[1];
  const [next, operations] = parted ?? [tail.id, [split]];
  return mergeEffects(
    {
      "document-ops": operations,
      "send-commands": [
        // First: a field that has the keyboard sets its caret after a change, which lays the page out once more.
        { "paragraph-id": id, command: command(":quill/blur", { "moves-on?": true }) },
        changeTextCommand(id, undefined, deletion),
      ],
    },
    caretEffects(state, path, next, { offset: 0 }),
    scrollTo(next, path),
  );
});

handle(":paragraphs/page-break", ({ state }, { "paragraph-id": id }) => {
  const paragraph = paragraphById(state, id);
  return paragraph && { "dispatch-after": [event(":set-fields", pageBreakFieldOp(paragraph)[1])] };
});

handle(
  ":paragraph/tabbed-dialogue",
  ({ state }, { "after-paragraph-id": id, "order-path": path, offset, length }) => {
    const speech = paragraphById(state, id);
    if (!speech) return;
    const content = speech.content ?? emptyRichText;
    const [inside, rest] = splitRichText(splitRichText(content, offset)[1], length);
    const parenthetical = newParagraph(":parens", {
      content: joinRichTexts(joinRichTexts({ t: "(" }, inside), { t: ")" }),
    });
    const caret = caretEffects(state, path, parenthetical.id, { offset: 1 + inside.t.length });
    const end = offset + length;
    const taken = deletionOf(content, offset, end);
    // What follows is split off, not copied, so that a co-writer's typing in it stays where it was.
    const split = offset > 0 && rest.t.trim() !== "" ? splitParagraphOp(path, speech, end) : undefined;
    const anchor = offset === 0 && rest.t !== "" ? (neighbourOf(state, path, id, ":up")?.id ?? null) : id;
    return mergeEffects(
      {
        "document-ops": [
          ...(split ? [split] : []),
          ...(taken.length > 0 ? [[":change-content", { "paragraph-id": id, change: taken }] as const] : []),
        ],
      },
      insertParagraphsAfter(state, {
        "after-paragraph-id": anchor,
        paragraphs: [parenthetical],
        path,
        "dismissed?": true,
      }),
      caret,
    );
  },
);

handle(":change-to-transition", ({ state }, { "paragraph-id": id, "order-path": path, offset, sign }) => {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  const change = [{ p: offset, i: sign }];
  // What a heading has beside its words is its scene's, which begins below now.
  const beat = isPlannedScene(paragraph) ? paragraph["beat-id"] : undefined;
  const below = neighbourOnPage(state, path, id, ":down");
  // What is typed on would go into a written heading.
  const isFree = below?.kind === ":scene" && !below.content?.t && !(beat && below["beat-id"]);
  const heading = isFree ? below : undefined;
  const own = sceneFields.flatMap((field) => {
    const value = paragraph.kind === ":scene" && getIn(paragraph, [field]);
    return value && !getIn(heading, [field]) ? [[field, value] as const] : [];
  });
  return mergeEffects(
    {
      // An edit of its own, so that undo can take back the change of kind and keep the sign.
      "dispatch-first": [event(":change-content", { "paragraph-id": id, change })],
      "document-ops": [
        setFieldsOp(
          paragraph,
          [":kind", ":transition"],
          ...(beat ? [[":beat-id", null] as const] : []),
          ...own.map(([field]) => [field, null] as const),
        ),
        ...(beat && heading ? [setFieldsOp(heading, [":beat-id", beat])] : []),
        ...(own.length > 0 && heading ? [setFieldsOp(heading, ...own)] : []),
      ],
      "send-commands": [changeTextCommand(id, undefined, change)],
    },
    heading
      ? caretEffects(state, path, heading.id, { offset: 0 })
      : insertParagraphsAfter(state, {
          "after-paragraph-id": id,
          paragraphs: [
            newParagraph(":scene", {
              ...(beat && { "beat-id": beat, "auto-added?": true }),
              ...Object.fromEntries(own.map(([field, value]) => [nameOf(field), value])),
            }),
          ],
          path,
          "focus-offset": 0,
        }),
  );
});
