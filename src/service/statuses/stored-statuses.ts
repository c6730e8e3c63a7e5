/*
 * Reads the status tables from the info of a project or script, but only after testing their
 * shape, and lets `statusesOf` complete them. A script in a project has the project's tables; its
 * own count only without one.
 */
import { isKeyword, isRecord, type Path } from "@model/data";
import { dictOf, listOf, recordOf, type Shape } from "@model/data/shapes";
import { type Status, type Statuses, statusesOf } from "@model/statuses/statuses";
import type { Project } from "@service/desk/records";
import { isText } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import type { Store } from "@service/storage/store";

/**
 * Either a text that somebody entered or a pair such as `[":status/done", "Done"]`.
 */
const isLabel: Shape = (value) =>
  isText(value) || (Array.isArray(value) && value.length === 2 && isKeyword(value[0]) && isText(value[1]));

const hasStatusFields = recordOf<Status>({ color: isKeyword, icon: isKeyword });

const isStatus: Shape = (value) =>
  isRecord(value) && isKeyword(value["status"]) && isLabel(value["label"]) && hasStatusFields(value);

const shapes = {
  script: dictOf(isStatus),
  beat: dictOf(isStatus),
  draft: dictOf(isStatus),
  "script-order": listOf(isKeyword),
  "beat-order": listOf(isKeyword),
  "draft-order": listOf(isKeyword),
};

/**
 * A table that isn't there passes, and names outside `shapes` are not looked at.
 */
export const isSoundStatuses: Shape = (value) =>
  isRecord(value) &&
  Object.entries(shapes).every(([name, isSound]) => !(name in value) || isSound(value[name]));

/**
 * One unsound table is enough to leave out the others, too.
 */
function storedIn({ info }: Project | Script): Partial<Statuses> | undefined {
  // Safe: the shape has been tested.
  return isSoundStatuses(info["statuses"]) ? (info["statuses"] as Partial<Statuses>) : undefined;
}

export const projectStatuses = (project: Project): Statuses => statusesOf(storedIn(project));

/**
 * A project without stored statuses doesn't fall back on those of the script.
 */
export function scriptStatuses(store: Store, script: Script): Statuses {
  const project = store.get(":projects", script["project-id"]);
  return project ? projectStatuses(project) : statusesOf(undefined, storedIn(script));
}

/** Goes along with a project and with each of its scripts, since a co-writer may have no role in the project. */
export function statusEntries(
  store: Store,
  projectId: string | null | undefined,
): (readonly [Path, Statuses])[] {
  const project = store.get(":projects", projectId);
  return project ? [[[":desk/state", ":statuses", ":projects", project.id], projectStatuses(project)]] : [];
}
