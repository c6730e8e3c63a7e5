import { type AppEvent, type Events, event, handle } from "@client/core/loop/events";
import { editedScript, sharedProjectId } from "@client/core/records/script-records";
import { isChannelConnected } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { contactFieldId, createKey } from "@features/contacts/contact-events";
import { getIn } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { plainLabel, resourceById } from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import type { Resource } from "@model/schedule/types";
import { editing } from "../state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Makes a contact of the project for a cast member, a crew member or a set. */
    ":schedule.resource/create-contact": { readonly "resource-id": ParagraphId };
    ":schedule.resource/contact-created": {
      readonly "resource-id": ParagraphId;
      readonly "contact-id"?: string;
    };
  }
}

const withCapital = (text: string | null | undefined): string =>
  (text ?? "").trim().replace(/^./u, (first) => first.toUpperCase());

function descriptionParts(resource: Resource): readonly string[] | undefined {
  const name = withCapital(plainLabel(resource));
  switch (resource["tag-kind"]) {
    case ":tag/crew":
      return [name, withCapital(resource.department)];
    case ":tag/cast":
      return ["Cast", name];
    case ":tag/set":
      return ["Set", name];
    default:
      return undefined;
  }
}

type Attributes = Events[":contacts/create"]["attributes"];

/** The answer to an earlier click is still on its way. */
export const isCreatingContact = (state: State): boolean =>
  Boolean(
    getIn(state, [":edit", ":mutations", createKey(sharedProjectId(editedScript(state)) ?? ""), ":pending?"]),
  );

/** Without `then` the resource, which is there already, gets the contact, and that is opened for its name. */
export function createContactEvents(
  state: State,
  resource: Resource,
  given?: Attributes,
  then: AppEvent = event(":schedule.resource/contact-created", { "resource-id": resource.id }),
): readonly AppEvent[] {
  const projectId = sharedProjectId(editedScript(state));
  const parts = descriptionParts(resource);
  if (!projectId || !parts) return [];
  const description = given?.description?.trim() || parts.filter(Boolean).join(" - ");
  return [
    event(":contacts/create", { "project-id": projectId, attributes: { ...given, description }, then }),
  ];
}

handle(":schedule.resource/create-contact", ({ state }, { "resource-id": id }) => {
  const resource = resourceById(state, id);
  const making = resource ? createContactEvents(state, resource) : [];
  // Without a line the service makes none, and the next keys would wait for its field.
  const opens = making.length > 0 && isChannelConnected(state);
  return { dispatch: making, ...(opens && { "focus-field": contactFieldId("name") }) };
});

handle(":schedule.resource/contact-created", ({ state }, created) => ({
  ...editing(
    setFieldsOps(resourceById(state, created["resource-id"]), { "contact-id": created["contact-id"] }),
  ),
  "dispatch-after": [event(":contacts/edit", { "contact-id": created["contact-id"]! })],
}));
