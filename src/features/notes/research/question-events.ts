// The window asks; the service writes the answer into the note as a co-writer would.

import type { ServiceMessage } from "@client/core/channels/realtime-channel";
import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { action } from "@client/core/records/mutations";
import { isChannelConnected, isUiToggled, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, type Keyword } from "@model/data";
import { orderIds, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, isRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { conversationOf } from "@model/notes/conversation";
import { noteById, notesPath } from "@model/notes/note-ops";
import type { PromptKey } from "@model/notes/types";
import { setFieldOps } from "@model/outline/cards";
import { briefNotice, editInfoOf, mayWrite } from "../state";

type OfNote = { readonly "note-id": ParagraphId };
export type Ending = { readonly "error?"?: boolean; readonly message?: string };

/** What the assistant is at work on in a note. */
type Request = { readonly "prompt-key"?: PromptKey; readonly typed?: RichText };

declare module "@client/page/queries" {
  interface ParagraphEditInfo {
    readonly "ai/research?"?: Request | null;
    /** The running question will also give the note its title. */
    readonly "auto-title?"?: boolean;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":research/suggest-title": (request: { readonly question: string }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Runs the event once the service has every word: a note made a moment ago isn't there yet. */
    ":ai/run-then": { readonly then: AppEvent };
    ":research/send": { readonly message: ServiceMessage };
    /** Without a question it asks the one in the input. */
    ":research/next-question": OfNote & { readonly question?: string };
    ":research.backend/done": OfNote & Ending;
    ":research/set-title": OfNote & { readonly title?: string };
    ":research/line-changed": null;
    ":research/toggle": null;
    ":research/continue-note": null;
    /** Gives the keyboard back to the note. */
    ":research/blur": null;
    ":research/delve-deeper": { readonly "open?"?: boolean };
    /** Makes a note of the question; without one the writer types it there. */
    ":research/quick-start": { readonly question?: string };
    ":notes/run-prompt": OfNote & { readonly "prompt-key": PromptKey };
  }
}

export const ASKING = ":notes/ai-research?";
export const QUESTION = ":research/question";
export const QUESTION_FIELD = "research-question";

const promptQuestions: Partial<Record<PromptKey, string>> = {
  ":brain-dump": "",
  ":summarize": "Summarize this document in 3 paragraphs.",
  ":key-findings": "Extract key findings from this document.",
  ":quotes":
    "Extract the 5 most relevant quotes from this document. Only return one quote per line, no formatting, don’t fix typos, don't put quote markers, don't return a list, no commentary or conversation markers",
};

const unavailable = ({ text }: HandlerContext) =>
  text("ai/unavailable", "AI currently unavailable, try again");

handle(":ai/run-then", (_, { then }) => ({
  "dispatch-after": [event(":when-all-sent", { then, "on-stored-work": then })],
}));

handle(":research/send", (_, { message }) => ({ backend: [message] }));

const sendWhenSaved = (state: State, id: Keyword, payload: object) =>
  event(":ai/run-then", {
    then: event(":research/send", { message: [id, { ...payload, topic: state.topic }] }),
  });

/** Why the note can take no request now. */
function refusal(context: HandlerContext, id: ParagraphId): Effects | undefined {
  const { state, text } = context;
  if (!noteById(state, id) || !mayWrite(state)) return {};
  if (editInfoOf(state, id)?.["ai/research?"])
    return { dispatch: [briefNotice(text("ai/working", "AI already working..."), { emoji: "👷‍♀️" })] };
  return isChannelConnected(state)
    ? undefined
    : { dispatch: [briefNotice(unavailable(context), { kind: ":warn" })] };
}

const asking = (
  state: State,
  id: ParagraphId,
  request: Request,
  message: Keyword,
  payload: object,
): Effects => ({
  "apply-ops": [setAt([":edit", ":paragraphs", id, ":ai/research?"], request)],
  "dispatch-after": [sendWhenSaved(state, message, payload)],
});

const standIn = ({ text }: HandlerContext) => text("research/untitled", "Untitled research");

function isUnnamed(context: HandlerContext, note: Paragraph): boolean {
  const title = note.title?.t.trim() ?? "";
  return ["", context.text("notes/new", "New note"), standIn(context)].includes(title);
}

function naming(context: HandlerContext, id: ParagraphId, question: string): Effects {
  return {
    "apply-ops": [setAt([":edit", ":paragraphs", id, ":auto-title?"], true)],
    mutate: [
      {
        action: action(":research/suggest-title", { question }),
        key: [":research/categorize-research"],
        then: event(":research/set-title", { "note-id": id }),
        "on-error": event(":research/set-title", { "note-id": id, title: standIn(context) }),
      },
    ],
  };
}

handle(":research/next-question", (context, { "note-id": id, question: given }) => {
  const { state } = context;
  const note = noteById(state, id);
  const input = uiSetting(state, QUESTION);
  const typed = given === undefined && isRichText(input) ? input : undefined;
  const question = given ?? typed?.t ?? "";
  if (!note || question.trim() === "") return;
  const refused = refusal(context, id);
  if (refused) return refused;
  const words = { question, "question-rt": typed };
  if (note["note-type"] === ":ai-draft")
    return asking(state, id, { typed }, ":ai.first-draft/question", { ...words, "draft-note-id": id });
  return mergeEffects(
    asking(state, id, { typed }, ":ai.research/question", {
      ...words,
      "note-id": id,
      context: conversationOf(state, note),
    }),
    isUnnamed(context, note) ? naming(context, id, question) : {},
  );
});

handle(":notes/run-prompt", (context, { "note-id": id, "prompt-key": key }) => {
  const { state, newId } = context;
  const request = { "prompt-key": key };
  const metrics = [
    [noteById(state, id)?.source ? "sources--run-prompt" : "notes--run-prompt", request],
  ] as const;
  const effects =
    key === ":first-draft"
      ? asking(state, id, request, ":ai.first-draft/question", {
          "draft-note-id": newId(),
          "parent-note-id": id,
        })
      : asking(state, id, request, ":ai.research/question", {
          ...request,
          "note-id": id,
          question: promptQuestions[key],
        });
  return refusal(context, id) ?? { ...effects, metrics };
});

/** After a failure the question stays, to be sent again. So does one that the writer has begun meanwhile. */
export function endRequest(state: State, id: ParagraphId, { "error?": hasFailed, message }: Ending): Effects {
  const { typed } = editInfoOf(state, id)?.["ai/research?"] ?? {};
  const clears = typed && !hasFailed && equal(typed, uiSetting(state, QUESTION));
  return {
    "apply-ops": [setAt([":edit", ":paragraphs", id, ":ai/research?"], null)],
    "send-commands": clears
      ? [{ "paragraph-id": QUESTION_FIELD, command: command(":quill/reset", emptyRichText) }]
      : [],
    "dispatch-after": clears ? [event(":ui/set-value", { setting: QUESTION, value: null })] : [],
    dispatch: message
      ? [event(":notifications/show", { kind: ":error", message, "disappear-after": 5000 })]
      : [],
  };
}

handle(":research.backend/done", ({ state }, { "note-id": id, ...ending }) => {
  const isTypingThere = state.edit?.tfm?.["container-id"] === id && !isUiToggled(state, ASKING);
  const reveal = event(":ui/scroll-to-selector", {
    selector: `[id="${id}-editor"] .note-below`,
    block: "nearest",
  });
  return mergeEffects(endRequest(state, id, ending), {
    dispatch: ending["error?"] || isTypingThere ? [] : [reveal],
  });
});

handle(":research/set-title", (context, { "note-id": id, title }) => {
  const { state } = context;
  const note = noteById(state, id);
  const isWanted = title && note && isUnnamed(context, note) && mayWrite(state);
  return {
    "apply-ops": [setAt([":edit", ":paragraphs", id, ":auto-title?"], false)],
    "document-ops": isWanted ? setFieldOps(note, ":title", { t: title }) : [],
  };
});

// The word that an answer has ended would never come over a line that is lost.
handle(":research/line-changed", ({ state }) => {
  if (isChannelConnected(state)) return;
  const waiting = orderIds(state, notesPath).filter((id) => editInfoOf(state, id)?.["ai/research?"]);
  return { "apply-ops": waiting.map((id) => setAt([":edit", ":paragraphs", id, ":ai/research?"], null)) };
});
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":research/line-changed"));

handle(":research/continue-note", () => ({
  "dispatch-after": [event(":focus/blur"), event(":ui/toggle-on", { flag: ASKING })],
  "focus-field": { "paragraph-id": QUESTION_FIELD },
}));

handle(":research/blur", () => ({ "dispatch-after": [event(":focus/restore")] }));

handle(":research/toggle", ({ state }) => ({
  "dispatch-after": isUiToggled(state, ASKING)
    ? [event(":ui/toggle-off", { flag: ASKING }), event(":research/blur")]
    : [event(":research/continue-note")],
}));

handle(":research/delve-deeper", (_, how = {}) => ({
  "dispatch-after": [event(":notes/turn-into", { ...how, "delve-deeper?": true })],
}));

handle(":research/quick-start", ({ state, newId, text }, request) => {
  const question = request?.question;
  if (!mayWrite(state)) return;
  const id = newId();
  return {
    "dispatch-after": [
      event(":notes/create", { id, title: text("notes/new", "New note"), "no-select?": true }),
      event(":research-mode/open", { "note-id": id }),
      question
        ? event(":research/next-question", { "note-id": id, question })
        : event(":research/continue-note"),
    ],
  };
});
