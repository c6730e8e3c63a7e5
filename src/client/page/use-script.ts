import type { Script } from "@client/core/records/script-records";
import { useQuery } from "@client/core/views/view";
import { lookup } from "@model/data";

const unknownScript: Script = {};

/** The script of the open draft as the state has it; opening the draft fetches it. */
export function useEditedScript(): Script {
  const id = useQuery(":edited-script-id");
  return lookup(useQuery(":scripts/all"), id ?? "") ?? unknownScript;
}
