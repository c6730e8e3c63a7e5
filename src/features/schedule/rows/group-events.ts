/*
 * Handles the events that create, change and empty strip groups. Each handler has a model function
 * build the operations from the current state and passes them to `editing`, which yields no effect
 * when there are none.
 */
import { handle } from "@client/core/loop/events";
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { groupById, stripById } from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import { createGroupOps, groupInboxByLocationOps } from "@model/schedule/operations/groups";
import { editing, shownBoardId } from "../state";

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule/create-group": { readonly "strip-ids": Iterable<ParagraphId> };
    ":schedule/remove-from-group": { readonly "strip-id": ParagraphId };
    ":schedule/group-inbox-by-location": null;
    ":schedule/update-group": {
      readonly "group-id": ParagraphId;
      readonly color?: Keyword;
      readonly content?: string;
    };
  }
}

handle(":schedule/create-group", ({ state }, { "strip-ids": ids }) => editing(createGroupOps(state, ids)));

// The key is passed on with the value undefined, because a key left out would not mention the
// group at all.
handle(":schedule/remove-from-group", ({ state }, { "strip-id": id }) =>
  editing(setFieldsOps(stripById(state, id), { "group-id": undefined })),
);

handle(":schedule/group-inbox-by-location", ({ state }) => {
  const boardId = shownBoardId(state);
  return boardId ? editing(groupInboxByLocationOps(state, boardId)) : undefined;
});

// An empty content is still written, as a text of "", while an empty color counts as not given.
handle(":schedule/update-group", ({ state }, { "group-id": id, color, content }) =>
  editing(
    setFieldsOps(groupById(state, id), {
      ...(color && { color }),
      ...(content !== undefined && { content: { t: content } }),
    }),
  ),
);
