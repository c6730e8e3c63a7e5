import type { Path } from "@model/data";
import { toPathOperations } from "@model/operations/applying/document-operations";
import { joinSteps } from "@model/operations/applying/join-steps";
import { applyPathOperation } from "@model/operations/applying/path-operations";
import type { PathOperation } from "@model/operations/types";
import type { Components, System } from "../loop/components";
import { effect } from "../loop/effects";
import { touchedPath } from "../views/references";
import type { State } from "./state";

/** The cell that holds the client's whole state. Only `applyToState` and `replaceState` change it. */
interface StateCell {
  value: State;
}

declare module "../loop/components" {
  interface Components {
    readonly ":app-state": StateCell;
  }
}

declare module "../loop/effects" {
  interface Effects {
    /** Path operations that install a loaded draft: no guard sees them, so nothing of them can be undone. */
    readonly "reset-ops"?: readonly PathOperation[];
  }
}

type Store = Pick<Components, ":app-state" | ":path-cursors">;

/** Applies the operations one by one; what comes before a failing one stays. References follow at the end. */
export function applyToState(system: Store, operations: readonly PathOperation[]): void {
  const cell = system[":app-state"];
  const before = cell.value;
  const touched: Path[] = [];
  try {
    for (const operation of joinSteps(before, operations)) {
      cell.value = applyPathOperation(cell.value, operation);
      touched.push(touchedPath(operation));
    }
  } finally {
    system[":path-cursors"].refresh(before, cell.value, touched);
  }
}

/** For changes of nearly everything, where following each path would be wasted. */
export function replaceState(system: Store, state: State): void {
  const before = system[":app-state"].value;
  system[":app-state"].value = state;
  system[":path-cursors"].refreshAll(before, state);
}

const applyAll = (operations: readonly PathOperation[], system: System) => applyToState(system, operations);
effect("apply-ops", applyAll);
effect("reset-ops", applyAll);
effect("document-ops", (operations, system) =>
  applyToState(
    system,
    operations.flatMap((operation) => toPathOperations(operation)),
  ),
);
