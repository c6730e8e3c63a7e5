import type { Keyword } from "@model/data";
import type { ActionId } from "@model/sharing/rights";
import type { Level } from "@model/sharing/roles";
import { mayAct, places } from "../records/rights";
import { query, question } from "./queries";
import { pathQueries } from "./query-table/path-queries";
import { useQuery } from "./view";

declare module "./queries" {
  interface Queries {
    ":rights/records": (place: Keyword) => unknown;
    ":rights/account-id": () => string | undefined;
    /** Nothing when only the service knows. */
    ":rights/may?": (id: ActionId, named?: Level) => boolean | undefined;
  }
}

pathQueries({
  ":rights/records": (place) => [place],
  ":rights/account-id": [":current-account", ":id"],
});

query(":rights/may?", (id, named) => ({
  inputs: [
    question(":rights/account-id"),
    question(":edited-draft/id"),
    question(":edited-script-id"),
    ...Object.values(places).flatMap((roots) => roots.map((root) => question(":rights/records", root))),
  ],
  derive: (
    accountId?: string,
    draftId?: string,
    scriptId?: string,
    projects?: unknown,
    scripts?: unknown,
    stubs?: unknown,
    drafts?: unknown,
  ) =>
    mayAct(
      {
        projects,
        scripts,
        "scripts/stale": stubs,
        "draft-infos": drafts,
        edit: { draft: { id: draftId, "script-id": scriptId } },
        "current-account": { id: accountId },
      },
      id,
      named,
    ),
}));

/** Whether to offer what changes the open draft's script itself, such as its title page. */
export function useMayChangeScript(): boolean {
  const isWritable = useQuery(":write-access?");
  return useMay(":scripts/update") && Boolean(isWritable);
}

/** Whether to offer an action: on what is named, or else on the open draft, its script or its project. */
export const useMay = (id: ActionId, named?: Level): boolean => useQuery(":rights/may?", id, named) ?? false;
