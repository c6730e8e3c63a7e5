/*
 * Drives the backup and recovery handlers through a test system and checks which messages they
 * hand to the host. The tests share one desktop state with an open draft of two paragraphs, and
 * sent() reads the recorded host messages back. One test edits the state between backup attempts,
 * one steps fake timers through a queue of recoveries, and the last takes the desktop flag away
 * and expects silence.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { decode, dict, dictById, setIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, DraftId } from "@model/document/paragraph";
import { afterEach, expect, test, vi } from "vitest";
import "./backup-events";
import "./recovery";

// Vitest hoists the mock above the imports, so ./request already gets this imageFolder when
// ./recovery loads it.
vi.mock("@features/export/local-files", () => ({ imageFolder: () => "" }));
afterEach(() => void vi.useRealTimers());

const id = "d1" as DraftId;
const paragraphs = ["One", "Two"].map((t) => newParagraph(":action", { content: { t } }));
const document = {
  paragraphs: dictById(paragraphs),
  "paragraph-order": paragraphs.map((each) => each.id),
} as Document;

const draft: State = {
  topic: topic(":drafts", id),
  document,
  "env-info": { "desktop?": true },
  "current-account": { id: "a1" },
  edit: { draft: { id, "script-id": "s1" } } as never,
  scripts: dict([["s1", { id: "s1", title: "Heat", subtitle: "2" }]]) as never,
};

const sent = ({ effects }: ReturnType<typeof testSystem>) =>
  effects.flatMap(([name, value]) => (name === "host/events" ? ((value || []) as [string, object][]) : []));

test("offline a draft is backed up once its paragraphs have changed, not for its text", () => {
  const system = testSystem({ state: draft });
  // Effects add up over the whole test, so this is a running total: the same number twice means
  // that the second call sent nothing.
  const check = () => {
    system.dispatch(event(":backup/create-maybe"));
    return sent(system).length;
  };
  const change = (path: Parameters<typeof setIn>[1], value: unknown) => {
    system.system[":app-state"].value = setIn(system.state, path, value);
  };
  expect(check()).toBe(1);
  expect(sent(system)[0]).toMatchObject([
    ":backups/create",
    { title: "Heat – 2", "draft-id": id, "account-id": "a1", markdown: expect.stringContaining("One") },
  ]);
  expect(decode((sent(system)[0]![1] as { data: string }).data)).toEqual(document);

  // New content leaves the total at 1, the shorter paragraph order raises it to 2, and away from
  // the draft's topic it stays there.
  change([":document", ":paragraphs", paragraphs[0]!.id, ":content"], { t: "Changed" });
  expect(check()).toBe(1);
  change([":document", ":paragraph-order"], [paragraphs[1]!.id]);
  expect(check()).toBe(2);
  change([":topic"], topic(":desk"));
  expect(check()).toBe(2);
});

test.each([
  [3, [5, 4, 3]],
  [undefined, [5]],
  [":all", [5, 4, 3, 2, 1]],
] as const)("recovering %s of five backups", (num, expected) => {
  vi.useFakeTimers();
  const names = [1, 3, 5, 2, 4].map((time) => `${time}.kestsnapshot`);
  const system = testSystem({ state: { ...draft, "desk/state": { backups: dict([[id, names]]) } } });
  const asked = () =>
    sent(system).map(([, payload]) => Number.parseInt((payload as { path: string }).path, 10));
  system.dispatch(event(":backup/recover", { "draft-id": id, "user-recovery?": true, ...(num && { num }) }));
  vi.advanceTimersByTime(0);
  expect(asked()).toEqual([5]);
  // The second request is due 2200 ms after the first, so a millisecond earlier only copy 5 has
  // been asked for. The ten seconds that follow cover the last of five, due at 4 * 2200 = 8800 ms.
  vi.advanceTimersByTime(2199);
  expect(asked()).toEqual([5]);
  vi.advanceTimersByTime(10_000);
  expect(asked()).toEqual(expected);
});

test("a browser keeps and recovers nothing", () => {
  const system = testSystem({ state: { ...draft, "env-info": {} } });
  system.dispatch(event(":backup/create-maybe"));
  system.dispatch(event(":backup/recover-last", { "draft-id": id }));
  system.dispatch(event(":backup/prompt-path"));
  expect(sent(system)).toEqual([]);
});
