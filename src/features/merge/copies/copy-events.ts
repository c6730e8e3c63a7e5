// Making, naming and archiving branch copies.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { editedScript } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isChannelConnected, isUiToggled, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { PersonEntry } from "@client/ui/displays/people";
import { formOf } from "@client/ui/forms";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { isSeen } from "@client/ui/seen";
import { failureNotice } from "@features/sharing/failure-notice";
import type { OfSnapshot } from "@features/snapshots/records";
import { type BranchCopyForm, COPY_NAME_ID, unsentWorkNotice } from "@features/snapshots/taking/taking";
import { notConnected } from "@features/snapshots/texts";
import { equal, getIn, lookup, setOf, type ValueSet } from "@model/data";
import { type DraftId, paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { branchExcerptConfig, type ExcerptChoices, type ExcerptConfig } from "@model/merge/excerpt";
import type { Role } from "@model/sharing/roles";
import { createElement } from "react";
import { COPY_ADVICE, CopyAdvice } from "./CopyAdvice";

/**
 * These fields merge into the form's interface in `taking`, so the dialog's stored form, the
 * preset for a beat and `forkRequest` share one shape. All are optional, and `forkRequest` settles
 * what a missing one means.
 */
declare module "@features/snapshots/taking/taking" {
  interface BranchCopyForm extends ExcerptChoices {
    readonly step?: ":script" | ":collab";
    readonly description?: string;
    /**
     * Inverted on its way out: unset means that the request has `track?` true.
     */
    readonly "no-change-marks?"?: boolean;
    /** Of the main draft. They go to all who get the copy, or only to those who have the main draft, too. */
    readonly "include-comments?"?: boolean | ":members";
    /**
     * Unless this is set, `invitees`, `welcome-notes` and `revoke-self?` have no effect, and the
     * request keeps the collaborators.
     */
    readonly "custom-collaborators?"?: boolean;
    readonly invitees?: ValueSet<PersonEntry>;
    readonly role?: Role;
    readonly "welcome-notes"?: string;
    readonly "revoke-self?"?: boolean;
    /** A dialog that is opened meanwhile is for another copy, and begins without it. */
    readonly "creating?"?: boolean;
  }
}

type OfDraft = { readonly "draft-id": DraftId };

/**
 * The four flags at the end are required, so each request states them outright. The ids are
 * partial because a private copy is made without a snapshot id.
 */
type ForkRequest = Partial<OfSnapshot> & {
  readonly description?: string;
  readonly role?: Role;
  readonly invitees: readonly PersonEntry[];
  readonly "welcome-notes"?: string;
  readonly "excerpt-config": ExcerptConfig | null;
  readonly "include-comments?": boolean | ":members";
} & Readonly<Record<"board-open?" | "revoke-self?" | "keep-collaborators?" | "track?", boolean>>;

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":drafts/fork": (request: ForkRequest) => object;
    ":drafts/rename": (named: OfDraft & { readonly description: string }) => object;
    ":drafts/toggle-archived": (of: OfDraft) => object;
    ":drafts/unarchive": (of: OfDraft) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":drafts/branch-copy-confirmed": OfDraft;
    ":drafts/private-beat-copy": { readonly "beat-id": ParagraphId };
    ":drafts/make-private-copy": OfDraft & { readonly form: BranchCopyForm };
    /** Without a form it takes the stored one. */
    ":drafts/fork": { readonly form?: BranchCopyForm };
    ":drafts/forked": {
      /**
       * Taken from the request by the mutation's `then`, not from the answer.
       */
      readonly "revoke-self?": boolean;
      readonly "copy-id"?: DraftId;
      readonly "not-mailed"?: readonly string[];
    };
    /** With `dialog?` its form shows again what was typed there. */
    ":drafts/fork-error": { readonly "mutation/error"?: unknown; readonly "dialog?"?: boolean };
    ":drafts/close-alt-draft-modal": null;
    ":drafts/archived-toggled": OfDraft;
  }
}

export const copyForm = ":drafts/alt-draft-form";
export const copyModal = closesWithScreen(":drafts/alt-draft-modal?");
/**
 * Set by the checkbox in the prompt. It becomes a lasting mark only on confirmation, so ticking it
 * and then cancelling still brings the advice next time.
 */
const HIDES_ADVICE = ":branch-copy/hide-info?";

/**
 * True for a fork from the dialog and for a private copy alike, as both send the same mutation.
 */
const isForking = ({ edit }: State) => Boolean(getIn(edit?.mutations, [":drafts/fork", ":pending?"]));

handle(":drafts/close-alt-draft-modal", ({ state, text }) => {
  const form = formOf(state, copyForm);
  const close = event(":ui/toggle-off", { flag: copyModal });
  // Just invitees and notes with more than blanks count as typed. A form with nothing but a
  // description closes without a question.
  const isTyped = form?.["welcome-notes"]?.trim() || form?.invitees?.size;
  // Both conditions are needed. `creating?` stays on the form after a refusal, and a pending fork
  // may belong to another copy: if one is being made and a new dialog already has an invitee,
  // closing the new one still asks.
  if (!isTyped || (form?.["creating?"] && isForking(state))) return { dispatch: [close] };
  // `then` is the plain toggle rather than this event, which would find the same invitees and ask
  // again.
  const prompt = event(":ui.prompt/open", {
    message: text("branch-copy/unsent", "This branch copy hasn't been created yet. Discard your invitation?"),
    "ok-label": text("discard", "Discard"),
    then: close,
  });
  return { dispatch: [prompt] };
});

// Runs up to twice for one copy. The first pass opens the prompt unless the advice was seen; the
// confirmation dispatches this event again with `force?`, which goes straight to the copy.
handle(":drafts/private-copy", ({ state, text }, { "draft-id": id, "force?": isSure }) => {
  const of = { "draft-id": id };
  if (isSure || isSeen(state, COPY_ADVICE))
    return privateCopy(state, id, { "include-comments?": ":members" });
  const prompt = event(":ui.prompt/open", {
    message: text("branch-copy/info-title", "You are creating a Branch Copy."),
    "info-kind": ":warn",
    info: createElement(CopyAdvice),
    toggle: { label: text("dont-show-again", "Don't show this info again"), "toggle-key": HIDES_ADVICE },
    "ok-label": text("branch-copy/create", "Create Branch Copy"),
    then: event(":drafts/branch-copy-confirmed", of),
  });
  return { dispatch: [prompt] };
});

// `force?` is needed because the advice stays unseen when the box wasn't ticked, and the prompt
// would open again without end.
handle(":drafts/branch-copy-confirmed", ({ state }, of) => ({
  dispatch: [
    ...(isUiToggled(state, HIDES_ADVICE) ? [event(":ui/mark-seen", { item: COPY_ADVICE })] : []),
    event(":drafts/private-copy", { ...of, "force?": true }),
  ],
}));

/** The window is blocked only while the service works, so a lost line never leaves it so. */
function privateCopy(
  state: State,
  id: DraftId,
  form: BranchCopyForm,
  first: readonly AppEvent[] = [],
): Effects {
  // Checked before any effect is returned, so without a connection no keys are held and the events
  // in `first` don't run.
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  // The form travels inside the event. The dialog's stored form is neither read nor changed on
  // this path.
  const then = event(":drafts/make-private-copy", { "draft-id": id, form });
  return {
    // What is typed from now on is for the copy.
    "hold-keys": true,
    "dispatch-after": first,
    dispatch: [event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })],
  };
}

// Custom collaborators with no `invitees` make the copy private: `forkRequest` then yields an
// empty list and `keep-collaborators?` false.
handle(":drafts/make-private-copy", ({ text }, { "draft-id": id, form }) => ({
  dispatch: [
    event(":spinner/start", {
      title: text("branch-copy/preparing", "Preparing copy..."),
      "modal?": true,
      "close-event": event(":spinner/stop"),
    }),
    event(":drafts/fork", { form: { ...form, "draft-id": id, "custom-collaborators?": true } }),
  ],
}));

/**
 * A `script-content` other than `:all` is what makes `forkRequest` pass the beat id and the note
 * choice on.
 */
const beatChoices = (beatId: ParagraphId): ExcerptChoices => ({
  "script-content": ":beat",
  "focus-beat-ids": setOf([beatId]),
  "note-inclusion": ":all",
});

/**
 * Copies from the main draft, whichever draft is open. Without a main draft, an account or the
 * beat itself it does nothing.
 */
function privateBeatCopy(
  { state }: HandlerContext,
  { "beat-id": beatId }: { readonly "beat-id": ParagraphId },
) {
  const [mainId, accountId] = [editedScript(state)?.["master-id"], state["current-account"]?.id];
  const beat = paragraphById(state, beatId);
  if (!mainId || !accountId || !beat) return;
  const card = { "paragraph-id": beatId };
  // The event below toggles, so sending it for somebody already assigned would take them off the
  // card.
  const isAssigned = lookup(beat.assignees, accountId);
  return privateCopy(state, mainId, { ...beatChoices(beatId), description: nameOfBeat(beat) }, [
    event(":cards/set-status", { ...card, status: ":in-progress" }),
    ...(isAssigned ? [] : [event(":cards/toggle-assignee", { ...card, "assignee-id": accountId })]),
  ]);
}

handle(":drafts/private-beat-copy", privateBeatCopy);
handle(":board/edit-beat-in-private-copy", privateBeatCopy);

// Unlike the private copy this doesn't fork. It hands the beat's choices to
// `:snapshots/copy-to-branch` as form values, to be run once a snapshot is prepared.
handle(":board/edit-beat-in-shared-copy", (_, { "beat-id": beatId }) => {
  const then = event(":snapshots/copy-to-branch", {
    "form-values": { ...beatChoices(beatId), step: ":script" },
  });
  return { dispatch: [event(":snapshots/prepare-adding", { then, "opens-field": COPY_NAME_ID })] };
});

/**
 * Turns the loose form into a complete request, for the dialog and for private copies. An empty
 * form gives a copy of the open draft that keeps its collaborators and tracks changes.
 */
function forkRequest(state: State, form: BranchCopyForm): ForkRequest {
  const isCustom = Boolean(form["custom-collaborators?"]);
  const invitees = isCustom ? [...(form.invitees ?? [])] : [];
  // Choices that the dialog no longer shows don't count.
  const choices = (form["script-content"] ?? ":all") === ":all" ? {} : form;
  // Notes go along only if somebody is invited. With no invitees, or with notes of blanks alone,
  // the field is undefined.
  return {
    "draft-id": form["draft-id"] ?? state.edit?.draft?.id,
    "snapshot-id": form["snapshot-id"],
    description: form.description,
    role: form.role,
    invitees,
    "welcome-notes": (invitees.length > 0 && form["welcome-notes"]?.trim()) || undefined,
    "excerpt-config": branchExcerptConfig(state, choices),
    "board-open?": isUiToggled(state, ":outline/board?"),
    "include-comments?": form["include-comments?"] ?? false,
    "revoke-self?": isCustom && Boolean(form["revoke-self?"]),
    "keep-collaborators?": !isCustom,
    "track?": !form["no-change-marks?"],
  };
}

// Both ways to a copy end here. While one fork is pending a second request is dropped silently, so
// a double click makes one copy.
handle(":drafts/fork", ({ state, text }, payload) => {
  if (isForking(state)) return;
  const request = forkRequest(state, payload?.form ?? formOf(state, copyForm) ?? {});
  // Giving up one's own access with no invitees would leave the copy to nobody. It stops before
  // the mutation, and `creating?` isn't set.
  if (request["revoke-self?"] && request.invitees.length === 0) {
    const message = text("branch-copy/nobody", "Add yourself, or invite somebody");
    return { dispatch: [event(":notifications/flash", { icon: ":ui/warn", message })] };
  }
  // Only the stored form gets `creating?`. That mark later tells `:drafts/forked` whether the
  // answer belongs to the dialog on screen.
  return {
    "dispatch-first": payload?.form
      ? []
      : [event(":forms/set-field", { form: copyForm, key: ":creating?", value: true })],
    mutate: [
      {
        action: action(":drafts/fork", request),
        then: event(":drafts/forked", { "revoke-self?": request["revoke-self?"] }),
        "on-error": event(":drafts/fork-error", { "dialog?": !payload?.form }),
        "closes-dialog?": true,
      },
    ],
  };
});

handle(":drafts/forked", (context, { "copy-id": id, "revoke-self?": stays, "not-mailed": missed = [] }) => {
  const { state, asked, text } = context;
  const shared = {
    kind: ":success",
    message: text("branch-copy/shared", "Branch copy shared"),
    "flash?": true,
  } as const;
  const message = text("branch-copy/not-mailed", "The invitation could not be mailed to %1.", [
    missed.join(", "),
  ]);
  // Whoever gave up their access has no copy to open, and neither has an answer without an id.
  // Both get the "shared" notice instead.
  const opens = !stays && id;
  const isHere = equal(asked.topic, state.topic);
  // A dialog opened meanwhile lacks `creating?`, so it is neither reset nor closed by this answer.
  const isOfDialog = isHere && formOf(state, copyForm)?.["creating?"];
  // Whoever has closed the dialog or the spinner goes on writing where they are.
  const isAwaited =
    (isOfDialog && isUiToggled(state, copyModal)) || (isHere && state.ui?.spinner?.["modal?"]);
  // The form is reset before the close event, which would otherwise find the invitees and might
  // ask to discard them. If the user still waits in the dialog, they go to the copy at once; if
  // they closed it, the copy is just offered.
  return {
    "dispatch-first": [event(":spinner/stop")],
    // In the copy one writes on at the same word.
    ...(opens &&
      isAwaited && {
        "hold-words": true,
        "dispatch-after": [event(":settings/keep-caret", { "draft-id": id })],
      }),
    dispatch: [
      ...(isOfDialog
        ? [event(":forms/reset", { form: copyForm }), event(":drafts/close-alt-draft-modal")]
        : []),
      opens
        ? event(isAwaited ? ":transition" : ":transition/offer", { topic: topic(":drafts", id) })
        : event(":notifications/show", shared),
      ...(missed.length > 0 ? [event(":notifications/show", { kind: ":warn", message })] : []),
    ],
  };
});

handle(":drafts/fork-error", (context, { "mutation/error": reason, "dialog?": isOfDialog }) => {
  const { state, asked, text } = context;
  const title = text("branch-copy/failed", "The branch copy could not be made");
  // A text from the service is shown as it is. The bare `:error`, or a reason that isn't a string,
  // gives the general advice.
  const message =
    typeof reason === "string" && reason !== ":error"
      ? reason
      : text("merge/check-connection", "Check connection and try again.");
  return {
    dispatch: [
      event(":spinner/stop"),
      event(":notifications/show", { kind: ":error", title, message }),
      // Whoever has closed it meanwhile gets their words back.
      ...(isOfDialog && equal(asked.topic, state.topic) ? [event(":ui/toggle-on", { flag: copyModal })] : []),
    ],
  };
});

// The new name comes from the `:drafts/name` setting, not from the event, and an unset one becomes
// an empty string.
handle(":drafts/rename", (context, { "draft-id": id }) => {
  const description = String(uiSetting(context.state, ":drafts/name") ?? "");
  const scriptId = lookup(context.state["draft-infos"], id)?.["script-id"];
  // The name changes locally at once, before the service has answered.
  return {
    "apply-ops": [setAt([":draft-infos", id, ":description"], description)],
    mutate: [
      {
        action: action(":drafts/rename", { "draft-id": id, description }),
        "keep-as": [":draft-infos", id, ":description"],
        refetch: scriptId && event(":backend/script-updated", { "script-id": scriptId }),
        ...failureNotice(context),
      },
    ],
  };
});

// Event and mutation have the same names, so `id` serves for both.
for (const id of [":drafts/toggle-archived", ":drafts/unarchive"] as const) {
  handle(id, (context, { "draft-id": draftId }) => {
    const of = { "draft-id": draftId };
    const then = event(":drafts/archived-toggled", of);
    return { mutate: [{ action: action(id, of), then, ...failureNotice(context) }] };
  });
}

// The open draft holds its own `archived?`, copied here from `draft-infos`, which must be up to
// date by now. Other drafts need no copy.
handle(":drafts/archived-toggled", ({ state }, { "draft-id": id }) => {
  if (state.edit?.draft?.id !== id) return;
  const isArchived = Boolean(lookup(state["draft-infos"], id)?.["archived?"]);
  return { "apply-ops": [setAt([":edit", ":draft", ":archived?"], isArchived)] };
});
