import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { Topic } from "@client/core/routes/topics";
import { isTextThere, textSetting } from "@client/core/state/accessors";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { firstDraftInfo, noteById, removeUnchangedOps } from "@model/notes/note-ops";
import { setFieldOps } from "@model/outline/cards";
import { briefNotice, mayWrite, researchNoteId } from "../state";
import { type Ending, endRequest } from "./question-events";

type OfNote = { readonly "note-id": ParagraphId };
type OfFact = { readonly "fact-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    /** Names the parent when the draft is new. */
    ":ai.first-draft.backend/done": Ending & {
      readonly topic?: Topic;
      readonly "draft-note-id": ParagraphId;
      readonly "parent-note-id"?: ParagraphId | null;
      /** The notes were too long to be read whole. */
      readonly "cut?"?: boolean;
      /** The draft before the changes, as the assistant was given it. */
      readonly replaced?: readonly Pick<Paragraph, "id" | "content">[];
    };
    ":notes.flesh-out/accept": OfNote;
    ":notes.flesh-out/reject": OfNote;
    /** The pointer is on a paragraph of the research note. */
    ":ai.first-draft/highlight-fact": OfFact;
    ":ai.first-draft/highlight-fact-now": OfFact;
    ":ai.first-draft/un-highlight-fact": OfFact;
  }
}

/** The first draft whose facts are being checked. */
export const FACT_CHECK = ":research-mode/fact-check-note";
export const HIGHLIGHTED_FACT = ":ai.first-draft/highlighted-fact";
const PENDING_FACT = ":ai.first-draft/pending-fact";

handle(":ai.first-draft.backend/done", ({ state, text, event: then }, ending) => {
  const { topic, "draft-note-id": id, "parent-note-id": parentId, replaced = [] } = ending;
  if (topic && !ending["error?"] && !isTextThere(state, topic))
    return { dispatch: [event(":transition/answer", { topic, then })] };
  const open = event(":notes/select", { id, focus: ":none" });
  const isNews = parentId && !ending["error?"] && noteById(state, id);
  const opens = isNews && researchNoteId(state);
  const done = text("ai/first-draft-done", "First draft done!");
  const warning = text(
    "ai/first-draft-cut",
    "Your notes are too long for the AI model, which has read only their beginning.",
  );
  const notice = briefNotice(ending["cut?"] ? warning : done, {
    kind: ":success",
    ...(isNews && !opens && { button: { label: text("open", "Open"), event: open } }),
    ...(ending["cut?"] && { title: done, "disappear-after": 10_000 }),
  });
  const removal = mayWrite(state) ? removeUnchangedOps(state, id, replaced) : [];
  return mergeEffects(endRequest(state, parentId ?? id, ending), {
    "document-ops": removal,
    dispatch: [...(opens ? [open] : []), ...((isNews && !opens) || ending["cut?"] ? [notice] : [])],
  });
});

handle(":notes.flesh-out/accept", ({ state, now }, { "note-id": id }) => {
  const note = noteById(state, id);
  const info = { ...firstDraftInfo(note), "accepted-at": new Date(now) };
  return { "document-ops": setFieldOps(note, [":info", ":draft-info"], info) };
});

handle(":notes.flesh-out/reject", (_, { "note-id": id }) => ({
  "dispatch-after": [event(":notes/delete", { id })],
}));

handle(":ai.first-draft/highlight-fact", (_, fact) => ({
  "dispatch-after": [event(":ui/set-value", { setting: PENDING_FACT, value: fact["fact-id"] })],
  dispatch: [{ event: event(":ai.first-draft/highlight-fact-now", fact), "delay-ms": 64 }],
}));

handle(":ai.first-draft/highlight-fact-now", ({ state }, { "fact-id": id }) => {
  if (textSetting(state, PENDING_FACT) !== id) return;
  return {
    "dispatch-after": [event(":ui/set-value", { setting: HIGHLIGHTED_FACT, value: id })],
    dispatch: [event(":ui/scroll-to-selector", { selector: `.fact-${id}`, block: "nearest" })],
  };
});

handle(":ai.first-draft/un-highlight-fact", ({ state }, { "fact-id": id }) => {
  const settings = ([PENDING_FACT, HIGHLIGHTED_FACT] as const).filter(
    (setting) => textSetting(state, setting) === id,
  );
  return { "dispatch-after": [event(":ui/reset-values", { settings })] };
});
