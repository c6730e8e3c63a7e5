// Commands without keys of their own. The palette offers them where they have something to do.
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import { lookup } from "@model/data";
import { orderIds, paragraphById } from "@model/document/paragraph";
import { serviceFacts } from "@model/product/service-facts";
import type { CommandEntry } from "../command-entry";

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

export const furtherEntries: readonly CommandEntry[] = [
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
  {
    "required-contexts": [":document", ":editing"],
    events: [event(":search/open"), event(":ui/toggle-on", { flag: ":search/replace" })],
    descs: ["Find and replace..."],
    "no-focus-recovery?": true,
  },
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
