/*
 * Drives the references by hand, with plain state objects and explicit refreshes, and records what
 * is derived and who is told. The first test counts derivations; the second runs the rounds of
 * dropping without a timer.
 */
import { expect, test } from "vitest";
import { Derived, PathReferences, PathTree, type Reference } from "./references";

test("an answer is worked out anew for every change of a place, and of another answer only when that differs", () => {
  const references = new PathReferences();
  let state = { text: "ab", other: 1 };
  const derived: string[] = [];
  const set = (changes: Partial<typeof state>) => {
    const before = state;
    state = { ...state, ...changes };
    references.refresh(before, state, [[":text"], [":other"]]);
  };
  const length = new Derived([references.of([":text"], state)], (text) => String(text).length, Object.is);
  const shown = new Derived(
    [length, references.of([":other"], state)],
    (...inputs) => {
      derived.push(inputs.join());
      return inputs.join();
    },
    Object.is,
  );
  const seen: unknown[] = [shown.get()];
  shown.watch(() => seen.push(shown.get()));

  // The length stays 2, so the watcher is told and looks, but `shown` keeps its value without
  // deriving.
  set({ text: "cd" });
  expect(derived).toEqual(["2,1"]);
  // The place changes while nobody has looked since the text did.
  set({ text: "efg" });
  // Both places are set before the watcher runs, hence a single "2,2" and no mix of old and new.
  set({ text: "hi", other: 2 });
  set({ other: 1 });
  expect(derived).toEqual(["2,1", "3,1", "2,2", "2,1"]);
  expect(seen).toEqual(["2,1", "2,1", "3,1", "2,2", "2,1"]);
});

test("what nobody watches is dropped after a while, but nothing that is shown or looked at", () => {
  const references = new PathReferences();
  const answers = new PathTree<Reference>();
  let state = { shown: 1, left: 1 };
  const lengthOf = (name: string) => {
    const place = answers.at([name]);
    const inputs = [references.of([`:${name}`], state)];
    place.value ??= new Derived(inputs, String, Object.is, place, references.unwatched);
    return place.value;
  };
  // The `get` below matters: an answer that was never computed counts as outdated already, and its
  // watchers wouldn't be told.
  const told: unknown[] = [];
  const [shown, left] = [lengthOf("shown"), lengthOf("left")];
  shown.watch(() => told.push(shown.get()));
  shown.get();
  const stop = left.watch(() => {});
  stop();
  // Looking between rounds marks `left` as asked, which moves it back among the recent ones.
  for (let round = 0; round < 4; round++) {
    references.unwatched.dropSome();
    expect(lengthOf("left").get()).toBe("1");
  }
  expect(lengthOf("left")).toBe(left);
  // The first round still finds `left` asked; the second drops it, and the third the place it
  // read.
  for (let round = 0; round < 4; round++) references.unwatched.dropSome();
  expect([...answers.children.keys()]).toEqual(["shown"]);

  const before = state;
  state = { shown: 2, left: 2 };
  references.refreshAll(before, state);
  expect(told).toEqual(["2"]);
  expect(lengthOf("left").get()).toBe("2");
});
