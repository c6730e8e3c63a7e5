// Fills the open draft or the desk, to see how they bear it.
import type { Delayed } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { ScriptId } from "@client/core/records/script-records";
import { wholeCopies } from "@features/comments/composer/selected-copies";
import { sendingEvents } from "@features/comments/composer/write-events";
import { commentContexts } from "@model/comments/records";
import { keys, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type HoldsDocument, orderParagraphs } from "@model/document/paragraph";
import { emptyRichText } from "@model/document/rich-text";
import { stashParagraphsOps } from "@model/operations/making/stash";
import type { Random } from "@model/operations/random";
import type { DocumentOperation } from "@model/operations/types";
import { beatOrder } from "@model/outline/outline";
import { randomIn } from "./generators";
import { warn } from "./notice";

declare module "@client/core/loop/events" {
  interface Events {
    ":dev/add-test-comments": { readonly "parent-count"?: number; readonly "total-comments"?: number };
    ":dev/add-stashes": { readonly "total-stashes": number };
    ":dev/add-script": { readonly title: string };
    ":dev/add-scripts": { readonly "total-scripts": number };
    ":dev/fetch-all-scripts": null;
    ":dev/reset-skills": null;
    ":dev/start-perf-timer": string;
    ":dev/stop-perf-timer": string;
  }
}

const words = "river lantern hinge paper morning anchor copper distance signal orchard".split(" ");

/** More at once would keep the window from answering. */
const COMMENTS_AT_ONCE = 10;
/**
 * Milliseconds between batches. With 500 comments there are 50 batches, and the last is due after
 * 49 × 150 = 7350 ms.
 */
const COMMENTS_PAUSE = 150;

handle(":dev/add-test-comments", (context, payload) => {
  const { "parent-count": parentCount = 10, "total-comments": total = 500 } = payload ?? {};
  const paragraphs = orderParagraphs(context.state);
  // Must come before the picks below, which need at least one paragraph to choose from.
  if (paragraphs.length === 0) return warn("There is no paragraph to comment on.");
  const random = randomIn(context);
  // Picks may repeat, so fewer than `parentCount` paragraphs can end up with comments, and the
  // numbering in the text starts again at 1 for each pick.
  const events = Array.from({ length: parentCount }, () => random.pick(paragraphs)).flatMap((paragraph) => {
    const copies = wholeCopies(paragraph);
    // Rounds down: a total of 505 over 10 picks still makes 500 comments, and a total below the
    // number of picks makes none.
    return Array.from({ length: Math.floor(total / parentCount) }, (_, k) =>
      sendingEvents(context, {
        id: context.newId(),
        content: { t: `comment on ${paragraph.id} # ${k + 1} ${random.pick(words)}` },
        info: { paragraphs: copies },
        "paragraph-id": paragraph.id,
        "paragraph-contexts": commentContexts(copies),
        "change-id": context.state.outbox?.["base-id"],
      }),
    );
  });
  const dispatch: Delayed[] = [];
  // Slices by comment and flattens afterwards, so the events that send one comment stay together
  // in a batch.
  for (let k = 0; k < events.length; k += COMMENTS_AT_ONCE) {
    const batch = events.slice(k, k + COMMENTS_AT_ONCE).flat();
    dispatch.push({
      event: event(":dispatch-all", { events: batch }),
      "delay-ms": (k / COMMENTS_AT_ONCE) * COMMENTS_PAUSE,
    });
  }
  return { dispatch };
});

const BEATS_PER_ITEM = 5;

/** A new stash item with the words of five random beats; few beats are taken again and again. */
export function randomStashOps(
  state: HoldsDocument & HandlerContext["state"],
  random: Random,
  now: Date,
): readonly [DocumentOperation, DocumentOperation] {
  const beats = orderParagraphs(state, null, beatOrder(state));
  // The remainder wraps round the board: three beats are taken as 0, 1, 2, 0, 1. An empty board
  // would yield undefined entries, so callers must make sure there is a beat first.
  const first = Array.from({ length: BEATS_PER_ITEM }, (_, k) => beats[k % beats.length]!);
  // Each beat draws its sort key once, before sorting. Drawing inside the comparison would give
  // inconsistent answers for the same pair.
  const shuffled = first.map((beat) => [random.below(2 ** 30), beat] as const).sort(([a], [b]) => a - b);
  // A beat as it is has no place in a text.
  const kind = state.app === "plumetta" ? ":general" : ":action";
  // A beat's title is used if it has text, otherwise its content, and an empty text if it has
  // neither.
  const copies = shuffled.map(([, { title, content }]) =>
    newParagraph(kind, { content: title?.t ? title : (content ?? emptyRichText) }),
  );
  // The item starts with no beats of its own. `insert` has to come first in the result, because
  // the second operation addresses the paragraphs inside the item that it creates.
  const [item, insert] = stashParagraphsOps(state, { "beat-ids": setOf() }, { now });
  return [
    insert,
    [
      ":insert-paragraphs-after",
      { path: childOrder(item.id), "after-paragraph-id": null, paragraphs: copies },
    ],
  ];
}

handle(":dev/add-stashes", (context, { "total-stashes": total }) => {
  const { state, now } = context;
  if (beatOrder(state).length === 0) return warn("The board has no beats to copy.");
  const random = randomIn(context);
  // All items are worked out from the same state, and they share one `random` so that its draws
  // carry on from item to item. Each yields two operations, so 100 stashes become 200 in a single
  // flat list, with each item's pair still in order.
  return {
    "document-ops": Array.from({ length: total }, () => randomStashOps(state, random, new Date(now))).flat(),
    "dispatch-after": [event(":document/update-doc-infos")],
  };
});

handle(":dev/add-script", (_, { title }) => ({
  http: { method: ":post", uri: "/scripts", params: { title }, "on-error": event(":scripts.new/failed", {}) },
}));

const SCRIPT_PAUSE = 10;
const REFRESH_AFTER = 200;

// For 200 scripts the requests go out from 0 to 1990 ms and the desk is fetched at 2190 ms. That
// is a fixed delay after the last request, not a wait for the answers. `Math.max` keeps the delay
// at 200 ms when the total is 0.
handle(":dev/add-scripts", (_, { "total-scripts": total }) => ({
  dispatch: [
    ...Array.from({ length: total }, (_item, k) => ({
      event: event(":dev/add-script", { title: `script-${k}` }),
      "delay-ms": SCRIPT_PAUSE * k,
    })),
    {
      event: event(":desk/fetch", { "force?": true }),
      "delay-ms": SCRIPT_PAUSE * Math.max(0, total - 1) + REFRESH_AFTER,
    },
  ],
}));

const SCRIPTS_PER_REQUEST = 1000;

handle(":dev/fetch-all-scripts", ({ state }) => {
  const ids: readonly ScriptId[] = [...keys(state["scripts/stale"])];
  // Rounding up keeps the remainder: 2500 ids make pieces of 1000, 1000 and 500. Without ids there
  // are no pieces and nothing is fetched.
  const pieces = Array.from({ length: Math.ceil(ids.length / SCRIPTS_PER_REQUEST) }, (_, k) =>
    ids.slice(k * SCRIPTS_PER_REQUEST, (k + 1) * SCRIPTS_PER_REQUEST),
  );
  return {
    dispatch: pieces.map((piece) =>
      event(":remote/fetch", {
        path: [":desk/state", ":scripts-fetch"],
        remote: [":scripts", { ids: piece }] as const,
        "force?": true,
      }),
    ),
  };
});

// `void` turns the result into undefined, so the handler returns no effects. The timer is found
// again by its label, so the stop event must carry the same string.
handle(":dev/start-perf-timer", (_, label) => void console.time(label));
handle(":dev/stop-perf-timer", (_, label) => void console.timeEnd(label));
