import { event, handle } from "@client/core/loop/events";
import { refetchDesk } from "@client/core/records/desk-records";
import { action } from "@client/core/records/mutations";
import type { ProjectId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isUiToggled } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { getIn, type Keyword } from "@model/data";
import type { HandedOut } from "@model/teams/assignment";
import { addressesTypedInto, type NotMailed, notMailedWarning } from "./requests";

type Assignment = HandedOut & { readonly emails: readonly string[]; readonly "draft-id": string };
type Created = NotMailed & {
  readonly "project-id"?: ProjectId;
  readonly "invalid-emails"?: readonly string[];
};

declare module "@client/core/loop/events" {
  interface Events {
    ":templates.assignment/create": null;
    /** The service has every word of the draft. */
    ":templates.assignment/send": Assignment;
    ":templates.assignment/created": Created & Pick<Assignment, "draft-id">;
    ":templates.assignment/error": { readonly "mutation/error"?: string | null };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":projects/create-assignment": (params: Assignment) => Created;
  }
}

export const assignmentFlag = closesWithScreen(":assignment/modal-open?");
export const assignmentAction = ":projects/create-assignment";
export const closeAssignment = event(":ui/toggle-off", { flag: assignmentFlag });

/** Another script has other students. */
export const assignmentEmails = (draftId: string): Keyword => `:assignment/emails-input/${draftId}`;

/** Each of these leaves something out while it is on. */
export const leftOutFlags = (draftId: string) =>
  ({
    "beat-content?": `:outline.assignment/no-synopsis/${draftId}`,
    "notes?": `:outline.assignment/no-notes/${draftId}`,
    "main-order?": `:outline.assignment/no-main-order/${draftId}`,
  }) as const;

const isUnderWay = ({ edit }: State): boolean =>
  Boolean(getIn(edit?.mutations, [assignmentAction, ":pending?"])) ||
  Boolean(edit?.["when-all-sent"]?.some(({ then }) => then[0] === ":templates.assignment/send"));

handle(":templates.assignment/create", ({ state }) => {
  const draftId = state.edit?.draft?.id;
  if (!draftId || isUnderWay(state)) return undefined;
  const emails = addressesTypedInto(state, assignmentEmails(draftId));
  if (emails.length === 0) return undefined;
  const leftOut = leftOutFlags(draftId);
  const isIncluded = (part: keyof HandedOut) => !isUiToggled(state, leftOut[part]);
  const send = event(":templates.assignment/send", {
    emails,
    "draft-id": draftId,
    "beat-content?": isIncluded("beat-content?"),
    "notes?": isIncluded("notes?"),
    "main-order?": isIncluded("main-order?"),
  });
  return {
    dispatch: [
      event(":when-all-sent", { then: send, "on-stored-work": event(":templates.assignment/error", {}) }),
    ],
  };
});

handle(":templates.assignment/send", ({ state }, assignment) => ({
  mutate: !getIn(state.edit?.mutations, [assignmentAction, ":pending?"]) && [
    {
      action: action(assignmentAction, assignment),
      then: event(":templates.assignment/created", { "draft-id": assignment["draft-id"] }),
      "on-error": event(":templates.assignment/error", {}),
    },
  ],
}));

handle(":templates.assignment/created", ({ state, text }, created) => {
  const { "draft-id": draftId, "project-id": projectId, "invalid-emails": invalid = [] } = created;
  // Whoever has closed the dialog goes on writing.
  const isAwaited = isUiToggled(state, assignmentFlag);
  const done = text("assignment/created", "Assignment created");
  const exceptions = text("assignment/invalid", "But not for invalid emails: %1", [invalid.join(", ")]);
  const notice =
    invalid.length > 0
      ? { message: `${done}. ${exceptions}`, "disappear-after": null }
      : { message: done, "disappear-after": 2000 };
  return {
    dispatch: [
      event(":ui/set-value", { setting: assignmentEmails(draftId), value: null }),
      closeAssignment,
      refetchDesk,
      event(isAwaited ? ":transition" : ":transition/offer", {
        topic: topic(":desk", ":projects", projectId),
      }),
      event(":notifications/show", { emoji: "✅", ...notice }),
      ...notMailedWarning(text, created),
    ],
  };
});

handle(":templates.assignment/error", ({ text }, { "mutation/error": error }) => {
  const failed = text("assignment/failed", "Error creating assignment");
  const notice =
    error === ":no-valid-emails"
      ? { message: text("assignment/no-valid-emails", "No valid emails") }
      : error
        ? { title: failed, message: error, "disappear-after": null }
        : { message: failed };
  return { dispatch: [event(":notifications/show", { kind: ":error", "disappear-after": 3000, ...notice })] };
});
