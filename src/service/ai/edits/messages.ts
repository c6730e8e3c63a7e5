import { orderIds } from "@model/document/paragraph";
import { wholeSectionIds } from "@model/outline/outline";
import { draftIdOf } from "@service/drafts/topic";
import type { Connection } from "@service/requests/connections";
import { serveMessage } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalId, optionalText } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { askerOf, headOf, reasonOf } from "../writing";
import { startBranchEdits } from "./branch";
import { editorsOf } from "./editor";
import { runLiveEdits } from "./live";
import { liveKey, liveSessions } from "./live-sessions";

async function start(service: Service, connection: Connection, fields: Fields): Promise<void> {
  const asker = askerOf(service, connection, fields["topic"]);
  const editors = editorsOf(fields["prompt-ids"]);
  if (fields["mode"] === ":ai.edits.mode/live") return runLiveEdits(asker, editors);
  const beatId = optionalId(fields, "beat-id");
  await startBranchEdits(
    asker,
    editors,
    beatId ? wholeSectionIds(headOf(asker), beatId) : orderIds(headOf(asker)),
  );
}

serveMessage(":ai.edits/start", (service, connection, payload) => {
  start(service, connection, fieldsOf(payload)).catch((error: unknown) =>
    connection.send(":ai.edits/finished", { "failed?": true, message: reasonOf(error) }),
  );
});

serveMessage(":ai.edits/finish-live", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const { topic, "open-merge?": opensMerge } = fields;
  const description = optionalText(fields, "description", 200);
  const session = liveSessions(service).get(liveKey(connection.accountId, draftIdOf(topic)));
  if (session) session.finish({ by: opensMerge ? connection.id : undefined, description });
  else connection.send(":ai.edits/live-status", { topic, status: null });
});
