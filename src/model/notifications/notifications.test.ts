import { dict, setOf } from "@model/data";
import { textIn } from "@model/texts/texts";
import { expect, test } from "vitest";
import type { NotificationInfo, NotificationKind } from "./kinds";
import { plainSentence, sentenceOf } from "./sentence";
import { wantsNotification } from "./settings";

const action = (kind: NotificationKind, info: NotificationInfo) => ({
  kind,
  "inserted-at": new Date(),
  "performer-id": "a",
  info: { "performer-name": "Ada", "script-title": "Pilot", "comment-content": "Why?", ...info },
});

test.each([
  [
    "comment-new",
    { "reply-to": "c", "draft-description": " " },
    'Ada replied "Why?" to a comment on Untitled Branch Copy - Pilot',
  ],
  [
    "comment-new",
    { "comment-content": `${"a".repeat(30)}👩‍🚀👩‍🚀b` },
    `Ada commented "${"a".repeat(30)}👩‍🚀…" on Pilot`,
  ],
  [
    "comment-reaction",
    { emoji: "💯", "script-title": "" },
    'Ada reacted 💯 to your comment "Why?" on Untitled Document',
  ],
  [
    "comment-reaction",
    { emoji: "💯", "draft-description": "B" },
    'Ada reacted 💯 to your comment "Why?" on B - Pilot',
  ],
  ["draft-status-changed", {}, "Ada changed Main Draft's (Pilot) status to No status"],
  ["draft-status-changed", { "assigned?": true, "status-message": "" }, "Ada assigned Pilot to you"],
  [
    "draft-status-changed",
    { "assigned?": true, "status-message": "The dialogue pass" },
    'Ada assigned Pilot to you: "The dialogue pass"',
  ],
  ["draft-status-changed", { "status-message": "" }, "Ada updated the status of Pilot"],
  ["draft-status-changed", { "status-message": "Soon" }, 'Ada updated the status of Pilot: "Soon"'],
  ["draft-beat-assigned", { "beat-title": "Storm" }, "You were assigned a block Storm on Pilot"],
] as const)("%s with %o", (kind, info, sentence) => {
  expect(plainSentence(action(kind, info), textIn())).toBe(sentence);
});

test("what people have typed is neither markup nor a placeholder", () => {
  const name = "**x** <b> %2 $&";
  const [first] = sentenceOf(action("collab-joined", { "performer-name": name }), (_, english) => english);
  expect(first).toEqual({ text: name, style: "bold" });
});

const ofScript = (own: object) => dict([["s", own]]);
const off = setOf(["comment-new"]);

test.each([
  ["nothing set", undefined, false, true],
  ["the nearest mode decides", { disabled: ":all", scripts: ofScript({ disabled: ":none" }) }, false, true],
  ["only mentions", { disabled: ":all-but-mentions" }, false, false],
  ["and answers", { disabled: ":all-but-mentions" }, true, true],
  ["a custom choice", { disabled: ":custom", "disabled-kinds": off }, false, false],
  ["counts in no other mode", { "disabled-kinds": off }, false, true],
  [
    "an empty set decides too",
    { disabled: ":custom", "disabled-kinds": off, scripts: ofScript({ "disabled-kinds": setOf() }) },
    false,
    true,
  ],
  ["bad values", { disabled: ":custom", "disabled-kinds": 7, scripts: "x", projects: [3] }, false, true],
])("a comment is told: %s", (_, settings, isAnswer, isWanted) => {
  expect(wantsNotification("comment-new", settings, { "script-id": "s", "project-id": "p" }, isAnswer)).toBe(
    isWanted,
  );
});
