import type { Script } from "@client/core/records/script-records";
import { createContext } from "react";

/** What the list hands to the board, which comes with the late code. */
export const BoardScripts = createContext<{ readonly scripts: readonly Script[]; readonly listId?: string }>({
  scripts: [],
});
