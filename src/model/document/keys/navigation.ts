import type { Keyword } from "@model/data";
import type {
  NavigationHead,
  NavigationKind,
  NavigationPart,
  PagePlace,
  SectionId,
} from "../analysis/analysis";
import { ACT_REACH, cardReach, endsSection, headingLevel, reachOf } from "../element-kinds";
import type { NumberRecord, Paragraph } from "../paragraph";
import type { ParagraphId } from "../rich-text";

/** A heading whose section goes on, up to the next one of its level or above. */
type OpenHeading = { readonly id: ParagraphId; readonly level: number };

type Item = { readonly id: ParagraphId; readonly kind?: NavigationKind; readonly level?: number };

/** What navigation carries from paragraph to paragraph. */
export type NavigationContext = {
  readonly item?: Item;
  /** The first number counts from the beginning of the section. */
  readonly path: readonly number[];
  /** From the outermost to the innermost. */
  readonly headings: readonly OpenHeading[];
  readonly top?: { readonly id: ParagraphId; readonly level: number };
  readonly combo?: { readonly id: ParagraphId; readonly "paragraph-id": ParagraphId };
  readonly "combo-beat-id"?: ParagraphId;
  readonly "nav-scene-id"?: ParagraphId;
  /** The last scene above an act that has none yet. What is written there counts for its length. */
  readonly "scene-above"?: ParagraphId;
  /** Whose sections go on, and how far they reach. */
  readonly beats: readonly { readonly id: ParagraphId; readonly reach: number }[];
};

export const startOfNavigation: NavigationContext = { path: [], headings: [], beats: [] };

function withHeading(open: readonly OpenHeading[], id: ParagraphId, kind: Keyword): readonly OpenHeading[] {
  const level = headingLevel(kind);
  return [...open.filter((heading) => heading.level < level), { id, level }];
}

/** A line that is numbered like a scene has no kind. */
const nested: { readonly [kind: string]: readonly (NavigationKind | undefined)[] } = {
  ":combo": [":heading", ":inner-beat", undefined],
  ":beat": [":heading", ":scene", ":inner-beat", undefined],
  ":scene": [":inner-beat", undefined],
};

/** Whether an item goes under the one in force before it. */
function nestsUnder(inForce: Item, item: Item): boolean {
  if (inForce.kind === ":heading" && item.kind === ":heading")
    return (inForce.level ?? 0) < (item.level ?? 0);
  return nested[inForce.kind ?? ""]?.includes(item.kind) ?? false;
}

/** The path cut or filled with zeros to the level, its last number one higher: [1 2] at level 3 gives [1 2 1]. */
const nextHeadingPath = (path: readonly number[], level: number): readonly number[] => [
  ...Array.from({ length: level - 1 }, (_, i) => path[i] ?? 0),
  (path[level - 1] ?? 0) + 1,
];

type Part = {
  head?: NavigationHead;
  "copy-of"?: ParagraphId;
  kind?: NavigationKind;
  "paragraph-ids": ParagraphId[];
  "line-count": number;
  "child-ids": ParagraphId[];
  "breaks-to"?: PagePlace;
};

type NavigationStep = {
  readonly paragraph: Paragraph;
  /** The beat that the paragraph stands for, unless it is only kept in view. */
  readonly beat: Paragraph | undefined;
  readonly "beat-id": ParagraphId | undefined;
  readonly "scene-number": NumberRecord | undefined;
  readonly "numbered?": boolean;
  readonly height: number;
  /** With the space above. */
  readonly "full-height": number;
  readonly page: number;
};

/** Collects what the paragraphs of one section add to the navigation tree. */
export class NavigationBuilder {
  readonly order: (readonly [id: ParagraphId, after?: ParagraphId])[] = [];
  isRestarted = false;
  private readonly parts = new Map<ParagraphId, Part>();

  constructor(
    private readonly section: SectionId,
    private readonly hasHeadings: boolean,
    public context: NavigationContext,
  ) {}

  get entries(): [ParagraphId, NavigationPart][] {
    return [...this.parts];
  }

  breaksTo(item: ParagraphId, page: number): void {
    this.part(item)["breaks-to"] = [this.section, page];
  }

  /** Takes the next paragraph; the answer tells which item and beat it belongs to. */
  add(step: NavigationStep): { "nav-item-id"?: ParagraphId; "beat-id"?: ParagraphId } {
    const { paragraph, height, "beat-id": link } = step;
    const { id } = paragraph;
    if (reachOf(paragraph.kind) >= ACT_REACH) this.context = this.belowAct();
    const before = this.context;
    const heading = this.headingOf(step);
    const isScene = paragraph.kind === ":scene";
    const isLead = isScene || heading?.path.length === 1;
    // A second scene of the beat is a scene of its own under it.
    const ownBeat = isLead && link === before["combo-beat-id"] ? undefined : link;
    const makesItem = heading || isScene || step["numbered?"] || ownBeat;
    const kind: NavigationKind | undefined =
      ownBeat && isLead
        ? ":combo"
        : heading
          ? ":heading"
          : isScene
            ? ":scene"
            : ownBeat
              ? ":inner-beat"
              : undefined;
    const isInner = makesItem && !isScene && !heading;
    const item: Item | undefined = makesItem ? { id: ownBeat ?? id, kind, level: heading?.level } : undefined;
    const isSplit = kind === ":scene" && before.combo !== undefined;
    const inForce: Item | undefined = isSplit ? this.splitCombo(before.combo!) : before.item;

    this.context = {
      item: item ?? before.item,
      path: heading?.path ?? before.path,
      headings: heading ? withHeading(before.headings, item!.id, paragraph.kind) : before.headings,
      top: heading?.isTop ? { id, level: headingLevel(paragraph.kind) } : before.top,
      combo: kind === ":combo" ? { id: item!.id, "paragraph-id": id } : isSplit ? undefined : before.combo,
      "combo-beat-id": kind === ":combo" ? ownBeat : before["combo-beat-id"],
      "nav-scene-id":
        isInner && (inForce?.kind === ":heading" || inForce?.kind === ":scene")
          ? inForce.id
          : item && !isInner
            ? undefined
            : before["nav-scene-id"],
      "scene-above": item ? undefined : before["scene-above"],
      beats: [
        ...before.beats.filter(({ reach }) => !endsSection(reach, paragraph.kind, Boolean(link))),
        ...(link ? [{ id: link, reach: cardReach(paragraph.kind) }] : []),
      ],
    };
    if (item) {
      this.order.push([item.id]);
      this.parts.set(item.id, {
        head: {
          id: item.id,
          kind,
          "root?": kind === ":combo" ? ownBeat : false,
          "beat-id": ownBeat,
          "paragraph-id": id,
          "scene-number": step["scene-number"],
          "heading-path": heading?.path,
          "heading-restarted?": heading && this.isRestarted ? true : undefined,
          "heading-level": heading?.level,
          page: [this.section, step.page],
        },
        "paragraph-ids": [id],
        "line-count": height,
        "child-ids": [],
      });
    }
    this.file(step, inForce, item, ownBeat);
    return { "nav-item-id": item?.id ?? inForce?.id, "beat-id": this.context.beats.at(-1)?.id };
  }

  private belowAct(): NavigationContext {
    const { item, combo, "nav-scene-id": scene, "scene-above": above } = this.context;
    return { ...startOfNavigation, "scene-above": scene ?? combo?.id ?? item?.id ?? above };
  }

  /** Adds the paragraph, and the item that it makes, to the items around it. */
  private file(
    step: NavigationStep,
    inForce: Item | undefined,
    item: Item | undefined,
    link: ParagraphId | undefined,
  ): void {
    const { id, kind } = step.paragraph;
    const {
      "combo-beat-id": combo,
      headings,
      top,
      "nav-scene-id": scene,
      "scene-above": above,
    } = this.context;
    const isNested = Boolean(inForce && item && nestsUnder(inForce, item));
    const holders = new Set<ParagraphId>();
    const isOpen = headings.length === 0 || inForce?.kind === ":inner-beat";
    if (inForce && isOpen && (!item || isNested)) holders.add(inForce.id);
    if (headings.length > 0) for (const heading of headings) holders.add(heading.id);
    else if (combo && combo !== inForce?.id && combo !== link) holders.add(combo);
    if (scene && scene !== inForce?.id) holders.add(scene);
    for (const holder of holders) {
      if (holder === item?.id) continue;
      const part = this.part(holder);
      part["paragraph-ids"].push(id);
      part["line-count"] += step["full-height"];
    }
    if (above && reachOf(kind) < ACT_REACH && kind !== ":transition")
      this.part(above)["line-count"] += step["full-height"];
    if (!item) return;

    const parents = new Set<ParagraphId>();
    for (const heading of headings) if (heading.id !== item.id) parents.add(heading.id);
    if (headings.length === 0) {
      if (combo && combo !== item.id) parents.add(combo);
      if (inForce && isNested) parents.add(inForce.id);
      if (top && !link && top.id !== item.id && !isNested) parents.add(top.id);
    }
    if (scene && inForce && !isNested) parents.add(scene);
    for (const parent of parents) this.part(parent)["child-ids"].push(item.id);
  }

  /** A beat with several scenes: the first one, which stood for the beat as well, becomes an item of its own. */
  private splitCombo(combo: NonNullable<NavigationContext["combo"]>): Item {
    const beat = this.part(combo.id);
    const id = combo["paragraph-id"];
    this.parts.set(id, {
      ...beat,
      kind: ":scene",
      "copy-of": combo.id,
      "paragraph-ids": [...beat["paragraph-ids"]],
      "child-ids": [...beat["child-ids"]],
    });
    this.order.push([id, combo.id]);
    beat.kind = ":beat";
    beat["child-ids"].push(id);
    return { id, kind: ":scene" };
  }

  private headingOf({ paragraph, beat }: NavigationStep) {
    const level = this.hasHeadings ? headingLevel(paragraph.kind) : 0;
    if (level === 0) return undefined;
    const { top } = this.context;
    const startsAct = typeof beat?.["act-name"] === "string";
    const path = startsAct ? [] : this.context.path;
    if (startsAct || path.length === 0) this.isRestarted = true;
    const shownLevel = path.length === 0 || !top || level <= top.level ? 1 : level;
    const isTop = !top || shownLevel <= top.level;
    return { level: shownLevel, path: nextHeadingPath(path, shownLevel), isTop };
  }

  private part(id: ParagraphId): Part {
    const known = this.parts.get(id);
    if (known) return known;
    const part: Part = { "paragraph-ids": [], "line-count": 0, "child-ids": [] };
    this.parts.set(id, part);
    return part;
  }
}
