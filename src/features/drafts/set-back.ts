// After a backup was restored, windows have words that the service has lost, and so has work that was kept in the
// browser. In the draft they would undo what others write now: they go into a copy of it, or, where the draft is gone
// as well, into a script of the writer's own.
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action } from "@client/core/records/mutations";
import { displayTitle, editedScript, type ScriptId } from "@client/core/records/script-records";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { LeftWork } from "@client/core/storage/database-commands";
import { COPY_NOTICE, forkEffects, untilCopy } from "@client/sync/forks";
import { baseOfWork, handOver } from "@client/sync/left-work";
import { handOverOps, type Outbox, unsentOperations } from "@client/sync/outbox";
import type { WipRecord } from "@client/sync/stored-work";
import { encode, equal } from "@model/data";
import { resetToDocumentOps } from "@model/diff/reset";
import type { Document, DraftId } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";

type SetBack = {
  readonly topic: Topic;
  /** Of work that was kept, in place of the open draft. */
  readonly "work-id"?: string | null;
  /** The draft as the service has it now; nothing when it has no such draft. */
  readonly "change-id"?: number;
  readonly document?: Document;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** The service has an older text than this browser once got from it. */
    ":backend/draft-set-back": SetBack;
    ":drafts/kept-work-set-back": SetBack & { readonly data?: readonly LeftWork[] };
    /** The writer is in the copy now. */
    ":drafts/tell-set-back": null;
    /** The words stand in a script of their own. */
    ":drafts/recovered": {
      readonly topic: Topic;
      readonly "work-id"?: string | null;
      readonly "script-id"?: ScriptId;
      readonly "draft-id"?: DraftId;
    };
  }
}

const withUnsent = (document: Document, outbox: Outbox | undefined): Document =>
  applyDocumentOperations({ document }, unsentOperations(outbox)).document;

/** What leads from the service's text to the newer one. */
const outboxFrom = (changeId: number, document: Document, newer: Document): Outbox => {
  const missing = resetToDocumentOps(document, newer);
  return { "base-id": changeId, buffer: missing.length > 0 ? [missing] : null };
};

function recover({ topic, "work-id": id }: SetBack, title: string, newer: Document): Effects {
  const lost = { "draft-id": topic[1] as DraftId, data: encode(newer), title, "only-if-different?": false };
  const then = event(":drafts/recovered", { topic, "work-id": id });
  // Kept work is handed over several times before it is cleaned, perhaps by several windows.
  return { mutate: [{ action: action(":backups/recover", lost), then, ...(id && { once: id }) }] };
}

handle(":backend/draft-set-back", ({ state, text }, lost) => {
  const { topic, "work-id": workId, "change-id": changeId, document } = lost;
  if (workId) {
    const wanted = { topic, "account-id": state["current-account"]?.id };
    return {
      db: [{ event: [":db/read-left-wips", wanted], then: event(":drafts/kept-work-set-back", lost) }],
    };
  }
  const { edit, outbox } = state;
  const known = edit?.["base-document"];
  // The end of a write asks again.
  if (!equal(topic, state.topic) || !edit?.["opened?"] || !known || edit.wip?.["init-id"]) return;
  if (edit["forking?"] || edit["set-back?"]) return;
  const newer = withUnsent(known, outbox);
  const isSetBack = setAt([":edit", ":set-back?"], true);
  if (!document || changeId === undefined) {
    if (edit["readonly?"])
      return { dispatch: [event(":backend/access-refused", { topic, "may-read?": false })] };
    const title = displayTitle(editedScript(state) ?? {}, text);
    return mergeEffects(untilCopy(state), { "apply-ops": [isSetBack] }, recover(lost, title, newer));
  }
  const next = edit["readonly?"] ? { "base-id": changeId } : outboxFrom(changeId, document, newer);
  const ops = [setAt([":outbox"], next), setAt([":edit", ":base-document"], document)];
  return next.buffer
    ? mergeEffects({ "apply-ops": [...ops, isSetBack] }, forkEffects({ ...state, outbox: next }))
    : { "apply-ops": ops, dispatch: [event(":rejoin")] };
});

handle(":drafts/tell-set-back", ({ text }) => ({
  dispatch: [
    event(":notifications/show", {
      "notification-id": COPY_NOTICE,
      kind: ":warn",
      "disappear-after": null,
      title: text("drafts/set-back", "The service has gone back to an older text"),
      message: text(
        "drafts/set-back-info",
        'Your newer one is safe: you are in a branch copy with it, "Unmerged changes". Merged into the main draft, it brings back what is missing there.',
      ),
    }),
  ],
}));

handle(":drafts/kept-work-set-back", ({ text }, lost) => {
  const { "work-id": id, "change-id": changeId, document, data = [] } = lost;
  const work = data.find((each) => each["work-id"] === id);
  const base = work && baseOfWork(work);
  if (!base) return;
  const newer = withUnsent(base, work.outbox);
  // Safe: with a draft it was written as a record.
  const { title } = work as Partial<WipRecord>;
  if (!document || changeId === undefined) return recover(lost, displayTitle({ title }, text), newer);
  const outbox = outboxFrom(changeId, document, newer);
  return outbox.buffer
    ? { backend: [handOver({ ...work, outbox, "copy?": true })] }
    : { db: [{ event: [":db/clean-wip", { topic: lost.topic, "work-id": work["work-id"] }] }] };
});

handle(":drafts/recovered", ({ state, text }, { topic, "work-id": workId, "draft-id": id }) => {
  if (!id) return;
  const isOpen = !workId && equal(topic, state.topic);
  const next = event(":transition", { topic: topicOf(":drafts", id) });
  const notice = event(":notifications/show", {
    "notification-id": `recovered ${id}`,
    kind: ":warn",
    "disappear-after": null,
    title: text("drafts/set-back", "The service has gone back to an older text"),
    message: text(
      "drafts/recovered",
      "It has lost a script that you have here. It is now a new one of your own.",
    ),
    ...(!isOpen && { button: { label: text("open", "Open"), event: next } }),
  });
  return {
    ...(isOpen && { ...untilCopy(state), "apply-ops": handOverOps }),
    db: [
      workId
        ? { event: [":db/clean-wip", { topic, "work-id": workId }] }
        : state.edit?.wip?.lock === ":held" && isOpen
          ? { event: [":db/clean-wip", { topic }] }
          : null,
    ],
    dispatch: [...(isOpen ? [next] : []), notice, event(":desk/fetch", { "force?": true })],
  };
});
