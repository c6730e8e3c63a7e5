// @vitest-environment happy-dom
import { standInScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import type { CommentRecord } from "@model/comments/records";
import { dict, setOf } from "@model/data";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "../../../features";
import "../late";
import { TagChips } from "../tags/TagChips";
import { CommentMenu } from "./CommentMenu";

const comment = {
  id: "c",
  "account-id": "ann",
  content: { t: "Why?" },
  info: {},
  "tag-ids": setOf(["t"]),
} as unknown as CommentRecord;

test.each([
  ["a draft", [":drafts", "d"], false, 1],
  // The service makes tags only for those who have the draft.
  ["a review", [":reviews", "r", "d"], false, 0],
  ["a review of one's own draft", [":reviews", "r", "d"], true, 1],
])("a comment in %s: are there tags, and a button for them?", (_, topic, isWriter, count) => {
  const shownId = topic[0] === ":reviews" ? standInScriptId("r") : "s";
  const state = {
    topic,
    "current-account": { id: "ann" },
    edit: { "my-role": "comment", "review-id": "r", draft: { id: "d", "script-id": shownId } },
    scripts: dict([["s", { id: "s", "tag-ids": ["t"] }]]),
    "scripts/custom-tags*": dict([["t", { id: "t", label: "Props" }]]),
    "review-info": dict([["r", { id: "r", "script-id": "s", "writers-side?": isWriter }]]),
  };
  const { dispatch, subscribe } = testSystem({ state: state as unknown as State });
  const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  const element = window.document.body.appendChild(window.document.createElement("div"));
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <TagChips comment={comment} />
        <CommentMenu comment={comment} />
      </AppContext>,
    ),
  );
  expect(element.querySelectorAll("[aria-label='Add reaction']")).toHaveLength(1);
  for (const tagging of [".comment-tag", "[aria-label=Tags]"])
    expect(element.querySelectorAll(tagging), tagging).toHaveLength(count);
  root.unmount();
});
