/*
 * Carries requests for outlines and suggestions to the service and brings the answers into the
 * document. A whole outline is tracked by a request id kept for its draft, and an answer with
 * another id is dropped. Questions and requests for a beat become sessions in the state of the
 * open draft: the running event adds one, the changes event records the beats it touched, and
 * accepting, rejecting or failing gives it a status. A lost connection ends whatever is still
 * waited for.
 */
import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected, isTextThere, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, equal, isEmptyMap, type Keyword, lookup } from "@model/data";
import { emptyRichText, isRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { asImported } from "@model/journal/changes-text";
import type { Ids } from "@model/outline/outline";
import { decisionOps, type OutlineChange, suggestionOps } from "@model/outline/suggestions";
import { outlineEdit } from "../edits";
import { whenAllSent } from "../season/season-events";

/** One question to the assistant, or one request for a beat. It lasts as long as the draft is open. */
export type Session = {
  readonly "session-id": string;
  readonly question?: string;
  /**
   * Set for a request about one beat. Such a session didn't come from the question's field, so its
   * arrival leaves that field alone.
   */
  readonly "beat-id"?: ParagraphId;
  /** Those that its answer touched; nothing until that has come. */
  readonly beats?: Ids;
  /**
   * Missing both while the answer is awaited and after it has come; isWaiting tells the two apart
   * by the beats.
   */
  readonly status?: ":accepted" | ":rejected" | ":error";
};

/**
 * The topic names the document that was open when the request was sent, which needn't be the one
 * open when the answer comes.
 */
type Answer = { readonly topic?: Topic; readonly message?: string };
/**
 * An id marks the request for a whole outline. Questions have none, and the error handler tells
 * the two kinds apart by that.
 */
type OfRequest = Answer & { readonly "request-id"?: string };
type OfSession = { readonly "session-id": string };
/**
 * The backend event's name and its payload, without the topic, which is added on sending.
 */
type Request = readonly [id: ":ai.outlining/run" | ":ai.outlining.question/run", payload: object];

declare module "../state" {
  interface OutlineState {
    /** The question that is on its way to the service. It stays in its field until then. */
    readonly asking?: RichText | null;
    readonly sessions?: readonly Session[];
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** By their drafts, the requests for an outline whose answer is still wanted. */
    readonly "wanted-outlines"?: Dict<Topic, string>;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":ai.outlining/wanted": () => State["wanted-outlines"];
    ":ai.outlining/running?": () => boolean;
    ":ai.outlining/sessions": () => readonly Session[] | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":ai.outlining/start": null;
    ":ai.outlining/cancel": null;
    ":ai.outlining/send": { readonly request: Request };
    ":ai.outlining/check-line": null;
    ":ai.outlining.backend/running": OfRequest;
    ":ai.outlining.backend/done": OfRequest & { readonly changes: readonly OutlineChange[] };
    ":ai.outlining.backend/error": OfRequest;
    ":ai.outlining/insert-draft": { readonly changes: readonly OutlineChange[] };
    ":ai.outlining.question/run": null;
    ":ai.outlining/suggest-for-beat": { readonly "beat-id": ParagraphId };
    ":ai.outlining.session/running": Answer & Session;
    ":ai.outlining.session.backend/changes": Answer &
      Session & { readonly changes: readonly OutlineChange[] };
    ":ai.outlining.session.backend/done": Answer & OfSession;
    ":ai.outlining.session.backend/error": Answer & OfSession;
    ":ai.outlining.session/accept-beat": { readonly "beat-id": ParagraphId };
    ":ai.outlining.session/reject-beat": { readonly "beat-id": ParagraphId };
    ":ai.outlining.session/accept": OfSession;
    ":ai.outlining.session/reject": OfSession;
  }
}

export const promptFlag = ":board/ai-outline-prompt?";
/**
 * Names the question's field for the commands that reset or blur it, so the panel has to give its
 * field this same id.
 */
export const QUESTION_ID = "outlining-question";
/**
 * Serves both as the text shown in the form and as the fallback on starting, so an untouched field
 * sends what it shows.
 */
export const FIRST_LENGTH = "an essay of 5000 words";

/** The next document is about something else. */
export const outlineFields = (draftId: string) =>
  ({ idea: `:ai-outline-idea/${draftId}`, length: `:ai-outline-length/${draftId}` }) as const;

const askingPath = [":edit", ":outline", ":asking"] as const;
const sessionsPath = [":edit", ":outline", ":sessions"];

/**
 * The request id whose answer still counts for a draft, or undefined if there is no topic or
 * nothing is awaited. Starting, finishing and failing all go by this one value.
 */
const wantedOutline = (state: State, topic = state.topic): string | undefined =>
  topic && lookup(state["wanted-outlines"], topic);

pathQueries({ ":ai.outlining/wanted": [":wanted-outlines"], ":ai.outlining/sessions": sessionsPath });
// Looks at the open topic's entry alone, so an outline awaited for another draft doesn't make this
// one look busy.
query(":ai.outlining/running?", () => ({
  inputs: [question(":ai.outlining/wanted"), question(":topic")],
  derive: (wanted: State["wanted-outlines"], topic: Topic | undefined) =>
    Boolean(topic && lookup(wanted, topic)),
}));

const sessionsOf = (state: State) => state.edit?.outline?.sessions ?? [];
/**
 * Takes one draft's entry out of the map and leaves the requests of other drafts waiting.
 */
const unwanted = (topic: Topic) => ({ p: [":wanted-outlines"], unset: topic });

/**
 * Builds the complete list from the given state and sets it in one op. Sessions that don't match
 * stay the same objects, and with no match the list keeps its contents.
 */
const changeSessions = (
  state: State,
  which: (session: Session) => boolean,
  change: Partial<Session>,
): Effects => ({
  "apply-ops": [
    {
      p: sessionsPath,
      set: sessionsOf(state).map((session) => (which(session) ? { ...session, ...change } : session)),
    },
  ],
});

const changeSession = (state: State, id: string, change: Partial<Session>) =>
  changeSessions(state, (session) => session["session-id"] === id, change);

const addSession = (session: Session): Effects => ({
  "apply-ops": [{ p: sessionsPath, "append-v": [session] }],
});

const aiError = ({ text }: HandlerContext, message?: string): Effects => ({
  dispatch: [event(":notifications/show", { kind: ":error", title: text("ai/error", "AI error"), message })],
});

/** A late answer must not land in the next draft. */
const forOpenDraft =
  <Payload extends Answer>(handler: (context: HandlerContext, payload: Payload) => Effects | undefined) =>
  (context: HandlerContext, payload: Payload) =>
    equal(payload.topic, context.state.topic) ? handler(context, payload) : undefined;

/**
 * Gives empty rich text for a setting that is missing or holds something else, so callers can read
 * its text without a check.
 */
function typed(state: State, setting: Keyword): RichText {
  const value = uiSetting(state, setting);
  return isRichText(value) ? value : emptyRichText;
}

/**
 * Sends a request once earlier work is sent, or fails it at once without a connection. Both
 * failures use the error event that the service would send, so one handler tidies up. That handler
 * compares ids, so a caller with a request id must store it in the same effects.
 */
function ask(context: HandlerContext, request: Request, requestId?: string): Effects {
  // The id is undefined for a question, which leads the error handler to clear the asking state
  // instead of a wanted outline.
  const failed = event(":ai.outlining.backend/error", {
    topic: context.state.topic,
    "request-id": requestId,
  });
  const send = whenAllSent(context, event(":ai.outlining/send", { request }), failed);
  return { dispatch: [isChannelConnected(context.state) ? send : failed] };
}

// The topic is read when this event is handled and spread last, so it wins over a topic in the
// payload.
handle(":ai.outlining/send", ({ state }, { request: [id, payload] }) => ({
  backend: [[id, { ...payload, topic: state.topic }]],
}));

// Stores a fresh id as the wanted one and sends it with the idea and length. The settings are only
// read, so after a failure the writer finds the idea still in its field.
handle(":ai.outlining/start", (context) => {
  const { state, text, newId } = context;
  // One outline at a time for a draft: a second start would replace the id and cause the first
  // answer to be dropped.
  if (!state.topic || wantedOutline(state)) return;
  const fields = outlineFields(state.edit?.draft?.id ?? "");
  const idea = typed(state, fields.idea);
  // Trimmed for the test alone: an idea of mere spaces gets the warning, while a real one is sent
  // as typed.
  if (!idea.t.trim()) {
    const message = text("ai.outlining/needs-idea", "Idea can't be empty");
    return { dispatch: [event(":notifications/show", { kind: ":warn", "disappear-after": 3000, message })] };
  }
  const length = uiSetting(state, fields.length) ?? FIRST_LENGTH;
  const id = newId();
  return {
    "apply-ops": [setAt([":wanted-outlines", state.topic], id)],
    ...ask(context, [":ai.outlining/run", { "idea-rt": idea, length, "request-id": id }], id),
  };
});

const closePrompt = event(":ui/toggle-off", { flag: promptFlag });

// Forgets the wanted id and sends nothing to the service. An answer may still come, but then finds
// no id that equals its own. Without a topic this just closes the prompt.
handle(":ai.outlining/cancel", ({ state: { topic } }) => ({
  "apply-ops": topic ? [unwanted(topic)] : [],
  "dispatch-after": [closePrompt],
}));

// The window has waited since it asked, and may have cancelled by now.
handle(":ai.outlining.backend/running", () => {});

// Lets in the answer whose id is the wanted one for its own topic, open or not. If "b" is wanted,
// an answer for "a" changes nothing.
handle(":ai.outlining.backend/done", ({ state }, { topic, "request-id": id, changes }) => {
  if (!topic || !id || wantedOutline(state, topic) !== id) return;
  const then = event(":ai.outlining/insert-draft", { changes });
  // The id goes before the insertion starts, so the same answer coming twice is inserted once.
  // Inserting is a separate event because it works on the state of the open document, and the
  // topic is handed on with it.
  return { "apply-ops": [unwanted(topic)], dispatch: [event(":transition/answer", { topic, then })] };
});

// Turns the changes into final text rather than suggestions to decide on, so no session is made
// for them. If no ops come of them, the prompt stays open beside the error, and the writer can try
// again.
handle(":ai.outlining/insert-draft", (context, { changes }) => {
  const { state, text } = context;
  const how = { actName: text("board/new-act", "New Act"), isFinal: true };
  const drafted = suggestionOps(state, changes, how);
  if (!drafted) return aiError(context);
  return { "document-ops": drafted.ops.map(asImported), "dispatch-after": [closePrompt] };
});

// Handles failures of both kinds. With an id it is about an outline, without one about a question.
handle(":ai.outlining.backend/error", (context, { topic, "request-id": id, message }) => {
  const { state } = context;
  // An outline that was cancelled or asked for anew fails silently, since nobody waits for that
  // request any more.
  if (!topic || (id && wantedOutline(state, topic) !== id)) return;
  // Matters for questions alone. A failed outline is cleared and reported even when another draft
  // is open, as its entry is kept by topic; a question's asking state belongs to the open draft,
  // so a failure from elsewhere is ignored.
  const isHere = equal(topic, state.topic);
  return {
    "apply-ops": id ? [unwanted(topic)] : isHere ? [setAt(askingPath, null)] : [],
    ...(id || isHere ? aiError(context, message) : {}),
  };
});

// Keeps the question as it was asked but leaves the field filled. The asking state blocks further
// runs until the session is running, the request fails or the connection is lost.
handle(":ai.outlining.question/run", (context) => {
  if (context.state.edit?.outline?.asking) return;
  const question = typed(context.state, ":ai-outlining-question");
  return {
    "apply-ops": [setAt(askingPath, question)],
    ...ask(context, [":ai.outlining.question/run", { "question-rt": question }]),
  };
});

// Uses the same backend event as a question, with a beat id in place of the text. It neither reads
// nor sets the asking state, so it can go out while a question is on its way.
handle(":ai.outlining/suggest-for-beat", (context, of) => ({
  ...ask(context, [":ai.outlining.question/run", of]),
  "dispatch-after": [event(":sidebar-right/open", { tab: ":suggestions", "pin?": true })],
}));

/**
 * Both the stored setting and the editor in the field are given the empty text; changing one of
 * them would leave the two at odds.
 */
const emptyQuestion: Effects = {
  "dispatch-after": [event(":ui/set-value", { setting: ":ai-outlining-question", value: emptyRichText })],
  "send-commands": [{ "paragraph-id": QUESTION_ID, command: command(":quill/reset", emptyRichText) }],
};

handle(
  ":ai.outlining.session/running",
  forOpenDraft(({ state }, { topic: _topic, ...session }) => {
    // The topic was taken out above, as it served to find the draft and is no part of a session.
    const added = addSession(session);
    // A question may be on its way at the same time, so its asking state and field must stay as
    // they are.
    if (session["beat-id"]) return added;
    // What the writer has begun meanwhile stays.
    const isSent = equal(state.edit?.outline?.asking, typed(state, ":ai-outlining-question"));
    // The asking ends in either case, but the field is emptied only if it still holds what was
    // asked: after "Shorter?" was sent, a field that now reads "Shorter? Or longer?" is kept. The
    // effects are merged because a spread would let the second "apply-ops" replace the first and
    // lose the session.
    return mergeEffects(added, { "apply-ops": [setAt(askingPath, null)] }, isSent ? emptyQuestion : {});
  }),
);

/**
 * Marks the session and tells the writer. If the session isn't in the list, the notification is
 * all that shows.
 */
const fail = (context: HandlerContext, id: string, message?: string): Effects =>
  mergeEffects(changeSession(context.state, id, { status: ":error" }), aiError(context, message));

// Puts the answer into the document as suggestions and notes on its session which beats they
// touched, which is what accepting or rejecting the session later works from.
handle(":ai.outlining.session.backend/changes", (context, { topic, changes, ...session }) => {
  const { state, text, event: then } = context;
  // The ops are worked out from the document's text. Where that isn't there, the event in hand is
  // passed on with its topic and nothing is changed in this pass.
  if (topic && !isTextThere(state, topic))
    return { dispatch: [event(":transition/answer", { topic, then })] };
  const id = session["session-id"];
  const suggested = suggestionOps(state, changes, { actName: text("board/new-act", "New Act") });
  if (!suggested) return fail(context, id);
  // Even an empty list ends the waiting, since the tests elsewhere ask whether there are beats at
  // all, not how many.
  const answer = { beats: suggested["beat-ids"] };
  // The questions have gone with a draft that was left meanwhile.
  const isListed = sessionsOf(state).some((each) => each["session-id"] === id);
  // A session that is gone is added again together with its answer. Without it the suggestions
  // would stand in the document with no row from which to accept or reject them together.
  return {
    "document-ops": suggested.ops.map(asImported),
    ...(isListed ? changeSession(state, id, answer) : addSession({ ...session, ...answer })),
  };
});

// Its changes came before. Where they were refused, it must not go on waiting for them.
handle(
  ":ai.outlining.session.backend/done",
  forOpenDraft(({ state }, { "session-id": id }) =>
    changeSessions(state, (session) => session["session-id"] === id && !session.beats, { status: ":error" }),
  ),
);

// With another draft open there is no row to mark, so the message alone is shown.
handle(":ai.outlining.session.backend/error", (context, { topic, "session-id": id, message }) =>
  equal(topic, context.state.topic) ? fail(context, id, message) : aiError(context, message),
);

/**
 * Both tests are needed: a failed session may have no beats, and one that was answered may have no
 * status yet.
 */
const isWaiting = (session: Session): boolean => !session.beats && !session.status;

// Ends the waiting when the connection is lost, since an awaited answer would otherwise keep its
// loading sign and block the next request.
handle(":ai.outlining/check-line", (context) => {
  const { state } = context;
  // The watcher below reports changes in both directions; a connection that has come back needs
  // nothing done.
  if (isChannelConnected(state)) return;
  const wanted = state["wanted-outlines"];
  // With nothing awaited the loss passes without an error message from here.
  const runs = !isEmptyMap(wanted) || state.edit?.outline?.asking || sessionsOf(state).some(isWaiting);
  if (!runs) return;
  // Drops the wanted outlines of every draft, so an answer that still arrives is refused. Sessions
  // that already have beats or a status are left alone. However many requests were waiting, one
  // message is shown.
  return mergeEffects(
    { "apply-ops": [setAt([":wanted-outlines"], undefined), setAt(askingPath, null)] },
    changeSessions(state, isWaiting, { status: ":error" }),
    aiError(context),
  );
});

afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":ai.outlining/check-line"));

/** The question's field has an undo of its own, which would keep the decision from being undone. */
const leaveQuestion: Effects = {
  "send-commands": [{ "paragraph-id": QUESTION_ID, command: command(":quill/blur") }],
};

/**
 * Accepts or rejects the pending changes of the given beats as one edit, whether they are one beat
 * or a whole session, and takes the focus out of the question's field.
 */
const decide = ({ state, now }: HandlerContext, ids: Ids, accepts: boolean): Effects =>
  mergeEffects(outlineEdit(state, decisionOps(state, ids, accepts, new Date(now))), leaveQuestion);

// Deciding on one beat sets no status on its session, as other beats of it may still be open.
handle(":ai.outlining.session/accept-beat", (context, { "beat-id": id }) => decide(context, [id], true));
handle(":ai.outlining.session/reject-beat", (context, { "beat-id": id }) => decide(context, [id], false));

// Registers the two handlers for whole sessions. They differ in the status they store, and the
// same value tells decide whether to accept.
for (const [id, status] of [
  [":ai.outlining.session/accept", ":accepted"],
  [":ai.outlining.session/reject", ":rejected"],
] as const) {
  handle(id, (context, { "session-id": sessionId }) => {
    // Takes the ids the answer touched, including those decided singly before. An unknown session
    // gives an empty list, and the status change then finds nothing to mark either.
    const beats =
      sessionsOf(context.state).find((session) => session["session-id"] === sessionId)?.beats ?? [];
    return mergeEffects(
      decide(context, beats, status === ":accepted"),
      changeSession(context.state, sessionId, { status }),
    );
  });
}
