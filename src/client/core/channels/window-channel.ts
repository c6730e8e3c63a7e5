import { getIn, type Keyword, print } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { log } from "../errors/log";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { type AppEvent, event } from "../loop/events";
import type { Topic } from "../routes/topics";
import { isChannelConnected } from "../state/accessors";
import type { State } from "../state/state";
import { leaveScreen } from "../window/leaving";

const NAMESPACE = "editor.system.broadcast-channel";

/** What windows on one draft tell each other; the payload names the draft by its topic. */
type WindowMessage = readonly [
  kind: Keyword,
  payload: { readonly topic: Topic; readonly [key: string]: unknown },
];

export interface WindowChannel {
  /** Tells this window from the others of the same browser. */
  readonly tabId: string;
  /** Opens the draft's channel and announces this window as the one that leads. */
  join(draftId: DraftId): void;
  leave(draftId: DraftId): void;
  announceLeader(draftId: DraftId): void;
  send(message: WindowMessage): void;
}

declare module "../loop/components" {
  interface Components {
    readonly ":broadcast-channel": WindowChannel;
  }
}

type OfDraft = { readonly "draft-id": DraftId };

declare module "../loop/effects" {
  interface Effects {
    readonly "broadcast/connect-draft"?: OfDraft | null | false;
    readonly "broadcast/disconnect-draft"?: OfDraft | null | false;
    readonly "broadcast/lead-draft"?: OfDraft | null | false;
    readonly "broadcast/message"?: { readonly message: WindowMessage } | null | false;
  }
}

declare module "../loop/events" {
  interface Events {
    /** Another window opened this draft and leads now. */
    ":drafts/unset-leader": null;
    /** The writer went to another window of this draft, which leads now. */
    ":drafts/leader-changed": null;
  }
}

type Platform = {
  readonly tabId: string;
  /** Nothing where the browser has no channels between windows. */
  readonly openChannel: ((name: string) => BroadcastChannel) | undefined;
  readonly dispatch: (event: AppEvent) => void;
  /** What "force-desk" asks for. */
  readonly goToDesk: () => void;
};

export function openWindowChannel({ tabId, openChannel, dispatch, goToDesk }: Platform): WindowChannel {
  const channels = new Map<DraftId, BroadcastChannel>();

  const post = (channel: BroadcastChannel, kind: Keyword, payload: object = {}) => {
    try {
      channel.postMessage([kind.slice(1), { ...payload, "tab-id": tabId }]);
    } catch (error) {
      log.warn(NAMESPACE, print([kind, payload]), error);
    }
  };

  const receive = ({ data }: MessageEvent<unknown>) => {
    const [kind, sent] = Array.isArray(data) ? data : [];
    const sender = (sent as { "tab-id"?: unknown } | undefined)?.["tab-id"];
    log.info(NAMESPACE, ":editor.system.broadcast-channel/msg-received", tabId, sender, kind);
    const isOwn = sender === tabId;
    switch (kind) {
      case "new-leader":
        if (!isOwn) dispatch(event(":drafts/unset-leader"));
        break;
      case "changed-leader":
        if (!isOwn) dispatch(event(":drafts/leader-changed"));
        break;
      case "force-desk":
        if (!isOwn) goToDesk();
        break;
      default:
        log.warn(NAMESPACE, ":editor.system.broadcast-channel/on-message.no-callback", data);
    }
  };

  const leave = (draftId: DraftId) => {
    channels.get(draftId)?.close();
    channels.delete(draftId);
  };

  return {
    tabId,
    join(draftId) {
      if (!openChannel) return;
      // An old channel of the same draft would go on sending this window to the desk.
      leave(draftId);
      const channel = openChannel(draftId);
      log.info(NAMESPACE, "open", draftId);
      channels.set(draftId, channel);
      post(channel, ":new-leader");
      channel.onmessage = receive;
    },
    leave,
    announceLeader(draftId) {
      const channel = channels.get(draftId);
      if (channel) post(channel, ":changed-leader");
    },
    send([kind, payload]) {
      if (!openChannel) return;
      const draftId = payload.topic?.[1];
      if (!draftId) {
        log.warn(NAMESPACE, "A message without a draft", kind);
        return;
      }
      const channel = channels.get(draftId as DraftId);
      if (!channel) return;
      post(channel, kind, payload);
      log.info(NAMESPACE, ":editor.system.broadcast-channel/message-sent", kind);
    },
  };
}

/** With a line and without a record that another window waits for, a window may stay. */
export const mayStayInDraft = (state: State): boolean =>
  isChannelConnected(state) && getIn(state, [":edit", ":wip", ":lock"]) !== ":held";

component(":broadcast-channel", {
  uses: [":main-events", ":app-state"],
  start(parts, { window, newId }) {
    const { put } = parts[":main-events"];
    return openWindowChannel({
      tabId: newId(),
      openChannel: window.BroadcastChannel && ((name) => new window.BroadcastChannel(name)),
      dispatch: put,
      goToDesk: () => {
        if (mayStayInDraft(parts[":app-state"].value)) return;
        leaveScreen(window);
        put(event(":transition", { topic: [":desk"] }));
      },
    });
  },
  resume: kept,
});

effect("broadcast/connect-draft", (value, system) => system[":broadcast-channel"].join(value["draft-id"]));
effect("broadcast/disconnect-draft", (value, system) =>
  system[":broadcast-channel"].leave(value["draft-id"]),
);
effect("broadcast/lead-draft", (value, system) =>
  system[":broadcast-channel"].announceLeader(value["draft-id"]),
);
effect("broadcast/message", ({ message }, system) => system[":broadcast-channel"].send(message));
