/*
 * Answers the requests that put a question to the AI model: research in a note, the first draft of
 * a section, and a title for a note. The first two come as messages through serveQuestion, which
 * reports the end of the work in a message of its own, while the answer itself is written into the
 * document as it arrives. Both run the model through runFor and hand its text to an answer writer.
 * The title is an ordinary action that returns its result. Document state read before a model call
 * may be old afterwards, so later writes work on the state they are given.
 */
import type { Message } from "@model/ai/chat";
import { withoutFrame } from "@model/ai/edited-text";
import { isRecord, type Keyword } from "@model/data";
import { isRichText } from "@model/document/field-shapes";
import { newParagraph } from "@model/document/new-paragraph";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { conversationOf } from "@model/notes/conversation";
import { appendOps, bodyOf, firstDraftInfo, isEmptyLine, newNoteOps, noteById } from "@model/notes/note-ops";
import { citationBlock, findPassage } from "@model/notes/quotations";
import type { Account } from "@service/accounts/records";
import { type Model, ModelFailure } from "@service/ai/model";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import {
  beginFilling,
  draftInfoOps,
  endFilling,
  failFilling,
  isBeingFilled,
} from "@service/notes/unfinished";
import { type Author, authorIn, headOf, mayWriteIn, write } from "@service/notes/writing";
import { spelledOut } from "@service/outline/prompts";
import { serveAction, serveMessage, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  Refusal,
  refused,
  requiredText,
  requiredUuid,
} from "@service/requests/request-checks";
import { answerWriter, proseOf } from "./answer-writer";
import {
  BRAIN_DUMP,
  factText,
  firstDraftBrief,
  firstDraftSystem,
  fitted,
  RESEARCH_SYSTEM,
  sourceExcerpt,
  TITLE_SYSTEM,
} from "./prompts";

const LONGEST_QUESTION = 50_000;
const EXCERPTS = "This document is too long for the AI model, which has read only parts of it.";
const promptKeys: ReadonlySet<unknown> = new Set([":brain-dump", ":summarize", ":key-findings", ":quotes"]);

type Asking = { readonly author: Author; readonly account: Account; readonly fields: Fields };

/** The writer's words, and what their references point to. */
function questionOf({ author, fields }: Asking, room: number): { words: string; withMaterial: string } {
  const typed = optionalText(fields, "question", LONGEST_QUESTION);
  // Safe: the shape is that of a rich text.
  const rich = isRichText(fields["question-rt"]) ? (fields["question-rt"] as RichText) : undefined;
  // The rich text comes in a field of its own, so it counts only when its text equals the typed
  // question, which was read with the length limit. Otherwise the plain words are used, without
  // references.
  return spelledOut(headOf(author), rich?.t === typed ? rich : { t: typed }, room);
}

const isMessage = (value: unknown): value is Message =>
  isRecord(value) &&
  (value["role"] === "user" || value["role"] === "assistant") &&
  typeof value["content"] === "string";

const runFor = <Value>(
  { author, account }: Asking,
  noteId: ParagraphId,
  work: (model: Model, signal: AbortSignal) => Promise<Value>,
) => author.service.ai.run({ account, isWanted: () => mayWriteIn(author, noteId) }, work);

/** A model may misquote, so only passages that stand in the source become citations. */
function writeQuotes(
  author: Author,
  noteId: ParagraphId,
  source: Paragraph,
  answer: string,
  lead: readonly Paragraph[],
): void {
  // The passages are looked up in the source as it stands at the time of writing, which may differ
  // from what the model has read.
  write(author, (state) => {
    const text = bodyOf(state, source.id);
    // Takes off a list sign or number and the quotation marks around a line: both - "Salt is dear"
    // and 2) “Salt is dear” become Salt is dear. Equal lines then count once.
    const lines = answer
      .split("\n")
      .map((line) => line.replace(/^\s*(?:[-*>]|\d+[.)])?\s*["“]?|["”]\s*$/g, ""));
    const quotations = [...new Set(lines)]
      .flatMap((line) => findPassage(text, line) ?? [])
      .map((passage) => [passage]);
    // Thrown before any operations are returned, so an answer without a single true quotation adds
    // nothing to the note, not even the warning.
    if (quotations.length === 0) throw new ModelFailure("unusable");
    const block = citationBlock(source, quotations, ":quotes");
    return appendOps(state, noteId, { ...block, paragraphs: [...lead, ...block.paragraphs] });
  });
}

async function answerQuestion(asking: Asking): Promise<undefined> {
  const { author, fields } = asking;
  const note = noteById(headOf(author), requiredUuid(fields, "note-id"));
  if (!note) throw notFound();
  // An unknown key is dropped, and the request is then treated as a question that the writer
  // typed.
  const promptKey = promptKeys.has(fields["prompt-key"]) ? fields["prompt-key"] : undefined;
  await runFor(asking, note.id, async (model, signal) => {
    const state = headOf(author);
    // Of 100,000 characters 90,000 are used: up to 54,000 for the document and a limit of 27,000
    // for the question's material, which leaves about 9,000 for the conversation.
    const room = model.contextCharacters * 0.9;
    const source = noteById(state, note.source?.["content-id"]);
    const { words, withMaterial } = questionOf(asking, room * 0.3);
    const read = source && sourceExcerpt(bodyOf(state, source.id), room * 0.6);
    const excerpt = read ? `The document:\n${read.text}\n\n` : "";
    const warning = read?.isCut
      ? [newParagraph(":general", { content: { t: EXCERPTS }, "ai-answer?": true })]
      : [];
    // A context sent along wins, even an empty one. Without it, a note with a source starts
    // afresh, and any other note gives its own conversation.
    const given = Array.isArray(fields["context"]) ? fields["context"].filter(isMessage) : undefined;
    const context = given ?? (source ? [] : conversationOf(state, note));
    // Stands last among the messages, and fitted keeps the newest, so earlier conversation is
    // given up before the question is.
    const question: Message = { role: "user", content: excerpt + (withMaterial || BRAIN_DUMP) };
    const request = {
      use: "research",
      system: RESEARCH_SYSTEM,
      messages: fitted([...context, question], room),
      signal,
    } as const;
    // Quotations have to be compared with the source first, so nothing is written while the answer
    // is still coming.
    if (source && promptKey === ":quotes")
      return writeQuotes(author, note.id, source, await model.ask(request), warning);
    const marks = { "ai-answer?": true, ...(promptKey ? { "prompt-key": promptKey } : {}) };
    // Only paragraphs read from the answer get the marks. A typed question is written above its
    // answer, on one line; a prompt key is recorded in the marks instead.
    const writer = answerWriter(author, note.id, {
      read: (line) => proseOf(line).map((paragraph) => ({ ...paragraph, ...marks })),
      lead: promptKey
        ? warning
        : [newParagraph(":research/question", { content: { t: words.replace(/\s+/g, " ") } }), ...warning],
    });
    try {
      writer.finish(await model.ask({ ...request, onText: writer.onText }));
    } catch (error) {
      // The reason is added below what has come, if there is anything. The error is still thrown
      // on, so that the window is told as well.
      if (error instanceof ModelFailure) writer.breakOff(error.message);
      throw error;
    }
  });
}

const FACTS = /\s*\[facts?:([\d,\s]*)\]/gi;

/**
 * "Salt was dear. [facts: 1, 3, 3, 9]" with three facts gives the sentence without its bracket and
 * the ids of the first and third: repeated numbers count once, and those that match no fact are
 * passed over.
 */
function draftedLine(line: string, facts: readonly Paragraph[]): Paragraph[] {
  const numbers = [...line.matchAll(FACTS)].flatMap(([, list = ""]) => list.match(/\d+/g) ?? []);
  const ids = [...new Set(numbers)].flatMap((number) => facts[Number(number) - 1]?.id ?? []);
  return proseOf(line.replace(FACTS, "")).map((paragraph) => ({ ...paragraph, "fact-ids": ids }));
}

/**
 * Makes the draft's note when it isn't there yet; else the draft is written anew below the old one, as the question
 * asks. The window takes the old one away, so that the writer can undo it.
 */
async function writeFirstDraft(asking: Asking): Promise<object> {
  const { author, fields } = asking;
  const id = requiredUuid(fields, "draft-note-id");
  const state = headOf(author);
  const existing = paragraphById(state, id);
  // An existing draft keeps the parent it was made with, whatever the request names. If that
  // parent is gone, the draft is written without facts.
  const parent = noteById(
    state,
    existing ? existing["parent-note-id"] : optionalId(fields, "parent-note-id"),
  );
  if (existing ? existing["note-type"] !== ":ai-draft" : !parent) throw notFound();
  // Nothing is awaited from here to beginFilling, so no second request can slip in between.
  if (isBeingFilled(author, id)) throw new ModelFailure("busy");
  const beat = paragraphById(state, parent?.["card-id"]);
  // Paragraphs without text are left out before numbering. The brief and draftedLine both use this
  // list, so its order must not change between them.
  const facts = parent ? bodyOf(state, parent.id).filter((paragraph) => factText(state, paragraph)) : [];
  const earlier = bodyOf(state, id).filter((paragraph) => !isEmptyLine(paragraph));
  const note = {
    "force-id": id,
    title: { t: `First draft: ${(beat && nameOfBeat(beat)) || parent?.title?.t || "Untitled"}` },
    "note-type": ":ai-draft",
    "parent-note-id": parent?.id,
    info: { "draft-info": { status: ":loading" } },
  } as const;
  const writer = answerWriter(author, id, { read: (line) => draftedLine(line, facts) });
  let isCut = false;
  // A draft note that holds only empty lines is filled like a new one, without a revision.
  const isChange = earlier.length > 0;
  const changing = { ...firstDraftInfo(existing), status: ":loading", "changing?": isChange } as const;
  beginFilling(author, id, () => (existing ? draftInfoOps(state, id, changing) : newNoteOps(note).ops));
  try {
    await runFor(asking, id, async (model, signal) => {
      const room = model.contextCharacters;
      const texts = facts.map((fact) => factText(state, fact));
      // Replays the old draft as the model's own earlier answer to the brief, followed by what the
      // writer wants changed.
      const revision: Message[] = [
        { role: "assistant", content: earlier.map((paragraph) => factText(state, paragraph)).join("\n") },
        {
          role: "user",
          content: `Write the whole draft again. ${questionOf(asking, room * 0.15).withMaterial}`,
        },
      ];
      const given = firstDraftBrief(beat, texts, room * 0.4);
      isCut = given.isCut;
      const brief: Message = { role: "user", content: given.text };
      const messages = isChange ? [brief, ...revision] : [brief];
      const system = firstDraftSystem(state, room * 0.1);
      writer.finish(await model.ask({ use: "default", system, messages, signal, onText: writer.onText }));
    });
  } catch (error) {
    // A failed revision takes back its new paragraphs, except those the writer has changed, so the
    // old draft stands alone again. For a first attempt no removal is passed on.
    failFilling(author, id, isChange ? writer.removalOps : undefined);
    throw error;
  }
  // Reached only on success, and works on the present state, as the document may have changed
  // during the long call.
  endFilling(author, id, (now) => draftInfoOps(now, id, { status: ":done" }));
  return {
    topic: [":drafts", author.draftId],
    "cut?": isCut,
    replaced: earlier.map(({ id: oldId, content }) => ({ id: oldId, content: { t: content?.t ?? "" } })),
  };
}

/** What the writer may be told of a failure. */
function reasonOf(error: unknown): string | undefined {
  // A cancelled request carries no message. Refusals get the general sentence below but are not
  // logged as errors.
  if (error instanceof ModelFailure) return error.reason === "cancelled" ? undefined : error.message;
  if (!(error instanceof Refusal)) log.error("A research question failed", error);
  return "AI currently unavailable, try again";
}

/** However the work ends, the window hears of it, with the keys by which it knows its request. */
function serveQuestion(
  request: Keyword,
  done: Keyword,
  keys: readonly string[],
  work: (asking: Asking) => Promise<object | undefined>,
) {
  // It brings what stands in the note.
  takesLong(request);
  serveMessage(request, (service, connection, payload) => {
    const fields = fieldsOf(payload);
    const account = signedInAccount(service, connection);
    // Keys that the request lacks are sent back as null, so the reply has the same keys either
    // way.
    const told = Object.fromEntries(keys.map((key) => [key, optionalId(fields, key) ?? null]));
    // Starting inside a promise turns errors thrown at once, such as by authorIn, into the same
    // reply as later ones.
    Promise.resolve()
      .then(() =>
        work({ author: authorIn(service, account.id, draftIdOf(fields["topic"])), account, fields }),
      )
      .then(
        (result) => connection.send(done, { ...told, ...result }),
        (error: unknown) => connection.send(done, { ...told, "error?": true, message: reasonOf(error) }),
      );
  });
}

serveQuestion(":ai.research/question", ":research.backend/done", ["note-id", "prompt-key"], answerQuestion);
serveQuestion(
  ":ai.first-draft/question",
  ":ai.first-draft.backend/done",
  ["draft-note-id", "parent-note-id"],
  writeFirstDraft,
);

serveAction(":research/suggest-title", async ({ ai, account }, params) => {
  // The start of a long question is enough for a title, so no more than 2000 characters are sent.
  const question = requiredText(fieldsOf(params), "question", LONGEST_QUESTION).slice(0, 2000);
  const answer = await ai
    .run({ account }, (model, signal) =>
      model.ask({
        use: "label",
        system: TITLE_SYSTEM,
        messages: [{ role: "user", content: question }],
        signal,
      }),
    )
    .catch((error: unknown) => {
      // Turns a failure of the model into a refusal with its message; other errors pass unchanged.
      throw error instanceof ModelFailure ? refused(error.message) : error;
    });
  const [line = ""] = withoutFrame(answer).split("\n");
  // Models like to decorate a title: # "Salt Roads." becomes Salt Roads. The cut to 80 comes last,
  // so that the decoration doesn't count.
  return { then: { title: line.replace(/^["“#*\s]+|["”*.\s]+$/g, "").slice(0, 80) } };
});
