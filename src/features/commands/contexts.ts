import type { TopicKind } from "@client/core/routes/topics";
import {
  isMergeTopic,
  isNarrowWindow,
  isScheduleMode,
  isScriptHidden,
  isTrackingChanges,
  isUiToggled,
  uiSetting,
} from "@client/core/state/accessors";
import { isGuest } from "@client/core/state/account";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { focusedId, focusPosition } from "@client/editing/focus/focus-ops";
import { isOpenLine } from "@client/editing/paragraphs/kind-events";
import { isFloating } from "@client/shell/layout/layout-state";
import { isAiEnabled } from "@features/ai/enabled";
import { mayComment } from "@features/comments/state";
import { layoutFor } from "@features/outline/queries";
import type { BoardLayout } from "@features/outline/state";
import { equal, getIn, type Keyword, lookup, values } from "@model/data";
import { type ContainerKind, containerKind } from "@model/document/containers";
import { screenplayElementTable } from "@model/document/element-kinds";
import { isAutocompleteVisible } from "@model/document/keys/autocompleter";
import { paragraphById } from "@model/document/paragraph";

type Test = (state: State) => unknown;

const at =
  (...path: readonly Keyword[]): Test =>
  (state) =>
    getIn(state, path);

const toggled =
  (flag: Keyword): Test =>
  (state) =>
    isUiToggled(state, flag);

const onTopics =
  (...kinds: readonly TopicKind[]): Test =>
  ({ topic }) =>
    topic && kinds.includes(topic[0]);

const sidebarTab =
  (tab: Keyword): Test =>
  ({ edit }) =>
    [edit?.sidebar, edit?.["sidebar-right"]].some(
      // A pinned sidebar goes on showing its last tab when the pointer has left it.
      (sidebar) => (sidebar?.tab ?? (!isFloating(sidebar) && sidebar?.["last-tab"])) === tab,
    );

const typingIn =
  (container: ContainerKind): Test =>
  (state) => {
    const path = state.edit?.selection?.["order-path"];
    return path && containerKind(state, path) === container;
  };

const focused = (state: State) => paragraphById(state, focusedId(state));

const versionTopics = [
  ":snapshots",
  ":snapshots/compare",
  ":snapshots/compare-current",
  ":revisions",
] as const;
const showsEditableDocument = onTopics(":drafts", ":merge");
const showsDocument = onTopics(":drafts", ":merge", ":reviews", ...versionTopics);
/** A schedule is a document without any text: nothing in it can be paged or formatted. */
const showsText: Test = (state) => showsDocument(state) && !isScheduleMode(state);
/** A narrow window shows the page, also when a wide one left the draft on its board. */
const showsBoard: Test = (state) => isUiToggled(state, ":outline/board?") && !isNarrowWindow(state);

const showsLayout =
  (layout: BoardLayout): Test =>
  (state) =>
    showsBoard(state) &&
    layoutFor(uiSetting(state, ":board-layout"), state.topic?.[0] === ":drafts") === layout;
const isMacro = at(":edit", ":selection", ":macro?");

/** Each is asked only for an entry that names it, so a key press costs the same in any document. */
const tests = {
  desk: onTopics(":desk", ":desk/project-folder"),
  drafts: onTopics(":drafts"),
  history: onTopics(...versionTopics),
  review: onTopics(":reviews"),
  merge: isMergeTopic,
  document: showsDocument,
  text: showsText,
  page: (state) => showsText(state) && !showsBoard(state),
  editing: (state) => showsEditableDocument(state) && !state.edit?.["readonly?"],
  "readonly?": at(":edit", ":readonly?"),
  bible: at(":edit", ":bible?"),
  "main-draft?": at(":edit", ":draft", ":master"),
  "beat-focused-branch": at(":edit", ":draft", ":info", ":excerpt-config", ":focus-beat-id"),
  "tracking?": isTrackingChanges,
  revisions: isTrackingChanges,
  "revert-mode": at(":edit", ":revert-mode?"),

  "guest?": (state) => isGuest(state["current-account"]),
  "admin?": (state) => state["current-account"]?.["admin?"],
  "ai-features?": isAiEnabled,
  "script?": (state) => !isScriptHidden(state),
  "table-read?": (state) =>
    getIn(state, [":current-account", ":settings", ":table-reads?"]) && !isScriptHidden(state),
  /** It has neither the board nor the sidebars. */
  narrow: isNarrowWindow,
  "desktop?": at(":env-info", ":desktop?"),
  "ios?": at(":env-info", ":ios?"),
  browser: (state) => !state["env-info"]?.["app?"],

  focused: focusedId,
  /** A record such as a note's title takes nothing that is made for lines. */
  "open-line": (state) => isOpenLine(state, focused(state)),
  "macro?": isMacro,
  "macro-selection": ({ edit }) => {
    const { "macro?": isSelecting, "anchor-id": anchor, "head-id": head } = edit?.selection ?? {};
    return isSelecting && anchor !== head;
  },
  "micro-selection": (state) => {
    const id = focusedId(state);
    const { length, anchor, head } = (id && focusPosition(state, id)) || {};
    return !isMacro(state) && (length || anchor !== head);
  },
  "typing/script": typingIn(":document"),
  "typing/notes": typingIn(":note"),
  "typing/stash": typingIn(":stash"),
  "focused-beat": (state) => focused(state)?.kind === ":outline/beat",
  "paragraph-focused": (state) => lookup(screenplayElementTable, focused(state)?.kind ?? ":none"),
  "paragraph/has-alts": (state) => focused(state)?.alts?.length,
  "paragraph/has-beat": (state) => focused(state)?.kind === ":outline/beat" || focused(state)?.["beat-id"],
  autocompleter: ({ edit }) => Array.from(values(edit?.autocompleter)).some(isAutocompleteVisible),
  "text-format-menu": ({ edit }) => edit?.["element-mode"]?.["active?"] || edit?.["element-mode"]?.["tfm?"],
  tagging: ({ edit }) => equal(edit?.selection?.["order-path"], [":document", ":production", ":taggings"]),

  /** A note is worked out beside the page, in the place of the right sidebar. */
  develop: (state) => editorView(state) === ":research",
  outlining: showsBoard,
  columns: showsLayout(":columns"),
  "graph-view": showsLayout(":arc"),
  "beat-focused": (state) =>
    getIn(state, [":edit", ":outline", ":beat-id"]) || focused(state)?.kind === ":outline/beat",
  "breakdown-mode": at(":edit", ":breakdown-mode", ":open?"),
  // Its card stands over the page, and nobody mends a text unseen.
  "format-check": (state) => state.edit?.["format-check"]?.["enabled?"] && !showsBoard(state),
  // A prompt above the dialog has the keys to itself.
  "export-open": (state) => state.edit?.["doc-menu"]?.["export-open?"] && !state.edit?.ui?.prompt,
  /** A dialog in which the draft is edited. */
  workplace: at(":edit", ":history", ":workplace"),
  support: at(":edit", ":sidebar", ":support-open?"),
  palette: toggled(":ui.commands/modal"),
  searching: toggled(":search/open?"),
  "changes-menu": toggled(":snapshots/changes-menu-open"),
  "ai-research": toggled(":notes/ai-research?"),
  "notes-list": (state) => sidebarTab(":notes")(state) || uiSetting(state, ":mobile/editor-tab") === ":notes",
  "sidebar/changes": sidebarTab(":changes"),
  "sidebar/drafts": sidebarTab(":drafts"),
  "comments-open": ({ edit }) => edit?.comments?.["open-comment-id"],
  "comment-highlighted": ({ edit }) => edit?.comments?.hovered?.size,
  commenting: ({ edit }) => edit?.comments?.["new-comment"],
  "may-comment": (state) => showsDocument(state) && mayComment(state),
} satisfies Record<string, Test>;

type Name = keyof typeof tests;

/** A situation in which commands apply; with "!" its opposite. */
export type CommandContext = `:${Name}` | `:!${Name}`;

export function isActive(state: State, context: CommandContext): boolean {
  const isNegated = context[1] === "!";
  // Safe: the type of a context is made of these names.
  const test: Test = tests[context.slice(isNegated ? 2 : 1) as Name];
  return Boolean(test(state)) !== isNegated;
}

/** From the general to the particular. */
const levels: readonly (readonly CommandContext[])[] = [
  [":browser", ":admin?", ":ios?"],
  [":outlining", ":desk", ":history", ":editing"],
  [":readonly?", ":beat-focused-branch", ":revisions", ":macro?", ":revert-mode", ":main-draft?"],
  [":macro-selection", ":focused", ":open-line", ":micro-selection"],
  [
    ":comments-open",
    ":paragraph-focused",
    ":typing/script",
    ":typing/notes",
    ":comment-highlighted",
    ":focused-beat",
    ":typing/stash",
  ],
  [
    ":export-open",
    ":changes-menu",
    ":ai-research",
    ":support",
    ":palette",
    ":sidebar/changes",
    ":searching",
    ":paragraph/has-alts",
    ":format-check",
  ],
];

/** The level of the most particular one; -1 when none has a level. */
export const specificity = (contexts: readonly CommandContext[]): number =>
  levels.findLastIndex((level) => level.some((context) => contexts.includes(context)));
