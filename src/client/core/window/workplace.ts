import { createContext, use, useEffect } from "react";
import { event, handle } from "../loop/events";
import { setAt } from "../state/set-at";
import type { Workplace } from "../state/undo-steps";
import { useApp } from "../views/view";

declare module "../loop/events" {
  interface Events {
    ":window/work-in": Workplace;
    ":window/leave-work": Pick<Workplace, "id">;
  }
}

const path = [":edit", ":history", ":workplace"] as const;

handle(":window/work-in", ({ state }, workplace) =>
  state.edit ? { "apply-ops": [setAt(path, workplace)] } : undefined,
);

// A dialog that fades out may have led to the next one.
handle(":window/leave-work", ({ state }, { id }) =>
  state.edit?.history?.workplace?.id === id ? { "apply-ops": [setAt(path, null)] } : undefined,
);

/** False in a dialog that fades out: what is done meanwhile is done behind it. */
export const IsOpenContext = createContext(true);

/**
 * Names the dialog, while it is open, in which people edit the draft: undo works there, and takes back what was done
 * there, but nothing that the dialog hides. Once it is closed, undo tells that name. A name that may change needs an id.
 */
export function useWorkplace(name: string | false, id: string = name || ""): void {
  const { dispatch } = useApp();
  const isOpen = use(IsOpenContext);
  useEffect(() => {
    if (!name || !isOpen) return;
    dispatch(event(":window/work-in", { id, name }));
    return () => dispatch(event(":window/leave-work", { id }));
  }, [dispatch, id, isOpen, name]);
}
