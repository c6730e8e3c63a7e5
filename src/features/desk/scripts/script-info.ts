import { event, handle } from "@client/core/loop/events";
import { isDeskTopic, refetchDesk } from "@client/core/records/desk-records";
import { action } from "@client/core/records/mutations";
import type { ScriptId } from "@client/core/records/script-records";
import { openDraftId } from "@client/core/state/accessors";
import { keepTitleOps } from "@client/editing/document-name";
import { type Dict, entries, keywordOf, lookup, type Path, type PathSegment } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { Change, TextFields } from "./unsent-changes";

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** Stores it with the draft's script. */
    ":scripts/add-image": (to: { readonly "draft-id": DraftId }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /**
     * Stores values by their paths inside the script's info; null takes one away. `typed-from` has what stood in a text
     * or list when its writer began: what others put there meanwhile stays.
     */
    ":scripts/update-info": {
      readonly "script-id": ScriptId;
      readonly overrides: Dict<Path, unknown>;
      readonly "typed-from"?: Dict<Path, string | readonly string[]>;
    };
    ":scripts/update-fields": {
      readonly "script-id": ScriptId;
      readonly fields: TextFields;
      readonly "typed-from"?: TextFields;
    };
    /** A name that nobody asked for: when it isn't saved, it is given again at the next occasion. */
    ":scripts/name": { readonly "script-id": ScriptId; readonly title: string };
    ":scripts/named": null;
    /** Uploads a picture for the open script; `then` gets its `image-id`. */
    ":scripts/add-image": {
      readonly file: File;
      readonly key?: PathSegment;
      readonly then?: AppEvent;
      readonly "on-error"?: AppEvent;
    };
  }
}

handle(":scripts/update-info", (_, { "script-id": id, overrides, "typed-from": typed }) => ({
  "dispatch-first": [
    event(":scripts/change", {
      "script-id": id,
      changes: Array.from(
        entries(overrides),
        ([path, value]): Change => [[":info", ...path], value, lookup(typed, path)],
      ),
    }),
  ],
}));

handle(":scripts/update-fields", (_, { "script-id": id, fields, "typed-from": typed }) => ({
  "dispatch-first": [
    event(":scripts/change", {
      "script-id": id,
      changes: Object.entries(fields).map(
        ([name, value]): Change => [[keywordOf(name)], value, typed?.[name as keyof TextFields]],
      ),
    }),
  ],
}));

handle(":scripts/name", ({ state }, { "script-id": id, title }) => ({
  "apply-ops": keepTitleOps(state, id, title),
  "dispatch-first": [
    event(":scripts/change", {
      "script-id": id,
      changes: [[[":title"], title]],
      then: event(":scripts/named"),
    }),
  ],
}));

// The desk may have asked for its list a moment earlier.
handle(":scripts/named", ({ state }) => (isDeskTopic(state.topic) ? { dispatch: [refetchDesk] } : undefined));

handle(":scripts/add-image", ({ state }, request) => {
  const id = openDraftId(state);
  if (!id) return;
  return {
    dispatch: [
      event(":image/send", { ...request, action: action(":scripts/add-image", { "draft-id": id }) }),
    ],
  };
});
