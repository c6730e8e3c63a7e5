// What a co-writer does to a text in which somebody is writing.
import { setTimeout as sleep } from "node:timers/promises";
import { equal, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { footnotesPath } from "@model/notes/footnotes";
import type { Hands } from "./pair";
import type { Deed, Scene } from "./subjects";

/** The time that a person takes to see what has happened and to press the next key. */
export const look = () => sleep(600);

const isInScript = ({ order }: Scene) => order === mainOrder;

const isOfKind = ({ lines, line }: Scene, ...kinds: readonly Keyword[]) =>
  lines.some((each) => "id" in each && each.id === line && kinds.includes(each.kind));

const isDual = (scene: Scene) => isOfKind(scene, ":dual");

/** In a document. A block whose line is no heading any more keeps the name that this had by then. */
const namesBlock = (scene: Scene) =>
  isOfKind(scene, ":heading-1") &&
  scene.lines.some((each) => "id" in each && each.id === scene.line && each["beat-id"]);

/** The script's lines by their scenes. */
async function scenes(hands: Hands): Promise<ParagraphId[][]> {
  const lines = await hands.lines();
  const found: ParagraphId[][] = [];
  for (const { id, kind } of lines) {
    if (/^:(scene|heading-1)$/.test(kind) || found.length === 0) found.push([]);
    found.at(-1)!.push(id);
  }
  return found;
}

async function selectScene(hands: Hands, scene: Scene): Promise<void> {
  const lines = (await scenes(hands)).find((each) => each.includes(scene.line)) ?? [scene.line];
  await hands.selectLines(scene.order, lines[0]!, lines.at(-1)!);
}

const own = ({ line, order }: Scene) => ({ id: line, order });

/** In whose text or works one writes. */
const footnoteOf = ({ id, order }: Scene["field"]) =>
  equal(order, footnotesPath)
    ? id
    : order?.[1] === ":paragraphs" && order[3] !== ":alts"
      ? order[2]
      : undefined;

/** In the contents, where a card stands for its heading. */
async function rowOf(hands: Hands, id: ParagraphId): Promise<string> {
  const line = (await hands.lines()).find((each) => each.id === id);
  return `#nav-outline-${line?.["beat-id"] ?? id}`;
}

const otherVersion = "22222222-2222-4222-8222-222222222222";

/** Behind the second line of the script, which may be a heading by then. */
async function pasteElsewhere(hands: Hands): Promise<void> {
  const [, second] = await hands.lines();
  await hands.goTo({ id: second!.id }, 0);
  await hands.press("End", "Enter", "Control+v");
}

export const undo = async (hands: Hands) => {
  await look();
  await hands.press("Control+z");
};

/** To be asked at once: it comes back by itself where the first writer types on. */
const stashed = (hands: Hands) =>
  hands.page.evaluate(() => window.probe.system?.[":app-state"].value.document?.stash?.[0]);

type Back = (hands: Hands, show: () => Promise<void>) => Promise<void>;
const shownAlternates: readonly (readonly [name: string, back?: Back])[] = [
  [""],
  [", undo", undo],
  [", and the old text again", (_, show) => look().then(show)],
];

export const deeds: readonly Deed[] = [
  { name: "nothing", "idle?": true, act: async () => {} },
  {
    name: "delete",
    act: async (hands, scene) => {
      await hands.selectLines(scene.order, scene.line);
      await hands.press("Delete");
    },
  },
  {
    name: "delete, undo",
    act: async (hands, scene) => {
      await hands.selectLines(scene.order, scene.line);
      await hands.press("Delete");
      await undo(hands);
    },
  },
  {
    name: "cut, paste elsewhere",
    act: async (hands, scene) => {
      await hands.selectLines(scene.order, scene.line);
      await hands.press("Control+x");
      await look();
      await pasteElsewhere(hands);
    },
  },
  {
    name: "cut the scene, paste elsewhere",
    concerns: isInScript,
    act: async (hands, scene) => {
      await selectScene(hands, scene);
      await hands.press("Control+x");
      await look();
      await pasteElsewhere(hands);
    },
  },
  {
    name: "stash, undo",
    act: async (hands, scene) => {
      await hands.selectLines(scene.order, scene.line);
      await hands.send(":stash/selection");
      await undo(hands);
    },
  },
  {
    name: "stash, return",
    concerns: isInScript,
    act: async (hands, scene) => {
      await hands.selectLines(scene.order, scene.line);
      await hands.send(":stash/selection");
      const item = await stashed(hands);
      await look();
      await hands.send(":stash/return-to-script", { "stash-id": item });
    },
  },
  {
    name: "omit the scene, restore",
    flavour: "kestrane",
    concerns: isInScript,
    act: async (hands, scene) => {
      const lines = (await scenes(hands)).find((each) => each.includes(scene.line));
      await hands.send(":scenes/omit", { "paragraph-id": lines?.[0], "order-path": scene.order });
      const omitted = await stashed(hands);
      await look();
      await hands.send(":scenes/un-omit", { "stash-id": omitted });
    },
  },
  {
    name: "delete the marker and the footnote",
    concerns: ({ field }) => footnoteOf(field) !== undefined,
    act: async (hands, scene) => {
      await hands.select(own(scene), (await hands.textOf({ id: scene.line })).indexOf("*"), 1);
      await hands.press("Delete");
      await look();
      await hands.send(":footnotes/delete-orphans");
    },
  },
  {
    name: "remove the cited work",
    concerns: ({ field }) => footnoteOf(field) !== undefined && field.order !== footnotesPath,
    act: (hands, { field }) =>
      hands.send(":references/remove", { "footnote-id": footnoteOf(field), "reference-id": field.id }),
  },
  {
    name: "join with the line above",
    "joins?": true,
    concerns: (scene) => !isOfKind(scene, ":dual", ":image") && !namesBlock(scene),
    act: async (hands, scene) => {
      await hands.select(own(scene), 0);
      await hands.press("Backspace");
    },
  },
  {
    name: "split",
    // Not in the sentence itself.
    concerns: (scene) => (scene.before + scene.behind).length > 4 && !isDual(scene),
    act: async (hands, scene) => {
      const text = await hands.textOf({ id: scene.line });
      // A third one may write at its end.
      const last = Math.max(text.lastIndexOf(scene.behind.slice(-2)), 2);
      await hands.select(own(scene), scene.before.length > 2 ? 2 : last);
      await hands.press("Enter");
    },
  },
  {
    name: "change the kind",
    concerns: (scene) => isInScript(scene) && !isDual(scene) && !namesBlock(scene),
    act: async (hands, scene) => {
      await hands.select(own(scene), 0);
      await hands.press("Control+6");
    },
  },
  {
    name: "drag the scene",
    concerns: isInScript,
    act: async (hands, scene) => {
      const all = await scenes(hands);
      const from = all.find((each) => each.includes(scene.line))!;
      // It comes to stand behind the other one.
      await hands.drag(await rowOf(hands, from[0]!), await rowOf(hands, all.at(-1)![0]!));
    },
  },
  {
    name: "make dual",
    flavour: "kestrane",
    "idle?": true,
    concerns: (scene) => isInScript(scene) && !isDual(scene),
    act: (hands, scene) =>
      hands.send(":dual/create", { "paragraph-id": scene.line, "order-path": scene.order }),
  },
  {
    name: "break dual",
    flavour: "kestrane",
    concerns: isDual,
    act: (hands, scene) =>
      hands.send(":dual/break", { "paragraph-id": scene.line, "order-path": scene.order }),
  },
  {
    name: "replace a word",
    // What a footnote cites isn't searched.
    concerns: ({ before, behind, field }) => /old/i.test(before + behind) && field.name !== ":locator",
    act: async (hands) => {
      await hands.send(":search/open", { term: "old" });
      await hands.send(":ui/set-value", { setting: ":search/replace-text", value: "grey" });
      await hands.send(":search/replace-all");
      await look();
      await hands.send(":search/close");
    },
  },
  {
    name: "delete the word behind the caret, undo",
    "inside?": true,
    restores: "a third one's",
    concerns: ({ behind }) => behind.includes(" "),
    act: async (hands, { field, order, behind }) => {
      const { 0: word = "", index = 0 } = /\S+/.exec(behind) ?? {};
      const selected = () => hands.page.evaluate(() => getSelection()?.toString());
      // Letters may come while it is looked for.
      for (let turn = 0; turn < 20 && (await selected()) !== word; turn++) {
        const offset = (await hands.textOf(field)).length - behind.length + index;
        await hands.select({ order, ...field }, offset, word.length);
      }
      await hands.press("Delete");
      await undo(hands);
    },
  },
  {
    name: "delete the letters before the caret, undo",
    "inside?": true,
    restores: "the writer's",
    concerns: ({ before }) => before.includes(" "),
    act: async (hands, { field, order, behind }) => {
      const end = (await hands.textOf(field)).length - behind.length;
      await hands.select({ order, ...field }, end - 4, 4);
      await hands.press("Delete");
      await undo(hands);
    },
  },
  ...shownAlternates.map(
    ([name, back]): Deed => ({
      name: `bring an alternate to the page${name}`,
      "joins?": true,
      concerns: (scene) => isInScript(scene) && !isOfKind(scene, ":image"),
      given: ({ line }) => {
        const fields = { content: { t: "The other version." }, "alt?": true, "parent-id": line };
        const alternate = newParagraph(":general", { ...fields, "force-id": otherVersion });
        return [[":insert-paragraphs-after", { path: childOrder(line, ":alts"), paragraphs: [alternate] }]];
      },
      act: async (hands, { line }) => {
        const show = () =>
          hands.send(":alts/switch-into-document", { "paragraph-id": line, "alt-id": otherVersion });
        await show();
        await back?.(hands, show);
      },
    }),
  ),
  ...(["", ", undo"] as const).map((back) => ({
    name: `bring it to the page${back}`,
    concerns: ({ field }: Scene) => field.order?.at(-1) === ":alts",
    act: async (hands: Hands, { line, field }: Scene) => {
      await hands.send(":alts/switch-into-document", { "paragraph-id": line, "alt-id": field.id });
      if (back) await undo(hands);
    },
  })),
];
