import { type AppEvent, event, handle } from "@client/core/loop/events";
import { hasDraft, type ScriptId } from "@client/core/records/script-records";
import { type Topic, topic } from "@client/core/routes/topics";
import { pathContains } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { question } from "@client/core/views/queries";
import type { PromptButton } from "@client/ui/overlays/prompt";
import { equal, getIn, isTruthy, lookup, type Path, print } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

/** What the service's operator wants writers to read. */
export type BackendMessage = {
  readonly id: string;
  readonly title?: string;
  readonly message?: string;
  readonly buttons?: readonly PromptButton[];
  /** Places of the state that must all be set, and those of which none may be. */
  readonly "show-if"?: readonly Path[];
  readonly "show-not-if"?: readonly Path[];
  readonly campaign?: string;
  /** Dismissed on this device only. */
  readonly "local-dismiss?"?: boolean;
};

type OfDraft = { readonly "script-id": ScriptId; readonly "draft-id": DraftId };
/** `own?`: by this account. */
type ArchivedDraft = OfDraft & { readonly "own?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    /** The service failed on the open draft. With either flag it can't take this window's work. */
    ":backend/crashed": {
      readonly "crash-reason"?: unknown;
      readonly "join?"?: boolean;
      readonly "republished?"?: boolean;
      readonly topic?: Topic;
    };
    ":backend/show-message": BackendMessage;
    ":backend/dismiss-message": null;
    ":backend/update-recommended": object;
    ":backend/draft-updated": OfDraft;
    ":backend/script-updated": { readonly "script-id": ScriptId };
    ":backend/draft-archived": ArchivedDraft;
    ":drafts/leave-archived": ArchivedDraft;
    ":backend/bible-generated": { readonly entries?: readonly (readonly [Path, object])[] };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "backend-message"?: BackendMessage | null;
  }
}

handle(":backend/crashed", ({ state }, crash) => {
  // The work of the draft that is open now must not be dropped for one that was left.
  if (crash.topic && !equal(crash.topic, state.topic)) return;
  const message = "backend--crash-reset";
  const reason = crash["crash-reason"];
  const cleansWork = Boolean(crash["join?"] || crash["republished?"]);
  return {
    "upload-state": { details: { "crash-reason": reason } },
    "error-tracker": { "error-msg": message, "crash-reason": String(reason), outbox: print(state.outbox) },
    dispatch: [event(":crashed", { "remote?": true, "clean-wip?": cleansWork, "error-message": message })],
  };
});

handle(":backend/show-message", ({ state }, message) => {
  const { id, campaign, "show-if": needed = [], "show-not-if": forbidden = [] } = message;
  const isDismissed =
    pathContains(state, id, [":desk/state", ":dismissed"]) ||
    pathContains(state, id, [":current-account", ":settings", ":dismissed"]);
  if (isDismissed || !needed.every((path) => isTruthy(getIn(state, path)))) return;
  if (forbidden.some((path) => isTruthy(getIn(state, path)))) return;
  return {
    "apply-ops": [setAt([":edit", ":backend-message"], message)],
    metrics: [["saw-backend-message", { "message-id": id, campaign }]],
    "dispatch-after": [event(":main-modal/open", { component: ":backend-message" })],
  };
});

handle(":backend/dismiss-message", ({ state }) => {
  const message = state.edit?.["backend-message"];
  if (!message) return;
  const dismiss = message["local-dismiss?"]
    ? event(":desk/dismiss", { item: message.id })
    : event(":account/dismiss", { "dismiss-key": message.id });
  return {
    "apply-ops": [setAt([":edit", ":backend-message"], null)],
    dispatch: [dismiss, event(":main-modal/close")],
  };
});

handle(":backend/force-upgrade", ({ state, text }, { reason }) => {
  if (state["app-update"]?.["forced?"]) return;
  const isDesktop = state["env-info"]?.["desktop?"];
  const title = text("app/upgrading", "Upgrading App");
  const message = text("app/reload-to-continue", "Reload to continue.");
  return {
    "apply-ops": [
      setAt([":app-update", ":forced?"], true),
      setAt([":app-update", ":reason"], reason ?? null),
    ],
    "host/events": isDesktop && [[":updates/check"]],
    dispatch: isDesktop ? [] : [event(":crashed", { title, message })],
  };
});

handle(":backend/update-recommended", ({ state }) => ({
  "apply-ops": [setAt([":app-update", ":recommended?"], true)],
  "host/events": state["env-info"]?.["desktop?"] && [[":updates/check"]],
}));

export const fetchScript = (id: ScriptId, then?: AppEvent, onError?: AppEvent): AppEvent =>
  event(":remote/fetch", {
    path: [":scripts", id],
    remote: question(":scripts", id),
    "force?": true,
    then,
    "on-error": onError,
  });

// The script comes with the records of its drafts and their collaborators.
handle(":backend/draft-updated", ({ state }, { "script-id": scriptId, "draft-id": id }) => {
  const reindex = event(":dispatch-all", {
    events: [event(":drafts/index-collabs"), event(":share-modal/reload")],
  });
  return { dispatch: [fetchScript(scriptId, id === state.edit?.draft?.id ? reindex : undefined)] };
});

handle(":backend/script-updated", (_, { "script-id": id }) => ({
  dispatch: [fetchScript(id, event(":desk/list-script", { "script-id": id }))],
}));

const isOpen = ({ topic: open }: State, { "draft-id": id }: OfDraft): boolean =>
  equal(open?.slice(0, 2), [":drafts", id]);

handle(":backend/draft-archived", ({ state }, archived) => ({
  "dispatch-after": [event(":backend/draft-updated", archived)],
  // The copy still takes words: a sentence that is being typed there isn't cut off.
  ...(isOpen(state, archived) && { "after-typing": event(":drafts/leave-archived", archived) }),
}));

handle(":drafts/leave-archived", ({ state, text }, archived) => {
  if (!isOpen(state, archived)) return undefined;
  const message = text("drafts/copy-archived", "This branch copy was archived.");
  const told = archived["own?"] ? [] : [event(":notifications/show", { kind: ":info", message })];
  const script = lookup(state.scripts, archived["script-id"]);
  const mainId = script?.["master-id"];
  // Who was given only the copy has nowhere to go, and can go on in it.
  if (script && !hasDraft(script, mainId))
    return { "apply-ops": [setAt([":edit", ":draft", ":archived?"], true)], dispatch: told };
  const next = mainId ? topic(":drafts", mainId) : topic(":desk");
  return {
    "leave-field": true,
    "dispatch-first": [event(":comments/hand-back-unfinished")],
    "dispatch-after": [event(":transition", { topic: next, "leaves?": true, dispatch: told })],
  };
});

handle(":backend/bible-generated", ({ now }, { entries = [] }) => {
  if (entries.length === 0) return;
  const fetched = {
    "remote/fetched-at": now,
    "remote/last-fetched-at": now,
    "remote/loading?": false,
    "remote/error": false,
  };
  return {
    "apply-ops": [
      ...entries.map(([p, value]) => ({ p, set: { ...value, ...fetched } })),
      setAt([":edit", ":bible", ":generating?"], false),
    ],
    "dispatch-after": [event(":bible/refresh-index")],
  };
});
