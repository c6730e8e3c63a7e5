import type { Path } from "@model/data";
import { implies, isRole, type Level, type Role } from "@model/sharing/roles";
import { projectEntries, projectFor } from "@service/desk/projects";
import type { Draft } from "@service/drafts/records";
import type { SignedIn } from "@service/requests/registry";
import { refused } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import type { Store } from "@service/storage/store";
import { draftFor, draftRole, projectRole, scriptFor, scriptRole } from "./access";

export type Entry = readonly [Path, unknown];

/** The nearest level that is named, alone. */
export function levelOf(named: Level): Level {
  if (named["draft-id"]) return { "draft-id": named["draft-id"] };
  return named["script-id"]
    ? { "script-id": named["script-id"] }
    : { "project-id": named["project-id"] ?? "" };
}

export const isSameLevel = (a: Level, b: Level): boolean =>
  a["draft-id"] === b["draft-id"] && a["script-id"] === b["script-id"] && a["project-id"] === b["project-id"];

/** The script that is shared, or whose draft is. */
export const scriptAt = (store: Store, level: Level): Script | undefined =>
  store.get(":scripts", level["script-id"] ?? store.get(":drafts", level["draft-id"])?.["script-id"]);

/** The draft that somebody who is let in sees first; a project has none. */
export const firstDraftId = (store: Store, level: Level): string | undefined =>
  level["draft-id"] ?? scriptAt(store, level)?.["master-id"];

/** What it is called now, for somebody who doesn't know the script yet; nothing once it has been deleted. */
export function titleAt(store: Store, level: Level): string | undefined {
  const project = store.get(":projects", level["project-id"]);
  if (project) return project["deleted-at"] ? undefined : project.name;
  const script = scriptAt(store, level);
  if (!script || script["deleted-at"]) return undefined;
  const draft = store.get(":drafts", level["draft-id"]);
  return draft?.description && !draft.master
    ? `${script.title.trim() || "Untitled"} – ${draft.description}`
    : script.title;
}

export function roleAt(store: Store, accountId: string, level: Level): Role | undefined {
  if (level["project-id"]) return projectRole(store, accountId, level["project-id"]);
  const script = scriptAt(store, level);
  const draft = store.get(":drafts", level["draft-id"]);
  return (
    script && (draft ? draftRole(store, accountId, draft, script) : scriptRole(store, accountId, script))
  );
}

/** Refuses everybody who may not hand out access there. */
export function requireAdmin(request: SignedIn, level: Level): void {
  const { store, account } = request;
  if (level["draft-id"]) draftFor(store, account.id, level["draft-id"], "admin");
  else if (level["script-id"]) scriptFor(store, account.id, level["script-id"], "admin");
  else projectFor(request, account.id, level["project-id"] ?? "", "admin");
}

/** Refuses everybody who may not take access away there. The script's admins may, also in a copy that they can't see. */
export function requireManager(request: SignedIn, level: Level): void {
  const script = scriptAt(request.store, level);
  const role = script && !script["deleted-at"] && scriptRole(request.store, request.account.id, script);
  if (!role || !implies(role, "admin")) requireAdmin(request, level);
}

/** What an admin can give: never ownership, and to a guest no say over others. */
export function grantable(role: unknown, isGuest: boolean): Role {
  if (!isRole(role) || role === "owner") throw refused("This role can't be given.");
  if (isGuest && implies(role, "admin")) throw refused("A guest can't be an admin.");
  return role;
}

/** The records that an invitation or a grant belongs to, as the account sees them now. */
export function entriesAt(request: SignedIn, level: Level): Entry[] {
  const { store, account } = request;
  if (level["project-id"])
    return projectEntries(
      request,
      account.id,
      projectFor(request, account.id, level["project-id"], "readonly"),
    );
  const { script } = scriptFor(store, account.id, scriptAt(store, level)?.id ?? "", "readonly");
  return scriptEntries(request, account.id, script);
}

/** Every draft of the project, or of the script that the level belongs to. */
export function draftsAround(store: Store, level: Level): Draft[] {
  const scripts = level["project-id"]
    ? store.find(":scripts", "project-id", level["project-id"])
    : [scriptAt(store, level)];
  return scripts.flatMap((script) => store.find(":drafts", "script-id", script?.id));
}
