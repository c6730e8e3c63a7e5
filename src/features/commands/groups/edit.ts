import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import type { StyleMark } from "@client/editing/events";
import { currentOrder, focusedId } from "@client/editing/focus/focus-ops";
import { type Keyword, nameOf } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type CommandEntry, forApple, keys, notForApple } from "../command-entry";
import { isActive } from "../contexts";

export const forFocused =
  (run: (paragraph: { readonly "paragraph-id": ParagraphId }) => AppEvent) => (state: State) => {
    const id = focusedId(state);
    return id && run({ "paragraph-id": id });
  };

/** One event serves a field and several paragraphs, so nothing is toggled twice. */
const style = (chord: string, mark: StyleMark, id: Keyword, ...descs: readonly string[]): CommandEntry => ({
  ...keys(chord),
  "required-contexts": [":editing", ":focused"],
  event: event(":focus/format", { format: [mark] }),
  descs,
  icon: `:format/${nameOf(mark)}`,
  "icon-size": 14,
  "shortcut-id": id,
});

const insertImage: CommandEntry = {
  "excluded-contexts": [":merge"],
  event: event(":images/add"),
  descs: ["Insert image below", "Insert picture", "Add image below", "Upload image"],
};

/** In documents the assistant has these keys. */
const saveAlternate: CommandEntry = {
  "required-contexts": [":editing", ":open-line"],
  "excluded-contexts": [":merge"],
  event: forFocused((paragraph) => event(":alts/create", paragraph)),
  descs: ["Save paragraph as alternate", "Add alternate paragraph", "Add paragraph alts"],
  "shortcut-id": ":alts/save",
};

const nextAlternate: CommandEntry = {
  "required-contexts": [":editing", ":focused", ":paragraph/has-alts"],
  event: event(":alts/switch-next"),
  descs: ["Switch next paragraph alternate into document", "Cycle between paragraph alts"],
  "shortcut-id": ":alts/cycle",
};

const copyInApp = (key: string, cuts: boolean): CommandEntry => ({
  ...keys(`Mod+${key}`),
  "required-contexts": [":editing", ":ios?", ":macro?"],
  event: event(":clipboard/copy-paragraphs", { "cut?": cuts, "system-clipboard?": true }),
  "hide?": true,
});

const overSelection = { "required-contexts": [":editing", ":macro?"], "hide?": true } as const;

const typeOver = (key: string): CommandEntry => ({
  key,
  contexts: [":macro?"],
  event: event(":selection/delete", { typed: key }),
  "on-body?": true,
  "hide?": true,
});

const typedCharacters = "§1234567890-=qwertyuiop[]asdfghjkl;'\\`zxcvbnm,./±!@#$%^&*()_+{}:\"|<>?~";

/** These work in the text as well as beside it, and do nothing in a title. Without a caret the browser keeps them for its tabs. */
const kindEntries = (digit: number): readonly CommandEntry[] => [
  {
    ...keys(`Mod+${digit}`),
    event: event(":paragraphs/set-kind-num", { "use-focus?": true, "kind-num": digit }),
    "match-fn": (state) => isActive(state, ":editing") && isActive(state, ":focused"),
    "hide?": true,
  },
  {
    ...keys(`Mod+${digit}`),
    "required-contexts": [":editing", ":text-format-menu"],
    event: event(":element-mode/key", { key: digit, "exit?": true }),
    "hide?": true,
  },
];

export const editEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+z"),
    contexts: [":editing", ":workplace"],
    event: event(":undo"),
    descs: ["Undo"],
    "from-stored?": true,
    "shortcut-id": ":format/undo",
  },
  // Buttons show the first of both ways. Apple's systems know only the second.
  {
    ...keys("Mod+y"),
    contexts: [":editing", ":workplace"],
    event: event(":redo"),
    "from-stored?": true,
    descs: ["Redo"],
    ...notForApple,
    "shortcut-id": ":format/redo",
  },
  {
    ...keys("Mod+Shift+z"),
    contexts: [":editing", ":workplace"],
    event: event(":redo"),
    "from-stored?": true,
    descs: ["Redo"],
    "shortcut-id": ":format/redo",
  },
  style("Mod+b", ":b", ":format/bold", "Bold", "Toggle Bold"),
  style("Mod+i", ":i", ":format/italic", "Italic", "Toggle Italic"),
  style("Mod+u", ":u", ":format/underline", "Underline"),
  style("Mod+Shift+u", ":upper-case", ":format/upper-case", "Upper-case", "Format all-caps"),
  style("Mod+Shift+x", ":s", ":format/strike", "Strike-through", "Strike-thru"),
  {
    ...keys("Mod+Shift+e"),
    "required-contexts": [":page", ":editing", ":open-line"],
    event: event(":selection/center-paragraph"),
    descs: ["Align: center", "Center paragraph"],
    apps: ["kestranepro"],
    icon: ":format/align-center",
    "icon-size": 14,
    "shortcut-id": ":format/center",
  },
  {
    "required-contexts": [":page", ":editing", ":focused"],
    event: event(":footnotes/insert", { "from-command?": true }),
    descs: ["Insert footnote", "Add footnote"],
    apps: ["plumetta"],
    icon: ":format/footnote",
    "icon-size": 14,
  },
  { ...saveAlternate, ...keys("Mod+Alt+a"), apps: ["kestranepro"] },
  { ...saveAlternate, apps: ["plumetta"] },
  {
    ...keys("Mod+Alt+h"),
    "required-contexts": [":editing", ":focused"],
    "excluded-contexts": [":merge"],
    event: event(":history/open", {}),
    descs: ["Show paragraph history", "Who changed this paragraph"],
    "no-focus-recovery?": true,
    "shortcut-id": ":history/paragraph",
  },
  {
    "required-contexts": [":editing", ":focused", ":main-draft?"],
    "excluded-contexts": [":typing/notes", ":typing/stash"],
    event: event(":scenes/toggle-scene-numbers"),
    descs: ["Toggle scene number assignment"],
    apps: ["kestranepro"],
    "shortcut-id": ":scenes/numbers",
  },
  {
    ...keys("Mod+Alt+a"),
    "required-contexts": [":ai-features?"],
    event: forFocused((paragraph) => event(":alts/add-ai-edit-session", paragraph)),
    descs: ["Revise paragraph with AI", "Edit paragraph with AI"],
    apps: ["plumetta"],
    "no-focus-recovery?": true,
    "shortcut-id": ":alts/ai-edit",
  },
  {
    ...keys("Mod+Shift+a"),
    "required-contexts": [":editing", ":focused", ":paragraph/has-alts"],
    event: event(":history/open", { tab: ":alts" }),
    descs: ["Open paragraph alternates"],
    "no-focus-recovery?": true,
  },
  { ...nextAlternate, ...keys("Alt+Shift+a"), ...notForApple },
  { ...nextAlternate, ...keys("Mod+Alt+Shift+a"), ...forApple },
  { ...insertImage, "required-contexts": [":editing", ":focused"], apps: ["plumetta"] },
  { ...insertImage, "required-contexts": [":typing/notes"] },
  copyInApp("c", false),
  copyInApp("x", true),
  { key: "Tab", ...overSelection },
  { key: "Backspace", ...overSelection, event: event(":selection/delete", { direction: ":up" }) },
  { key: "Delete", ...overSelection, event: event(":selection/delete", { direction: ":up" }) },
  { key: "Enter", ...overSelection, event: event(":selection/delete", { typed: "" }) },
  {
    key: "Escape",
    contexts: [":!autocompleter"],
    events: [event(":ui/escape"), event(":search/close"), event(":notes.list/reset-filter")],
    "hide?": true,
  },
  {
    ...keys("Mod+Alt+f"),
    contexts: [":editing"],
    "excluded-contexts": [":merge", ":outlining"],
    event: ({ edit }) => {
      const id = edit?.selection?.["focus-id"];
      return id ? event(":format-menu/toggle", { "paragraph-id": id }) : undefined;
    },
    descs: ["Paragraph margins"],
    apps: ["kestranepro"],
  },
  {
    ...keys("Mod+d"),
    "required-contexts": [":format-check"],
    event: event(":format-check/next-issue"),
    descs: ["Next formatting issue"],
  },
  {
    ...keys("Mod+Alt+Enter"),
    "required-contexts": [":format-check"],
    event: event(":format-check/fix-from-shortcut"),
    descs: ["Apply formatting fix"],
  },
  ...[...typedCharacters].flatMap((key) => [
    typeOver(key),
    { ...typeOver(key.toUpperCase()), "shift?": true },
  ]),
  ...Array.from({ length: 10 }, (_, digit) => kindEntries(digit)).flat(),
];

function makeOrBreakDual(state: State): AppEvent {
  const place = { "order-path": currentOrder(state) };
  const isDual = paragraphById(state, focusedId(state))?.kind === ":dual";
  return isDual ? event(":dual/break", place) : event(":dual/create", place);
}

/** The keys that the menus show for "Make dual" and "Break dual"; they belong to no group. */
export const dualDialogueEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+Alt+u"),
    "required-contexts": [":page", ":editing", ":open-line"],
    event: makeOrBreakDual,
    descs: ["Dual dialogue"],
    apps: ["kestranepro"],
    "shortcut-id": ":dual/toggle",
  },
];
