// Entering and leaving a review. It is no open draft: nothing is joined, stored or sent but comments.

import type { HttpFailure } from "@client/core/channels/backend-request";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { type Script, standInScriptId } from "@client/core/records/script-records";
import { onTopic, type TopicOf, topic as topicOf, topicUrlPath } from "@client/core/routes/topics";
import { unsentTextPath } from "@client/core/state/account-settings";
import { carriedEditState } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { EditState, State } from "@client/core/state/state";
import { question } from "@client/core/views/queries";
import { windowTitle } from "@features/drafts/set-up";
import { comparisonOps, showDocument } from "@features/snapshots/compare/state";
import { dict, equal, getIn, lookup } from "@model/data";
import { compareDocuments } from "@model/diff/compare";
import { snapshotHunks } from "@model/diff/hunks";
import type { Document } from "@model/document/paragraph";
import type { Review, ReviewData } from "@model/reviews/review";
import { conclusionText } from "./queries";
import { isLoaded, reviewById, toolsOps } from "./state";

type ReviewTopic = TopicOf<":reviews"> | TopicOf<":reviews-pre">;
type OfTopic = { readonly topic: ReviewTopic };

declare module "@client/core/loop/events" {
  interface Events {
    ":reviews/loaded": OfTopic;
    ":reviews/load-failed": OfTopic & { readonly reply?: HttpFailure };
    /** It was taken back, or its script was deleted. */
    ":reviews/closed": { readonly "review-id": string; readonly reply?: HttpFailure };
    /** In another window. This one would go on offering comments. */
    ":reviews/concluded": { readonly "review-id": string };
    /** The form is gone: what was typed there and isn't in the conclusion comes back, once. */
    ":reviews/hand-back-conclusion": { readonly "review-id": string };
  }
}

const LOAD_NOTICE = "review-load-error";
const boardFlag = { flag: ":outline/board?" } as const;

function fetching(topic: ReviewTopic): AppEvent {
  const asked =
    topic[0] === ":reviews"
      ? { path: [":reviews/data", topic[1]], remote: question(":reviews/data", topic[1], topic[2]) }
      : { path: [":reviews/by-token", topic[1]], remote: question(":reviews/by-token", topic[1]) };
  return event(":remote/fetch", {
    ...asked,
    "force?": true,
    // A review that is taken back leaves nothing on the reviewer's device.
    "no-cache?": true,
    then: event(":reviews/loaded", { topic }),
    "on-error": event(":reviews/load-failed", { topic }),
  });
}

function enter(state: State, topic: ReviewTopic): Effects {
  const { sidebar } = state.edit ?? {};
  const edit: EditState = {
    ...carriedEditState(state),
    "after-load": undefined,
    "alert-bar": undefined,
    "sidebar-right": undefined,
    sidebar: state.topic?.[0] === ":drafts" || state.topic?.[0] === ":reviews" ? sidebar : undefined,
    "readonly?": true,
    loading: ":document",
    "page/window": { "loading?": true, "display-lines": 54 },
    "review-tools": { "open?": topic[0] === ":reviews-pre" || state.topic?.[0] !== ":reviews-pre" },
  };
  return {
    "set-browser-path": { path: topicUrlPath(topic), topic },
    "reset-ops": [setAt([":edit"], edit), setAt([":comments"], dict())],
    dispatch: [
      event(":ui/toggle-off", boardFlag),
      event(":desk/refresh-current-account", {}),
      fetching(topic),
    ],
  };
}

function leave({ edit }: State): Effects {
  const id = edit?.["review-id"];
  return {
    "reset-ops": [
      ...[":document", ":comments"].map((key) => ({ p: [], unset: key })),
      ...[":analysis", ":review-id", ":review-tools", ":draft"].map((key) => ({ p: [":edit"], unset: key })),
      ...(id ? [{ p: [":scripts"], unset: standInScriptId(id) }] : []),
    ],
    "dispatch-first": id ? [event(":settings/remember-focus-exit", {})] : [],
    dispatch: [event(":notifications/dismiss", { "notification-id": LOAD_NOTICE, "force?": true })],
  };
}

/** What was pushed while the line was gone has to be fetched, and the review may have been closed. */
function onConnect({ edit }: State): Effects | undefined {
  const id = edit?.["review-id"];
  if (!id) return undefined;
  const fetch = event(":remote/fetch", {
    path: [":review-info", id],
    remote: question(":review-info", id),
    "force?": true,
    then: event(":comments/reload-for-draft"),
    "and-then": event(":reviews/hand-back-conclusion", { "review-id": id }),
    "on-error": event(":reviews/closed", { "review-id": id }),
  });
  return { dispatch: [fetch] };
}

onTopic(":reviews", { transition: enter, exit: leave, "on-connect": onConnect });
onTopic(":reviews-pre", { transition: enter, exit: leave });

handle(":reviews/concluded", ({ state }, { "review-id": id }) =>
  state.edit?.["review-id"] === id ? onConnect(state) : undefined,
);

handle(":reviews/load-failed", ({ state, text }, { topic, reply }) => {
  if (!equal(topic, state.topic)) return;
  const notice = event(":notifications/show", {
    "notification-id": LOAD_NOTICE,
    kind: ":error",
    message: text("reviews/load-error", "Error loading review."),
  });
  return {
    "apply-ops": [
      setAt([":edit", ":loading"], ":error"),
      ...toolsOps({ "open?": false, "refused?": reply?.status === 404 }),
    ],
    dispatch: [notice],
  };
});

function typedConclusion(state: State, id: string): string {
  const typed = getIn(state, unsentTextPath(state["current-account"]?.id, conclusionText(id)));
  return typeof typed === "string" ? typed.trim() : "";
}

const handBack = (conclusion: string) =>
  event(":comments/hand-back-unfinished", { contents: [{ t: conclusion }] });

handle(":reviews/hand-back-conclusion", ({ state }, { "review-id": id }) => {
  const review = reviewById(state, id);
  const typed = typedConclusion(state, id);
  if (!typed || !review?.["resolved-at"]) return;
  // Another window may have gone on from the same words.
  const isSent = review.conclusion?.startsWith(typed);
  return {
    dispatch: eventList(
      !isSent && handBack(typed),
      event(":settings/keep-unsent", { p: conclusionText(id), v: null }),
    ),
  };
});

handle(":reviews/closed", ({ state, text }, { "review-id": id, reply }) => {
  if (state.topic?.[0] !== ":reviews" || state.topic[1] !== id || (reply && reply.status !== 404)) return;
  const notice = event(":notifications/show", {
    "notification-id": `review-closed ${id}`,
    kind: ":warn",
    message: text("reviews/removed", "Review was removed"),
  });
  return {
    "drop-typing": true,
    "dispatch-first": [event(":comments/hand-back-unfinished"), handBack(typedConclusion(state, id))],
    "dispatch-after": [event(":transition", { topic: topicOf(":desk"), dispatch: [notice] })],
  };
});

/** The page reads its headers, numbers and tags from a script. */
const standInScript = ({ id, info }: Review, data: Partial<ReviewData>): Script => ({
  id: standInScriptId(id),
  title: info.title,
  subtitle: info.subtitle,
  "written-by": info["written-by"],
  "tag-ids": data["tag-ids"],
  info: { page: data.page },
});

/** A re-review marks what has changed since the earlier one. */
function showingText(
  { state, text }: HandlerContext,
  document: Document,
  earlier: Document | undefined,
): Effects {
  if (!earlier) return showDocument(state, document);
  const compared = compareDocuments(earlier, document, null);
  if (compared !== ":error")
    return mergeEffects(showDocument(state, compared.document), {
      "apply-ops": comparisonOps({
        ...snapshotHunks(compared.document, compared.info),
        "marks-mode": ":by-type",
      }),
      dispatch: [event(":ui/set-value", { setting: ":snapshots/diff-idx", value: -1 })],
    });
  const message = text("reviews/no-changes", "The changes since the last review could not be marked.");
  return mergeEffects(showDocument(state, document), {
    dispatch: [event(":notifications/show", { kind: ":warn", "report?": true, message })],
  });
}

const forgetData = setAt([":reviews/data"], null);

handle(":reviews/loaded", (context, { topic }) => {
  const { state } = context;
  if (!equal(topic, state.topic) || state.document) return { "apply-ops": [forgetData] };
  const linked = topic[0] === ":reviews-pre" ? lookup(state["reviews/by-token"], topic[1]) : undefined;
  if (linked?.["archived-at"]) return { "apply-ops": [setAt([":edit", ":loading"], ":error")] };
  const review = reviewById(state, linked ? linked.id : topic[1]);
  const data = lookup(state["reviews/data"], review?.id ?? "");
  if (!isLoaded(review) || !data?.document) return { dispatch: [event(":reviews/load-failed", { topic })] };
  const earlier = lookup(state["reviews/data"], review["based-on"] ?? "")?.document;
  const script = standInScript(review, data);
  const parts = { "script?": !review.outline, "outline?": Boolean(review.outline) };
  const draft = { id: review["draft-id"], "script-id": script.id, info: { "excerpt-config": parts } };
  const installing: Effects = {
    "set-title": windowTitle(review.info, context.text),
    "apply-ops": [
      forgetData,
      setAt([":scripts", standInScriptId(review.id)], script),
      setAt([":edit", ":draft"], draft),
      setAt([":edit", ":review-id"], review.id),
      setAt([":edit", ":loading"], ":done"),
      { p: [":edit"], unset: ":after-load" },
    ],
    dispatch: [
      ...eventList(
        review.outline && event(":ui/toggle-on", boardFlag),
        event(":document/index"),
        !linked && event(":comments/reload-for-draft"),
        event(":reviews/hand-back-conclusion", { "review-id": review.id }),
      ),
      {
        event: event(":settings/remember-focus-auto", { "draft-id": review.id, "init?": true }),
        "delay-ms": 1500,
      },
      ...(state.edit?.["after-load"] ?? []),
    ],
  };
  return mergeEffects(installing, showingText(context, data.document, earlier));
});

export const toReview = ({ id, "draft-id": draftId }: Pick<Review, "id" | "draft-id">) =>
  topicOf(":reviews", id, draftId);
