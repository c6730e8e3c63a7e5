import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { PersonEntry } from "@client/ui/displays/people";
import { type Dict, dict, equal, getIn, isTruthy, ValueSet } from "@model/data";
import type { Level } from "@model/sharing/roles";
import { failureNotice } from "./failure-notice";

type InvitationRequest = Level & {
  readonly role?: unknown;
  readonly "link?"?: boolean;
  readonly "link-description"?: unknown;
  readonly invitees?: readonly PersonEntry[];
  readonly "guests?"?: boolean;
  /** By address. */
  readonly "guest-names"?: Dict<string, unknown>;
  readonly "board?"?: boolean;
  readonly "copy?"?: boolean;
  readonly "kest-month?"?: boolean;
};

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":invitations/create": (request: InvitationRequest) => object;
    ":invitations/revoke": (invitation: { readonly id: string }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Makes a link, or mails the chosen people, as the form says. */
    ":invitations/create": { readonly "link?"?: boolean };
    /** The people whom it was for; with none it was a link. */
    ":invitations/created": {
      readonly invitees: readonly PersonEntry[];
      /** What the link was called. */
      readonly description?: string;
      readonly "not-mailed"?: readonly string[];
    };
    ":invitations/revoke": { readonly id: string };
    ":share-modal/open-link-form": null;
    /** Empties the form for people, or the one for a link, which may close as well. */
    ":share-modal/reset-invite-form": { readonly "link?"?: boolean; readonly "close-link-form?"?: boolean };
  }
}

export const guestNameSetting = (email: string) => [":guest", email] as const;

export const inviteesIn = (value: unknown): readonly PersonEntry[] =>
  value instanceof ValueSet ? [...(value as ValueSet<PersonEntry>)] : [];

const descriptionOf = (state: State) => String(uiSetting(state, ":share-modal/link-description") ?? "");
/** The service hasn't answered yet. */
export const isInviting = ({ edit }: State) =>
  isTruthy(getIn(edit?.mutations, [[":invitations/create", ":invite"], ":pending?"]));
export const chosenPeople = (state: State) => inviteesIn(uiSetting(state, ":share-modal/invitees"));
const addresses = (state: State) => chosenPeople(state).flatMap(({ email }) => email ?? []);

export const sendInvitation = event(":contacts/when-named", { then: event(":invitations/create", {}) });

function requestOf(state: State, level: Level, isLink: boolean): InvitationRequest {
  const { "project-id": projectId, "script-id": scriptId, "draft-id": draftId } = level;
  const role = uiSetting(state, isLink ? ":share-modal/link-role" : ":share-modal/role");
  const name = (email: string) => uiSetting(state, guestNameSetting(email));
  return {
    ...(projectId
      ? { "project-id": projectId }
      : scriptId
        ? { "script-id": scriptId }
        : { "draft-id": draftId }),
    ...(role ? { role } : {}),
    ...(isUiToggled(state, ":outline/board?") && { "board?": true }),
    ...(isUiToggled(state, ":share-modal/copy-draft?") && { "copy?": true }),
    ...(isUiToggled(state, ":share-modal/monthly-challenge?") && { "kest-month?": true }),
    ...(isLink
      ? { "link?": true, "link-description": descriptionOf(state) }
      : { invitees: chosenPeople(state) }),
    ...(!isLink &&
      uiSetting(state, ":share-modal/guest") === true && {
        "guests?": true,
        "guest-names": dict(addresses(state).map((email) => [email, name(email) ?? null])),
      }),
  };
}

handle(":invitations/create", (context, payload) => {
  const target = context.state.ui?.["share-modal"]?.target;
  const isLink = payload?.["link?"] === true;
  if (!target) return undefined;
  return {
    mutate: [
      {
        action: action(":invitations/create", requestOf(context.state, target, isLink)),
        key: [":invitations/create", isLink ? ":link" : ":invite"],
        then: event(":invitations/created", {
          invitees: isLink ? [] : chosenPeople(context.state),
          ...(isLink && { description: descriptionOf(context.state) }),
        }),
        ...failureNotice(context),
      },
    ],
  };
});

/** Takes out of the form what was sent. What was typed meanwhile stays. */
function emptying(state: State, invitees: readonly PersonEntry[], description = ""): AppEvent {
  const isLink = invitees.length === 0;
  const typed = descriptionOf(state);
  const left = typed.startsWith(description) ? typed.slice(description.length) : typed;
  const others = chosenPeople(state).filter((person) => !invitees.some((invited) => equal(invited, person)));
  if (isLink ? !left : others.length === 0)
    return event(":share-modal/reset-invite-form", { "link?": isLink });
  if (isLink) return event(":ui/set-value", { setting: ":share-modal/link-description", value: left });
  const removals = invitees.map((item) => event(":ui/rem", { setting: ":share-modal/invitees", item }));
  return event(":dispatch-all", { events: removals });
}

handle(":invitations/created", ({ state, text }, { invitees, description, "not-mailed": failed = [] }) => {
  const message = text("share/not-mailed", "The email to %1 could not be sent. Send them a link instead.", [
    failed.join(", "),
  ]);
  const warning = event(":notifications/show", { kind: ":warn", message });
  return {
    dispatch: [
      emptying(state, invitees, description),
      event(":share-modal/reload"),
      ...(failed.length > 0 ? [warning] : []),
    ],
  };
});

handle(":invitations/revoke", (context, { id }) => ({
  mutate: [
    {
      action: action(":invitations/revoke", { id }),
      key: [":invitations/revoke", id],
      then: event(":share-modal/reload"),
      ...failureNotice(context),
    },
  ],
}));

handle(":share-modal/open-link-form", () => ({
  dispatch: [event(":ui/toggle-on", { flag: ":share-modal/link-form-open?" })],
}));

handle(":share-modal/reset-invite-form", ({ state }, payload) => {
  const { "link?": isLink, "close-link-form?": closes } = payload ?? {};
  if (!isLink && !closes) {
    const names = addresses(state).map(guestNameSetting);
    const settings = [":share-modal/invitees", ":share-modal/role", ":share-modal/guest", ...names] as const;
    return { dispatch: [event(":ui/reset-values", { settings })] };
  }
  const flags = [
    ":share-modal/copy-draft?",
    ":share-modal/monthly-challenge?",
    ...(closes ? [":share-modal/link-form-open?" as const] : []),
  ] as const;
  return {
    dispatch: [
      event(":ui/reset-values", { settings: [":share-modal/link-description", ":share-modal/link-role"] }),
      ...flags.map((flag) => event(":ui/toggle-off", { flag })),
    ],
  };
});
