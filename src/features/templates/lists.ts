import { whenLineIsBack } from "@client/core/channels/line-back";
import { event, handle } from "@client/core/loop/events";
import { signedInAccount } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { nameOf } from "@model/data";
import {
  allTemplates,
  type Template,
  type TemplateKind,
  type TemplateLists,
} from "@model/templates/template";

declare module "@client/core/loop/events" {
  interface Events {
    /** With `if-old?` recent lists are kept, unless the desk names other templates. */
    ":templates/fetch": { readonly "if-old?"?: boolean };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":templates": () => (TemplateLists & { readonly "remote/loading?"?: boolean }) | undefined;
    ":templates/of-kind": (kind: `:${TemplateKind}`) => readonly Template[];
  }
}

const none: readonly Template[] = [];

query(":templates", () => ({
  remote: question(":templates"),
  path: [":desk/state", ":templates"],
  "max-age": minutes(10),
}));

query(":templates/of-kind", (kind) => ({
  inputs: [question(":templates")],
  derive: (lists: TemplateLists | undefined) => lists?.[nameOf(kind)] ?? none,
}));

const knownTemplates = (state: State) => allTemplates(state["desk/state"]?.templates);

export const findTemplate = (state: State, id: unknown): Template | undefined =>
  knownTemplates(state).find((template) => template.id === id);

function differsFromDesk(state: State): boolean {
  const listed = state.desk?.["template-ids"];
  if (!listed) return false;
  const known = new Set(knownTemplates(state).map(({ id }) => id));
  return listed.length !== known.size || !listed.every((id) => known.has(id));
}

handle(":templates/fetch", ({ state }, payload) => {
  if (!signedInAccount(state)) return;
  const isForced = !payload?.["if-old?"] || differsFromDesk(state);
  return { subscribe: [{ route: question(":templates"), "force?": isForced }] };
});

// They are sent whole, so those that were fetched right before a short loss of the line stay.
whenLineIsBack((state) => [
  state["desk/state"]?.templates !== undefined && event(":templates/fetch", { "if-old?": true }),
]);
