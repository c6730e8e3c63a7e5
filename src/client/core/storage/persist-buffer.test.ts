import { mainOrder } from "@model/document/paragraph";
import type { OperationList } from "@model/operations/undoing/squash";
import { expect, test } from "vitest";
import { topic } from "../routes/topics";
import { openPersistBuffer, type PersistMessage } from "./persist-buffer";

const draft = topic(":drafts", "d1");
const change = (step: { p: number; i: string } | { p: number; d: string }): OperationList => [
  [":change-content", { "paragraph-id": "p1", change: [step] }],
];
const type = (p: number, i: string, where = draft): PersistMessage => ({
  topic: where,
  ops: change({ p, i }),
});
const insertion: PersistMessage = {
  topic: draft,
  ops: [
    [
      ":insert-paragraphs-after",
      { path: mainOrder, paragraphs: [{ id: "p1", kind: ":action", content: { t: "" } }] },
    ],
  ],
};
const clean: PersistMessage = { event: [":db/clean-wip", { topic: draft }] };
const read: PersistMessage = { event: [":db/read-wip", { topic: draft }] };

/** The commands and events that the messages lead to; the command at `failing` fails. */
async function stored(messages: readonly PersistMessage[], failing = -1): Promise<string> {
  const seen: string[] = [];
  const buffer = openPersistBuffer(
    ([kind], onSuccess, onFailure) => {
      if (kind === ":db/flush") return onSuccess?.(null);
      return seen.push(kind.slice(4, -4)) - 1 === failing ? onFailure?.() : onSuccess?.(seen.length);
    },
    ([id]) => seen.push(id),
  );
  for (const message of messages) buffer(message);
  await new Promise((then) => buffer({ event: [":db/flush"], then }));
  return seen.join(" ");
}

test.each<[string, PersistMessage[], string]>([
  ["typing grows one row", [type(0, "a"), type(1, "b")], "add update"],
  [
    "what was typed during a write is written at once",
    [type(0, "a"), type(1, "b"), type(2, "c")],
    "add update",
  ],
  ["another draft starts its own", [type(0, "a"), type(1, "b", topic(":drafts", "d2"))], "add add"],
  ["so does typing after a cleaning", [type(0, "a"), clean, type(1, "b")], "add clean add"],
  [
    "and on a record that another window may have gone on with",
    [type(0, "a"), read, type(1, "b")],
    "add read add",
  ],
  [
    "and after edits that cancel out",
    [type(0, "a"), { topic: draft, ops: change({ p: 0, d: "a" }) }, type(0, "b")],
    "add update add",
  ],
  [
    "a wrong message is told and stops nothing else",
    [{ topic: draft, "op-lists": [] }, clean],
    ":errored clean",
  ],
  [
    "so is an edit that fits no text, also when it waited behind others",
    [type(0, "a"), insertion, type(5, "b"), clean, type(0, "c")],
    "add add :errored clean add",
  ],
])("%s", async (_, messages, expected) => {
  expect(await stored(messages)).toBe(expected);
});

test.each([
  ["is new", clean, "add :db.wip/edit-missing clean add"],
  ["has been read again", read, "add :db.wip/edit-missing read add"],
])("after an edit that is missing none is stored until the record %s", async (_, between, expected) => {
  expect(await stored([type(0, "a"), type(1, "b"), between, type(2, "c")], 0)).toBe(expected);
});
