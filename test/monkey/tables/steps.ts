// Each action done, undone and done again, alone and in chains: the document is exactly as before and after.
import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, type OrderPath } from "@model/document/paragraph";
import { newFootnoteOps, webpageReference } from "@model/notes/footnotes";
import { newNoteOps, notesPath } from "@model/notes/note-ops";
import { randomOf } from "@model/operations/random";
import type { DocumentOperation } from "@model/operations/types";
import { beatsPath, cardPath } from "@model/outline/cards";
import {
  boardDayIds,
  boardPath,
  inboxOrder,
  scheduleBoards,
  scheduleResources,
} from "@model/schedule/document";
import { moveOps } from "@model/schedule/operations/basics";
import { thenOf } from "@service/test-client";
import type { Flavour } from "../../../scripts/flavours.js";
import { button } from "../../gestures";
import { publishedSchedule } from "../../published-schedule";
import { outline, story } from "./outline";
import { difference, type Hands, type Pair, type Plain, textsIn } from "./pair";
import { cast, places, source } from "./places";
import { type Case, isHere } from "./run";
import type { Scene } from "./subjects";

const text = (kind: Keyword, t: string, fields: object = {}) =>
  newParagraph(kind, { content: { t }, ...fields });

/** A draft that has something of everything. */
function everything(flavour: Flavour) {
  const { beats, lines } = story(flavour);
  const noted = text(":general", "High at six.");
  const { note, ops } = newNoteOps({ title: { t: "Tides" }, "card-id": beats[1]!.id }, [noted]);
  const loose = newNoteOps({ title: { t: "Boats" } });
  const footnote = newFootnoteOps([], "About gulls.");
  const marker = [{ start: 3, end: 4, marks: { footnote: footnote.id } }];
  const [mara, ivo] = [{ t: "MARA" }, { t: "IVO" }];
  const more = {
    kestrane: [
      text(":character", "MARA"),
      text(":dialogue", "We sail at dawn."),
      text(":character", "IVO"),
      text(":dialogue", "Never."),
      text(":dual", "Yes.", { character: mara, "right-character": ivo, "right-content": { t: "No." } }),
    ],
    plumetta: [
      text(":list", "Tea"),
      text(":list", "Milk", { "indent-level": 1 }),
      text(":image", "A pier.", { "image-id": "none", "dims-px": [80, 60] }),
      text(":general", "", { content: { t: "See*.", ms: marker } }),
    ],
  }[flavour];
  const cards = ([":outline/character", ":outline/plot", ":outline/location"] as const).map((kind) =>
    newParagraph(kind, { title: { t: "Mara" } }),
  );
  const line = lines.find(({ content }) => content?.t.startsWith("Charlie is"))!.id;
  const alternate = text(":general", "Another version.", { "alt?": true, "parent-id": line });
  return {
    lines: [...lines, ...more],
    ops: [
      [":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }],
      [":insert-paragraphs-after", { path: childOrder(line, ":alts"), paragraphs: [alternate] }],
      ...ops,
      ...loose.ops,
      ...(flavour === "plumetta" ? footnote.ops : []),
      ...cards.map(
        (card): DocumentOperation => [
          ":insert-paragraphs-after",
          { path: cardPath(card), paragraphs: [card] },
        ],
      ),
    ] satisfies DocumentOperation[],
    ids: {
      line,
      heading: lines[4]!.id,
      first: lines[0]!.id,
      more: more.map(({ id }) => id),
      beats: beats.map(({ id }) => id),
      cards: cards.map(({ id }) => id),
      alternate: alternate.id,
      note: note.id,
      noted: noted.id,
      loose: loose.note.id,
      footnote: footnote.id,
    },
  };
}

const CARET = "Charlie ".length;

type Ids = ReturnType<typeof everything>["ids"];
type Sent = readonly [event: Keyword, payload?: object];
type Action<Known = Ids> = {
  readonly name: string;
  readonly flavour?: Flavour;
  /** With the caret in "Charlie ^is written." */
  readonly act: (hands: Hands, ids: Known) => Promise<unknown>;
  /** It waits for a card's field. */
  readonly isOnCard?: boolean;
};

type Writing = {
  readonly name: string;
  readonly flavour?: Flavour;
  readonly act: (hands: Hands) => Promise<unknown>;
  /** Enter leaves the name of an act, and what is typed then belongs into the text. */
  readonly isForLines?: boolean;
};

const keys = (name: string, ...pressed: readonly string[]): Writing => ({
  name,
  act: (hands) => hands.press(...pressed),
});
const sent = <Known = Ids>(
  name: string,
  events: (ids: Known) => readonly Sent[],
  flavour?: Flavour,
): Action<Known> => ({
  name,
  ...(flavour && { flavour }),
  act: async (hands, ids) => {
    for (const [id, payload] of events(ids)) await hands.send(id, payload ?? null);
  },
});

const inOrder = { "order-path": mainOrder };
const beat = ({ beats }: Ids) => ({ "beat-id": beats[2] });
const picture = { "image-id": "harbour", dimensions: [400, 900] };
const portrait = ({ cards }: Ids, id: string) =>
  [":cards/image-uploaded", { "paragraph-id": cards[0], "image-id": id }] as const;

/** What one does in any text. */
export const writing: readonly Writing[] = [
  keys("type", "a", "b"),
  keys("Enter", "Enter"),
  keys("Shift+Enter", "Shift+Enter"),
  keys("Backspace", "Backspace"),
  keys("delete a word", "Control+Delete"),
  keys("join with the line above", "Home", "Backspace"),
  keys("join with the line below", "End", "Delete"),
  keys("join by words", "Home", "Control+Backspace"),
  keys("bold", "Control+Shift+ArrowRight", "Control+b"),
  keys("marks over several lines", "Shift+ArrowDown", "Shift+ArrowDown", "Control+b"),
  keys("type over a selection", "Control+Shift+ArrowRight", "X"),
  keys("cut a word, paste it at the end", "Control+Shift+ArrowRight", "Control+x", "End", "Control+v"),
  keys("delete over several lines", "Shift+ArrowDown", "Shift+ArrowDown", "Delete"),
  keys("type over several lines", "Shift+ArrowDown", "Shift+ArrowDown", "x"),
  keys("cut several lines, paste them", "Shift+ArrowUp", "Shift+ArrowUp", "Control+x", "Control+v"),
  keys("new note by keys", "Control+Alt+n"),
  { ...keys("save as an alternate", "Control+Alt+a"), flavour: "kestrane" },
  {
    ...keys("remove the line, begin it again", "Home", "Shift+End", "Delete", "Backspace", "Enter", "X"),
    isForLines: true,
  },
  keys("cut the whole line, paste it", "Home", "Shift+End", "Control+x", "Control+v"),
  keys("a transition in its place", "Home", "Shift+End", ..."CUT TO:X"),
  keys("a dash before it", "Home", "-", "Space"),
  keys("in quotation marks", "Home", '"', "End", '"'),
];

const actions: readonly Action[] = [
  ...writing,
  keys(
    "cut several lines, paste them further below",
    ...["Shift+ArrowUp", "Shift+ArrowUp", "Control+x", "ArrowDown", "ArrowDown", "End", "Control+v"],
  ),
  ...[1, 3, 4, 5, 6, 7].map((digit) => keys(`kind ${digit}`, `Control+${digit}`)),
  sent("page break", ({ line }) => [[":paragraphs/page-break", { "paragraph-id": line }]]),
  {
    name: "replace all",
    act: async (hands) => {
      const { page } = hands;
      await hands.send(":search/open", { term: "is" });
      await hands.send(":ui/toggle-on", { flag: ":search/replace" });
      await page.locator("#replace-input").fill("isn't");
      await button(page, "Replace All").click();
      await hands.press("Escape");
    },
  },
  sent("new alternate", ({ line }) => [[":alts/create", { "paragraph-id": line }]]),
  sent("alternate to the page", ({ line, alternate }) => [
    [":alts/switch-into-document", { "paragraph-id": line, "alt-id": alternate }],
  ]),
  sent("remove the alternate", ({ line, alternate }) => [
    [":alts/remove", { "paragraph-id": alternate, "parent-id": line }],
  ]),
  sent("stash a line", ({ line }) => [
    [":selection/select-paragraphs", { ...inOrder, "anchor-id": line, "focus-id": line }],
    [":stash/selection"],
  ]),
  sent("make dual", ({ more }) => [[":dual/create", { ...inOrder, "paragraph-id": more[0] }]], "kestrane"),
  sent("break dual", ({ more }) => [[":dual/break", { ...inOrder, "paragraph-id": more[4] }]], "kestrane"),
  sent("omit a scene", ({ first }) => [[":scenes/omit", { ...inOrder, "paragraph-id": first }]], "kestrane"),
  sent(
    "omit the own scene",
    ({ heading }) => [[":scenes/omit", { ...inOrder, "paragraph-id": heading }]],
    "kestrane",
  ),
  sent("number scenes", () => [[":scenes/assign-numbers"]], "kestrane"),
  {
    name: "begin a planned scene's heading again",
    act: async (hands, { heading }) => {
      await hands.send(":scenes/set-synopsis", { "scene-id": heading, synopsis: "They row." });
      await hands.select({ id: heading, order: mainOrder }, 0);
      await hands.press("Shift+End", "Delete", "Backspace", "Enter", "X", "Control+1");
    },
  },
  {
    name: "cut a planned scene's heading, paste it further below",
    act: async (hands, { heading }) => {
      await hands.select({ id: heading, order: mainOrder }, 0);
      await hands.press("Shift+End", "Control+x", "ArrowDown", "End", "Enter", "Control+v");
    },
  },
  sent("number dialogue", () => [[":scenes/add-dialog-numbers"]], "kestrane"),
  sent("lock pages", () => [[":production/lock-pages"]], "kestrane"),
  sent(
    "lock pages, unlock them",
    () => [[":production/lock-pages"], [":production/unlock-pages"]],
    "kestrane",
  ),
  {
    name: "lock pages, write over the end of one, unlock them",
    flavour: "kestrane",
    act: async (hands, { line }) => {
      await hands.send(":paragraphs/page-break", { "paragraph-id": line });
      await hands.send(":production/lock-pages");
      await hands.press("Enter", "a", "Shift+ArrowUp", "Shift+ArrowUp", "Shift+ArrowUp", "x");
      await hands.send(":production/unlock-pages");
    },
  },
  ...(["line", "last line"] as const).map((where) =>
    sent(
      `picture after a ${where}`,
      ({ line, more }) => [
        [
          ":image/uploaded",
          { ...inOrder, ...picture, "after-paragraph-id": where === "line" ? line : more.at(-1) },
        ],
      ],
      "plumetta",
    ),
  ),
  sent("picture into a note", ({ note, noted }) => [
    [":image/uploaded", { ...picture, "order-path": childOrder(note), "after-paragraph-id": noted }],
  ]),
  sent(
    "another picture of another size",
    ({ more }) => [
      [":image/uploaded", { ...inOrder, ...picture, "after-paragraph-id": more[2], "replace?": true }],
    ],
    "plumetta",
  ),
  sent(
    "remove a picture",
    ({ more }) => [[":image/remove", { ...inOrder, "paragraph-id": more[2] }]],
    "plumetta",
  ),
  {
    name: "delete a footnote",
    flavour: "plumetta",
    act: async (hands, { more }) => {
      await hands.select({ id: more[3]!, order: mainOrder }, "See".length, 1);
      await hands.press("Delete");
      await hands.send(":footnotes/delete-orphans");
    },
  },
  sent(
    "new footnote",
    ({ line }) => [[":footnotes/insert", { "paragraph-id": line, position: 3 }]],
    "plumetta",
  ),
  sent(
    "citation behind a space",
    ({ line }) => [
      [
        ":footnotes/insert",
        {
          "paragraph-id": line,
          position: CARET,
          references: [webpageReference({ csljson: { id: "tides", title: "Tides" } }, "1")],
        },
      ],
    ],
    "plumetta",
  ),
  sent("new note", () => [[":notes/create", { title: "New" }]]),
  sent("delete a note", ({ note }) => [[":notes/delete", { id: note }]]),
  sent("pin a note", ({ note }) => [[":notes/toggle-pin", { "note-id": note }]]),
  sent("colour a note", ({ note }) => [[":notes/set-color", { "note-id": note, color: "blue" }]]),
  sent("note into the script", ({ note }) => [[":notes/move-contents-to-script", { "note-id": note }]]),
  sent("note under a beat", ({ loose, beats }) => [
    [":notes/turn-into-sub-beat", { "note-id": loose, "card-id": beats[3] }],
  ]),
  sent("new beat", ({ beats }) => [[":outline/add-beat", { "beat-id": beats[1], "force-connect?": true }]]),
  sent("new beat in the inbox", () => [[":outline/add-beat", { "inbox?": true }]]),
  sent("new act", () => [[":outline.beats/add-act"]]),
  sent("remove a beat", (ids) => [[":outline.beats/remove", beat(ids)]]),
  sent("remove a beat, keep its text", (ids) => [
    [":outline.beats/remove", { ...beat(ids), "keep-script?": true }],
  ]),
  sent("unlink a beat", (ids) => [[":outline.beats/disconnect", beat(ids)]]),
  sent("drag a beat", ({ beats }) => [[":board/drop-beat", { "from-id": beats[3], "to-id": beats[0] }]]),
  sent("drag a beat into the inbox", ({ beats }) => [
    [":board/drop-beat", { "from-id": beats[2], "inbox?": true }],
  ]),
  sent("drag a beat into a new act", ({ beats }) => [
    [":board/drop-beat", { "from-id": beats[3], "to-id": beats[0], "new-column?": true }],
  ]),
  sent(
    "drag an act",
    ({ beats }) => [[":board/drop-act", { "from-id": beats[0], "to-id": beats[2] }]],
    "kestrane",
  ),
  sent(
    "remove an act",
    ({ beats }) => [[":board/remove-column", { "beat-ids": beats.slice(2) }]],
    "kestrane",
  ),
  sent(
    "name an act",
    (ids) => [[":outline/set-act-name", { ...beat(ids), "act-name": "Middle" }]],
    "kestrane",
  ),
  sent(
    "begin a sequence",
    ({ beats }) => [[":outline/set-sequence-name", { "beat-id": beats[1], "sequence-name": "Escape" }]],
    "kestrane",
  ),
  sent("structure role", (ids) => [[":outline.beats/set-role", { ...beat(ids), "role-name": "Midpoint" }]]),
  sent("key beat", (ids) => [[":outline.beats/toggle-key-beat", beat(ids)]]),
  sent(
    "deeper heading",
    (ids) => [[":outline.beats/cycle-heading-level", { ...beat(ids), direction: ":next" }]],
    "plumetta",
  ),
  {
    name: "word target",
    isOnCard: true,
    act: async (hands, { note, beats }) => {
      await hands.send(":notes/select", { id: note });
      await hands.send(":beats/add-word-target", { "beat-id": beats[1] });
      // Whoever empties its field means to remove it.
      await hands.page.locator("#word-count-target-input:focus").blur();
    },
  },
  sent("board template", () => [[":outline.beats/add-template", { template: ":three-act" }]]),
  sent("drag in the contents", ({ beats }) => [
    [":nav-outline/drag", { "paragraph-id": beats[3] }],
    [":nav-outline/drop", { "target-id": beats[0] }],
  ]),
  sent("colour a beat", ({ beats }) => [[":cards/set-color", { "paragraph-id": beats[2], color: ":red" }]]),
  ...(["plot", "location", "character"] as const).map((what) => ({
    ...sent(
      `new ${what}`,
      () => [
        [":sidebar-right/open", { tab: ":story-elements", "pin?": true }],
        [`:outline/add-${what}`, { title: "New" }],
      ],
      "kestrane",
    ),
    isOnCard: true,
  })),
  sent("remove a character", ({ cards }) => [[":board/remove-element", { id: cards[0] }]]),
  sent(
    "name a character in the script",
    ({ cards }) => [[":outline.characters/set-script-name", { "paragraph-id": cards[0], name: "Ivo" }]],
    "kestrane",
  ),
  sent("gender", ({ cards }) => [
    [":outline.characters/set-gender", { "paragraph-id": cards[0], gender: ":female" }],
  ]),
  sent("character's picture", (ids) => [portrait(ids, "young")]),
  sent("character's other picture", (ids) => [
    portrait(ids, "young"),
    portrait(ids, "old"),
    [":cards/set-character-pic", { "paragraph-id": ids.cards[0], "image-id": "old" }],
  ]),
  sent("remove a character's picture", (ids) => [
    portrait(ids, "young"),
    portrait(ids, "old"),
    [":cards/remove-character-pic", { "card-id": ids.cards[0], "image-id": "young" }],
  ]),
  sent("character's colour", ({ cards }) => [
    [":outline.characters/set-color", { "paragraph-id": cards[0], name: "Mara", color: "blue" }],
  ]),
  sent(
    "gender of a speaker without a card",
    () => [[":outline.characters/set-gender-from-modal", { name: "IVO", gender: ":male" }]],
    "kestrane",
  ),
  sent(
    "character's voice",
    ({ cards }) => [
      [":table-read/pick-voice", { "char-id": cards[0], name: "Mara" }],
      [":table-read/set-voice", { "voice-id": "low" }],
    ],
    "kestrane",
  ),
  sent(
    "inside or outside",
    ({ cards }) => [[":board/toggle-location-ie", { "location-id": cards[2] }]],
    "kestrane",
  ),
  sent(
    "synopsis",
    ({ heading }) => [[":scenes/set-synopsis", { "scene-id": heading, synopsis: "They row." }]],
    "kestrane",
  ),
  sent(
    "scene's status",
    ({ heading }) => [[":breakdown-mode/set-scene-status", { "scene-id": heading, status: ":done" }]],
    "kestrane",
  ),
  sent(
    "script day",
    ({ heading }) => [[":scenes/set-script-day", { "scene-id": heading, "script-day": "2" }]],
    "kestrane",
  ),
  {
    name: "new shot",
    flavour: "kestrane",
    act: async (hands, { heading }) => {
      await hands.send(":shot-list-mode/toggle", { "open?": true });
      await hands.send(":shot-list-mode/create-shot!", { "scene-id": heading });
      await hands.page.locator(".panel-shot [contenteditable]:focus").waitFor();
      // Nobody closes it in the moment in which its field gets the keyboard: keys would still wait for that.
      await settled(hands);
      // The page takes no text in that mode.
      await hands.send(":shot-list-mode/toggle", { "open?": false });
    },
  },
];

type Plan = Awaited<ReturnType<typeof startSchedule>>["ids"];
type Planning = Action<Plan>;

const planning: readonly Planning[] = [
  sent("travel time", ({ strips }) => [[":schedule/toggle-travel-time", { "strip-id": strips[1] }]]),
  sent("travel time as typed", ({ strips }) => [
    [":schedule/edit-field", { "strip-id": strips[1], col: ":travel-time", value: "0:45" }],
  ]),
  sent("travel time between sets", ({ sets }) => [
    [":schedule/update-moving-time", { "from-id": sets[0], "to-id": sets[1], value: "0:50" }],
  ]),
  sent("day's start", ({ day }) => [
    [":schedule/edit-field", { "strip-id": day, col: ":start", value: "7:30" }],
  ]),
  sent("shooting time", ({ strips }) => [
    [":schedule/edit-field", { "strip-id": strips[0], col: ":shoot-duration", value: "1:30" }],
  ]),
  sent("number of a cast member", ({ cast }) => [
    [":schedule.resource/set-int-id", { "resource-id": cast[0], value: "12" }],
  ]),
  sent("availability of a cast member", ({ cast }) => [
    [":schedule.resource/set-available-whole-shoot", { "resource-id": cast[0] }],
  ]),
  sent("held day of a cast member", ({ cast }) => [
    [":schedule.resource/toggle-held-day", { "resource-id": cast[0], date: "2027-03-16" }],
  ]),
];

const inSheet = (name: string, label: string, typed: string): Planning => ({
  name,
  act: async ({ page }) => {
    const field = page.locator("#call-sheet-editor").getByLabel(label).first();
    await field.fill(typed);
    await field.blur();
  },
});
const calls: readonly Planning[] = [
  inSheet("crew call", "Crew Call", "6:30"),
  inSheet("pick-up of a cast member", "PU", "5:45 AM"),
  inSheet("remark on a cast member", "Remarks", "Own car"),
  inSheet("later crew call", "Crew Call", "7:15"),
];

/** A copy without cards keeps those that its headings name, and doesn't show them. */
async function copyWithoutCards({ writer }: Hands, draft: string): Promise<string> {
  const asked = { "draft-id": draft, "excerpt-config": { "outline?": false } };
  return String(thenOf(await writer.client.mutate(":drafts/fork", asked))["copy-id"]);
}

async function start({ a }: Pair, flavour: Flavour, hasCards = true) {
  const { lines, ops, ids } = everything(flavour);
  const whole = await a.writer.newDraft(lines);
  await a.writer.edit(whole, ...ops);
  const draft = hasCards ? whole : await copyWithoutCards(a, whole);
  await a.enter(draft);
  await a.goTo({ id: ids.line }, CARET);
  return { draft, ids };
}

/** A schedule, which is a document of its own, with two scenes on its first day. */
async function startSchedule({ a }: Pair) {
  const scenes = [
    ["INT. PIER - DAY", "MARA"],
    ["EXT. BOAT - NIGHT", "JON"],
  ] as const;
  const { schedule: draft } = await publishedSchedule(a.writer, scenes);
  const state = { document: await a.writer.document(draft) };
  const { id } = scheduleBoards(state)[0]!;
  const [strips, day] = [inboxOrder(state, id), boardDayIds(state, id)[0]!];
  await a.writer.edit(
    draft,
    ...moveOps(strips, boardPath(id, ":inbox-order"), boardPath(id, ":board-order"), day),
  );
  const resources = (kind: Keyword) =>
    scheduleResources(state).flatMap((each) => (each["tag-kind"] === kind ? [each.id] : []));
  await a.enter(draft, ".schedule-view .strip-row");
  return { draft, ids: { strips, day, sets: resources(":tag/set"), cast: resources(":tag/cast") } };
}

async function startCallSheet(pair: Pair) {
  const opened = await startSchedule(pair);
  const { page } = pair.a;
  // An earlier case may have closed the sidebar with its entry.
  await pair.a.send(":schedule.call-sheet/open-modal", { "day-id": opened.ids.day });
  await button(page, "Edit").click();
  await page.locator("#call-sheet-editor").getByLabel("Crew Call").waitFor();
  return opened;
}

/** What an action leaves to the next frame or the analysis is there, too. */
async function settled(hands: Hands): Promise<Plain> {
  let before = await hands.document();
  for (;;) {
    await hands.page.evaluate(() => new Promise((then) => requestAnimationFrame(() => setTimeout(then, 60))));
    const now = await hands.document();
    if (!difference(now, before)) return now;
    before = now;
  }
}

const times = async (hands: Hands, count: number, key: string) => {
  for (let step = 0; step < count; step++) await hands.press(key);
  return settled(hands);
};

/** What stands in an order of the document. */
const idsIn = (document: Plain, order: OrderPath) =>
  // Safe: an order of a document is a list at the end of its path.
  order
    .slice(1)
    .reduce<unknown>(
      (at, key) => (at as Plain)[String(key).replace(/^:/, "")],
      document,
    ) as readonly unknown[];

/** Done, undone, done again and undone; then the next letter has to come to the text in which the writer was. */
async function there(
  pair: Pair,
  draft: string,
  act: () => Promise<unknown>,
  orders: readonly OrderPath[],
): Promise<string | undefined> {
  const { a } = pair;
  const before = await settled(a);
  await act();
  const after = await settled(a);
  const steps = (await a.undos()) ?? 0;
  if (steps === 0) return "Nothing done";
  const back = difference(await times(a, steps, "Control+z"), before);
  if (back) return `Not undone: ${back}`;
  const again = difference(await times(a, steps, "Control+Shift+z"), after);
  if (again) return `Not done again: ${again}`;
  await times(a, steps, "Control+z");
  await a.press("x");
  const written = await settled(a);
  const next = difference(written, before);
  if (!next) return "The next letter is nowhere";
  // A name may stand in two places.
  const isIn = (id: unknown) => {
    const [now, then] = [written, before].map((each) => (each["paragraphs"] as Plain)[String(id)]);
    return difference(now, then) !== undefined;
  };
  if (!orders.some((order) => idsIn(before, order).some(isIn)))
    return `The next letter is elsewhere: ${next}`;
  await pair.rest(draft, [a]);
  return pair.faults[0];
}

async function alone(
  pair: Pair,
  flavour: Flavour,
  { act }: Action,
  hasCards = true,
): Promise<string | undefined> {
  const { draft, ids } = await start(pair, flavour, hasCards);
  // Undoing leads back to a note that was opened for it.
  return there(pair, draft, () => act(pair.a, ids), [mainOrder, notesPath, childOrder(ids.note)]);
}

/** Whatever concerns cards is refused there. */
async function withoutCards(pair: Pair, flavour: Flavour, action: Action): Promise<string | undefined> {
  const fault = await alone(pair, flavour, action, false);
  return fault === "Nothing done" ? undefined : fault;
}

/** In any place that can be written in. There a key may do nothing. */
async function inPlace(pair: Pair, scene: Scene, { act, isForLines }: Writing): Promise<string | undefined> {
  if (isForLines && scene.field.input) return undefined;
  const { a } = pair;
  const draft = await a.writer.newDraft(scene.lines);
  if (scene.ops) await a.writer.edit(draft, ...scene.ops);
  await a.enter(draft);
  await scene.show?.(a);
  await a.goTo(scene.field, scene.before.length);
  const fault = await there(pair, draft, () => act(a), [scene.field.order ?? scene.order]);
  return fault === "Nothing done" ? undefined : fault;
}

class Gone extends Error {}

/** The part of the document that has it in an order. */
const partOf = (document: Plain, id: string) =>
  textsIn(document)
    .find(([path, text]) => text === id && /\/\d+$/.test(path))?.[0]
    .split("/")[0];

/** Whoever asks for something that an earlier action has removed, or taken to another part, is stopped. */
const present = <Known extends object>(ids: Known, before: Plain, now: Plain): Known =>
  new Proxy(ids, {
    get(target, key) {
      const value: unknown = Reflect.get(target, key);
      if (typeof value === "string" && partOf(now, value) !== partOf(before, value)) throw new Gone();
      return Array.isArray(value) ? present(value, before, now) : value;
    },
  });

/** What is still wrong after some seconds: a key may wait for a field that an action has opened. */
async function lastingDifference(hands: Hands, expected: Plain): Promise<string | undefined> {
  const end = Date.now() + 6000;
  for (;;) {
    const wrong = difference(await settled(hands), expected);
    if (!wrong || Date.now() > end) return wrong;
  }
}

/** All of them in turn, then undone and done again. */
async function chain<Known extends object>(
  pair: Pair,
  { draft, ids }: { readonly draft: string; readonly ids: Known },
  some: readonly Action<Known>[],
): Promise<string | undefined> {
  const { a } = pair;
  const before = await settled(a);
  let now = before;
  const was = new Map<number, Plain>([[0, before]]);
  for (const { act } of some) {
    try {
      await act(a, present(ids, before, now));
    } catch (error) {
      if (!(error instanceof Gone)) throw error;
    }
    now = await settled(a);
    // Whoever is asked whether they mean it doesn't.
    await a.send(":ui.prompt/close");
    // The next action is a step of its own, also when it goes on in the same word.
    await a.send(":clipboard/end-step");
    was.set((await a.undos()) ?? 0, now);
  }
  const end = (await a.undos()) ?? 0;
  const ways = [
    ...Array.from({ length: end }, (_, step) => ["Control+z", end - step - 1] as const),
    ...Array.from({ length: end }, (_, step) => ["Control+Shift+z", step + 1] as const),
  ];
  for (const [key, depth] of ways) {
    await a.press(key);
    const expected = was.get(depth);
    const wrong = expected && (await lastingDifference(a, expected));
    if (wrong) return `${key} to step ${depth} of ${some.map(({ name }) => name).join(", ")}: ${wrong}`;
  }
  await pair.rest(draft, [a]);
  return pair.faults[0];
}

/** None of a schedule's may do nothing. Its rows are no text in which one could write on. */
const inTurn: typeof chain = async (pair, opened, some) =>
  (await chain(pair, opened, some)) ??
  (((await pair.a.undos()) ?? 0) < some.length ? "Nothing done" : undefined);

const CHAINS = 60;

export function steps(flavour: Flavour): readonly Case<Pair>[] {
  const here = actions.filter(isHere(flavour));
  return [
    ...here.map((action) => ({ name: action.name, run: (pair: Pair) => alone(pair, flavour, action) })),
    ...here
      .filter(({ isOnCard }) => !isOnCard)
      .map((action) => ({
        name: `without cards × ${action.name}`,
        run: (pair: Pair) => withoutCards(pair, flavour, action),
      })),
    ...[...places, ...outline.places, ...cast, source].filter(isHere(flavour)).flatMap(({ name, scene }) =>
      writing.filter(isHere(flavour)).map((action) => ({
        name: `${name} × ${action.name}`,
        run: (pair: Pair) => inPlace(pair, scene(flavour), action),
      })),
    ),
    ...Array.from({ length: CHAINS }, (_, seed) => {
      const random = randomOf(seed);
      const some = Array.from({ length: 10 }, () => random.pick(here));
      return {
        name: `chain ${seed}`,
        run: async (pair: Pair) => chain(pair, await start(pair, flavour), some),
      };
    }),
    ...(flavour === "kestrane"
      ? [
          { name: "schedule", run: async (pair: Pair) => inTurn(pair, await startSchedule(pair), planning) },
          { name: "call sheet", run: async (pair: Pair) => inTurn(pair, await startCallSheet(pair), calls) },
        ]
      : []),
  ];
}
