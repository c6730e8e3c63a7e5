// One thing is open at a time: a thread, a group of them, a paragraph's threads, or the comment being written.

import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import type { AppEvent, HandlerContext } from "@client/core/loop/events";
import { event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isChannelConnected, isHandheld, isNarrowWindow, isScheduleMode } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import { focusedId } from "@client/editing/focus/focus-ops";
import { commentFieldId } from "@client/richtext/editor/input-handlers";
import { type CommentRecord, isBlankComment, isChat, rootIdOf } from "@model/comments/records";
import { dict, equal, keys, lookup, setOf } from "@model/data";
import { orderIds, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { bodyOf, notesPath } from "@model/notes/note-ops";
import { stretchIn } from "../anchors/stretches";
import { isOnPage, recalculate } from "../composer/write-events";
import { paragraphTopComments, placeInText } from "../index/build-index";
import {
  commentById,
  commentsOf,
  commentsOps,
  indexEntryOf,
  isCommentsTabActive,
  mayComment,
  replyPath,
} from "../state";

type Target = { readonly "comment-id"?: string; readonly "paragraph-id"?: ParagraphId };
type Hovered = Target & { readonly "comment-ids"?: readonly string[] };
type Opening = Target & {
  readonly "scroll?"?: boolean;
  /** The group with this first comment opens, or stays open. */
  readonly "thread-id"?: string;
  /** For who goes on writing where they are; else what is typed next is the reply. */
  readonly "no-focus?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/open": Opening;
    /** What was asked for before the comments were there, unless the writer has opened something else since. */
    ":comments/open-wanted": null;
    ":comments/toggle": Opening;
    ":comments/toggle-thread": { readonly "thread-id"?: string };
    /** Asks first when there is unsent text. */
    ":comments/?close": Target & {
      readonly "after-events"?: readonly AppEvent[];
      /** Also about new comments in rows that aren't shown. */
      readonly "all?"?: boolean;
    };
    /** Unsent answers stay with their threads. */
    ":comments/close": null;
    /** Escape in the field that changes a stored comment. */
    ":comments/?cancel-edit": null;
    ":comments/hover": Hovered;
    ":comments/unhover": Hovered;
    ":comments/offer": { readonly "paragraph-id": ParagraphId | null };
    ":comments/click-text": {
      readonly "paragraph-id": ParagraphId;
      readonly field?: Field;
      readonly offset: number;
    };
    ":comments/highlight-on": null;
    ":comments/highlight-off": null;
  }
}

export function isAnythingOpen(state: State): boolean {
  const own = commentsOf(state);
  return Boolean(own["open-comment-id"] || own["new-comment"] || own["open?"] || own.editing);
}

/** Gives the keyboard to the reply. On a phone only where the keys are on the screen already: they cover half of it. */
function takingKeyboard(state: State, root: CommentRecord | undefined, asked: Opening): Effects {
  // The input of a comment that is being sent comes with the service's answer.
  const isAnswerable = root && mayComment(state) && (!root["pending?"] || isChannelConnected(state));
  if (!isAnswerable || asked["no-focus?"] || (isHandheld(state) && !focusedId(state))) return {};
  return { "focus-field": { "paragraph-id": commentFieldId(replyPath(root)) } };
}

function openingComment({ state, text }: HandlerContext, id: string, asked: Opening): Effects {
  if (!state.edit?.["comments-index"]?.["loaded?"] && !commentById(state, id))
    return { "apply-ops": commentsOps({ "wanted-id": id }) };
  const comment = commentById(state, id);
  const root = comment && commentById(state, rootIdOf(comment));
  if (!root) {
    // With a merged copy its comments have gone to the main draft, and older links still name the copy.
    const mainId = state.edit?.draft?.["merged-at"] && editedScript(state)?.["master-id"];
    if (mainId && lookup(state["draft-infos"], mainId)) {
      const then = event(":comments/open", { ...asked, "comment-id": id });
      const dispatch = [event(":drafts/when-loaded", { then })];
      return { dispatch: [event(":transition", { topic: topic(":drafts", mainId), dispatch })] };
    }
    const message = text("comments/not-found", "This comment was deleted, or isn't visible to you.");
    return { dispatch: [event(":notifications/show", { kind: ":info", message, "disappear-after": 5000 })] };
  }
  if (isChat(root)) return { dispatch: [event(":chat/toggle", { "chat-id": root.id, "open?": true })] };
  const paragraphId = indexEntryOf(state, root.id)?.["present-paragraph-ids"][0];
  if (isScheduleMode(state) && paragraphId && !isNarrowWindow(state))
    return { dispatch: [event(":schedule/show-thread", { "row-id": paragraphId, "root-id": root.id })] };
  const leads = asked["scroll?"] && paragraphId && orderIds(state).includes(paragraphId);
  const isBesideText = leads || isOnPage(state, paragraphId);
  const isCommented = ({ id }: { readonly id: ParagraphId }) => id === paragraphId;
  const scroll = { "paragraph-id": paragraphId, "main?": true, block: "center" } as const;
  const note = orderParagraphs(state, notesPath).find((each) => bodyOf(state, each.id).some(isCommented));
  return {
    ...takingKeyboard(state, root, asked),
    "apply-ops": commentsOps({
      "open-comment-id": root.id,
      "thread-id": asked["thread-id"] ?? null,
      "open?": null,
      "wanted-id": null,
      "last-place": placeInText(root, indexEntryOf(state, root.id)) ?? null,
    }),
    "dispatch-after": eventList(
      note && event(":notes/select", { id: note.id, focus: ":none", "focus-paragraph-id": paragraphId }),
      !isBesideText && !isNarrowWindow(state) && event(":sidebar/open", { tab: ":comments" }),
      recalculate,
      leads && event(":focus/unset"),
      leads && event(":focus/scroll-to", scroll),
    ),
  };
}

handle(":comments/open", (context, asked) => {
  const { state } = context;
  const { "comment-id": id, "paragraph-id": paragraphId } = asked;
  const { "new-comment": written, editing } = commentsOf(state);
  if (written || editing)
    return { dispatch: [event(":comments/?close", { "after-events": [context.event] })] };
  if (id) return openingComment(context, id, asked);
  if (!paragraphId) return;
  const shown = { "open?": dict([[paragraphId, true]]), "open-comment-id": null, "thread-id": null };
  const [root] = paragraphTopComments(state, paragraphId);
  return { ...takingKeyboard(state, root, asked), "apply-ops": commentsOps({ ...shown, "wanted-id": null }) };
});

handle(":comments/open-wanted", ({ state }) => {
  const id = commentsOf(state)["wanted-id"];
  if (!id) return;
  return {
    "apply-ops": commentsOps({ "wanted-id": null }),
    dispatch: [event(":comments/open", { "comment-id": id, "scroll?": true })],
  };
});

handle(":comments/toggle", ({ state }, asked) => {
  const { "open-comment-id": openId, "open?": shown } = commentsOf(state);
  const isOpen = asked["comment-id"]
    ? asked["comment-id"] === openId
    : lookup(shown, asked["paragraph-id"] ?? "");
  return { dispatch: [isOpen ? event(":comments/?close") : event(":comments/open", asked)] };
});

handle(":comments/toggle-thread", ({ state }, asked) => {
  const id = asked?.["thread-id"];
  const closes = !id || id === commentsOf(state)["thread-id"];
  return {
    dispatch: [
      closes ? event(":comments/?close") : event(":comments/open", { "comment-id": id, "thread-id": id }),
    ],
  };
});

/** A text that would be left behind, with the events that send and that drop it. */
type UnsentText = { readonly send: AppEvent; readonly drop?: AppEvent };

function unsentEdit(state: State): readonly UnsentText[] {
  const { editing } = commentsOf(state);
  const isEdited =
    editing &&
    !isBlankComment(editing.content) &&
    !equal(editing.content, commentById(state, editing.id)?.content);
  return isEdited ? [{ send: event(":comments/edit!"), drop: event(":comments/cancel-edit") }] : [];
}

function unsentTexts(state: State, askedId: string | undefined, isAll = false): readonly UnsentText[] {
  const { "new-comment": written, "open-comment-id": openId, replies, rows, ...own } = commentsOf(state);
  const root = commentById(state, askedId) ?? commentById(state, openId);
  const reply = root && !isBlankComment(lookup(replies, root.id)) && { "comment-id": root.id };
  const asksAbout = [...keys(isAll ? rows : own["open?"])]
    .filter((id) => !isBlankComment(lookup(rows, id)?.content))
    .map((id) => ({ "paragraph-id": id }));
  return [
    ...(written && !isBlankComment(written.content) ? [{ send: event(":comments/submit", {}) }] : []),
    ...asksAbout.map((row) => ({
      send: event(":comments/submit", row),
      drop: event(":comments/cancel-new", row),
    })),
    ...unsentEdit(state),
    ...(reply
      ? [
          {
            send: event(":comments/submit", { ...reply, "reply?": true }),
            drop: event(":comments/cancel-reply", reply),
          },
        ]
      : []),
  ];
}

/** Asks what becomes of the texts, and goes on with `after`. */
function afterSending(
  { text }: HandlerContext,
  unsent: readonly UnsentText[],
  after: readonly AppEvent[],
): Effects {
  if (unsent.length === 0) return { dispatch: after };
  const prompt = event(":ui.prompt/open", {
    message: text("comments/unsent", "You have an unsent comment. Do you want to send it?"),
    buttons: [
      {
        label: text("send", "Send"),
        "primary-button?": true,
        events: [...unsent.map(({ send }) => send), ...after],
      },
      {
        label: text("discard", "Discard"),
        events: [...unsent.flatMap(({ drop }) => (drop ? [drop] : [])), ...after],
      },
    ],
  });
  return { dispatch: [prompt] };
}

handle(":comments/?close", (context, asked) => {
  const { state } = context;
  const after = asked?.["after-events"] ?? [];
  const unsent = unsentTexts(state, asked?.["comment-id"], asked?.["all?"]);
  return afterSending(context, unsent, isAnythingOpen(state) ? [event(":comments/close"), ...after] : after);
});

handle(":comments/?cancel-edit", (context) => {
  const unsent = unsentEdit(context.state);
  return afterSending(context, unsent, unsent.length > 0 ? [] : [event(":comments/cancel-edit")]);
});

handle(":comments/close", () => {
  return {
    "apply-ops": commentsOps({
      "open-comment-id": null,
      "thread-id": null,
      "open?": null,
      hovered: null,
      "new-comment": null,
      editing: null,
      picker: null,
    }),
    dispatch: [recalculate],
  };
});

closeOnEscape("comments", event(":comments/?close"));

const hoveredIds = (
  state: State,
  { "comment-id": id, "comment-ids": ids, "paragraph-id": paragraphId }: Hovered,
) => ids ?? (id ? [id] : paragraphTopComments(state, paragraphId ?? "").map((comment) => comment.id));

handle(":comments/hover", ({ state }, what) => ({
  "apply-ops": commentsOps({ hovered: setOf(hoveredIds(state, what)) }),
}));

handle(":comments/unhover", ({ state }, what) => ({
  "apply-ops": commentsOps({ hovered: commentsOf(state).hovered?.without(hoveredIds(state, what)) ?? null }),
}));

handle(":comments/offer", (_, { "paragraph-id": id }) => ({
  "apply-ops": commentsOps({ "offered-id": id }),
}));

// Where the card would lie over the text, a click is only for the caret.
handle(":comments/click-text", ({ state }, { "paragraph-id": id, field = ":content", offset }) => {
  const hasRoom = isNarrowWindow(state) || state.edit?.["comments-layout"]?.["beside-page?"];
  const { "new-comment": written, editing } = commentsOf(state);
  if (!isCommentsTabActive(state) || !hasRoom || written || editing) return;
  const text = fieldValue(paragraphById(state, id), field).t;
  const anchors = lookup(state.edit?.["comments-index"]?.paragraphs, id)?.anchors ?? [];
  const hit = anchors.findLast(({ copy, "listed?": isListed }) => {
    const stretch = isListed && (copy.field ?? ":content") === field && stretchIn(copy, text);
    return stretch && stretch[0] <= offset && offset <= stretch[1];
  });
  return (
    hit && { dispatch: [event(":comments/open", { "comment-id": hit["comment-id"], "no-focus?": true })] }
  );
});

// The marks follow the tab by themselves.
handle(":comments/highlight-on", () => ({ "dispatch-after": [event(":comments/reindex")] }));
handle(":comments/highlight-off", () => ({ "apply-ops": commentsOps({ hovered: null }) }));
