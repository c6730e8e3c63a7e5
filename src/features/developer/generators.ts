// Random edits in the first paragraph, while the line comes and goes.

import { log } from "@client/core/errors/log";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText } from "@model/document/rich-text";
import { type Random, randomOf } from "@model/operations/random";
import { warn } from "./notice";
import { randomTextOp } from "./random-edits";

/**
 * State of a run, kept under `:dev` so that it outlasts the single step. `gen-steps` counts the
 * steps done, `stop?` ends the run at its next step, and `alphabet` replaces the default letters.
 */
declare module "./always-events" {
  interface DeveloperState {
    readonly "gen-steps"?: number;
    readonly gen?: {
      readonly alphabet?: string;
      readonly "stop?"?: boolean;
      /** Every step takes the first. */
      readonly pending?: readonly unknown[];
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Types at random in the first paragraph of the open draft. */
    ":dev/start-gen": null;
    ":dev/gen-step": null;
  }
}

/**
 * Compared with a count that starts at 0, so an undisturbed run makes 51 edits, at counts 0 to 50.
 */
const LAST_STEP = 50;

const firstParagraph = (state: State): Paragraph | undefined => orderParagraphs(state)[0];

/** Another course in every run. */
export const randomIn = ({ newId }: HandlerContext): Random =>
  randomOf(Number.parseInt(newId().slice(0, 8), 16));

handle(":dev/start-gen", ({ state }) =>
  firstParagraph(state)
    ? {
        "apply-ops": [setAt([":dev", ":gen-steps"], 0), setAt([":dev", ":gen", ":stop?"], false)],
        "dispatch-after": [event(":dev/gen-step")],
      }
    : warn("There is no paragraph to write in."),
);

handle(":dev/gen-step", (context) => {
  const { state } = context;
  const gen = state.dev?.gen;
  const count = state.dev?.["gen-steps"] ?? 0;
  const first = firstParagraph(state);
  // Each step schedules the next, so returning without effects here ends the whole run.
  if (!first || state.crash || state.edit?.["forking?"] || gen?.["stop?"]) return;
  const random = randomIn(context);
  const content = first.content ?? emptyRichText;
  // `max-len` bounds insertions alone: they add one character, while a deletion or bold may still
  // span the whole text.
  const edit = randomTextOp(random, content, {
    "max-len": 1,
    ...(gen?.alphabet && { alphabet: gen.alphabet }),
  });
  log.info("editor.developer", "GEN", content, edit);
  // The last step never disconnects, and it connects if the channel is down, as the comparison
  // that follows concerns the backend. `connect` and `disconnect-channel` test opposite values of
  // `isConnected`, so they can't both be true in one step.
  const isLast = count >= LAST_STEP;
  const isConnected = isChannelConnected(state);
  return {
    "apply-ops": [
      setAt([":dev", ":gen-steps"], count + 1),
      setAt([":dev", ":gen", ":pending"], gen?.pending?.slice(1) ?? []),
    ],
    connect: !isConnected && (isLast || random.once(20)),
    "disconnect-channel": isConnected && !isLast && random.once(20),
    dispatch: [
      event(":change-content", { "paragraph-id": first.id, change: [edit] }),
      isLast
        ? event(":dev/compare-backend-first-p")
        : { event: event(":dev/gen-step"), "delay-ms": 12 + random.below(50) },
    ],
  };
});
