import { finishAtOnce, isRecord } from "@model/data";
import { carriedByAnswer } from "@model/schedule/operations/carry-over";
import { hourlyLimit } from "@service/requests/limits";
import { type Steps, serveMessage, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  optionalText,
  Refusal,
  requiredUuid,
  wholeNumber,
} from "@service/requests/request-checks";
import { writerOfGuestWork } from "@service/sharing/accepting";
import { keepUnsentWords } from "@service/sharing/unsent-words";
import type { Service } from "@service/start";
import { tryToKeepReport } from "@service/support/reports";
import { checkOperationLists } from "./check-operations";
import { accept, readEnvelope } from "./editing";
import { forkOutbox } from "./forks";
import { allowedDraft, tellSetBack, wasSetBack } from "./joining";
import { operationsOf, publish } from "./publishing";
import { Conflict, rebase } from "./rebase";
import { draftIdOf, signedInAccount } from "./topic";

/** Does for an outbox what its window would have done. The buffer goes into the log under the work's id. */
function* takeOutbox(
  service: Service,
  draftId: string,
  accountId: string,
  id: string,
  outbox: Fields,
): Steps {
  if (service.documents.changeOfEnvelope(draftId, id) !== undefined) return;
  const take = function* (envelope: ReturnType<typeof readEnvelope>) {
    const accepted = yield* accept(service, draftId, envelope, accountId);
    if (!accepted) throw new Conflict("The base is unknown");
    return accepted;
  };
  const carriedOf = (answered: Parameters<typeof carriedByAnswer>[1]) =>
    carriedByAnswer(service.documents.head(draftId).document, answered);
  const buffer = checkOperationLists(outbox["buffer"] ?? []);
  const inFlight = outbox["in-flight"];
  if (isRecord(inFlight)) {
    const sent = readEnvelope(inFlight);
    const { missed, earlier, later } = yield* take(sent);
    const [before, after] = [earlier, later].map(operationsOf);
    const carried = carriedOf({ sent: sent.ops, buffer, earlier: before!, later: after! });
    const ops = [...rebase(missed, buffer).late, ...carried];
    // Brought again, a part of them couldn't be told from what others did.
    if (ops.length > 0) finishAtOnce(take({ id, base: service.documents.head(draftId)["change-id"], ops }));
  } else if (buffer.length > 0) {
    const { earlier } = yield* take({ id, base: wholeNumber(outbox, "base-id"), ops: buffer });
    const ops = carriedOf({ sent: buffer, buffer: [], earlier: operationsOf(earlier), later: [] });
    if (ops.length > 0) publish(service, draftId, { ops, account: accountId, "envelope-id": null });
  }
}

const mayKeep = hourlyLimit(60);

// The unsent edits of a window that has left the draft. Whoever brings them gets them as a co-writer's.
takesLong(":editor/left-work");
serveMessage(":editor/left-work", function* (service, connection, payload) {
  const fields = fieldsOf(payload);
  const { topic } = fields;
  const id = requiredUuid(fields, "work-id");
  const outbox = fieldsOf(fields["outbox"]);
  const account = signedInAccount(service, connection);
  const answer = (outcome?: object) =>
    connection.send(":backend/left-work-taken", { topic, "work-id": id, ...outcome });
  const guestToken = optionalText(fields, "guest-token", 100);
  const writer = guestToken ? writerOfGuestWork(service, guestToken, account) : account;
  const draft = writer && allowedDraft(service, writer.id, draftIdOf(topic), "author");
  const hasBase = Number.isSafeInteger(outbox["base-id"]);
  // Such work has the text that its edits belong to.
  const base = { "base-id": outbox["base-id"], "base-hash": fields["base-hash"] };
  const isLost = !service.store.get(":drafts", draftIdOf(topic));
  if (hasBase && base["base-hash"] && (isLost || (draft && (yield* wasSetBack(service, draft.id, base)))))
    return tellSetBack(service, connection, draftIdOf(topic), id);
  if (!writer || !draft || !hasBase) {
    const decline = () => connection.send(":backend/left-work-declined", { topic });
    if (!mayKeep(account.id)) return decline();
    const work = { ownerId: account.id, draftId: draftIdOf(topic), id, outbox };
    const keptIn =
      writer && hasBase ? yield* keepUnsentWords(service, { ...work, accountId: writer.id }) : undefined;
    if (keptIn !== undefined) return answer({ "kept-in": keptIn });
    const isKept = tryToKeepReport(service, "wip", { account: account.id, topic, outbox });
    return isKept ? answer({ "refused?": true }) : decline();
  }
  const copy = function* (): Steps {
    answer({ "draft-id": (yield* forkOutbox(service, draft, writer, outbox)).id });
  };
  if (fields["copy?"]) return yield* copy();
  try {
    yield* takeOutbox(service, draft.id, writer.id, id, outbox);
    answer();
  } catch (error) {
    if (!(error instanceof Conflict) && !(error instanceof Refusal)) throw error;
    yield* copy();
  }
});
