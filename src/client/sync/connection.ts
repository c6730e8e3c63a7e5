import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { topicMethod, topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import { documentHash } from "@model/operations/applying/document-hash";
import type { PathOperation } from "@model/operations/types";
import { forkEffects } from "./forks";
import { passRecordEffects } from "./left-work";
import { makeOpsEnvelope, sendEffects } from "./outbox";
import { setWip } from "./stored-work";

declare module "@client/core/loop/events" {
  interface Events {
    /** Brings the outbox into step with the service, after a lost connection or a write of the stored work. */
    ":rejoin": null;
    /** Keeps the text of the open draft in the browser when it is left next, whether all of it was sent or not. */
    ":sync/keep-text": null;
    /** The writer goes on without a connection. */
    ":standby/continue": null;
    /** The connection has been gone for long. */
    ":backend/warn-disconnect": {
      readonly id?: string;
      readonly "force?"?: boolean;
      /** The writer has paused. */
      readonly "rested?"?: boolean;
    };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /** Tells this loss of the connection from earlier ones. */
    readonly disconnect?: { readonly id?: string | null };
  }
}

const connected = [":env-info", ":channel", ":connected?"] as const;

/** The writer signed in for this tab only, on a machine where nothing should stay behind. */
export const usesTabStorage = (state: State): boolean =>
  Boolean(lookup(state["env-info"]?.storage, "use-session-storage"));

/** Nobody may go on after any other interruption. */
const endOfflineStandby = (state: State): readonly PathOperation[] =>
  state.edit?.standby?.["offline?"] ? [{ p: [":edit"], unset: ":standby" }] : [];

handle(":standby/continue", ({ state }) => ({ "apply-ops": endOfflineStandby(state) }));

handle(":backend/connected", ({ state }) =>
  mergeEffects(
    {
      "apply-ops": [
        setAt(connected, true),
        { p: [":edit"], unset: ":disconnect" },
        ...endOfflineStandby(state),
      ],
      dispatch: [event(":sharing/send-guest-work"), event(":sync/send-unopened-work")],
    },
    topicMethod(state.topic?.[0], "on-connect")?.(state),
  ),
);

handle(":backend/disconnected", (context) =>
  mergeEffects(
    {
      "apply-ops": [setAt(connected, false), setAt([":edit", ":subscribed?"], false)],
    },
    topicMethod(context.state.topic?.[0], "on-disconnect")?.(context.state, context),
  ),
);

handle(":rejoin", (context) => {
  const { state, now, newId, text } = context;
  const { topic, outbox, edit } = state;
  if (topic?.[0] !== ":drafts") return;
  // The end of a write rejoins by itself.
  if (!isChannelConnected(state) || !edit?.["opened?"] || edit.wip?.["init-id"]) return;
  if (edit["forking?"]) return forkEffects(state);
  const baseId = outbox?.["base-id"];
  if (!outbox || baseId === undefined) {
    const message = text("errors/no-base-id", "Error accessing script, try again.");
    return {
      "error-tracker": { "error-msg": "rejoin--no-base-id", topic },
      dispatch: [
        event(":transition", { topic: topicOf(":desk") }),
        event(":notifications/show", { kind: ":warn", "contact-support?": true, message }),
      ],
    };
  }
  if (edit.wip?.["outdated?"]) return passRecordEffects(context);
  const isStored = edit.wip?.["persisted?"];
  const write = {
    "dispatch-after": [event(":db.wip/init", { topic, context: ":editor.events.backend/rejoin" })],
  };
  const base = edit["base-document"];
  const hash = base && documentHash(base);
  const joining = { "join?": true, "base-hash": hash } as const;
  if (outbox["in-flight"]) return sendEffects(state, now, { ...outbox["in-flight"], ...joining });
  if (outbox.buffer?.length) {
    const envelope = { ...makeOpsEnvelope(newId(), outbox.buffer, baseId, topic), ...joining };
    return mergeEffects(
      { "apply-ops": [setAt([":outbox"], { ...outbox, "in-flight": envelope, buffer: null })] },
      // Stored edits leave only once their record knows the envelope's id.
      isStored ? write : sendEffects(state, now, envelope),
    );
  }
  if (isStored) return { "dispatch-after": [event(":db.wip/release", { topic, "rejoin?": true })] };
  return {
    "apply-ops": [setAt([":edit", ":outbox", ":in-flight"], false)],
    backend: [[":editor/join", { topic, "base-id": baseId, "base-hash": hash }]],
  };
});

handle(":sync/keep-text", ({ state }) =>
  state.topic?.[0] === ":drafts" && state.edit?.["opened?"] && !usesTabStorage(state)
    ? { "apply-ops": setWip({ "keeps-text?": true }) }
    : undefined,
);

handle(":backend/warn-disconnect", ({ state, text }, loss) => {
  const { id, "force?": isForced } = loss;
  const isStillGone = id !== undefined && id === state.edit?.disconnect?.id;
  if ((!isForced && !isStillGone) || state.edit?.standby?.["active?"] || state["env-info"]?.["app?"]) return;
  // It covers the page, and would cut a sentence off.
  if (!loss["rested?"])
    return { "after-typing": event(":backend/warn-disconnect", { ...loss, "rested?": true }) };
  if (usesTabStorage(state)) {
    const toDesk = event(":transition", { topic: topicOf(":desk") });
    const prompt = event(":ui.prompt/open", {
      message: text("connection/no-offline", "No offline support"),
      info: text(
        "connection/session-mode",
        "You are in session mode, so we cannot save your data while offline. Continuing without internet connectivity will lead to data loss.",
      ),
      "info-kind": ":warn",
      buttons: [{ label: text("connection/to-desk", "Back to Desk"), event: toDesk }],
      "no-cancel?": true,
    });
    return { "dispatch-after": [prompt] };
  }
  const standby = {
    "active?": true,
    "offline?": true,
    message: text("backend/warn-disconnect", "Browser offline limit"),
    info: [
      text("error/changes-stay", "Your unsent changes stay on this device until they can be sent."),
      text(
        "connection/long-offline",
        "You have been offline for more than 10 minutes. Please use the app for extended offline work – the browser app is for online work only.",
      ),
      text(
        "connection/go-online",
        "We cannot guarantee data security – or offer support - if you continue working from the browser while offline. Please go online to sync regularly.",
      ),
    ],
  };
  return { "apply-ops": [setAt([":edit", ":standby"], standby)] };
});
