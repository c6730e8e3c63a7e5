// Whether the signed-in account may do something, by the same table that the service asks.
import { getIn } from "@model/data";
import { type ActionId, allows, rights, roleCountsAt } from "@model/sharing/rights";
import { isRole, type Level } from "@model/sharing/roles";

/** As the service describes whatever is shared. */
type Shared = {
  /** The account's own; null in a script of which it shares single drafts only. */
  readonly role?: string | null;
  readonly "created-by"?: string;
  readonly "project-id"?: string | null;
};

export const places = {
  "project-id": [":projects"],
  "script-id": [":scripts", ":scripts/stale"],
  "draft-id": [":draft-infos"],
} as const;

function sharedAt(state: unknown, level: keyof Level, id: string | null | undefined): Shared | undefined {
  if (!id) return undefined;
  const found = places[level].map((place) => getIn(state, [place, id]) as Shared | null | undefined);
  return found.find((shared) => shared?.role !== undefined) ?? undefined;
}

/** The open draft, its script and its project. */
function openLevels(state: unknown): Level {
  const draft = getIn(state, [":edit", ":draft"]) as { id?: string; "script-id"?: string } | undefined;
  const script = sharedAt(state, "script-id", draft?.["script-id"]);
  return {
    "draft-id": draft?.id,
    "script-id": draft?.["script-id"],
    "project-id": script?.["project-id"] ?? undefined,
  };
}

/** Whether the account may do this with what is named, or else with what is open; nothing when only the service knows. */
export function mayAct(state: unknown, id: ActionId, named = openLevels(state)): boolean | undefined {
  const level = roleCountsAt(id);
  if (!level) return true;
  const shared = sharedAt(state, level, named[level]);
  const role = shared?.role === null ? "readonly" : shared?.role;
  const isMaker = shared?.["created-by"] === getIn(state, [":current-account", ":id"]);
  return isRole(role) ? allows(rights[id], role, isMaker) : undefined;
}
