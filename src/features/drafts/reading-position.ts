// The account remembers where the writer was in each draft, and the device where a visitor was.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import {
  hasScript,
  isHandheld,
  isNarrowWindow,
  isScheduleMode,
  isUiToggled,
  openDraftId,
  pageWindowTopParagraphId,
  selectionFocusId,
} from "@client/core/state/accessors";
import { signedInAccount } from "@client/core/state/account";
import { accountSetting } from "@client/core/state/account-settings";
import { isHidden } from "@client/core/state/page-mask";
import {
  lettersLeadBack,
  positionPath,
  type ReadingPosition,
  readId,
  readingPosition,
} from "@client/core/state/reading-position";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import {
  backToPage,
  currentOrder,
  focusedId,
  isBehindView,
  selectionOps,
} from "@client/editing/focus/focus-ops";
import { reachableIds } from "@client/editing/scrolling/page-window-lines";
import { equal, type Keyword, keywordOf, lookup, type Path } from "@model/data";
import { type DraftId, mainOrder, type OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import {
  caretInShownNote,
  caretInTakenLine,
  caretOnPage,
  forgetCaret,
  isCaretGone,
  wasCaretInNote,
} from "./kept-caret";

type TypingPlace = {
  readonly "paragraph-id": ParagraphId;
  readonly "order-path"?: OrderPath;
  readonly field?: Keyword | undefined;
  readonly offset?: number;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** With `init?` it starts to note the position twice a minute, until the draft or its text is left. */
    ":settings/remember-focus-auto": {
      readonly "draft-id": DraftId;
      readonly "init?"?: boolean;
      readonly rfid?: string;
      /** What it found last. What another device has noted since stays, unless somebody has moved on here. */
      readonly noted?: ParagraphId | null;
    };
    /** Remembers where the writer is when they leave a draft or its text; it finds out what isn't given. */
    ":settings/remember-focus-exit": ReadingPosition & { readonly "draft-id"?: DraftId };
    ":settings/focus-last": null;
    /** To where the writer was typing when a view came in front of the text. */
    ":settings/back-to-caret": null;
    /** The notes of a draft that has just been opened are there, with the one that was open before. */
    ":settings/notes-shown": null;
    ":settings/focus-last-now": {
      readonly "draft-id": DraftId | undefined;
      readonly focus: AppEvent;
      /** In this field the writer was typing when the page or the draft was loaded anew. */
      readonly "typing-in"?: TypingPlace | undefined;
    };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /** Tells the running loop from older ones. */
    readonly "remember-focus-token"?: string | null;
  }
}

const PAUSE = 30_000;
const tokenPath: Path = [":edit", ":remember-focus-token"];

const shownBoardId = (state: State) => state.edit?.schedule?.["board-id"];

const remember = (state: State, id: DraftId, v: unknown): AppEvent =>
  event(signedInAccount(state) ? ":settings/set" : ":settings/set-local", { p: positionPath(id), v });

handle(
  ":settings/remember-focus-auto",
  ({ state, newId }, { "draft-id": id, "init?": isFirst, rfid, noted }) => {
    const isOnBoard = isUiToggled(state, ":outline/board?") && !isNarrowWindow(state);
    if (isOnBoard || !id || readId(state) !== id) return;
    if (!isFirst && rfid !== state.edit?.["remember-focus-token"]) return;
    const token = isFirst || !rfid ? newId() : rfid;
    const isSchedule = isScheduleMode(state);
    const shown = isSchedule ? shownBoardId(state) : pageWindowTopParagraphId(state);
    const hasMoved = shown && (isFirst || shown !== noted);
    const position = isSchedule ? { "board-id": shown } : { "paragraph-id": shown, "board?": false };
    return {
      "apply-ops": [{ p: tokenPath, set: token }],
      dispatch: [
        {
          event: event(":settings/remember-focus-auto", {
            "draft-id": id,
            rfid: token,
            noted: shown ?? null,
          }),
          "delay-ms": PAUSE,
        },
      ],
      "dispatch-after": hasMoved ? [remember(state, id, position)] : [],
    };
  },
);

handle(":settings/remember-focus-exit", ({ state }, payload) => {
  const id = payload?.["draft-id"] ?? readId(state);
  const paragraphId = payload?.["paragraph-id"] ?? pageWindowTopParagraphId(state);
  const boardId = payload?.["board-id"] ?? shownBoardId(state);
  if (!id || !(paragraphId || boardId)) return;
  const position: ReadingPosition = {
    ...(paragraphId && { "paragraph-id": paragraphId }),
    ...(boardId && { "board-id": boardId }),
    ...(payload?.["board?"] !== undefined && { "board?": payload["board?"] }),
  };
  return {
    "apply-ops": [
      { p: tokenPath, set: null },
      ...(lookup(state["kept-carets"], id)
        ? [setAt([":kept-carets", id, ":left-at"], paragraphId ?? null)]
        : []),
    ],
    "dispatch-after": [remember(state, id, position)],
  };
});

/** Where the writer left off in the text of the open draft; nothing while another view is in front of it. */
function lastPlace(state: State, isBehindBoard = true) {
  const id = readId(state);
  const position = id ? readingPosition(state, id) : undefined;
  if (isBehindBoard && position?.["board?"] && !isNarrowWindow(state)) return undefined;
  // Behind the board or the contents, what is typed there would be lost.
  if (!hasScript(state)) return undefined;
  const remembered =
    id &&
    (position?.["paragraph-id"] ??
      (accountSetting(state, [":last-focus", keywordOf(id)]) as ParagraphId | undefined));
  // A co-writer may have deleted it since, and the page may show another section only.
  const isThere = (place: ParagraphId) =>
    Boolean(lookup(state.document?.paragraphs, place)) && !isHidden(state, place);
  const target = remembered && isThere(remembered) ? remembered : reachableIds(state)[0];
  const caret = caretOnPage(state);
  return target && { id, remembered, caret, place: { "paragraph-id": target, ...caret } };
}

// Before anything is drawn, or the writer would see the first page, and then a jump.
handle(":page/first-shown", ({ state }) => {
  const order = state.document?.["paragraph-order"] ?? [];
  // The caret may be back, or a comment have led to its line, before the pages are known.
  const { blurred } = state.edit?.selection ?? {};
  const askedId = selectionFocusId(state) ?? (blurred?.["scrolled?"] ? blurred["paragraph-id"] : undefined);
  const caretId = order.find((id) => id === askedId);
  const id = state["url-target"] ? undefined : (caretId ?? lastPlace(state, false)?.place["paragraph-id"]);
  const forget = lettersLeadBack(state) ? [] : selectionOps(state, { blurred: null });
  if (!id || id === order[0]) return { "apply-ops": forget };
  return {
    "apply-ops": forget,
    "dispatch-after": [
      event(":focus/scroll-to", { "paragraph-id": id, "order-path": mainOrder, "behind?": true }),
    ],
    // A script opens with its title and the way back, which go away when the page moves.
    "when-drawn": isNarrowWindow(state) ? [event(":page/show-top-menu")] : [],
  };
});

const focusing = (place: TypingPlace): AppEvent =>
  event(":focus/set", {
    "order-path": mainOrder,
    ...place,
    "scroll?": true,
    "scroll-mode": ":conservatively",
  });

const backTo = (state: State, caret: TypingPlace, focus = focusing(caret)): Effects => {
  const now = { "draft-id": openDraftId(state), focus, "typing-in": caret };
  return { "apply-ops": [forgetCaret(state)], dispatch: [event(":settings/focus-last-now", now)] };
};

handle(":settings/back-to-caret", ({ state }) => {
  const caret = caretOnPage(state) ?? caretInShownNote(state);
  if (caret) return backTo(state, caret);
  // The note in which they were typing has closed meanwhile.
  const { "on-page": isLeft, blurred } = state.edit?.selection ?? {};
  if (focusedId(state)) return;
  if (isLeft) return mergeEffects(backToPage(state), { dispatch: [event(":focus/restore")] });
  // Whoever had left the text before the view goes on there, too. On a phone the keys would cover what is read.
  if (blurred) return isHandheld(state) ? undefined : { dispatch: [event(":focus/restore")] };
  const last = lastPlace(state, false);
  const top = pageWindowTopParagraphId(state);
  if (!last || !top) return last && backTo(state, last.place);
  // Whoever had none in view gets one where they read, and the page stays.
  const end = lookup(state.document?.paragraphs, top)?.content?.t?.length ?? 0;
  const read = { "paragraph-id": top, "order-path": mainOrder, offset: end };
  return backTo(state, read, event(":focus/set", { ...read, anchor: end, head: end }));
});

handle(":settings/notes-shown", ({ state }) => {
  if (!wasCaretInNote(state)) return;
  const caret = caretInShownNote(state);
  return caret
    ? backTo(state, caret)
    : {
        "apply-ops": [forgetCaret(state)],
        dispatch: [event(":settings/focus-last")],
        // What was typed meanwhile was for the note.
        "drop-typing": true,
      };
});

handle(":settings/focus-last", ({ state }) => {
  const last = lastPlace(state);
  if (!last) return;
  const taken = caretInTakenLine(state);
  if (taken)
    return {
      "apply-ops": [forgetCaret(state), ...selectionOps(state, { blurred: taken })],
      "drop-typing": true,
    };
  const { id, remembered, caret, place } = last;
  // The fingers of whoever begins a draft, or reloads it while they write, are on the keys.
  const isNew = !remembered && !lookup(state.document?.paragraphs, place["paragraph-id"])?.content?.t;
  const typingIn = isNew ? place : caret;
  const now = event(":settings/focus-last-now", {
    "draft-id": id,
    focus: focusing(place),
    "typing-in": typingIn,
  });
  return {
    dispatch: [now],
    // Their next words belong into no other line.
    ...(isCaretGone(state) && { "drop-typing": true }),
  };
});

handle(":settings/focus-last-now", ({ state }, { "draft-id": id, focus, "typing-in": typingIn }) => {
  // This may come late, when the draft is being loaded anew. The caret is kept for its text by then.
  if (state.edit?.loading !== ":done") return;
  // Its words would go into the script.
  if (wasCaretInNote(state)) return;
  const path = typingIn?.["order-path"] ?? mainOrder;
  const isOnPage = equal(path, mainOrder);
  // A note that is developed gives the caret to its end by itself.
  const isInNote = !isOnPage && equal(currentOrder(state), path);
  // A writer who was quicker keeps their caret, or the title page that they have opened.
  const isElsewhere =
    openDraftId(state) !== id ||
    (selectionFocusId(state) && !isInNote) ||
    isBehindView(state, path) ||
    state.edit?.selection?.blurred ||
    state.edit?.["doc-menu"]?.["open?"];
  return {
    "apply-ops": [forgetCaret(state)],
    ...(!isHandheld(state) &&
      !isElsewhere && {
        dispatch: [focus],
        ...(typingIn && { "focus-field": typingIn }),
      }),
  };
});
