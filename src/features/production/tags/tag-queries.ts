/*
 * Gives the sorted production tags of the open script in two ways: productionTags for handlers
 * that hold a state, and a registered query for views. Both go through tagsOf, so order and the
 * treatment of a missing script agree.
 */
import { editedScript, type Script, type ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { lookup } from "@model/data";
import { sortProductionTags } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The categories of the open script's project as they are shown, disabled ones too. */
    ":production/ordered-tags": () => readonly ProductionTag[];
  }
}

const tagsOf = (script: Script | null | undefined) => sortProductionTags(script?.["project-production"]);

export const productionTags = (state: State): readonly ProductionTag[] => tagsOf(editedScript(state));

// derive gets only the inputs and no state, so it finds the script itself where productionTags
// uses editedScript.
query(":production/ordered-tags", () => ({
  inputs: [question(":scripts/all"), question(":edited-script-id")],
  derive: (scripts: State["scripts"], id: ScriptId | undefined) => tagsOf(lookup(scripts, id ?? "")),
  "check-equals?": true,
}));
