import { offlineRefusal } from "@client/core/errors/offline-refusal";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { mayAct } from "@client/core/records/rights";
import { editedScript, type ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { productionOf } from "@features/snapshots/records";
import { dict, lookup, type Path } from "@model/data";
import { nextRevision, type Revision } from "@model/production/revisions";
import { mayWrite } from "../modes/refusals";

type OfRevision = { readonly "revision-id": string };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":production/init-revision-order": (of: { readonly "script-id": ScriptId }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Gives the open script the usual revisions, unless it has some. */
    ":production/init-revision-order": null;
    ":production/revision-order-made": null;
    ":production/add-revision": null;
    ":production/update-revision": OfRevision & {
      readonly "info-changes": Pick<Revision, "label" | "color">;
    };
    ":production/remove-revision": OfRevision;
    /** Null is the front. */
    ":production/move-revision": OfRevision & { readonly "after-id": string | null };
  }
}

const orderOf = (state: State) => productionOf(state)?.["revision-order"] ?? [];

function saving(state: State, changes: readonly (readonly [Path, unknown])[]): Effects | undefined {
  const id = editedScript(state)?.id;
  const overrides = dict(changes.map(([path, value]): [Path, unknown] => [[":production", ...path], value]));
  const from = dict([[[":production", ":revision-order"], orderOf(state)]]);
  return id
    ? { dispatch: [event(":scripts/update-info", { "script-id": id, overrides, "typed-from": from })] }
    : undefined;
}

handle(":production/init-revision-order", (context) => {
  const { state } = context;
  const id = editedScript(state)?.id;
  if (!id || orderOf(state).length > 0 || !mayWrite(state)) return;
  if (!mayAct(state, ":production/init-revision-order")) return;
  const request = {
    action: action(":production/init-revision-order", { "script-id": id }),
    queue: [":scripts", id],
    then: event(":production/revision-order-made"),
    "on-error-alert?": true,
  };
  return offlineRefusal(context) ?? { mutate: [request] };
});

// Snapshots that had a colour are filed as revisions now.
handle(":production/revision-order-made", ({ asked }) => {
  const id = editedScript(asked)?.["master-id"];
  return id
    ? {
        dispatch: [
          event(":remote/fetch", {
            remote: [":snapshots/for-draft", id],
            path: [":snapshots", ":drafts", id],
            "force?": true,
          }),
        ],
      }
    : undefined;
});

handle(":production/add-revision", ({ state, newId }) => {
  const order = orderOf(state);
  const revisions = productionOf(state)?.revisions;
  const revision = nextRevision(
    order.map((id) => lookup(revisions, id)),
    newId(),
  );
  return saving(state, [
    [[":revisions", revision.id], revision],
    [[":revision-order"], [...order, revision.id]],
  ]);
});

handle(":production/update-revision", ({ state }, { "revision-id": id, "info-changes": changes }) => {
  if (!lookup(productionOf(state)?.revisions, id) || changes.label?.trim() === "") return;
  return saving(
    state,
    Object.entries(changes).map(([name, value]) => [[":revisions", id, `:${name}`], value]),
  );
});

handle(":production/remove-revision", ({ state }, { "revision-id": id }) =>
  saving(state, [
    [[":revisions", id], null],
    [[":revision-order"], orderOf(state).filter((other) => other !== id)],
  ]),
);

handle(":production/move-revision", ({ state }, { "revision-id": id, "after-id": after }) => {
  if (id === after || !orderOf(state).includes(id)) return;
  const others = orderOf(state).filter((other) => other !== id);
  return saving(state, [[[":revision-order"], others.toSpliced(others.indexOf(after ?? "") + 1, 0, id)]]);
});
