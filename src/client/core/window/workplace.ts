import { useEffect } from "react";
import { event, handle } from "../loop/events";
import { setAt } from "../state/set-at";
import { useApp } from "../views/view";

declare module "../loop/events" {
  interface Events {
    ":window/work-in": { readonly workplace: string | null };
  }
}

handle(":window/work-in", ({ state }, { workplace }) =>
  state.edit ? { "apply-ops": [setAt([":edit", ":history", ":workplace"], workplace)] } : undefined,
);

/**
 * Names the dialog, while it is open, in which people edit the draft: undo works there, and takes back what was done
 * there, but nothing that the dialog hides.
 */
export function useWorkplace(workplace: string | false): void {
  const { dispatch } = useApp();
  useEffect(() => {
    if (!workplace) return;
    dispatch(event(":window/work-in", { workplace }));
    return () => dispatch(event(":window/work-in", { workplace: null }));
  }, [dispatch, workplace]);
}
