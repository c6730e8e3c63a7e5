import { getIn, type Keyword } from "@model/data";
import type { State } from "../state/state";

/** The tab that a sidebar shows, nothing while it is closed. */
export function sidebarTab(state: State, { right = false } = {}): Keyword | undefined {
  const sidebar = getIn(state, [":edit", right ? ":sidebar-right" : ":sidebar"]);
  if (!getIn(sidebar, [":open?"])) return undefined;
  return (getIn(sidebar, [":tab"]) as Keyword | null | undefined) ?? (right ? ":stash" : ":nav");
}
