import type { Script } from "../core/script-records";
import { useQuery } from "../core/view";
import { lookup } from "../data";

const unknownScript: Script = {};

/** The script of the open draft as the state has it; opening the draft fetches it. */
export function useEditedScript(): Script {
  const id = useQuery(":edited-script-id");
  return lookup(useQuery(":scripts/all"), id ?? "") ?? unknownScript;
}
