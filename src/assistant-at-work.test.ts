// Whatever a model does with a request, the writer's words stand, or one undo brings them back. All that can be done
// is done, and what isn't is named.
import { setTimeout as pause } from "node:timers/promises";
import { type AppEvent, event } from "@client/core/loop/events";
import { oneWriter, storedDraft, TestBrowser } from "@client/sync/test-window";
import { outlineFields } from "@features/outline/suggestions/suggestion-events";
import { getIn, type Keyword, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type HoldsDocument, mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { newNoteOps } from "@model/notes/note-ops";
import { type Scripted, testModel } from "@service/ai/test-model";
import { newScript, signedUp, testService, thenOf } from "@service/test-client";
import { afterAll, expect, onTestFinished, test } from "vitest";
import "./features";
import "./late";

/** Gets what the model would say if all went well, and whether that is about the murder. */
type Behaviour = (good: string, isAboutMurder: boolean) => Scripted | Promise<Scripted>;

let behaviour: Behaviour;

function goodAnswer(system: string, said: string): string {
  if (system.includes("first draft")) return "New draft.\nIts end.";
  if (system.includes("outline of a"))
    return JSON.stringify({ beats: [{ text: "Flood", synopsis: "", level: 1 }] });
  if (system.includes("schedule")) return "In short:\nSomebody dies.";
  if (system.includes("production"))
    return JSON.stringify({ elements: ["dog", "lamp"].map((words) => ({ category: "Props", words })) });
  if (system.includes("mentors")) return "murder |||| Whose?\n=====\nbarks |||| Loudly?";
  if (system.includes("research")) return "Summary.\nIts end.";
  return said.replace("Their", "There");
}

const model = await testModel(({ messages }) => {
  const [system = "", ...said] = messages.map(({ content }) => content);
  if (system.includes("Choose the kind")) return '{"kind": "comments"}';
  if (system.includes("Find the sections")) return '{"sections": []}';
  return behaviour(goodAnswer(system, said.at(-1)!), said.join().includes("murder"));
});
const { service } = await oneWriter(testService({ model: model.settings }));
afterAll(async () => {
  await service.close();
  model.close();
});

const lines: readonly (readonly [Keyword, string])[] = [
  [":scene", "INT. HALL - DAY"],
  [":action", "Their is a dog. It barks."],
  [":scene", "EXT. PIER - NIGHT"],
  [":action", "Their was a murder."],
  [":scene", "INT. SHED - NIGHT"],
  [":action", "Their is a lamp."],
];

const textsOf = ({ document }: HoldsDocument): string[] =>
  [...values(document?.paragraphs)]
    // The assistant's tasks say in their info why they failed.
    .flatMap((each): unknown[] => [each?.title?.t, each?.content?.t, each?.info, getIn(each, [":synopsis"])])
    .filter((text): text is string => typeof text === "string" && text !== "");

/** Who has several windows open is told of edits in all of them, so each work has a writer of its own. */
async function open(name: string) {
  const client = await signedUp(service, name.replace(" ", "-"));
  await client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  await client.connected();
  const project = thenOf(await client.mutate(":projects/create", { name: "Tides" }))["project-id"];
  const { draft } = await newScript(client, { "project-id": project });
  client.send(":breakdown-mode/create-production-tags", { topic: [":drafts", draft] });
  await client.next(":breakdown-mode/production-tags-created");
  const window = await (await TestBrowser.of(client)).open(draft, { run: ["dispatch-after"] });
  onTestFinished(() => {
    window.crash();
    client.close();
  });
  const paragraphs = lines.map(([kind, t]) => newParagraph(kind, { content: { t } }));
  const murder = { ...paragraphs[2]!, synopsis: "My synopsis." };
  paragraphs[2] = murder;
  const body = (...texts: string[]) => texts.map((t) => newParagraph(":general", { content: { t } }));
  const facts = newNoteOps({ title: { t: "Facts" } }, body("A murder."));
  const drafted = newNoteOps(
    { title: { t: "Drafted" }, "note-type": ":ai-draft", "parent-note-id": facts.note.id },
    body("Old draft.", "My own."),
  );
  window.write(
    [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": null, paragraphs }],
    ...facts.ops,
    ...drafted.ops,
  );
  await window.settled();
  const before = textsOf(window.state);
  return { client, window, draft, facts: facts.note.id, drafted: drafted.note.id, murder: murder.id, before };
}

type Opened = Awaited<ReturnType<typeof open>>;

const gone = ({ window, before }: Opened): string[] => {
  const now = textsOf(window.state);
  return before.filter((text) => !now.includes(text));
};

/** What has come, in the draft, in the copy with its edits and as comments; "-" and what has gone; what was told. */
async function outcome(opened: Opened): Promise<string> {
  const { client, window, draft, before } = opened;
  const edits = window.app.events().findLast(([id]) => id === ":ai.edits/finished")?.[1];
  const copy = getIn(edits, [":draft-id"]);
  const drafts = await Promise.all(
    (copy ? [draft, String(copy)] : [draft]).map((id) => storedDraft(client, id)),
  );
  const found = await client.ask(
    [":comments/for-draft", { "draft-id": draft }],
    [":comments/for-draft", draft],
  );
  // Safe: the service answers so.
  const comments = (found["comments"] ?? []) as { content: { t: string } }[];
  const come = [...drafts.flatMap(textsOf), ...comments.map(({ content }) => content.t)].filter(
    (text) => !before.includes(text),
  );
  const told = window.notices.filter((notice) => notice !== "New comment");
  return [
    ...come.sort(),
    ...gone(opened)
      .map((text) => `- ${text}`)
      .sort(),
    ...told,
  ].join(" | ");
}

const setValue = (setting: string, t: string) => event(":ui/set-value", { setting, value: { t } } as never);

const prompt = (id: ParagraphId, key: ":first-draft" | ":summarize") =>
  event(":notes/run-prompt", { "note-id": id, "prompt-key": key });

/** How a writer begins each. */
const works = {
  "first draft": ({ facts }) => [prompt(facts, ":first-draft")],
  "its changes": ({ drafted }) => [
    event(":research/next-question", { "note-id": drafted, question: "Shorter" }),
  ],
  outline: ({ draft }) => [setValue(outlineFields(draft).idea, "A murder"), event(":ai.outlining/start")],
  edits: () => [event(":ai.edits/start", { mode: ":ai.edits.mode/branch" })],
  tagging: () => [event(":breakdown-mode/ai-tag-script")],
  synopsis: ({ murder }) => [
    event(":page/top-scene", { "scene-id": murder }),
    event(":breakdown-mode/analyze"),
    event(":breakdown-mode/ai-synopsis"),
  ],
  feedback: () => [setValue(":tasks/command", "Comment on it"), event(":ai.tasks/send-command")],
  summary: ({ facts }) => [prompt(facts, ":summarize")],
} satisfies Record<string, (opened: Opened) => readonly AppEvent[]>;

type Work = keyof typeof works;

type Outcomes = Readonly<Record<Work, string>>;

const whole: Outcomes = {
  "first draft": "First draft: Facts | Its end. | New draft. | First draft done!",
  "its changes": "Its end. | New draft. | - My own. | - Old draft.",
  outline: "Flood",
  edits: "There is a dog. It barks. | There is a lamp. | There was a murder. | 3 paragraphs edited.",
  tagging: "Hall | Pier | Shed | dog | lamp",
  synopsis: "Somebody dies. | - My synopsis.",
  feedback: "I wrote 2 comments. | Loudly? | Whose?",
  summary: "Its end. | Summary.",
};

/** What belongs to the murder is missing. */
const without = (reason: string): Outcomes => ({
  "first draft": `First draft: Facts | ${reason}`,
  "its changes": reason,
  outline: reason,
  edits:
    "There is a dog. It barks. | There is a lamp. | 2 paragraphs edited. 1 paragraph could not be edited.",
  tagging:
    "Hall | Pier | Shed | dog | lamp | The AI model could not read 1 scene. Only sets, speaking cast and mentions of known elements were tagged there.",
  synopsis: reason,
  feedback: reason,
  summary: reason,
});

const question = "Which part would you like me to change?";
const cut = "The AI model's answer was cut off.";

function busyFor(seconds: number): Behaviour {
  const end = Date.now() + seconds * 1000;
  return (good) => (Date.now() < end ? { busyFor: 2 } : good);
}

async function begin(work: Work): Promise<Opened> {
  const opened = await open(work);
  for (const step of works[work](opened)) opened.window.app.dispatch(step);
  return opened;
}

test.each<[string, () => Behaviour, Outcomes]>([
  ["writes slowly", () => (good) => ({ slow: good, pauseMs: 100 }), whole],
  ["is busy for some seconds", () => busyFor(4), whole],
  [
    "refuses what is about a murder",
    () => (good, isAboutMurder) => (isAboutMurder ? 400 : good),
    without("The AI model refused the request."),
  ],
  [
    "breaks off there",
    () => (good, isAboutMurder) => (isAboutMurder ? { cut: good.slice(0, -4) } : good),
    {
      ...without(cut),
      // It can only be discarded.
      "first draft": `First draft: Facts | New draft. | ${cut}`,
      feedback: `I wrote 1 comment. | ${cut} | Whose?`,
      summary: `Its | Summary. | ${cut} | ${cut}`,
    },
  ],
  [
    "asks back there",
    () => (good, isAboutMurder) => (isAboutMurder ? question : good),
    {
      ...without("The AI model's answer could not be used."),
      "first draft": `First draft: Facts | ${question} | First draft done!`,
      "its changes": `${question} | - My own. | - Old draft.`,
      synopsis: `${question} | - My synopsis.`,
      feedback: `This feedback quotes nothing that stands in the text:\n${question}`,
      summary: question,
    },
  ],
])("a model that %s", async (_, behave, expected) => {
  behaviour = behave();
  // Safe: the table has no other keys.
  const begun = await Promise.all(
    (Object.keys(works) as Work[]).map(async (work) => [work, await begin(work)] as const),
  );
  const outcomes = async () =>
    Object.fromEntries(await Promise.all(begun.map(async ([work, opened]) => [work, await outcome(opened)])));
  await expect.poll(outcomes, { interval: 200 }).toEqual(expected);
  for (const [, opened] of begun) {
    if (gone(opened).length > 0) opened.window.app.dispatch(event(":undo"));
    expect(gone(opened)).toEqual([]);
  }
});

const closeWindow = ({ window }: Opened) => window.crash();

async function archiveCopy({ client, window }: Opened): Promise<void> {
  const copy = () =>
    getIn(window.app.events().find(([id]) => id === ":ai.edits/progress")?.[1], [":draft-id"]);
  await window.until(copy);
  await client.mutate(":drafts/toggle-archived", { "draft-id": copy() });
}

test.each<[Work, string, (opened: Opened) => unknown, string]>([
  ["first draft", "goes on without its window", closeWindow, "First draft: Facts | Its end. | New draft."],
  ["its changes", "come beside the old draft without their window", closeWindow, "Its end. | New draft."],
  ["summary", "goes on without its window", closeWindow, "Its end. | Summary."],
  ["tagging", "ends with its window", closeWindow, "Hall | dog"],
  [
    "outline",
    "doesn't come once it is cancelled",
    ({ window }) => window.app.dispatch(event(":ai.outlining/cancel")),
    "",
  ],
  [
    "feedback",
    "writes no comment once it is stopped",
    ({ window }) => window.app.dispatch(event(":ai.tasks/stop")),
    "Stopped.",
  ],
  ["edits", "end with their copy", archiveCopy, ""],
])("%s %s", async (work, _, giveUp, expected) => {
  let answerLate = () => {};
  const isAsked = new Promise<void>((asked) => {
    behaviour = (good, isAboutMurder) =>
      isAboutMurder
        ? new Promise((resolve) => {
            answerLate = () => resolve(good);
            asked();
          })
        : good;
  });
  const opened = await begin(work);
  await isAsked;
  await giveUp(opened);
  await pause(500);
  answerLate();
  await pause(500);
  await expect.poll(() => outcome(opened)).toBe(expected);
});
