/*
 * Drives the outline and question events through a test window and checks the state they leave
 * behind. The service is played by the tests themselves, which dispatch its answers by hand and
 * can so send them late or twice over. The first test follows a request id through cancelling and
 * asking anew; the second follows the text of a question from its field to the service.
 */
import "@client/editing/client";
import "@client/ui/client";
import type { AppEvent } from "@client/core/loop/events";
import { event } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import "@client/core/routes/transition";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/sync/undo";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { boardOf } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import { outlineFields } from "./suggestion-events";

const topic = [":drafts", "d" as DraftId] as const;

/**
 * The channel has to be connected, or a request would turn into an error at once. Events under
 * "dispatch-after" are run too, since the question's field is emptied by one.
 */
const open = () =>
  testSystem({
    state: {
      topic,
      document: { paragraphs: {}, "paragraph-order": [] },
      "env-info": { app: "plumetta", channel: { "connected?": true } },
      edit: { "my-role": "author", draft: { id: "d" } },
    } as unknown as State,
    run: ["dispatch-after"],
  });

const setValue = (setting: string, t: string) => event(":ui/set-value", { setting, value: { t } } as never);

test("only the outline that is still waited for comes, as one step that undo takes back", () => {
  const window = open();
  const board = () => boardOf(window.state as never);
  // Returns the id that the start handler stored for this draft, which an answer must carry to be
  // let in.
  const ask = (): string => {
    window.dispatch(event(":ai.outlining/start"));
    return lookup(window.state["wanted-outlines"], topic)!;
  };
  // The text, "Late" or "Flood", shows on the board which of the answers got in.
  const answer = (id: string, text: string): AppEvent =>
    event(":ai.outlining.backend/done", {
      topic,
      "request-id": id,
      changes: [{ change: "add", id: "x", text, "scene-kind": ":heading-1" }] as never,
    });
  window.dispatch(setValue(outlineFields("d").idea, "A flood"));
  const first = ask();
  window.dispatch(event(":ai.outlining/cancel"));
  // Cancelling has removed the first id, so this answer matches nothing and the board stays empty.
  window.dispatch(answer(first, "Late"));
  expect(board()).toBe("");
  const second = ask();
  // Now an outline is wanted again, but under the second id, so the first answer is still refused.
  window.dispatch(answer(first, "Late"));
  window.dispatch(answer(second, "Flood"));
  expect(board()).toBe("New Act: Flood");
  // A single undo has to empty the board, act and heading together.
  window.dispatch(event(":undo"));
  expect(board()).toBe("");
});

test("a question stays in its field until the service has it, and is asked once", () => {
  const window = open();
  const field = () => uiSetting(window.state, ":ai-outlining-question");
  // Counts how often a question was handed over for sending, which is the step before the service
  // gets it.
  const asked = () => window.events().filter(([id]) => id === ":when-all-sent").length;
  window.dispatch(setValue(":ai-outlining-question", "Shorter?"));
  window.dispatch(event(":ai.outlining.question/run"));
  // The first run has set the asking state, so this one does nothing and the count stays at 1.
  window.dispatch(event(":ai.outlining.question/run"));
  expect([asked(), field()]).toEqual([1, { t: "Shorter?" }]);
  // Without a request id the error belongs to a question: it ends the asking, keeps the text and
  // lets the next run through.
  window.dispatch(event(":ai.outlining.backend/error", { topic }));
  expect(field()).toEqual({ t: "Shorter?" });
  window.dispatch(event(":ai.outlining.question/run"));
  // The question that the service took equals the text in the field, so the field is emptied.
  window.dispatch(event(":ai.outlining.session/running", { topic, "session-id": "s", question: "Shorter?" }));
  expect([asked(), field()]).toEqual([2, { t: "" }]);
});
