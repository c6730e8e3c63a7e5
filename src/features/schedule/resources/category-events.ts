import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { ParagraphId } from "@model/document/rich-text";
import type { TagId } from "@model/production/types";
import { itemsOf, resourceById, scheduleResources } from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import { changeCategoryOps } from "@model/schedule/operations/categories";
import { mergeResourcesOps } from "@model/schedule/operations/merge-resources";
import { parseCount } from "@model/schedule/values";
import { editing, formatHint, scheduleTags, telling } from "../state";
import { shownResources, viewingOf } from "../views/shown-rows";

type OfResource = { readonly "resource-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.resource/set-int-id": OfResource & { readonly value: string };
    ":schedule.resource/set-category": OfResource & { readonly "tag-id": TagId };
    ":schedule.resources/change-category": {
      readonly "resource-ids": readonly ParagraphId[];
      readonly "category-id": TagId;
    };
    /** Makes them one, of which the kept one has the name. */
    ":schedule.resources/merge": {
      readonly "resource-ids": readonly ParagraphId[];
      readonly "kept-id": ParagraphId;
    };
    /** Null takes the contact away. */
    ":schedule.resource/assign-contact": OfResource & { readonly "contact-id": string | null };
    /** Of the resources that are shown. */
    ":schedule.resource/mark-unknown-available": null;
  }
}

handle(":schedule.resource/set-int-id", (context, { "resource-id": id, value }) => {
  const { state, text } = context;
  const [resource, number] = [resourceById(state, id), parseCount(value)];
  if (number === undefined || !Number.isInteger(number)) return formatHint(context, "number");
  const isTaken = scheduleResources(state).some(
    (each) => each !== resource && each["tag-id"] === resource?.["tag-id"] && each["int-id"] === number,
  );
  return isTaken
    ? telling(":warn", text("schedule/id-taken", "This category already has a resource with that ID."))
    : editing(setFieldsOps(resource, { "int-id": number }));
});

function movingTo({ state, text }: HandlerContext, ids: readonly ParagraphId[], tagId: TagId) {
  const tag = scheduleTags(state).find(({ id }) => id === tagId);
  const ops = tag ? changeCategoryOps(state, ids, tag) : [];
  return ops
    ? editing(ops)
    : telling(":warn", text("schedule/name-taken", "This category already has a resource of that name."));
}

handle(":schedule.resource/set-category", (context, move) =>
  movingTo(context, [move["resource-id"]], move["tag-id"]),
);
handle(":schedule.resources/change-category", (context, move) =>
  movingTo(context, move["resource-ids"], move["category-id"]),
);

handle(":schedule.resources/merge", ({ state }, { "resource-ids": ids, "kept-id": keptId }) =>
  editing(mergeResourcesOps(state, keptId, ids), event(":schedule/select-row", { "row-id": keptId })),
);

handle(":schedule.resource/assign-contact", ({ state }, { "resource-id": id, "contact-id": contactId }) =>
  editing(setFieldsOps(resourceById(state, id), { "contact-id": contactId ?? undefined })),
);

handle(":schedule.resource/mark-unknown-available", ({ state }) => {
  const shown = shownResources(viewingOf(state), ":resource").flatMap(({ ids }) =>
    itemsOf(state, ids, resourceById),
  );
  // Picking dates for somebody leaves the status as it is.
  const unknown = shown.filter(
    (each) => (each["availability-status"] ?? ":unknown") === ":unknown" && !each["available-dates"]?.length,
  );
  return editing(
    unknown.flatMap((each) =>
      setFieldsOps(each, { "availability-status": ":confirmed", "available-dates": null }),
    ),
  );
});
