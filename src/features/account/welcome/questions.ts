/*
 * Holds the onboarding questions of two flavours of the app and picks the next one to ask. No
 * position is stored anywhere: the choice is worked out anew from the account's settings, so
 * saving an answer is what moves the writer on, and writing null brings a question back. The order
 * of a table is the order of asking, and conditions on earlier answers take out questions or
 * single answers. The result has no conditions left in it and is ready for the view.
 */
import type { Account } from "@client/core/state/account";
import { getIn, type Keyword } from "@model/data";

declare module "@client/core/state/account" {
  interface AccountSettings {
    /**
     * The values match the answers of the first screenwriting question. The document table doesn't
     * ask for it.
     */
    readonly experience?: ":first-script" | ":dabbled" | ":serious" | ":professional" | null;
    readonly "ai-features?"?: boolean;
  }
  // The tables also store answers that have no entry here, such as ":collaboration"; those are
  // reached by their path.
  interface Onboarding {
    readonly vertical?: Keyword | null;
    readonly "ai-usage"?: Keyword | null;
    readonly "zotero-user"?: Keyword | null;
    /** This client has told the service that the questions are over. */
    readonly "done?"?: boolean;
    readonly "skipped?"?: boolean;
  }
}

/**
 * True takes the question or the answer out. It sees the account as it is now, so a condition on
 * another answer works only if that other question comes earlier in the table.
 */
type Condition = (account: Account) => boolean;

type Answer = readonly [text: string, answer: Keyword, removeIf?: Condition];

type OnboardingQuestion = {
  /** "%1" stands for the writer's name. */
  readonly pretext: string;
  readonly question: string;
  readonly subtitle: string;
  /** Where the answer is kept in the account's settings. */
  readonly "setting-path": readonly Keyword[];
  /** None for a question that is answered in the writer's own words. */
  readonly answers: readonly Answer[];
  readonly "remove-if"?: Condition;
};

/**
 * A question as the view gets it, with the conditions applied and dropped. The chosen answer isn't
 * filled in when the question is picked; the answer handler adds it, so that the pressed button
 * can be marked.
 */
export type AskedQuestion = Omit<OnboardingQuestion, "answers" | "remove-if"> & {
  readonly answers: readonly { readonly text: string; readonly answer: Keyword }[];
  /** From 0 to below 1. */
  readonly progress: number;
  readonly chosen?: Keyword | null;
  /** The writer's. */
  readonly name: string;
};

/**
 * Also true while the experience is unknown, so answers with this condition stay hidden until
 * ":professional" has been chosen.
 */
const isAmateur: Condition = ({ settings }) => settings?.experience !== ":professional";
/**
 * False while the vertical is unanswered. Until then the questions for academics are left out and
 * the general one on collaboration counts as still to come.
 */
const isAcademic: Condition = ({ settings }) => settings?.onboarding?.vertical === ":academic";

const TAILOR = "This will help us tailor the app to make your writing experience a breeze!";
const FIRST_THAT_APPLIES =
  "We will set the app up for minimum friction – choose the first answer that applies";

/**
 * The experience must stay first, since conditions on the later entries read it. A writer with
 * ":first-script" isn't asked about index cards and ends with the question on collaboration.
 */
const screenwritingQuestions: readonly OnboardingQuestion[] = [
  {
    pretext: "Thanks, %1!",
    question: "How long have you been screenwriting?",
    subtitle: TAILOR,
    "setting-path": [":experience"],
    answers: [
      ["I'm here to start my first script", ":first-script"],
      ["I've dabbled", ":dabbled"],
      ["I've been writing screenplays for a while", ":serious"],
      ["I'm a professional screenwriter", ":professional"],
    ],
  },
  {
    pretext: "Got it!",
    question: "What's your stance on AI in screenwriting?",
    subtitle: "Just curious...",
    "setting-path": [":onboarding", ":ai-usage"],
    answers: [
      ["I'm against it on ethical grounds", ":ethical-concerns"],
      ["I don't find it useful", ":never"],
      ["I use it on occasion", ":sometimes"],
      ["I use it regularly", ":always"],
    ],
  },
  {
    pretext: "Got it!",
    question: "Do you collaborate on your scripts?",
    subtitle: FIRST_THAT_APPLIES,
    "setting-path": [":onboarding", ":collaboration"],
    answers: [
      ["I'm a showrunner", ":showrunner", isAmateur],
      ["I work in writers' rooms", ":writers-room", isAmateur],
      ["I co-write with other writers", ":co-write"],
      ["I get feedback from others", ":feedback"],
      ["I'm going solo!", ":solo"],
    ],
  },
  {
    pretext: "Great! Final question...",
    question: "Do you outline with index cards?",
    subtitle: "Or using a similar system, e.g. whiteboards.",
    "setting-path": [":onboarding", ":index-cards"],
    "remove-if": ({ settings }) => settings?.experience === ":first-script",
    answers: [
      ["Always!", ":definitely"],
      ["Sometimes", ":yes"],
      ["Not yet, but I might want to try it", ":maybe"],
      ["No", ":no"],
    ],
  },
];

/**
 * The empty list of answers on the first entry makes it a text field. After the vertical the paths
 * part: an academic gets status, AI and Zotero, others get collaboration and AI.
 */
const documentQuestions: readonly OnboardingQuestion[] = [
  {
    pretext: "Welcome, %1!",
    question: "How did you first hear about us?",
    subtitle: "E.g. Tweet by Tovrell, Friend, Reddit, ...",
    "setting-path": [":onboarding", ":attribution"],
    answers: [],
  },
  {
    pretext: "Thanks!",
    question: "What do you write primarily?",
    subtitle: TAILOR,
    "setting-path": [":onboarding", ":vertical"],
    answers: [
      ["Academic writing", ":academic"],
      ["Content (blog posts, ad copy, etc.)", ":content"],
      ["Business (reports, briefs, proposals, etc.)", ":business"],
      ["Creative writing (novels, essays, short stories, etc.)", ":creative"],
      ["Journalism", ":journalism"],
    ],
  },
  {
    pretext: "Got it!",
    question: "What best describes your current academic status?",
    subtitle: "We will tailor the app to best suit your needs.",
    "setting-path": [":onboarding", ":academic-status"],
    "remove-if": (account) => !isAcademic(account),
    answers: [
      ["Undergraduate", ":undergraduate"],
      ["Masters/PhD student", ":graduate"],
      ["Post Doc / Researcher", ":researcher"],
      ["University Faculty / Teacher", ":faculty"],
      ["High school student", ":high-school"],
    ],
  },
  {
    pretext: "Got it!",
    question: "Do you collaborate with others?",
    subtitle: FIRST_THAT_APPLIES,
    "setting-path": [":onboarding", ":collaboration"],
    "remove-if": isAcademic,
    answers: [
      ["I am the editor/manager of a larger writing team", ":manager"],
      ["I work in a larger team", ":team"],
      ["I co-write with a couple of other people", ":co-write"],
      ["I get feedback from others", ":feedback"],
      ["I'm going solo!", ":solo"],
    ],
  },
  {
    pretext: "Great!",
    question: "Do you work with AI tools such as ChatGPT when writing?",
    subtitle: "Just curious...",
    "setting-path": [":onboarding", ":ai-usage"],
    answers: [
      ["Always", ":always"],
      ["Sometimes", ":sometimes"],
      ["No, but I'm interested", ":interested"],
      ["Never", ":never"],
      ["I have ethical concerns about AI", ":ethical-concerns"],
    ],
  },
  {
    pretext: "Reference management",
    question: "Do you use Zotero?",
    subtitle: "You will be able to cite your library and upload PDFs to interact inside the app.",
    "setting-path": [":onboarding", ":zotero-user"],
    "remove-if": (account) => !isAcademic(account),
    answers: [
      ["Yes", ":yes"],
      ["No", ":no"],
      ["I use a different reference manager", ":other"],
    ],
  },
];

/** The first question that applies and has no answer yet; those that don't apply count as done. */
export function nextWelcomeQuestion(
  flavour: string | undefined,
  account: Account,
): AskedQuestion | undefined {
  // Any other flavour, undefined included, gets the screenwriting questions.
  const table = flavour === "plumetta" ? documentQuestions : screenwritingQuestions;
  // Undefined and null both mean unanswered. An empty string is an answer, which lets the writer
  // leave a text field blank without being asked again.
  const remaining = table.filter(
    (entry) =>
      (getIn(account.settings, entry["setting-path"]) ?? null) === null && !entry["remove-if"]?.(account),
  );
  if (!remaining[0]) return undefined;
  const { "remove-if": _, answers, ...question } = remaining[0];
  // Progress is measured against the whole table. A new account in the document flavour has 4 of 6
  // questions remaining, since two are for academics, and so starts at 1 - 4/6, about 0.33. After
  // the first answer 3 remain, which gives 0.5; choosing ":academic" next leaves 3 again, so the
  // bar stands still but doesn't go back.
  return {
    ...question,
    name: account.name ?? "",
    answers: answers
      .filter(([, , removeIf]) => !removeIf?.(account))
      .map(([text, answer]) => ({ text, answer })),
    progress: 1 - remaining.length / table.length,
  };
}
