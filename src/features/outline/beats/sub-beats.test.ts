import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { paragraphById } from "@model/document/paragraph";
import { setFieldOps } from "@model/outline/cards";
import { after, boardOf, id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "../board/board-events";
import { hiddenUnder } from "./sub-beat-events";

test("a hidden sub-beat that has moved away neither hides nor follows any more", () => {
  const plain = outline("One: H A P Q | Two: C D", "plumetta");
  const levels = { A1: ":heading-2", P1: ":heading-3", Q1: ":heading-3" };
  const before = after(
    plain,
    Object.entries(levels).flatMap(([each, kind]) =>
      setFieldOps(paragraphById(plain, id(each)), ":kind", kind),
    ),
  );
  const window = testSystem({ state: { ...before, edit: {} } as State });
  const drop = (beat: string, to: string) => {
    window.dispatch(event(":board/drag-beat", { "beat-id": id(beat) }));
    window.dispatch(event(":board/drop-beat", { "to-id": id(to) }));
  };
  window.dispatch(event(":outline.beats/toggle-sub-beats", { "beat-id": id("A") }));
  expect(hiddenUnder(window.state, id("A"))).toEqual(["P", "Q"]);
  drop("Q", "C");
  expect(hiddenUnder(window.state, id("A"))).toEqual(["P"]);
  drop("A", "D");
  expect(boardOf(window.state)).toBe("One: H | Two: C Q D A P");
});
