import type { Effects } from "../loop/effects";
import { event, type HandlerContext } from "../loop/events";
import { isChannelConnected } from "../state/accessors";

/** For what only the service can do; nothing while it can be reached. */
export const offlineRefusal = ({ state, text }: HandlerContext): Effects | undefined => {
  if (isChannelConnected(state)) return undefined;
  const message = text(
    "production/offline",
    "This needs a connection. Please try again when you are online.",
  );
  return { dispatch: [event(":notifications/show", { kind: ":warn", message })] };
};
