import type { ParagraphId } from "@model/document/rich-text";
import { bodyOf, noteById } from "@model/notes/note-ops";
import { newScript, signedUp } from "@service/test-client";
import { TestWriter } from "@service/test-writer";
import { vi } from "vitest";

/** A new account with a draft open. */
export async function openedDraft(service: Parameters<typeof signedUp>[0], name: string) {
  const client = await signedUp(service, name);
  await client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const { draft } = await newScript(client);
  const writer = new TestWriter(client, draft);
  const settled = () => vi.waitUntil(() => writer.isSettled, 60_000);
  const state = () => ({ document: writer.document });
  client.connect();
  await settled();
  return {
    client,
    writer,
    settled,
    state,
    draft,
    topic: [":drafts", draft],
    note: (id: ParagraphId | null | undefined) => noteById(state(), id),
    texts: (id: ParagraphId | null | undefined) => bodyOf(state(), id ?? "").map(({ content }) => content?.t),
  };
}
