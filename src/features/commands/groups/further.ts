// Commands without keys of their own. The palette offers them where they have something to do.
import { event } from "@client/core/loop/events";
import { mayAct } from "@client/core/records/rights";
import { editedScript } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isScriptHidden } from "@client/core/state/accessors";
import { type ProductionMode, productionMode } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import { lookup } from "@model/data";
import { orderIds, paragraphById } from "@model/document/paragraph";
import { serviceFacts } from "@model/product/service-facts";
import { type CommandEntry, forApple, keys, notForApple } from "../command-entry";
import { forFocused } from "./edit";

const stepNote = (dir: ":back" | ":forward") => (state: State) => {
  const location = state.edit?.["research-mode"]?.["open?"] ? ":research" : ":left-sidebar";
  const history = lookup(state.edit?.notes?.["nav-history"], location) ?? [];
  const next = (lookup(state.edit?.notes?.["nav-cursor"], location) ?? 0) + (dir === ":back" ? -1 : 1);
  return next in history ? event(":notes.nav/step", { dir, location }) : undefined;
};

const stepStoryline = (isBack: boolean) => (state: State) =>
  orderIds(state, [":document", ":outline", ":plots"]).length > 0
    ? event(":outline/filter-plot", { "prev?": isBack })
    : undefined;

function switchSpeaker(state: State) {
  const id = focusedId(state);
  const kind = paragraphById(state, id)?.kind;
  return id && (kind === ":action" || kind === ":character")
    ? event(":paragraphs/toggle-action-character", { "paragraph-id": id })
    : undefined;
}

const textColors = (mark: "highlight" | "text-color", label: string): CommandEntry => ({
  "required-contexts": [":editing", ":focused"],
  event: event(":commands.step/text-colors", {
    mark,
    "step-info": { label, placeholder: "Search colors" },
  }),
  descs: [`${label}...`],
  icon: `:format/${mark}`,
  "icon-size": 14,
});

const meet = (state: State) =>
  serviceFacts(state["extra-data"])["meetings?"] ? event(":drafts.zoom/request-meeting") : undefined;

const inScript = {
  "required-contexts": [":drafts", ":page", ":!bible"],
  "feature-flag": ":breakdown-mode",
  apps: ["kestranepro"],
} as const;

const productionEntry = (mode: ProductionMode, ...descs: readonly string[]): CommandEntry => ({
  ...inScript,
  "excluded-contexts": [":develop", ":narrow"],
  event: (state) =>
    productionMode(state) === mode
      ? undefined
      : event(":nav-bar/production-mode", { mode, "from-menu?": true }),
  descs,
});

const openSchedule = (state: State) =>
  lookup(state.projects, editedScript(state)?.["project-id"] ?? "")?.["schedule-script-id"]
    ? event(":breakdown-mode/open-schedule", { "new-window?": true })
    : undefined;

const findAndReplace: CommandEntry = {
  "required-contexts": [":document", ":editing"],
  events: [event(":search/open"), event(":ui/toggle-on", { flag: ":search/replace" })],
  descs: ["Find and replace..."],
  "no-focus-recovery?": true,
};

export const furtherEntries: readonly CommandEntry[] = [
  { ...productionEntry(":breakdown-mode", "Breakdown Mode"), icon: ":phosphor/tag" },
  { ...productionEntry(":shot-list-mode", "Shot List Mode", "Storyboard"), icon: ":phosphor/camera" },
  {
    ...inScript,
    "required-contexts": [...inScript["required-contexts"], ":editing", ":main-draft?"],
    event: event(":production/publish"),
    "match-fn": (state) => {
      const script = editedScript(state);
      // Without a project, it asks for one first.
      const hasProject = script?.["project-id"] && !script["project-deleted?"];
      return !hasProject || mayAct(state, ":projects/create-schedule") === true;
    },
    descs: ["Publish or update schedule"],
    icon: ":phosphor/calendar-plus",
  },
  {
    ...inScript,
    event: openSchedule,
    descs: ["Open schedule", "Stripboard", "Call sheets"],
    icon: ":phosphor/calendar",
  },
  {
    "required-contexts": [":text", ":!review"],
    event: event(":reports/toggle", { tab: ":cast-report" }),
    "match-fn": (state) => !isScriptHidden(state),
    descs: ["Reports"],
    apps: ["kestranepro"],
    icon: ":sidebar/status",
  },
  {
    "required-contexts": [":drafts", ":page", ":editing"],
    "excluded-contexts": [":develop"],
    event: event(":format-check/enable"),
    descs: ["Format Check"],
    apps: ["kestranepro"],
    icon: ":phosphor/list-magnifying-glass",
  },
  {
    "required-contexts": [":drafts", ":text", ":editing"],
    event: event(":drafts/start-revision-tracking"),
    descs: ["New revision: blue, pink pages"],
    apps: ["kestranepro"],
  },
  {
    "required-contexts": [":drafts", ":may-comment"],
    "excluded-contexts": [":develop"],
    event: event(":chat/open-active"),
    descs: ["Start a chat"],
    icon: ":phosphor/chats-circle",
    "no-focus-recovery?": true,
  },
  {
    "excluded-contexts": [":guest?"],
    events: [event(":transition", { topic: topic(":desk") }), event(":scripts/new", { "import?": true })],
    descs: ["Import..."],
  },
  {
    "required-contexts": [":text", ":editing"],
    event: event(":doc-menu/open-doc-settings"),
    descs: ["Document layout", "Double spacing", "Line spacing"],
    apps: ["plumetta"],
  },
  {
    "required-contexts": [":editing", ":typing/script", ":open-line"],
    "excluded-contexts": [":merge"],
    event: forFocused((paragraph) => event(":paragraphs/page-break", paragraph)),
    descs: ["Begin a new page with this paragraph", "Page break"],
  },
  {
    "required-contexts": [":drafts", ":editing"],
    event: meet,
    descs: ["Start or join video meeting", "Zoom call"],
    icon: ":phosphor/video-camera",
  },
  textColors("highlight", "Highlight text"),
  textColors("text-color", "Text color"),
  {
    contexts: [":macro?", ":micro-selection"],
    "required-contexts": [":editing", ":page"],
    "excluded-contexts": [":typing/stash"],
    event: event(":stash/selection"),
    descs: ["Stash selection"],
    icon: ":phosphor/stack-plus",
    "icon-size": 14,
  },
  { ...findAndReplace, ...keys("Mod+h"), ...notForApple, "from-inputs": ["search-input", "replace-input"] },
  { ...findAndReplace, ...forApple },
  {
    "required-contexts": [":text"],
    event: stepNote(":back"),
    descs: ["Back to the note opened before"],
  },
  {
    "required-contexts": [":text"],
    event: stepNote(":forward"),
    descs: ["Forward to the note opened after"],
  },
  {
    "required-contexts": [":text"],
    "excluded-contexts": [":readonly?"],
    event: event(":notes/open-or-create-style"),
    descs: ["Open style note", "Style guide"],
    "no-focus-recovery?": true,
  },
  {
    "required-contexts": [":graph-view"],
    event: stepStoryline(false),
    descs: ["Show next storyline alone"],
  },
  {
    "required-contexts": [":graph-view"],
    event: stepStoryline(true),
    descs: ["Show previous storyline alone"],
  },
  {
    "required-contexts": [":page", ":editing", ":typing/script"],
    "excluded-apps": ["plumetta"],
    event: switchSpeaker,
    descs: ["Switch between action and character"],
  },
  {
    "required-contexts": [":desktop?"],
    event: event(":window/toggle-maximize"),
    descs: ["Maximize window", "Restore window size"],
    "no-focus-recovery?": true,
  },
];
