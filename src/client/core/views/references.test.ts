import { expect, test } from "vitest";
import { Derived, PathReferences } from "./references";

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

  set({ text: "cd" });
  expect(derived).toEqual(["2,1"]);
  // The place changes while nobody has looked since the text did.
  set({ text: "efg" });
  set({ text: "hi", other: 2 });
  set({ other: 1 });
  expect(derived).toEqual(["2,1", "3,1", "2,2", "2,1"]);
  expect(seen).toEqual(["2,1", "2,1", "3,1", "2,2", "2,1"]);
});
