import { heavyJob, JobLimitError } from "@engines/jobs/heavy-job";
import { decode } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { renamedElementsOps } from "@model/production/renamed-elements";
import { sortProductionTags } from "@model/production/tags";
import { dateAt, isIsoDate } from "@model/schedule/dates";
import { boardById, scriptVersions } from "@model/schedule/document";
import { publishOps, type StripsTarget } from "@model/schedule/publishing/publish";
import type { PublishedScene } from "@model/schedule/publishing/scenes";
import { episodeNumberOf } from "@model/schedule/strip-lists";
import { publish } from "@service/drafts/editing";
import { takeSnapshot } from "@service/drafts/snapshots";
import { encodeInTurns } from "@service/in-turns";
import { ensureProductionTags } from "@service/production/tags";
import { type SignedIn, serveAction, serveMessage } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  refused,
  requiredUuid,
  wholeNumber,
} from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import { scheduleOf } from "./project-schedule";
import type job from "./scenes.job";
import type { Measured } from "./scenes.job";

function targetOf(fields: Fields): StripsTarget | undefined {
  const target = fieldsOf(fields["add-strips-target"] ?? {});
  const kind = target["kind"];
  if (kind === ":existing") return { kind, "board-id": requiredUuid(target, "board-id") };
  return kind === ":new" || kind === ":none" ? { kind } : undefined;
}

const measureScenes = heavyJob<typeof job>("service/schedule/scenes", { seconds: 120, megabytes: 1536 });

async function scenesOf(measured: Measured, accountId: string): Promise<readonly PublishedScene[]> {
  try {
    // Safe: the job has encoded them.
    return decode(await measureScenes(await encodeInTurns(measured), accountId)) as readonly PublishedScene[];
  } catch (error) {
    if (error instanceof JobLimitError)
      throw refused(
        error.limit === "queue"
          ? "The service is busy. Please try again."
          : "This script is too large to publish.",
      );
    throw error;
  }
}

/** The script as it was published last. */
async function lastPublished(request: SignedIn, scheduleId: string, scriptId: string) {
  const { documents, store, account } = request;
  const last = scriptVersions(documents.head(scheduleId), scriptId).at(-1);
  const [draftId, changeId] = [last?.["draft-id"], last?.["change-id"]];
  if (!draftId || !changeId || !store.get(":drafts", draftId)) return undefined;
  return documents.atInTurns(draftId, changeId, account.id);
}

serveAction(":schedule.sync/publish", async (request, params, { draft, script }) => {
  const { store, documents, account } = request;
  const fields = fieldsOf(params);
  const project = store.get(":projects", script["project-id"]);
  if (!project || project["deleted-at"]) throw refused("Schedule publishing requires a project");
  const scheduleId = draftFor(store, account.id, scheduleOf(request, project)?.["master-id"] ?? "", "author")
    .draft.id;
  const changeId = wholeNumber(fields, "change-id");
  const before = await lastPublished(request, scheduleId, script.id);
  const document = await documents.atInTurns(draft.id, changeId, account.id);
  if (!document) throw notFound();
  const tags = sortProductionTags(ensureProductionTags(request, project.id));
  const renamingIn = (state: HoldsDocument) =>
    before ? exactOperations(state, renamedElementsOps({ document: before }, state, tags)) : [];
  const published = applyDocumentOperations({ document }, renamingIn({ document })).document;
  const scenes = await scenesOf({ document: published, tags }, account.id);
  // The rights may have gone meanwhile.
  for (const id of [draft.id, scheduleId]) draftFor(store, account.id, id, "author");

  const schedule = documents.head(scheduleId).document;
  const target = targetOf(fields);
  const updatedId = optionalId(fields, "update-board-id");
  const boardId = updatedId ?? (target?.kind === ":existing" ? target["board-id"] : undefined);
  const board = boardById({ document: schedule }, boardId);
  if (boardId && !board) throw refused("That schedule board is gone. Please choose another.");
  const description = optionalText(fields, "snapshot-description", 2000).trim() || "Production draft";
  const now = new Date();

  return store.transaction(() => {
    const renaming = renamingIn(documents.head(draft.id));
    if (renaming.length > 0)
      publish(request, draft.id, { ops: renaming, account: account.id, "envelope-id": null });
    const snapshot = takeSnapshot(request, draft, { accountId: account.id, changeId, description });
    const ops = publishOps(schedule, {
      script: published,
      scenes,
      tags,
      version: {
        "script-id": script.id,
        "draft-id": draft.id,
        "snapshot-id": snapshot.id,
        "change-id": changeId,
        description,
        "pushed-at": now,
      },
      episode: episodeNumberOf(fields["episode-number"] ?? script.info["episode"]),
      "update-board-id": updatedId,
      target,
      today: isIsoDate(fields["today"]) ? fields["today"] : dateAt(now.getTime()),
    });
    if (!ops) throw refused("A script without scenes can't be published.");
    if (ops.length > 0) publish(request, scheduleId, { ops, account: account.id, "envelope-id": null });
    return { then: { "schedule-master-id": scheduleId } };
  });
});

// The service has every sheet already, as a part of the schedule.
serveMessage(":schedule/send-sheet", () => {});
