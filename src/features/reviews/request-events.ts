// The writer's side: filling in a request, and sending it.

import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { isChannelConnected } from "@client/core/state/accessors";
import { unsentTextPath } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import { selectedParts } from "@client/richtext/selected-paragraphs";
import { notConnected } from "@features/snapshots/texts";
import { getIn, indexOfId } from "@model/data";
import { orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Review } from "@model/reviews/review";
import { requestText } from "./queries";
import { formOps, type RequestSettings, reviewById } from "./state";

type ReviewRequest = RequestSettings & {
  readonly "draft-id": string;
  /** Without one, the service takes a snapshot of the draft as it is. */
  readonly "snapshot-id"?: string;
  readonly "paragraph-ids"?: readonly ParagraphId[];
};

declare module "@client/core/loop/events" {
  interface Events {
    ":doc-menu.review/toggle": {
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
      /** No re-review, whatever the form was last used for. */
      readonly "new-review?"?: boolean;
      readonly settings?: RequestSettings;
      readonly "clear?"?: boolean;
    };
    ":doc-menu.review/set-settings": RequestSettings;
    ":doc-menu.review/toggle-share-menu": { readonly "review-id"?: string; readonly "close?"?: boolean };
    ":reviews/create": null;
    ":reviews/send-request": { readonly request: ReviewRequest };
    ":reviews/draft-not-sent": null;
    ":reviews/created": { readonly "review-id"?: string; readonly "not-mailed?"?: boolean };
    ":reviews/re-request": { readonly review: Review };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":reviews/create": (request: ReviewRequest) => object;
    ":reviews/archive": (review: { readonly "review-id": string }) => object;
  }
}

const formOf = (state: State) => state.edit?.["review-request"] ?? {};

export const whole: RequestSettings = { "full?": true };

const requestKey = (state: State, basedOn = formOf(state)["based-on"]): string =>
  basedOn ?? state.edit?.draft?.id ?? "";

const settingsOf = (state: State, key = requestKey(state)): RequestSettings | undefined =>
  // Safe: only this module writes it.
  getIn(state, unsentTextPath(state["current-account"]?.id, requestText(key))) as RequestSettings | undefined;

const keeping = (key: string, settings: RequestSettings | null) =>
  event(":settings/keep-unsent", { p: requestText(key), v: settings });

/** Of the text only, and also when the selection lies within one paragraph. */
function selectedIds(state: State): readonly ParagraphId[] {
  const { "paragraph-id": id, length } = state.edit?.tfm ?? {};
  const held = selectedParts(state);
  const ids = held.length > 0 ? held.map(([paragraph]) => paragraph.id) : id && length ? [id] : [];
  const order = orderIds(state);
  return ids.filter((each) => indexOfId(order, each) >= 0);
}

handle(":doc-menu.review/toggle", ({ state }, how = {}) => {
  const form = formOf(state);
  const isOpen = how["open?"] ?? (!how["close?"] && !form["requesting?"]);
  if (!isOpen && !form["requesting?"] && !how["clear?"]) return;
  const basedOn = how.settings?.["based-on"] ?? (how["new-review?"] ? null : form["based-on"]);
  const key = requestKey(state, basedOn);
  return {
    "apply-ops": formOps({
      "requesting?": isOpen,
      "based-on": basedOn,
      errors: null,
      "waiting?": false,
      ...(isOpen && { "selected-ids": selectedIds(state), "share-menu-id": null }),
    }),
    dispatch: eventList(
      isOpen && !isCreating(state) && event(":mutate/clear", { key: ":reviews/create" }),
      how["clear?"] && keeping(key, null),
      how.settings && keeping(key, { ...how.settings, ...settingsOf(state, key) }),
    ),
  };
});

closeOnEscape("reviews", event(":doc-menu.review/toggle", { "close?": true }));

handle(":doc-menu.review/set-settings", ({ state }, changes) => ({
  dispatch: [keeping(requestKey(state), { ...(settingsOf(state) ?? whole), ...changes })],
}));

handle(":doc-menu.review/toggle-share-menu", ({ state }, { "review-id": id, "close?": closes }) => ({
  "apply-ops": formOps({ "share-menu-id": closes || id === formOf(state)["share-menu-id"] ? null : id }),
}));

handle(":reviews/re-request", (_, { review }) => {
  // Who was shown a part gets the whole only if the writer chooses that.
  const isWhole = !review.outline && !review["partial?"];
  const settings = { "based-on": review.id, "full?": isWhole, outline: Boolean(review.outline) };
  return { dispatch: [event(":doc-menu.review/toggle", { "open?": true, settings })] };
});

function isCreating(state: State): boolean {
  return Boolean(getIn(state.edit?.mutations, [":reviews/create", ":pending?"]));
}

function requestOf(state: State, draftId: string): ReviewRequest {
  const settings = settingsOf(state) ?? whole;
  const { "selected-ids": ids = [] } = formOf(state);
  const isPart = !settings["full?"] && !settings.outline;
  const sharesAll = isPart && ids.length === 0 && state.document?.format?.template === ":general";
  return {
    ...settings,
    ...(sharesAll ? whole : isPart && { "paragraph-ids": ids }),
    email: settings.delivery === ":email" ? (settings.email ?? "") : undefined,
    "draft-id": draftId,
    "snapshot-id": state.topic?.[0] === ":snapshots" ? state.topic[1] : undefined,
  };
}

handle(":reviews/create", ({ state }) => {
  const draftId = state.edit?.draft?.id;
  if (!draftId || formOf(state)["waiting?"] || isCreating(state)) return;
  const request = requestOf(state, draftId);
  const errors = {
    email: request.email !== undefined && !/^\S+@\S+$/.test(request.email),
    selection: request["paragraph-ids"]?.length === 0,
  };
  if (errors.email || errors.selection) return { "apply-ops": formOps({ errors }) };
  if (!isChannelConnected(state)) return { "apply-ops": formOps({ errors: null }), dispatch: [notConnected] };
  const then = event(":reviews/send-request", { request });
  return {
    "apply-ops": formOps({ errors: null, "waiting?": true }),
    dispatch: [event(":when-all-sent", { then, "on-stored-work": event(":reviews/draft-not-sent") })],
  };
});

handle(":reviews/draft-not-sent", ({ text }) => {
  const message = text(
    "reviews/not-saved",
    "Some changes of this draft haven't been saved yet. Try again in a moment.",
  );
  return {
    "apply-ops": formOps({ "waiting?": false }),
    dispatch: [event(":notifications/show", { kind: ":warn", message })],
  };
});

// Closing the form meanwhile gives the request up.
handle(":reviews/send-request", ({ state }, { request }) => {
  if (!formOf(state)["waiting?"]) return;
  const send = event(":mutate", {
    action: action(":reviews/create", request),
    then: event(":reviews/created", {}),
  });
  return { "apply-ops": formOps({ "waiting?": false }), "dispatch-after": [send] };
});

handle(":reviews/created", ({ state, asked, text }, { "review-id": id, "not-mailed?": isUnmailed }) => {
  const key = requestKey(asked);
  // By now the form may be for another review, and hold its message.
  const isOpen = key === requestKey(state);
  const closing = isOpen
    ? event(":doc-menu.review/toggle", { "close?": true, "clear?": true })
    : keeping(key, null);
  if (isOpen && reviewById(state, id)?.token)
    return { dispatch: [closing, event(":doc-menu.review/toggle-share-menu", { "review-id": id })] };
  const notice = isUnmailed
    ? event(":notifications/show", {
        kind: ":warn",
        message: text(
          "reviews/not-mailed",
          "The email could not be sent. The reviewer finds your request on their desk.",
        ),
      })
    : event(":notifications/flash", { emoji: "✅", message: text("reviews/sent", "Review request sent") });
  return { dispatch: [closing, notice] };
});
