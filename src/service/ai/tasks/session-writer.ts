import { asStored, asTask, sessionsPath, type TaskParagraph, TRIAGE } from "@model/ai/sessions";
import { equal, type Keyword, keywordOf, newId } from "@model/data";
import {
  childOrder,
  type HoldsDocument,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { insertOp, type Operations, removeOps } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import type { Service } from "@service/start";
import { ModelFailure } from "../model";
import { afterRestart } from "../unfinished";
import { type Asker, write, writeAnyway } from "../writing";

type Fields = Partial<Omit<TaskParagraph, "id">>;

const fieldOps = (state: HoldsDocument, id: ParagraphId, fields: Fields): Operations =>
  Object.entries(fields).flatMap(([name, value]) =>
    setFieldOps(paragraphById(state, id), keywordOf(name), value),
  );

const appendOp = (state: HoldsDocument, path: OrderPath, paragraph: TaskParagraph) =>
  insertOp(path, orderIds(state, path).at(-1), [asStored(paragraph)]);

/** Makes the shown text of an action these paragraphs, touching only those that differ. */
function textOps(state: HoldsDocument, actionId: ParagraphId, wanted: readonly Paragraph[]): Operations {
  const path = childOrder(actionId);
  const shown = orderParagraphs(state, path);
  const changes = wanted
    .slice(0, shown.length)
    .flatMap(({ kind, content }, index) => [
      ...setFieldOps(shown[index], ":kind", kind),
      ...(equal(shown[index]?.content, content) ? [] : setFieldOps(shown[index], ":content", content)),
    ]);
  const added = wanted.slice(shown.length);
  const spare = shown.slice(wanted.length).map(({ id }) => id);
  return [
    ...changes,
    ...removeOps(state, path, spare),
    ...(added.length > 0 ? [insertOp(path, shown.at(-1)?.id, added)] : []),
  ];
}

export function sessionWriter(asker: Asker, sessionId: ParagraphId) {
  const stepsPath = childOrder(sessionId, ":steps");

  function inSession(build: (state: HoldsDocument) => Operations): void {
    write(asker, (state) => {
      if (!paragraphById(state, sessionId)) throw new ModelFailure("cancelled");
      return build(state);
    });
  }

  function add(path: OrderPath, fields: Fields & { readonly kind: Keyword }): ParagraphId {
    const id = newId();
    inSession((state) => [appendOp(state, path, { ...fields, id })]);
    return id;
  }

  const addStep = (stepId: Keyword, more: Fields = {}) =>
    add(stepsPath, { kind: ":tasks/step", "step-id": stepId, "paragraph-order": [], ...more });

  return {
    addStep,
    addItem: (stepId: ParagraphId, fields: Fields & { readonly kind: Keyword }) =>
      add(childOrder(stepId), fields),
    set: (id: ParagraphId, fields: Fields) => inSession((state) => fieldOps(state, id, fields)),
    showText: (actionId: ParagraphId, paragraphs: readonly Paragraph[]) =>
      inSession((state) => textOps(state, actionId, paragraphs)),

    /** Makes the session if need be. Gives the step that holds the command. */
    addCommand(prompt: RichText, label: string): ParagraphId {
      const session = asStored({ id: sessionId, kind: ":tasks/session", label, steps: [] });
      write(asker, (state) =>
        paragraphById(state, sessionId) ? [] : [insertOp(sessionsPath, null, [session])],
      );
      const step = addStep(TRIAGE, { "completed-at": new Date() });
      add(childOrder(step), { kind: ":tasks/command", prompt });
      return step;
    },
  };
}

export type SessionWriter = ReturnType<typeof sessionWriter>;

/** Ends the step that was running; its last action says why. Without a reason its writer has stopped it. */
export function endSession(
  service: Service,
  draftId: string,
  sessionId: ParagraphId,
  reason: string | undefined,
): void {
  writeAnyway(service, draftId, (state) => {
    const step = asTask(paragraphById(state, paragraphById(state, sessionId)?.steps?.at(-1)));
    if (!step) return [];
    const failure = { "failed?": true, info: reason };
    const last = paragraphById(state, step["paragraph-order"]?.at(-1));
    const add = (item: Omit<TaskParagraph, "id">) => [
      appendOp(state, childOrder(step.id), { id: newId(), ...item }),
    ];
    const marked = !reason
      ? add({ kind: ":general", content: { t: "Stopped." } })
      : last?.kind === ":tasks/action" && !step["completed-at"]
        ? fieldOps(state, last.id, failure)
        : add({ kind: ":tasks/action", ...failure });
    return [...marked, ...fieldOps(state, step.id, { "completed-at": new Date() })];
  });
}

afterRestart("task", (service, work) =>
  endSession(service, work["draft-id"], work.target, "The service was restarted before this was finished."),
);
