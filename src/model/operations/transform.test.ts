import { dict, dictById, equal, type Keyword, mapValues } from "@model/data";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, Marks } from "@model/document/rich-text";
import {
  breakDualDialogue,
  dualFields,
  keptName,
  makeDualDialogue,
} from "@model/document/screenplay/dual-dialogue";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "./applying/document-operations";
import { documentDifference } from "./applying/rebuild-document";
import { exchangeDualOps } from "./making/dual-ops";
import { doneEverywhere } from "./making/everywhere";
import { exactOperations } from "./making/exact-operations";
import { flagged } from "./making/flagged";
import { joinOps, splitParagraphOp } from "./making/paragraph-ops";
import { withOwnParams } from "./own-params";
import { removedParagraphs } from "./pairs/removal-pairs";
import { shownLetters } from "./simulation/ledger";
import { onceFailed } from "./simulation/once-failed";
import { dualWorld, mixedWorld, translatedWorld, versionsWorld } from "./simulation/random-duals";
import {
  alternatesWorld,
  compoundWorld,
  type Holder,
  linesWorld,
  plainWorld,
} from "./simulation/random-edits";
import { simulateSession } from "./simulation/session";
import { scriptOf, textsOf } from "./test-documents";
import { insertionOf } from "./text/text-change";
import { transformOpLists } from "./transform";
import type { DocumentOperation, TextChange } from "./types";
import { inverseOf } from "./undoing/inverse";
import { type OperationList, squashOpLists } from "./undoing/squash";
import { undoStep } from "./undoing/undo";
import { rebaseUnsent } from "./unsent";

/**
 * "type a 2 X", "erase a 1 bc", "split a 3 n", "merge a b", "add x a", "remove a b", "move a c", "paste a c", "restore a
 * x y" (after a), "replace a X"; "-" is the front.
 */
function operationOf(state: Holder, edit: string): DocumentOperation {
  const [verb, id = "", second = "", third = ""] = edit.split(" ");
  const paragraph = (named: string) => paragraphById(state, named)!;
  const [path, p, after] = [mainOrder, Number(second), second === "-" ? null : second];
  switch (verb) {
    case "type":
      return [":change-content", { "paragraph-id": id, change: [{ p, i: third }] }];
    case "erase":
      return [":change-content", { "paragraph-id": id, change: [{ p, d: third }] }];
    case "replace":
      return [":set-fields", { "paragraph-id": id, to: dict([[":content", { t: second }]]) }];
    case "split":
      return splitParagraphOp(path, paragraph(id), p, { "force-id": third });
    case "merge": {
      const insertion = insertionOf(paragraph(second).content!, paragraph(id).content!.t.length);
      return [":merge", { "base-id": id, "order-path": path, paragraph: paragraph(second), insertion }];
    }
    case "add": {
      const paragraphs = [{ id, kind: ":action", content: { t: id } }] as const;
      return [":insert-paragraphs-after", { path, "after-paragraph-id": after, paragraphs }];
    }
    case "restore": {
      const paragraphs = edit
        .split(" ")
        .slice(2)
        .map((t): Paragraph => ({ id: t, kind: ":action", content: { t } }));
      return [":insert-paragraphs-after", { path, "after-paragraph-id": id, paragraphs }];
    }
    case "remove":
      return [":remove-paragraphs-after", { path, paragraphs: edit.split(" ").slice(1).map(paragraph) }];
    default: {
      const move = { "paragraph-ids": [id], "from-path": path, "to-path": path, "to-id": after };
      return [":paragraphs/move", verb === "paste" ? { ...move, "follows?": true } : move];
    }
  }
}

const moving = (ids: readonly string[], from: string | null, to: string | null): DocumentOperation => [
  ":paragraphs/move",
  { "paragraph-ids": ids, "from-path": mainOrder, "to-path": mainOrder, "from-id": from, "to-id": to },
];
const referring = (after: string, ...ids: readonly string[]): DocumentOperation => [
  ":insert-paragraphs-after",
  // Safe: with this flag only the ids count.
  {
    path: mainOrder,
    "after-paragraph-id": after,
    paragraphs: ids.map((id) => ({ id }) as Paragraph),
    "only-refs?": true,
  },
];

function edited(start: Holder, edits: string): readonly [Holder, readonly DocumentOperation[]] {
  let state = start;
  const operations = edits.split(", ").flatMap((edit) => {
    const exact = exactOperations(state, [operationOf(state, edit)]);
    state = applyDocumentOperations(state, exact);
    return exact;
  });
  return [state, operations];
}

/** The edits, then the removal of the paragraphs and its undoing. */
function undoneRemoval(start: Holder, edits: string, ids: string): ReturnType<typeof edited> {
  const [state, operations] = edited(start, edits);
  const [, removal] = edited(state, `remove ${ids}`);
  return [state, [...operations, ...removal, ...inverseOf(removal)]];
}

/** The service's document after both lists, which must be the later writer's too. */
function crossed(start: Holder, remote: OperationList, local: OperationList): Holder {
  const [remoteAfter, localAfter] = transformOpLists(remote, local);
  const served = applyDocumentOperations(start, [...remote, ...localAfter.flat()]);
  expect(equal(applyDocumentOperations(start, [...local, ...remoteAfter]), served)).toBe(true);
  return served;
}

test.each([
  ["a move lands after what was inserted there", "a b c d", "add N a", "move d a", "a|N|d|b|c"],
  ["an insert travels with the paragraph before it", "a b c", "add N a", "move a c", "b|c|a|N"],
  ["what was pasted travels, too", "a b c d", "move b d", "paste a b", "c|d|b|a"],
  ["whichever comes first", "a b c d", "paste a b", "move b d", "c|d|b|a"],
  ["a move after a removed paragraph", "a b c d", "remove c d", "move b d", "a|b"],
  ["one paragraph to two places", "a b c d", "move d a", "move d b", "a|b|d|c"],
  ["an insert inside a removed block stays", "a b c", "remove a b", "add N a", "N|c"],
  ["two cuts", "a:ABCDEFGHIJKLMN", "split a 4 r", "split a 10 l", "ABCD|EFGHIJ|KLMN"],
  ["typing follows the tail of a cut", "a:abcdef", "split a 3 r", "type a 5 X", "abc|deXf"],
  ["the same cut makes one paragraph", "a:abcd", "split a 2 r", "split a 2 l, type l 1 X", "ab|cXd"],
  [
    "text between two cuts at one place",
    "a:abcd",
    "split a 2 r",
    "split a 2 l, split l 0 m, type l 0 X",
    "ab|X|cd",
  ],
  ["typing follows a merge", "a:ab b:cd", "merge a b", "type b 1 X, type a 2 Y", "abYcXd"],
  [
    "typing on both sides of a seam keeps its order",
    "a:ab b:cd",
    "merge a b, type a 2 X",
    "type b 0 Y",
    "abXYcd",
  ],
  ["a merge into a removed paragraph keeps its text", "a:ab b:cd", "remove a", "merge a b", "cd"],
  [
    "a paragraph that a cut brings back too takes no others along",
    "a:ab z",
    "split a 1 c",
    "restore z x c y",
    "a|bc|z|x|y",
  ],
  ["typing in a copy that a cut brings back too", "a:ac", "split a 1 c", "restore a c, type c 1 X", "a|cX"],
  [
    "typing in that copy, its neighbours and the tail of the cut",
    "a:ac z",
    "split a 1 c",
    "restore z x c y, type c 0 X, type y 1 Y, type a 2 Z",
    "a|XcZ|z|x|yY",
  ],
  [
    "typing above a cut at the start of a paragraph that both made",
    "a:ab z",
    "restore z c",
    "split a 1 c, split c 0 d, type c 0 X",
    "a|X|b|z|c",
  ],
  ["three paragraphs become one", "a b c", "merge a b", "merge b c", "abc"],
  [
    "much typing on both sides",
    "a:abc b:def",
    "type a 0 1, type b 1 2, erase a 1 ab",
    "type a 3 X, erase b 0 d, erase a 0 a",
    "1cX|2ef",
  ],
])("%s", (_, script, remoteEdits, localEdits, expected) => {
  const [[theirs, remote], [ours, local]] = [
    edited(scriptOf(script), remoteEdits),
    edited(scriptOf(script), localEdits),
  ];
  const [remoteAfter, localAfter] = transformOpLists(remote, local);
  const served = applyDocumentOperations(theirs, localAfter.flat());
  expect(textsOf(served)).toBe(expected);
  expect(equal(applyDocumentOperations(ours, remoteAfter), served)).toBe(true);
});

test.each([
  ["inside the typed text", "a:", "type a 0 hello", "type a 2 X", "X"],
  ["in the new paragraph", "a", "add new a", "type new 1 X", "a|X"],
  [
    "in a line of their own, begun in the new paragraph",
    "a",
    "add new a",
    "split new 3 r, type r 0 X",
    "a|X",
  ],
  ["over a replaced text", "a", "replace a own", "replace a X", "X"],
  ["over the new paragraph's text", "a", "add new a", "replace new X", "a|X"],
  ["after the cut", "a:abcd", "split a 2 n", "type n 1 X", "abcXd"],
])("undo leaves what a co-writer typed %s", (_, script, own, others, expected) => {
  const [mine, change] = edited(scriptOf(script), own);
  const [state, remote] = edited(mine, others);
  const undoing = undoStep(state, change, remote);
  const undone = applyDocumentOperations(state, undoing.operations);
  expect(textsOf(undone)).toBe(expected);
  // The step below is undone past these.
  expect(textsOf(applyDocumentOperations(scriptOf(script), undoing.remote))).toBe(expected);
});

test.each<readonly [string, seen: Marks, typed: Marks]>([
  ["plain", {}, {}],
  ["with a writer's name", { by: "ada" }, { by: "ada" }],
  ["some of them bold", { b: true }, {}],
])(
  "letters (%s) that a co-writer takes back in a pasted line stay gone when paste and cut are undone",
  (...row) => {
    const [, seen, typed] = row;
    const type = (p: number, i: string, m: Marks): DocumentOperation => {
      return [":change-content", { "paragraph-id": "b", change: [{ p, i, m }] }];
    };
    const start = applyDocumentOperations(scriptOf("a b:ne"), [type(0, "o", seen)]);
    const [gone, cut] = edited(start, "remove b");
    const pasting = inverseOf(cut);
    const pasted = applyDocumentOperations(gone, [...pasting, type(1, "X", typed)]);
    const [state, erasing] = edited(pasted, "erase b 0 oX");
    const unpasted = undoStep(state, pasting, [type(1, "X", typed), ...erasing]);
    const before = applyDocumentOperations(state, unpasted.operations);
    expect(textsOf(before)).toBe("a");
    const { operations } = undoStep(before, cut, unpasted.remote);
    expect(textsOf(applyDocumentOperations(before, operations))).toBe("a|ne");
  },
);

test.each([
  [
    "what a co-writer removes with its neighbours",
    "a b c d",
    "remove b c d",
    "type c 1 X",
    "a|cX",
    "a|b|cX|d",
  ],
  [
    "what a co-writer removes, and the new line below",
    "a b",
    "remove b",
    "split b 1 n, type n 0 X",
    "a|X",
    "a|b|X",
  ],
  ["two of the paragraphs", "a b c d", "remove a b c d", "type d 0 Y, type b 0 X", "Xb|Yd", "a|Xb|c|Yd"],
  ["what a co-writer empties", "a:one", "erase a 0 one", "type a 1 X", "X", "oneX"],
  ["what a co-writer sets as a whole", "a:one", "replace a two", "type a 1 X", "twoX", "oneX"],
])("typing stays, whichever comes first, in %s", (_, script, theirs, ours, expected, restored) => {
  const start = scriptOf(script);
  const [[gone, removal], [, typing]] = [edited(start, theirs), edited(start, ours)];
  expect(textsOf(crossed(start, removal, typing))).toBe(expected);
  expect(textsOf(crossed(start, typing, removal))).toBe(expected);
  // Whoever removed it gets back what else went, and nothing twice.
  const [, late] = transformOpLists(removal, typing);
  const { operations } = undoStep(applyDocumentOperations(gone, late.flat()), removal, late.flat());
  const undone = applyDocumentOperations(gone, [...late.flat(), ...operations]);
  expect(textsOf(undone)).toBe(restored);
});

test.each([
  ["in the last line, and below an upper one", "type f 0 Y", "add x d", "a|b|c|d|x|e|Yf"],
  ["in two removed lines", "type e 0 Y", "type b 0 X", "a|Xb|c|d|Ye|f"],
  ["in two removed lines, the upper first", "type b 0 X", "type e 0 Y", "a|Xb|c|d|Ye|f"],
  ["below two removed lines", "type e 0 Y, add y e", "type b 0 X, add x b", "a|Xb|x|c|d|Ye|y|f"],
  [
    "below two removed lines, the upper first",
    "type b 0 X, add x b",
    "type e 0 Y, add y e",
    "a|Xb|x|c|d|Ye|y|f",
  ],
  ["in two new lines", "add y d", "add x b", "a|b|x|c|d|y|e|f"],
  ["in two new lines, the upper first", "add x b", "add y d", "a|b|x|c|d|y|e|f"],
])("what others write %s stands there when its text comes back", (_, first, second, expected) => {
  const start = scriptOf("a b c d e f");
  const [gone, removal] = edited(start, "remove a b c d e f, add N -");
  const [theirs] = [transformOpLists(removal, edited(start, first)[1])[1].flat()];
  const ours = transformOpLists([...removal, ...theirs], edited(start, second)[1])[1].flat();
  const remote = [...theirs, ...ours];
  const state = applyDocumentOperations(gone, remote);
  const { operations } = undoStep(state, removal, remote);
  expect(textsOf(applyDocumentOperations(state, operations))).toBe(expected);
});

test.each([
  ["below it", ["b", "c"], "a|b|c|x|d"],
  ["in it", ["b"], "a|b|x|c|d"],
] as const)(
  "what others write %s stands there when text that was moved away returns",
  (_, gone, expected) => {
    const start: Holder = { document: { ...scriptOf("a b c d").document, notes: [] } };
    const away = {
      "from-path": mainOrder,
      "from-id": "a",
      "to-path": [":document", ":notes"],
      "to-id": null,
    } as const;
    const change = [[":paragraphs/move", { ...away, "paragraph-ids": ["b", "c"] }]] as const;
    const place = { path: mainOrder, "after-paragraph-id": "a", "gone-above": gone } as const;
    const paragraphs = [{ id: "x", kind: ":action", content: { t: "x" } }] as const;
    const written = [[":insert-paragraphs-after", { ...place, paragraphs }]] as const;
    const state = applyDocumentOperations(start, [...change, ...written]);
    const { operations } = undoStep(state, change, written);
    expect(textsOf(applyDocumentOperations(state, operations))).toBe(expected);
  },
);

type Step = { readonly change: OperationList; readonly remote: OperationList };

/** The texts after A and B have undone or redone their steps in turn. */
function afterTurns(start: Holder, first: Readonly<Record<"A" | "B", Step>>, turns: string): string {
  let [state, steps] = [start, first];
  for (const turn of turns.split(" ")) {
    const [writer, other] = turn === "A" ? (["A", "B"] as const) : (["B", "A"] as const);
    const { operations } = undoStep(state, steps[writer].change, steps[writer].remote);
    state = applyDocumentOperations(state, operations);
    // Safe: every kind of operation may carry the flag.
    const told = operations.map(
      ([kind, params]) => [kind, { ...params, "undo?": true }] as DocumentOperation,
    );
    const { change, remote } = steps[other];
    steps = {
      ...steps,
      [writer]: { change: operations, remote: [] },
      [other]: { change, remote: [...remote, ...told] },
    };
  }
  return textsOf(state);
}

test.each(["B A B", "A A B A B", "A B A B A"])(
  "what B writes where A has deleted keeps its place while they undo and redo: %s",
  (turns) => {
    const start = scriptOf("a b c d");
    const [gone, removal] = edited(start, "remove b c");
    const upper = transformOpLists(removal, edited(start, "add y b")[1])[1].flat();
    const lower = transformOpLists([...removal, ...upper], edited(start, "add x c")[1])[1].flat();
    const remote = [...upper, ...lower];
    const steps = { A: { change: removal, remote }, B: { change: lower, remote: [] } };
    expect(afterTurns(applyDocumentOperations(gone, remote), steps, turns)).toBe("a|b|y|c|x|d");
  },
);

test.each([
  ["the upper", "remove b", "remove c"],
  ["the lower", "remove c", "remove b"],
])(
  "two neighbours that A and B delete, A %s, stand in their order again, whoever undoes first",
  (_, a, b) => {
    const [gone, change] = edited(scriptOf("a b c d"), a);
    const [state, remote] = edited(gone, b);
    const steps = { A: { change, remote }, B: { change: remote, remote: [] } };
    for (const turns of ["A B", "B A", "A B B A A B"])
      expect(afterTurns(state, steps, turns)).toBe("a|b|c|d");
  },
);

test.each(["A B", "B A", "A B A B A B"])(
  "lines that A takes into a new note while B deletes them are in the text again once both have undone it: %s",
  (turns) => {
    const start: Holder = { document: { ...scriptOf("a b c d").document, notes: [] } };
    const note: Paragraph = { id: "n", kind: ":document/note", "paragraph-order": [] };
    const away = { "from-path": mainOrder, "from-id": "a", "to-path": childOrder("n"), "to-id": null };
    const filing: OperationList = [
      [":insert-paragraphs-after", { path: [":document", ":notes"], paragraphs: [note] }],
      [":paragraphs/move", { ...away, "paragraph-ids": ["b", "c"] }],
    ];
    const [, removal] = edited(start, "remove b c");
    const [missed, late] = transformOpLists(filing, removal);
    const steps = { A: { change: filing, remote: late.flat() }, B: { change: removal, remote: missed } };
    const state = applyDocumentOperations(start, [...filing, ...late.flat()]);
    expect(afterTurns(state, steps, turns)).toBe("a|b|c|d");
  },
);

test.each([
  [
    "a word that one erases and types again",
    "a:one",
    "remove a",
    "erase a 1 n, type a 1 n",
    "type a 0 X",
    "Xone",
  ],
  [
    "lines that were joined",
    "a b: c:one",
    "merge b c, remove b",
    "type b 0 X",
    "remove b, type c 1 Y",
    "a|X|oYne",
  ],
  ["a line that was cut", "a:one", "remove a", "split a 1 n, type n 0 X", "type a 0 Y", "Yo|Xne"],
  [
    "a line whose end was moved away",
    "a b:one c",
    "remove b",
    "split b 1 n, move n c, type n 0 X",
    "type b 0 Y",
    "a|Yo|c|Xne",
  ],
  [
    "a line that was cut, with a new one between",
    "a b:one c",
    "remove b",
    "split b 1 n, add N b, type n 0 X",
    "type b 0 Y",
    "a|Yo|N|Xne|c",
  ],
  [
    "a line whose end was moved away and written in, like its start",
    "a b:one c",
    "remove b",
    "split b 1 n, move n c, type n 0 X, type b 0 Z",
    "type b 0 Y",
    "a|YZo|c|Xne",
  ],
  [
    "a line whose end was moved away, when both wrote at its end",
    "a b:one c",
    "remove b",
    "split b 1 n, move n c, type b 0 Z, type n 0 X",
    "type b 3 Y",
    "a|Zo|c|XneY",
  ],
  [
    "a line whose end was moved above a removed one",
    "a b:one c",
    "remove a b c",
    "split b 1 n, move n -, type b 0 Z, type n 0 X",
    "type b 3 Y",
    "XneY|Zo",
  ],
  [
    "the end of a line whose start was joined to another one and deleted",
    "a:one b:",
    "remove a, type b 0 X",
    "type a 0 Y",
    "split a 1 n, move a b, merge b a, remove b, type n 0 Z",
    "Yo|Zne|X",
  ],
])(
  "%s is there once when two write where a third has deleted",
  (_, script, first, second, third, expected) => {
    const start = scriptOf(script);
    const [, removal] = edited(start, first);
    const [, late] = transformOpLists(removal, edited(start, second)[1]);
    expect(textsOf(crossed(start, [...removal, ...late.flat()], edited(start, third)[1]))).toBe(expected);
  },
);

test("a line that one cuts and writes in is there to its end when another deletes its block and brings it back", () => {
  const start = scriptOf("a:abc b");
  const [, removal] = edited(start, "remove a b");
  const writing = edited(start, "split a 1 n, type a 0 X")[1];
  expect(textsOf(crossed(start, writing, [...removal, ...inverseOf(removal)]))).toBe("Xa|bc|b");
});

const kinds: Readonly<Record<string, Keyword>> = {
  b: ":character",
  c: ":dialogue",
  d: ":parens",
  e: ":character",
  f: ":dialogue",
};
const plain = scriptOf("a b:NORA c:Late.Again. d:(low) e:IVO f:Twice. g");
const speeches: Holder = {
  document: {
    ...plain.document,
    paragraphs: mapValues(plain.document.paragraphs, (each) => ({
      ...each,
      kind: kinds[each.id] ?? each.kind,
    })),
  },
};
/** The texts of a dual dialogue are parted by "/". */
const shown = (state: Holder): string =>
  orderParagraphs(state)
    .map((each) =>
      each.kind === ":dual"
        ? dualFields.map((field) => fieldValue(each, field).t).join("/")
        : fieldValue(each).t,
    )
    .join("|");
const place = { path: mainOrder, "after-paragraph-id": "a" } as const;
const [dual, replaced] = makeDualDialogue(orderParagraphs(speeches).slice(1))!;
const making = exactOperations(speeches, exchangeDualOps(place, replaced, [dual]));
const made = applyDocumentOperations(speeches, making);
const breaking = exactOperations(made, exchangeDualOps(place, [dual], breakDualDialogue(dual)));

test.each([
  ["in a line", "type c 5 X, type c 6 Y, type e 3 Z", "a|NORA/Late.XYAgain.\n    (low)/IVOZ/Twice.|g"],
  ["and erased", "erase c 0 Late., type d 4 X", "a|NORA/Again.\n    (lowX)/IVO/Twice.|g"],
  ["in a new line", "split c 5 n, type n 0 X", "a|NORA/Late.\nXAgain.\n    (low)/IVO/Twice.|g"],
  ["in joined lines", "merge e f, type e 4 X", "a|NORA/Late.Again.\n    (low)/IVO/TXwice.|g"],
])(
  "what is typed %s of a speech is in the dual dialogue that a co-writer makes of it",
  (_, edits, expected) => {
    const [, typing] = edited(speeches, edits);
    expect(shown(crossed(speeches, making, typing))).toBe(expected);
    expect(shown(crossed(speeches, typing, making))).toBe(expected);
    // Made and broken up again before the typing comes, it leaves the same speeches.
    const both = crossed(speeches, [...making, ...breaking], typing);
    expect(shown(both).replace(/[| ]/g, "")).toBe(shown(edited(speeches, edits)[0]).replace(/[| ]/g, ""));
  },
);

test("what is typed in a dual dialogue is in the speeches that it falls into, or that undoing brings back", () => {
  const typing: OperationList = [
    [":change-content", { "paragraph-id": dual.id, field: ":content", change: [{ p: 5, i: "X" }] }],
    [":change-content", { "paragraph-id": dual.id, field: ":right-character", change: [{ p: 0, i: "Y" }] }],
  ];
  const expected = "a|NORA|Late.XAgain.|(low)|YIVO|Twice.|g";
  expect(shown(crossed(made, breaking, typing))).toBe(expected);
  expect(shown(crossed(made, typing, breaking))).toBe(expected);
  const typed = applyDocumentOperations(made, typing);
  const { operations } = undoStep(typed, making, typing);
  expect(shown(applyDocumentOperations(typed, operations))).toBe(expected);
});

test("broken up again, a dual dialogue leaves the paragraphs that it was made of", () => {
  const ids = orderIds(applyDocumentOperations(made, breaking));
  expect(ids).toEqual(orderIds(speeches));
});

test("broken up twice, it leaves no paragraph two times", () => {
  const [first] = makeDualDialogue(orderParagraphs(speeches).slice(1, 3))!;
  const [cue, , , blank] = breakDualDialogue(first);
  const [second] = makeDualDialogue([cue!, blank!])!;
  const ids = breakDualDialogue(second).map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
});

test("two who make a dual dialogue of a speech at once make one", () => {
  const [, typing] = edited(speeches, "type c 0 X");
  const state = applyDocumentOperations(speeches, typing);
  const [own, old] = makeDualDialogue(orderParagraphs(state).slice(1))!;
  const local = [...typing, ...exactOperations(state, exchangeDualOps(place, old, [own]))];
  expect(shown(crossed(speeches, making, local))).toBe("a|NORA/XLate.Again.\n    (low)/IVO/Twice.|g");
});

test("what is typed into a translation keeps its speech from becoming a dual dialogue, whichever is first", () => {
  const typing: OperationList = [
    [":change-content", { "paragraph-id": "c", field: [":translations", "fr"], change: [{ p: 0, i: "X" }] }],
  ];
  for (const served of [crossed(speeches, making, typing), crossed(speeches, typing, making)])
    expect(
      documentDifference(served.document, applyDocumentOperations(speeches, typing).document),
    ).toBeNull();
});

test("what is typed into a translation of a speech stays when a co-writer deletes the dual dialogue that it has just left", () => {
  const field = [":translations", "fr"] as const;
  const writing = (change: TextChange): DocumentOperation => [
    ":change-content",
    { "paragraph-id": "c", field, change },
  ];
  const translating = [
    ...breaking,
    writing([{ p: 0, i: "Tord" }]),
    writing([
      { p: 1, d: "o" },
      { p: 1, i: "a" },
    ]),
  ];
  const [, removal] = edited(made, `remove ${dual.id}`);
  for (const served of [crossed(made, removal, translating), crossed(made, translating, removal)]) {
    const speeches = breakDualDialogue(paragraphById(served, dual.id)!);
    expect(
      fieldValue(
        speeches.find(({ id }) => id === "c"),
        field,
      ).t,
    ).toBe("Tard");
  }
});

test("what a translator takes back or does again in a dual dialogue is in the speeches that it falls into", () => {
  const field = [":translations", keptName("c", "fr")] as const;
  const writing: OperationList = [
    [":change-content", { "paragraph-id": dual.id, field, change: [{ p: 0, i: "Tard" }] }],
  ];
  for (const served of [crossed(made, breaking, writing), crossed(made, writing, breaking)]) {
    expect(orderIds(served)).toEqual(orderIds(speeches));
    expect(fieldValue(paragraphById(served, "c"), [":translations", "fr"]).t).toBe("Tard");
  }
});

test("an alternate of a line goes to the dual dialogue that a co-writer makes of it, new or written in", () => {
  const path = childOrder("c", ":alts");
  const alternate: Paragraph = { id: "x", kind: ":dialogue", content: { t: "Early." } };
  const adding: OperationList = [[":insert-paragraphs-after", { path, paragraphs: [alternate] }]];
  const typing: OperationList = [[":change-content", { "paragraph-id": "x", change: [{ p: 0, i: "Too " }] }]];
  const having = applyDocumentOperations(speeches, adding);
  const exchange = exactOperations(
    having,
    exchangeDualOps(place, orderParagraphs(having).slice(1, 6), [{ ...dual, alts: ["x"] }]),
  );
  for (const served of [
    crossed(speeches, making, adding),
    crossed(speeches, adding, making),
    crossed(having, exchange, typing),
    crossed(having, typing, exchange),
  ]) {
    expect(shown(served)).toBe("a|NORA/Late.Again.\n    (low)/IVO/Twice.|g");
    expect(paragraphById(served, dual.id)?.alts).toEqual(["x"]);
    expect(paragraphById(served, "x")?.content?.t).toMatch(/Early/);
  }
});

/** The edits, then a dual dialogue of the speech that begins with this cue. */
function dualFrom(start: Holder, edits: string, cue: string): ReturnType<typeof edited> {
  const [state, before] = edits ? edited(start, edits) : [start, []];
  const ids = orderIds(state);
  const [own, old] = makeDualDialogue(orderParagraphs(state).slice(ids.indexOf(cue)))!;
  const above = ids[ids.indexOf(cue) - 1] ?? null;
  const exchange = exactOperations(
    state,
    exchangeDualOps({ path: mainOrder, "after-paragraph-id": above }, old, [own]),
  );
  return [applyDocumentOperations(state, exchange), [...before, ...exchange]];
}

test.each<[string, ReturnType<typeof edited>, string, string]>([
  [
    "deletes a line of it and undoes that",
    undoneRemoval(speeches, "type c 0 X", "c d"),
    "a|NORA|XLate.Again.|(low)|IVO|Twice.|g",
    "a|NORA|XLate.Again.|(low)|IVO|Twice.|g",
  ],
  [
    "makes another one of its second half",
    dualFrom(speeches, "type f 6 X", "e"),
    "a|NORA|Late.Again.|(low)|IVO/Twice.X//|g",
    "a|NORA/Late.Again.\n    (low)/IVO/Twice.X|g",
  ],
  [
    "joins two of its lines first",
    dualFrom(speeches, "merge c d, type c 16 X", "b"),
    "a|NORA/Late.Again.(low)X/IVO/Twice.|g",
    "a|NORA/Late.Again.\n    (low)X/IVO/Twice.|g",
  ],
  [
    "deletes the whole speech and undoes that",
    undoneRemoval(speeches, "type c 0 X", "b c d e f"),
    "a|NORA|XLate.Again.|(low)|IVO|Twice.|g",
    "a|NORA|XLate.Again.|(low)|IVO|Twice.|g",
  ],
  [
    "moves a line out of it",
    edited(speeches, "move d g, type d 0 X"),
    "a|NORA|Late.Again.|IVO|Twice.|g|X(low)",
    "a|NORA|Late.Again.|IVO|Twice.|g|X(low)",
  ],
  [
    "puts a line into it",
    edited(speeches, "add n c, type n 1 X"),
    "a|NORA|Late.Again.|nX|(low)|IVO|Twice.|g",
    "a|NORA|Late.Again.|nX|(low)|IVO|Twice.|g",
  ],
  [
    "joins its cue to the line above",
    edited(speeches, "merge a b, type a 1 X"),
    "aXNORA|Late.Again.|(low)|IVO|Twice.|g",
    "aXNORA|Late.Again.|(low)|IVO|Twice.|g",
  ],
  [
    "moves it as a whole",
    edited(speeches, "move a g"),
    "NORA/Late.Again.\n    (low)/IVO/Twice.|g|a",
    "NORA/Late.Again.\n    (low)/IVO/Twice.|g|a",
  ],
])("each word stays once when one makes a dual dialogue and another %s", (_, [, edits], first, second) => {
  expect(shown(crossed(speeches, edits, making))).toBe(first);
  expect(shown(crossed(speeches, making, edits))).toBe(second);
});

test("a paragraph goes that is merely shortened, changed with many others, or known to be gone", () => {
  const start = scriptOf("a b:one");
  const [gone, removal] = edited(start, "remove b");
  expect(textsOf(crossed(start, edited(start, "erase b 0 o")[1], removal))).toBe("a");
  const everywhere = doneEverywhere(edited(start, "type b 0 X")[1]);
  expect(textsOf(crossed(start, everywhere, removal))).toBe("a");
  const [, erasing] = edited(start, "erase b 0 o");
  expect(undoStep(gone, erasing, removal).operations).toEqual([]);
});

test("what was typed can still be undone when a co-writer has deleted its paragraph and brought it back", () => {
  const start = scriptOf("a b:one");
  const [typed, typing] = edited(start, "type b 1 X");
  const [gone, removal] = edited(typed, "remove b");
  const remote = [...removal, ...inverseOf(removal)];
  const state = applyDocumentOperations(gone, inverseOf(removal));
  const undoing = undoStep(state, typing, remote);
  expect(textsOf(applyDocumentOperations(state, undoing.operations))).toBe(textsOf(start));
  expect(textsOf(applyDocumentOperations(start, undoing.remote))).toBe(textsOf(start));
});

test.each<readonly [string, changes: readonly TextChange[], undoing: readonly TextChange[]]>([
  ["deleted", [[{ p: 5, d: "de" }], [{ p: 4, d: "c" }]], [[{ p: 4, i: "cde" }]]],
  [
    "typed over",
    [
      [
        { p: 4, i: "X" },
        { p: 5, d: "cde" },
      ],
      [{ p: 5, i: "Y" }],
    ],
    [[{ p: 4, d: "XY" }], [{ p: 4, i: "cde" }]],
  ],
])("undoing takes back letters that a co-writer has %s and brought back", (_, changes, undoing) => {
  const [typed, typing] = edited(scriptOf("a:ab"), "type a 2 abcdef");
  const remote = [...changes, ...undoing].map((change, k): DocumentOperation => {
    return [":change-content", { "paragraph-id": "a", change, "undo?": k >= changes.length }];
  });
  const state = applyDocumentOperations(typed, remote);
  const { operations } = undoStep(state, typing, remote);
  expect(textsOf(applyDocumentOperations(state, operations))).toBe("ab");
});

test("words typed at the end of a paragraph stay there when a co-writer joins the next one to it and undoes that", () => {
  const start = scriptOf("a:one b:two");
  const [, merge] = edited(start, "merge a b");
  const [, typing] = edited(start, "type a 3 X");
  const [, rebased] = transformOpLists([...merge, ...inverseOf(merge)], typing);
  expect(textsOf(applyDocumentOperations(start, rebased.flat()))).toBe("oneX|two");
});

test.each([
  ["at the start of the second", "a:one b:two", "merge a b", "type b 0 X", "one|Xtwo"],
  ["into an empty one, and the one above is removed", "a:one b:", "merge a b", "type b 0 X, remove a", "X"],
  ["at the end of the middle one", "a b c", "merge a b, merge a c", "type b 1 X", "a|bX|c"],
  ["below an empty one", "a b: c", "merge b c, merge a b", "type c 0 X", "a||Xc"],
])("words typed %s keep their paragraph when merges are taken back", (_, script, joins, edits, expected) => {
  const [[joined, merges], [ours, local]] = [
    edited(scriptOf(script), joins),
    edited(scriptOf(script), edits),
  ];
  // The writer learns of the merges; the service then takes what was sent past their undoing.
  const [first, unsent] = transformOpLists(merges, local);
  const [second, rebased] = transformOpLists(inverseOf(merges), unsent.flat().map(withOwnParams));
  const served = applyDocumentOperations(joined, [...inverseOf(merges), ...rebased.flat()]);
  expect(textsOf(served)).toBe(expected);
  expect(textsOf(applyDocumentOperations(ours, [...first, ...second]))).toBe(expected);
});

test.each([
  ["undoing", "undo?", "abcd", "abXcd"],
  ["undoing, with other words", "undo?", "1abcd2", "1abXcd2"],
  ["pasting", "paste?", "abcd", "abXcd"],
])(
  "what is typed into a paragraph stays when a co-writer brings it back too by %s",
  (_, flag, t, expected) => {
    const back = (t: string): DocumentOperation => [
      ":insert-paragraphs-after",
      { path: mainOrder, paragraphs: [{ id: "b", kind: ":action", content: { t } }], [flag]: true },
    ];
    const start = scriptOf("a");
    const [ours, typing] = edited(applyDocumentOperations(start, [back("abcd")]), "type b 2 X");
    const [remote, local] = transformOpLists([back(t)], squashOpLists([back("abcd")], typing).flat());
    expect(textsOf(applyDocumentOperations(start, [back(t), ...local.flat()]))).toBe(`${expected}|a`);
    expect(textsOf(applyDocumentOperations(ours, remote))).toBe(`${expected}|a`);
  },
);

test.each([
  ["the second has more", "one two", "one new two", "one new twoX"],
  ["each has a word of its own", "the house burns", "the horse burns", "the house horse burnsX"],
  ["the first has none", undefined, "one", "oneX"],
  ["the first has none, the second an empty one", undefined, "", "X"],
])("a card that two bring back keeps the words of both titles when %s", (_, first, second, expected) => {
  const back = (t?: string): DocumentOperation => [
    ":cards/add",
    { paragraph: { id: "c", kind: ":card", ...(t === undefined ? {} : { title: { t } }) } },
  ];
  const typing: DocumentOperation = [
    ":change-content",
    { "paragraph-id": "c", field: ":title", change: [{ p: second.length, i: "X" }] },
  ];
  expect(shownLetters(crossed(scriptOf("a:"), [back(first)], [back(second), typing]))).toBe(expected);
});

const sentence = "She opens the door and looks at the rain.";

test.each([
  [
    "one changed both its ends",
    "erase b 0 She, type b 0 Mara, erase b 37 rain, type b 37 yard",
    "type b 0 Now,",
    "Now,Mara opens the door and Xlooks at the yard.",
  ],
  ["each added at one end", "type b 0 (", "type b 41 )", "(She opens the door and Xlooks at the rain.)"],
  ["one wrote it anew", "replace b No", "type b 41 !", "NoX!"],
])("two who delete a paragraph and undo that get each word once when %s", (_, first, second, expected) => {
  const start = applyDocumentOperations(scriptOf("a b:"), [
    [":change-content", { "paragraph-id": "b", change: [{ p: 0, i: sentence }] }],
  ]);
  const [[, remote], [ours, local]] = [undoneRemoval(start, first, "b"), undoneRemoval(start, second, "b")];
  const [, typing] = edited(ours, `type b ${paragraphById(ours, "b")!.content!.t.indexOf("looks")} X`);
  expect(textsOf(crossed(start, remote, [...local, ...typing]))).toBe(`a|${expected}`);
});

test.each([
  ["cut it", "a b:onetwo", ["split b 3 c", "b c"], ["erase b 0 o", "b"], "a|ne|two"],
  ["joined the next to it", "a b:one c:two", ["merge b c", "b"], ["type b 0 X", "b c"], "a|Xone|two"],
] as const)(
  "two who delete a paragraph and undo that get its end once when one had %s",
  (_, script, x, y, expected) => {
    const start = scriptOf(script);
    const [[, one], [, other]] = [undoneRemoval(start, x[0], x[1]), undoneRemoval(start, y[0], y[1])];
    expect(textsOf(crossed(start, one, other))).toBe(expected);
    expect(textsOf(crossed(start, other, one))).toBe(expected);
  },
);

test.each([
  ["deletes a word in it", "erase b 3 two", "a|ne"],
  ["cuts it", "split b 3 c", "a|ne|two"],
  ["cuts it and deletes letters", "split b 3 c, erase c 0 t, erase b 1 n", "a|e|wo"],
])(
  "a line that one deletes and brings back is as another wants it who meanwhile %s",
  (_, edits, expected) => {
    const start = scriptOf("a b:onetwo");
    const [[, own], [, back]] = [edited(start, edits), undoneRemoval(start, "erase b 0 o", "b")];
    expect(textsOf(crossed(start, own, back))).toBe(expected);
    expect(textsOf(crossed(start, back, own))).toBe(expected);
  },
);

test("lines that two delete and bring back stand in their order when one had deleted a word in them", () => {
  const start = scriptOf("a b c:one d e");
  const [, own] = undoneRemoval(start, "erase c 0 o", "b c d");
  const [, removals] = edited(start, "remove a b, remove c");
  const others = [...removals, ...inverseOf(removals)];
  expect(textsOf(crossed(start, others, own))).toBe("a|b|ne|d|e");
  expect(textsOf(crossed(start, own, others))).toBe("a|b|ne|d|e");
});

test("a line in which somebody writes stands where it was once the deletion from the line above to the one below is undone", () => {
  const start = scriptOf("a b c d");
  const [deleted, deletion] = edited(start, "remove b c, merge a d");
  const [, typing] = edited(start, "type c 1 X");
  const [, [written]] = transformOpLists(deletion, typing);
  const known = undoStep(applyDocumentOperations(deleted, written!), deletion, written!).operations;
  expect(textsOf(applyDocumentOperations(deleted, [...written!, ...known]))).toBe("a|b|cX|d");
  // The letter is still on its way.
  const undoing = flagged(undoStep(deleted, deletion, []).operations, "undo?");
  expect(textsOf(crossed(deleted, written!, undoing))).toBe("a|b|cX|d");
  expect(textsOf(crossed(deleted, undoing, written!))).toBe("a|b|cX|d");
});

test("what is typed into an empty paragraph returns to it when its merge is undone", () => {
  const start = scriptOf("a:one b:");
  const [joined, merge] = edited(start, "merge a b");
  const [, typing] = edited(start, "type b 0 X");
  const served = crossed(start, [...merge, ...undoStep(joined, merge, []).operations], typing);
  expect(textsOf(served)).toBe("one|X");
});

test.each([
  ["behind the seam", "erase a 3 two"],
  ["before it", "erase a 1 ne"],
  ["around it", "erase a 1 netwo"],
  ["behind it, then around it", "erase a 3 tw, erase a 2 eo"],
  ["before it, then behind it", "erase a 1 ne, erase a 1 tw"],
])(
  "of joined lines, the removed one doesn't come back in the other when one undoes what was erased %s",
  (_, edits) => {
    const start = scriptOf("a:one b:two");
    const [joined, merge] = edited(start, "merge a b");
    const [erased, erasing] = edited(joined, edits);
    for (const [removed, left] of [
      ["b", "one"],
      ["a", "two"],
    ]) {
      const [, removal] = edited(start, `remove ${removed}`);
      const [remote] = transformOpLists(transformOpLists(removal, merge)[0], erasing);
      const state = applyDocumentOperations(erased, remote);
      const { operations } = undoStep(state, erasing, remote);
      expect(textsOf(applyDocumentOperations(state, operations))).toBe(left);
    }
  },
);

test("what is typed into a translation keeps its paragraph from being joined, whichever is first", () => {
  const field = [":translations", "fr"] as const;
  const french = (t: string) => ({ translations: dict([["fr", { t }]]) });
  const [a, b, c] = orderParagraphs(scriptOf("a:one b:two c:three"));
  const start: Holder = {
    document: {
      "paragraph-order": ["a", "b", "c"],
      paragraphs: dictById([a!, { ...b!, ...french("deux") }, c!]),
    },
  };
  const typing = [4, 5].map(
    (p): DocumentOperation => [":change-content", { "paragraph-id": "b", field, change: [{ p, i: "X" }] }],
  );
  const [, merge] = edited(start, "merge a b, type a 6 Y");
  for (const served of [crossed(start, merge, typing), crossed(start, typing, merge)])
    expect(orderParagraphs(served).map((each) => fieldValue(each, field).t)).toEqual(["", "deuxXX", ""]);
});

const note: Paragraph = { id: "n", kind: ":document/note", title: { t: "" }, "paragraph-order": [] };
const line: Paragraph = { id: "l", kind: ":general", content: { t: "" } };
const addNote: DocumentOperation = [
  ":insert-paragraphs-after",
  { path: [":document", ":notes"], paragraphs: [note] },
];
const addLine = (t: string): DocumentOperation => [
  ":insert-paragraphs-after",
  { path: childOrder(note.id), paragraphs: [{ ...line, content: { t } }] },
];
const typeX = (id: string, field: Field): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, field, change: [{ p: 1, i: "X" }] },
];

test.each<[string, DocumentOperation[], DocumentOperation]>([
  ["a new note", [addNote], addLine("X")],
  ["the first line of a new note", [addNote, addLine("own")], typeX(line.id, ":content")],
  [
    "a new card",
    [[":cards/add", { paragraph: { id: "c", kind: ":card", title: { t: "own" } } }]],
    typeX("c", ":title"),
  ],
  [
    "a replaced text",
    [[":set-fields", { "paragraph-id": "a", to: dict([[":content", { t: "own" }]]) }]],
    typeX("a", ":content"),
  ],
])("undoing %s leaves what a co-writer wrote there", (_, own, theirs) => {
  const start = scriptOf("a:");
  const change = exactOperations(start, own);
  const state = applyDocumentOperations(start, [...change, theirs]);
  const { operations, remote } = undoStep(state, change, [theirs]);
  expect(shownLetters(applyDocumentOperations(state, operations))).toBe("X");
  expect(shownLetters(applyDocumentOperations(start, remote))).toBe("X");
});

const setting = (id: string | null, field: Field, value: unknown): DocumentOperation => [
  ":set-fields",
  { "paragraph-id": id, to: dict([[field, value]]) },
];

const inserting = (paragraph: object): DocumentOperation => [
  ":insert-paragraphs-after",
  { "after-paragraph-id": "a", paragraphs: [{ id: "b", kind: ":action", ...paragraph }] },
];

test.each<[string, DocumentOperation]>([
  [
    "marks in a text",
    [":change-content", { "paragraph-id": "a", change: [{ p: 0, i: "*", m: { footnote: "new" } }] }],
  ],
  ["names in a field", setting("a", ":tags", ["new"])],
  ["gives a value in another one", setting("a", [":hours", "new"], "6:30")],
  ["names in a new paragraph", inserting({ "scene-ids": ["new"] })],
])("undoing leaves a new record that a co-writer %s, until that is gone", (_, using) => {
  const start = scriptOf("a:one");
  const path = [":document", ":notes"] as const;
  const change = exactOperations(start, [
    [
      ":insert-paragraphs-after",
      { path, "after-paragraph-id": null, paragraphs: [{ id: "new", kind: ":note" }] },
    ],
  ]);
  const mine = applyDocumentOperations(start, change);
  const remote = exactOperations(mine, [using]);
  const state = applyDocumentOperations(mine, remote);
  expect(undoStep(state, change, remote).operations).toEqual([]);
  expect(undoStep(mine, change, [...remote, ...inverseOf(remote)]).operations).toHaveLength(1);
});

test.each([
  [":start", "oneXYboat"],
  [":end", "oneboatXY"],
] as const)("words that come back to a co-writer at their %s don't part what is typed there", (at, text) => {
  const start = scriptOf("a:one");
  const [, typing] = edited(start, "type a 3 X, type a 4 Y");
  const back: DocumentOperation[] = [
    [":change-content", { "paragraph-id": "a", change: [{ p: 3, i: "boat" }], "writer-at": at }],
  ];
  expect([crossed(start, typing, back), crossed(start, back, typing)].map(textsOf)).toEqual([text, text]);
});

test("undoing leaves its name to what a co-writer names since", () => {
  const start = scriptOf("a:one b:");
  const typing = exactOperations(start, [
    [":change-content", { "paragraph-id": "b", change: [{ p: 0, i: "Mara" }] }],
  ]);
  const state = applyDocumentOperations(start, typing);
  const undone = (using: DocumentOperation) => {
    const remote = exactOperations(state, [using]);
    return undoStep(applyDocumentOperations(state, remote), typing, remote).operations;
  };
  expect(undone(setting("a", [":refs", "b"], true))).toEqual([]);
  expect(undone(setting("b", ":color", ":red"))).toHaveLength(1);
});

test("undoing takes a new footnote from a line that a co-writer has deleted and brought back", () => {
  const start = scriptOf("a:one b:two");
  const path = [":document", ":footnotes"] as const;
  const change = exactOperations(start, [
    [
      ":insert-paragraphs-after",
      { path, "after-paragraph-id": null, paragraphs: [{ id: "new", kind: ":footnote" }] },
    ],
    [":change-content", { "paragraph-id": "b", change: [{ p: 3, i: "*", m: { footnote: "new" } }] }],
  ]);
  const state = applyDocumentOperations(start, change);
  const [, removal] = edited(state, "remove b");
  const back = inverseOf(removal).map(
    ([kind, params]) => [kind, { ...params, "undo?": true }] as DocumentOperation,
  );
  const { operations } = undoStep(state, change, [...removal, ...back]);
  expect(documentDifference(applyDocumentOperations(state, operations).document, start.document)).toBeNull();
});

const marking = (color: string): DocumentOperation => [
  ":change-content",
  { "paragraph-id": "a", change: [{ p: 0, l: 2, m: { color } }] },
];

const setByTwo: readonly (readonly [string, DocumentOperation, DocumentOperation])[] = [
  ["a paragraph's colour", setting("a", ":color", "red"), setting("a", ":color", "blue")],
  ["a colour that is gone again", setting("a", ":color", "red"), setting("a", ":color", null)],
  ["the document's format", setting(null, [":format", ":top"], 1), setting(null, [":format", ":top"], 2)],
  ["the colour of words", marking("red"), marking("blue")],
];

test.each(setByTwo)("undo leaves %s as a co-writer has set it since", (_, own, theirs) => {
  const start = scriptOf("a:one");
  const change = exactOperations(start, [own]);
  const mine = applyDocumentOperations(start, change);
  const remote = exactOperations(mine, [theirs]);
  const state = applyDocumentOperations(mine, remote);
  const undoing = undoStep(state, change, remote);
  expect(equal(applyDocumentOperations(state, undoing.operations), state)).toBe(true);
  expect(equal(applyDocumentOperations(start, undoing.remote), state)).toBe(true);
});

test.each(setByTwo)("undo at once leaves %s as a co-writer has set it", (_, own, theirs) => {
  const start = scriptOf("a:one");
  const [earlier, sent] = [exactOperations(start, [theirs]), exactOperations(start, [own])];
  const mine = applyDocumentOperations(start, sent);
  const buffer = undoStep(mine, sent, []).operations.map(
    ([kind, params]) => [kind, { ...params, "undo?": true }] as DocumentOperation,
  );
  const [missed, late] = transformOpLists(earlier, sent);
  const answer = { earlier, own: late.flat(), later: [], missed };
  const { remote } = rebaseUnsent({ base: start.document, sent, buffer, ...answer });
  const shown = applyDocumentOperations(mine, [...buffer, ...remote]).document;
  expect(documentDifference(shown, applyDocumentOperations(start, earlier).document)).toBeNull();
});

test("a line that a co-writer has brought back uncut gets its colours again when its removal is undone", () => {
  const start = scriptOf("a:onetwo");
  const [cut, cutting] = edited(start, "split a 3 b");
  const coloring = exactOperations(cut, [marking("red")]);
  const colored = applyDocumentOperations(cut, coloring);
  const [mine, removal] = edited(colored, "remove b");
  const [, theirs] = edited(start, "remove a");
  const [since] = transformOpLists([...theirs, ...inverseOf(theirs)], [...cutting, ...coloring, ...removal]);
  const state = applyDocumentOperations(mine, since);
  const undone = applyDocumentOperations(state, undoStep(state, removal, since).operations);
  expect(documentDifference(undone.document, colored.document)).toBeNull();
});

test("undoing a removal takes no letters of a line that a co-writer has joined to it, deleted and brought back", () => {
  const start = scriptOf("a:abcd b:efgh c:ijk");
  const [written, writing] = edited(start, "erase b 2 g, erase a 2 c");
  const [mine, removal] = edited(written, "remove b c");
  const [, theirs] = undoneRemoval(start, "merge a b, merge a c", "a");
  const [since] = transformOpLists(theirs, [...writing, ...removal]);
  const state = applyDocumentOperations(mine, since);
  const undone = applyDocumentOperations(state, undoStep(state, removal, since).operations);
  expect(textsOf(undone)).toBe("abd|efh|ijk");
});

test("a new line can be undone when all lines have got something since", () => {
  const start = scriptOf("a:one");
  const [mine, change] = edited(start, "add b a");
  const locking = ["a", "b"].map((id) => setting(id, ":locked-page", { base: 1 }));
  const everywhere = exactOperations(mine, [...locking, operationOf(mine, "type b 0 X")]);
  const state = applyDocumentOperations(mine, everywhere);
  const { operations } = undoStep(state, change, doneEverywhere(everywhere));
  expect(textsOf(applyDocumentOperations(state, operations))).toBe("one");
});

test("typing stays in a note that two bring back with different lines", () => {
  const back = (ids: readonly string[]): DocumentOperation => [
    ":insert-paragraphs-after",
    { path: [":document", ":notes"], paragraphs: [{ ...note, title: { t: "n" }, "paragraph-order": ids }] },
  ];
  const start = { document: { ...scriptOf("a b").document, "paragraph-order": [] } };
  const served = crossed(start, [back(["a", "b"])], [back(["a"]), typeX(note.id, ":title"), addLine("Y")]);
  expect(shownLetters(served)).toBe("YabnX");
  const belowB: DocumentOperation = [
    ":insert-paragraphs-after",
    { path: childOrder(note.id), "after-paragraph-id": "b", paragraphs: [{ ...line, content: { t: "Y" } }] },
  ];
  expect(shownLetters(crossed(start, [back(["a"])], [back(["a", "b"]), belowB]))).toBe("abYn");
  expect(shownLetters(crossed(start, [back(["a", "b"])], [back(["b", "a"]), belowB]))).toBe("abYn");
});

test("a line that is in two notes that come back stands in the first", () => {
  const back = (id: string): DocumentOperation => [
    ":insert-paragraphs-after",
    { path: [":document", ":notes"], paragraphs: [{ ...note, id, "paragraph-order": ["a", "b"] }] },
  ];
  const start = { document: { ...scriptOf("a b").document, "paragraph-order": [] } };
  const served = crossed(start, [back("n")], [back("m")]);
  expect(["n", "m"].map((id) => orderIds(served, childOrder(id)))).toEqual([["a", "b"], []]);
});

test.each([
  ["removes the note that holds the line", false],
  ["joins the line to another one and removes their note", true],
])("typing stays in an alternate of a line when a co-writer %s", (_, isJoined) => {
  const notes = [":document", ":notes"] as const;
  const first: Paragraph = { ...line, id: "f", content: { t: "f" } };
  const alternate: Paragraph = { ...line, id: "x", content: { t: "x" }, "parent-id": line.id };
  const start = applyDocumentOperations(scriptOf("a"), [
    addNote,
    addLine("l"),
    [":insert-paragraphs-after", { path: childOrder(note.id), paragraphs: [first] }],
    [":insert-paragraphs-after", { path: childOrder(line.id, ":alts"), paragraphs: [alternate] }],
  ]);
  const typing = exactOperations(start, [typeX(alternate.id, ":content")]);
  const joining = isJoined ? joinOps(start, childOrder(note.id), first, paragraphById(start, line.id)!) : [];
  const paragraphs = [paragraphById(applyDocumentOperations(start, joining), note.id)!];
  const removing = exactOperations(start, [
    ...joining,
    [":remove-paragraphs-after", { path: notes, paragraphs }],
  ]);
  expect(shownLetters(crossed(start, removing, typing))).toBe("aflxX");
  expect(shownLetters(crossed(start, typing, removing))).toBe("aflxX");
});

test("typing stays in a note that came back, when the co-writer who removed it too had moved a line out", () => {
  const notes = [":document", ":notes"] as const;
  const [source, target] = [note, { ...note, id: "m" }];
  const removal = (paragraph: Paragraph, after: string | null = null): DocumentOperation => [
    ":remove-paragraphs-after",
    { path: notes, "after-paragraph-id": after, paragraphs: [paragraph] },
  ];
  const start = applyDocumentOperations(scriptOf("a"), [
    [":insert-paragraphs-after", { path: notes, paragraphs: [{ ...source, title: { t: "n" } }, target] }],
    addLine("l"),
  ]);
  const move: DocumentOperation = [
    ":paragraphs/move",
    { "paragraph-ids": [line.id], "from-path": childOrder(source.id), "to-path": childOrder(target.id) },
  ];
  const gone = exactOperations(start, [move, removal(source)]);
  const typing = [...gone, ...inverseOf(gone.slice(1)), typeX(source.id, ":title")];
  const removing = exactOperations(start, [removal(target, source.id), removal(source)]);
  expect(shownLetters(crossed(start, typing, removing))).toBe("alnX");
  expect(shownLetters(crossed(start, removing, typing))).toBe("alnX");
});

test("typing stays in a line that went through two notes while a co-writer removed both", () => {
  const notes = [":document", ":notes"] as const;
  const [from, over] = [
    { ...note, title: { t: "n" } },
    { ...note, id: "m" },
  ];
  const start = applyDocumentOperations(scriptOf("a"), [
    [":insert-paragraphs-after", { path: notes, paragraphs: [from, over] }],
    addLine("l"),
  ]);
  const move = (source: OrderPath, target: OrderPath): DocumentOperation => [
    ":paragraphs/move",
    { "paragraph-ids": [line.id], "from-path": source, "to-path": target },
  ];
  const [source, target] = [childOrder(from.id), childOrder(over.id)];
  const moving = exactOperations(start, [
    move(source, target),
    move(target, mainOrder),
    typeX(line.id, ":content"),
  ]);
  const removing = exactOperations(start, [
    [":remove-paragraphs-after", { path: notes, paragraphs: [from] }],
    [":remove-paragraphs-after", { path: notes, paragraphs: [over] }],
  ]);
  expect(shownLetters(crossed(start, moving, removing))).toContain("lX");
  expect(shownLetters(crossed(start, removing, moving))).toContain("lX");
});

test("a line that went back behind one in another note stays when both notes are removed and one returns", () => {
  const notes = [":document", ":notes"] as const;
  const other: Paragraph = { ...note, id: "m", title: { t: "m" } };
  const [path, otherLines] = [childOrder(note.id), childOrder(other.id)];
  const add = (order: OrderPath, id: string): DocumentOperation => [
    ":insert-paragraphs-after",
    { path: order, paragraphs: [{ ...line, id, content: { t: id } }] },
  ];
  const start = applyDocumentOperations(scriptOf("a"), [
    [":insert-paragraphs-after", { path: notes, paragraphs: [note, other] }],
    add(path, "p"),
    add(otherLines, "l"),
  ]);
  const places = { "from-path": otherLines, "to-path": path, "to-id": "p" };
  const paragraph: Paragraph = { ...line, id: "q" };
  const moving = exactOperations(start, [
    [":paragraphs/move", { "paragraph-ids": ["l"], ...places, "restoring?": true }],
    [":split", { "paragraph-id": "p", "order-path": path, paragraph, deletion: [] }],
  ]);
  const removing = exactOperations(start, [
    [":remove-paragraphs-after", { path: notes, paragraphs: [note, other] }],
  ]);
  const back: DocumentOperation = [
    ":insert-paragraphs-after",
    { path: notes, paragraphs: removedParagraphs(removing[0]!).slice(1), "revived?": true },
  ];
  expect(shownLetters(crossed(start, [...removing, back], moving))).toBe("alm");
  expect(shownLetters(crossed(start, moving, [...removing, back]))).toBe("alm");
});

test("undoing a new paragraph and the link to it keeps both while somebody writes there", () => {
  const start = scriptOf("a");
  const making = exactOperations(start, [
    [
      ":insert-paragraphs-after",
      { path: mainOrder, paragraphs: [{ ...line, id: "new", content: { t: "n" } }] },
    ],
    [":set-fields", { "paragraph-id": "a", to: dict([[":beat-id", "new"]]) }],
  ]);
  const made = applyDocumentOperations(start, making);
  // The link goes last, as where it was made first.
  const undoing = inverseOf(making).toReversed();
  const typing = [typeX("new", ":content")];
  for (const served of [crossed(made, undoing, typing), crossed(made, typing, undoing)])
    expect(paragraphById(served, "a")?.["beat-id"]).toBe("new");
});

test("a line that was to leave a deleted note goes while another keeps its own note", () => {
  const notes = [":document", ":notes"] as const;
  const both: readonly Paragraph[] = [note, { ...note, id: "m" }];
  const [path, otherLines] = [childOrder(note.id), childOrder("m")];
  const start = applyDocumentOperations(scriptOf("a b"), [
    [":insert-paragraphs-after", { path: notes, paragraphs: both }],
    [":insert-paragraphs-after", { path, paragraphs: [{ ...line, id: "l", content: { t: "l" } }] }],
  ]);
  const removing: DocumentOperation = [":remove-paragraphs-after", { path: notes, paragraphs: both }];
  const moving = exactOperations(start, [
    [":paragraphs/move", { "paragraph-ids": ["l"], "from-path": path, "to-path": otherLines }],
    [":paragraphs/move", { "paragraph-ids": ["a"], "from-path": mainOrder, "to-path": path }],
    removing,
  ]);
  const [, late] = transformOpLists(moving, exactOperations(start, [removing]));
  const writing = exactOperations(start, [
    typeX("l", ":content"),
    [":remove-paragraphs-after", { path: mainOrder, paragraphs: [paragraphById(start, "a")!] }],
  ]);
  expect(shownLetters(crossed(start, [...moving, ...late.flat()], writing))).toBe("blX");
});

test("undoing goes on below a line that can't come back because its note is gone", () => {
  const notes = [":document", ":notes"] as const;
  const start = applyDocumentOperations(scriptOf("a b c"), [
    [":insert-paragraphs-after", { path: notes, paragraphs: [note] }],
  ]);
  const path = childOrder(note.id);
  const moving = exactOperations(start, [
    [":paragraphs/move", { "paragraph-ids": ["b", "c"], "from-path": mainOrder, "to-path": path }],
  ]);
  const moved = applyDocumentOperations(start, moving);
  const paragraphs = [paragraphById(moved, "c")!];
  const removing = exactOperations(moved, [[":remove-paragraphs-after", { path, paragraphs }]]);
  const cut = applyDocumentOperations(moved, removing);
  const gone = exactOperations(cut, [[":remove-paragraphs-after", { path: notes, paragraphs: [note] }]]);
  const state = applyDocumentOperations(cut, gone);
  const { operations, remote } = undoStep(state, removing, gone);
  expect(operations).toEqual([]);
  const undone = applyDocumentOperations(state, undoStep(state, moving, remote).operations);
  expect(orderIds(undone)).toEqual(["a", "b"]);
});

test("a removed line comes back where it was when the one above it has gone with a note since", () => {
  const notes = [":document", ":notes"] as const;
  const start = applyDocumentOperations(scriptOf("a b c d"), [
    [":insert-paragraphs-after", { path: notes, paragraphs: [note] }],
  ]);
  const [cut, removal] = edited(start, "remove c");
  const gone = exactOperations(cut, [
    [":paragraphs/move", { "paragraph-ids": ["b"], "from-path": mainOrder, "to-path": childOrder(note.id) }],
    [":remove-paragraphs-after", { path: notes, paragraphs: [{ ...note, "paragraph-order": ["b"] }] }],
  ]);
  const state = applyDocumentOperations(cut, gone);
  const { operations, remote } = undoStep(state, removal, gone);
  const undone = applyDocumentOperations(state, operations);
  expect(textsOf(undone)).toBe("a|c|d");
  expect(textsOf(applyDocumentOperations(start, remote))).toBe("a|c|d");
});

test("a line that somebody took out of a note before it was removed isn't joined to one that went with it", () => {
  const path = childOrder(note.id);
  const second: Paragraph = { ...line, id: "k", content: { t: "k" } };
  const start = applyDocumentOperations(scriptOf("a"), [
    [":insert-paragraphs-after", { path: [":document", ":notes"], paragraphs: [note] }],
    addLine("l"),
    [":insert-paragraphs-after", { path, "after-paragraph-id": line.id, paragraphs: [second] }],
  ]);
  const exact = (operation: DocumentOperation) => exactOperations(start, [operation]);
  const removing = exact([":remove-paragraphs-after", { path: [":document", ":notes"], paragraphs: [note] }]);
  const places = { "from-path": path, "to-path": mainOrder, "to-id": "a" };
  const moving = exact([":paragraphs/move", { "paragraph-ids": ["k"], ...places }]);
  const [, moved] = transformOpLists(removing, moving);
  const merge = { "base-id": line.id, "order-path": path, paragraph: second, insertion: [{ p: 1, i: "k" }] };
  const served = crossed(start, [...removing, ...moved.flat()], exact([":merge", merge]));
  expect(textsOf(served)).toBe("a|k");
});

test("what was typed into a document that has been replaced is a conflict, never dropped", () => {
  const [{ document }, typing] = edited(scriptOf("a"), "type a 0 X");
  expect(() => transformOpLists([[":start-with", { document }]], typing)).toThrow("replaced");
});

test("a dual dialogue in which somebody writes has its words once when another deletes it and undoes that", () => {
  const typing: OperationList = [
    [":change-content", { "paragraph-id": dual.id, field: ":right-content", change: [{ p: 6, i: "X" }] }],
  ];
  const [, gone] = undoneRemoval(speeches, "type f 0 Y", "b c d e f");
  const expected = "a|NORA|Late.Again.|(low)|IVO|YTwice.X|g";
  expect(shown(crossed(speeches, gone, [...making, ...typing]))).toBe(expected);
  expect(shown(crossed(speeches, [...making, ...typing], gone))).toBe(expected);
});

test("a speech that was in a deleted dual dialogue comes back with its own words when another was made bold", () => {
  const gone = [...making, ...edited(made, `remove ${dual.id}`)[1]];
  const bold: DocumentOperation = [
    ":change-content",
    { "paragraph-id": "c", change: [{ p: 0, l: 5, m: { b: true } }] },
  ];
  const [, late] = transformOpLists(gone, [bold, ...edited(speeches, "remove f, type c 0 X")[1]]);
  const [, typing] = edited(speeches, "type d 0 Y");
  const expected = "a|NORA|XLate.Again.|Y(low)|IVO|Twice.|g";
  expect(shown(crossed(speeches, [...gone, ...late.flat()], typing))).toBe(expected);
});

test("a second speaker written beside the first is a speech of its own when the dual dialogue gives way", () => {
  const [half, own] = dualFrom(speeches, "", "e");
  const id = orderIds(half)[4]!;
  const typing = [
    [":right-character", "MIA"],
    [":right-content", "Yes."],
  ].flatMap(([field, text]) =>
    // Letter by letter, as it is written.
    Array.from(text!, (i, p): DocumentOperation => {
      return [":change-content", { "paragraph-id": id, field: field as Keyword, change: [{ p, i }] }];
    }),
  );
  const expected = "a|NORA/Late.Again.\n    (low)/IVO/Twice.|MIA|Yes.|g";
  expect(shown(crossed(speeches, making, [...own, ...typing]))).toBe(expected);
});

test("whoever deletes a dual dialogue that has given way since gets back what is gone", () => {
  const [half, own] = dualFrom(speeches, "", "e");
  const [, removal] = edited(half, `remove ${orderIds(half)[4]}`);
  const [, others] = edited(speeches, "add n e, type f 0 Y");
  const [remote] = transformOpLists(others, [...own, ...removal]);
  const state = applyDocumentOperations(half, [...removal, ...remote]);
  expect(shown(state)).toBe("a|NORA|Late.Again.|(low)|n|YTwice.|g");
  const { operations } = undoStep(state, removal, remote);
  expect(shown(applyDocumentOperations(state, operations))).toBe("a|NORA|Late.Again.|(low)|IVO|n|YTwice.|g");
});

test("the empty speech that a dual dialogue leaves is there once when one of its own comes back beside it", () => {
  const [first] = dualFrom(edited(speeches, "remove d e f g")[0], "", "b");
  const breakUp = (state: Holder): OperationList => {
    const whole = paragraphById(state, orderIds(state)[1])!;
    return exactOperations(state, exchangeDualOps(place, [whole], breakDualDialogue(whole)));
  };
  const start = applyDocumentOperations(first, breakUp(first));
  const [, , , cue] = orderIds(start);
  const [second, own] = dualFrom(start, "", cue!);
  const [both, again] = dualFrom(second, "", "b");
  const [left, removal] = edited(both, `remove ${orderIds(both)[2]}`);
  const [, back] = transformOpLists(breakUp(left), inverseOf(removal));
  const others = [...own, ...again, ...removal, ...breakUp(left), ...back.flat()];
  const [, merge] = edited(start, `merge c ${cue}`);
  expect(shown(crossed(start, others, merge))).toBe("a|NORA|Late.Again.|||///");
});

// Pair by pair, each line would look for its place in the whole text: more than a minute, in which nobody is answered.
test("thousands of lines at the end of a text stand beside those that others wrote there", () => {
  const start = scriptOf("a");
  const idsOf = (name: string, count: number) => Array.from({ length: count }, (_, k) => name + k);
  const [ours, theirs, pasted] = [idsOf("o", 3000), idsOf("t", 1000), idsOf("p", 5000)];
  const written = (ids: readonly string[]): OperationList =>
    ids.map((id, k) => operationOf(start, `add ${id} ${ids[k - 1] ?? "a"}`));
  const paragraphs = pasted.map((id): Paragraph => ({ id, kind: ":action" }));
  const paste = { path: mainOrder, "after-paragraph-id": "a", paragraphs };
  const remote: OperationList = [...written(theirs), [":insert-paragraphs-after", paste]];
  const [remoteNow, local] = transformOpLists(remote, written(ours));
  for (const operations of [
    [...remote, ...local.flat()],
    [...written(ours), ...remoteNow],
  ])
    expect(orderIds(applyDocumentOperations(start, operations))).toEqual([
      "a",
      ...ours,
      ...pasted,
      ...theirs,
    ]);
});

test.each<[string, remote: DocumentOperation, local: DocumentOperation]>([
  ["names a line twice", moving(["a"], null, "d"), referring("d", "b", "b")],
  ["moves lines from where they never were", referring("e", "a"), moving(["c", "e"], "a", "a")],
])("an edit that %s comes to an end beside another one", (_, remote, local) => {
  expect(transformOpLists([remote], [local])).toHaveLength(2);
});

test.each([
  ["make and break up dual dialogues alone", dualWorld],
  ["do so with speeches that have alternates", versionsWorld],
  ["do so beside a translator", translatedWorld],
  ["make and break up dual dialogues beside notes and cards", mixedWorld],
  ["stash, bring back and paste", compoundWorld],
])("writers who %s end with one document and all their letters", (_, world) => {
  for (const seed of Array(150).keys())
    expect(() => simulateSession(seed, world), `seed ${seed}`).not.toThrow();
});

test("writers who paste what they have cut end with one document and all their letters", () => {
  // In the first one what was cut is pasted before the service has heard of it.
  for (const seed of [121282, ...Array(150).keys()])
    expect(() => simulateSession(seed, plainWorld, { pastes: true }), `seed ${seed}`).not.toThrow();
});

test("writers who join lines beside a translator end with one document and all their letters", () => {
  const failedBefore = [
    706007707, // Two undo the removal of one line.
    3214080,
    800026867, // A line with an alternate comes back to a deleted note.
    862014422, // A cut line is pasted, and that and an edit before it are undone, before the service has answered.
    903017327, // Of a line that another has deleted one half is cut together with the line above, and pasted.
    1006071072, // Two lines with alternates are joined to one that another deletes, and that is cut and pasted.
    1009071255, // A line with an alternate is joined to one that another moves into a note, which goes.
  ];
  for (const seed of [...failedBefore, ...Array(150).keys()])
    expect(() => simulateSession(seed, linesWorld, { pastes: true }), `seed ${seed}`).not.toThrow();
});

test("writers who change lines for their alternates end with one document and all their letters", () => {
  const failedBefore = [
    330019358, // Somebody writes in an alternate that has come to a line of which another has deleted one half.
    1530002549, // A joined line with a translation and an alternate comes apart again from two lines.
    36204495, // The same while one gives it another alternate's text and another writes in it.
  ];
  for (const seed of [...failedBefore, ...Array(150).keys()])
    expect(() => simulateSession(seed, alternatesWorld, { pastes: true }), `seed ${seed}`).not.toThrow();
});

test("writers on bad lines end with one document and all their letters", { timeout: 120_000 }, () => {
  // `npm run simulate` is the long run.
  for (const [seed, what, world] of onceFailed)
    expect(() => simulateSession(seed, world), `${what} (seed ${seed})`).not.toThrow();
  for (const seed of Array(500).keys()) expect(() => simulateSession(seed), `seed ${seed}`).not.toThrow();
});
