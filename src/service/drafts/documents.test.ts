/*
 * Exercises the draft store against a store made for each test: drafts are created, changes
 * appended, and the heads, earlier states and logs read back. Where memory matters, a spy on the
 * `nearest` method of the stored documents counts how often a document must be fetched from the
 * store; zero calls mean that the answer came from memory. Opening the same store a second time
 * gives an instance that starts with nothing in memory. Generators that work in steps are run to
 * their end with `finishAtOnce`.
 */
import { dictById, finishAtOnce } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { testStore } from "@service/storage/test-store";
import { expect, test, vi } from "vitest";
import { openDocuments, packedSize, storedForm } from "./documents";
import { applied } from "./rebase";

const paragraph = newParagraph(":general");
const document = { paragraphs: dictById([paragraph]), "paragraph-order": [paragraph.id] };

function opened(mostInMemory?: number) {
  const store = testStore();
  const documents = openDocuments(store, mostInMemory === undefined ? {} : { mostInMemory });
  // Creating a draft already writes change 1, so the head ends at `changes` + 1. The appended
  // changes have no operations and leave the document as it is.
  function create(id: string, changes: number): void {
    documents.create(id, document, null);
    for (let k = 0; k < changes; k++)
      documents.append(id, { ops: [], account: null, "envelope-id": null, document });
  }
  return { store, documents, create };
}

test("short drafts with a long history leave the memory, too", () => {
  const { store, documents, create } = opened(10_000);
  const reads = vi.spyOn(store.documents, "nearest");
  for (const id of ["first", "second"]) create(id, 100);
  documents.create("third", document, null);
  // Creating alone doesn't bring a draft into memory unless its stored form is known. This read
  // does, and thereby pushes out the drafts used longest ago.
  documents.head("third");
  const readsFor = (id: string) => {
    reads.mockClear();
    documents.head(id);
    return reads.mock.calls.length;
  };
  // The order matters: reading "first" brings it back into memory, which could push "second" out
  // before it was counted.
  expect(["second", "first"].map(readsFor)).toEqual([0, 1]);
});

test("a draft that is read in turns is there at once, with every word of its log", async () => {
  const { store, documents, create } = opened();
  create("draft", 0);
  const write = (i: string) => {
    const ops = [[":change-content", { "paragraph-id": paragraph.id, change: [{ p: 0, i }] }]] as const;
    // `append` takes the document as given and doesn't apply the operations itself, so each edit
    // has to start from the current head.
    const written = applied(documents.head("draft").document, ops);
    documents.append("draft", { ops, account: null, "envelope-id": null, document: written });
  };
  // Edits 0, 7, 14, 21 and 28 each insert 300,000 letters, more than the 262,144 that must at
  // least lie between stored documents. The head ends at change 31.
  for (let k = 0; k < 30; k++) write(k % 7 ? "a" : "b".repeat(300_000));
  // What is long is soon stored whole.
  await expect.poll(() => store.documents.nearest("draft", 99)!["change-id"]).toBeGreaterThan(1);
  const { document: whole, "change-id": last } = documents.head("draft");
  const again = openDocuments(store);
  expect([again.isAway("draft"), again.isAway("none")]).toEqual([true, false]);
  await again.load("draft", "account");
  const earlier = openDocuments(store);
  await earlier.loadAt("draft", last - 1, "account");
  // Spying begins after the loading, so a call counted from here on would be a read that holds
  // everybody up.
  const reads = vi.spyOn(store.documents, "nearest");
  expect([again.isAway("draft"), again.head("draft")]).toEqual([
    false,
    { "change-id": last, document: whole },
  ]);
  expect(again.since("draft", last - 2)).toHaveLength(2);
  expect(earlier.at("draft", last - 1)).toBeDefined();
  expect(reads).not.toHaveBeenCalled();
});

test("what a late window has missed is measured by its length, and read in steps, also where it is compressed", () => {
  const { documents, create } = opened();
  create("draft", 0);
  for (let k = 0; k < 1500; k++) {
    const i = k % 400 === 0 ? `${k} `.repeat(400_000) : "a";
    const ops = [[":change-content", { "paragraph-id": paragraph.id, change: [{ p: 0, i }] }]] as const;
    // The packed form is found by the identity of the array, so `append` must get this same `ops`.
    if (i.length > 1) finishAtOnce(packedSize(ops));
    documents.append("draft", { ops, account: null, "envelope-id": null, document });
  }
  // The long texts have 0.8, 1.6, 1.6 and 2.0 million letters. The first is change 2 itself and
  // doesn't count, which leaves 5.2 million, and the short changes add about 0.2.
  expect(documents.lengthSince("draft", 2) / 1_000_000).toBeCloseTo(5.4, 1);
  // These are in the memory.
  expect(documents.lengthSince("draft", 1400)).toBe(0);
  // From 1 and 2 more than 2 MB follow, so they are read in several rounds. 1501 is the head and
  // gives an empty list; 1502 lies beyond it and gives undefined.
  for (const base of [1, 2, 700, 1500, 1501, 1502])
    expect(finishAtOnce(documents.sinceInSteps("draft", base))).toEqual(documents.since("draft", base));
});

test("a copy that takes over a log is as the last change of that has left it", async () => {
  const { documents, create } = opened();
  create("draft", 0);
  const ops = [[":change-content", { "paragraph-id": paragraph.id, change: [{ p: 0, i: "word" }] }]] as const;
  documents.append("draft", { ops, account: null, "envelope-id": null, document: applied(document, ops) });
  // Stored forms are kept by object identity, so a new object has none until `storedForm` makes
  // it.
  const begun = { ...document };
  // As a long one is before it is copied, which then stays in the memory.
  await storedForm(begun);
  documents.create("copy", begun, null);
  // This must drop the copy from memory, where its head is still change 1; the next read rebuilds
  // it from the log.
  documents.copyChanges("copy", "draft", { after: 1, last: 2, account: "ada" });
  expect(documents.head("copy")).toEqual(documents.head("draft"));
});

test("what fails takes no other draft out of the memory", () => {
  const { store, documents, create } = opened();
  for (const id of ["one", "other"]) {
    create(id, 0);
    documents.head(id);
  }
  const fail = () =>
    store.transaction(() => {
      documents.append("one", { ops: [], account: null, "envelope-id": null, document });
      throw new Error("Expected here");
    });
  expect(fail).toThrow();
  const reads = vi.spyOn(store.documents, "nearest");
  expect([documents.head("one")["change-id"], documents.head("other")["change-id"]]).toEqual([1, 1]);
  // The rollback forgets only "one", which was written in, so that is the single read. "other" is
  // still in memory.
  expect(reads).toHaveBeenCalledTimes(1);
});

test("a long log is removed in parts, and nothing of it is left", () => {
  const { store, documents, create } = opened();
  store.transaction(() => {
    create("long", 1200);
    create("other", 3);
  });
  const parts: string[][] = [];
  do parts.push([...documents.removeSome("long")]);
  while (parts.at(-1)!.length > 0);
  // The log has 1201 changes, counting the one from creation, and goes in parts of up to 500. Only
  // then does the one stored document follow, and the empty part ends the loop.
  expect(parts.map(({ length }) => length)).toEqual([500, 500, 201, 1, 0]);
  expect(parts.at(-2)![0]).toContain(paragraph.id);
  expect([store.changes.last("long"), store.documents.nearest("long", 9999)]).toEqual([undefined, undefined]);
  expect(documents.head("other")["change-id"]).toBe(4);
});

test("many earlier states are the same as each by itself, and take one document from the disk", () => {
  const { store, documents, create } = opened();
  create("draft", 0);
  let now = documents.head("draft").document;
  for (let k = 0; k < 20; k++) {
    const change = [{ p: 0, i: String(k % 10) }];
    const ops = [[":change-content", { "paragraph-id": paragraph.id, change }]] as const;
    now = applied(now, ops);
    documents.append("draft", { ops, account: null, "envelope-id": null, document: now });
  }
  const ids = [9, 3, 21, 99, 14];
  // 99 is beyond the head, 21, and drops out here as it does below.
  const alone = ids.flatMap((id) => documents.at("draft", id) ?? []);
  const reads = vi.spyOn(store.documents, "nearest");
  const all = finishAtOnce(documents.atAll("draft", ids));
  // The ids are taken in ascending order: 3 starts from the stored document, 9 goes on from 3 and
  // 14 from 9, while 21 is the head.
  expect(reads).toHaveBeenCalledTimes(1);
  expect(ids.flatMap((id) => all.get(id) ?? [])).toEqual(alone);
});
