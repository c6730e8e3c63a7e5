import type { Dict, Keyword, ValueSet } from "@model/data";
import type { Revision } from "@model/diff/diff-info";
import type { PageEntry } from "../lines/paginate-paragraph";
import type { NumberRecord } from "../paragraph";
import type { ParagraphParts } from "../paragraph-parts";
import type { ParagraphId } from "../rich-text";

/**
 * What the document says about itself: lines, pages, scenes, characters, navigation.
 *
 * The order is cut into sections of some dozen paragraphs. Whatever an insertion shifts (page indexes, scene
 * positions, heading numbers) is counted from the beginning of a section, so that typing on page 1 never
 * rewrites what stands on page 900. `analysis-readers.ts` gives the numbers as people know them.
 */
export type Analysis = {
  readonly paragraphs: Dict<ParagraphId, ParagraphAnalysis>;
  readonly lines: Dict<ParagraphId, readonly string[]>;
  /** One flag for each line that is marked as changed. */
  readonly "edited-lines": Dict<ParagraphId, readonly boolean[]>;
  /** In lines of the continuous page view, page breaks included. */
  readonly heights: Dict<ParagraphId, number>;
  /** In the order of the document. */
  readonly sections: readonly Section[];
  readonly checklists: Checklists;
  readonly "first-pid"?: ParagraphId;

  // The rest is there for the main order only.
  /** Index of the last page; pages count from 0. */
  readonly pages?: number;
  readonly "page-lock"?: PageLock;
  readonly "total-lines"?: number;
  readonly "word-count"?: number;
  readonly "char-count"?: number;
  readonly "temp-numbers?"?: boolean;
  /** The paragraphs from each scene heading or heading up to the next; those before the first are under null. */
  readonly outline: Dict<ParagraphId | null, readonly ParagraphId[]>;
  readonly "outline-order": readonly ParagraphId[];
  readonly "beat-order": readonly ParagraphId[];
  readonly "footnote-order": readonly ParagraphId[];
  /** By name in lower case. Their pages: `characterPages`. */
  readonly characters: Dict<string, CharacterReport>;
  readonly locations: Dict<string, { readonly "scene-ids": ValueSet<ParagraphId> }>;
  readonly parts: PartsIndex;
  /** For members of the sets above that stand in several sections: in how many besides one. */
  readonly repeats: Dict<readonly [field: string, key: string, member: string], number>;
  /** Page and heading number of an item: `navigationItem`. */
  readonly "nav-items": Dict<ParagraphId, StoredNavigationItem>;
  readonly "nav-items-order": readonly ParagraphId[];
  /** The revision that colours the last page, which no break has closed yet. */
  readonly "last-page-revision"?: CollatedRevision | null;
  /** What the first page is numbered by when pages are locked. */
  readonly "first-page-lock"?: NumberRecord | null;
  /** How new scenes are numbered: prefix and least digits. */
  readonly "scene-numbers"?: { readonly prefix?: string | null; readonly "min-digits"?: number | null };
};

type Checklists = { readonly total: number; readonly done: number };
type PageLock = { readonly locked: number; readonly unlocked: number };

export type CharacterReport = {
  /** How many cues. */
  readonly lines: number;
  readonly "scene-ids": ValueSet<ParagraphId>;
};

export type PartsIndex = {
  readonly [part: string]: ValueSet<string> | Dict<string, ValueSet<string>> | undefined;
  readonly "scene/location"?: ValueSet<string>;
  readonly "scene/time-of-day"?: ValueSet<string>;
  readonly "character/name"?: ValueSet<string>;
  /** By location. */
  readonly "scene/sub-location"?: Dict<string, ValueSet<string>>;
};

/** True for marks of no named revision, else the entry of a revision. */
export type CollatedRevision = true | Revision;

export type SectionId = number;

export type ParagraphAnalysis = {
  readonly section?: SectionId;
  /** Counted from the section's first page. */
  readonly page?: number;
  readonly "page-entries"?: readonly StoredPageEntry[];
  readonly "num-lines-remaining"?: number;
  readonly "scene-id"?: ParagraphId;
  /** Scene headings: counted from the section's first scene, beginning with 1. */
  readonly "scene-index"?: number;
  readonly "scene-preview"?: string;
  /** The speaker in force after the paragraph. */
  readonly "character-name"?: string;
  /** The same speaker goes on in the same scene. */
  readonly "contd?"?: boolean;
  readonly parts?: ParagraphParts;
  readonly "list-order"?: number;
  readonly "part-of-beat-id"?: ParagraphId;
  readonly "part-of-nav-item-id"?: ParagraphId;
  /** Footnotes: where they are referred to. */
  readonly "parent-pids"?: readonly ParagraphId[];
  readonly "first-p?"?: boolean;
  readonly "word-count"?: number;
  readonly "char-count"?: number;
};

/** Pages count from the section's first; labels that only repeat the page's index are left out. */
export type StoredPageEntry = Omit<PageEntry, "page*" | "prev-page*"> & {
  readonly "page*"?: NumberRecord;
  readonly "prev-page*"?: NumberRecord;
  /** The scene whose temporary number is in force. */
  readonly "current-scene-id"?: ParagraphId;
};

export type NavigationKind = ":combo" | ":heading" | ":scene" | ":inner-beat" | ":beat";

/** A page counted from the first page of a section. */
export type PagePlace = readonly [section: SectionId, page: number];

export type NavigationHead = {
  readonly id: ParagraphId;
  /** Nothing for a numbered paragraph that is neither heading nor linked to a beat. */
  readonly kind?: NavigationKind;
  readonly "root?"?: ParagraphId | false;
  readonly "beat-id"?: ParagraphId;
  readonly "paragraph-id": ParagraphId;
  readonly "scene-number"?: NumberRecord;
  /** The first number counts from the section's first heading unless numbering was restarted in the section. */
  readonly "heading-path"?: readonly number[];
  readonly "heading-restarted?"?: boolean;
  readonly "heading-level"?: number;
  readonly page: PagePlace;
};

export type NavigationContent = {
  readonly "paragraph-ids": readonly ParagraphId[];
  readonly "line-count": number;
  readonly "child-ids": readonly ParagraphId[];
  readonly "breaks-to"?: PagePlace;
};

export type StoredNavigationItem = NavigationHead & NavigationContent;

/** What a section adds to a navigation item, which may have begun in an earlier one. */
export type NavigationPart = NavigationContent & {
  /** The item begins here. */
  readonly head?: NavigationHead;
  /** The item is a copy of what the other one held before this section, with `head` laid over it. */
  readonly "copy-of"?: ParagraphId;
  readonly kind?: NavigationKind;
};

export type Entries<Key, Value> = readonly (readonly [key: Key, value: Value])[];

type SectionCharacter = {
  readonly lines: number;
  readonly "scene-ids": readonly ParagraphId[];
  readonly pages: readonly number[];
};

/** Summary of a run of paragraphs. Everything in it counts from its own beginning. */
export type Section = {
  readonly id: SectionId;
  /** How many page breaks lie in it. */
  readonly pages: number;
  readonly scenes: number;
  /** The first number of the last heading's path. */
  readonly headings: number;
  readonly "headings-restarted?": boolean;
  readonly lines: number;
  readonly words: number;
  readonly chars: number;
  readonly checklists: Checklists;
  readonly "page-lock": PageLock;
  /** For each page that begins here, the paragraph that breaks onto it. */
  readonly "page-starts": readonly ParagraphId[];
  /** The revisions that colour the pages which end here. */
  readonly "page-revisions": Entries<number, CollatedRevision>;
  readonly kinds: Entries<Keyword, readonly ParagraphId[]>;
  readonly outline: Entries<ParagraphId | null, readonly ParagraphId[]>;
  readonly "outline-order": readonly ParagraphId[];
  readonly "beat-order": readonly ParagraphId[];
  readonly footnotes: Entries<ParagraphId, readonly ParagraphId[]>;
  readonly characters: Entries<string, SectionCharacter>;
  readonly locations: Entries<string, readonly ParagraphId[]>;
  readonly parts: Entries<string, readonly string[]>;
  readonly "sub-locations": Entries<string, readonly string[]>;
  readonly "nav-items": Entries<ParagraphId, NavigationPart>;
  /** An id with a second one stands right after that one. */
  readonly "nav-order": readonly (readonly [id: ParagraphId, after?: ParagraphId])[];
  /** Scenes and numbered paragraphs with their locked numbers. */
  readonly numbers: Entries<ParagraphId, NumberRecord | null>;
};

/** What has changed since the analysis that the run was given. `mergeAnalysis` lays it over that one. */
export type AnalysisDelta = {
  /** Null stands for a paragraph that is gone, and inside a record for a field that is. */
  readonly paragraphs?: Dict<ParagraphId, ParagraphChanges | null>;
  readonly lines?: Dict<ParagraphId, readonly string[] | null>;
  readonly "edited-lines"?: Dict<ParagraphId, readonly boolean[] | null>;
  readonly heights?: Dict<ParagraphId, number | null>;
  /** New sections whole, others with the fields that differ. */
  readonly sections?: Dict<SectionId, Partial<Section>>;
  readonly "section-order"?: readonly SectionId[];
  readonly "first-pid"?: ParagraphId | null;
  readonly "temp-numbers?"?: boolean;
  readonly "first-page-lock"?: NumberRecord | null;
  readonly "last-page-revision"?: CollatedRevision | null;
  readonly "scene-numbers"?: Analysis["scene-numbers"] | null;
};

export type ParagraphChanges = {
  readonly [Key in keyof ParagraphAnalysis]?: ParagraphAnalysis[Key] | null;
};
