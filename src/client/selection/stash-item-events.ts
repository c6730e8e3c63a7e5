import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { backToPage, currentOrder, fieldFor, takesCaret } from "@client/editing/focus/focus-ops";
import { openHeldTexts, openingEvents } from "@client/editing/focus/holders";
import { orderHolding } from "@client/editing/focus/text-place";
import { equal, InvariantError } from "@model/data";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import { unstashOps } from "@model/operations/making/stash";
import { inboxOrder } from "@model/outline/outline";
import { analysing } from "./stash-events";

declare module "@client/core/loop/events" {
  interface Events {
    /** Closes the open item when it has left the stash, whoever took it. */
    ":stash/close-missing": null;
    /** Opens an item of the stash; again for the same one, or without one, it closes. */
    ":stash/edit": {
      /** Shows the item and leaves the keyboard where it is. */
      readonly "no-focus?"?: boolean;
      readonly id?: ParagraphId | null;
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
    };
    /** Puts an item's paragraphs into an order. */
    ":stash/return": {
      readonly "stash-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly "after-paragraph-id": ParagraphId | null;
    };
    /** Puts them back where they came from. */
    ":stash/return-to-script": { readonly "stash-id": ParagraphId };
    /** Removes an item, and asks first where something outside the stash waits for what it holds. */
    ":stash/ask-to-delete": { readonly id: ParagraphId };
    /** Removes an item with all that it holds. */
    ":stash/delete": { readonly id: ParagraphId };
  }
}

declare module "@client/page/queries" {
  interface ParagraphEditInfo {
    readonly "stash-open?"?: boolean;
  }
}

const stashOrder = [":document", ":stash"] as const;

/** The heading that keeps an omitted scene's place and number. Where it was deleted, the scene is like any other text. */
const placeholderOf = (state: State, itemId: ParagraphId) =>
  orderParagraphs(state).find((line) => line["placeholder-for-stash"] === itemId);

function unstashing(
  state: State,
  id: ParagraphId,
  path: OrderPath,
  after?: ParagraphId | null,
): Effects | undefined {
  // An item can't be dropped into itself, and any text may claim to be one.
  if (path[2] === id || !orderIds(state, stashOrder).includes(id)) return undefined;
  if (equal(path, mainOrder) && placeholderOf(state, id))
    return { "dispatch-after": [event(":scenes/un-omit", { "stash-id": id })] };
  const operations = unstashOps(state, { "stash-item-id": id, "order-path": path, "after-id": after });
  return (
    operations && { "document-ops": operations, "dispatch-after": [event(":document/update-doc-infos")] }
  );
}

handle(":stash/return", ({ state }, { "stash-id": id, "order-path": path, "after-paragraph-id": after }) =>
  // An omitted scene may come back far from where it was dropped, and is shown there.
  equal(path, mainOrder) && placeholderOf(state, id)
    ? { "dispatch-after": [event(":stash/return-to-script", { "stash-id": id })] }
    : unstashing(state, id, path, after),
);

/** Where an item came from, if that is still there: the text, or a note whose first line names the note itself. */
function originOf(state: State, item: Paragraph | undefined) {
  const placeholder = item && placeholderOf(state, item.id);
  if (placeholder) return { path: mainOrder, after: placeholder.id };
  const after = item?.["after-id"];
  // What stood at the very top has nothing before it that could be gone.
  if (!after) return item && { path: mainOrder, after: null };
  const path = orderHolding(state, after);
  if (!path || equal(path, mainOrder)) return path && { path, after };
  if (equal(path, notesPath)) return { path: childOrder(after), after: null };
  const isInNote =
    path.at(-1) === ":paragraph-order" && orderIds(state, notesPath).some((id) => id === path[2]);
  return isInNote ? { path, after } : undefined;
}

const NOTICE_MS = 3000;

handle(":stash/return-to-script", ({ state, text }, { "stash-id": id }) => {
  if (!id) throw new InvariantError("Assert failed: stash-id");
  const item = paragraphById(state, id);
  const notice = { "flash?": true, "disappear-after": NOTICE_MS };
  const origin = originOf(state, item);
  if (!item || !origin) {
    const message = text("stash/not-returnable", "The stash can't be returned to its previous position.");
    return {
      "apply-ops": [setAt([":edit", ":stash", ":returnable?"], false)],
      dispatch: [event(":notifications/show", { ...notice, message })],
    };
  }
  const ids = item["paragraph-order"] ?? [];
  return mergeEffects(unstashing(state, id, origin.path, origin.after), {
    "dispatch-after": [
      // Somebody may be writing in another one.
      ...(state.edit?.stash?.["edited-id"] === id ? [event(":stash/edit", { "close?": true })] : []),
      event(":paragraphs/flash-class", { class: ["bg-ui-off"], "paragraph-ids": ids, "delay-ms": NOTICE_MS }),
      ...openingEvents(state, origin.path),
      event(":focus/scroll-to", {
        "order-path": origin.path,
        "paragraph-id": ids[0],
        "note?": !equal(origin.path, mainOrder),
      }),
      event(":notifications/show", {
        ...notice,
        message: text("stash/returned", "Stash returned"),
        emoji: "↺",
      }),
    ],
  });
});

/** The cards of the inbox that take their text from this item when they return to the board. */
function waitingCards(state: State, item: Paragraph): readonly Paragraph[] {
  const heads = new Set(orderParagraphs(state, childOrder(item.id)).map((line) => line["beat-id"]));
  return orderParagraphs(state, null, inboxOrder(state)).filter(({ id }) => heads.has(id));
}

handle(":stash/ask-to-delete", ({ state, text }, { id }) => {
  const item = paragraphById(state, id);
  if (!item) return;
  const remove = event(":stash/delete", { id });
  const ask = (message: string, info: string) => ({
    dispatch: [
      event(":ui.prompt/open", { message, info, "ok-label": text("delete", "Delete"), then: remove }),
    ],
  });
  if (item["omitted?"] && paragraphById(state, item["placeholder-id"]))
    return ask(
      text("stash/delete-omitted", "Delete the omitted scene?"),
      text("stash/stays-omitted", "Its heading stays omitted in the script, with nothing to bring back."),
    );
  const cards = waitingCards(state, item);
  if (cards.length === 0) return { dispatch: [remove] };
  const names = cards.map((card) => nameOfBeat(card) || text("board/untitled-beat", "Untitled beat"));
  return ask(
    text("stash/delete-waiting", "Delete the text of %1?", [names.join(", ")]),
    text("stash/waiting", "What lies in the inbox takes its text from here when it returns to the board."),
  );
});

handle(":stash/delete", ({ state }, { id }) => {
  const item = paragraphById(state, id);
  if (!item) return;
  const paragraphs = orderParagraphs(state, childOrder(id));
  const emptying = [":remove-paragraphs-after", { path: childOrder(id), paragraphs }] as const;
  return {
    "document-ops": [
      ...(paragraphs.length > 0 ? [emptying] : []),
      [":remove-paragraphs-after", { path: stashOrder, paragraphs: [{ ...item, "paragraph-order": [] }] }],
    ],
    "dispatch-after": [event(":document/update-doc-infos")],
  };
});

handle(":stash/edit", ({ state }, payload = {}) => {
  const before = state.edit?.stash?.["edited-id"];
  const opens = payload.id !== before && (payload["open?"] ?? !payload["close?"]);
  const item = opens ? paragraphById(state, payload.id) : undefined;
  const path = item && childOrder(item.id);
  const last = path && !payload["no-focus?"] && orderParagraphs(state, path).findLast(takesCaret);
  const flag = (id: ParagraphId, set: boolean) => setAt([":edit", ":paragraphs", id, ":stash-open?"], set);
  const shown = {
    "editing?": Boolean(item),
    "edited-id": item?.id ?? null,
    "returnable?": originOf(state, item) !== undefined,
  };
  return mergeEffects(
    before && equal(currentOrder(state), childOrder(before)) ? backToPage(state) : undefined,
    {
      "apply-ops": [
        setAt([":edit", ":stash"], shown),
        ...(before ? [flag(before, false)] : []),
        ...(item ? [flag(item.id, true)] : []),
      ],
      dispatch: last
        ? [
            event(":focus/set", {
              "paragraph-id": last.id,
              "order-path": path,
              field: fieldFor(last, undefined, ":up"),
            }),
          ]
        : [],
      "dispatch-after": [
        ...(item ? [analysing(item.id)] : []),
        event(":aux-view/set-mode", { mode: ":stash", "close?": !item }),
      ],
    },
  );
});

openHeldTexts((state, order) => {
  const id = orderIds(state, stashOrder).find((item) => item === order[2]);
  // Asked for once more, it would close.
  const isOpen = id === state.edit?.stash?.["edited-id"];
  return id && (isOpen ? [] : [event(":stash/edit", { id, "open?": true, "no-focus?": true })]);
});

handle(":stash/close-missing", ({ state }) => {
  const id = state.edit?.stash?.["edited-id"];
  const isMissing = id && !orderIds(state, stashOrder).includes(id);
  return isMissing ? { "dispatch-after": [event(":stash/edit", { "close?": true })] } : undefined;
});

afterChangesOf([stashOrder], event(":stash/close-missing"));
