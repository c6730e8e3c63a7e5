/*
 * Holds a message to the service back until unsent work has gone out, and warns instead when the
 * line is down. `askService` only builds an event, which the caller has to dispatch. Through
 * `:when-all-sent` it leads to `:sync/ask-service`, which checks topic and connection once more
 * before sending, since both may have changed during the wait.
 */
import type { ServiceMessage } from "@client/core/channels/realtime-channel";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { equal, type Keyword } from "@model/data";

type Asking = {
  readonly id: Keyword;
  readonly payload: object;
  readonly topic: Topic | undefined;
  readonly "on-error": readonly AppEvent[];
};

declare module "@client/core/loop/events" {
  interface Events {
    ":sync/ask-service": Asking;
  }
}

function refusal({ text }: HandlerContext, then: readonly AppEvent[]): AppEvent {
  const message = text("sync/needs-connection", "This needs a connection. Please try again after syncing.");
  const notice = event(":notifications/show", { kind: ":warn", message, "disappear-after": 5000 });
  return event(":dispatch-all", { events: [notice, ...then] });
}

/**
 * Sends a message about the open draft once the service has every word of it. Without a line the writer is
 * told at once, and `onError` follows.
 */
export function askService(
  context: HandlerContext,
  id: Keyword,
  payload: object,
  ...onError: AppEvent[]
): AppEvent {
  const refused = refusal(context, onError);
  if (!isChannelConnected(context.state)) return refused;
  const then = event(":sync/ask-service", { id, payload, topic: context.state.topic, "on-error": onError });
  return event(":when-all-sent", { then, "on-stored-work": refused });
}

handle(":sync/ask-service", (context, { id, payload, topic, "on-error": onError }) => {
  // Another topic is open by now, so the message is dropped without a warning, and the `on-error`
  // events don't run either.
  if (!equal(topic, context.state.topic)) return undefined;
  if (!isChannelConnected(context.state)) return { dispatch: [refusal(context, onError)] };
  // `topic` comes last and so wins over one in the payload.
  const message: ServiceMessage = [id, { ...payload, topic }];
  return { backend: [message] };
});
