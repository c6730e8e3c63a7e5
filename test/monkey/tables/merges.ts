// Each edit in the main draft with each edit in a copy, merged in several ways, and what a writer would call wrong then.
import { type Dict, dict, entries, equal, has, lookup, values } from "@model/data";
import { summariseOperations } from "@model/diff/summary";
import { beatLinksOf } from "@model/document/beat-links";
import { type Document, orderIds, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { mergeMarkRanges } from "@model/document/rich-text";
import type { Versions } from "@model/merge/changes";
import { compareForMerge, subdocHunks } from "@model/merge/comparison";
import { type Decisions, type MergeAction, strategyOf } from "@model/merge/decisions";
import { mergeOps } from "@model/merge/merge";
import { placesIn } from "@model/merge/places";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { randomOf } from "@model/operations/random";
import type { DocumentOperation } from "@model/operations/types";
import { type HoldsOutline, staysOps } from "@model/outline/beat-ops";
import { namesakeOps } from "@model/outline/namesakes";
import { actsOf, inboxOrder } from "@model/outline/outline";
import { taggedRanges } from "@model/production/taggings";
import type { Flavour } from "../../../scripts/flavours.js";
import { drafts, edits, levelOf } from "./merge-edits";

// ---- What a reader sees

type Word = {
  readonly word: string;
  readonly line: string;
  /** What holds the order that it stands in: the text, or a stash item. */
  readonly home: string;
  readonly heading: string;
  /** The name above a speech; "" for what nobody speaks. */
  readonly speaker: string;
  readonly above: string | undefined;
};
type Sight = {
  readonly words: ReadonlyMap<string, Word>;
  readonly order: readonly string[];
  readonly lines: ReadonlyMap<string, Word>;
  /** By each word the line that it is an alternate of. */
  readonly alternates: ReadonlyMap<string, string>;
  readonly twice: readonly string[];
};

const wordsOf = (t = "") => t.split(/\s+/).filter((word) => word && word !== "OMITTED");

function sightOf(document: Document): Sight {
  const [words, lines] = [new Map<string, Word>(), new Map<string, Word>()];
  const alternates = new Map<string, string>();
  const twice: string[] = [];
  for (const { path, ids } of placesIn(document).orders.values()) {
    const all = orderParagraphs({ document }, null, ids);
    if (path[3] === ":alts")
      for (const { content } of all)
        for (const word of wordsOf(content?.t)) alternates.set(word, String(path[2]));
    if (path.at(-1) !== ":paragraph-order" && path.at(-1) !== ":shot-order") continue;
    const headings: Paragraph[] = [];
    let [cue, above]: [string, string | undefined] = ["", undefined];
    for (const own of all) {
      const level = levelOf(own);
      while (level > 0 && levelOf(headings.at(-1)) >= level) headings.pop();
      const heading = headings.at(-1)?.id ?? "";
      if (level > 0) headings.push(own);
      if (own.kind === ":character") cue = own.content?.t ?? "";
      else if (own.kind !== ":dialogue" && own.kind !== ":parens") cue = "";
      const [left, right] = [own.character?.t ?? cue, own["right-character"]?.t ?? ""];
      const texts = [own.character, own.content, own["right-character"], own["right-content"]];
      for (const [k, text] of texts.entries())
        for (const word of wordsOf(text?.t)) {
          const speaker = k < 2 ? left : right;
          const found = { word, line: own.id, home: String(path[2]), heading, speaker, above };
          if (words.has(word)) twice.push(word);
          words.set(word, found);
          if (!lines.has(own.id)) lines.set(own.id, found);
        }
      above = own.id;
    }
  }
  return { words, order: [...words.keys()], lines, alternates, twice };
}

// ---- What is wrong

type Sights = { readonly [version in "base" | "main" | "branch"]: Sight };

/** `isAll` tells that all of the branch was accepted, and `mayGo` names what a conflict has shown. */
function* faultsIn(
  { base, main, branch }: Sights,
  document: Document,
  isAll: boolean,
  mayGo: ReadonlySet<string>,
): Generator<string> {
  const result = sightOf(document);
  const sides = [main, branch];
  for (const word of result.twice) yield `twice: ${word}`;
  for (const word of [...main.words.keys(), ...(isAll ? branch.words.keys() : [])]) {
    const wasTakenAway = base.words.has(word) && !sides.every(({ words }) => words.has(word));
    if (!wasTakenAway && !result.words.has(word) && !result.alternates.has(word) && !mayGo.has(word))
      yield `lost: ${word}`;
  }

  for (const word of [...main.alternates.keys(), ...(isAll ? branch.alternates.keys() : [])])
    if (!result.words.has(word) && !result.alternates.has(word) && !mayGo.has(word))
      yield `alternate lost: ${word}`;

  const isHeading = (id: string) => levelOf(lookup(document.paragraphs, id)) > 0;
  /** The nearest line above it in that version which the result has, too. */
  function neighbour(sight: Sight, { above }: Word): Word | undefined {
    let id = above;
    while (id && !result.lines.has(id)) id = sight.lines.get(id)?.above;
    return result.lines.get(id ?? "");
  }
  /** What stands between two halves of a line goes where that goes. */
  function isWithinLine({ order }: Sight, { word }: Word): boolean {
    const [at, isOld] = [order.indexOf(word), (each: string) => base.words.has(each)];
    const [above, below] = [order.slice(0, at).findLast(isOld), order.slice(at).find(isOld)];
    return base.words.get(above ?? "")?.line === base.words.get(below ?? "")?.line;
  }
  for (const word of result.words.values()) {
    // Words typed into a line are where that line is.
    const known = sides.flatMap((sight) =>
      [sight.words.get(word.word), sight.lines.get(word.line)].flatMap((own) =>
        own ? [{ sight, own, beside: neighbour(sight, own) }] : [],
      ),
    );
    const isInScene = known.some(({ sight, own, beside }) => {
      if (own.heading === word.heading && (own.home === word.home || own.heading !== "")) return true;
      const heading = beside && (isHeading(beside.line) ? beside.line : beside.heading);
      // A heading that went takes no one's place.
      const hadHeading = own.heading === "" || result.lines.has(own.heading);
      const isFree =
        !hadHeading || sight === branch || !base.lines.has(word.heading) || isWithinLine(sight, own);
      return beside?.home === word.home && heading === word.heading && isFree;
    });
    if (!isInScene && !isHeading(word.line))
      yield `in another scene: ${word.word} under ${word.heading || "none"}`;
    if (!known.some(({ own, beside }) => [own.speaker, beside?.speaker].includes(word.speaker)))
      yield `another speaker: ${word.word} by ${word.speaker || "none"}`;
  }

  const places = new Map(result.order.map((word, k) => [word, k]));
  // Two speeches side by side have no line between them.
  const hasDual = orderParagraphs({ document }).some(({ kind }) => kind === ":dual");
  for (const sight of hasDual ? [] : isAll ? sides : [main]) {
    for (const [k, word] of sight.order.entries()) {
      const home = result.words.get(word)?.home;
      if (!home || base.words.has(word)) continue;
      const isKnown = (each: string) => base.words.has(each) && result.words.get(each)?.home === home;
      const [above = "", below = ""] = [
        sight.order.slice(0, k).findLast(isKnown),
        sight.order.slice(k).find(isKnown),
      ];
      // Two lines that were joined have none between them.
      if (above && result.words.get(above)?.line === result.words.get(below)?.line) continue;
      const [from, to] = [places.get(above) ?? -1, places.get(below) ?? result.order.length];
      const at = places.get(word)!;
      if (from < to && !(from < at && at < to)) yield `out of place: ${above} ${word} ${below}`;
    }
  }

  const between = ({ order }: Sight, a: string, b: string) => {
    const [from, to] = [order.indexOf(a), order.indexOf(b)];
    return from < 0 || to < 0 ? [] : from < to ? order.slice(from + 1, to) : undefined;
  };
  const before = [...base.words.values()];
  const sceneOf = (sight: Sight, { line }: Word) => {
    const own = sight.lines.get(line);
    return own && `${own.home} ${isHeading(line) ? line : own.heading}`;
  };
  for (const [k, a] of before.entries()) {
    const b = before[k + 1];
    if (!b) continue;
    if (a.line === b.line) {
      const allowed = sides.map((sight) => between(sight, a.word, b.word));
      const strange = between(result, a.word, b.word)?.filter((word) => !allowed.flat().includes(word)) ?? [];
      if (strange.length > 0 && allowed.every(Boolean))
        yield `torn: ${a.word} ${strange.join(" ")} ${b.word}`;
    } else if (result.lines.has(a.line) && result.lines.has(b.line)) {
      const isOne = (sight: Sight) =>
        sceneOf(sight, a) !== undefined && sceneOf(sight, a) === sceneOf(sight, b);
      const areNeighbours = (sight: Sight) =>
        between(sight, a.word, b.word)?.every((word) => !base.words.has(word));
      if (sides.every(areNeighbours) && [base, ...sides].every(isOne) && !isOne(result))
        yield `parted: ${a.line} | ${b.line}`;
    }
  }
}

// ---- What hangs on the text

type Hanging = {
  /** The cards of each act, and those without a scene. */
  readonly board: readonly (readonly string[])[];
  readonly names: readonly string[];
  /** By the word, with the element of the breakdown. */
  readonly tags: Dict<string, string>;
  readonly comments: Dict<string, string>;
  /** By the card. */
  readonly notes: Dict<string, string>;
};

function hangingIn(document: Document): Hanging {
  const all = [...values(document.paragraphs)];
  const tagged = all.flatMap(taggedRanges);
  return {
    board: [...actsOf({ document }), inboxOrder({ document })],
    names: [...beatLinksOf(document).links.keys()].flatMap((id) => {
      const name = lookup(document.paragraphs, id)?.["act-name"];
      return name ? String(name) : [];
    }),
    tags: dict(tagged.map((range) => [range.text, range["tagging-id"]])),
    comments: dict(
      all.flatMap((paragraph) =>
        richTextKeys(paragraph).flatMap((key) =>
          (mergeMarkRanges(paragraph[key]?.ms, { "keep-ms": ["comment"] }) ?? []).map(
            ({ start, end, marks }) => [paragraph[key]!.t.slice(start, end), marks.comment!] as const,
          ),
        ),
      ),
    ),
    notes: dict(all.flatMap(({ id, "note-id": note }) => (note ? [[id, note] as const] : []))),
  };
}

/** By each card of the board, the name of its act. */
type ActNames = ReadonlyMap<string, unknown>;
const actNames = (document: Document): ActNames =>
  new Map(
    actsOf({ document }).flatMap((act) =>
      act.map((card) => [card, lookup(document.paragraphs, act[0]!)?.["act-name"] ?? ""] as const),
    ),
  );

/** `hasMoved` tells whether a scene stands where only the copy has put it. */
function* hangingFaults(
  { base, main, branch }: Versions,
  document: Document,
  isAll: boolean,
  hasMoved: (heading: string) => boolean,
) {
  const [before, theirs, own, result] = [base, main, branch, document].map(hangingIn) as [
    Hanging,
    Hanging,
    Hanging,
    Hanging,
  ];
  const count = ({ names }: Hanging, name: string) => names.filter((each) => each === name).length;
  for (const name of new Set(result.names))
    if (count(result, name) > Math.max(1, count(theirs, name), count(own, name))) yield `act in two: ${name}`;
  const [inBase, inMain, inBranch] = [base, main, branch].map(actNames) as [ActNames, ActNames, ActNames];
  const onBoard = actNames(document);
  for (const name of new Set(theirs.names)) {
    const stays = (card: string) => inMain.get(card) === name && inBranch.get(card) === inBase.get(card);
    if (!before.names.includes(name) && !result.names.includes(name) && [...onBoard.keys()].some(stays))
      yield `act's new name lost: ${name}`;
  }
  const isRenamed = [...theirs.names, ...own.names].some((name) => !before.names.includes(name));
  const { links } = beatLinksOf(document);
  // Of an act that was parted, what moved may be in another one.
  for (const [card, act] of isRenamed ? [] : onBoard)
    if (
      (isAll || !hasMoved(links.get(card) ?? "")) &&
      inMain.get(card) === inBranch.get(card) &&
      act !== inMain.get(card)
    )
      yield `in another act: ${card} in ${act || "none"}`;
  const words = sightOf(document).words;
  for (const [word, tagging] of [...entries(theirs.tags), ...(isAll ? entries(own.tags) : [])]) {
    if (words.has(word) && !has(result.tags, word)) yield `tag lost: ${tagging} on ${word}`;
  }
  for (const [word, comment] of [...entries(theirs.comments), ...(isAll ? entries(own.comments) : [])]) {
    // A word has one comment.
    const isOnlyOne = !has(theirs.comments, word) || !has(own.comments, word);
    if (words.has(word) && isOnlyOne && !has(result.comments, word))
      yield `comment lost: ${comment} on ${word}`;
  }
  for (const [card, note] of entries(theirs.notes))
    if (lookup(document.paragraphs, card) && lookup(document.paragraphs, note) && !has(result.notes, card))
      yield `note off its card: ${note}`;
}

// ---- The merges

type Side = {
  readonly name: string;
  readonly document: Document;
  readonly operations: readonly DocumentOperation[];
};

/** Null where none of the edits makes sense. */
function edited(
  start: HoldsOutline,
  wanted: readonly (readonly [name: string, at: string, mark: string])[],
): Side | null {
  let state = start;
  const operations: DocumentOperation[] = [];
  const done: string[] = [];
  for (const [name, at, mark] of wanted) {
    const isThere = orderIds(state).includes(at) && lookup(state.document?.paragraphs, at)?.kind !== ":dual";
    const made = exactOperations(state, (isThere && edits[name]!(state, at, mark)) || []);
    if (made.length === 0) continue;
    const after = applyDocumentOperations(state, made);
    const names = exactOperations(after, [...staysOps(state, made), ...namesakeOps(state, made)]);
    state = applyDocumentOperations(after, names);
    operations.push(...made, ...names);
    done.push(`${name} (${at})`);
  }
  if (done.length === 0 && wanted.length > 0) return null;
  return { name: done.join(" and ") || "does nothing", document: state.document!, operations };
}

const textsByOrder = (document: Document) =>
  dict(
    [...placesIn(document).orders]
      .filter(([, { ids }]) => ids.length > 0)
      .map(([key, { ids }]) => [
        key,
        orderParagraphs({ document }, null, ids).map(({ id, title, content }) => [id, title?.t, content?.t]),
      ]),
  );
const isSame = (a: Document, b: Document) => equal(textsByOrder(a), textsByOrder(b));
const textOrder = (document: Document, other: Document) =>
  document["paragraph-order"].filter((id) => other["paragraph-order"].includes(id)).join();
const isSameBoard = (a: Document, b: Document) => equal(hangingIn(a).board, hangingIn(b).board);

function* wrongMerges(start: HoldsOutline, main: Side, copy: Side): Generator<string> {
  const versions: Versions = {
    base: start.document!,
    main: main.document,
    branch: copy.document,
    "branch-hints": summariseOperations(copy.operations),
    "main-hints": summariseOperations(main.operations),
  };
  const comparison = compareForMerge(versions);
  const { kinds, conflicts, goingAlong, subdocs } = comparison;
  const hunks = [...subdocs.keys()].flatMap((id) => subdocHunks(versions, comparison, id));
  const deciding = (choose: (isFirst: boolean) => MergeAction): Decisions =>
    dict(
      hunks.flatMap((hunk, k) =>
        hunk["paragraph-ids"].map((id) => [[id, kinds.get(id)!], { action: choose(k === 0) }]),
      ),
    );
  const ways: (readonly [name: string, Decisions, keepsAlternates?: boolean])[] = [
    ["all accepted", dict()],
    ["all rejected", deciding(() => ":drop")],
  ];
  if (conflicts.size > 0) ways.push(["all accepted with alternates", dict(), true]);
  if (hunks.length > 1)
    ways.push(
      ["the first accepted", deciding((isFirst) => (isFirst ? ":keep" : ":drop"))],
      ["the first rejected", deciding((isFirst) => (isFirst ? ":drop" : ":keep"))],
    );
  const sights = {
    base: sightOf(versions.base),
    main: sightOf(main.document),
    branch: sightOf(copy.document),
  };
  const rowsOf = (id: string) => subdocs.get(id)?.entries.map((each) => each.id) ?? [];
  const shown = new Set([...conflicts].flatMap((id) => [id, ...(goingAlong.get(id) ?? []), ...rowsOf(id)]));
  const isShown = ({ line }: Word) => shown.has(line);
  const mayGo = new Set(
    [sights.main, sights.branch].flatMap(({ words, alternates }) => [
      ...[...words.values()].filter(isShown).map(({ word }) => word),
      ...[...alternates].filter(([, line]) => shown.has(line)).map(([word]) => word),
    ]),
  );
  for (const [way, decisions, keepsAlternates = false] of ways) {
    let count = 0;
    const newId = () => `new-${count++}`;
    const ops = mergeOps(versions, decisions, strategyOf(":accept", keepsAlternates), newId);
    const { document } = applyDocumentOperations({ document: versions.main }, ops);
    const isAll = way === "all accepted";
    const faults = new Set([
      ...faultsIn(sights, document, isAll, keepsAlternates ? new Set() : mayGo),
      ...hangingFaults(
        versions,
        document,
        isAll,
        (id) => kinds.get(id) === ":move" && lookup(decisions, [id, ":move"])?.action !== ":drop",
      ),
    ]);
    if (way === "all rejected" && !isSame(document, main.document)) faults.add("rejecting all changes main");
    // Where an act begins has no row of its own.
    const isAsBefore =
      textOrder(copy.document, start.document!) === textOrder(start.document!, copy.document);
    if (way === "all rejected" && !isAsBefore && !isSameBoard(document, main.document))
      faults.add("rejecting all changes the board");
    if (isAll && main.operations.length === 0) {
      if (!isSame(document, copy.document)) faults.add("accepting all isn't the copy");
      if (!equal(hangingIn(document), hangingIn(copy.document)))
        faults.add("accepting all isn't the copy's board");
    }
    if (isAll && !/moves|stashes|omits|drags/.test(main.name + copy.name)) {
      const rows = subdocs.get(null)!.entries.flatMap(({ id, isDuplicate }) => (isDuplicate ? [] : [id]));
      const order = document["paragraph-order"].filter((id) => rows.includes(id));
      if (
        !equal(
          order,
          rows.filter((id) => order.includes(id)),
        )
      )
        faults.add("the review has another order");
    }
    for (const fault of faults) yield `${way}: ${fault}`;
  }
}

/** Tells each pair of edits with a fault. With `seeds`, each side makes up to three edits at random instead. */
export function merges(flavour: Flavour, only: RegExp, seeds: readonly number[]): number {
  const [start, places] = drafts[flavour];
  const names = Object.keys(edits);
  function* pairs(): Generator<readonly [name: string, main: Side | null, copy: Side | null]> {
    for (const seed of seeds) {
      const random = randomOf(seed);
      const side = (marks: string) =>
        edited(
          start,
          [...marks.slice(0, 1 + random.below(3))].map((mark) => [
            random.pick(names),
            random.pick(orderIds(start)),
            mark,
          ]),
        );
      yield [`seed ${seed}, `, side("mxy"), side("nuv")];
    }
    if (seeds.length > 0) return;
    const all = (mark: string) =>
      names.flatMap((name) => places.map((at) => edited(start, [[name, at, mark]])));
    const ofCopy = all("n");
    for (const main of [edited(start, []), ...all("m")]) for (const copy of ofCopy) yield ["", main, copy];
  }
  let [count, failed] = [0, 0];
  for (const [prefix, main, copy] of pairs()) {
    const name = `${prefix}main ${main?.name}, the copy ${copy?.name}`;
    if (!main || !copy || !only.test(name)) continue;
    count++;
    const faults = [...wrongMerges(start, main, copy)];
    if (faults.length === 0) continue;
    failed++;
    console.log(`${name}\n    ${faults.join("\n    ")}`);
  }
  console.log(`${flavour}: ${failed} of ${count} failed`);
  return failed;
}
