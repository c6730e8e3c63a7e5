// The reviewer's side: starting a review, and concluding it.

import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { pageWindowTopParagraphId } from "@client/core/state/accessors";
import { positionPath } from "@client/core/state/reading-position";
import type { State } from "@client/core/state/state";
import { isSeen } from "@client/ui/seen";
import { values } from "@model/data";
import { reviewById, toolsOps } from "./state";
import { toReview } from "./topics";

type Conclusion = { readonly "review-id": string; readonly conclusion: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":reviews/toggle-tools": null;
    ":reviews/open-tutorial": null;
    ":reviews/close-tutorial": null;
    ":reviews/started": { readonly "review-id"?: string; readonly "draft-id"?: string };
    /** Asks about a comment that is being written, and then whether to conclude. */
    ":reviews/?conclude": Conclusion;
    ":reviews/conclude": Conclusion & { readonly tries?: number };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":reviews/start": (link: { readonly token: string }) => object;
    ":reviews/conclude": (conclusion: Conclusion) => object;
  }
}

const TUTORIAL = ":reviews/tutorial";

handle(":reviews/toggle-tools", ({ state }) => ({
  "apply-ops": toolsOps({ "open?": !state.edit?.["review-tools"]?.["open?"] }),
}));

handle(":reviews/open-tutorial", () => ({ "apply-ops": toolsOps({ "tutorial?": true }) }));
handle(":reviews/close-tutorial", ({ state }) => ({
  "apply-ops": toolsOps({ "tutorial?": false }),
  dispatch: isSeen(state, TUTORIAL) ? [] : [event(":ui/mark-seen", { item: TUTORIAL })],
}));

handle(":reviews/started", ({ state }, { "review-id": id, "draft-id": draftId }) => {
  if (!id || !draftId || state.topic?.[0] !== ":reviews-pre") return;
  const isKnown = reviewById(state, id)?.["resolved-at"] || isSeen(state, TUTORIAL);
  const dispatch = isKnown ? [] : [event(":reviews/open-tutorial")];
  const place = { "paragraph-id": pageWindowTopParagraphId(state) };
  return {
    // What they have started is a review of its own, where they read on.
    "dispatch-first": [event(":settings/set", { p: positionPath(id), v: place })],
    dispatch: [event(":transition", { topic: toReview({ id, "draft-id": draftId }), dispatch })],
  };
});

handle(":reviews/?conclude", ({ text }, conclusion) => {
  const prompt = event(":ui.prompt/open", {
    message: text("reviews/conclude-prompt", "Conclude your review?"),
    info: text(
      "reviews/conclude-info",
      "Your comments and your conclusion will be published to all who can read the script. After that you can only reply.",
    ),
    "ok-label": text("reviews/conclude", "Conclude review"),
    then: event(":reviews/conclude", conclusion),
  });
  return { dispatch: [event(":comments/?close", { "after-events": [prompt], "all?": true })] };
});

const PAUSE = 200;
const MOST_TRIES = 75;

const hasUnsentComments = (state: State, reviewId: string): boolean =>
  [...values(state["unsent-comments"])].some(({ topic }) => topic?.[1] === reviewId);

handle(":reviews/conclude", ({ state, text }, { tries = 0, ...conclusion }) => {
  const id = conclusion["review-id"];
  if (state.edit?.["review-id"] !== id) return;
  const isUnsent = hasUnsentComments(state, id);
  if (isUnsent && tries < MOST_TRIES) {
    const again = event(":reviews/conclude", { ...conclusion, tries: tries + 1 });
    return { "apply-ops": toolsOps({ "waiting?": true }), dispatch: [{ event: again, "delay-ms": PAUSE }] };
  }
  const done = toolsOps({ "waiting?": false });
  // A comment that the service has refused is back in its input.
  if (isUnsent || state.edit.comments?.["new-comment"]) {
    const message = text(
      "reviews/unsent-comments",
      "Some of your comments haven't been sent yet. Try again in a moment.",
    );
    return { "apply-ops": done, dispatch: [event(":notifications/show", { kind: ":warn", message })] };
  }
  const request = {
    action: action(":reviews/conclude", conclusion),
    then: event(":reviews/hand-back-conclusion", { "review-id": id }),
    "error-notice": { "default-message": text("reviews/conclude-error", "Error concluding review.") },
  };
  return { "apply-ops": done, mutate: [request] };
});
