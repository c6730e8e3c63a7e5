// The names and texts of the board, which the outline and the contents show as well.
import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, type Paragraph } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { beatsPath } from "@model/outline/cards";
import type { Flavour } from "../../../scripts/flavours.js";
import { undo } from "./co-writer";
import type { Hands } from "./pair";
import { around } from "./places";
import type { Deed, Place, Scene, Subject } from "./subjects";

/** Beats A to D with a heading and a line each. C begins the act "Two" and a sequence, and the case is about it. */
export function story(flavour: Flavour) {
  const isScreenplay = flavour === "kestrane";
  // The keys are the first letters of the beats' names: "Alpha" finds "One" and "Charlie" finds
  // "Two", while "Bravo" and "Delta" find nothing and get no act. Acts and the sequence are set
  // for "kestrane" alone, so places that write in their names need that flavour.
  const acts: Readonly<Record<string, string>> = { A: "One", C: "Two" };
  const beats = ["Alpha", "Bravo", "Charlie", "Delta"].map((name) =>
    newParagraph(":outline/beat", {
      title: { t: name },
      content: { t: `About ${name}.` },
      ...(isScreenplay && acts[name[0]!] && { "act-name": acts[name[0]!] }),
      ...(isScreenplay && name === "Charlie" && { sequence: { name: "Chase" } }),
    }),
  );
  const [heading, text] = isScreenplay
    ? ([":scene", ":action"] as const)
    : ([":heading-1", ":general"] as const);
  // Beat k has its heading at 2k and its text at 2k + 1, so Charlie's are 4 and 5. The heading
  // alone carries the beat's id. The deed that deletes a section finds it by that id and counts on
  // the text coming next.
  const lines = beats.flatMap(({ id, title }): Paragraph[] => [
    newParagraph(heading, {
      content: { t: isScreenplay ? `INT. ${title!.t.toUpperCase()} - DAY` : title!.t },
      "beat-id": id,
    }),
    newParagraph(text, { content: { t: `${title!.t} is written.` } }),
  ]);
  return { beats, lines };
}

type Where = {
  readonly name: string;
  readonly show: (window: Hands, beat: string) => Promise<unknown>;
  readonly within: (beat: string) => string;
};

const board: Where = {
  name: "on the board",
  show: async (window, beat) => {
    await window.send(":outline/show-board", {});
    await window.page.locator(`#b-${beat}`).click();
  },
  within: (beat) => `#b-${beat}`,
};
/**
 * The same selector serves for whichever beat is meant, since goTo also asks for the beat's id in
 * `data-text-of`.
 */
const treatment: Where = {
  name: "in the outline",
  show: (window) => window.send(":outline/show-board", { layout: ":treatment" }),
  within: () => ".treatment-beat",
};
/** Whoever has followed a beat into the inbox sees that now. */
const leaveInbox = (window: Hands) => window.send(":ui/toggle-off", { flag: ":nav-outline/inbox?" });

const contents: Where = {
  name: "in the contents",
  show: async (window, beat) => {
    await leaveInbox(window);
    await window.page.locator(`#nav-outline-${beat}`).getByLabel("Edit beat").click();
  },
  within: (beat) => `#nav-outline-${beat}`,
};

const place = (what: string, name: Field, marked: string, where: Where, flavour?: Flavour): Place => ({
  name: `${what} ${where.name}`,
  ...(flavour && { flavour }),
  scene: (shown): Scene => {
    // Lines, ops and field have to come from one call of `story`, because they refer to each other
    // by the beats' ids.
    const { beats, lines } = story(shown);
    const { id } = beats[2]!;
    // Here `line` is the id of a beat and not of a line in the text, and `order` is the list of
    // beats. The deeds below pass `line` on as "beat-id", "from-id" or "to-id".
    return {
      lines,
      ops: [[":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }]],
      line: id,
      order: beatsPath,
      field: { id, name, within: where.within(id) },
      ...around(marked),
      show: (window) => where.show(window, id),
    };
  },
});

/** In a document a block's name is also typed in the text. */
const heading: Place = {
  name: "block's name in the text",
  flavour: "plumetta",
  scene: (flavour) => {
    // The mark fits because a "plumetta" heading repeats the title as it is; in "kestrane" it
    // would read "INT. CHARLIE - DAY". `show` is taken out, as the field now lies in the main
    // text.
    const { show, ...scene } = place("", ":title", "Char^lie", board).scene(flavour);
    // Safe: the lines of a story are whole paragraphs.
    const lines = scene.lines as readonly Paragraph[];
    const { id } = lines.find((line) => line["beat-id"] === scene.line)!;
    // The new field has neither `within` nor `name`, so goTo falls back to "#page-container" and
    // ":content". `line` stays the beat's id, so the deeds still act on the beat.
    return { ...scene, field: { id, order: mainOrder } };
  },
};

/** The names of acts and sequences are no texts, and stand in plain fields. */
function nameOf(of: "act" | "sequence", marked: string, where: Where): Place {
  const made = place(`${of}'s name`, of === "act" ? ":act-name" : ":sequence", marked, where, "kestrane");
  return {
    ...made,
    scene: (flavour) => {
      const scene = made.scene(flavour);
      // For an act in the contents this gives "#contents-act-name-" and the beat's id, elsewhere
      // "#act-name-" and the id.
      const input = `#${where === contents ? "contents-" : ""}${of}-name-${scene.line}`;
      // In the contents they stand open.
      const show = where === contents ? leaveInbox : scene.show;
      // goTo prefers `input` to the selector it would build from `within` and `name`, so those two
      // may stay in the field without steering the click.
      return { ...scene, ...(show && { show }), field: { ...scene.field, input } };
    },
  };
}

const send = (id: Keyword, payload: (scene: Scene) => object) => (hands: Hands, scene: Scene) =>
  hands.send(id, payload(scene));

/**
 * Read from the window at the moment of the deed, so that moves made before it count. At least one
 * beat has to be left, because `document()` drops empty lists and objects.
 */
const beats = async (hands: Hands) => {
  const { outline } = await hands.document();
  // Safe: the board's own list.
  return (outline as { readonly beats: readonly string[] }).beats;
};

const remove = send(":outline.beats/remove", ({ line }) => ({ "beat-id": line }));

const deeds: readonly Deed[] = [
  { name: "nothing", "idle?": true, act: async () => {} },
  {
    name: "type at its start",
    "inside?": true,
    act: async (hands, { field }) => {
      await hands.goTo(field, 0);
      await hands.page.keyboard.type("Re ", { delay: 70 });
    },
  },
  {
    name: "drag to the front",
    act: async (hands, { line }) =>
      hands.send(":board/drop-beat", { "from-id": line, "to-id": (await beats(hands))[0] }),
  },
  {
    name: "drag into the inbox",
    act: send(":board/drop-beat", ({ line }) => ({ "from-id": line, "inbox?": true })),
  },
  {
    name: "drag the act before it",
    flavour: "kestrane",
    // The first beat, Alpha, begins act "One", and `line`, Charlie, begins act "Two". So the other
    // act is moved here, and the beat in question is its target.
    act: async (hands, { line }) =>
      hands.send(":board/drop-act", { "from-id": (await beats(hands))[0], "to-id": line }),
  },
  { name: "remove", act: remove },
  {
    name: "remove, undo",
    act: async (hands, scene) => {
      await remove(hands, scene);
      await undo(hands);
    },
  },
  {
    name: "remove, keep its text",
    act: send(":outline.beats/remove", ({ line }) => ({ "beat-id": line, "keep-script?": true })),
  },
  {
    name: "delete its section, undo",
    act: async (hands, { line }) => {
      const lines = await hands.lines();
      // The heading has to be in the text still: without it the index is -1, and reading the id of
      // that line throws.
      const at = lines.findIndex((each) => each["beat-id"] === line);
      await hands.selectLines([":document", ":paragraph-order"], lines[at]!.id, lines[at + 1]!.id);
      await hands.press("Delete");
      await undo(hands);
    },
  },
  {
    name: "put a beat before it",
    act: async (hands, { line }) => {
      const all = await beats(hands);
      // With Alpha, Bravo, Charlie, Delta this drops Alpha at Bravo, the neighbour above Charlie.
      // It takes two beats above `line`: with one, both ids would be the same, and with none,
      // "to-id" would be undefined.
      await hands.send(":board/drop-beat", { "from-id": all[0], "to-id": all[all.indexOf(line) - 1] });
    },
  },
];

/**
 * The title on the board is the one place here without a flavour of its own. The other places name
 * theirs, "plumetta" for the heading in the text and "kestrane" for the rest.
 */
export const outline: Subject = {
  places: [
    heading,
    ...[board, treatment, contents].map((where) =>
      place("beat's title", ":title", "Char^lie", where, where === board ? undefined : "kestrane"),
    ),
    ...[board, treatment, contents].map((where) =>
      place("beat's text", ":content", "About ^Charlie.", where, "kestrane"),
    ),
    ...[board, treatment, contents].map((where) => nameOf("act", "Two^", where)),
    ...[board, treatment, contents].map((where) => nameOf("sequence", "Cha^se", where)),
  ],
  deeds,
};
