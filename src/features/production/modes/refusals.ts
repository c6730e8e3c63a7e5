import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext } from "@client/core/loop/events";
import { isChannelConnected } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";

export const warning = (message: string): Effects => ({
  dispatch: [event(":notifications/show", { kind: ":warn", message })],
});

export const mayWrite = (state: State): boolean =>
  state.topic?.[0] === ":drafts" && !state.edit?.["readonly?"];

export const isMainDraft = (state: State): boolean => Boolean(state.edit?.draft?.master);

/** For what only the service can do; nothing while it can be reached. */
export const offlineRefusal = ({ state, text }: HandlerContext): Effects | undefined =>
  isChannelConnected(state)
    ? undefined
    : warning(text("production/offline", "This needs a connection. Please try again when you are online."));
