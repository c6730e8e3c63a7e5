import { dictById } from "@model/data";
import { orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import type { HoldsOutline, Operations } from "./beat-ops";
import { actsOf, inboxOrder } from "./outline";

export const id = (name: string) => name as ParagraphId;

/** "One: A B | Two: C" gives beats with a heading "A1" and a line "A2" each; those after "inbox:" have no text. */
export function outline(board: string, app = "kestranepro"): HoldsOutline {
  const beats: Paragraph[] = [];
  const script: Paragraph[] = [];
  for (const column of board.split(" | ")) {
    const [names = "", act] = column.split(": ").reverse();
    names.split(" ").forEach((name, index) => {
      const isHead = index === 0 && act !== undefined && act !== "inbox";
      const texts = { title: { t: name }, content: { t: "" } };
      beats.push({ id: id(name), kind: ":outline/beat", ...texts, ...(isHead && { "act-name": act }) });
      if (act === "inbox") return;
      script.push({ id: id(`${name}1`), kind: ":scene", content: { t: `${name}1` }, "beat-id": id(name) });
      script.push({ id: id(`${name}2`), kind: ":action", content: { t: `${name}2` } });
    });
  }
  const ids = (paragraphs: readonly Paragraph[]) => paragraphs.map((paragraph) => paragraph.id);
  const paragraphs = dictById([...beats, ...script]);
  return {
    "env-info": { app },
    document: { paragraphs, "paragraph-order": ids(script), outline: { beats: ids(beats) } },
  };
}

const kinds = [
  [/^T$/, ":title"],
  [/^(OPEN|ACT)/, ":start-act"],
  [/^END/, ":end-act"],
  [/^(FADE|CUT)/, ":transition"],
  [/^[A-Z]$/, ":scene"],
  [/^P\d/, ":heading-1"],
  [/^C\d/, ":heading-2"],
  [/^S\d/, ":heading-3"],
] as const;

export const card = (name: string) => id(`card-${name}`);

/** A script of words whose first letters tell their kinds. "*" has a card, "+" one that begins a column, "#" a number like a scene. */
export function written(text: string, app = "kestranepro"): HoldsOutline {
  const script = text.split(" ").map((word): Paragraph => {
    const name = word.replace(/\W/, "");
    return {
      id: id(name),
      kind:
        kinds.find(([pattern]) => pattern.test(name))?.[1] ?? (app === "plumetta" ? ":general" : ":action"),
      content: { t: name },
      ...(/[*+]/.test(word) && { "beat-id": card(name) }),
      ...(word.endsWith("#") && { "scene-number?": true, "scene-number": { base: 7 } }),
    };
  });
  const beats = Array.from(text.matchAll(/(\w+)([*+])/g), ([, name = "", sign]): Paragraph => {
    const act = sign === "+" && { "act-name": name };
    return { id: card(name), kind: ":outline/beat", title: { t: name }, ...act };
  });
  const ids = (paragraphs: readonly Paragraph[]) => paragraphs.map((paragraph) => paragraph.id);
  const paragraphs = dictById([...beats, ...script]);
  return {
    "env-info": { app },
    document: { paragraphs, "paragraph-order": ids(script), outline: { beats: ids(beats) } },
  };
}

export const after = (state: HoldsOutline, operations: Operations): HoldsOutline =>
  applyDocumentOperations(state, exactOperations(state, operations));

/** The board in the form that `outline` reads. */
export function boardOf(state: HoldsOutline): string {
  const titles = (ids: readonly ParagraphId[]) =>
    ids.map((each) => paragraphById(state, each)?.title?.t).join(" ");
  const columns = actsOf(state).map((act) => {
    const name = paragraphById(state, act[0])?.["act-name"];
    return (typeof name === "string" ? `${name}: ` : "") + titles(act);
  });
  const inbox = inboxOrder(state);
  return [...columns, ...(inbox.length > 0 ? [`inbox: ${titles(inbox)}`] : [])].join(" | ");
}

/** An empty paragraph is "_". */
export const scriptOf = (state: HoldsOutline): string =>
  orderParagraphs(state)
    .map(({ content }) => content?.t || "_")
    .join(" ");
