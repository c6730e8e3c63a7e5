/*
 * Opens, closes and refreshes the share dialog. What the dialog shows is a snapshot:
 * `shareModalState` works it out from the records, and the handlers store it under one path in the
 * state, where the queries read it. Since it doesn't follow the records by itself, each fetch ends
 * in the reload event, which computes it anew. Toggling therefore shows what is already loaded at
 * once, and the fetched list replaces it later.
 */
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { editedScriptId } from "@client/core/records/script-records";
import { isUiToggled } from "@client/core/state/accessors";
import { isGuest } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { fetchScript } from "@client/sync/service-messages";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { peopleFieldId } from "@client/ui/pickers/left-address";
import { implies, type Level } from "@model/sharing/roles";
import { chosenPeople, isInviting, sendInvitation } from "./invite";
import { type ShareModalState, shareModalState } from "./share-target";

declare module "@client/core/loop/events" {
  interface Events {
    /** For the project when one is named, else for the open draft. Without `open?` or `close?` it flips. */
    ":share-modal/toggle": {
      readonly "project-id"?: string | undefined;
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
    };
    /** Somebody may have joined the project. */
    ":share-modal/refresh": { readonly "project-id": string };
    ":share-modal/load-failed": null;
  }
}

declare module "@client/ui/interface-state" {
  interface WindowInterface {
    readonly "share-modal"?: ShareModalState;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":share-modal": () => ShareModalState | undefined;
    ":share-modal/draft-info": (
      id: string,
    ) => { readonly master?: boolean; readonly description?: string } | undefined;
    /** Of a project or a script, as far as it is loaded. */
    ":share-modal/title": (level: Level) => string | undefined;
    ":projects/collabs": (projectId: string) => { readonly "remote/loading?"?: boolean } | undefined;
  }
}

export const shareModalFlag = closesWithScreen(":share-modal/open?");
const path = [":ui", ":share-modal"] as const;
const levelKeys = ["project-id", "script-id", "draft-id"] as const;
const reload = event(":share-modal/reload");
const emptyForm = event(":share-modal/reset-invite-form", {});
const closeLinkForm = event(":share-modal/reset-invite-form", { "close-link-form?": true });

query(":share-modal", () => path);
query(":share-modal/draft-info", (id) => [":draft-infos", id]);
query(":share-modal/title", ({ "project-id": projectId, "script-id": scriptId = "" }) =>
  projectId ? [":projects", projectId, ":name"] : [":scripts", scriptId, ":title"],
);
query(":projects/collabs", (id) => [":projects/collabs", id]);

/** Guests invite nobody. */
export const mayInvite = (shown: ShareModalState, account: State["current-account"]): boolean =>
  implies(shown["my-role"], "admin") && !isGuest(account);

/** Who has access is asked at every opening: an old list would hide somebody who has joined since. */
function refresh(state: State, projectId: string | undefined): readonly AppEvent[] {
  // Without a project the open script is fetched, because the invitations and hidden drafts of a
  // draft's dialog are read from the script's record. With no script open there is nothing to ask
  // for.
  const scriptId = editedScriptId(state);
  if (!projectId) return scriptId ? [fetchScript(scriptId, reload)] : [];
  return [
    event(":remote/fetch", {
      path: [":projects/collabs", projectId],
      remote: question(":projects/collabs", projectId),
      "force?": true,
      then: reload,
      "on-error": event(":share-modal/load-failed"),
    }),
  ];
}

handle(":share-modal/load-failed", ({ text }) => ({
  dispatch: [
    event(":notifications/show", {
      kind: ":error",
      message: text("share/load-failed", "Could not load who has access. The list may be out of date."),
    }),
  ],
}));

handle(":share-modal/toggle", ({ state, text }, payload) => {
  // The event may come without a payload, which means a plain flip for the open draft.
  const { "project-id": projectId, "open?": opens, "close?": closes } = payload ?? {};
  const isOpen = isUiToggled(state, shareModalFlag);
  // `open?` wins over `close?`, and `close?` on a closed dialog still comes in here rather than
  // opening it.
  if (!opens && (closes || isOpen)) {
    // People who are being invited stay until the service has taken them: it may refuse.
    const isSending = isInviting(state);
    // The link form is closed each time, but the invitation form is emptied only if nothing is
    // being sent.
    const close = [
      event(":ui/toggle-off", { flag: shareModalFlag }),
      closeLinkForm,
      ...(isSending ? [] : [emptyForm]),
    ];
    // The question is asked only when an open dialog holds chosen people who aren't being sent
    // yet. In that case nothing is closed here: the dialog stays until "Discard" runs the same
    // `close` events.
    if (!isOpen || isSending || chosenPeople(state).length === 0) return { "dispatch-after": close };
    const prompt = event(":ui.prompt/open", {
      message: text("share/unsent", "You have an unsent invitation. Do you want to send it?"),
      buttons: [
        {
          label: text("share/send-invite", "Send Invite"),
          "primary-button?": true,
          events: [sendInvitation],
        },
        { label: text("discard", "Discard"), events: close },
      ],
    });
    return { dispatch: [prompt] };
  }
  // Computed before the fetch, from the records at hand.
  const shown = shareModalState(state, projectId);
  // The draft is still on its way.
  if (!shown) return undefined;
  const last = state.ui?.["share-modal"]?.target;
  // Compares all three ids, since a target may move between levels: from script "s1" to draft "d1"
  // both `script-id` and `draft-id` differ. At the first opening `last` is undefined, so the
  // target counts as another one. Half-filled forms thus survive a reopening for the same target
  // but don't carry over to a different one.
  const isOther = levelKeys.some((key) => last?.[key] !== shown.target[key]);
  // If the dialog is already open, only the snapshot is replaced: the forms are kept and nothing
  // is fetched again.
  return {
    "apply-ops": [setAt(path, shown)],
    dispatch: isOpen ? [] : [...(isOther ? [emptyForm, closeLinkForm] : []), ...refresh(state, projectId)],
    "dispatch-after": [event(":ui/toggle-on", { flag: shareModalFlag })],
    ...(mayInvite(shown, state["current-account"]) && { "focus-field": peopleFieldId }),
  };
});

handle(":share-modal/refresh", ({ state }, { "project-id": id }) => {
  // Both conditions are needed, because closing leaves the last target in the state: the id alone
  // could match a dialog that is no longer shown.
  const isShown =
    isUiToggled(state, shareModalFlag) && state.ui?.["share-modal"]?.target["project-id"] === id;
  return { dispatch: isShown ? refresh(state, id) : [] };
});

handle(":share-modal/reload", ({ state }) => {
  // The project comes from the stored target, so the dialog stays with it. Without one,
  // `shareModalState` takes the draft that is open now.
  const projectId = state.ui?.["share-modal"]?.target["project-id"];
  // Is false for a closed dialog and undefined for records that aren't there; either way the
  // snapshot stays as it is, while the index of collaborators is still rebuilt.
  const shown = isUiToggled(state, shareModalFlag) && shareModalState(state, projectId);
  return {
    "apply-ops": shown ? [setAt(path, shown)] : [],
    "dispatch-after": [event(":drafts/index-collabs")],
  };
});
