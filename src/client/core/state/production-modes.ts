import { query, question } from "../views/queries";
import { pathQueries } from "../views/query-table/path-queries";
import { productionMode } from "./editor-view";
import type { State } from "./state";

declare module "../views/queries" {
  interface Queries {
    ":breakdown-mode/open?": () => boolean | undefined;
    ":shot-list-mode/open?": () => boolean | undefined;
    ":production/mode-open?": () => boolean;
  }
}

/** In the breakdown and the shot list, text is selected and tagged, but never changed. */
export const isProductionModeOpen = (state: State): boolean => productionMode(state) !== undefined;

pathQueries({
  ":breakdown-mode/open?": [":edit", ":breakdown-mode", ":open?"],
  ":shot-list-mode/open?": [":edit", ":shot-list-mode", ":open?"],
});

query(":production/mode-open?", () => ({
  inputs: [question(":breakdown-mode/open?"), question(":shot-list-mode/open?")],
  derive: (isBreakdown?: boolean, isShotList?: boolean) => Boolean(isBreakdown || isShotList),
}));
