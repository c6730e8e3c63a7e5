// The assistant answers a comment that mentions it.

import { randomUUID } from "node:crypto";
import { copiesOf, LONGEST_COMMENT, mentionedIds, newCommentTags } from "@model/comments/records";
import { dict, lookup } from "@model/data";
import type { RichText } from "@model/document/rich-text";
import { joinAllRichTexts, richTextDisplayText } from "@model/document/rich-text";
import { markdownToRichText } from "@model/files/markdown-inline";
import { assistantAccountId } from "@model/product/assistant";
import { implies } from "@model/sharing/roles";
import type { Account } from "@service/accounts/records";
import type { Message } from "@service/ai/model";
import { ModelFailure } from "@service/ai/model";
import { log } from "@service/log";
import { roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import { addComment } from "./add-comment";
import { checkedContent } from "./checks";
import { pushTyping } from "./push";
import type { StoredComment } from "./records";
import { repliesTo, rootOf } from "./records";
import { anchorOf, draftsWhereSeen } from "./visibility";

const TIME_LIMIT_MS = 90_000;

const instructions = `You are a writing assistant who was mentioned in a comment on a draft. Answer the last message
of the thread, briefly and in its language. You may use *italic* and **bold**, and no other Markdown. You can't change
the text yourself.`;

function spokenText(store: Store, { content }: StoredComment): string {
  const nameOfId = (id: string) =>
    id === assistantAccountId ? "Assistant" : (store.get(":accounts", id)?.name ?? "");
  return richTextDisplayText(content, {
    "account-names": dict(Array.from(mentionedIds(content), (id) => [id, nameOfId(id)] as const)),
    "tag-labels": dict(
      Array.from(newCommentTags(content), (id) => [id, store.get(":custom-tags", id)?.label ?? ""] as const),
    ),
  });
}

/** The thread up to the question; its beginning is left out when there is no room for it. */
function threadMessages(store: Store, root: StoredComment, question: StoredComment, room: number): Message[] {
  const thread = [root, ...repliesTo(store, root)].filter(({ serial }) => serial <= question.serial);
  const messages: Message[] = [];
  let left = room;
  for (const comment of thread.toReversed()) {
    if (left <= 0) break;
    const isOwn = comment["account-id"] === assistantAccountId;
    const speaker = isOwn ? "" : `${store.get(":accounts", comment["account-id"])?.name ?? "Writer"}: `;
    const content = (speaker + spokenText(store, comment)).slice(0, left);
    messages.unshift({ role: isOwn ? "assistant" : "user", content });
    left -= content.length;
  }
  return messages;
}

/** As the asker reads it: who has only a copy hears nothing of the main draft. */
function commentedText(service: Service, accountId: string, root: StoredComment): string {
  const [draft] = draftsWhereSeen(service, accountId, root);
  if (!draft) return "";
  const { paragraphs } = service.documents.head(draft.id).document;
  const copies = anchorOf(service.store, draft.id, root)?.copies ?? copiesOf(root);
  if (copies.length === 0) return "";
  const words = (root["paragraph-contexts"] ?? []).map(({ context }) => context);
  const texts = copies.map(({ id, content }) => (lookup(paragraphs, id)?.content ?? content).t);
  return `\n\nThe commented words:\n${words.join("\n")}\n\nTheir paragraphs:\n${texts.join("\n")}`;
}

function answerText(markdown: string): RichText {
  const lines = markdown.trim().slice(0, LONGEST_COMMENT).split("\n").map(markdownToRichText);
  return checkedContent(joinAllRichTexts("\n", lines));
}

/** Never rejects: a failure is a notice to the asker. */
export async function answerMention(
  service: Service,
  account: Account,
  question: StoredComment,
): Promise<void> {
  const { store } = service;
  const currentRoot = () => rootOf(store, store.get(":comments", question.id) ?? question);
  const isWanted = () => {
    const asked = store.get(":comments", question.id);
    const places = asked ? draftsWhereSeen(service, account.id, asked) : [];
    return places.some(({ id }) => implies(roleInDraft(store, account.id, id), "comment"));
  };
  try {
    const answer = await service.ai.run({ account, isWanted }, (model, signal) => {
      const root = currentRoot();
      pushTyping(service, root, assistantAccountId, TIME_LIMIT_MS);
      const room = Math.floor(model.contextCharacters / 2);
      const system = (instructions + commentedText(service, account.id, root)).slice(0, room);
      const messages = threadMessages(store, root, question, room);
      return model.ask({ use: "answer", system, messages, timeoutMs: TIME_LIMIT_MS, signal });
    });
    if (answer.trim() === "") throw new ModelFailure("unusable");
    const draft = store.get(":drafts", question["draft-id"]);
    if (!draft || !isWanted()) throw new ModelFailure("cancelled");
    const reply = { content: answerText(answer), info: { "temp-id": randomUUID() } };
    addComment(service, { ...reply, draft, root: currentRoot(), "account-id": assistantAccountId });
  } catch (error) {
    if (!(error instanceof ModelFailure)) log.error("The assistant could not answer a comment", error);
    const failure = error instanceof ModelFailure ? error : new ModelFailure("unusable");
    pushTyping(service, currentRoot(), assistantAccountId, 0);
    if (failure.reason === "cancelled") return;
    for (const connection of service.connections.ofAccount(account.id))
      connection.send(":notifications/show", { kind: ":error", message: failure.message });
  }
}
