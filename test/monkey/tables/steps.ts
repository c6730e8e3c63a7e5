// Each action done, undone and done again, alone and in chains: the document is exactly as before and after.
import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, type OrderPath } from "@model/document/paragraph";
import { newFootnoteOps } from "@model/notes/footnotes";
import { newNoteOps } from "@model/notes/note-ops";
import { randomOf } from "@model/operations/random";
import type { DocumentOperation } from "@model/operations/types";
import { beatsPath, listPath } from "@model/outline/cards";
import type { Flavour } from "../../../scripts/flavours.js";
import { button } from "../../gestures";
import { outline, story } from "./outline";
import { difference, type Hands, type Pair, type Plain } from "./pair";
import { places } from "./places";
import type { Case } from "./run";
import type { Scene } from "./subjects";

const lists = {
  ":outline/character": "characters",
  ":outline/plot": "plots",
  ":outline/location": "locations",
} as const;
const text = (kind: Keyword, t: string, fields: object = {}) =>
  newParagraph(kind, { content: { t }, ...fields });

/** A draft that has something of everything. */
function everything(flavour: Flavour) {
  const { beats, lines } = story(flavour);
  const { note, ops } = newNoteOps({ title: { t: "Tides" }, "card-id": beats[1]!.id }, [
    text(":general", "High at six."),
  ]);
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
          { path: listPath(lists[card.kind as keyof typeof lists]), paragraphs: [card] },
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
      loose: loose.note.id,
      footnote: footnote.id,
    },
  };
}

type Ids = ReturnType<typeof everything>["ids"];
type Sent = readonly [event: Keyword, payload?: object];
type Action = {
  readonly name: string;
  readonly flavour?: Flavour;
  /** With the caret in "Charlie ^is written." */
  readonly act: (hands: Hands, ids: Ids) => Promise<unknown>;
};

type Writing = { readonly name: string; readonly act: (hands: Hands) => Promise<unknown> };

const keys = (name: string, ...pressed: readonly string[]): Writing => ({
  name,
  act: (hands) => hands.press(...pressed),
});
const sent = (name: string, events: (ids: Ids) => readonly Sent[], flavour?: Flavour): Action => ({
  name,
  ...(flavour && { flavour }),
  act: async (hands, ids) => {
    for (const [id, payload] of events(ids)) await hands.send(id, payload ?? null);
  },
});

const inOrder = { "order-path": mainOrder };
const beat = ({ beats }: Ids) => ({ "beat-id": beats[2] });

/** What one does in any text. */
const writing: readonly Writing[] = [
  keys("type", "a", "b"),
  keys("Enter", "Enter"),
  keys("Shift+Enter", "Shift+Enter"),
  keys("Backspace", "Backspace"),
  keys("delete a word", "Control+Delete"),
  keys("join with the line above", "Home", "Backspace"),
  keys("join with the line below", "End", "Delete"),
  keys("bold", "Control+Shift+ArrowRight", "Control+b"),
  keys("type over a selection", "Control+Shift+ArrowRight", "x"),
  keys("cut a word, paste it at the end", "Control+Shift+ArrowRight", "Control+x", "End", "Control+v"),
  keys("delete over several lines", "Shift+ArrowDown", "Shift+ArrowDown", "Delete"),
  keys("type over several lines", "Shift+ArrowDown", "Shift+ArrowDown", "x"),
  keys("cut several lines, paste them", "Shift+ArrowUp", "Shift+ArrowUp", "Control+x", "Control+v"),
  keys("new note by keys", "Control+Alt+n"),
];

const actions: readonly Action[] = [
  ...writing,
  ...[1, 3, 4, 5, 6, 7].map((digit) => keys(`kind ${digit}`, `Control+${digit}`)),
  sent("page break", ({ line }) => [[":paragraphs/page-break", { "paragraph-id": line }]]),
  {
    name: "replace all",
    act: async (hands) => {
      const { page } = hands;
      await hands.send(":search/open", { term: "is" });
      await button(page, "Replace").click();
      await page.locator("#replace-input").fill("was");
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
  sent("number dialogue", () => [[":scenes/add-dialog-numbers"]], "kestrane"),
  sent("lock pages", () => [[":production/lock-pages"]], "kestrane"),
  sent(
    "lock pages, unlock them",
    () => [[":production/lock-pages"], [":production/unlock-pages"]],
    "kestrane",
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
    ({ beats }) => [[":outline.beats/remove-scenes", { "beat-ids": beats.slice(2) }]],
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
  sent("word target", ({ note, beats }) => [
    [":notes/select", { id: note }],
    [":beats/add-word-target", { "beat-id": beats[1] }],
  ]),
  sent("board template", () => [[":outline.beats/add-template", { template: ":three-act" }]]),
  sent("drag in the contents", ({ beats }) => [
    [":nav-outline/drag", { "paragraph-id": beats[3] }],
    [":nav-outline/drop", { "target-id": beats[0] }],
  ]),
  sent("colour a beat", ({ beats }) => [[":cards/set-color", { "paragraph-id": beats[2], color: ":red" }]]),
  ...(["plot", "location", "character"] as const).map((what) =>
    sent(
      `new ${what}`,
      () => [
        [":sidebar-right/open", { tab: ":story-elements", "pin?": true }],
        [`:outline/add-${what}`, { title: "New" }],
      ],
      "kestrane",
    ),
  ),
  sent("remove a character", ({ cards }) => [[":board/remove-element", { id: cards[0] }]]),
  sent(
    "name a character in the script",
    ({ cards }) => [[":outline.characters/set-script-name", { "paragraph-id": cards[0], name: "Ivo" }]],
    "kestrane",
  ),
  sent("gender", ({ cards }) => [
    [":outline.characters/set-gender", { "paragraph-id": cards[0], gender: ":female" }],
  ]),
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
      // The page takes no text in that mode.
      await hands.send(":shot-list-mode/toggle", { "open?": false });
    },
  },
];

const isHere = (flavour: Flavour) => (row: Pick<Action, "flavour">) => (row.flavour ?? flavour) === flavour;

const CARET = "Charlie ".length;

async function start({ a }: Pair, flavour: Flavour) {
  const { lines, ops, ids } = everything(flavour);
  const draft = await a.writer.newDraft(lines);
  await a.writer.edit(draft, ...ops);
  await a.enter(draft);
  await a.goTo({ id: ids.line }, CARET);
  return { draft, ids };
}

/** What an action leaves to the next frame or the analysis is there, too. */
async function settled(hands: Hands): Promise<Plain> {
  let before = await hands.document();
  for (;;) {
    await hands.page.waitForTimeout(60);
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
  order?: OrderPath,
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
  if (order && !idsIn(before, order).some(isIn)) return `The next letter is elsewhere: ${next}`;
  await pair.rest(draft, [a]);
  return pair.faults[0];
}

async function alone(pair: Pair, flavour: Flavour, { act }: Action): Promise<string | undefined> {
  const { draft, ids } = await start(pair, flavour);
  return there(pair, draft, () => act(pair.a, ids));
}

/** In any place that can be written in. There a key may do nothing. */
async function inPlace(pair: Pair, scene: Scene, { act }: Writing): Promise<string | undefined> {
  const { a } = pair;
  const draft = await a.writer.newDraft(scene.lines);
  if (scene.ops) await a.writer.edit(draft, ...scene.ops);
  await a.enter(draft);
  await scene.show?.(a);
  await a.goTo(scene.field, scene.before.length);
  const fault = await there(pair, draft, () => act(a), scene.field.order ?? scene.order);
  return fault === "Nothing done" ? undefined : fault;
}

async function chain(pair: Pair, flavour: Flavour, some: readonly Action[]): Promise<string | undefined> {
  const { a } = pair;
  const { draft, ids } = await start(pair, flavour);
  const was = new Map<number, Plain>([[0, await settled(a)]]);
  for (const { act } of some) {
    await act(a, ids);
    const now = await settled(a);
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
    const wrong = expected && difference(await settled(a), expected);
    if (wrong) return `${key} to step ${depth} of ${some.map(({ name }) => name).join(", ")}: ${wrong}`;
  }
  await pair.rest(draft, [a]);
  return pair.faults[0];
}

const CHAINS = 60;

export function steps(flavour: Flavour): readonly Case<Pair>[] {
  const here = actions.filter(isHere(flavour));
  return [
    ...here.map((action) => ({ name: action.name, run: (pair: Pair) => alone(pair, flavour, action) })),
    ...[...places, ...outline.places].filter(isHere(flavour)).flatMap(({ name, scene }) =>
      writing.map((action) => ({
        name: `${name} × ${action.name}`,
        run: (pair: Pair) => inPlace(pair, scene(flavour), action),
      })),
    ),
    ...Array.from({ length: CHAINS }, (_, seed) => {
      const random = randomOf(seed);
      const some = Array.from({ length: 10 }, () => random.pick(here));
      return { name: `chain ${seed}`, run: (pair: Pair) => chain(pair, flavour, some) };
    }),
  ];
}
