import type { Message } from "@model/ai/chat";
import { aiTaskMessages } from "@model/ai/sessions";
import { aiTaskKinds, type TaskKind } from "@model/ai/task-kinds";
import { isRecord, newId } from "@model/data";
import { isRichText } from "@model/document/field-shapes";
import { paragraphById } from "@model/document/paragraph";
import { normaliseRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { draftIdOf } from "@service/drafts/topic";
import { serveMessage, takesLong } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalId } from "@service/requests/request-checks";
import { askForJson, WrongAnswer } from "../ask-for-json";
import { mainDraftOf } from "../edits/copies";
import type { Model } from "../model";
import { begin, end } from "../unfinished";
import { type Asker, askerOf, Declined, headOf, mayGoOn, reasonOf } from "../writing";
import { runAction, type Task } from "./actions";
import { commandText, recentHistory, shortened } from "./material";
import { endSession, sessionWriter } from "./session-writer";

const LONGEST_COMMAND = 5000;
const WHAT_CAN_BE_ASKED =
  "I can edit your text, comment on it, answer a question, draw up a questionnaire, give advice or research a topic.";

/** Of its marks only the references are kept. */
function checkedCommand(value: unknown): RichText {
  // Safe: just checked.
  const { t, ms = [] } = isRichText(value) ? (value as RichText) : { t: "" };
  const references = ms.flatMap(({ marks: { "container-ref": target }, ...range }) =>
    target ? [{ ...range, marks: { "container-ref": target } }] : [],
  );
  if (!t.trim() && references.length === 0) throw new Declined("Please type what you would like done.");
  if (t.length > LONGEST_COMMAND)
    throw new Declined('This is too long for a command. Put it into a note, and refer to that with "/".');
  return normaliseRichText(t, references);
}

function chooseKind(model: Model, signal: AbortSignal, messages: readonly Message[]): Promise<TaskKind> {
  const kinds = aiTaskKinds.map((kind) => `"${kind.id}" ${kind["prompt-explanation"]}`).join(";\n");
  const system = `A writer asks their assistant for something. Choose the kind of their last request:\n${kinds}.`;
  const ids = aiTaskKinds.map(({ id }) => id);
  const shape = { type: "object", properties: { kind: { type: "string", enum: ids } }, required: ["kind"] };
  return askForJson(model, { use: "default", system, messages, shape, signal }, (json) => {
    const kind = aiTaskKinds.find(({ id }) => isRecord(json) && json["kind"] === id);
    if (!kind) throw new WrongAnswer(`"kind" must be one of ${ids.join(", ")}.`);
    return kind;
  });
}

type Tell = (id: `:${string}`, payload: object) => void;

async function runSteps(task: Task, kind: TaskKind, tell: Tell): Promise<void> {
  for (const step of kind.steps) {
    const stepId = task.session.addStep(step.id);
    for (const action of step.actions) {
      const fields = { action: action.kind, "action-id": action.id, "paragraph-order": [] };
      const id = task.session.addItem(stepId, { ...fields, kind: ":tasks/action" });
      const result = await runAction(task, action, id, stepId);
      task.outputs.set(action.id, result);
      tell(":ai.tasks.backend/action-completed", { "paragraph-id": id, result: { text: result } });
    }
    task.session.set(stepId, { "completed-at": new Date() });
  }
}

type Running = { readonly asker: Asker; readonly sessionId: ParagraphId; readonly stop: AbortController };

const running = new Set<Running>();

/** Nothing is written until the model has answered once, so a command that it never got stays in the input. */
async function runCommand(run: Running, command: RichText, tell: Tell): Promise<void> {
  const { asker, sessionId, stop } = run;
  const { service, account, draftId } = asker;
  const work = { kind: "task", "draft-id": draftId, target: sessionId } as const;
  let isStored = false;
  try {
    await service.ai.run(
      { account, signal: stop.signal, isWanted: () => mayGoOn(asker) },
      async (model, signal) => {
        const history = recentHistory(
          aiTaskMessages(headOf(asker), sessionId) ?? [],
          model.contextCharacters / 4,
        );
        const words = commandText(headOf(asker), command);
        const kind = await chooseKind(model, signal, [...history, { role: "user", content: words }]);
        if (
          kind.steps.some(({ actions }) =>
            actions.some((each) => each.kind === ":ai.tasks/start-branch-edits"),
          )
        )
          mainDraftOf(asker);
        const session = sessionWriter(asker, sessionId);
        service.store.transaction(() => {
          const stepId = session.addCommand(command, shortened(words.replace(/\s+/g, " ").trim(), 60));
          if (kind.steps.length === 0)
            session.addItem(stepId, { kind: ":general", content: { t: WHAT_CAN_BE_ASKED } });
          begin(service, work);
        });
        isStored = true;
        tell(":ai.tasks.backend/session-started", { "session-id": sessionId, command });
        await runSteps({ asker, session, model, signal, command, history, outputs: new Map() }, kind, tell);
      },
    );
  } catch (error) {
    if (!isStored) throw error;
    endSession(service, draftId, sessionId, stop.signal.aborted ? undefined : reasonOf(error));
  } finally {
    end(service, work);
  }
}

async function takeCommand(asker: Asker, fields: Fields, tell: Tell): Promise<void> {
  const command = checkedCommand(fields["command"]);
  const given = optionalId(fields, "session-id");
  if (given && paragraphById(headOf(asker), given)?.kind !== ":tasks/session")
    throw new Declined("This task is no longer there. Please start a new one.");
  if ([...running].some((run) => run.sessionId === given && run.asker.draftId === asker.draftId))
    throw new Declined("The assistant is still working on this task.");
  const run = { asker, sessionId: given ?? newId(), stop: new AbortController() };
  running.add(run);
  try {
    await runCommand(run, command, tell);
  } catch (error) {
    // Whoever stops it needs no word about that.
    if (!run.stop.signal.aborted) throw error;
  } finally {
    running.delete(run);
  }
}

// A whole text that is pasted there is refused in words.
takesLong(":ai.tasks/run");
serveMessage(":ai.tasks/run", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const topic = [":drafts", draftIdOf(fields["topic"])];
  const tell: Tell = (id, told) => connection.send(id, { ...told, topic });
  const take = async () => takeCommand(askerOf(service, connection, topic), fields, tell);
  take().then(
    () => tell(":ai.tasks.backend/command-finished", {}),
    (error: unknown) =>
      tell(":ai.tasks.backend/command-finished", { error: reasonOf(error), command: fields["command"] }),
  );
});

serveMessage(":ai.tasks/stop", (_, connection, payload) => {
  const draftId = draftIdOf(fieldsOf(payload)["topic"]);
  for (const { asker, stop } of running)
    if (asker.account.id === connection.accountId && asker.draftId === draftId) stop.abort();
});
