import { handle } from "@client/core/loop/events";
import type { ScriptId } from "@client/core/records/script-records";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { Keyword } from "@model/data";
import { setDeskState } from "../desk-state";

declare module "../desk-state" {
  interface DeskState {
    readonly "kanban/dragged"?: ScriptId | null;
    /** The status of the column under the dragged card. */
    readonly "kanban/target"?: Keyword | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Null ends the drag, however it went. */
    ":desk.kanban/drag-script-id": { readonly "script-id": ScriptId | null };
    ":desk.kanban/drag-target-status": { readonly "status-key": Keyword | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk.kanban/drag-script-id": () => ScriptId | null | undefined;
    ":desk.kanban/drag-target-status": () => Keyword | null | undefined;
  }
}

pathQueries({
  ":desk.kanban/drag-script-id": [":desk/state", ":kanban/dragged"],
  ":desk.kanban/drag-target-status": [":desk/state", ":kanban/target"],
});

handle(":desk.kanban/drag-script-id", (_, { "script-id": id }) => ({
  "apply-ops": setDeskState({ "kanban/dragged": id, "kanban/target": null }),
}));

handle(":desk.kanban/drag-target-status", (_, { "status-key": key }) => ({
  "apply-ops": setDeskState({ "kanban/target": key }),
}));
