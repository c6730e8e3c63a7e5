import type { Events } from "@client/core/loop/events";
import { dict, InvariantError, type Keyword, values } from "@model/data";
import type { CaseLanguage } from "../case-language";
import { headingKinds, listKinds } from "../element-kinds";
import { nameKey } from "../letter-case";
import type { OrderPath, Paragraph } from "../paragraph";
import type { RichTextKey } from "../paragraph-parts";
import { emptyRichText, type Field, type Marks, type ParagraphId } from "../rich-text";
import { isSceneMarker } from "../screenplay/scene-heading";
import {
  type Autocompleter,
  autocompleteSelectedSuggestion,
  isAutocompleteVisible,
  writtenRest,
} from "./autocompleter";
import { isTransition, sceneHeadingCompletionPart } from "./completions";

type Send = <Id extends keyof Events>(id: Id, payload: Events[Id]) => void;

/** Where a key was pressed. */
export type KeyContext = {
  /** Queues an event. */
  readonly send: Send;
  readonly "order-path": OrderPath;
  readonly field: `:${RichTextKey}` | readonly [":translations", id: string];
  readonly paragraph: KeyParagraph;
  readonly view: FieldView;
  /** What the field shows while it is empty, because its beat is called so. */
  readonly "shown-name"?: string | undefined;
  readonly "plumetta?"?: boolean;
  readonly "ios?"?: boolean;
  readonly "touch?"?: boolean;
  readonly language?: CaseLanguage;
  readonly "merge-view?"?: boolean;
  /** The place of an item in its list, as far as the analysis knows it. */
  readonly "list-order"?: number | undefined;
  /** Where the excerpt of a branch copy begins; nothing may come before it. */
  readonly "excerpt-start-id"?: ParagraphId | null;
};

/** The paragraph with what its field shows at the moment. */
type KeyParagraph = Paragraph & {
  readonly autocompleter?: Autocompleter | null;
};

/** What the key methods need of the editor of a field. */
export interface FieldView {
  readonly text: string;
  /** The selection, or the caret when its length is 0. */
  readonly selection: { readonly offset: number; readonly length: number };
  readonly marksAtCaret: Marks;
  insertText(text: string): void;
  replaceText(text: string): void;
}

/** Answers whether the editor should go on with the key as usual. */
type KeyMethod = (context: KeyContext) => boolean;

const DEFAULT = true;
const HANDLED = false;

const SCENE_PREFIXES = new Set(["int", "int.", "ext", "ext.", "i/e", "i/e."]);
const BOTH_PREFIXES = /^(int\.?\/ext|ext\.?\/int)\.?$/;
/** One pair of brackets, which may hold others: "(He (Bob) smiles)". */
const IN_BRACKETS = /^\((?:[^()]|\([^()]*\))*\)$/;
export const MOST_INDENT = 8;

const isBlank = ({ view }: KeyContext) => view.text.trim() === "";
const isSelecting = ({ view }: KeyContext) => view.selection.length > 0;
const isAtStart = ({ view }: KeyContext) => view.selection.offset === 0 && view.selection.length === 0;
const isAtEnd = ({ view }: KeyContext) =>
  view.selection.offset === view.text.length && view.selection.length === 0;

/** The event payloads' common part for an insertion after this paragraph. */
const after = ({ paragraph, "order-path": path }: KeyContext) => ({
  "after-paragraph-id": paragraph.id,
  "order-path": path,
});

/** What the highlighted suggestion would add; nothing when it is typed in full. */
const offeredRest = (context: KeyContext): string | undefined =>
  (isAtEnd(context) && writtenRest(context.paragraph.autocompleter, context.language)) || undefined;

/** What Enter takes of it. */
const wantedRest = (context: KeyContext): string | undefined =>
  context.paragraph.autocompleter?.["arrived?"] ? undefined : offeredRest(context);

function changeKind(
  { send, paragraph, field, view }: KeyContext,
  kind: Keyword,
  how: "tabbed?" | "clear?" | undefined,
): boolean {
  send(":paragraphs/set-kind", {
    "paragraph-id": paragraph.id,
    kind,
    field,
    "focus-offset": how === "clear?" ? 0 : view.selection.offset,
    ...(how && { [how]: true }),
  });
  return HANDLED;
}

function openParenthetical(context: KeyContext): boolean {
  context.send(":insert-kind-after", {
    ...after(context),
    field: ":content",
    kind: ":parens",
    overrides: { content: { t: "()" } },
    "focus-offset": 1,
  });
  return HANDLED;
}

function focusField({ send, paragraph, "order-path": path }: KeyContext, field: Keyword, offset: 0 | ":end") {
  send(":focus/set", { "paragraph-id": paragraph.id, "order-path": path, field, offset });
  return HANDLED;
}

/** Nothing may be put before or after an alternate, and the merge view only shows. */
const staysWhole = (context: KeyContext): boolean => !!context["merge-view?"] || !!context.paragraph["alt?"];

/** Splits the paragraph at the caret, or inserts one after or before it. */
function breakParagraph(context: KeyContext, keepsKind: boolean): void {
  const { send, paragraph, field, view, "order-path": path } = context;
  const { id, kind } = paragraph;
  const { offset } = view.selection;
  const rest = view.text.slice(offset);
  const overrides = { format: { top: 0 } };
  if (rest.trim() === "" || (kind === ":parens" && rest === ")")) {
    const level = paragraph["indent-level"];
    const look = level ? { ...overrides, "indent-level": level } : overrides;
    if (keepsKind) send(":insert-kind-after", { ...after(context), field, kind, overrides: look });
    else send(":insert-next-after", { ...after(context), field });
  } else if (offset === 0) {
    send(":insert-same-before", { "before-paragraph-id": id, "order-path": path, field });
  } else {
    const split = { "paragraph-id": id, "order-path": path, offset, field };
    send(":split-paragraph-at", keepsKind ? { ...split, overrides } : split);
  }
}

const enter =
  (keepsKind: boolean): KeyMethod =>
  (context) => {
    const { send, paragraph, field, view, "order-path": path } = context;
    const { id, kind, autocompleter } = paragraph;
    const rest = keepsKind ? undefined : wantedRest(context);
    if (autocompleter && !paragraph["alt?"])
      send(":autocompleter/reset", { "paragraph-id": id, "dismiss?": true });
    const isExcerptStart = id === context["excerpt-start-id"] && isAtStart(context);
    if (staysWhole(context) || isExcerptStart || path.at(-1) === ":footnote-order") return HANDLED;
    if (rest !== undefined) {
      const cue = autocompleteSelectedSuggestion(autocompleter);
      view.insertText(rest);
      send(":insert-next-after", { ...after(context), field, "completed-cue": cue });
    } else if (view.text === "" && !context["plumetta?"] && kind !== ":image") {
      send(":element-mode/activate", { "paragraph-id": id });
    } else {
      if (isSelecting(context)) view.insertText("");
      breakParagraph(context, keepsKind);
    }
    return HANDLED;
  };

/** Shift may still be down from a bracket, as in "MARA (V.O.)". Nobody wants a second cue or heading. */
const shiftEnter: KeyMethod = (context) =>
  enter(!(isAtEnd(context) && context.view.text.endsWith(")")))(context);

/** Three signs between two scenes, of which the first has chosen the kind, are a line of text. */
function partScenes({ send, paragraph, view }: KeyContext, sign: string): void {
  view.replaceText(`${sign} ${sign} ${sign}`);
  send(":paragraphs/set-kind", { "paragraph-id": paragraph.id, kind: ":general", "focus-offset": 5 });
}

const thirdSign =
  (sign: string): KeyMethod =>
  (context) => {
    const { view, paragraph, "list-order": order } = context;
    // In a list that was there they are an item.
    const isNew = order === 1 || !listKinds.has(paragraph.kind);
    if (!isAtEnd(context) || staysWhole(context) || view.text !== `${sign} `) return DEFAULT;
    if (!isNew || kindsBySign.get(sign) !== paragraph.kind) return DEFAULT;
    partScenes(context, sign);
    return HANDLED;
  };

/** Enter in texts and lists: an empty item ends its list. */
const enterInDocument: KeyMethod = (context) => {
  const { send, paragraph, field, view, "order-path": path } = context;
  const { id, kind } = paragraph;
  if (staysWhole(context)) return HANDLED;
  const rest = wantedRest(context);
  if (rest !== undefined) {
    view.insertText(rest);
    send(":autocompleter/reset", { "paragraph-id": id });
    send(":insert-next-after", after(context));
    return HANDLED;
  }
  if (isSelecting(context)) view.insertText("");
  // Right below a list the first of three has made one more item of them.
  const sign = isAtEnd(context) ? /^([*#-]) \1$/.exec(view.text)?.[1] : undefined;
  if (sign && kindsBySign.get(sign) === kind) {
    partScenes(context, sign);
    send(":insert-next-after", after(context));
  } else if (view.text === "" && kind !== ":general") {
    send(":paragraphs/set-kind", { "paragraph-id": id, kind: ":general" });
  } else if (isAtEnd(context)) {
    send(":insert-next-after", after(context));
  } else if (isAtStart(context)) {
    send(":insert-same-before", { "before-paragraph-id": id, "order-path": path });
  } else {
    const { offset } = view.selection;
    send(":split-paragraph-at", { "paragraph-id": id, "order-path": path, offset, field });
  }
  return HANDLED;
};

/** Opens what is under the caret, else begins a new page there. */
const enterWithPageBreak: KeyMethod = (context) => {
  const { send, paragraph, field, view, "order-path": path } = context;
  const { link, footnote, "paragraph-link": target } = view.marksAtCaret;
  if (link) send(":open-link", { href: link, target: "_blank" });
  else if (footnote) send(":notes/select", { id: ":footnote", "focus-paragraph-id": footnote });
  else if (target) send(":notes/open-note-or-card-note", { "card-or-note-id": target });
  else if (!staysWhole(context)) {
    if (isSelecting(context)) view.insertText("");
    const { offset } = view.selection;
    if (offset === 0) send(":paragraphs/page-break", { "paragraph-id": paragraph.id });
    else if (isAtEnd(context)) send(":insert-next-after", { ...after(context), field, "page-break?": true });
    else {
      const overrides = { format: { "page-break?": true } };
      send(":split-paragraph-at", {
        "paragraph-id": paragraph.id,
        "order-path": path,
        offset,
        field,
        overrides,
      });
    }
  }
  return HANDLED;
};

/** Backspace at the start and Delete at the end remove an empty paragraph or join two. */
const joinOrDelete =
  (direction: ":up" | ":down"): KeyMethod =>
  (context) => {
    const { send, paragraph, field, "order-path": path } = context;
    const { id, kind, "indent-level": indent = 0 } = paragraph;
    const isAtEdge = direction === ":up" ? isAtStart(context) : isAtEnd(context);
    if (!isAtEdge || staysWhole(context) || field !== ":content") return DEFAULT;
    if (!isBlank(context)) {
      send(":paragraphs/join", { "paragraph-id": id, "order-path": path, direction });
    } else if (direction === ":up" && indent > 0) {
      setIndent(context, 0);
    } else if (direction === ":up" && documentBlocks.has(kind)) {
      send(":paragraphs/set-kind", { "paragraph-id": id, kind: ":general" });
    } else {
      send(":paragraphs/delete", { "paragraph-id": id, "order-path": path, direction, field });
    }
    return HANDLED;
  };

/** Texts with a look of their own, which an empty one gives up before it is removed. */
const documentBlocks: ReadonlySet<Keyword> = new Set([...listKinds, ...headingKinds, ":quote"]);

function setIndent({ send, paragraph }: KeyContext, level: number): boolean {
  const from = paragraph["indent-level"] ?? null;
  if ((from ?? 0) !== level)
    send(":set-fields", {
      "paragraph-id": paragraph.id,
      from: dict<Field, unknown>([[":indent-level", from]]),
      to: dict<Field, unknown>([[":indent-level", level]]),
    });
  return HANDLED;
}

const indentBy =
  (step: 1 | -1): KeyMethod =>
  (context) => {
    const level = (context.paragraph["indent-level"] ?? 0) + step;
    return setIndent(context, Math.min(MOST_INDENT, Math.max(0, level)));
  };

/** A parenthetical loses its brackets as a pair; an empty one goes as a whole. */
const deleteParenthetical =
  (direction: ":up" | ":down"): KeyMethod =>
  (context) => {
    const { send, paragraph, field, view, "order-path": path } = context;
    if (isSelecting(context) || staysWhole(context)) return DEFAULT;
    const { text } = view;
    const { offset } = view.selection;
    if (text.replace(/^\(|\)$/g, "").trim() === "") {
      send(":paragraphs/delete", { "paragraph-id": paragraph.id, "order-path": path, direction, field });
      return HANDLED;
    }
    const isAtBracket =
      text.startsWith("(") && text.endsWith(")") && offset === (direction === ":up" ? 1 : text.length - 1);
    if (!isAtBracket) return joinOrDelete(direction)(context);
    const kind = { "paragraph-id": paragraph.id, kind: ":dialogue", field, "focus-offset": offset } as const;
    send(":paragraphs/set-kind", kind);
    return HANDLED;
  };

const noSuchField = ({ field }: KeyContext): never => {
  throw new InvariantError(`No matching clause: ${field}`, { field });
};

const insertNext: KeyMethod = (context) => {
  if (!staysWhole(context)) context.send(":insert-next-after", after(context));
  return HANDLED;
};

/** Walks through the four fields of two speeches side by side. */
const enterInDual: KeyMethod = (context) => {
  switch (context.field) {
    case ":character":
      return focusField(context, ":content", 0);
    case ":content":
      return focusField(context, ":right-character", 0);
    case ":right-character":
      return focusField(context, ":right-content", 0);
    case ":right-content":
      return insertNext(context);
    default:
      return noSuchField(context);
  }
};

const backspaceInDual: KeyMethod = (context) => {
  if (!isAtStart(context)) return DEFAULT;
  switch (context.field) {
    case ":right-content":
      return focusField(context, ":right-character", ":end");
    case ":right-character":
      return focusField(context, ":content", ":end");
    case ":content":
      return focusField(context, ":character", ":end");
    case ":character": {
      const { send, paragraph, "order-path": path } = context;
      if (staysWhole(context)) return DEFAULT;
      send(":dual/maybe-remove", { "paragraph-id": paragraph.id, "order-path": path });
      return HANDLED;
    }
    default:
      return noSuchField(context);
  }
};

/** On touch screens, which have no Tab, a second space in an empty line does the same. */
const isDoubleSpace = ({ view, "touch?": isTouch }: KeyContext) => !!isTouch && view.text === " ";

/** A line that begins like a scene heading becomes one. */
function beginHeading({ send, paragraph, view, language }: KeyContext): boolean {
  const text = nameKey(view.text);
  const isBoth = BOTH_PREFIXES.test(text);
  const isEnglish = isBoth || SCENE_PREFIXES.has(text);
  if (!isEnglish && !isSceneMarker(view.text)) return DEFAULT;
  const english = isBoth ? `${text.replaceAll(".", "").replace("/", "./")}. ` : `${text.slice(0, 3)}. `;
  const marker = isEnglish ? english : `${view.text} `;
  // Small, its "i" would keep the whole heading from the capitals of the language.
  view.replaceText(language ? marker.toUpperCase() : marker);
  send(":paragraphs/set-kind", { "paragraph-id": paragraph.id, kind: ":scene" });
  return HANDLED;
}

type KeyMethods = { readonly [key: string]: KeyMethod };

const defaultMethods: KeyMethods = {
  Enter: enter(false),
  "S-Enter": enter(true),
  "Mod-Enter": enterWithPageBreak,
  Backspace: joinOrDelete(":up"),
  Delete: joinOrDelete(":down"),
  // Otherwise the browser would move the focus out of the page.
  Tab: () => HANDLED,
  "S-Tab": () => HANDLED,
};

const kindsBySign = new Map<string, Keyword>([
  ["#", ":heading-1"],
  ["##", ":heading-2"],
  ["###", ":heading-3"],
  ["####", ":heading-4"],
  ["-", ":list"],
  ["*", ":list"],
  ["1.", ":list-numbered"],
  ["1)", ":list-numbered"],
  ["[]", ":list-check"],
  ["[ ]", ":list-check"],
  [">", ":quote"],
]);

/** A sign and a space at the start of a text choose its kind, and go. */
const spaceAfterSign: KeyMethod = (context) => {
  const { send, paragraph, field, view } = context;
  const { offset } = view.selection;
  const sign = view.text.slice(0, offset);
  const kind = kindsBySign.get(sign);
  if (!kind || isSelecting(context) || staysWhole(context) || field !== ":content") return DEFAULT;
  // The space comes first, so that undoing gives back all that was typed.
  view.insertText(" ");
  send(":paragraphs/set-kind", {
    "paragraph-id": paragraph.id,
    kind,
    "typed-text": `${sign} `,
    "force-clear?": true,
    "focus-offset": offset + 1,
  });
  return HANDLED;
};

const endTransition =
  (sign: ":" | "."): KeyMethod =>
  (context) => {
    const { send, paragraph, view, "order-path": path } = context;
    if (!isAtEnd(context) || staysWhole(context) || !isTransition(`${view.text}${sign}`)) return DEFAULT;
    send(":change-to-transition", {
      "paragraph-id": paragraph.id,
      "order-path": path,
      offset: view.text.length,
      sign,
    });
    return HANDLED;
  };

const documentMethods: KeyMethods = {
  Enter: enterInDocument,
  "*": thirdSign("*"),
  "-": thirdSign("-"),
  "#": thirdSign("#"),
};
const listMethods: KeyMethods = { ...documentMethods, Tab: indentBy(1), "S-Tab": indentBy(-1) };

const methodsByKind: { readonly [kind: string]: KeyMethods } = {
  ":action": {
    Space: (context) => {
      if (isDoubleSpace(context)) return changeKind(context, ":character", "clear?");
      return beginHeading(context);
    },
    Tab: (context) => (context.view.text === "" ? changeKind(context, ":character", "tabbed?") : HANDLED),
    ":": endTransition(":"),
    ".": endTransition("."),
  },
  ":character": {
    "S-Enter": shiftEnter,
    // A scene often ends, and the next begins, right after a line of dialogue, where Enter makes a cue.
    Space: (context) =>
      isDoubleSpace(context) ? changeKind(context, ":action", "clear?") : beginHeading(context),
    Tab: (context) =>
      context.view.text === "" ? changeKind(context, ":action", "tabbed?") : openParenthetical(context),
    "S-Tab": (context) => changeKind(context, ":action", "tabbed?"),
    ":": endTransition(":"),
    ".": endTransition("."),
  },
  ":dialogue": {
    "S-Enter": (context) => {
      const { send, paragraph, "order-path": path } = context;
      if (paragraph["alt?"]) {
        // Safe: the order of alternates names their line.
        const line = path[2] as ParagraphId;
        send(":alts/create", { "paragraph-id": line, "focus-alt?": true, content: emptyRichText });
        return HANDLED;
      }
      if (isBlank(context)) return HANDLED;
      send(":insert-kind-after", { ...after(context), kind: ":dialogue", "shift-enter?": true });
      return HANDLED;
    },
    Tab: (context) => {
      if (isBlank(context)) return changeKind(context, ":parens", "tabbed?");
      context.send(":paragraph/tabbed-dialogue", { ...after(context), ...context.view.selection });
      return HANDLED;
    },
    "(": (context) => {
      if (isBlank(context)) return changeKind(context, ":parens", undefined);
      const { offset } = context.view.selection;
      context.send(":focus/catch-up", null);
      const { text, selection } = context.view;
      // Unlike in "dog(s)", the word at the end may be one that a co-writer is still writing.
      const isInWord = selection.offset === offset && /[\p{L}\d]$/u.test(text);
      return isAtEnd(context) && !isInWord ? openParenthetical(context) : DEFAULT;
    },
  },
  ":dual": {
    Enter: enterInDual,
    "S-Enter": (context) => {
      if (context.field !== ":content" && context.field !== ":right-content") return enterInDual(context);
      context.view.insertText("\n");
      return HANDLED;
    },
    Backspace: backspaceInDual,
    Delete: () => DEFAULT,
  },
  ":parens": {
    Enter: insertNext,
    // Shift may still be down from the closing bracket. Nobody wants a second parenthetical.
    "S-Enter": insertNext,
    // Who writes on means the speech, which may stand below already.
    Space: (context) => {
      if (!isAtEnd(context) || staysWhole(context) || !IN_BRACKETS.test(context.view.text)) return DEFAULT;
      context.send(":insert-next-after", { ...after(context), "writes-on?": true });
      return HANDLED;
    },
    // The closing bracket is there already, and a practised hand types it all the same.
    ")": (context) => {
      const { text, selection } = context.view;
      const isBeforeLast = !isSelecting(context) && text.slice(selection.offset) === ")";
      const isBalanced = text.split("(").length <= text.split(")").length;
      return isBeforeLast && isBalanced ? focusField(context, ":content", ":end") : DEFAULT;
    },
    Backspace: deleteParenthetical(":up"),
    Delete: deleteParenthetical(":down"),
  },
  ":scene": {
    Tab: ({ view }) => {
      const text = view.text.trim();
      const hasSpace = view.text.slice(0, view.selection.offset).endsWith(" ");
      if (text !== "" && !text.endsWith("-")) view.insertText(hasSpace ? "- " : " - ");
      return HANDLED;
    },
    Enter: (context) => {
      const isTime = sceneHeadingCompletionPart(context.view.text)[0] === ":time-of-day";
      const rest = context["ios?"] && !isTime ? wantedRest(context) : undefined;
      if (rest === undefined) return enter(false)(context);
      context.view.insertText(rest);
      return HANDLED;
    },
    "S-Enter": shiftEnter,
    // A new script begins with a heading, and many writers with "FADE IN:".
    ":": endTransition(":"),
    ".": endTransition("."),
  },
  ":source/page": {
    // Who has selected words there is reading. At a caret they may correct what was badly read.
    Space: (context) => {
      if (!isSelecting(context)) return DEFAULT;
      context.send(":focus/scroll-by", {});
      return HANDLED;
    },
  },
  ":transition": { "S-Tab": (context) => changeKind(context, ":character", "tabbed?") },
  ":general": { ...documentMethods, Space: spaceAfterSign },
  ":quote": documentMethods,
  ...Object.fromEntries([...headingKinds].map((kind) => [kind, documentMethods])),
  ...Object.fromEntries([...listKinds].map((kind) => [kind, listMethods])),
};

/** The keys of the list of completions while it offers something. */
function autocompleterKey(key: string, context: KeyContext): boolean | undefined {
  const { send, paragraph, view } = context;
  const id = { "paragraph-id": paragraph.id };
  if (!isAutocompleteVisible(paragraph.autocompleter)) return undefined;
  switch (key) {
    case "ArrowDown":
    case "ArrowUp":
      if ((paragraph.autocompleter?.suggestions?.length ?? 0) < 2) return undefined;
      send(":autocompleter/move", { ...id, by: key === "ArrowDown" ? 1 : -1 });
      return HANDLED;
    case "Escape":
      send(":autocompleter/reset", { ...id, "dismiss?": true });
      return HANDLED;
    case "Tab": {
      // In an empty cue Tab goes back to action.
      if (paragraph.kind === ":character" && view.text === "") return undefined;
      const rest = offeredRest(context);
      if (rest === undefined) return undefined;
      view.insertText(rest);
      return HANDLED;
    }
    default:
      return undefined;
  }
}

/** A translation follows its paragraph: it has no kind of its own, and is neither split nor joined. */
function translationKey(key: string, context: KeyContext): boolean {
  const { send, paragraph, field, view, "order-path": path } = context;
  if (key === "Tab" || key === "S-Tab") return focusField(context, ":content", ":end");
  if (key.endsWith("Enter") && key !== "Mod-A-Enter") {
    if (isAtEnd(context)) send(":insert-next-after", { ...after(context), field });
    return HANDLED;
  }
  const texts = [paragraph.content, ...values(paragraph.translations)];
  if (key !== "Backspace" || view.text !== "" || texts.some((text) => text?.t)) return DEFAULT;
  send(":paragraphs/delete", { "paragraph-id": paragraph.id, "order-path": path, direction: ":up", field });
  return HANDLED;
}

/** Whether the key leads from the end of a line to the next one. In a dual dialogue it may go on in the same speech; a bracket looks itself. */
export const endsLine = (key: string, kind: Keyword): boolean =>
  key.endsWith("Enter") ? kind !== ":dual" : kind === ":dialogue" && key === "Tab";

/**
 * What a key does in a field of a paragraph; the key has the editor's name for it, such as "S-Enter". Answers
 * whether the editor should go on with the key as usual.
 */
export function paragraphKey(chord: string, context: KeyContext): boolean {
  // Shift may still be down from the sign before it, such as a bracket.
  const key = chord.replace(/^S-(?=(Space|Backspace)$)/, "");
  if (typeof context.field !== "string") return translationKey(key, context);
  const answer = autocompleterKey(key, context);
  if (answer !== undefined) return answer;
  const { paragraph, view, "shown-name": name } = context;
  if (name && view.text === "" && /^(Tab|(S-)?Enter)$/.test(key) && !staysWhole(context)) {
    view.insertText(name);
    if (key === "Tab") return HANDLED;
  }
  const { kind } = paragraph;
  const methods = Object.hasOwn(methodsByKind, kind) ? methodsByKind[kind] : undefined;
  return (methods?.[key] ?? defaultMethods[key])?.(context) ?? DEFAULT;
}
