import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { editedScriptId, type ScriptId } from "@client/core/records/script-records";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { type Forms, formOf } from "@client/ui/forms";
import { dragInfoKey, type Slot } from "@client/ui/lists/OrderableList";
import { type Keyword, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { ProductionTag, TagId } from "@model/production/types";
import { resourceById, scheduleItem, schedulePath, scheduleResources } from "@model/schedule/document";
import { setCategoryTag, sheetOfRow } from "@model/schedule/lookups";
import { appendOps } from "@model/schedule/operations/basics";
import { editField } from "@model/schedule/operations/fields";
import {
  deleteResourceOps,
  linkNewResourcesOps,
  linkResourcesOps,
  linkToAllSheetsOps,
  mainSetOps,
  movingTimeOps,
  newResource,
  swapSetOps,
  toggleResourcesOps,
  unlinkResourcesOps,
} from "@model/schedule/operations/resource-links";
import { resourceCalled } from "@model/schedule/resources";
import type { Resource } from "@model/schedule/types";
import { parseDuration } from "@model/schedule/values";
import { editing, flash, formatHint, scheduleTags, storing, type Typed, telling, typedValue } from "../state";
import { createContactEvents, isCreatingContact } from "./contact-events";

type OfResource = { readonly "resource-id": ParagraphId };
/** A sheet, strip, day or resource. */
type OfEntity = { readonly "entity-id": ParagraphId };

declare module "@client/ui/forms" {
  interface Forms {
    ":schedule/add-resource": {
      readonly "open?"?: boolean;
      readonly "tag-id"?: TagId | null;
      readonly name?: string | null;
      readonly department?: string | null;
      readonly "contact-id"?: string | null;
      readonly "new-contact?"?: boolean;
      readonly "contact-name"?: string | null;
      readonly "contact-email"?: string | null;
      readonly "contact-phone"?: string | null;
      readonly "contact-description"?: string | null;
      readonly address?: string | null;
      readonly "link-all?"?: boolean;
      readonly "link-entity-id"?: ParagraphId | null;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens the form for a new resource. */
    ":schedule/add-resource": { readonly "tag-id"?: TagId; readonly "link-entity-id"?: ParagraphId };
    ":schedule/new-resource-cancel": null;
    ":schedule/start-new-contact": null;
    /** With a new contact it comes again once that is stored; until then the form keeps what was typed. */
    ":schedule/create-resource": { readonly "contact-id"?: string } | null;
    ":schedule/delete-resource": OfResource;
    ":schedule.resource/set-field": OfResource & Typed & { readonly field: Keyword };
    ":schedule/link-resource": OfEntity & OfResource;
    ":schedule/unlink-resource": OfEntity & OfResource;
    ":schedule/link-resource-to-all-sheets": OfResource;
    ":schedule/toggle-resources": OfEntity & { readonly "resource-ids": Iterable<ParagraphId> };
    ":schedule/set-main-set": OfEntity & OfResource;
    ":schedule/prompt-change-set": OfEntity;
    ":schedule/change-set!": OfEntity;
    ":schedule/swap-set-resource": OfEntity & OfResource;
    /** Kept on the set `from-id`, under `to-id`. Without a value the usual time applies again. */
    ":schedule/update-moving-time": Typed & {
      readonly "from-id": ParagraphId;
      readonly "to-id": ParagraphId;
    };
    /** Puts a category after another, or first. Without `tag-id` it is the one that is being dragged. */
    ":schedule/reorder-tags": { readonly "after-id": TagId | null; readonly "tag-id"?: TagId };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":production/move-tag": (move: {
      readonly "script-id": ScriptId;
      readonly "tag-id": TagId;
      readonly "after-id": TagId | null;
    }) => object;
  }
}

const form = ":schedule/add-resource";
const closeForm = event(":forms/reset", { form });
type Values = Forms[typeof form];

export const newResourceInputId = (name: string) => `new-resource-${name}`;

handle(":schedule/add-resource", (_, preset) => ({
  // Without a category that is chosen first.
  ...(preset["tag-id"] && { "focus-field": newResourceInputId("name") }),
  "dispatch-after": [event(":forms/set", { form, value: { ...preset, "open?": true } })],
}));
handle(":schedule/new-resource-cancel", () => ({ "dispatch-after": [closeForm] }));
handle(":schedule/start-new-contact", () => ({
  "focus-field": newResourceInputId("contact-name"),
  "dispatch-after": [event(":forms/set-field", { form, key: ":new-contact?", value: true })],
}));

/** The form keeps what was typed for another category; the resource gets only what belongs to its own. */
function fieldsOfKind({ kind }: ProductionTag, values: Values): Partial<Resource> {
  if (kind === ":tag/set") return { address: values.address || undefined };
  if (kind !== ":tag/crew") return {};
  const contactId = values["new-contact?"] ? undefined : values["contact-id"];
  return { department: values.department || undefined, "contact-id": contactId || undefined };
}

function newContactEvents(state: State, resource: Resource, values: Values): readonly AppEvent[] {
  if (resource["tag-kind"] !== ":tag/crew" || !values["new-contact?"]) return [];
  return createContactEvents(
    state,
    resource,
    {
      name: values["contact-name"] ?? "",
      email: values["contact-email"] ?? "",
      "phone-number": values["contact-phone"] ?? "",
      description: values["contact-description"] ?? "",
    },
    event(":schedule/create-resource", {}),
  );
}

const selecting = (id: ParagraphId | null) => event(":schedule/select-row", { "row-id": id });

handle(":schedule/create-resource", ({ state, text }, payload) => {
  const values = formOf(state, form);
  const contactId = payload?.["contact-id"];
  // The second of a double click, or a contact for a form that has closed since.
  if (!values || (contactId && !values["new-contact?"])) return;
  const tag = scheduleTags(state).find(({ id }) => id === values["tag-id"]);
  const name = values.name?.trim();
  const resources = scheduleResources(state);
  if (!tag) return telling(":warn", text("schedule/category-required", "Please choose a category."));
  if (!name) return telling(":warn", text("schedule/name-required", "Please enter a name."));
  if (resourceCalled(resources, tag.id, name))
    return telling(
      ":warn",
      text("schedule/name-taken", "This category already has a resource of that name."),
    );
  const resource = {
    ...newResource(resources, tag, name),
    ...fieldsOfKind(tag, values),
    ...(contactId && { "contact-id": contactId }),
  };
  const contact = contactId ? [] : newContactEvents(state, resource, values);
  if (contact.length > 0) return isCreatingContact(state) ? undefined : { dispatch: contact };
  const opener = scheduleItem(state, values["link-entity-id"]);
  const linksAll = values["link-all?"];
  return editing(
    [
      ...appendOps(state, schedulePath(":resources"), [resource]),
      ...(!opener || (linksAll && opener.kind === ":schedule/sheet")
        ? []
        : linkNewResourcesOps(state, opener.id, [resource.id])),
      ...(linksAll ? linkToAllSheetsOps(state, resource.id) : []),
    ],
    closeForm,
    ...(opener ? [] : [selecting(resource.id)]),
  );
});

handle(":schedule/delete-resource", ({ state, text }, { "resource-id": id }) => {
  if (!resourceById(state, id)) return;
  return (
    editing(deleteResourceOps(state, id), selecting(null)) ??
    telling(":error", text("schedule/resource-undeletable", "This resource can no longer be deleted."))
  );
});

handle(":schedule.resource/set-field", (context, change) =>
  storing(
    context,
    editField(context.state, change["resource-id"], change.field, typedValue(context.state, change)),
  ),
);

handle(":schedule/link-resource", ({ state }, link) =>
  editing(linkResourcesOps(state, link["entity-id"], [link["resource-id"]])),
);
handle(":schedule/unlink-resource", ({ state }, link) =>
  editing(unlinkResourcesOps(state, link["entity-id"], [link["resource-id"]])),
);

handle(":schedule/toggle-resources", ({ state }, { "entity-id": id, "resource-ids": ids }) =>
  editing(toggleResourcesOps(state, id, [...ids])),
);

handle(":schedule/link-resource-to-all-sheets", ({ state, text }, { "resource-id": id }) => {
  if (!resourceById(state, id)) return;
  const done = flash(text("schedule/linked-to-all", "Resource linked to all sheets"));
  return { ...editing(linkToAllSheetsOps(state, id)), dispatch: [done] };
});

handle(":schedule/set-main-set", ({ state }, { "entity-id": id, "resource-id": setId }) =>
  editing(mainSetOps(state, id, setId)),
);

const setNameSetting = ":schedule/new-set-name";

handle(":schedule/prompt-change-set", ({ state, text }, entity) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: (
        <>
          {text("schedule/change-set", "Type the new Set name for ")}
          <i>{sheetOfRow(state, entity["entity-id"])?.["scene-heading"] || text("untitled", "Untitled")}</i>
        </>
      ),
      input: { type: "text" },
      "value-key": setNameSetting,
      "focus-key": setNameSetting,
      "default-value": "",
      then: event(":schedule/change-set!", entity),
    }),
  ],
}));

handle(":schedule/change-set!", ({ state, text }, { "entity-id": id }) => {
  const name = String(uiSetting(state, setNameSetting) ?? "").trim();
  const tag = setCategoryTag(scheduleTags(state));
  if (!name) return telling(":warn", text("schedule/set-name-required", "Set name is required"), 2000);
  if (!tag) return telling(":error", text("schedule/no-set-category", "Set category not found"));
  const resources = scheduleResources(state);
  const known = resourceCalled(resources, tag.id, name);
  const set = known ?? newResource(resources, tag, name);
  const swap = swapSetOps(state, id, set.id);
  if (swap.length === 0) return;
  const made = known ? [] : appendOps(state, schedulePath(":resources"), [set]);
  return editing([...made, ...swap], flash(text("schedule/set-updated", "Set Updated")));
});

handle(
  ":schedule/swap-set-resource",
  ({ state }, { "entity-id": id, "resource-id": setId }) =>
    resourceById(state, setId) && editing(swapSetOps(state, id, setId)),
);

handle(":schedule/update-moving-time", (context, change) => {
  const typed = typedValue(context.state, change) ?? "";
  const minutes = typed === "" ? null : parseDuration(typed);
  if (minutes === undefined) return formatHint(context, "duration");
  return editing(movingTimeOps(resourceById(context.state, change["from-id"]), change["to-id"], minutes));
});

handle(":schedule/reorder-tags", ({ state, text }, { "after-id": afterId, "tag-id": named }) => {
  // Safe: the list keeps what is dragged as a slot.
  const dragged = lookup(state.edit?.ui?.settings, dragInfoKey(":schedule/resource-tags")) as
    | Slot<TagId>
    | undefined;
  const tagId = named ?? dragged?.["item-id"];
  const scriptId = editedScriptId(state);
  if (!tagId || tagId === afterId || !scriptId) return;
  const move = action(":production/move-tag", {
    "script-id": scriptId,
    "tag-id": tagId,
    "after-id": afterId,
  });
  const failed = text("schedule/order-not-saved", "The order could not be saved. It needs a connection.");
  return {
    mutate: [{ action: move, queue: [":scripts", scriptId], "error-notice": { "default-message": failed } }],
  };
});
