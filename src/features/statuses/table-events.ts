// Renaming, recolouring, adding, removing and ordering the statuses of a project or script.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { type Action, action } from "@client/core/records/mutations";
import { changeScriptOps, findScript } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { type Keyword, lookup, nameOf, type Path } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import {
  cutStatusName,
  findStatus,
  newStatus,
  type Status,
  type Statuses,
  type StatusKind,
  statusName,
  statusOrder,
  withoutStatus,
  withStatus,
  withStatusOrder,
} from "@model/statuses/statuses";
import { currentStatuses, currentStatusOwner, type StatusOwner } from "./queries";

type Of = { readonly kind: StatusKind; readonly "status-id": Keyword };
type Attribute = { readonly label: string } | { readonly color: Keyword | null };
type Table = Partial<StatusOwner> & { readonly statuses: Statuses };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":status/change-attribute": (change: StatusOwner & Of & Attribute) => object;
    ":status/add": (status: StatusOwner & Of) => object;
    ":status/remove": (status: StatusOwner & Of) => object;
    ":statuses/set-order": (
      order: StatusOwner & { readonly kind: StatusKind; readonly "new-order": readonly Keyword[] },
    ) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":status/edit": Of;
    ":status/change-label": Of & { readonly label: string };
    ":status/change-color": Of & { readonly color: Keyword | null };
    ":status/add": { readonly kind: StatusKind };
    ":status/remove": Of;
    /** Puts a status behind the target; null is the front. */
    ":statuses/reorder": Of & { readonly "target-id": Keyword | null };
    /** From the service: somebody has changed the table. */
    ":statuses/changed": Table;
    /** Has the table as it was before. */
    ":statuses/change-failed": Table & {
      readonly message: string;
      readonly "mutation/error"?: string | null;
    };
  }
}

export const editingFlag = ({ kind, "status-id": id }: Of) => [":status/editing?", kind, id];
export const statusInputId = ({ kind, "status-id": id }: Of) => `status-input-${kind[1]}-${nameOf(id)}`;

const recordPath = (owner: Partial<StatusOwner>): Path =>
  owner["project-id"]
    ? [":desk/state", ":statuses", ":projects", owner["project-id"]]
    : [":scripts", owner["script-id"] ?? ""];

function storeOps(state: State, table: Table): readonly PathOperation[] {
  const { "project-id": projectId, "script-id": scriptId, statuses } = table;
  if (projectId) return [{ p: recordPath(table), set: statuses }];
  return scriptId
    ? changeScriptOps(state, scriptId, { info: { ...findScript(state, scriptId)?.info, statuses } })
    : [];
}

type Saving = {
  /** For the notice when it fails. */
  readonly message?: string;
  /** What is typed for this place of the table may arrive late. */
  readonly place?: Path;
};

/** Shows the changed table at once. */
function save(
  { state, text }: HandlerContext,
  statuses: Statuses,
  asked: (owner: StatusOwner) => Action,
  { message = text("status/change-failed", "The status could not be changed."), place }: Saving = {},
): Effects {
  const owner = currentStatusOwner(state);
  const failed = event(":statuses/change-failed", { ...owner, statuses: currentStatuses(state), message });
  return {
    "apply-ops": storeOps(state, { ...owner, statuses }),
    mutate: [
      {
        action: asked(owner),
        queue: recordPath(owner),
        "on-error": failed,
        ...(place && { "keep-as": [...recordPath(owner), ...place] }),
      },
    ],
  };
}

function changeAttribute(context: HandlerContext, of: Of, entry: Status, attribute: Attribute): Effects {
  const statuses = withStatus(currentStatuses(context.state), of.kind, { ...entry, ...attribute });
  const place = [of.kind, of["status-id"], ...Object.keys(attribute)];
  return save(
    context,
    statuses,
    (owner) => action(":status/change-attribute", { ...owner, ...of, ...attribute }),
    { place },
  );
}

const entryOf = (state: State, { kind, "status-id": id }: Of) => findStatus(currentStatuses(state), kind, id);

handle(":status/edit", (_, of) => ({ dispatch: [event(":ui/toggle-on", { flag: editingFlag(of) })] }));

handle(":status/change-label", (context, { label: typed, ...of }) => {
  const entry = entryOf(context.state, of);
  const label = cutStatusName(typed);
  // A default that nobody has touched goes on being translated.
  if (!entry || label === "" || label === statusName(entry, context.text)) return;
  return changeAttribute(context, of, entry, { label });
});

handle(":status/change-color", (context, { color, ...of }) => {
  const entry = entryOf(context.state, of);
  return entry && entry.color !== color ? changeAttribute(context, of, entry, { color }) : undefined;
});

handle(":status/add", (context, { kind }) => {
  const of = { kind, "status-id": `:status-${context.newId().slice(0, 8)}` } as const;
  const statuses = withStatus(currentStatuses(context.state), kind, newStatus(kind, of["status-id"]));
  return {
    ...save(context, statuses, (owner) => action(":status/add", { ...owner, ...of })),
    dispatch: [event(":status/edit", of)],
  };
});

handle(":status/remove", (context, of) => {
  const statuses = withoutStatus(currentStatuses(context.state), of.kind, of["status-id"]);
  return save(context, statuses, (owner) => action(":status/remove", { ...owner, ...of }));
});

handle(":statuses/reorder", (context, { kind, "status-id": id, "target-id": targetId }) => {
  if (id === targetId) return;
  const before = currentStatuses(context.state);
  const others = statusOrder(before, kind).filter((other) => other !== id);
  const order = others.toSpliced(targetId ? others.indexOf(targetId) + 1 : 0, 0, id);
  return save(
    context,
    withStatusOrder(before, kind, order),
    (owner) => action(":statuses/set-order", { ...owner, kind, "new-order": order }),
    { message: context.text("status/reorder-failed", "Error re-ordering status.") },
  );
});

// While a change of this window is on its way, the answer to it brings the newer table.
handle(":statuses/changed", ({ state }, table) =>
  lookup(state["mutation-queues"], recordPath(table)) ? undefined : { "apply-ops": storeOps(state, table) },
);

/** The table may have been changed by others meanwhile. */
function refetch({ "project-id": projectId, "script-id": scriptId }: Table): AppEvent {
  const path = scriptId ? ([":scripts", scriptId] as const) : ([":projects", projectId ?? ""] as const);
  return event(":remote/fetch", { path, remote: path, "force?": true });
}

handle(":statuses/change-failed", ({ state }, failure) => ({
  "apply-ops": storeOps(state, failure),
  dispatch: [
    event(":notifications/show", {
      kind: ":error",
      message: failure["mutation/error"] ?? failure.message,
      "disappear-after": 3000,
    }),
    refetch(failure),
  ],
}));
