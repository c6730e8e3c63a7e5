/*
 * Fetches the episodes of a season outline and the outline of an episode, keeps the season's
 * columns in order, creates episode scripts and moves beats between scripts. A refresh subscribes
 * to a query, and an index event then copies the answer from the query's path into `:edit`, where
 * the columns are derived from it. A new order shows here at once and goes out as a mutation,
 * while a counter of open orders holds back fetched episodes that could be older. A move of a beat
 * is one record at `movePath`, which each step checks or extends until a reload or a failure ends
 * it.
 */
import { whenLineIsBack } from "@client/core/channels/line-back";
import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { followState } from "@client/core/loop/state-followers";
import { action } from "@client/core/records/mutations";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { isChannelConnected, isOutboxEmpty } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { alsoOps } from "@client/core/state/undo-steps";
import { type Answer, question } from "@client/core/views/queries";
import { isWindowHidden } from "@client/sync/database-events";
import { equal, getIn, type Path } from "@model/data";
import { orderWithChange } from "@model/diff/order-diff";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { actsOf } from "@model/outline/outline";
import { type BoardColumn, changedNumbers, columnsAfterEdit, type Episode } from "@model/outline/season";
import { leftBehind, MoveWarnings } from "./move-controls";
import { allColumns, type LockedMove, movePath } from "./season-state";

/**
 * The draft that was open when the query was asked. The index handlers compare it with the one
 * open now and drop an answer for any other.
 */
type Fetched = { readonly "draft-id": DraftId };

declare module "@client/core/loop/events" {
  interface Events {
    ":bible/refresh-index": null;
    /** Fetches the episodes of an open season outline, or the season outline of an open episode. */
    ":outline/refresh-bible": null;
    ":outline/index-episodes": Fetched;
    /** Gives the season's columns this order, here at once and then for everybody. */
    ":outline/order-season": {
      /**
       * The wanted order, with the hidden episodes too, as `allColumns` gives them.
       */
      readonly columns: readonly BoardColumn[];
      /**
       * The order before the edit. It goes to the service as `known` and is what an undo returns
       * to.
       */
      readonly before: readonly BoardColumn[];
      /** With the newest step, in one of its own if the document hasn't changed, or not at all. */
      readonly undone?: ":with-step" | ":alone";
    };
    /** Takes back one change of the order, or makes it again. What others have moved since stays. */
    ":outline/reorder-season": { readonly from: readonly BoardColumn[]; readonly to: readonly BoardColumn[] };
    ":outline/season-ordered": null;
    ":outline/ordering-failed": null;
    ":drafts/index-bible": Fetched;
    /** For one column of the season outline, or for all. */
    ":scripts.new/create-episodes": { readonly "episode-id"?: ParagraphId | undefined };
    ":scripts.new/episodes-prompt": { readonly "episode-id"?: ParagraphId | undefined };
    ":outline.move-locked/start": Pick<LockedMove, "beat-id" | "draft-id" | "inbox?" | "column-index">;
    ":outline.move-locked/choose-target": {
      /**
       * Without a draft the target is the open season outline itself.
       */
      readonly "draft-id"?: DraftId | undefined;
      readonly "beat-id"?: ParagraphId | undefined;
    };
    ":outline.move-locked/execute": null;
    ":outline.move-locked/send": null;
    ":outline.move-locked/clear": null;
    ":outline.move-locked/reload": null;
    ":outline.move-locked/reload-now": null;
    ":outline.move-locked/failed": { readonly message?: string };
    ":outline.move-locked/check-line": null;
    ":backend/move-locked-beat-del-done": { readonly "moved-data": unknown };
    ":backend/move-locked-beat-ins-done": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** The columns by their scripts, and the outline's own by their first beats. */
    ":scripts/set-episode-order": (of: {
      readonly topic: State["topic"];
      /** The order that was changed. */
      readonly known: readonly string[];
      readonly order: readonly string[];
    }) => object;
    ":scripts.new/create-episodes": (of: {
      readonly topic: unknown;
      readonly "episode-id"?: ParagraphId | undefined;
    }) => object;
  }
}

function refreshBible({ state }: HandlerContext): Effects | undefined {
  const draftId = state.edit?.draft?.id;
  const scriptId = editedScriptId(state);
  const script = editedScript(state);
  // An episode needs a project to be asked about, while a season outline is fetched for even
  // without one.
  if (!draftId || !scriptId || !(script?.["project-id"] || state.edit?.["bible?"])) return undefined;
  const isSeason = state.edit?.["bible?"];
  // The two queries take different ids: a season outline is asked for by its draft, an episode by
  // its script.
  const route = isSeason ? question(":outline/episodes", draftId) : question(":outline/bible", scriptId);
  // Without a line what this device has kept will do.
  const then = event(isSeason ? ":outline/index-episodes" : ":drafts/index-bible", { "draft-id": draftId });
  return { subscribe: [{ route, then, "on-error": then }] };
}

handle(":outline/refresh-bible", refreshBible);
handle(":bible/refresh-index", refreshBible);
whenLineIsBack(({ topic }) => [topic?.[0] === ":drafts" && event(":outline/refresh-bible")]);

// The service tells of new episodes, but not of each character or storyline.
followState((before, now) => [
  isWindowHidden(before) &&
    !isWindowHidden(now) &&
    now.edit?.["bible-draft-id"] &&
    event(":outline/refresh-bible"),
]);

/** Safe: the service's answer to this query lies at its path. */
const fetched = <Id extends ":outline/bible" | ":outline/episodes">(state: State, id: Id, of: string) => {
  const path: Path = [id, of];
  return getIn(state, path) as Answer<Id>;
};

/** How many new orders the service has not answered yet. */
const openOrders = (state: State): number => state.edit?.outline?.["open-orders"] ?? 0;
/**
 * Gives an op, not a new state. The floor matters: at 0 an extra answer gives max(0, -1) = 0. If
 * -1 were kept, the next order would only bring the count to 0, and a fetched answer could
 * overwrite that order while it is still open.
 */
const countOrder = (state: State, change: 1 | -1) =>
  setAt([":edit", ":outline", ":open-orders"], Math.max(0, openOrders(state) + change));

handle(":outline/index-episodes", ({ state, now }, { "draft-id": id }) => {
  // The answer may be from before the new order, which fetches them once more.
  if (id !== state.edit?.draft?.id || openOrders(state) > 0) return;
  // Without an answer both lists become empty rather than undefined, and `columnsOf` takes an
  // empty list as fetched.
  const { episodes = [], hidden = [] } = fetched(state, ":outline/episodes", id) ?? {};
  return {
    "apply-ops": [
      setAt([":edit", ":outline", ":episodes"], episodes),
      setAt([":edit", ":outline", ":hidden-episodes"], hidden),
      setAt([":edit", ":bible", ":loaded-at"], now),
    ],
    dispatch: [event(":board/recalc-column-width")],
  };
});

const idsOf = (columns: readonly BoardColumn[]) => columns.map(({ id }) => id);

/**
 * For the service a column with a script goes by its `script-id`. Comparisons within this client
 * use `idsOf` instead.
 */
const storedIds = (columns: readonly BoardColumn[]) =>
  columns.map(({ id, episode }) => episode?.["script-id"] ?? id);

handle(":outline/order-season", ({ state }, { columns, before, undone }) => {
  // Drops deleted scripts, but only after `columnsAfterEdit` has seen them, so the edit is still
  // worked out on the full list.
  const here = (all: readonly BoardColumn[]) => all.filter(({ episode }) => episode?.hidden !== ":gone");
  const wanted = here(columnsAfterEdit(columns, actsOf(state)));
  // Without scripts there is nothing to number, or the episodes haven't come yet.
  if (!wanted.some(({ episode }) => episode)) return;
  // Stops when the edit has left the order as it shows anyway. Deleted scripts are missing on both
  // sides: when a column is added to "1 2 3 -4 5 6", both read 1 2 3 5 6 and the new one, so
  // nothing is sent and the others keep their numbers.
  if (equal(idsOf(wanted), idsOf(here(allColumns(state))))) return;
  // Maps a script to its new number; a script that is missing here keeps the one it has. When 4
  // moves to the front of "1 2 3 4", 4 gets 1, and 1, 2 and 3 get 2, 3 and 4.
  const numbers = new Map(changedNumbers(wanted));
  const numbered = (episodes: readonly Episode[] = []) =>
    episodes
      .filter(({ hidden }) => hidden !== ":gone")
      .map((episode) => ({ ...episode, number: numbers.get(episode["script-id"]) ?? episode.number }));
  const { episodes, "hidden-episodes": hidden } = state.edit?.outline ?? {};
  // Both directions carry the full orders rather than one move, because `:outline/reorder-season`
  // works out the difference and applies it to whatever order holds by then.
  const also = {
    undo: event(":outline/reorder-season", { from: wanted, to: before }),
    redo: event(":outline/reorder-season", { from: before, to: wanted }),
  };
  // The count rises in the same ops that renumber the episodes, so no fetched answer can slip in
  // between and put the old numbers back.
  return {
    "apply-ops": [
      countOrder(state, 1),
      ...(undone ? alsoOps(state, also, undone === ":alone") : []),
      setAt([":edit", ":outline", ":episodes"], numbered(episodes)),
      setAt([":edit", ":outline", ":hidden-episodes"], numbered(hidden)),
    ],
    mutate: [
      {
        action: action(":scripts/set-episode-order", {
          topic: state.topic,
          known: storedIds(before),
          order: storedIds(wanted),
        }),
        // After a lost line two orders could come the other way round.
        queue: [":outline/order"],
        then: event(":outline/season-ordered"),
        "on-error": event(":outline/ordering-failed"),
      },
    ],
  };
});

// The document changes right after this, and what it lacks until then would move the rest.
handle(":outline/reorder-season", ({ state }, { from, to }) => {
  // The order as it is now, which may hold moves of others made since the step.
  const now = allColumns(state);
  // Planned columns come from the document, which may lack one that this undo is about to bring
  // back. Those are taken from the recorded order.
  const own = to.filter(({ episode }) => !episode);
  // Later entries win in a Map, so a column that still exists is used as it is now, and the
  // recorded one only fills a gap.
  const known = new Map([...own, ...now].map((column) => [column.id, column]));
  // Applies just the change between the two recorded orders. If 4 was moved to the front of "1 2 3
  // 4" and a co-writer has made it "4 2 1 3", the undo gives "2 1 3 4": 4 goes back and the swap
  // of 1 and 2 stays.
  const order = orderWithChange(idsOf(now), idsOf(from), idsOf(to));
  // An id that neither list knows drops out here.
  const columns = order.flatMap((id) => known.get(id) ?? []);
  // Without `undone`, since replaying a step must not record another one.
  return { dispatch: [event(":outline/order-season", { columns, before: now })] };
});

// The count has to fall before the refresh, as `:outline/index-episodes` ignores answers while it
// is above 0. With two open orders the first answer leaves 1 and its fetch is passed over; the
// second leaves 0 and its fetch counts.
handle(":outline/season-ordered", ({ state }) => ({
  "apply-ops": [countOrder(state, -1)],
  "dispatch-after": [event(":outline/refresh-bible")],
}));

// After the notice a failure takes the same way as a success: the count falls, and the fetch
// replaces the order shown here with the one the service has.
handle(":outline/ordering-failed", ({ text }) => ({
  dispatch: [
    errorNotice(text("board/reorder-failed", "Error reordering episodes")),
    event(":outline/season-ordered"),
  ],
}));

handle(":drafts/index-bible", ({ state }, { "draft-id": id }) => {
  const { bible, script } = fetched(state, ":outline/bible", editedScriptId(state) ?? "") ?? {};
  // Without a season outline in the answer nothing is written, so one fetched earlier stays.
  if (id !== state.edit?.draft?.id || !bible) return;
  return {
    "apply-ops": [
      setAt([":edit", ":bible-draft-id"], bible.id),
      setAt([":edit", ":bible"], bible),
      setAt([":edit", ":bible-script"], script),
    ],
    "dispatch-after": [event(":analyzer/bible")],
  };
});

/** The service reads the draft for this, so it needs every word first. */
export const whenAllSent = ({ text }: HandlerContext, then: AppEvent, refused?: AppEvent): AppEvent =>
  event(":when-all-sent", {
    then,
    "on-stored-work":
      refused ?? errorNotice(text("sync/try-after-syncing", "Please try again after syncing")),
  });

handle(":scripts.new/episodes-prompt", ({ state, text }, payload) => {
  // Asked before the prompt opens, so nobody confirms something that can't start yet.
  // `:scripts.new/create-episodes` waits for the outbox once more, because words can be written
  // while the prompt is open.
  if (!isOutboxEmpty(state))
    return { dispatch: [errorNotice(text("sync/try-after-syncing", "Please try again after syncing"))] };
  // Counts the outline's own columns, not the episodes that have scripts: "1 2 X Y" gives 2.
  const count = payload?.["episode-id"] ? 1 : actsOf(state).length;
  if (count === 0) return;
  const prompt = event(":ui.prompt/open", {
    message: text("board/create-episode", "Create episode script?"),
    info: [
      count === 1
        ? text(
            "board/create-episode-info",
            "We will create a script for this episode with the corresponding plot outline and the bible's format pre-configured. This cannot be undone.",
          )
        : text(
            "board/create-episodes-info",
            "We will create %1 scripts for %1 episodes with the corresponding plot outline and the bible's format pre-configured. This cannot be undone.",
            [count],
          ),
      text(
        "board/episodes-shared",
        "Everybody who has the season outline will have these scripts, too, except for guests.",
      ),
      ...leftBehind(text),
    ],
    "beta?": true,
    then: event(":scripts.new/create-episodes", payload ?? {}),
  });
  return { dispatch: [prompt] };
});

handle(":scripts.new/create-episodes", (context, payload) => {
  const { "episode-id": id } = payload ?? {};
  // An event rather than a `mutate` effect, because `whenAllSent` needs something it can dispatch
  // later.
  const request = event(":mutate", {
    action: action(":scripts.new/create-episodes", { topic: context.state.topic, "episode-id": id }),
    then: event(":outline/refresh-bible"),
    "error-notice": { "default-message": context.text("board/episodes-failed", "Error creating episodes") },
  });
  return { dispatch: [whenAllSent(context, request)] };
});

/**
 * 300,000 milliseconds. The text of the reload prompt names the same 5 minutes, so the two have to
 * change together.
 */
const FRESH_MS = 5 * 60_000;

/**
 * A cleared move is null and one that never began is undefined; callers get undefined for both.
 */
const moveOf = (state: State) => state.edit?.outline?.["move-locked"] ?? undefined;
/**
 * Merges the change into the record as this state has it. Callers first make sure that there is a
 * move, or a record without a `beat-id` would come about.
 */
const changeMove = (state: State, change: Partial<LockedMove>) => [
  { p: movePath, set: { ...moveOf(state), ...change } },
];

handle(":outline.move-locked/start", ({ state, now, text }, move) => {
  // An outline that was never fetched counts as loaded at 0 and so is too old. Starting sets the
  // whole record, which removes the target and flags of an earlier move.
  if (now - (state.edit?.bible?.["loaded-at"] ?? 0) <= FRESH_MS)
    return { "apply-ops": [{ p: movePath, set: move }] };
  // The move isn't stored on this way, so it has to be started again after the reload.
  const prompt = event(":ui.prompt/open", {
    message: text("board/reload-first", "Please reload the bible before moving beats"),
    info: text(
      "board/reload-info",
      "We ask to reload every 5 minutes before moving so that data is not out of sync.",
    ),
    "ok-label": text("reload", "Reload"),
    then: event(":outline.move-locked/reload"),
  });
  return { dispatch: [prompt] };
});

handle(":outline.move-locked/choose-target", ({ state, text }, target) => {
  if (!moveOf(state)) return;
  const prompt = event(":ui.prompt/open", {
    message: text("board/confirm-move", "Confirm moving beat between scripts"),
    info: text("board/confirm-move-info", "You are about to move beats between episode scripts"),
    "info-kind": ":warn",
    body: <MoveWarnings />,
    "ok-label": text("board/move-ok", "Move beat to different episode"),
    then: event(":outline.move-locked/execute"),
    "cancel-event": event(":outline.move-locked/clear"),
  });
  // The target is stored before the prompt opens, since `:outline.move-locked/execute` gets no
  // payload and reads the record alone.
  return {
    "apply-ops": changeMove(state, {
      "target-draft-id": target["draft-id"],
      "target-beat-id": target["beat-id"],
    }),
    "dispatch-after": [prompt],
  };
});

handle(":outline.move-locked/clear", () => ({ "apply-ops": [{ p: movePath, set: null }] }));

handle(":outline.move-locked/execute", (context) => {
  const { state } = context;
  if (!moveOf(state)) return;
  // The move needs answers from the service step by step, so it doesn't begin without a channel.
  if (!isChannelConnected(state)) return { dispatch: [event(":outline.move-locked/failed")] };
  // `running?` must be set by the time `:outline.move-locked/send` comes, which does nothing
  // without it. If the outbox can't be emptied, the failure event also closes the dialog opened
  // here.
  return {
    "apply-ops": changeMove(state, { "running?": true }),
    dispatch: [
      event(":main-modal/open", { component: ":moving-beat" }),
      whenAllSent(context, event(":outline.move-locked/send"), event(":outline.move-locked/failed")),
    ],
  };
});

handle(":outline.move-locked/send", ({ state }) => {
  const move = moveOf(state);
  // The move may have been cleared while the outbox was being sent, for instance because the line
  // was lost.
  if (!move?.["running?"]) return;
  const of = { "beat-id": move["beat-id"], "bible-id": state.edit?.draft?.id };
  // A beat without a draft lies in the season outline, so that request goes to the open topic.
  return move["draft-id"]
    ? { backend: [[":drafts/move-episode-beat-out", { ...of, topic: [":drafts", move["draft-id"]] }]] }
    : { backend: [[":drafts/move-episode-beat-out-inbox", { ...of, topic: state.topic }]] };
});

handle(":backend/move-locked-beat-del-done", ({ state }, { "moved-data": moved }) => {
  const move = moveOf(state);
  // Only a running move goes on to the second half. The insertion waits for this event because it
  // needs the `moved-data` that the removal gives back.
  if (!move?.["running?"]) return;
  const target = move["target-draft-id"];
  const topic = target ? ([":drafts", target] as const) : state.topic;
  return {
    "apply-ops": changeMove(state, { "del-done?": true }),
    backend: [
      [
        ":drafts/move-episode-beat-in",
        { topic, "target-beat-id": move["target-beat-id"], "moved-data": moved },
      ],
    ],
  };
});

// `done?` is set a second before the reload, so a line lost in that second no longer counts as a
// failed move.
handle(":backend/move-locked-beat-ins-done", ({ state }) =>
  moveOf(state)
    ? {
        "apply-ops": changeMove(state, { "done?": true }),
        dispatch: [{ event: event(":outline.move-locked/reload"), "delay-ms": 1000 }],
      }
    : undefined,
);

// A reload waits for unsent work. If that can't be sent, the notice from `whenAllSent` shows and
// the page stays.
handle(":outline.move-locked/reload", (context) => ({
  dispatch: [whenAllSent(context, event(":outline.move-locked/reload-now"))],
}));

handle(":outline.move-locked/reload-now", () => ({ reload: true }));

// Clears the move before closing the dialog, then fetches the episodes again, because this client
// can't tell which half of the move was carried out.
handle(":outline.move-locked/failed", ({ text }, payload) => ({
  dispatch: [
    event(":outline.move-locked/clear"),
    event(":main-modal/close", { component: ":moving-beat" }),
    errorNotice(
      payload?.message ??
        text(
          "board/move-failed",
          "The move was not confirmed. The beat is whole, at its old place or at the new one.",
        ),
    ),
    event(":outline/refresh-bible"),
  ],
}));

handle(":outline.move-locked/check-line", ({ state }) => {
  const move = moveOf(state);
  // True only between execute and `done?`, so a lost line means nothing to a move whose target is
  // still being chosen.
  const isCutOff = move?.["running?"] && !move["done?"] && !isChannelConnected(state);
  return isCutOff ? { dispatch: [event(":outline.move-locked/failed")] } : undefined;
});

// Runs when the line comes back as well, but then the check finds the channel connected and does
// nothing.
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":outline.move-locked/check-line"));
