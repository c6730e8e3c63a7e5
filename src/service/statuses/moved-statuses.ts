import { equal, isKeyword } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { beatsPath } from "@model/outline/cards";
import { findStatus, withStatus } from "@model/statuses/statuses";
import type { Service } from "@service/start";
import { projectStatuses, scriptStatuses } from "./stored-statuses";

type Move = {
  readonly scriptId: string;
  readonly from: string | null | undefined;
  readonly to: string | null | undefined;
};

/**
 * In another project a script and its beats keep their statuses: what the table there lacks, it gets. A project that is
 * new takes over the whole table, and outside of all projects the script has it for itself.
 */
export function takeStatusesAlong({ store, documents }: Service, { scriptId, from, to }: Move): void {
  const project = store.get(":projects", to ?? undefined);
  const script = store.get(":scripts", scriptId);
  if (!script || from === to) return;
  const source = scriptStatuses(store, { ...script, "project-id": from ?? null });
  if (!project) {
    if (!equal(source, scriptStatuses(store, { ...script, "project-id": null })))
      store.put(":scripts", scriptId, { ...script, info: { ...script.info, statuses: source } });
    return;
  }
  const known = projectStatuses(project);
  const isNew =
    !project.info["statuses"] &&
    store.find(":scripts", "project-id", project.id).every(({ id }) => id === scriptId);
  if (isNew) {
    if (!equal(source, known))
      store.put(":projects", project.id, { ...project, info: { ...project.info, statuses: source } });
    return;
  }
  const drafts = store.find(":drafts", "script-id", scriptId).filter((draft) => !draft["merged-at"]);
  const ofBeats = drafts.flatMap(({ id }) => orderParagraphs(documents.head(id), beatsPath));
  const carried = [
    [":script", script["current-status"]?.step] as const,
    ...ofBeats.map(({ status }) => [":beat", isKeyword(status) ? status : null] as const),
  ];
  const statuses = carried.reduce((table, [kind, id]) => {
    const entry = !findStatus(table, kind, id) && findStatus(source, kind, id);
    return entry ? withStatus(table, kind, entry) : table;
  }, known);
  if (statuses !== known)
    store.put(":projects", project.id, { ...project, info: { ...project.info, statuses } });
}
