/*
 * Adds and removes tags on a script by dispatching one `:scripts/update-info` event, which carries
 * the new list together with the list it was built from. Both handlers read the current tags from
 * the state and build a new array, treating a script without tags as an empty list.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { findScript, type ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { dict } from "@model/data";

type Tagging = { readonly "script-id": ScriptId; readonly tag: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":scripts/add-tag": Tagging;
    ":scripts/remove-tag": Tagging;
  }
}

const tagsOf = (state: State, id: ScriptId): readonly string[] => findScript(state, id)?.info?.tags ?? [];

function saveTags(state: State, id: ScriptId, tags: readonly string[]): Effects {
  const change = {
    overrides: dict([[[":tags"], tags]]),
    "typed-from": dict([[[":tags"], tagsOf(state, id)]]),
  };
  return { dispatch: [event(":scripts/update-info", { "script-id": id, ...change })] };
}

handle(":scripts/add-tag", ({ state }, { "script-id": id, tag: typed }) => {
  // Outer and doubled slashes drop out, so "/a//b/" becomes "a/b". Input of slashes alone ends up
  // empty and, like a tag the script already has, dispatches nothing.
  const tag = typed.split("/").filter(Boolean).join("/");
  const tags = tagsOf(state, id);
  return tag && !tags.includes(tag) ? saveTags(state, id, [...tags, tag]) : undefined;
});

handle(":scripts/remove-tag", ({ state }, { "script-id": id, tag }) =>
  saveTags(
    state,
    id,
    tagsOf(state, id).filter((each) => each !== tag),
  ),
);
