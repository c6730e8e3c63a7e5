// A beat moves between two scripts in one transaction: the first step only checks, so no text is ever in neither.

import { dict } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { neededDefinitions } from "@model/merge/definitions";
import { removeBeatsOps } from "@model/outline/beat-ops";
import { isBeat } from "@model/outline/cards";
import { subBeatIds, withBeatsInside } from "@model/outline/outline";
import { arrivalOps, travellingBeats } from "@model/outline/travelling-beats";
import { tellWriters } from "@service/drafts/moved-text";
import { takeSnapshot } from "@service/drafts/snapshots";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { type MessageHandler, serveMessage } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  Refusal,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { changeOutline, outlineOf, writableDraft } from "./drafts";
import { tellSeasonChanged } from "./series";

type Step = (service: Service, connection: Connection, accountId: string, fields: Fields) => void;

/** The window waits behind a dialog, so every failure is answered. */
const answered =
  (step: Step): MessageHandler =>
  (service, connection, payload) => {
    const account = signedInAccount(service, connection);
    try {
      service.store.transaction(() => step(service, connection, account.id, fieldsOf(payload)));
    } catch (error) {
      if (!(error instanceof Refusal)) log.error("A beat could not be moved", error);
      const reason =
        error instanceof Refusal && error.status === 422 && error.body["backend.mutations/error"];
      connection.send(":outline.move-locked/failed", {
        message: reason || "The beat could not be moved. Nothing was changed.",
      });
    }
  };

const gone = () => refused("The beat is no longer there. Nothing was moved.");

const checkSource: Step = (service, connection, accountId, fields) => {
  const { draft } = writableDraft(service, accountId, draftIdOf(fields["topic"]));
  const beatId = requiredId(fields, "beat-id");
  if (!isBeat(paragraphById(outlineOf(service, draft.id), beatId))) throw gone();
  connection.send(":backend/move-locked-beat-del-done", {
    "moved-data": { "draft-id": draft.id, "beat-id": beatId },
  });
};

serveMessage(":drafts/move-episode-beat-out", answered(checkSource));
serveMessage(":drafts/move-episode-beat-out-inbox", answered(checkSource));

const move: Step = (service, connection, accountId, fields) => {
  const moved = fieldsOf(fields["moved-data"]);
  const beatId = requiredId(moved, "beat-id");
  const source = writableDraft(service, accountId, requiredId(moved, "draft-id"));
  const target = writableDraft(service, accountId, draftIdOf(fields["topic"]));
  const projectId = source.script["project-id"];
  if (!projectId || projectId !== target.script["project-id"] || source.script.id === target.script.id)
    throw notFound();

  const [from, to] = [outlineOf(service, source.draft.id), outlineOf(service, target.draft.id)];
  if (isBeat(paragraphById(from, beatId))) {
    const leaving = withBeatsInside(from, [beatId, ...subBeatIds(from, beatId)]);
    const travelling = travellingBeats(from, leaving);
    if ([...travelling.beats, ...travelling.text].some(({ id }) => paragraphById(to, id)))
      throw refused("That episode already holds a copy of this beat. Nothing was moved.");
    const needed = neededDefinitions(from.document, to.document, travelling.text);
    // Safe: a field's path may name what the document defines.
    const definitions = dict(needed.map(([path, value]) => [path as unknown as Field, value]));
    changeOutline(service, accountId, target.draft.id, [
      ...(needed.length > 0 ? ([[":set-fields", { to: definitions }]] as const) : []),
      ...arrivalOps(to, travelling, optionalId(fields, "target-beat-id")),
    ]);
    tellWriters(service, source.draft.id, {
      accountId,
      "paragraph-ids": travelling.text.map(({ id }) => id),
      "now-in": { "draft-id": target.draft.id, name: target.script.title },
    });
    // Alternates and whatever else stays behind is still in the history.
    takeSnapshot(service, source.draft, { accountId });
    changeOutline(service, accountId, source.draft.id, removeBeatsOps(from, leaving));
  } else if (!isBeat(paragraphById(to, beatId))) throw gone();

  connection.send(":backend/move-locked-beat-ins-done", null);
  const bible = service.store.get(":scripts", service.store.get(":projects", projectId)?.["bible-id"]);
  if (bible) tellSeasonChanged(service, bible["master-id"]);
};

serveMessage(":drafts/move-episode-beat-in", answered(move));
