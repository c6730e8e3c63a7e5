import { useQuery } from "@client/core/views/view";
import { MODE } from "../flow/state";

/** Whether the main draft and the copy stand side by side: one column where two would be too small to read. */
export function useSplit(): boolean {
  const isWanted = useQuery(":ui/setting-value", MODE) === ":split";
  return Boolean(useQuery(":page/layout")?.["holds-two?"]) && isWanted;
}
