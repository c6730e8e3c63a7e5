import { sortProductionTags } from "@model/production/tags";
import { dateAt, isIsoDate } from "@model/schedule/dates";
import { boardById } from "@model/schedule/document";
import { publishOps, type StripsTarget } from "@model/schedule/publishing/publish";
import { episodeNumberOf } from "@model/schedule/strip-lists";
import { publish } from "@service/drafts/editing";
import { takeSnapshot } from "@service/drafts/snapshots";
import { ensureProductionTags } from "@service/production/tags";
import { serveAction, serveMessage } from "@service/requests/registry";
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

function targetOf(fields: Fields): StripsTarget | undefined {
  const target = fieldsOf(fields["add-strips-target"] ?? {});
  const kind = target["kind"];
  if (kind === ":existing") return { kind, "board-id": requiredUuid(target, "board-id") };
  return kind === ":new" || kind === ":none" ? { kind } : undefined;
}

serveAction(":schedule.sync/publish", (request, params, { draft, script }) => {
  const { store, documents, account } = request;
  const fields = fieldsOf(params);
  const project = store.get(":projects", script["project-id"]);
  if (!project || project["deleted-at"]) throw refused("Schedule publishing requires a project");
  const scheduleId = draftFor(store, account.id, scheduleOf(request, project)?.["master-id"] ?? "", "author")
    .draft.id;
  const changeId = wholeNumber(fields, "change-id");
  const document = documents.at(draft.id, changeId);
  if (!document) throw notFound();

  const schedule = documents.head(scheduleId).document;
  const target = targetOf(fields);
  const updatedId = optionalId(fields, "update-board-id");
  const boardId = updatedId ?? (target?.kind === ":existing" ? target["board-id"] : undefined);
  const board = boardById({ document: schedule }, boardId);
  if (boardId && !board) throw refused("That schedule board is gone. Please choose another.");
  const description = optionalText(fields, "snapshot-description", 2000).trim() || "Production draft";
  const now = new Date();

  return store.transaction(() => {
    const snapshot = takeSnapshot(request, draft, { accountId: account.id, changeId, description });
    const ops = publishOps(schedule, {
      script: document,
      tags: sortProductionTags(ensureProductionTags(request, project.id)),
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
