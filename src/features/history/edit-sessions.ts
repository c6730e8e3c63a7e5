// The assistant's rewrites of one paragraph.
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { styleGuideNote } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { footnoteMarkersToText, restoreFootnoteMarkers } from "@client/richtext/marks/footnote-markers";
import { aiAltInstruction, type EditSession } from "@model/alternates/alternates";
import { dict, type Keyword, lookup, values } from "@model/data";
import { retextKeepMarksOps } from "@model/diff/text-diff";
import {
  childOrder,
  type DraftId,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import {
  emptyRichText,
  type Field,
  type ParagraphId,
  type RichText,
  stripRevisionMarks,
} from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import { addingAlternate } from "./alternate-events";

type InSession = { readonly "paragraph-id": ParagraphId; readonly "session-id": string };

type Rewriting = {
  readonly "draft-id": DraftId;
  readonly text: string;
  readonly pattern?: Keyword | undefined;
  /** The writer's own instruction. */
  readonly message?: string | undefined;
  readonly "variation?"?: boolean;
  readonly "better?"?: boolean | undefined;
  readonly "style-guide"?: string | undefined;
};

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of an alternate that the assistant wrote: the writer's instruction. */
    readonly prompt?: string;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":open-ai/alts-edit": (request: Rewriting) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Goes on in an unused session unless `force?` is set. With a pattern the first edit runs at once. */
    ":alts/add-ai-edit-session": {
      readonly "paragraph-id": ParagraphId;
      readonly "force?"?: boolean;
      readonly pattern?: Keyword;
    };
    ":alts/ai-edit": InSession & {
      readonly pattern?: Keyword;
      readonly "variation-alt-id"?: ParagraphId;
      readonly "better?"?: boolean;
    };
    ":alts/ai-edited": InSession & {
      readonly source: RichText;
      readonly pattern?: Keyword | undefined;
      readonly message?: string | undefined;
      readonly text?: string;
    };
    ":alts/toggle-mark-changes": { readonly "paragraph-id": ParagraphId };
  }
}

export const PROMPT_FIELD_ID = "alts-ai-edit-input";
export const PROMPT_SETTING = ":alts/ai-edit-prompt";

export const tabSetting = (id: ParagraphId) => [":alts/tab", id];
export const hiddenMarksFlag = (id: ParagraphId, sessionId: unknown) => [
  ":alts/changes-hidden",
  id,
  sessionId,
];

/** Oldest first. */
export const sessionsOf = (paragraph: Paragraph): readonly EditSession[] =>
  [...values(paragraph["ai-edit-sessions"])]
    .filter((session) => session !== null)
    .sort((a, b) => Number(a["inserted-at"]) - Number(b["inserted-at"]));

handle(
  ":alts/add-ai-edit-session",
  ({ state, newId, now }, { "paragraph-id": id, "force?": isNew, pattern }) => {
    const paragraph = paragraphById(state, id);
    if (!paragraph) return;
    const sessions = sessionsOf(paragraph);
    const isUsed = ({ id: own }: EditSession) =>
      paragraph["session-alts"]?.some((alt) => paragraphById(state, alt)?.["session-id"] === own);
    const unused = isNew
      ? undefined
      : sessions.findLast((each) => !isUsed(each) && each["initial-richtext"]?.t === paragraph.content?.t);
    const session = unused ?? {
      id: newId(),
      "inserted-at": new Date(now),
      label: `AI edit ${sessions.length + 1}`,
      "initial-richtext": stripRevisionMarks(paragraph.content ?? emptyRichText),
    };
    const inSession = { "paragraph-id": id, "session-id": session.id };
    // Safe: a field's path may hold the id of what it belongs to.
    const to = dict<Field, unknown>([[[":ai-edit-sessions", session.id] as Field, session]]);
    const first: AppEvent = pattern
      ? event(":alts/ai-edit", { ...inSession, pattern })
      : event(":ui.input/focus", { "element-id": PROMPT_FIELD_ID });
    return {
      "document-ops": unused ? [] : [[":set-fields", { "paragraph-id": id, to }]],
      dispatch: [
        event(":history/open", { "paragraph-id": id, tab: ":alts", "open?": true }),
        event(":alts/set-tab", inSession),
        first,
      ],
    };
  },
);

const selectionTags: { readonly [pattern: string]: string } = {
  ":synonym": "selected",
  ":paraphrase": "selection",
};

/** The model is told to keep footnotes, and some instructions mean the selection alone. */
function textForModel(state: State, source: Paragraph, pattern: Keyword | undefined): string {
  const tag = selectionTags[pattern ?? ""];
  const { "paragraph-id": id, offset = 0, length = 0 } = state.edit?.tfm ?? {};
  let value = source.content ?? emptyRichText;
  if (tag && id === source.id && length > 0 && offset + length <= value.t.length)
    value = applyTextChange(value, [
      { p: offset + length, i: `</${tag}>` },
      { p: offset, i: `<${tag}>` },
    ]);
  return footnoteMarkersToText({ content: value }).content.t;
}

function styleGuide(state: State): string | undefined {
  const note = styleGuideNote(state);
  return (
    note &&
    orderParagraphs(state, childOrder(note.id))
      .map(({ content }) => content?.t)
      .join("\n")
      .slice(0, 20_000)
  );
}

handle(
  ":alts/ai-edit",
  ({ state, text }, { pattern, "variation-alt-id": variedId, "better?": isBetter, ...inSession }) => {
    const source = paragraphById(state, variedId ?? inSession["paragraph-id"]);
    const typed = lookup(state.edit?.ui?.settings, PROMPT_SETTING);
    const message = !pattern && !variedId && typeof typed === "string" ? typed.trim() : undefined;
    const draftId = state.edit?.draft?.id;
    if (!source || !draftId || !(pattern || variedId || message)) return;
    const request = {
      "draft-id": draftId,
      text: textForModel(state, source, pattern),
      pattern,
      message,
      "variation?": Boolean(variedId),
      "better?": isBetter,
      "style-guide": aiAltInstruction(pattern)?.["style-guide?"] ? styleGuide(state) : undefined,
    };
    return {
      mutate: [
        {
          action: action(":open-ai/alts-edit", request),
          then: event(":alts/ai-edited", {
            ...inSession,
            source: source.content ?? emptyRichText,
            pattern,
            message,
          }),
          "error-notice": {
            "default-message": text(
              "alts/edit-failed",
              "The paragraph could not be edited. Please try again.",
            ),
          },
        },
      ],
    };
  },
);

/** The new wording with the formatting of the old one, or else with its footnotes. */
function rewritten(source: RichText, text: string): RichText {
  if (source.ms?.some(({ marks }) => marks.footnote)) return restoreFootnoteMarkers({ t: text }, source);
  return applyTextChange(source, retextKeepMarksOps(source, text));
}

handle(
  ":alts/ai-edited",
  ({ state }, { "paragraph-id": id, "session-id": sessionId, source, pattern, message, text }) => {
    const parent = paragraphById(state, id);
    if (!parent || !text || !lookup(parent["ai-edit-sessions"], sessionId)) return;
    const emptied = [
      event(":ui/set-value", { setting: PROMPT_SETTING }),
      event(":ui.input/set-value", { "element-id": PROMPT_FIELD_ID }),
    ];
    return {
      "document-ops": [
        addingAlternate(parent, {
          content: rewritten(source, text),
          "session-id": sessionId,
          pattern,
          prompt: message,
        }),
      ],
      dispatch: message ? emptied : [],
      "when-drawn": [event(":ui.scroll/end", { "element-id": "alts-container" })],
    };
  },
);

handle(":alts/toggle-mark-changes", ({ state }, { "paragraph-id": id }) => ({
  dispatch: [
    event(":ui/toggle", { flag: hiddenMarksFlag(id, lookup(state.edit?.ui?.settings, tabSetting(id))) }),
  ],
}));
