/*
 * Importing this module registers the AI views at their places in the shell and lays the prompt
 * modal over the editor. It also watches the connected flag of the channel: a change there
 * dispatches `:ai/check-line`, whose handler ends the waiting of a running task and of an image
 * generation.
 */
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { placeOverEditor, placeView } from "@client/shell/places";
import { EditsTools } from "./edits/EditsTools";
import { PromptModal } from "./edits/PromptModal";
import { ImageButton } from "./ImageButton";
import { generationPath } from "./image-events";
import { TasksPanel } from "./tasks/TasksPanel";
import { tasksPath } from "./tasks/task-events";
import "./edits/palette-step";
import "./ai.css";

placeView("ai/tasks", TasksPanel);
placeView("ai-edits", EditsTools);
placeView("ai/note-tools", ImageButton);
placeOverEditor(PromptModal);

declare module "@client/core/loop/events" {
  interface Events {
    ":ai/check-line": null;
  }
}

// What the service would have answered is lost with the line, so nothing may go on waiting for it.
handle(":ai/check-line", ({ state }) => {
  // Either kind of waiting is enough to go on; with neither there is nothing to clear.
  const isWaiting = state.edit?.ai?.tasks?.["loading?"] || state.edit?.["image-gen"];
  // The watcher fires on reconnecting too, and then the waiting is left as it is.
  if (!isWaiting || isChannelConnected(state)) return undefined;
  return {
    "apply-ops": [setAt([...tasksPath, ":loading?"], false), { p: generationPath, set: null }],
  };
});

afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":ai/check-line"));
