// A conversation with the assistant lies in the draft: a session holds steps, a step items, an action its text.
import type { Keyword } from "@model/data";
import {
  childOrder,
  type DraftId,
  type HoldsDocument,
  type OrderPath,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { paragraphsToMarkdown } from "@model/files/markdown-writer";
import type { Message } from "./chat";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of a session with the assistant. */
    readonly steps?: readonly ParagraphId[];
  }
  interface Document {
    /** Newest first. */
    readonly "ai-sessions"?: readonly ParagraphId[];
  }
}

/** A session, a step or an item. */
export type TaskParagraph = Pick<
  Paragraph,
  "id" | "kind" | "content" | "steps" | "paragraph-order" | "note-id"
> & {
  readonly label?: string;
  readonly "step-id"?: Keyword;
  readonly "completed-at"?: Date;
  readonly prompt?: RichText;
  readonly action?: Keyword;
  readonly "action-id"?: Keyword;
  readonly "draft-id"?: DraftId;
  readonly "failed?"?: boolean;
  readonly "warned?"?: boolean;
  /** Why it failed, or what it warns of. */
  readonly info?: string;
};

export const sessionsPath: OrderPath = [":document", ":ai-sessions"];
export const TRIAGE = ":tasks.step/triage";

// Safe, both: the shapes of these kinds hold them to it.
export const asTask = (paragraph: Paragraph | undefined) => paragraph as TaskParagraph | undefined;
export const asStored = (task: TaskParagraph) => task as Paragraph;

const markdownOf = (state: HoldsDocument, id: ParagraphId): string =>
  paragraphsToMarkdown(state, orderParagraphs(state, childOrder(id))).trim();

/** The assistant's side of the conversation, as far as an action has one. */
function actionToPrompt(state: HoldsDocument, item: TaskParagraph): string | undefined {
  if (item["action-id"] === ":stream-answer") return markdownOf(state, item.id);
  const note = item["action-id"] === ":create-note" ? paragraphById(state, item["note-id"]) : undefined;
  return (
    note && `I created a research document labeled <${note.title?.t ?? ""}>: ${markdownOf(state, note.id)}`
  );
}

export function aiTaskMessages(
  state: HoldsDocument,
  sessionId: ParagraphId | null | undefined,
): Message[] | undefined {
  const items = paragraphById(state, sessionId)?.steps?.flatMap((id) =>
    orderParagraphs(state, childOrder(id)),
  );
  return items?.flatMap((stored): Message[] => {
    const item = asTask(stored)!;
    if (item.kind === ":tasks/command") return [{ role: "user", content: item.prompt?.t ?? "" }];
    const content = actionToPrompt(state, item);
    return content ? [{ role: "assistant", content }] : [];
  });
}
