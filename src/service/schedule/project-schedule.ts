import { dict, entries, equal, getIn } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { sortProductionTags } from "@model/production/tags";
import { entryById, scheduleBoards, scriptVersions, withoutOldBoards } from "@model/schedule/document";
import { emptySchedule } from "@model/schedule/publishing/publish";
import type { BoardInfo, ScheduleStatus, ScriptStatus } from "@model/schedule/publishing/status";
import { episodeNumberOf, moveIdAfter } from "@model/schedule/strip-lists";
import { projectEntries, projectFor, scheduleOf } from "@service/desk/projects";
import type { Project } from "@service/desk/records";
import { projectProduction } from "@service/production/stored-tags";
import { ensureProductionTags, storeProduction } from "@service/production/tags";
import { tellAbout } from "@service/requests/news";
import { serveAction, serveQuery } from "@service/requests/registry";
import { fieldsOf, isText, notFound, optionalId, requiredId } from "@service/requests/request-checks";
import { createScript } from "@service/scripts/new-script";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import type { Service } from "@service/start";

/** One that was recovered from a backup waits for the place of the deleted one. */
const waitingSchedule = ({ store }: Service, project: Project): Script | undefined =>
  store
    .find(":scripts", "project-id", project.id)
    .filter((script) => script.info["schedule?"] && !script["deleted-at"] && !script["archived?"])
    .sort((a, b) => Number(a["inserted-at"]) - Number(b["inserted-at"]))
    .at(-1);

function ensureSchedule(service: Service, accountId: string, project: Project): Script {
  const known = scheduleOf(service, project);
  if (known) return known;
  const fields = { title: "Schedule", "project-id": project.id, info: { "schedule?": true } };
  const script =
    waitingSchedule(service, project) ??
    createScript(service, accountId, { document: emptySchedule(), fields, isOwnerless: true });
  service.store.put(":projects", project.id, { ...project, "schedule-script-id": script.id });
  return script;
}

// The schedule names its scripts and their episodes.
tellAbout(":scripts", (service, { before, now }) => {
  const named = (script: Script | undefined) => script && [script.title, script.info["episode"]];
  const project = service.store.get(":projects", now?.["project-id"]);
  const schedule = project && scheduleOf(service, project);
  if (!now || !schedule || equal(named(before), named(now))) return [];
  const windows = service.presence.watchers(schedule["master-id"]);
  return [{ windows, id: ":backend/script-updated", payload: { "script-id": now.id } }];
});

serveAction(":projects/create-schedule", (request, _, { project }) => {
  const { store, account } = request;
  return store.transaction(() => {
    const script = ensureSchedule(request, account.id, project);
    const tags = sortProductionTags(ensureProductionTags(request, project.id));
    return {
      updates: dict([
        ...projectEntries(request, account.id, store.get(":projects", project.id)!),
        ...scriptEntries(request, account.id, script),
      ]),
      then: { "schedule-master-id": script["master-id"], tags },
    };
  });
});

const boardInfos = (document: Document | undefined): readonly BoardInfo[] =>
  scheduleBoards(withoutOldBoards({ document })).map((board) => ({
    id: board.id,
    name: board.label?.t.trim() || "Untitled Board",
    description: [
      ...new Set(
        Array.from(entries(board["script-entries"]), ([, id]) => entryById({ document }, id)?.description),
      ),
    ].join(", "),
    "main?": Boolean(board["main?"]),
    "script-ids": Array.from(entries(board["script-entries"]), ([id]) => id),
  }));

function snapshotDescription({ store }: Service, script: Script): string | undefined {
  const changeId = store.changes.last(script["master-id"])?.["change-id"];
  const snapshot = store
    .find(":snapshots", "draft-id", script["master-id"])
    .find((each) => each["change-id"] === changeId);
  const label = getIn(script.info, [
    ":production",
    ":revisions",
    String(snapshot?.info["revision-id"]),
    ":label",
  ]);
  return snapshot?.description || (isText(label) ? label : undefined);
}

function scriptStatus(service: Service, script: Script, document: Document | undefined): ScriptStatus {
  const latest = scriptVersions({ document }, script.id).at(-1);
  return {
    episode: episodeNumberOf(script.info["episode"]),
    "draft-id": latest?.["draft-id"],
    "change-id": latest?.["change-id"],
    "snapshot-description": snapshotDescription(service, script),
  };
}

serveQuery(":project/schedule-status", async (request, projectId) => {
  const { store, documents, account } = request;
  const project = projectFor(request, account.id, String(projectId), "readonly");
  const masterId = scheduleOf(request, project)?.["master-id"];
  if (masterId) await documents.load(masterId, account.id);
  const document = masterId ? documents.head(masterId).document : undefined;
  const scripts = store
    .find(":scripts", "project-id", project.id)
    .filter(({ info, "deleted-at": deletedAt }) => !deletedAt && !info["bible?"] && !info["schedule?"]);
  const production = projectProduction(store, project.id);
  const status: ScheduleStatus = {
    "schedule-master-id": masterId,
    "script-count": scripts.filter((script) => !script["archived?"]).length,
    boards: boardInfos(document),
    // An archived episode keeps its number.
    "script-infos": dict(scripts.map((script) => [script.id, scriptStatus(request, script, document)])),
    tags: production && sortProductionTags(production),
  };
  return dict([[[":project/schedule-status", project.id], status]]);
});

// The move starts from the order that is shown, which also holds the categories that the stored one lacks.
serveAction(":production/move-tag", (request, params, { script }) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  const production = projectProduction(store, script["project-id"]);
  const order = sortProductionTags(production).map(({ id }) => id);
  const [id, afterId] = [requiredId(fields, "tag-id"), optionalId(fields, "after-id")];
  if (!order.includes(id) || id === afterId || (afterId && !order.includes(afterId))) throw notFound();
  storeProduction(request, script["project-id"]!, {
    ...production,
    "tag-order": moveIdAfter(order, afterId, id),
  });
  return { updates: dict(scriptEntries(request, account.id, script)) };
});
