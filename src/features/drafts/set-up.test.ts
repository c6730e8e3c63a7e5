import { event } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { type EditorView, editorView } from "@client/core/state/editor-view";
import type { EditState, State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { expect, test } from "vitest";
import "@client/shell/bars/nav-bar-events";
import "@client/ui/interface-state";
import "@features/notes/research/mode-events";
import "@features/outline/board-switch";
import "./set-up";

test.each<[address: string | undefined, chosen: EditorView | undefined, shown: EditorView, edit?: EditState]>(
  [
    ["board", undefined, ":board"],
    ["outline", undefined, ":treatment"],
    ["develop", undefined, ":research"],
    ["board", ":treatment", ":treatment"],
    ["outline", ":script", ":script"],
    ["develop", ":board", ":board"],
    [undefined, ":research", ":research"],
    ["board", ":script", ":board", { "bible?": true }],
  ],
)(
  "a draft at the view %s, where %s is chosen before it has loaded, opens at %s",
  (view, chosen, shown, edit) => {
    const topic = [":drafts", "d"] as unknown as Topic;
    const window = testSystem({
      state: {
        topic,
        "url-target": { view },
        edit: { loading: ":cache", draft: { id: "d" }, ...edit },
      } as State,
    });
    window.dispatch(event(":drafts/first-view"));
    if (chosen) window.dispatch(event(":nav-bar/set-view", { view: chosen }));
    window.dispatch(event(":drafts/initial-view"));
    expect(editorView(window.state)).toBe(shown);
  },
);
