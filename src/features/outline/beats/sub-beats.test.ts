import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { paragraphById } from "@model/document/paragraph";
import { setFieldOps } from "@model/outline/cards";
import { beatOrder, linkedParagraph } from "@model/outline/outline";
import { after, boardOf, id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "../board/board-events";
import "./beat-events";
import { hiddenUnder } from "./sub-beat-events";

/** A board on which A has the sub-beats P and Q, which can be hidden. */
function window() {
  const plain = outline("One: H A P Q | Two: C D", "plumetta");
  const levels = { A1: ":heading-2", P1: ":heading-3", Q1: ":heading-3" };
  const before = after(
    plain,
    Object.entries(levels).flatMap(([each, kind]) =>
      setFieldOps(paragraphById(plain, id(each)), ":kind", kind),
    ),
  );
  return testSystem({ state: { ...before, edit: {} } as State });
}

const toggle = event(":outline.beats/toggle-sub-beats", { "beat-id": id("A") });

test("a hidden sub-beat that has moved away neither hides nor follows any more", () => {
  const system = window();
  const drop = (beat: string, to: string) => {
    system.dispatch(event(":board/drag-beat", { "beat-id": id(beat) }));
    system.dispatch(event(":board/drop-beat", { "to-id": id(to) }));
  };
  system.dispatch(toggle);
  expect(hiddenUnder(system.state, id("A"))).toEqual(["P", "Q"]);
  drop("Q", "C");
  expect(hiddenUnder(system.state, id("A"))).toEqual(["P"]);
  drop("A", "D");
  expect(boardOf(system.state)).toBe("One: H | Two: C Q D A P");
});

test("a beat that is added below one with hidden sub-beats stands behind those, on its level", () => {
  const system = window();
  system.dispatch(toggle);
  system.dispatch(event(":outline/add-beat", { "beat-id": id("A"), title: "N" }));
  expect(boardOf(system.state)).toBe("One: H A P Q N | Two: C D");
  expect(linkedParagraph(system.state, beatOrder(system.state)[4])?.kind).toBe(":heading-2");
});

test("a selection takes neither cards that hide under others nor those that the filter leaves out", () => {
  const system = window();
  const act = (...events: Parameters<typeof system.dispatch>) => system.dispatch(...events);
  const ranging = (to: string) => {
    act(event(":board/select", { "beat-id": id("A") }));
    act(event(":board/select", { "beat-id": id(to) }));
  };
  act(toggle);
  act(event(":outline/add-beat", { "beat-id": id("A"), title: "N" }));
  ranging(beatOrder(system.state)[4]!);
  act(event(":outline.beats/remove-selected", {}));
  expect(boardOf(system.state)).toBe("One: H P Q | Two: C D");
});
