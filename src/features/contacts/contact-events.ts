import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { MutationRequest } from "@client/core/records/mutate";
import { action } from "@client/core/records/mutations";
import { editedScript } from "@client/core/records/script-records";
import { isChannelConnected, uiSetting } from "@client/core/state/accessors";
import { setKeysAt } from "@client/core/state/set-at";
import type { Contact, ContactAttributes, ContactField } from "@model/contacts/contacts";
import { type Dict, lookup } from "@model/data";

type OfProject = { readonly "project-id": string };
type OfContact = { readonly "contact-id": string };

declare module "@client/core/state/state" {
  interface State {
    readonly "contacts/info"?: Dict<string, Partial<Contact> | null>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** `then` gets the `contact-id`; without it the new contact is opened. */
    ":contacts/create": OfProject & { readonly attributes?: ContactAttributes; readonly then?: AppEvent };
    ":contacts/update": OfContact & { readonly attributes: ContactAttributes };
    ":contacts/update-failed": OfContact & {
      readonly before: ContactAttributes;
      readonly "mutation/error"?: string;
    };
    ":contacts/delete": OfProject & OfContact;
    ":contacts/open-contact": OfProject & Partial<OfContact>;
    ":contacts/close-contact": OfProject;
    /** Opens the settings at the project's contacts, or at one of them. */
    ":contacts/edit": Partial<OfContact>;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":contacts/create": (contact: OfProject & { readonly attributes: ContactAttributes }) => OfContact;
    ":contacts/update": (change: OfContact & { readonly attributes: ContactAttributes }) => object;
    ":contacts/delete": (contact: OfContact) => object;
  }
}

export const openContactSetting = (projectId: string) => [":contacts/open-contact", projectId] as const;
export const contactFieldId = (field: ContactField): string => `contact-${field}`;
export const createKey = (projectId: string) => [":contacts/create", projectId] as const;

const notSaved = ({ text }: HandlerContext) =>
  text("contacts/not-saved", "That wasn't saved. Contacts need a connection.");

/** The address book lives at the service alone. */
export function requesting(context: HandlerContext, request: MutationRequest, meanwhile?: Effects): Effects {
  const mayWait = request["keep-as"] !== undefined;
  if (!mayWait && !isChannelConnected(context.state)) return { dispatch: [errorNotice(notSaved(context))] };
  return { ...meanwhile, mutate: [{ "error-notice": { "default-message": notSaved(context) }, ...request }] };
}

handle(":contacts/create", (context, { "project-id": projectId, attributes = {}, then }) =>
  requesting(
    context,
    {
      action: action(":contacts/create", { "project-id": projectId, attributes }),
      key: createKey(projectId),
      then: then ?? event(":contacts/open-contact", { "project-id": projectId }),
    },
    then ? undefined : { "focus-field": contactFieldId("name") },
  ),
);

const writing = (id: string, attributes: ContactAttributes): Effects => ({
  "apply-ops": setKeysAt([":contacts/info", id], attributes),
});

handle(":contacts/update", (context, { "contact-id": id, attributes: typed }) => {
  // As the service keeps them: its answer would take the last space from a field in which somebody goes on.
  const attributes: ContactAttributes = Object.fromEntries(
    Object.entries(typed).map(([field, text]) => [field, text.trim()]),
  );
  const contact: Readonly<Record<string, unknown>> = lookup(context.state["contacts/info"], id) ?? {};
  const before = Object.fromEntries(Object.keys(attributes).map((name) => [name, contact[name] ?? ""]));
  const request = {
    action: action(":contacts/update", { "contact-id": id, attributes }),
    queue: [":contacts/info", id],
    "keep-as": [":contacts/info", id, ...Object.keys(attributes)],
    "on-error": event(":contacts/update-failed", { "contact-id": id, before }),
  };
  return requesting(context, request, writing(id, attributes));
});

handle(":contacts/update-failed", (context, { "contact-id": id, before, "mutation/error": reason }) => ({
  ...writing(id, before),
  dispatch: [errorNotice(reason ?? notSaved(context))],
}));

handle(":contacts/delete", (context, { "project-id": projectId, "contact-id": id }) =>
  requesting(context, {
    action: action(":contacts/delete", { "contact-id": id }),
    then: event(":contacts/close-contact", { "project-id": projectId }),
  }),
);

const showing = (projectId: string, contactId: string | undefined): Effects => ({
  "dispatch-after": [event(":ui/set-value", { setting: openContactSetting(projectId), value: contactId })],
});

handle(":contacts/open-contact", (_, contact) => showing(contact["project-id"], contact["contact-id"]));
handle(":contacts/close-contact", ({ state, asked }, { "project-id": id }) => {
  const setting = openContactSetting(id);
  return uiSetting(state, setting) === uiSetting(asked, setting) ? showing(id, undefined) : undefined;
});

handle(":contacts/edit", ({ state }, payload) => {
  const id = payload?.["contact-id"];
  const projectId =
    lookup(state["contacts/info"], id ?? "")?.["project-id"] ?? editedScript(state)?.["project-id"];
  if (!projectId) return;
  return {
    ...showing(projectId, id),
    dispatch: [event(":settings/open", { tab: ":project/contacts", "project-id": projectId, "open?": true })],
  };
});
