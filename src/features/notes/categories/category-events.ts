// Each category is saved by its own path, so that two writers don't overwrite each other.
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { dict, type Path } from "@model/data";
import { type NoteCategory, sortedCategories } from "@model/document/note-categories";

type OfCategory = { readonly "category-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":scripts.notes/new-category": null;
    ":scripts.notes/edit-category": OfCategory & { readonly changes: Pick<NoteCategory, "name" | "icon"> };
    ":scripts.notes/delete-category": OfCategory;
  }
}

export const nameFieldId = (id: string): string => `category-title-${id}`;

function saving(state: State, changes: readonly (readonly [Path, unknown])[]): Effects {
  const id = editedScriptId(state);
  const overrides = dict<Path, unknown>(
    changes.map(([path, value]) => [[":notes", ":categories", ...path], value]),
  );
  return id ? { "dispatch-after": [event(":scripts/update-info", { "script-id": id, overrides })] } : {};
}

handle(":scripts.notes/new-category", ({ state, newId, now }) => {
  const id = newId();
  return mergeEffects(saving(state, [[[id], { id, name: "", "created-at": new Date(now) }]]), {
    "focus-field": nameFieldId(id),
  });
});

handle(":scripts.notes/edit-category", ({ state }, { "category-id": id, changes }) => {
  if (!sortedCategories(editedScript(state)?.info?.notes?.categories).some((category) => category.id === id))
    return;
  return saving(
    state,
    Object.entries(changes).map(([field, value]) => [[id, `:${field}`], value]),
  );
});

handle(":scripts.notes/delete-category", ({ state }, { "category-id": id }) => saving(state, [[[id], null]]));
