// The assistant drafts an outline or proposes changes. The window that asked puts them into the document.

import { isRichText as isRichTextShape } from "@model/document/field-shapes";
import { emptyRichText, type RichText } from "@model/document/rich-text";
import type { HoldsOutline } from "@model/outline/beat-ops";
import type { OutlineChange } from "@model/outline/suggestions";
import type { Account } from "@service/accounts/records";
import { askForJson } from "@service/ai/ask-for-json";
import type { Job } from "@service/ai/jobs";
import { ModelFailure } from "@service/ai/model";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { serveMessage, takesLong } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalId, optionalText, Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { outlineOf, writableDraft } from "./drafts";
import {
  beatNames,
  CHANGES_JOB,
  changesShape,
  DRAFT_JOB,
  draftShape,
  outlineText,
  readChanges,
  readDraft,
  spelledOut,
  systemPrompt,
} from "./prompts";

type Asker = {
  readonly service: Service;
  readonly connection: Connection;
  readonly account: Account;
  readonly draftId: string;
};

/** Safe: the shape is that of a rich text. */
const richTextOf = (value: unknown): RichText =>
  isRichTextShape(value) ? (value as RichText) : emptyRichText;

function mayWrite({ service, account, draftId }: Asker): boolean {
  try {
    writableDraft(service, account.id, draftId);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

const jobOf = (asker: Asker): Job => ({
  account: asker.account,
  connectionId: asker.connection.id,
  isWanted: () => mayWrite(asker),
});

/** What the writer may be told of a failure. */
function reasonOf(error: unknown): string | undefined {
  if (error instanceof ModelFailure) return error.message;
  if (!(error instanceof Refusal)) log.error("AI outlining failed", error);
  return undefined;
}

/** Nothing, and the window is told so, unless the account may write in the draft. */
function askerOf(service: Service, connection: Connection, fields: Fields): Asker | undefined {
  const asker = {
    service,
    connection,
    account: signedInAccount(service, connection),
    draftId: draftIdOf(fields["topic"]),
  };
  if (mayWrite(asker)) return asker;
  connection.send(":ai.outlining.backend/error", {
    topic: [":drafts", asker.draftId],
    "request-id": optionalId(fields, "request-id"),
  });
  return undefined;
}

function draftOutline(asker: Asker, fields: Fields): Promise<readonly OutlineChange[]> {
  const { service, draftId } = asker;
  const length = optionalText(fields, "length", 2000);
  return service.ai.run(jobOf(asker), (model, signal) => {
    const state = outlineOf(service, draftId);
    const idea = spelledOut(state, richTextOf(fields["idea-rt"]), model.contextCharacters * 0.8).withMaterial;
    const content = `Target length: ${length}\n\nIdea: ${idea}`;
    const system = systemPrompt(state, DRAFT_JOB);
    return askForJson(
      model,
      { use: "default", system, messages: [{ role: "user", content }], shape: draftShape, signal },
      readDraft,
    );
  });
}

// Some paste a whole text as their idea.
takesLong(":ai.outlining/run");
serveMessage(":ai.outlining/run", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const asker = askerOf(service, connection, fields);
  if (!asker) return;
  const request = { topic: [":drafts", asker.draftId], "request-id": optionalId(fields, "request-id") };
  connection.send(":ai.outlining.backend/running", request);
  draftOutline(asker, fields).then(
    (changes) => connection.send(":ai.outlining.backend/done", { ...request, changes }),
    (error) => connection.send(":ai.outlining.backend/error", { ...request, message: reasonOf(error) }),
  );
});

function requestText(
  state: HoldsOutline,
  question: RichText,
  beatId: string | undefined,
  room: number,
): string {
  if (!beatId)
    return spelledOut(state, question, room).withMaterial.trim() || "How can I improve my outline?";
  const [name] = [...beatNames(state)].find(([, id]) => id === beatId) ?? [];
  if (!name) throw new ModelFailure("cancelled");
  return `Suggest the beats that belong under ${name}, one level deeper, and add them after it.`;
}

takesLong(":ai.outlining.question/run");
serveMessage(":ai.outlining.question/run", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const asker = askerOf(service, connection, fields);
  if (!asker) return;
  const beatId = optionalId(fields, "beat-id");
  const question = richTextOf(fields["question-rt"]);
  const state = outlineOf(service, asker.draftId);
  const session = { topic: [":drafts", asker.draftId], "session-id": newId() };
  const label = beatId ? { "beat-id": beatId } : { question: spelledOut(state, question, 1000).words };
  connection.send(":ai.outlining.session/running", { ...session, ...label });
  service.ai
    .run(jobOf(asker), (model, signal) => {
      const room = model.contextCharacters * 0.4;
      const content = `Outline:\n${outlineText(state, room)}\n\nRequest: ${requestText(state, question, beatId, room)}`;
      const request = {
        use: "default",
        system: systemPrompt(state, CHANGES_JOB),
        shape: changesShape,
        signal,
      } as const;
      return askForJson(model, { ...request, messages: [{ role: "user", content }] }, (json) =>
        readChanges(json, beatNames(state)),
      );
    })
    .then(
      (changes) => {
        connection.send(":ai.outlining.session.backend/changes", { ...session, ...label, changes });
        connection.send(":ai.outlining.session.backend/done", session);
      },
      (error) =>
        connection.send(":ai.outlining.session.backend/error", { ...session, message: reasonOf(error) }),
    );
});
