import { event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { lookup, put } from "@model/data";
import { analyze, changesOf } from "../modes/state";
import { type Reports, type ReportTab, reportOf } from "./state";
import { removeHiddenColumns, reportTable, type TableTab, tableCsv } from "./tables";

declare module "@client/core/loop/events" {
  interface Events {
    ":reports/set-tab": { readonly tab?: ReportTab | undefined };
    ":reports/toggle-column": { readonly tab: TableTab; readonly position: number };
    /** Saves the visible columns of the shown table. */
    ":reports/export": null;
    ":highlight-characters/open": null;
    /** Shows a change of a character at once. */
    ":highlight-characters/load": null;
  }
}

const reportOps = changesOf<Reports>("reports");

handle(":reports/set-tab", ({ state }, { tab }) => ({
  "apply-ops": reportOps(state, { tab: tab ?? state.edit?.reports?.tab ?? ":cast-report" }),
  "dispatch-after": [analyze],
}));

handle(":reports/toggle-column", ({ state }, { tab, position }) => {
  const all = state.edit?.reports?.["hidden-columns"];
  const hidden = lookup(all, tab) ?? [];
  const changed = hidden.includes(position)
    ? hidden.filter((other) => other !== position)
    : [...hidden, position];
  return { "apply-ops": reportOps(state, { "hidden-columns": put(all, tab, changed) }) };
});

handle(":reports/export", ({ state, text }) => {
  const { tab, "hidden-columns": hidden } = state.edit?.reports ?? {};
  const report = reportOf(state);
  if (!report || !tab || tab === ":characters") return;
  const body = tableCsv(removeHiddenColumns(reportTable(text, tab, report), lookup(hidden, tab)));
  const title = `${editedScript(state)?.title?.trim() || text("untitled", "Untitled")} - ${tab.slice(1).replace("-", " ")}`;
  return { dispatch: [event(":scripts/save-body", { title, ext: "csv", format: ":csv", body })] };
});

handle(":highlight-characters/open", () => ({
  "dispatch-after": [
    analyze,
    event(":main-modal/open", { component: ":highlight-characters", "shadow?": true }),
  ],
}));

handle(":highlight-characters/load", () => ({ dispatch: [analyze] }));
