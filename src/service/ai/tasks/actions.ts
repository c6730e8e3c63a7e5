/*
 * Carries out the single actions that make up an assistant command. Each call of runAction handles
 * one action and returns its output as text; later actions read earlier outputs from the task,
 * which the caller has to fill, as nothing here does. The section travels the same way, but is set
 * here by the action that identifies it. Order therefore matters: the section, the title and the
 * content must exist before the actions that build comments, notes or edits from them. Progress
 * and warnings go to the session, while lasting changes go to the draft.
 */
import { randomUUID } from "node:crypto";
import type { Message } from "@model/ai/chat";
import { withoutFrame } from "@model/ai/edited-text";
import {
  PAIR_SEPARATOR,
  type Prompt,
  promptMessages,
  QUOTE_SEPARATOR,
  type TaskAction,
} from "@model/ai/task-kinds";
import { highlightCopy, LONGEST_COMMENT } from "@model/comments/records";
import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { newNoteOps } from "@model/notes/note-ops";
import { findPassage } from "@model/notes/quotations";
import { assistantAccountId } from "@model/product/assistant";
import { addComment } from "@service/comments/add-comment";
import { writableDraft } from "@service/outline/drafts";
import { textOf } from "@service/outline/prompts";
import { proseOf } from "@service/research/answer-writer";
import { startBranchEdits } from "../edits/branch";
import { customEditor } from "../edits/editor";
import { isPassing, type Model, ModelFailure } from "../model";
import { type Asker, headOf, reasonOf, write } from "../writing";
import {
  CUT_WARNING,
  commandText,
  contextOf,
  fitted,
  identifySection,
  type Section,
  shortened,
} from "./material";
import type { SessionWriter } from "./session-writer";

/** One command on its way through the steps of its kind. */
export type Task = {
  readonly asker: Asker;
  readonly session: SessionWriter;
  readonly model: Model;
  readonly signal: AbortSignal;
  readonly command: RichText;
  readonly history: readonly Message[];
  /** By the ids of the actions so far. */
  readonly outputs: Map<Keyword, string>;
  /**
   * Unset until an action has identified it. Prompts, comments and edits that run without it work
   * with an empty list of ids.
   */
  section?: Section;
};

const STREAM_PAUSE_MS = 500;
const LONGEST_ANSWER = 200_000;
const MOST_COMMENTS = 100;

const prose = (markdown: string): Paragraph[] =>
  markdown.slice(0, LONGEST_ANSWER).split("\n").flatMap(proseOf);
const line = (t: string): Paragraph => newParagraph(":general", { content: { t } });

const warn = ({ session }: Task, id: ParagraphId, info: string) => session.set(id, { "warned?": true, info });

async function ask(
  task: Task,
  id: ParagraphId,
  prompt: Prompt,
  onText?: (soFar: string) => void,
): Promise<string> {
  const { model, signal, command, history } = task;
  const state = headOf(task.asker);
  // A prompt gets either context or a section, so one of them may fill half the request: 12,000 of
  // 24,000 characters. The rest is left for the instructions, the history and the command.
  const room = model.contextCharacters / 2;
  const none = { text: "", isCut: false };
  // Research may go to another provider, and gets only what the writer has named.
  const context =
    prompt.form === "with context" ? contextOf(state, command, room, prompt.use !== "research") : none;
  const section =
    prompt.form === "with section" ? fitted(textOf(state, task.section?.ids ?? []), room) : none;
  // A cut context goes unmentioned if the prompt needs only its start, but a cut section is always
  // reported.
  if ((context.isCut && !prompt.needsOnlyStart) || section.isCut) warn(task, id, CUT_WARNING);
  const inputs = {
    history,
    "prompt-text": commandText(state, command),
    context: context.text,
    "document-section": section.text,
  };
  const { use, system, timeoutMs, separator } = prompt;
  // Holds the finished pieces of a streamed answer, to be used if the model fails midway. It stays
  // empty for a prompt without a separator, whose failures are all thrown on.
  let whole = "";
  const request = {
    use,
    system,
    timeoutMs,
    messages: promptMessages(prompt, inputs),
    signal,
    onText(soFar: string) {
      // The last piece may still be growing, so it is left out: with "|" as separator, "a|b|c"
      // keeps "a|b".
      if (separator) whole = soFar.split(separator).slice(0, -1).join(separator);
      onText?.(soFar);
    },
  };
  // Only trouble with this one request is made good with the finished pieces, and the writer is
  // warned. Other failures, such as a cancelled job, are thrown on even when pieces exist.
  const answer = await model.ask(request).catch((error: unknown) => {
    if (!whole || !isPassing(error)) throw error;
    warn(task, id, reasonOf(error));
    return whole;
  });
  if (!answer.trim()) throw new ModelFailure("unusable");
  return answer.trim();
}

/**
 * Shows the answer while it grows. Each call brings the whole text so far, so skipped ones lose
 * nothing: of texts arriving at 0, 200 and 600 ms, the first and third are shown. The write after
 * the loop of calls brings the final text whatever the pause.
 */
async function stream(task: Task, id: ParagraphId, prompt: Prompt): Promise<string> {
  let wroteAt = 0;
  const answer = await ask(task, id, prompt, (soFar) => {
    if (Date.now() - wroteAt < STREAM_PAUSE_MS) return;
    wroteAt = Date.now();
    task.session.showText(id, prose(soFar));
  });
  const paragraphs = prose(answer);
  if (paragraphs.length === 0) throw new ModelFailure("unusable");
  task.session.showText(id, paragraphs);
  return answer;
}

/**
 * Takes the first line of the label without its marks, so "**Night Train**" becomes "Night Train".
 * If nothing is left, the title is "Untitled".
 */
const titleOf = ({ outputs }: Task): string =>
  shortened(
    withoutFrame(outputs.get(":create-label") ?? "")
      .split("\n")[0]!
      .replace(/^[\s"'*#]+|[\s"'*]+$/g, ""),
    80,
  ) || "Untitled";

const UNSOURCED = "The sources of this note were not looked up. Please check them before you rely on them.";

function createNote(task: Task, id: ParagraphId, contentKey: Keyword): string {
  // The warning concerns researched content alone, and is left out if a research model is
  // configured.
  const isUnsourced = contentKey === ":research-topic" && !task.asker.service.settings.model?.looksUpSources;
  const body = [...(isUnsourced ? [line(UNSOURCED)] : []), ...prose(task.outputs.get(contentKey) ?? "")];
  const { note, ops } = newNoteOps({ title: { t: titleOf(task) } }, [...body, line("")]);
  write(task.asker, () => ops);
  task.session.set(id, { "note-id": note.id });
  return note.id;
}

/** Where the quoted words stand. Models like to add quotation marks. */
function placeOf(paragraphs: readonly Paragraph[], quotation: string) {
  // The words are tried as given first, so quotation marks that belong to the text still match.
  // Only then is one mark taken off either end.
  for (const words of [quotation, quotation.replace(/^["“]|["”]$/g, "")]) {
    const found = findPassage(paragraphs, words);
    const text = paragraphs.find(({ id }) => id === found?.id)?.content?.t;
    if (!found?.content || !text) continue;
    // The range is counted in the paragraph's text: "at sea" in "Anna at sea" starts at 5 and
    // gives [5, 11].
    const start = text.indexOf(found.content.t);
    return highlightCopy(found.id, text, [start, start + found.content.t.length]);
  }
  return undefined;
}

function createComments(task: Task, id: ParagraphId, stepId: ParagraphId): string {
  const { service, account, draftId } = task.asker;
  const { draft } = writableDraft(service, account.id, draftId);
  const paragraphs = orderParagraphs(headOf(task.asker), null, task.section?.ids ?? []);
  const pairs = (task.outputs.get(":give-feedback") ?? "")
    .split(PAIR_SEPARATOR)
    .filter((pair) => pair.trim());
  const unplaced: string[] = [];
  let count = 0;
  for (const pair of pairs.slice(0, MOST_COMMENTS)) {
    // The separator is trimmed, so an answer that leaves out the white space around it still
    // splits. A missing half becomes "".
    const [quotation = "", comment = ""] = pair.split(QUOTE_SEPARATOR.trim()).map((part) => part.trim());
    const copy = comment && placeOf(paragraphs, quotation);
    // A pair without a comment, or with a quotation found nowhere in the section, is not lost: its
    // words are gathered for the warning below.
    if (!copy) {
      unplaced.push((comment || quotation).slice(0, 1000));
      continue;
    }
    const content = { t: comment.slice(0, LONGEST_COMMENT) };
    const info = { paragraphs: [copy], "temp-id": randomUUID() };
    const given = {
      draft,
      content,
      info,
      "account-id": assistantAccountId,
      topic: [":drafts", draftId],
    } as const;
    // One word of them is enough for the others, and whoever asked sees them come.
    const isFirst = count === 0;
    addComment(service, given, (id) => isFirst && id !== account.id);
    count++;
  }
  if (unplaced.length > 0)
    warn(task, id, `This feedback quotes nothing that stands in the text:\n${unplaced.join("\n")}`);
  const told = count === 1 ? "I wrote 1 comment." : `I wrote ${count} comments.`;
  if (count > 0) task.session.addItem(stepId, { kind: ":general", content: { t: told } });
  return told;
}

async function startEdits(task: Task, id: ParagraphId): Promise<string> {
  // A third of the model's room, 8,000 of 24,000 characters, so that the instructions leave space
  // for the text to be edited.
  const instructions = (task.outputs.get(":create-prompt") ?? "").slice(0, task.model.contextCharacters / 3);
  const draftId = await startBranchEdits(
    task.asker,
    [customEditor(titleOf(task), instructions)],
    task.section?.ids ?? [],
  );
  // Set only once the branch exists, with the same title that its editor was given.
  task.session.set(id, { "draft-id": draftId, label: titleOf(task) });
  return draftId;
}

/** Gives its output. */
export async function runAction(
  task: Task,
  action: TaskAction,
  id: ParagraphId,
  stepId: ParagraphId,
): Promise<string> {
  switch (action.kind) {
    case ":ai.tasks/llm-call":
      // Nothing of this answer is shown in the session; it serves as material for later actions.
      return ask(task, id, action.prompt);
    case ":ai.tasks/text-stream":
      return stream(task, id, action.prompt);
    case ":ai.tasks/identify-block":
      // Kept on the task because later actions need the ids, while the output holds just the name.
      task.section = await identifySection(
        headOf(task.asker),
        task.command,
        task.history,
        task.model,
        task.signal,
      );
      return task.section.name;
    // Asks no model. The sentence names the section, so that has to be identified first.
    case ":ai.tasks/info-update": {
      const message = `${action["message-start"]} ${task.section?.name} in a private copy, for you to review.`;
      task.session.showText(id, [line(message)]);
      return message;
    }
    case ":ai.tasks/start-branch-edits":
      return startEdits(task, id);
    case ":ai.tasks/create-comments":
      return createComments(task, id, stepId);
    case ":ai.tasks/create-note":
      return createNote(task, id, action["content-output-key"]);
  }
}
