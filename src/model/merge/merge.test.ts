import { dict, dictById, type Keyword, keys, lookup, put, removeIn, setIn, setOf, values } from "@model/data";
import { addsProblems } from "@model/diff/revert";
import { summariseOperations } from "@model/diff/summary";
import {
  childOrder,
  type Document,
  mainOrder,
  type OrderPath,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { swapTextsOps } from "@model/operations/making/transfer-ops";
import { type Random, randomOf } from "@model/operations/random";
import { versionsWorld } from "@model/operations/simulation/random-duals";
import {
  type Holder,
  isDeletion,
  newSource,
  plainWorld,
  type Source,
  type World,
} from "@model/operations/simulation/random-edits";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import { undoStep } from "@model/operations/undoing/undo";
import { omitScene } from "@model/production/numbers";
import { expect, test } from "vitest";
import { branchChanges, textsOf, type Versions } from "./changes";
import { compareForMerge, markedBranch, subdocHunks } from "./comparison";
import {
  type Decisions,
  isSeparable,
  type MergeAction,
  mergeActions,
  returningIds,
  type Strategy,
  settledActions,
  strategyOf,
  takesBranch,
} from "./decisions";
import { filterBranchDocument } from "./excerpt";
import { mergeOps } from "./merge";
import { holdersOf, placesIn } from "./places";

const [accept, reject] = [strategyOf(":accept", false), strategyOf(":drop", false)];

const merged = (
  versions: Versions,
  decisions: Decisions = dict(),
  strategy: Strategy = accept,
  newId?: () => string,
) =>
  applyDocumentOperations({ document: versions.main }, mergeOps(versions, decisions, strategy, newId))
    .document;

function decideAll(versions: Versions, choose: (id: string) => MergeAction | null): Decisions {
  return dict([...branchChanges(versions).kinds].map(([id, kind]) => [[id, kind], { action: choose(id) }]));
}

/** "A B=text | C": a paragraph reads as its id unless it has a text; after the bar comes what a note holds. */
function documentOf(written: string): Document {
  const [text = [], note] = written.split(" |").map((part) =>
    part
      .split(" ")
      .filter(Boolean)
      .map(
        (word): Paragraph => ({ id: word[0]!, kind: ":action", content: { t: word.slice(2) || word[0]! } }),
      ),
  );
  const holder: Paragraph[] = note
    ? [{ id: "N", kind: ":document/note", "paragraph-order": note.map(({ id }) => id) }]
    : [];
  return {
    paragraphs: dictById([...text, ...(note ?? []), ...holder]),
    "paragraph-order": text.map(({ id }) => id),
    notes: holder.map(({ id }) => id),
  };
}

function shown(document: Document): string {
  const wording = ({ content, alts }: Paragraph): string =>
    content?.t + (alts?.length ? `(${orderParagraphs({ document }, null, alts).map(wording)})` : "");
  const orders = [
    document["paragraph-order"],
    ...(document.notes ?? []).map((id) => lookup(document.paragraphs, id)?.["paragraph-order"] ?? []),
  ];
  return orders.map((ids) => orderParagraphs({ document }, null, ids).map(wording).join(" ")).join(" | ");
}

function versionsOf(base: string, main: string, branch: string, pairs: readonly string[] = []): Versions {
  const hints = { pairs: pairs.map((pair) => [pair[0]!, pair[1]!] as const) };
  return {
    base: documentOf(base),
    main: documentOf(main),
    branch: documentOf(branch),
    "branch-hints": hints,
    "main-hints": hints,
  };
}

test("a missing line that main's order still names stands nowhere, also where the copy has a rest of it", () => {
  const { base, main, branch } = versionsOf("A B", "A B", "A B=b C");
  const named = { ...main, "paragraph-order": [...main["paragraph-order"], "X"] };
  // Safe: a late edit of a removed line has left it.
  const rest = { "act-name": "One" } as Paragraph;
  const written = { ...branch, paragraphs: put(branch.paragraphs, "X", rest) };
  expect(shown(merged({ base, main: named, branch: written }))).toBe("A b C");
});

test.each<[string, string, string, string, Record<string, MergeAction>, string, string[]?]>([
  ["insertions at two places", "A B C", "A X B C", "A B Y C", {}, "A X B Y C"],
  ["main's new line in a passage that moved", "S A B C D", "S X A B C D", "B C D S A", {}, "B C D S X A"],
  [
    "the same in the place of a line",
    "S A B C D E F G",
    "S A X C D E F G",
    "S D E F G A B C",
    {},
    "S D E F G A X C",
  ],
  [
    "new lines of both in it",
    "S A B C D E F G",
    "S A X B C D E F G",
    "S D E F G A Y B C",
    {},
    "S D E F G A Y X B C",
  ],
  ["main's new line behind one that moved alone", "A B C D", "A X B C D", "B C D A", {}, "X B C D A"],
  [
    "half of a split that main made, of one that moved",
    "A=ab B C D",
    "A=a X=b B C D",
    "B C D A=ab",
    {},
    "B C D a b",
  ],
  ["insertions at one place", "A B", "A X B", "A Y B", {}, "A Y X B"],
  ["a new line and one that moved there", "A B C D E F", "A X B C D E F", "A F B C D E", {}, "A X F B C D E"],
  [
    "a line that both moved, and another one",
    "A B C D E Q Z",
    "A Q Z B C D E",
    "A Z B C D E Q",
    {},
    "A Q Z B C D E",
  ],
  ["a conflict, kept", "A", "A=m", "A=b", { A: ":keep" }, "b"],
  ["a conflict, dropped", "A", "A=m", "A=b", { A: ":drop" }, "m"],
  ["a conflict with the branch as alternate", "A", "A=m", "A=b", { A: ":alt" }, "m(b)"],
  ["a conflict with main as alternate", "A", "A=m", "A=b", { A: ":alt-master" }, "b(m)"],
  ["a conflict that was moved too", "A B C", "A=m B C", "B C A=b", { A: ":alt" }, "m(b) B C"],
  ["a conflict in a moved scene", "S A B C D", "S A=m B C D", "B C D S A=b", { A: ":drop" }, "B C D S m"],
  ["the same, of a scene that stays", "S A B C D", "S A=m B C D", "B C D S A=b", { S: ":drop" }, "S b B C D"],
  [
    "a new line in a scene that stays",
    "S A B C D",
    "S A B C D",
    "B C D S X A",
    { S: ":drop", A: ":drop" },
    "S X A B C D",
  ],
  [
    "a line that stays while its scene moves",
    "S A B C D",
    "S A B C D",
    "B C D S A",
    { A: ":drop" },
    "A B C D S",
  ],
  [
    "half of a split, discarded",
    "A=three",
    "A=three",
    "A=th B=ree",
    { A: ":drop", B: ":keep" },
    "three",
    ["AB"],
  ],
  ["a split in conflict", "A=three", "A=tree", "A=th B=ree", { A: ":alt" }, "tree(th,ree)", ["AB"]],
  ["rewording what main removed", "A B C", "A C", "A B=Bz C", {}, "A Bz C"],
  ["the same, discarded", "A B C", "A C", "A B=Bz C", { B: ":drop" }, "A C"],
  ["the same, as an alternate of nothing", "A B C", "A C", "A B=Bz C", { B: ":alt" }, "A Bz C"],
  ["rewording what main joined", "A B C", "A=AB C", "A B=Bz C", {}, "A Bz C"],
  ["the same, discarded", "A B C", "A=AB C", "A B=Bz C", { A: ":drop", B: ":drop" }, "AB C"],
  ["the same, as an option", "A B C", "A=AB C", "A B=Bz C", { A: ":alt", B: ":alt" }, "AB(A,Bz) C"],
  ["the same, with main's", "A B C", "A=AB C", "A B=Bz C", { A: ":alt-master" }, "A(AB) Bz C"],
  [
    "rewording what main joined to a line that the branch removed, with main's",
    "A B C",
    "A=AB C",
    "B=Bz C",
    { A: ":alt-master", B: ":alt-master" },
    "AB(Bz) C",
  ],
  ["rewording in a note that main removed", "A | B C", "A", "A | B=b C", {}, "A | b C"],
  ["splitting what main removed", "A B=xy", "A", "A B=x D=y", {}, "A x y", ["BD"]],
  ["removing what main reworded", "A B C", "A B=m C", "A C", {}, "A C"],
  ["removing what main joined another line to", "A B C D", "A B=BC D", "A C D", {}, "A C D"],
  [
    "the same, with main's as an alternate of nothing",
    "A B C",
    "A B=m C",
    "A C",
    { B: ":alt-master" },
    "A m C",
  ],
  ["a join into what main removed", "A B C", "B C", "A=AB C", {}, "AB C", ["AB"]],
  ["a join over what main removed", "A B C", "A C", "A=ABC", {}, "ABC", ["AB", "AC"]],
  [
    "a join of what main reworded into what it removed, as an alternate",
    "A B C",
    "B=m C",
    "A=AB C",
    { A: ":alt", B: ":alt" },
    "AB(m) C",
    ["AB"],
  ],
  [
    "the half of a conflict that main joined, as an alternate",
    "A=a.b B C",
    "A=a.b.B.m C",
    "A=a B=b.B C",
    { A: ":alt", B: ":alt" },
    "a.b.B.m(a,b.B) C",
    ["AB"],
  ],
  ["a conflict that main split", "A=xy", "A=x B=y", "A=xyz", { A: ":keep" }, "xyz"],
  ["a conflict that main split and wrote on in", "A=xy", "A=x B=yw", "A=xyz", { A: ":keep" }, "xyz yw"],
  [
    "a conflict whose split-off half the branch reworded",
    "A=a.b.c",
    "A=a B=b.c",
    "A=a.b.d",
    { A: ":keep" },
    "a.b.d",
    ["AB"],
  ],
  [
    "a conflict whose half main reworded",
    "A=a.b.c.d",
    "A=a B=b.c.x",
    "A=a.b.c.e",
    { A: ":keep" },
    "a.b.c.e(b.c.x)",
    ["AB"],
  ],
  [
    "the same beside main's alternate",
    "A=a.b.c",
    "A=a B=b.x",
    "A=a.b.d",
    { A: ":alt-master" },
    "a.b.d(a,b.x)",
    ["AB"],
  ],
  [
    "a conflict that main joined and reworded",
    "A=a B=b.c",
    "A=a.b.x",
    "A=e B=b.c",
    { A: ":keep" },
    "e b.c",
    ["AB"],
  ],
  ["a conflict that main joined", "A B C", "A=AB C", "A=Az B C", { A: ":keep" }, "Az B C"],
  [
    "a conflict that main joined to a line whose split is discarded",
    "A B=xy C",
    "A=Axy C",
    "A=Az B=x D=y C",
    { A: ":keep", B: ":drop", D: ":drop" },
    "Axy C",
    ["BD"],
  ],
  [
    "a conflict that main joined with the line above",
    "A B C",
    "A C=BC",
    "A B C=Cz",
    { C: ":keep" },
    "A B Cz",
  ],
  ["a conflict that main joined, dropped", "A B C", "A=AB C", "A=Az B C", { A: ":drop" }, "AB C"],
  ["writing after what main put away", "A B C |", "A C | B", "A B X C |", {}, "A X C | B"],
  ["removing what main put away", "A B |", "A | B", "A |", {}, "A | B"],
  ["a move into a rejected note", "A B", "A B", "A | B", { N: ":drop", B: ":keep" }, "A | B"],
  ["removing a note that main wrote in", "A | B", "A | B X", "A", {}, "A | X"],
  ["writing in a note that main removed", "A | B", "A", "A | B Y", {}, "A | B Y"],
  [
    "joining a line of a note that goes, with main's wordings as alternates",
    "A | B",
    "A=m | B=n",
    "A=AB",
    { A: ":alt-master", B: ":alt-master" },
    "AB(m,n)",
    ["AB"],
  ],
  ["a paragraph that reached both", "A", "A X", "A X", {}, "A X"],
  ["removing the rest", "A B", "A", "B", {}, ""],
  ["a new line in the place of one that stays", "A B C", "A B C", "A X C", { B: ":drop" }, "A B X C"],
  [
    "two lines that come back, each of them removed by one side",
    "A B C D",
    "A C=m D",
    "A B=b D",
    { C: ":drop" },
    "A b m D",
  ],
])("%s", (_, base, main, branch, actions, expected, pairs) => {
  const versions = versionsOf(base, main, branch, pairs);
  const result = merged(
    versions,
    decideAll(versions, (id) => actions[id] ?? null),
  );
  expect(shown(result)).toBe(expected);
  expect(result["paragraph-order"]).not.toEqual([]);
});

const changed = (document: Document, ...paragraphs: readonly Paragraph[]): Document => ({
  ...document,
  paragraphs: dictById([...values(document.paragraphs), ...paragraphs]),
});

test("paragraphs that somebody has put into two orders, each before the other, don't keep a merge going", () => {
  const versions = versionsOf("A B C D E | B A", "A B C D E | B A", "C D E A=a B=b | B=b A=a");
  expect(shown(merged(versions))).toBe("C D E a b | b a");
});

test("a bold word conflicts with a new wording, and a note of its writer doesn't", () => {
  const versions = versionsOf("A=one", "A=two", "A=one");
  const conflicts = (marks: object) => {
    const content = { t: "one", ms: [{ start: 0, end: 3, marks }] };
    return [
      ...branchChanges({
        ...versions,
        branch: changed(versions.branch, { id: "A", kind: ":action", content }),
      }).conflicts,
    ];
  };
  expect([conflicts({ b: true }), conflicts({ by: "owner" })]).toEqual([["A"], []]);
});

const kinds: Record<string, Keyword> = {
  B: ":character",
  C: ":dialogue",
  D: ":dual",
  P: ":parens",
  Q: ":character",
  R: ":dialogue",
  S: ":scene",
  T: ":scene",
};
const script = (written: string) => {
  const document = documentOf(written);
  const all = [...values(document.paragraphs)];
  return changed(document, ...all.map((each) => ({ ...each, kind: kinds[each.id] ?? each.kind })));
};
/** The script with an alternate "X" of one of its lines. */
function withAlternate(written: string, line: string, t: string, more: Partial<Paragraph> = {}): Document {
  const document = script(written);
  const alternate: Paragraph = { id: "X", kind: ":dialogue", content: { t }, "parent-id": line, ...more };
  return changed(document, { ...lookup(document.paragraphs, line)!, alts: ["X"] }, alternate);
}

test.each([
  ["A D=C Z", "A C(b) Z", "A C Z"],
  // Moved with its scene.
  ["A Z D=C", "A Z C(b)", "A Z C"],
])(
  "a new wording of a speech that main made a dual dialogue of becomes its alternate: %s",
  (main, accepted, rejected) => {
    const versions = { base: script("A B C Z"), main: script(main), branch: script("A B C=b Z") };
    expect([shown(merged(versions)), shown(merged(versions, dict(), reject))]).toEqual([accepted, rejected]);
  },
);

test("a scene that the copy has put behind one that main puts away stays in the text", () => {
  const versions = {
    base: script("F T G H S A B C Q R K"),
    main: script("F T G H | S A B C Q R K"),
    branch: script("F S A B Q R K T G H C"),
  };
  expect(shown(merged(versions))).toBe("F T G H | S A B C Q R K");
});

test("a line that the copy took out of a scene goes along with that if only the scene's move is accepted", () => {
  const base = script("F G H I S A E");
  const versions = { base, main: base, branch: script("S A F G E H I") };
  expect(shown(merged(versions, dict([[["E", ":move"], { action: ":drop" }]])))).toBe("S A E F G H I");
});

test.each<[string, string, Record<string, MergeAction>, string]>([
  ["accepted", "A B C Z", {}, "A C Z"],
  ["discarded, with its speeches removed", "A B C Z", { D: ":drop", B: ":keep", C: ":keep" }, "A B C Z"],
  ["accepted, with its speeches kept", "A B C Z", { D: ":keep", C: ":drop" }, "A B C Z"],
  ["of a speech that main reworded", "A B C=m Z", { C: ":alt-master" }, "A C(m) Z"],
  ["of a speech whose cue main removed", "A C Z", {}, "A C Z"],
])("a new dual dialogue %s", (_, main, actions, expected) => {
  const versions = { base: script("A B C Z"), main: script(main), branch: script("A D=C Z") };
  expect(
    shown(
      merged(
        versions,
        decideAll(versions, (id) => actions[id] ?? null),
      ),
    ),
  ).toBe(expected);
});

test("a new dual dialogue that becomes an option brings its new alternates along", () => {
  const branch = withAlternate("A D=d Z", "D", "new");
  const versions = { base: script("A B C Z"), main: script("A B C=m Z"), branch };
  expect(shown(merged(versions, dict(), strategyOf(":drop", true)))).toBe("A B m(d,new) Z");
});

test("what main has written in the second speech is an option of that one in a new dual dialogue", () => {
  const versions = {
    base: script("A B C Q R=one-two Z"),
    main: script("A B C Q R=one X=two-more Z"),
    branch: script("A D Z"),
    "main-hints": { pairs: [["R", "X"] as const] },
  };
  const document = merged(versions, dict(), strategyOf(":accept", true));
  const options = orderParagraphs({ document }, childOrder("D", ":alts"));
  expect(options.map((each) => [each.content?.t, each["right?"]])).toEqual([
    ["one", true],
    ["two-more", true],
  ]);
});

test.each([
  ["dual dialogue", "A D Z", "D", false, "A B C(new) Q R Z"],
  ["dual dialogue, of its second speech", "A D Z", "D", true, "A B C Q R(new) Z"],
  ["joined line", "A B E=EC Q R Z", "E", false, "A B C(new) Q R Z"],
])("a new alternate of a discarded %s goes to what stays", (_, text, owner, isRight, expected) => {
  const versions = {
    base: script("A B C Q R Z"),
    main: script("A B C Q R Z"),
    branch: withAlternate(text, owner, "new", { "right?": isRight }),
    "branch-hints": { pairs: [["E", "C"] as const] },
  };
  const decisions = decideAll(versions, (id) => (id === "X" ? ":keep" : ":drop"));
  expect(shown(merged(versions, decisions))).toBe(expected);
});

test("a new dual dialogue of a speech that main cut and went on writing has the new words as an alternate", () => {
  const versions = {
    base: script("A B C=one-two-three Z"),
    main: script("A B C=one X=two-three-more Z"),
    branch: script("A D=one-two-three Z"),
    "main-hints": { pairs: [["C", "X"] as const] },
  };
  expect(shown(merged(versions))).toBe("A one-two-three(two-three-more) Z");
});

test("a speech that main made a dual dialogue of has the other wording as an option beside what it was cut from", () => {
  const versions = {
    base: script("A=a.b C Z"),
    main: script("A=m D=C Z"),
    branch: script("A=a C=b.C Z"),
    "branch-hints": { pairs: [["A", "C"] as const] },
  };
  expect(shown(merged(versions, dict(), strategyOf(":drop", true)))).toBe("m(a) C(b.C) Z");
});

test("a speech of several lines is known in the dual dialogue that main made of it in another place", () => {
  const main = script("A Z D");
  const dual = { ...lookup(main.paragraphs, "D")!, content: { t: "    P\nC" } };
  const versions = { base: script("A B P C Z"), main: changed(main, dual), branch: script("A B P C=c Z") };
  expect(shown(merged(versions))).toBe("A Z     P\nC(c)");
});

test("a new wording of a removed speech comes back with it, and not in a dual dialogue of the same character", () => {
  const versions = {
    base: script("A B=JOHN C=hello E Z"),
    main: script("A E D=JOHN Z"),
    branch: script("A B=JOHN C=hello-there E Z"),
  };
  expect(shown(merged(versions))).toBe("A JOHN hello-there E JOHN Z");
});

test("words on a line that was empty come back with it, and not in a dual dialogue that main made elsewhere", () => {
  const base = script("A C Z");
  const empty = changed(base, { ...lookup(base.paragraphs, "C")!, content: { t: "" } });
  expect(shown(merged({ base: empty, main: script("D A Z"), branch: script("A C=c Z") }))).toBe("D A c Z");
});

test.each([
  ["removed comes with it", "A Z", "A C(x) Z"],
  ["joined to another goes there", "A=A.C Z", "A.C(x) Z"],
  ["put into a dual dialogue goes there", "A D=C Z", "A C(x) Z"],
])("a new alternate of what main has %s", (_, main, expected) => {
  const versions = {
    base: script("A C Z"),
    main: script(main),
    branch: withAlternate("A C Z", "C", "x"),
    "main-hints": { pairs: [["A", "C"] as const] },
  };
  expect(shown(merged(versions))).toBe(expected);
  expect(shown(merged(versions, dict(), reject))).toBe(shown(versions.main));
});

test.each([
  ["joined to another", "A=A.C Z", "A", "A.C(new) Z"],
  ["put into a dual dialogue", "A D=C Z", "D", "A C(new) Z"],
])(
  "a new wording of an alternate that main has %s with its line is there once",
  (_, text, heir, expected) => {
    const versions = {
      base: withAlternate("A C Z", "C", "old"),
      main: withAlternate(text, heir, "old"),
      branch: withAlternate("A C Z", "C", "new"),
    };
    expect(shown(merged(versions))).toBe(expected);
    expect(shown(merged(versions, dict(), reject))).toBe(shown(versions.main));
  },
);

test.each([
  ["cut, too", "A=he.runs F=she.waits Z", "he.runs she.waits(new) Z"],
  ["cut, and written on in", "A=he.runs F=she.waits.long Z", "he.runs she.waits.long(new) Z"],
  ["reworded", "A=he.runs.she.waits.long Z", "he.runs.she.waits.long(new) Z"],
])(
  "an alternate of what main cut off a line stays beside its words, where the copy has that line %s",
  (_, text, expected) => {
    const versions = {
      base: script("A=he.runs.she.waits Z"),
      main: withAlternate("A=he.runs E=she.waits Z", "E", "new"),
      branch: script(text),
      "main-hints": { pairs: [["A", "E"] as const] },
      "branch-hints": { pairs: [["A", "F"] as const] },
    };
    expect(shown(merged(versions))).toBe(expected);
    expect(shown(merged(versions, dict(), reject))).toBe(shown(versions.main));
  },
);

test.each([
  ["put into a dual dialogue", "A C Z", "C", "A D=C Z", "A C(new) Z"],
  ["taken out of a dual dialogue", "A D=C Z", "D", "A B C Z", "A B C(new) Z"],
  ["joined to another", "A C Z", "C", "A=A.C Z", "A.C(new) Z"],
  ["removed", "A C Z", "C", "A Z", "A Z"],
  ["removed with its note", "A | C", "C", "A", "A"],
])(
  "what main writes in an alternate of a line that the branch has %s",
  (_, base, owner, branch, accepted) => {
    const pairs = branch.includes("A.C") ? [["A", "C"] as const] : [];
    const main = withAlternate(base, owner, "new");
    for (const before of [script(base), withAlternate(base, owner, "old")]) {
      const versions = { base: before, main, branch: script(branch), "branch-hints": { pairs } };
      expect(shown(merged(versions))).toBe(accepted);
      expect(shown(merged(versions, dict(), reject))).toBe(shown(main));
      // What goes is a conflict.
      const isKept = accepted.includes("new");
      expect(branchChanges(versions).conflicts.size).toBe(isKept ? 0 : 1);
      expect(shown(merged(versions, dict(), strategyOf(":accept", true)))).toBe(
        isKept ? accepted : shown(main),
      );
    }
  },
);

test("the other wording of an alternate in conflict stands beside it, where it is seen", () => {
  const [base, main, branch] = ["x", "m", "b"].map((t) => withAlternate("A", "A", t));
  const versions = { base: base!, main: main!, branch: branch! };
  expect(shown(merged(versions, dict(), strategyOf(":accept", true)))).toBe("A(m,b)");
  expect(shown(merged(versions, dict(), strategyOf(":drop", true)))).toBe("A(b,m)");
});

test.each([
  ["A B C Q R Z", "R", false, "A D Z", "D", true],
  ["A D Z", "D", true, "A B C Q R Z", "R", false],
])(
  "a new alternate of the second speaker stays with that one: %s",
  (base, owner, isRight, branch, heir, staysRight) => {
    const one = withAlternate(base, owner, "new", { "right?": isRight });
    const other = script(branch);
    for (const [main, branch] of [
      [one, other],
      [other, one],
    ] as const) {
      const result = merged({ base: script(base), main, branch });
      expect(lookup(result.paragraphs, heir)?.alts).toEqual(["X"]);
      expect(Boolean(lookup(result.paragraphs, "X")?.["right?"])).toBe(staysRight);
    }
  },
);

test.each<[string, Record<string, MergeAction>, string]>([
  ["accepted", {}, "A C(old) Z"],
  ["discarded", { D: ":drop" }, "A B C(old) Z"],
  ["discarded, with its alternate accepted", { D: ":drop", X: ":keep" }, "A B C(old) Z"],
  ["accepted, with its alternate discarded", { X: ":drop" }, "A C(old) Z"],
])("the alternates of a new dual dialogue, %s, are where the speech is", (_, actions, expected) => {
  const base = withAlternate("A B C Z", "C", "old");
  const versions = { base, main: base, branch: withAlternate("A D=C Z", "D", "old") };
  const decisions = decideAll(versions, (id) => actions[id] ?? null);
  const result = merged(versions, decisions);
  expect(shown(result)).toBe(expected);
  const line = lookup(result.paragraphs, lookup(result.paragraphs, "X")?.["parent-id"] ?? "");
  expect(line?.alts).toEqual(["X"]);
  expect([...compareForMerge(versions).subdocs.keys()]).toEqual([null]);
});

test.each<[string, string, Record<string, MergeAction>, Strategy, string]>([
  ["accepted", "A=line", {}, accept, "old(line)"],
  ["discarded", "A=line", { A: ":drop" }, accept, "line(old)"],
  ["discarded in one of the two", "A=line", { A: ":drop", X: ":keep" }, accept, "line(old)"],
  ["with main's wording as an option", "A=mine", {}, strategyOf(":accept", true), "old(mine,line)"],
  ["as an option beside main's wording", "A=mine", {}, strategyOf(":drop", true), "mine(line,old)"],
])("a line that changed places with its alternate, %s", (_, text, actions, strategy, expected) => {
  const base = withAlternate("A=line", "A", "old");
  const [line, alternate] = [lookup(base.paragraphs, "A")!, lookup(base.paragraphs, "X")!];
  const swap = exactOperations({ document: base }, swapTextsOps(":content", line, alternate));
  const branch = applyDocumentOperations({ document: base }, swap).document;
  const { pairs } = summariseOperations(swap);
  const versions = { base, main: withAlternate(text, "A", "old"), branch, "branch-hints": { pairs } };
  const decisions = decideAll(versions, (id) => actions[id] ?? null);
  expect(shown(merged(versions, decisions, strategy))).toBe(expected);
});

test("a line that changed places with its alternate and was then deleted stays whole where main has put it", () => {
  const [base, main] = [withAlternate("A C Z", "C", "old"), withAlternate("A Z | C", "C", "old")];
  const versions = { base, main, branch: script("A Z"), "branch-hints": { pairs: [["C", "X"] as const] } };
  expect(shown(merged(versions))).toBe("A Z | C(old)");
});

test("whoever undoes what a merge has replaced takes nothing from the new wording", () => {
  const versions = versionsOf("A=go.", "A=go.never-late", "A=go.ever-later");
  const typing: DocumentOperation = [
    ":change-content",
    { "paragraph-id": "A", field: ":content", change: [{ p: 3, i: "never-late" }] },
  ];
  const state = { document: merged(versions) };
  const { operations } = undoStep(state, [typing], mergeOps(versions, dict(), accept));
  expect(shown(applyDocumentOperations(state, operations).document)).toBe("go.ever-later");
});

test("whoever undoes what was done to another text of the paragraph than a merge has replaced has it back", () => {
  const written = (title: string, t: string) =>
    changed(documentOf("A"), { id: "A", kind: ":heading-1", title: { t: title }, content: { t } });
  const versions = { base: written("One", "go."), main: written("", "go!"), branch: written("One", "went.") };
  const deleting: DocumentOperation = [
    ":change-content",
    { "paragraph-id": "A", field: ":title", change: [{ p: 0, d: "One" }] },
  ];
  const state = { document: merged(versions) };
  const { operations } = undoStep(state, [deleting], mergeOps(versions, dict(), accept));
  const { document } = applyDocumentOperations(state, operations);
  expect(lookup(document.paragraphs, "A")).toMatchObject({ title: { t: "One" }, content: { t: "went." } });
});

test("a paragraph that moves to another locked page leaves its lock behind", () => {
  const versions = versionsOf("A B C D E", "A B C D E", "B C D A E");
  const locked = orderParagraphs({ document: versions.main }).map((each, k) => ({
    ...each,
    "locked-page": { base: k < 2 ? 0 : 1 },
  }));
  const document = merged({ ...versions, main: changed(versions.main, ...locked) });
  expect(orderParagraphs({ document }).map((each) => each["locked-page"]?.base)).toEqual([
    0,
    1,
    1,
    undefined,
    1,
  ]);
});

test("a kind and a translation of the copy's writer come with the paragraphs that need them", () => {
  const versions = versionsOf("A", "A", "A B");
  const made = (...names: readonly Keyword[]) =>
    dict(names.map((name) => [name, { id: name, label: name }] as const));
  const song = { id: "B", kind: ":song", translations: dict([[":french", { t: "b" }]]) } as const;
  const defined = { "custom-elements": made(":song", ":unused"), translations: made(":french", ":unused") };
  const result = merged({ ...versions, branch: { ...changed(versions.branch, song), ...defined } });
  expect([result["custom-elements"], result.translations].map((all) => [...keys(all)])).toEqual([
    [":song"],
    [":french"],
  ]);
});

test.each([
  ["stand twice", "A=ab. B=cd. C=ef.", "A=X.ab.cd. C=ef.", "A=ab. B=cd.ef.", ["AB", "BC"], "ab. cd.ef."],
  ["be missing", "A=ab. B=cd. C=ef.", "B=cd. A=ab.ef.", "A=ab.cd. C=ef.", ["AC", "AB"], "ab.cd. ef."],
])("where each side has joined other lines, none would %s", (_, base, main, branch, pairs, expected) => {
  expect(shown(merged(versionsOf(base, main, branch, pairs)))).toBe(expected);
});

const translated = (id: string, text: string, t: string): Paragraph => ({
  id,
  kind: ":action",
  content: { t: text },
  translations: dict([["T", { t }]]),
});
const translationsIn = (document: Document) =>
  orderParagraphs({ document }).map(({ translations }) => lookup(translations, "T")?.t);

test("lines that the copy has joined, and that stay apart, have no translation twice", () => {
  const versions = versionsOf("A=a. B=b", "A=a. B=b", "A=a.b", ["AB"]);
  const apart = changed(versions.base, translated("A", "a.", "u"), translated("B", "b", "v"));
  const branch = changed(versions.branch, translated("A", "a.b", "uv"));
  const given = { ...versions, base: apart, main: apart, branch };
  expect(translationsIn(merged(given, dict(), reject))).toEqual(["u", "v"]);
  expect(translationsIn(merged(given, dict(), accept))).toEqual(["uv"]);
});

test("what main's translator writes in a line stays when the copy has joined that to another", () => {
  const versions = versionsOf("A=a. B=b", "A=a. B=b", "A=a.b", ["AB"]);
  const base = changed(versions.base, translated("A", "a.", "u"), translated("B", "b", "v"));
  const main = changed(base, translated("B", "b", "v!"));
  const branch = changed(versions.branch, translated("A", "a.b", "uv"));
  const given = { ...versions, base, main, branch };
  expect(translationsIn(merged(given, dict(), accept))).toEqual(["uv!"]);
  expect(translationsIn(merged(given, dict(), reject))).toEqual(["u", "v!"]);
});

test("a line that the copy has split, and that stays whole, keeps its translation", () => {
  const versions = versionsOf("A=a.b", "A=a.b", "A=a. B=b", ["AB"]);
  const base = changed(versions.base, translated("A", "a.b", "u v"));
  const branch = changed(versions.branch, translated("A", "a.", "u"), translated("B", "b", "v"));
  const given = { ...versions, base, main: base, branch };
  expect(translationsIn(merged(given, dict(), reject))).toEqual(["u v"]);
  expect(translationsIn(merged(given, dict(), accept))).toEqual(["u", "v"]);
});

test("a line that main has split, and that is whole in the copy's wording, has the translation of both halves", () => {
  const versions = versionsOf("A=a.b", "A=a. B=b", "A=x.a.b", ["AB"]);
  const result = merged({
    base: changed(versions.base, translated("A", "a.b", "u v")),
    main: changed(versions.main, translated("A", "a.", "u"), translated("B", "b", "v")),
    branch: changed(versions.branch, translated("A", "x.a.b", "u v")),
    "main-hints": versions["main-hints"]!,
  });
  expect(shown(result)).toBe("x.a.b");
  expect(translationsIn(result)).toEqual(["u v"]);
});

test("a translation that both sides went on with keeps the words of both", () => {
  const version = (t: string) =>
    changed(documentOf("A"), { id: "A", kind: ":action", translations: dict([["T", { t }]]) });
  const versions = { base: version("b"), main: version("b c"), branch: version("a b") };
  expect(lookup(lookup(merged(versions, dict(), reject).paragraphs, "A")?.translations, "T")?.t).toBe(
    "a b c",
  );
});

test.each([
  ["A C", strategyOf(":drop", true), {}, "B"],
  ["A C", strategyOf(":accept", false), {}, "B"],
  ["A C", reject, {}, ""],
  ["A C", strategyOf(":drop", true), { B: ":keep" }, ""],
  ["A=AB C", strategyOf(":drop", true), {}, ""],
] as const)(
  "whoever merges a reworded line into %j learns what returns undecided",
  (main, strategy, actions, told) => {
    const versions = versionsOf("A B C", main, "A=Az B=Bz C");
    const decisions = decideAll(versions, (id) => (actions as Record<string, MergeAction>)[id] ?? null);
    expect(returningIds(branchChanges(versions), decisions, strategy).join("")).toBe(told);
  },
);

test("a footnote and a beat come with the text that points to them", () => {
  const versions = versionsOf("A", "A", "A B");
  const content = { t: "B*", ms: [{ start: 1, end: 2, marks: { footnote: "F" } }] };
  const branch = changed(
    { ...versions.branch, footnotes: ["F"], outline: { beats: ["G"] } },
    { id: "B", kind: ":scene", content, "beat-id": "G" },
    { id: "F", kind: ":footnote", content: { t: "F" } },
    { id: "G", kind: ":outline/beat", content: { t: "" } },
  );
  const after = (action: MergeAction, strategy: Strategy) => {
    const result = merged({ ...versions, branch }, dict([[["B", ":insert"], { action }]]), strategy);
    return [...placesIn(result).homes.keys()].sort().join("");
  };
  expect([after(":keep", reject), after(":drop", accept)]).toEqual(["ABFG", "A"]);
});

test.each([
  ["beat", "joined", "A=AB"],
  ["beat", "reworded", "A B=b"],
  ["footnote", "joined", "A=AB"],
  ["footnote", "reworded", "A B=b"],
])("a %s that main reworded and the branch removed, with its line %s, is a conflict", (name, _, text) => {
  const isBeat = name === "beat";
  const marker = { t: "B*", ms: [{ start: 1, end: 2, marks: { footnote: "F" } }] };
  const withPart = (t: string) =>
    changed(
      { ...documentOf("A B"), ...(isBeat ? { outline: { beats: ["F"] } } : { footnotes: ["F"] }) },
      {
        id: "B",
        kind: ":action",
        ...(isBeat ? { content: { t: "B" }, "beat-id": "F" } : { content: marker }),
      },
      { id: "F", kind: isBeat ? ":outline/beat" : ":footnote", content: { t } },
    );
  const hints = { pairs: text === "A=AB" ? [["A", "B"] as const] : [] };
  const versions = {
    base: withPart("old"),
    main: withPart("new"),
    branch: documentOf(text),
    "branch-hints": hints,
  };
  const { conflicts, subdocs } = compareForMerge(versions);
  expect([...conflicts]).toEqual(["F"]);
  expect(subdocs.get(isBeat ? ":board" : null)?.entries.map(({ id }) => id)).toContain("F");
});

test("a new beat of a line stays where the new wording of that line is discarded", () => {
  const branch = changed(
    { ...documentOf("A=b"), outline: { beats: ["F"] } },
    { id: "A", kind: ":action", content: { t: "b" }, "beat-id": "F" },
    { id: "F", kind: ":outline/beat", content: { t: "F" } },
  );
  const versions = { base: documentOf("A"), main: documentOf("A=m"), branch };
  const result = merged(versions, dict([[["A", ":change"], { action: ":drop" }]]));
  expect([shown(result), lookup(result.paragraphs, "A")?.["beat-id"], result.outline?.beats]).toEqual([
    "m",
    "F",
    ["F"],
  ]);
});

test("a new citation comes with its text, and a changed one is reviewed beside it", () => {
  const metadata = { csljson: { title: "Ebb", author: [{ family: "Ash" }] } };
  const citing = (name: string, page: string): readonly Paragraph[] => [
    { id: name, kind: ":footnote", "paragraph-order": [`${name}1`] },
    { id: `${name}1`, kind: ":reference", metadata, locator: { t: page } },
  ];
  const marker = (footnote: string) => ({ t: "*", ms: [{ start: 0, end: 1, marks: { footnote } }] });
  const line = (id: string, footnote: string) =>
    ({ id, kind: ":general", content: marker(footnote) }) as const;
  const main = changed({ ...documentOf("A"), footnotes: ["F"] }, line("A", "F"), ...citing("F", "5"));
  const branch = changed(
    { ...main, "paragraph-order": ["A", "B"], footnotes: ["F", "G"] },
    line("B", "G"),
    ...citing("F", "6"),
    ...citing("G", "1"),
  );
  const versions = { base: main, main, branch };
  const { subdocs } = compareForMerge(versions);
  expect([...subdocs.keys()]).toEqual([null]);
  expect(subdocs.get(null)?.entries.map(({ id }) => id)).toEqual(["A", "B", "F1"]);
  expect(lookup(markedBranch(versions, compareForMerge(versions), true), "F1")?.content?.t).toBe(
    "(Ash, n.d., p. 6)",
  );
  const result = merged(versions, dict([[["F1", ":change"], { action: ":drop" }]]));
  expect(["F1", "G1"].map((id) => lookup(result.paragraphs, id)?.locator?.t)).toEqual(["5", "1"]);
  // Whoever rewords its text without it removes what main has written there.
  const reworded = { base: main, main: changed(main, ...citing("F", "7")), branch: documentOf("A=b") };
  expect([...branchChanges(reworded).conflicts]).toEqual(["F"]);
});

test("what the main draft adds to a scene goes with it, and a new scene behind it stays", () => {
  const scenes = (written: string) =>
    changed(
      documentOf(written),
      ...[..."SBN"].map((id): Paragraph => ({ id, kind: ":scene", content: { t: id } })),
    );
  const [base, branch] = [scenes("S A B C D"), scenes("B C D S A")];
  const main = scenes("S A X N Y B C D");
  expect(shown(merged({ base, main, branch }))).toBe("N Y B C D S A X");
  const levels: Readonly<Record<string, string>> = { S: "2", B: "2", N: "3", M: "2" };
  const headed = (written: string) =>
    changed(
      documentOf(written),
      ...Object.entries(levels).map(
        ([id, level]): Paragraph => ({ id, kind: `:heading-${level}`, content: { t: id } }),
      ),
    );
  const versions = {
    base: headed("S A B C D"),
    main: headed("S A N X M Y B C D"),
    branch: headed("B C D S A"),
  };
  expect(shown(merged(versions))).toBe("M Y B C D S A N X");
  // So does what the branch adds to a section that main has put into a chapter.
  const both = {
    base: headed("S A N C B D E"),
    main: headed("S A B D E N C"),
    branch: headed("B D E S A N X C"),
  };
  expect(shown(merged(both))).toBe("B D E N X C S A");
});

const parts: Readonly<Record<string, Keyword>> = {
  S: ":scene",
  T: ":scene",
  U: ":scene",
  V: ":scene",
  C: ":character",
  D: ":dialogue",
  E: ":dialogue",
  K: ":character",
  L: ":dialogue",
  P: ":parens",
  W: ":dual",
  N: ":end-act",
};
/** Scenes S to V, speeches of C and K, an act's end, and other lines. */
function staged(written: string): Document {
  const document = documentOf(written);
  return changed(
    document,
    ...[...values(document.paragraphs)].map((each) => ({ ...each, kind: parts[each.id] ?? each.kind })),
  );
}

test.each<[string, string, string, string, string, string?]>([
  ["a line at a scene's end stays before a new scene", "S A T", "S A X T", "S A U Y T", "S A X U Y T"],
  ["a new scene stays behind a line at the scene's end", "S A T", "S A U Y T", "S A X T", "S A X U Y T"],
  ["a new scene stands in the act that ends there", "S A T", "S A N T", "S A U Y T", "S A U Y N T"],
  ["the halves of a line before a new one", "S A=ab T", "S A=a X=b T", "S A=ab Y T", "S a b Y T"],
  ["a speech with a pause before the answer", "C D=ab Z", "C D=a P E=b Z", "C D=ab K L Z", "C a P b K L Z"],
  ["a speech that goes on before the answer", "C D Z", "C D P E Z", "C D K L Z", "C D P E K L Z"],
  ["a dual dialogue before the answer", "A C D Z", "A W=D Z", "A C D K L Z", "A D K L Z"],
  ["a line in a scene that the branch stashes", "S A B T |", "S A X B T |", "T | S A B", "T | S A X B"],
  ["the last line of such a scene", "S A T |", "S A X T |", "T | S A", "T | S A X"],
  ["a line in a scene that main stashes", "S A T |", "T | S A", "S A X T |", "T | S A X"],
  ["a line in a scene that main removes", "Z S A B T", "Z T", "Z S A X B T", "Z S A X B T", "X"],
  ["a line in a scene that the branch removes", "Z S A B T", "Z S A X B T", "Z T", "Z T", "A"],
  ["a line below a heading that the branch removes", "Z S A T", "Z S X A T", "Z A T", "Z X A T"],
  ["a line in a scene that both moved", "S A B T Z", "T Z S A X B", "T Z S A B", "T Z S A X B"],
  ["a line in a joined one's place", "S A B=cd T", "S A=Acd T", "S A B=c X=d T", "S A c d T", "AB"],
  ["a line that both have cut", "S A=ab T", "S A=a X=b T", "S A=a Y=b T", "S a b T"],
  ["a cut speech in a dual dialogue", "C D=ab Z", "W=ab Z", "C D=a E=b Z", "ab Z"],
])("what belongs to a line stays with it: %s", (_, base, main, branch, expected, conflicts = "") => {
  const pairs = [
    ["B", "X"],
    ["A", "Y"],
    ["D", "E"],
  ] as const;
  const [before, theirs, own] = [staged(base), staged(main), staged(branch)];
  const versions = { base: before, main: theirs, branch: own, "branch-hints": { pairs } };
  expect(shown(merged(versions))).toBe(expected);
  expect([...branchChanges(versions).conflicts].sort().join("")).toBe(conflicts);
  // Kept beside the branch's, no word of main goes.
  expect(shown(merged(versions, dict(), reject))).toBe(shown(theirs));
});

test.each([
  ["a name from it", "A=Tom.runs.off", "A=He.runs.off B=Tom", "A=Tom.runs", "Tom.runs Tom"],
  ["words from it", "A=his.hat.is.gone", "A=a.wind B=his.hat.flies", "A=his.hat", "his.hat his.hat.flies"],
  ["half of it", "A=Tom.runs.off", "A=Tom.runs B=off.now", "A=Tom.goes.off", "Tom.goes.off(off.now)", "AB"],
  ["half of it, by the clipboard", "A=Tom.runs.off", "A=Tom.runs. B=off", "A=Tom.goes.off", "Tom.goes.off"],
  ["a name that it now has", "A=a.rope B=Tom", "A=Tom's.rope", "A=the.rope B=Tom", "the.rope"],
  ["a name joined to it", "A=a.rope B=Tom", "A=a.rope,Tom", "A=the.rope B=Tom", "the.rope Tom", "AB"],
  ["the same, by the clipboard", "A=a.rope. B=Tom", "A=a.rope.Tom", "A=the.rope B=Tom", "the.rope Tom"],
])("beside a line that both have reworded, main has %s", (_, base, main, branch, expected, pair = "") => {
  const versions = versionsOf(base, main, branch, pair ? [pair] : []);
  expect(shown(merged(versions))).toBe(expected);
});

test("the wording of a second copy replaces all of a line that a first one has cut and written on in", () => {
  const { base, branch, ...first } = versionsOf("A=a.b.c", "A=a.b.c", "A=a B=b.c.new", ["AB"]);
  const ops = mergeOps({ ...first, base, branch }, dict(), accept);
  const main = applyDocumentOperations({ document: base }, ops).document;
  const second = { base, main, branch: documentOf("A=x.b.c"), "main-hints": summariseOperations(ops) };
  expect(shown(merged(second))).toBe("x.b.c(b.c.new)");
});

test("a speech with a pause that the branch has reworded is an option as a whole", () => {
  const versions = {
    base: staged("C D=one.two Z"),
    main: staged("C D=one P=wait E=two Z"),
    branch: staged("C D=one.two.three Z"),
    "main-hints": { pairs: [["D", "E"] as const] },
  };
  expect(shown(merged(versions))).toBe("C one.two.three(one\n    wait\ntwo) Z");
});

test("a scene that was moved or removed is one decision, whatever was written in it", () => {
  const hunks = (main: string, branch: string) => {
    const versions = { base: staged("S A B C T F G H U"), main: staged(main), branch: staged(branch) };
    return subdocHunks(versions, compareForMerge(versions), null).map((hunk) =>
      hunk["paragraph-ids"].join(""),
    );
  };
  expect(hunks("S A B C T F G H U", "T F G H U S A X B=b C")).toEqual(["SABC", "X"]);
  expect(hunks("S A B C T F G H U", "T F G H U V X S A B C")).toEqual(["VX", "SABC"]);
  expect(hunks("S A B C T F G H U", "S A T F G H U V B C")).toEqual(["VBC"]);
  expect(hunks("S A X B C T F G H U", "T F G H U")).toEqual(["SABC"]);
  expect(hunks("T F G H U", "S A X B=b C T F G H U")).toEqual(["XB"]);
});

test("a scene that the copy has put behind one that both moved goes there, below main's new line", () => {
  const versions = {
    base: staged("S A T B C U F V G"),
    main: staged("T B C X S A U F V G"),
    branch: staged("T B C U F S A V G"),
    "branch-hints": { moved: setOf("TBCUF") },
  };
  expect(shown(merged(versions))).toBe("T B C X U F S A V G");
  const withoutFirst = decideAll(versions, (id) => ("TBC".includes(id) ? ":drop" : null));
  expect(shown(merged(versions, withoutFirst))).toBe("T B C X U F S A V G");
});

test("what the copy removed and brought back at its place stays where main has put it since", () => {
  const versions = {
    ...versionsOf("S T B U C V", "U C S T B V", "T B S U C V"),
    "branch-hints": { moved: setOf("STBUCV") },
  };
  expect([...branchChanges(versions).kinds.keys()]).toEqual(["S"]);
  expect(shown(merged(versions))).toBe("U C T B S V");
});

test("a chapter that moved is one decision, also where one of its lines went elsewhere", () => {
  const headings: Readonly<Record<string, string>> = { F: "1", G: "1", H: "1", S: "2", T: "2" };
  const chapters = (written: string) =>
    changed(
      documentOf(written),
      ...Object.entries(headings).map(
        ([id, level]): Paragraph => ({ id, kind: `:heading-${level}`, content: { t: id } }),
      ),
    );
  const base = chapters("F I J K L M G S A B T C H Y");
  const versions = { base, main: base, branch: chapters("G S B T C F I J K L M H Y A") };
  const hunks = subdocHunks(versions, compareForMerge(versions), null).map((hunk) => hunk["paragraph-ids"]);
  expect(hunks.map((ids) => ids.join(""))).toEqual(["GSBTC", "A"]);
  const without = (ids: readonly string[]) =>
    shown(merged(versions, dict(ids.map((id) => [[id, ":move"], { action: ":drop" }] as const))));
  expect(hunks.map(without)).toEqual(["F I J K L M G S B T C H Y A", "G S A B T C F I J K L M H Y"]);
});

test.each<[string, string, string, string, string?]>([
  ["a new line", ":insert", "Z S A B T", "Z S A X B T"],
  ["a new scene with lines from the one above", ":insert", "Z S A B T", "Z S A U B T"],
  ["a removed scene in which main has written", ":remove", "Z S A=a B T", "Z T"],
  ["a new line in a scene that main removed", ":change", "Z T", "Z S A X B T"],
  ["a line of which half is a new one", ":change", "Z S A B T", "Z S X=A A=a B T", "AX"],
])("the list knows %s as %s", (_, kind, main, branch, [from = "", to = ""] = "") => {
  const versions = { base: staged("Z S A B T"), main: staged(main), branch: staged(branch) };
  const hinted = { ...versions, "branch-hints": { pairs: [[from, to] as const] } };
  expect(subdocHunks(hinted, compareForMerge(hinted), null).map((hunk) => hunk.kind)).toEqual([kind]);
});

test("in a scene that moved, only reworded lines have a decision of their own, and a row once that is made", () => {
  const [base, branch] = [staged("S A B C T F G H U"), staged("T F G H U S A B=b C")];
  const versions = { base, main: base, branch };
  const comparison = compareForMerge(versions);
  expect([..."SABC"].filter((id) => isSeparable(comparison, id))).toEqual(["B"]);
  const decisions = dict([[["B", ":move"] as const, { action: ":drop" as const }]]);
  const rows = subdocHunks(versions, comparison, null, decisions);
  expect(rows.map((hunk) => `${hunk.kind} ${hunk["paragraph-ids"].join("")}`)).toEqual([
    ":move SAC",
    ":change B",
  ]);
  expect(shown(merged(versions, decisions))).toBe("T F G H U S A B C");
});

test("a scene and the heading that stands for it since it was omitted are one decision", () => {
  const whole = { ...staged("Z S A T B U C"), stash: [] };
  const omitted = (...scenes: readonly string[]) =>
    scenes.reduce(
      (document, id) =>
        applyDocumentOperations({ document }, omitScene({ document }, id, mainOrder, new Date(0))!.operations)
          .document,
      whole as Document,
    );
  const after = (base: Document, branch: Document, discarded = "") => {
    const versions = { base, main: base, branch };
    const hunks = subdocHunks(versions, compareForMerge(versions), null);
    const rows = hunks.map((hunk) => hunk["paragraph-ids"].map((id) => (id.length > 1 ? "-" : id)).join(""));
    const decisions = dict([[[discarded, ":move"], { action: ":drop" }] as const]);
    const { stash, ...result } = merged(versions, decisions);
    return [...rows, shown(result), stash?.length];
  };
  expect(after(whole, omitted("S", "T"))).toEqual(["SA-", "TB-", "Z OMITTED OMITTED U C", 2]);
  expect(after(whole, omitted("S", "T"), "S")).toEqual(["SA-", "TB-", "Z S A OMITTED U C", 1]);
  expect(after(whole, omitted("S", "T"), "T")).toEqual(["SA-", "TB-", "Z OMITTED T B U C", 1]);
  expect(after(omitted("S"), whole, "S").slice(1)).toEqual(["Z OMITTED T B U C", 1]);
});

test("a chapter's name is decided about in its text, and the synopsis on its card by itself", () => {
  const named = (t: string, synopsis: string): Document =>
    changed(
      { ...documentOf("A"), outline: { beats: ["F"] } },
      { id: "A", kind: ":heading-1", content: { t }, "beat-id": "F" },
      { id: "F", kind: ":outline/beat", title: { t }, content: { t: synopsis } },
    );
  const base = named("old", "dull");
  const after = (inText: MergeAction, onCard: MergeAction) => {
    const decisions = dict([
      [["A", ":change"], { action: inText }] as const,
      [["F", ":change"], { action: onCard }] as const,
    ]);
    const { paragraphs } = merged({ base, main: base, branch: named("new", "bright") }, decisions);
    const [heading, card] = ["A", "F"].map((id) => lookup(paragraphs, id));
    return [heading, card]
      .flatMap((each) => [each?.title?.t, each?.content?.t])
      .filter(Boolean)
      .join(" ");
  };
  expect(after(":keep", ":drop")).toBe("new new dull");
  expect(after(":drop", ":keep")).toBe("old old bright");
  // So the card shows only its synopsis as changed.
  const both = { base, main: base, branch: named("new", "bright") };
  const card = lookup(markedBranch(both, compareForMerge(both), true), "F");
  expect([card?.title?.ms, card?.content?.ms?.length]).toEqual([undefined, 1]);
  // Whoever has only renamed it is asked once.
  const { kinds } = branchChanges({ base, main: base, branch: named("new", "dull") });
  expect([...kinds.keys()]).toEqual(["A"]);
});

test("a copy of one beat holds no other word, and its merge leaves the rest alone", () => {
  const beat = (id: string): Paragraph => ({ id, kind: ":outline/beat", content: { t: id } });
  const heading = (id: string, beatId: string): Paragraph => ({
    id,
    kind: ":scene",
    content: { t: id },
    "beat-id": beatId,
  });
  const main = changed(
    { ...documentOf("A B C D | E"), outline: { beats: ["G", "H"] } },
    ...[beat("G"), beat("H"), heading("B", "G"), heading("D", "H")],
  );
  const base = filterBranchDocument(main, { "focus-beat-id": "G", "outline?": false });
  expect([...keys(base.paragraphs)].sort().join("")).toBe("BCEGN");
  const levels = { B: ":heading-2", D: ":heading-3" } as const;
  const blocks = changed(
    main,
    { ...heading("B", "G"), kind: levels.B },
    { ...heading("D", "H"), kind: levels.D },
  );
  const block = filterBranchDocument(blocks, { "focus-beat-id": "G", "outline?": false });
  expect(block["paragraph-order"]).toEqual(["B", "C", "D"]);
  const branch = changed(
    { ...base, "paragraph-order": ["X", "B", "Y"] },
    ...values(documentOf("X Y").paragraphs),
  );
  expect(shown(merged({ base, main, branch, "partial?": true }))).toBe("A X B Y D | E");
});

test("a note that came with a first copy stays as main has it when a second one has deleted it", () => {
  const versions = versionsOf("A", "A | X=new", "A");
  const branch = changed(versions.branch, { id: "X", kind: ":general", content: { t: "old" } });
  expect(merged({ ...versions, branch })).toEqual(versions.main);
});

test("what a copy of one beat adds to a scene that another one has written anew stands in that scene", () => {
  const versions = versionsOf("A", "P X Q", "Y X Z");
  expect(shown(merged({ ...versions, "partial?": true }))).toBe("P Y X Z Q");
});

/** Gives a paragraph an alternate, a footnote or a beat, or takes a beat away. */
function randomAttachment(random: Random, state: Holder, source: Source): readonly DocumentOperation[] {
  const text = orderParagraphs(state);
  const owner = random.pick([
    ...text,
    ...text.flatMap(({ alts = [] }) => orderParagraphs(state, null, alts)),
  ]);
  if (!owner) return [];
  const [id, content] = [source.newId(), { t: source.newLetters(2) }];
  const adding = (path: OrderPath, kind: Keyword): DocumentOperation => [
    ":insert-paragraphs-after",
    { path, paragraphs: [{ id, kind, content }] },
  ];
  const linking = (beatId: string | null): DocumentOperation => [
    ":set-fields",
    { "paragraph-id": owner.id, to: dict([[":beat-id", beatId]]) },
  ];
  const [beats, [beat]] = [
    [":document", ":outline", ":beats"],
    orderParagraphs(state, null, [owner["beat-id"] ?? ""]),
  ];
  const change = [{ p: 0, i: source.newLetters(1), m: { footnote: id } }];
  return random.pick<readonly DocumentOperation[]>([
    [adding(childOrder(owner.id, ":alts"), ":action")],
    [
      adding([":document", ":footnotes"], ":footnote"),
      [":change-content", { "paragraph-id": owner.id, change }],
    ],
    beat
      ? [linking(null), [":remove-paragraphs-after", { path: beats, paragraphs: [beat] }]]
      : [adding(beats, ":outline/beat"), linking(id)],
  ]);
}

/** Puts a paragraph into a new stash item, or returns the lines of one. */
function randomStashing(random: Random, state: Holder, source: Source): readonly DocumentOperation[] {
  const stash: OrderPath = [":document", ":stash"];
  const [line, item] = [random.pick(orderParagraphs(state)), random.pick(orderParagraphs(state, stash))];
  const moving = (
    ids: readonly string[],
    from: OrderPath,
    to: OrderPath,
    after: string | null,
  ): DocumentOperation[] =>
    ids.length > 0
      ? [[":paragraphs/move", { "paragraph-ids": ids, "from-path": from, "to-path": to, "to-id": after }]]
      : [];
  if (item && random.once(2))
    return [
      ...moving(item["paragraph-order"] ?? [], childOrder(item.id), mainOrder, line?.id ?? null),
      [":remove-paragraphs-after", { path: stash, paragraphs: [{ ...item, "paragraph-order": [] }] }],
    ];
  const made: Paragraph = { id: source.newId(), kind: ":stash-item", "paragraph-order": [] };
  return [
    [":insert-paragraphs-after", { path: stash, paragraphs: [made] }],
    ...moving(line ? [line.id] : [], mainOrder, childOrder(made.id), null),
  ];
}

// MERGE_SEEDS=20000 tries many more.
const SEEDS = Number(process.env["MERGE_SEEDS"] ?? 300);
const ONCE_FAILED = [
  2540, 626, 7000562, 383, 894, 1044, 1663, 1888, 2007, 2403, 2548, 3359, 4352, 12326, 15340, 16892, 3400,
];

function* randomForks(mainSteps: number, isWanted?: (operation: DocumentOperation) => boolean) {
  yield* forksIn("texts", plainWorld, mainSteps, isWanted);
  yield* forksIn("dual dialogues", versionsWorld, mainSteps, isWanted);
}

function* forksIn(
  name: string,
  { randomDocument, randomStep }: World,
  mainSteps: number,
  isWanted?: (operation: DocumentOperation) => boolean,
) {
  for (const seed of [...ONCE_FAILED, ...Array.from({ length: SEEDS }, (_, k) => k + 1)]) {
    const random = randomOf(seed);
    let count = 0;
    const source = {
      ...newSource(),
      newId: () => `00000000-0000-4000-8000-${String(count++).padStart(12, "0")}`,
    };
    const stashes = seed % 3 === 0;
    const attaches = stashes || (seed % 2 === 0 && !isWanted);
    const attachment = stashes ? randomStashing : randomAttachment;
    const attached = (state: Holder) => exactOperations(state, attachment(random, state, source));
    let start = randomDocument(random, source);
    for (let step = 0; attaches && step < 3; step++) start = applyDocumentOperations(start, attached(start));
    const base = start.document;
    const edit = (steps: number) => {
      let state = { document: base };
      const all: DocumentOperation[] = [];
      for (let step = 0; step < steps; step++) {
        const operations =
          attaches && random.once(4) ? attached(state) : randomStep(random, state, source, isWanted);
        const done = random.once(8) ? [...operations, ...inverseOf(operations)] : operations;
        state = applyDocumentOperations(state, done);
        all.push(...done);
      }
      return [state.document, summariseOperations(all)] as const;
    };
    const [[main, ofMain], [branch, ofBranch]] = [edit(mainSteps), edit(10)];
    if (branch["paragraph-order"].length === 0) continue;
    const versions: Versions = { base, main, branch, "branch-hints": ofBranch, "main-hints": ofMain };
    yield { versions, random, newId: source.newId, which: `${name}, seed ${seed}` };
  }
}

const textsByOrder = (document: Document) =>
  [...placesIn(document).orders]
    .filter(([, { ids }]) => ids.length > 0)
    .map(([key, { ids }]) => [
      key,
      orderParagraphs({ document }, null, ids).map(({ id, title, content }) => [id, title?.t, content?.t]),
    ])
    .sort();

/** A dual dialogue has line breaks and indents of its own. */
const lettersOf = (paragraph: Paragraph | undefined): string[] =>
  [...textsOf(paragraph).values()].flatMap(({ t }) => [...t.replace(/\s/g, "")]);

const letters = (document: Document): string[] =>
  orderParagraphs({ document }, null, [...placesIn(document).homes.keys()])
    .flatMap(lettersOf)
    .sort();

test("with all accepted an untouched main draft becomes the branch", { timeout: 600_000 }, () => {
  for (const { versions, which } of randomForks(0))
    expect(textsByOrder(merged(versions)), which).toEqual(textsByOrder(versions.branch));
});

test("with every hunk discarded the main draft stays", { timeout: 600_000 }, () => {
  for (const { versions, which } of randomForks(6)) {
    const comparison = compareForMerge(versions);
    const hunks = [...comparison.subdocs.keys()].flatMap((id) => subdocHunks(versions, comparison, id));
    const inHunks = new Set(hunks.flatMap((hunk) => hunk["paragraph-ids"]));
    const result = merged(
      versions,
      decideAll(versions, (id) => (inHunks.has(id) ? ":drop" : null)),
    );
    expect(textsByOrder(result), which).toEqual(textsByOrder(versions.main));
  }
});

test("any decisions leave a sound document with each paragraph in one place", { timeout: 600_000 }, () => {
  for (const { versions, random, newId, which } of randomForks(8)) {
    const result = merged(
      versions,
      decideAll(versions, () => random.pick([...mergeActions, null])),
      accept,
      newId,
    );
    expect(addsProblems(versions.main, result), which).toBe(false);
    expect(
      [...placesIn(result).homes.values()].every(({ length }) => length === 1),
      which,
    ).toBe(true);
  }
});

test("each change that was accepted has its words in the result, and each discarded one those of main", {
  timeout: 600_000,
}, () => {
  for (const { versions, random, which } of randomForks(0)) {
    const { base, main, branch } = versions;
    const comparison = compareForMerge(versions);
    const decisions = decideAll(versions, () => random.pick([":keep", ":keep", ":drop"] as const));
    const actions = settledActions(comparison, decisions, accept);
    const offered = [...comparison.subdocs.values()]
      .flatMap(({ entries }) => entries.map(({ id }) => id))
      // No writer ever sees an alternate of an alternate.
      .filter((id) => comparison.kinds.has(id) && holdersOf(placesIn(branch), id).length < 3);
    const lettersIn = (document: Document, isWanted: (id: string) => boolean) => {
      const ids = offered.filter((id) => placesIn(document).homes.has(id) && isWanted(id));
      return orderParagraphs({ document }, null, ids).flatMap(lettersOf);
    };
    const accepted = lettersIn(branch, (id) => takesBranch(actions.get(id)));
    const discarded = lettersIn(main, (id) => !takesBranch(actions.get(id)));
    const wanted = [...setOf(accepted).without(letters(base)), ...discarded];
    expect(letters(merged(versions, decisions)), which).toEqual(expect.arrayContaining(wanted));
  }
});

test("where nothing was deleted, no decision loses or doubles a letter", { timeout: 600_000 }, () => {
  for (const { versions, random, which } of randomForks(0, (operation) => !isDeletion(operation))) {
    const found = letters(
      merged(
        versions,
        decideAll(versions, () => random.pick([":keep", ":keep", ":drop"] as const)),
      ),
    );
    expect(found, which).toEqual([...new Set(found)]);
    expect(found, which).toEqual(expect.arrayContaining(letters(versions.base)));
  }
});

/** What one side has written since, but for what these paragraphs hold. */
function writtenIn(document: Document, base: Document, without: readonly string[] = []): readonly string[] {
  const ids = [...placesIn(document).homes.keys()].filter((id) => !without.includes(id));
  return [...setOf(orderParagraphs({ document }, null, ids).flatMap(lettersOf)).without(letters(base))];
}

test("with all accepted no word of the branch is lost, and of main only what a conflict shows", {
  timeout: 600_000,
}, () => {
  for (const { versions, which } of randomForks(8)) {
    const { base, main, branch } = versions;
    const { conflicts, goingAlong, subdocs } = compareForMerge(versions);
    const shown = [...conflicts].flatMap((id) => [
      id,
      ...(goingAlong.get(id) ?? []),
      ...(subdocs.get(id)?.entries.map((entry) => entry.id) ?? []),
    ]);
    const written = [...writtenIn(branch, base), ...writtenIn(main, base, shown)];
    expect(letters(merged(versions)), which).toEqual(expect.arrayContaining(written));
    // Kept as alternates, not even that.
    for (const changes of [":accept", ":drop"] as const) {
      const withOptions = letters(merged(versions, dict(), strategyOf(changes, true)));
      expect(withOptions, which).toEqual(expect.arrayContaining([...writtenIn(main, base)]));
    }
  }
});

/** As edits leave it that no window sends: some lines are broken, and of some only a remnant is there, or their id. */
const damaged = (document: Document, random: Random): Document =>
  [...values(document.paragraphs)].reduce((result, own) => {
    const at = [":paragraphs", own.id] as const;
    const content = { t: `${own.content?.t}\n` };
    const damages = [
      removeIn(result, at),
      setIn(result, at, { content }),
      setIn(result, at, { ...own, content }),
    ];
    return damages[random.below(20)] ?? result;
  }, document);

test("drafts that odd edits have damaged can be merged", { timeout: 600_000 }, () => {
  for (const { versions, random, newId, which } of randomForks(6)) {
    const worse = {
      ...versions,
      base: damaged(versions.base, random),
      main: damaged(versions.main, random),
      branch: damaged(versions.branch, random),
    };
    const strategy = random.pick([accept, reject, strategyOf(":accept", true)]);
    expect(() => merged(worse, dict(), strategy, newId), which).not.toThrow();
  }
});
