import { equal, type Keyword, lookup } from "@model/data";
import type { DocumentFormat } from "../document-format";
import { ACT_REACH, reachOf } from "../element-kinds";
import { NavigationBuilder, type NavigationContext, startOfNavigation } from "../keys/navigation";
import { speltParagraph } from "../letter-case";
import {
  editedLines,
  latestRevisionColor,
  type MeasuredParagraph,
  type RevisionsInfo,
} from "../lines/measured-paragraph";
import {
  fitsInLines,
  linesAbove,
  type PageEntry,
  pageBreakLines,
  paginateParagraph,
} from "../lines/paginate-paragraph";
import { imageLineCount } from "../lines/paragraph-lines";
import { usualSpelling } from "../lines/usual-spellings";
import { type ListOrders, nextListOrder } from "../list-numbers";
import type { NumberRecord, Paragraph } from "../paragraph";
import type { ParagraphId } from "../rich-text";
import { dualSpeeches } from "../screenplay/dual-dialogue";
import { isNumberedScene } from "../screenplay/scene-number";
import type {
  Analysis,
  CollatedRevision,
  ParagraphAnalysis,
  Section,
  SectionId,
  StoredPageEntry,
} from "./analysis";
import { SectionContent } from "./section-content";

/** What holds for the whole run. */
export type Surroundings = {
  readonly format: DocumentFormat;
  /** Only the main order has pages and navigation. */
  readonly isMain: boolean;
  readonly hasPageBreaks: boolean;
  /** The product for documents: headings are numbered, pages are not collected. */
  readonly isDocument: boolean;
  readonly hasTempNumbers: boolean;
  readonly isRevisionMode: boolean;
  readonly pageLockLevel: number | undefined;
  /** The locked pages in order, each once; nothing in place of one that stands elsewhere since a move. */
  readonly lockedPages: readonly (NumberRecord | undefined)[];
  readonly revisions: RevisionsInfo | null | undefined;
  /** Paragraphs whose link to a beat doesn't count. */
  readonly spareLinks: ReadonlySet<ParagraphId>;
  readonly paragraphById: (id: ParagraphId) => Paragraph | undefined;
};

/** Carried from paragraph to paragraph. Positions count from the beginning of the section. */
export type Context = {
  readonly "first?": boolean;
  readonly "lines-left": number;
  /** The label of the current page when locked pages decide it. */
  readonly label?: NumberRecord;
  readonly "locked-page"?: NumberRecord;
  /** How many of the locked pages have been met, and what the last paragraph with one has stored. */
  readonly locks: number;
  readonly "stored-lock"?: NumberRecord;
  readonly "unlocked-index": number;
  readonly revisions: readonly (string | true)[];
  readonly "revision-ids": readonly string[];
  readonly "outline-id"?: ParagraphId;
  readonly "character-name"?: string;
  readonly "list-orders": ListOrders;
  readonly "scene-number"?: NumberRecord;
  readonly "numbered-scene-id"?: ParagraphId;
  readonly navigation: NavigationContext;
};

export const startOfOrder = (pageLines: number): Context => ({
  "first?": true,
  "lines-left": pageLines,
  locks: 0,
  "unlocked-index": 0,
  revisions: [],
  "revision-ids": [],
  "list-orders": [],
  navigation: startOfNavigation,
});

export type AnalysedParagraph = {
  readonly id: ParagraphId;
  readonly record: ParagraphAnalysis;
  readonly lines: readonly string[];
  readonly editedLines: readonly boolean[] | undefined;
  readonly height: number;
};

export type AnalysedSection = {
  readonly section: Section;
  readonly paragraphs: readonly AnalysedParagraph[];
  readonly output: Context;
};

const union = <T>(known: readonly T[], more: readonly T[]): readonly T[] =>
  more.length === 0 ? known : [...new Set([...known, ...more])];

const withoutEmpty = <T extends object>(record: T): T => {
  const kept: Record<string, unknown> = {};
  for (const key in record) if (record[key] !== undefined) kept[key] = record[key];
  // Safe: only keys without a value are gone.
  return kept as T;
};

/** How the entry is kept: labels that repeat the page's index would change with every page before it. */
function storedEntry(
  entry: PageEntry,
  hasLabel: boolean,
  hasPreviousLabel: boolean,
  numberedSceneId: ParagraphId | undefined,
): StoredPageEntry {
  return withoutEmpty({
    "current-scene-id": numberedSceneId,
    ...entry,
    "page*": hasLabel ? entry["page*"] : undefined,
    "pages-missing": hasLabel ? entry["pages-missing"] : undefined,
    "prev-page*": hasPreviousLabel ? entry["prev-page*"] : undefined,
  });
}

/** How many paragraphs after one can decide whether it may end a page: shots, a heading, a cue, its parenthetical. */
export const LOOKAHEAD = 6;

/** The paragraphs that the current one leads to, up to the first that may end a page. */
function ledTo(
  current: MeasuredParagraph,
  upcoming: (steps: number) => MeasuredParagraph | undefined,
  beginsOwnPage: (next: MeasuredParagraph) => boolean,
): readonly MeasuredParagraph[] {
  const led: MeasuredParagraph[] = [];
  let last = current;
  while (led.length <= LOOKAHEAD) {
    // A cue is never left alone with its parenthetical.
    const isOfCue =
      led.length === 1 && current.paragraph.kind === ":character" && last.paragraph.kind === ":parens";
    if (last.format["may-be-last?"] !== false && !isOfCue) return led;
    const next = upcoming(led.length + 1);
    if (!next || beginsOwnPage(next)) return led;
    led.push(next);
    last = next;
  }
  // A long row of headings has to break somewhere.
  return led.slice(0, 1);
}

/** Whether they all stand in the lines; the last may go on overleaf. */
function fitTogether(
  paragraphs: readonly MeasuredParagraph[],
  lines: number,
  format: DocumentFormat,
): boolean {
  let left = lines;
  return paragraphs.every(({ paragraph, format: own, lines: shown, height }) => {
    const fits = fitsInLines(paragraph, left, format, shown);
    left -= (own.top ?? 0) + height;
    return fits;
  });
}

/** Larger type and padding take room on the screen, which the page window has to keep free for them. */
const extraOnScreen = ({ format, lines }: MeasuredParagraph): number =>
  lines.length * (format["line-height"] ?? 1) * ((format["size-factor"] ?? 1) - 1) +
  (format["padding-top"] ?? 0) +
  (format["padding-bottom"] ?? 0);

/** Between two lines of a verse the page leaves out the padding of both. */
const savedByVerse = (above: MeasuredParagraph, below: MeasuredParagraph | undefined): number =>
  above.paragraph.kind === ":quote" && below?.paragraph.kind === ":quote" && below.paragraph.format?.top === 0
    ? (above.format["padding-bottom"] ?? 0) + (below.format["padding-top"] ?? 0)
    : 0;

/** Analyses a run of paragraphs; `following` are those after it that decide what may end a page. */
export function analyseSection(
  id: SectionId,
  measured: readonly MeasuredParagraph[],
  following: readonly (MeasuredParagraph | undefined)[],
  input: Context,
  surroundings: Surroundings,
): AnalysedSection {
  const { format, isMain, hasPageBreaks, isDocument, hasTempNumbers, pageLockLevel, lockedPages } =
    surroundings;
  const pageLines = format.page.lines;
  const navigation = new NavigationBuilder(id, isDocument, input.navigation);

  const results: AnalysedParagraph[] = [];
  const content = new SectionContent();
  const pageStarts: ParagraphId[] = [];
  const pageRevisions: [number, CollatedRevision][] = [];
  let page = 0;
  let scenes = 0;
  let totalLines = 0;
  let locked = 0;
  let unlocked = 0;

  let isFirst = input["first?"] ?? false;
  let linesLeft = input["lines-left"];
  let label = input.label;
  let lockedPage = input["locked-page"];
  let locks = input.locks;
  let storedLock = input["stored-lock"];
  let unlockedIndex = input["unlocked-index"];
  let revisions = input.revisions;
  let revisionIds = input["revision-ids"];
  let outlineId = input["outline-id"];
  let speaker = input["character-name"];
  let listOrders = input["list-orders"];
  let sceneNumber = input["scene-number"];
  let numberedSceneId = input["numbered-scene-id"];

  const meetsNewLock = ({ "locked-page": lock }: Paragraph): boolean =>
    Boolean(pageLockLevel && lock && !equal(lock, storedLock));
  /** Then nothing is won by moving on with it: both would get a page of their own. */
  const beginsOwnPage = (next: MeasuredParagraph): boolean => {
    if (next.format["page-break?"]) return true;
    const lock = meetsNewLock(next.paragraph) ? lockedPages[locks] : undefined;
    return lock !== undefined && !equal(lock, lockedPage);
  };
  const collated = () => latestRevisionColor(revisions, revisionIds, surroundings.revisions);

  for (let index = 0; index < measured.length; index++) {
    const current = measured[index]!;
    const upcoming = (steps: number) => measured[index + steps] ?? following[index + steps - measured.length];
    const next = upcoming(1);
    const { paragraph, format: own } = current;
    const { kind, id: paragraphId } = paragraph;
    const isScene = kind === ":scene";
    const isCue = kind === ":character";

    let listOrder: number | undefined;
    [listOrder, listOrders] = nextListOrder(listOrders, paragraph);

    const startsPage = isFirst || (hasPageBreaks && linesLeft === pageLines);
    const top = startsPage ? 0 : listOrder === 1 ? 1 : linesAbove(own, isDocument);
    const height = top + current.height;

    const name = isCue ? current.parts["character/name"] || undefined : undefined;
    const speakers =
      kind === ":dual"
        ? dualSpeeches(speltParagraph(current.left, format)).map((side) => usualSpelling(format, side.name))
        : name
          ? [name]
          : [];
    const isContinued = isCue && name !== undefined && name === speaker;

    const isNumbered = isNumberedScene(paragraph);
    const ownNumber = paragraph["scene-number"];
    const hasTempNumber = hasTempNumbers && isNumbered && !ownNumber;

    const isUnlinked = paragraph.del || surroundings.spareLinks.has(paragraphId);
    const beatId = isUnlinked ? undefined : (paragraph["beat-id"] ?? undefined);
    const itemBefore = navigation.context.item;
    const place = isMain
      ? navigation.add({
          paragraph,
          "beat-id": beatId,
          beat: beatId && isDocument ? surroundings.paragraphById(beatId) : undefined,
          "scene-number": ownNumber,
          "numbered?": Boolean(ownNumber) || hasTempNumber,
          height: current.leftHeight,
          "full-height": paragraph.del ? 0 : top + current.leftHeight,
          page,
        })
      : {};

    if (meetsNewLock(paragraph)) {
      locks++;
      storedLock = paragraph["locked-page"]!;
    }
    // What was written above the first locked page belongs to it.
    const ownLock =
      (pageLockLevel && paragraph["locked-page"] && lockedPages[locks - 1]) ||
      (isFirst ? lockedPages.find(Boolean) : undefined);
    const lockInForce = isFirst ? ownLock : lockedPage;
    const startsLock = !isFirst && ownLock !== undefined && !equal(ownLock, lockInForce);
    if (ownLock) {
      if (isFirst) label = { ...ownLock, "locked?": true };
      lockedPage = ownLock;
    }
    // What a page break inside or before the paragraph shows is the speaker and scene before it.
    const speakerBefore = speaker;
    const sceneNumberBefore = sceneNumber;
    const numberedSceneBefore = numberedSceneId;
    const isActLine = reachOf(kind) >= ACT_REACH;
    const endsScene = isNumbered || isActLine;
    if (own["outline-level"]) outlineId = paragraphId;
    const isOfNextAct = kind === ":transition" && navigation.context["scene-above"] !== undefined;
    const ownOutlineId = isActLine || isOfNextAct ? undefined : outlineId;
    if (isScene) {
      scenes++;
      speaker = undefined;
    }
    if (endsScene) {
      sceneNumber = ownNumber;
      numberedSceneId = hasTempNumber ? paragraphId : undefined;
    }
    if (kind === ":dual") speaker = undefined;
    if (isCue) speaker = name;

    content.add(current, ownOutlineId, beatId);

    const linesAfter = linesLeft - height;
    const led = hasPageBreaks ? ledTo(current, upcoming, beginsOwnPage) : [];
    const isImageOnTop = isFirst && kind === ":image";
    const stays =
      !hasPageBreaks ||
      isImageOnTop ||
      (linesAfter >= 0 &&
        (isFirst ||
          (!own["page-break?"] &&
            !startsLock &&
            (fitTogether(led, linesAfter, format) ||
              // What doesn't fit on a page of its own either isn't moved there.
              !fitTogether(led, pageLines - current.height, format)))));

    let { lines } = current;
    // On the screen a list inside a list follows without a free line.
    const shownTop = !startsPage && paragraph["indent-level"] ? (own.top ?? 0) : top;
    let shownHeight = hasPageBreaks
      ? height
      : shownTop + current.height + extraOnScreen(current) - savedByVerse(current, next);
    let ownPage = page;
    let entries: readonly StoredPageEntry[] | undefined;
    let linesRemaining: number | undefined;
    if (stays) {
      revisions = union(revisions, current.revisions);
      revisionIds = union(revisionIds, current.revisionIds);
      linesLeft = hasPageBreaks ? Math.max(0, linesAfter) : 0;
    } else {
      const others = lockedPages.slice(locks).filter((other) => other !== undefined);
      const lock = ownLock ?? lockInForce;
      const result = paginateParagraph(
        paragraph,
        format,
        {
          "lines-left": linesLeft,
          "prev-page": page,
          "prev-page*": label,
          "locked-page": startsLock ? ownLock : undefined,
          "prev-locked-page": lockInForce,
          "next-locked-page": others.find((other) => !equal(other, lock)),
          "next-base": others.find(({ base }) => (base ?? 0) > (lock?.base ?? 0))?.base ?? undefined,
          "unlocked-index": unlockedIndex,
          "page-lock-level": pageLockLevel,
          "character-name": speakerBefore,
          "current-scene-number": sceneNumberBefore,
          "temp-numbers?": hasTempNumbers,
          "untouched?": isFirst,
        },
        lines,
      );
      const breaks = result["page-entries"];
      const count = breaks.length;
      const isSplit = breaks[0]!.offset > 0;
      const hasLabels = Boolean(lockInForce || startsLock);
      const continuedScene = endsScene ? undefined : numberedSceneBefore;
      entries = breaks.map((entry, i) =>
        storedEntry(entry, hasLabels, i === 0 ? label !== undefined : hasLabels, continuedScene),
      );
      lines = result.lines;
      linesRemaining = result["num-lines-remaining"];

      const color = collated();
      if (color) pageRevisions.push([page, color]);
      revisions = union([], current.revisions);
      revisionIds = union([], current.revisionIds);
      const ownColor = count > 1 ? collated() : undefined;
      for (let filled = 1; ownColor && filled < count; filled++)
        pageRevisions.push([page + filled, ownColor]);

      const breakLines = breaks.reduce(
        (sum, entry) => sum + pageBreakLines(entry, Boolean(format["short-breaks?"])),
        isSplit ? top : 0,
      );
      shownHeight = lines.length * (own["line-height"] ?? 1) + imageLineCount(paragraph) + breakLines;
      if (itemBefore) navigation.breaksTo(itemBefore.id, page + 1);
      for (let i = 0; i < count && !isDocument; i++) pageStarts.push(paragraphId);
      const newUnlocked = count - (startsLock ? 1 : 0);
      unlocked += newUnlocked;
      if (startsLock) locked++;
      if (pageLockLevel) unlockedIndex = (startsLock ? 0 : unlockedIndex) + newUnlocked;
      label = hasLabels ? breaks.at(-1)!["page*"] : undefined;
      if (!isSplit) ownPage = page + count;
      page += count;
      linesLeft = linesRemaining;
    }
    shownHeight += current.below;
    totalLines += shownHeight;

    for (const each of speakers) content.addSpeech(each, outlineId, ownPage);

    let first = next;
    for (let steps = 2; isScene && first?.paragraph.del && steps <= LOOKAHEAD; steps++)
      first = upcoming(steps);
    const preview = isScene && first?.paragraph.kind === ":action" ? first.left.content?.t : undefined;
    results.push({
      id: paragraphId,
      lines,
      // A page break wraps the rest of the text anew.
      editedLines:
        lines === current.lines
          ? current.editedLines
          : editedLines(surroundings.isRevisionMode, paragraph, lines),
      height: shownHeight,
      record: withoutEmpty<ParagraphAnalysis>({
        section: id,
        page: isMain && hasPageBreaks ? ownPage : undefined,
        "page-entries": entries,
        "num-lines-remaining": linesRemaining,
        "scene-id": isScene ? paragraphId : ownOutlineId,
        "scene-index": isScene ? scenes : undefined,
        "scene-preview": preview,
        "character-name": speaker,
        "contd?": isContinued || undefined,
        parts: isScene || isCue ? current.parts : undefined,
        "list-order": listOrder,
        "part-of-beat-id": place["beat-id"],
        "part-of-nav-item-id": place["nav-item-id"],
        "first-p?": (isMain && isFirst) || undefined,
        "word-count": current.words,
        "char-count": current.chars,
      }),
    });
    isFirst = false;
  }

  const { context } = navigation;
  const [heading = 0, ...deeper] = context.path;
  return {
    paragraphs: results,
    output: {
      "first?": isFirst,
      "lines-left": linesLeft,
      label,
      "locked-page": lockedPage,
      locks,
      "stored-lock": storedLock,
      "unlocked-index": unlockedIndex,
      revisions,
      "revision-ids": revisionIds,
      "outline-id": outlineId,
      "character-name": speaker,
      "list-orders": listOrders,
      "scene-number": sceneNumber,
      "numbered-scene-id": numberedSceneId,
      navigation: context.path.length > 0 ? { ...context, path: [0, ...deeper] } : context,
    },
    section: {
      id,
      pages: page,
      scenes,
      headings: heading,
      "headings-restarted?": navigation.isRestarted,
      lines: totalLines,
      "page-lock": { locked, unlocked },
      "page-starts": pageStarts,
      "page-revisions": pageRevisions,
      "nav-items": navigation.entries,
      "nav-order": navigation.order,
      ...content.summary,
    },
  };
}

/** The prefix and digits that new scene numbers get. */
export const sceneNumberOptions = (format: DocumentFormat): Analysis["scene-numbers"] =>
  lookup(format.elements, ":scene" as Keyword)?.numbers ?? undefined;
