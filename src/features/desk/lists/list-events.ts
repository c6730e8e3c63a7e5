import { event, handle } from "@client/core/loop/events";
import { setKeysAt } from "@client/core/state/set-at";
import type { Dict, Keyword } from "@model/data";
import type { ScriptsView, ScriptsViewKind } from "./filtered-scripts";

type Of = { readonly key: ScriptsViewKind };

declare module "../desk-state" {
  interface DeskState {
    readonly "scripts-view"?: Dict<ScriptsViewKind, ScriptsView>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":desk/set-query": Of & { readonly query: string | null };
    ":desk/set-filter-id": Of & { readonly id: NonNullable<ScriptsView["filter-id"]> };
    ":desk/set-sort": Of & { readonly id: NonNullable<ScriptsView["sort"]> };
    ":desk/set-listing": Of & { readonly listing: NonNullable<ScriptsView["listing"]> };
    ":desk/clear-filters": Of;
  }
}

/** The order and the look of a list stay on this device, since a phone couldn't change them. */
const keep = (key: ScriptsViewKind, name: keyof ScriptsView, v: Keyword) => ({
  dispatch: [event(":settings/set-local", { p: [":desk-lists", key, `:${name}`], v })],
});

const change = (key: ScriptsViewKind, changes: ScriptsView) => ({
  "apply-ops": setKeysAt([":desk/state", ":scripts-view", key], changes),
});

handle(":desk/set-query", (_, { key, query }) => change(key, { query }));
handle(":desk/set-filter-id", (_, { key, id }) => change(key, { "filter-id": id }));
handle(":desk/set-sort", (_, { key, id }) => keep(key, "sort", id));
handle(":desk/set-listing", (_, { key, listing }) => keep(key, "listing", listing));
handle(":desk/clear-filters", (_, { key }) => change(key, { query: null, "filter-id": ":all" }));
