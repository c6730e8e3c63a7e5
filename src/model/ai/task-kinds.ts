// What the assistant can be asked to do. The service runs this table; a window labels actions by it.
import type { Keyword } from "@model/data";
import type { Message, ModelUse } from "./chat";

type PromptInputs = {
  readonly history: readonly Message[];
  readonly "prompt-text": string;
  readonly context: string;
  readonly "document-section": string;
};

export type Prompt = {
  readonly use: ModelUse;
  readonly system: string;
  readonly form: "alone" | "with context" | "with section";
  readonly timeoutMs?: number;
  /** A context that had to be cut is no reason to warn. */
  readonly needsOnlyStart?: boolean;
  /** What stands between its parts. If the answer breaks off, those before the last one are whole. */
  readonly separator?: string;
};

export type TaskAction = { readonly id: Keyword; readonly label?: string } & (
  | { readonly kind: ":ai.tasks/llm-call" | ":ai.tasks/text-stream"; readonly prompt: Prompt }
  | { readonly kind: ":ai.tasks/create-note"; readonly "content-output-key": Keyword }
  | { readonly kind: ":ai.tasks/info-update"; readonly "message-start": string }
  | {
      readonly kind:
        | ":ai.tasks/identify-block"
        | ":ai.tasks/start-branch-edits"
        | ":ai.tasks/create-comments";
    }
);

type TaskStep = { readonly id: Keyword; readonly actions: readonly TaskAction[] };

export type TaskKind = {
  readonly id: string;
  readonly "prompt-explanation": string;
  readonly steps: readonly TaskStep[];
};

export const QUOTE_SEPARATOR = " |||| ";
export const PAIR_SEPARATOR = "=====";

const call = (id: Keyword, label: string, prompt: Prompt): TaskAction => ({
  id,
  kind: ":ai.tasks/llm-call",
  label,
  prompt,
});

const identifyBlock: TaskAction = {
  id: ":identify-block",
  kind: ":ai.tasks/identify-block",
  label: "Identify section",
};

const titleFor = (use: ModelUse, what: string, long: string, short: string) =>
  call(":create-label", "Create label", {
    use,
    form: "alone",
    system: `Make a concise title for ${what} about the user's request, in the shortest form possible: "${short}", not "${long}". Return only the title.`,
  });

const noteStep = (label: string, content: Keyword): TaskStep => ({
  id: ":create-note",
  actions: [{ id: ":create-note", kind: ":ai.tasks/create-note", label, "content-output-key": content }],
});

const feedback = `You are a writer who mentors the user, and give feedback on a section of their document. Answer with a list of pairs and nothing else. A pair is a short quotation from one paragraph, then "${QUOTE_SEPARATOR}", then your comment on it. Return the quotation verbatim, typos included. A line of five equals signs stands between pairs. For example:
He was very angry${QUOTE_SEPARATOR}Show what he does instead of naming the feeling.
${PAIR_SEPARATOR}
the the door${QUOTE_SEPARATOR}A word is doubled here.`;

const LONG_MS = 300_000;

export const aiTaskKinds: readonly TaskKind[] = [
  {
    id: "edits",
    "prompt-explanation": "if the user asks for stylistic, content or grammar edits, but not structural ones",
    steps: [
      {
        id: ":prepare-edits",
        actions: [
          call(":create-prompt", "Create prompt", {
            use: "default",
            form: "with context",
            needsOnlyStart: true,
            system:
              "You are a prompt engineer. From the user's request, write a prompt for a second model, which receives the document paragraph by paragraph and must return only the edited paragraph. Answer with the editing instructions alone, never with a section of the text.",
          }),
          call(":create-label", "Create label", {
            use: "label",
            form: "with context",
            needsOnlyStart: true,
            system:
              "You are a writer's assistant. Give a short label that identifies the document which the requested edits will produce. Return only the label, with no conversation markers.",
          }),
          identifyBlock,
        ],
      },
      {
        id: ":start-edits",
        actions: [
          { id: ":inform-user", kind: ":ai.tasks/info-update", "message-start": "I'm going to edit" },
          {
            id: ":trigger-branch-edits",
            kind: ":ai.tasks/start-branch-edits",
            label: "Trigger branch edits",
          },
        ],
      },
    ],
  },
  {
    id: "comments",
    "prompt-explanation": "if the user asks for feedback on the document or a section of it",
    steps: [
      { id: ":find-section", actions: [identifyBlock] },
      {
        id: ":give-feedback",
        actions: [
          call(":give-feedback", "Give feedback", {
            use: "default",
            form: "with section",
            system: feedback,
            separator: PAIR_SEPARATOR,
          }),
        ],
      },
      {
        id: ":create-comments",
        actions: [{ id: ":create-comments", kind: ":ai.tasks/create-comments", label: "Write comments" }],
      },
    ],
  },
  {
    id: "question",
    "prompt-explanation": "if the user asks a question that needs an answer",
    steps: [
      {
        id: ":answer-question",
        actions: [
          {
            id: ":stream-answer",
            kind: ":ai.tasks/text-stream",
            label: "Stream answer",
            prompt: {
              use: "answer",
              form: "with context",
              system:
                "You are a helpful assistant. Answer clearly and very briefly, from a few words to one sentence. When more depth seems needed, ask whether the user wants more detail.",
            },
          },
        ],
      },
    ],
  },
  {
    id: "elicit",
    "prompt-explanation": "if a questionnaire should collect the information that later tasks will need",
    steps: [
      {
        id: ":create-questionnaire",
        actions: [
          titleFor(
            "default",
            "a questionnaire",
            "Questions About Your Planned Wedding Speech",
            "Wedding speech",
          ),
          call(":create-questionnaire", "Assembling required information questionnaire", {
            use: "default",
            form: "with context",
            timeoutMs: LONG_MS,
            system:
              "You are an expert advisor. Write a series of questions that guide your client to provide the information needed to complete their task.",
          }),
        ],
      },
      noteStep("Create questionnaire", ":create-questionnaire"),
    ],
  },
  {
    id: "expert",
    "prompt-explanation": "if the user wants tailored information or advice on a topic",
    steps: [
      {
        id: ":create-advice",
        actions: [
          titleFor(
            "default",
            "an advisory note",
            "Some Advice on How to Pace the Second Act",
            "Second act pacing",
          ),
          call(":provide-advice", "Providing tailored advice", {
            use: "default",
            form: "with context",
            timeoutMs: LONG_MS,
            system:
              "You are an expert advisor. Give tailored input for the request, taking the user's context into account.",
          }),
        ],
      },
      noteStep("Create advisory note", ":provide-advice"),
    ],
  },
  {
    id: "research",
    "prompt-explanation": "if the user wants general research or information on a topic",
    steps: [
      {
        id: ":do-research",
        actions: [
          titleFor(
            "label",
            "a small research note",
            "An Overview of the History of Lighthouses",
            "Lighthouse history",
          ),
          call(":research-topic", "Do research", {
            use: "research",
            form: "with context",
            system:
              "You are a research assistant. Give comprehensive, well-structured information with details, examples and, where possible, sources.",
          }),
        ],
      },
      noteStep("Create note", ":research-topic"),
    ],
  },
  { id: "undefined", "prompt-explanation": "if none of the others applies", steps: [] },
];

/** An id that occurs more than once keeps its last definition. */
export const aiActionTable: ReadonlyMap<Keyword, TaskAction> = new Map(
  aiTaskKinds.flatMap(({ steps }) =>
    steps.flatMap(({ actions }) => actions.map((each) => [each.id, each] as const)),
  ),
);

export function promptMessages({ form }: Prompt, inputs: PromptInputs): readonly Message[] {
  const added = {
    alone: "",
    "with context": `\n\n${inputs.context}`,
    "with section": `\n\n<document>\n${inputs["document-section"]}\n</document>`,
  }[form];
  return [...inputs.history, { role: "user", content: inputs["prompt-text"] + added }];
}
