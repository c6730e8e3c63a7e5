// What an account can have, for tests of who may reach it and of what becomes of it.
import { randomUUID } from "node:crypto";
import { type Dict, keys } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { field, newScript, type TestClient } from "./test-client";

/**
 * Runs a mutation and picks the new record's id from its `then-params`. A refused one gives
 * undefined in spite of the cast, which shows up only where the id is used.
 */
const made = async (client: TestClient, name: string, ...mutation: readonly unknown[]) =>
  field(field((await client.mutate(...mutation)).body, "then-params"), name) as string;

/** An envelope with a word for the start of the draft. */
export async function typing(client: TestClient, draft: string, i: string) {
  // The change is based on the state just read, so another change to the draft before sending
  // makes `base-id` old.
  const { document, "change-id": base } = await client.ask([":drafts", draft]);
  const id = (document as Document)["paragraph-order"][0];
  // Inserts the word at position 0 of the first paragraph; the draft must have one. The nesting is
  // a list of groups of operations, here one group with one operation.
  const opss = [[[":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }]]];
  return { topic: [":drafts", draft], "envelope-id": randomUUID(), "base-id": base, opss };
}

/** One record of every kind, under the names by which requests give them. */
export async function belongings(client: TestClient, word: string) {
  // The project comes first, because the folder and the script are put into it.
  const project = await made(client, "project-id", ":projects/create", { name: word });
  const folder = await made(client, "folder-id", ":folders/add", { "project-id": project, label: word });
  const { script, draft } = await newScript(client, { title: word, "project-id": project });
  const link = await made(client, "invitation-id", ":invitations/create", {
    "link?": true,
    "script-id": script,
  });
  const envelope = await typing(client, draft, word);
  // The client must be connected by now: without a channel `send` does nothing, and `next` would
  // wait until its patience ends. The acknowledgement is awaited before the snapshots are asked
  // for, so that the typed word has arrived.
  client.send(":editor/opss", envelope);
  await client.next(":backend/ack");
  const snapshots = await client.ask([":snapshots/for-draft", draft], [":snapshots", ":drafts", draft]);
  const [grant] = (await client.ask([":scripts", script]))["collab-ids"] as string[];
  client.send(":editor/comment-new", { id: randomUUID(), topic: envelope.topic, content: { t: word } });
  const [comment] = (await client.next(":backend/comments"))["comments"] as { id: string }[];
  const review = { "draft-id": draft, "full?": true, context: word };
  const reviewId = await made(client, "review-id", ":reviews/create", review);
  // Requests name the same record differently, so some ids stand here more than once: the project
  // is also `duplicate-of`, the folder `parent-id`, the review `based-on`.
  const ids = {
    "review-id": reviewId,
    "based-on": reviewId,
    "comment-id": comment!.id,
    "reply-to": comment!.id,
    "tag-id": await made(client, "tag-id", ":comments/create-tag", { "draft-id": draft, label: word }),
    "project-id": project,
    "folder-id": folder,
    "parent-id": folder,
    "script-id": script,
    "draft-id": draft,
    "duplicate-of": project,
    "snapshot-id": [...keys(snapshots["by-id"] as Dict<string, unknown>)][0],
    "collaborator-id": grant,
    "collab-id": grant,
    "account-id": (await client.ask([":current-account"]))["id"],
    id: link,
    ids: [script],
    topic: envelope.topic,
  };
  return { ids, opss: envelope.opss };
}

/** Those of the kinds that only few requests take. */
export async function furtherBelongings(
  client: TestClient,
  own: Readonly<Record<string, unknown>>,
  word: string,
) {
  const template = { description: word, template: { beats: [] } };
  // One set of fields serves several mutations: it has all ids of `own`, and the word under each
  // name that a label can have.
  const named = { ...own, name: word, label: word, description: word };
  return {
    "contact-id": await made(client, "contact-id", ":contacts/create", named),
    "group-id": await made(client, "group-id", ":contact-groups/create", named),
    "api-key-id": await made(client, "api-key-id", ":api-keys/create", named),
    "distro-id": await made(client, "distro-id", ":production.distro/prepare", named),
    "template-id": await made(client, "template-id", ":templates/new-outline", template),
    "branch-id": await made(client, "copy-id", ":drafts/fork", named),
  };
}
