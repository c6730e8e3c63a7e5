import { heavyJob, JobLimitError } from "@engines/jobs/heavy-job";
import { decodeInSteps } from "@model/data";
import { exactOperations } from "@model/operations/making/exact-operations";
import { renamedElementsOps } from "@model/production/renamed-elements";
import { sortProductionTags } from "@model/production/tags";
import { dateAt, isIsoDate } from "@model/schedule/dates";
import { boardById, scriptVersions } from "@model/schedule/document";
import type { StripsTarget } from "@model/schedule/publishing/publish";
import { setsOfOtherScripts } from "@model/schedule/publishing/resources";
import { episodeNumberOf } from "@model/schedule/strip-lists";
import { scheduleOf } from "@service/desk/projects";
import { editAhead, publish } from "@service/drafts/publishing";
import { snapshotsOf, takeSnapshot } from "@service/drafts/snapshots";
import { encodeInTurns, finishInTurns } from "@service/in-turns";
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
import { newId } from "@service/storage/ids";
import type job from "./publish.job";
import type { Published, Publishing } from "./publish.job";

function targetOf(fields: Fields): StripsTarget | undefined {
  const target = fieldsOf(fields["add-strips-target"] ?? {});
  const kind = target["kind"];
  if (kind === ":existing") return { kind, "board-id": requiredUuid(target, "board-id") };
  return kind === ":new" || kind === ":none" ? { kind } : undefined;
}

const runPublishing = heavyJob<typeof job>("service/schedule/publish", { seconds: 120, megabytes: 1536 });

async function published(publishing: Publishing, accountId: string): Promise<Published> {
  try {
    const encoded = await runPublishing(await encodeInTurns(publishing), accountId);
    // Safe: the job has encoded it.
    return (await finishInTurns(decodeInSteps(encoded, Number.POSITIVE_INFINITY))) as Published;
  } catch (error) {
    if (!(error instanceof JobLimitError)) throw error;
    const isBusy = error.limit === "queue";
    throw refused(isBusy ? "The service is busy. Please try again." : "This script is too large to publish.");
  }
}

const MOST_TRIES = 5;
/** Publishing takes a part of a second, but may have to wait itself until a thread is free. */
const LONGEST_WAIT_MS = 5000;

/** The script as it was published last. */
async function lastPublished(request: SignedIn, scheduleId: string, scriptId: string) {
  const { documents, store, account } = request;
  const last = scriptVersions(documents.head(scheduleId), scriptId).at(-1);
  const [draftId, changeId] = [last?.["draft-id"], last?.["change-id"]];
  // Whoever writes in the schedule could have named a draft of somebody else.
  const isOwn = store.get(":drafts", draftId)?.["script-id"] === scriptId;
  if (!draftId || !changeId || !isOwn) return undefined;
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
  await documents.load(scheduleId, account.id);
  const before = await lastPublished(request, scheduleId, script.id);
  const document = await documents.atInTurns(draft.id, changeId, account.id);
  if (!document) throw notFound();
  const tags = sortProductionTags(ensureProductionTags(request, project.id));
  const target = targetOf(fields);
  const updatedId = optionalId(fields, "update-board-id");
  const boardId = updatedId ?? (target?.kind === ":existing" ? target["board-id"] : undefined);
  const description = optionalText(fields, "snapshot-description", 2000).trim() || "Production draft";
  const now = new Date();
  const snapshotHere = () =>
    snapshotsOf(request, draft.id).find((snapshot) => snapshot["change-id"] === changeId)?.id;

  // In a thread and in steps, since a long script takes seconds. Others may change the schedule meanwhile.
  const isPublished = async (): Promise<boolean> => {
    const schedule = documents.head(scheduleId).document;
    if (boardId && !boardById({ document: schedule }, boardId))
      throw refused("That schedule board is gone. Please choose another.");
    const known = snapshotHere();
    const snapshotId = known ?? newId();
    const publication = {
      script: document,
      tags,
      version: {
        "script-id": script.id,
        "script-title": script.title,
        "draft-id": draft.id,
        "snapshot-id": snapshotId,
        "change-id": changeId,
        description,
        "pushed-at": now,
      },
      episode: episodeNumberOf(fields["episode-number"] ?? script.info["episode"]),
      "update-board-id": updatedId,
      target,
      today: isIsoDate(fields["today"]) ? fields["today"] : dateAt(now.getTime()),
    };
    const { ops, renaming } = await published({ schedule, publication, before }, account.id);
    if (!ops) throw refused("A script without scenes can't be published.");
    const isStill = () => documents.head(scheduleId).document === schedule && snapshotHere() === known;
    if (isStill()) await editAhead(request, scheduleId, ops);
    // The rights may have gone meanwhile.
    for (const id of [draft.id, scheduleId]) draftFor(store, account.id, id, "author");
    if (!isStill()) return false;

    store.transaction(() => {
      const by = { account: account.id, "envelope-id": null };
      const head = documents.head(draft.id);
      const hasGoneOn = before && renaming.length > 0 && head.document !== document;
      const shared = () => setsOfOtherScripts({ document: schedule }, script.id);
      const renamingNow = hasGoneOn
        ? exactOperations(head, renamedElementsOps({ document: before }, head, tags, shared()))
        : renaming;
      if (renamingNow.length > 0) publish(request, draft.id, { ...by, ops: renamingNow });
      takeSnapshot(request, draft, { accountId: account.id, changeId, description, id: snapshotId });
      if (ops.length > 0) publish(request, scheduleId, { ...by, ops });
    });
    return true;
  };
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    // Somebody who types there is always faster.
    const goOn = tries > 0 ? documents.letOthersWait(scheduleId, "") : () => {};
    const deadline = setTimeout(goOn, LONGEST_WAIT_MS);
    try {
      if (await isPublished()) return { then: { "schedule-master-id": scheduleId } };
    } finally {
      clearTimeout(deadline);
      goOn();
    }
  }
  throw refused("Others are changing the schedule. Please try again.");
});

// The service has every sheet already, as a part of the schedule.
serveMessage(":schedule/send-sheet", () => {});
