// What a schedule draft stores. Durations and times of day are minutes, lengths are lines of the script.
import type { Dict, Keyword, ValueSet } from "@model/data";
import type { NumberRecord } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import type { SceneParts } from "@model/document/screenplay/scene-heading";
import type { SlugColors } from "./views/slug-colors";

/** A day of the calendar as "2027-03-15": it sorts, and serves as a key. See `dates.ts`. */
export type IsoDate = string;

/** Both ends are included. */
export type DateRange = { readonly from: IsoDate; readonly to: IsoDate };

/** Undoing leaves null where a field was missing, so every field may hold it. */
type Fields<Of> = { readonly [Key in keyof Of]?: Of[Key] | null };

type Item<Kind extends string, Of> = {
  readonly id: ParagraphId;
  readonly kind: `:schedule/${Kind}`;
} & Fields<Of>;

type Ids = readonly ParagraphId[];

export type ScheduleSettings = Fields<{
  /** 1 is Monday. */
  "working-days": ValueSet<number>;
  "day-offs": ValueSet<IsoDate>;
  "base-minutes-per-page": number;
  "shooting-date": IsoDate;
  "day-length": number;
  "day-start": number;
}>;

export type SettingKey = `:${keyof ScheduleSettings}`;

/** For each script, one of its published versions. */
export type ScriptEntries = Dict<string, ParagraphId>;

export type ViewFilter = Fields<{
  id: string;
  "filter-kind": Keyword;
  op: Keyword;
  column: Keyword;
  value: unknown;
  "tag-ids": ValueSet<string>;
  "tag-id": string;
  "resource-ids": ValueSet<ParagraphId>;
}>;

export type ViewSettings = Fields<{
  "col-order": readonly Keyword[];
  "active-cols": ValueSet<Keyword>;
  "pinned-cols": ValueSet<Keyword>;
  "col-specs": Dict<Keyword, { readonly width?: number }>;
  filter: Fields<{ order: readonly string[]; filters: Dict<string, ViewFilter>; connector: ":and" | ":or" }>;
  "slug-colors": SlugColors;
  "hide-setup-travel-banners?": boolean;
  "show-set-location?": boolean;
}>;

export type SavedView = Item<
  "board-view" | "sheet-view" | "resource-view",
  { content: RichText; "view-kind": ":board" | ":dood" | ":calendar" }
> &
  ViewSettings;

/** One version of the schedule. */
export type Board = Item<
  "board",
  {
    label: RichText;
    "main?": boolean;
    "upgraded?": boolean;
    /** The board that an upgrade put in this one's place. */
    "upgraded-to": ParagraphId;
    "created-at": Date;
    settings: ScheduleSettings;
    "script-entries": ScriptEntries;
    /** Each day, followed by its strips and banners. What stands before the first day belongs to none. */
    "board-order": Ids;
    "inbox-order": Ids;
    "board-views": Ids;
    "dood-views": Ids;
    "calendar-views": Ids;
    "default-views": Fields<{ board: ViewSettings; dood: ViewSettings; calendar: ViewSettings }>;
    "view-order": readonly unknown[];
  }
>;

type Links = {
  "linked-resource-ids": ValueSet<ParagraphId>;
  "unassigned-resource-ids": ValueSet<ParagraphId>;
};

export type Weather = Fields<{
  high: number | string;
  low: number | string;
  conditions: string;
  "conditions-icon": string;
  sunrise: number;
  sunset: number;
  "fetched-at": Date;
  /** The date of the day for which it was fetched. Read it with `dayWeather`. */
  date: IsoDate;
}>;

/** What a cast member is told for one day, as typed. */
export type CastCall = Fields<Record<"call-at" | "pickup-at" | "hmw-at" | "blk-rhs-at" | "remarks", string>>;

export type KeyContact = Fields<{ name: string; role: string; phone: string }>;
export type DayNotice = Fields<{ title: string; message: string; icon: string }>;

export type Day = Item<
  "day",
  Links & {
    "board-id": ParagraphId;
    label: RichText;
    content: RichText;
    length: number;
    start: number;
    "crew-call": number;
    shots: number;
    note: string;
    "call-sheet-template-id": string;
    weather: Weather;
    "department-notes": Dict<string, string>;
    /** By the id of the resource. Where one says nothing, what stands on the resource counts for all days. */
    "cast-calls": Dict<ParagraphId, CastCall>;
    "key-contacts": readonly KeyContact[];
    notice: DayNotice;
    "day-setting": unknown;
  }
>;

/** What a scheduler types. A strip's value hides that of its sheet. */
type Typed = Links & {
  "override-set-resource-id": ParagraphId;
  "page-lines": number;
  "setup-time": number;
  "shoot-duration": number;
  "screen-time": number;
  shots: number;
  time: string;
  ie: string;
  "script-day": string;
  "scene-synopsis": string;
  notes: RichText;
};

type Manual = { "manually-created?": boolean; "created-by": string; "origin-board-id": ParagraphId };

export type Strip = Item<
  "strip",
  Typed &
    Manual & {
      "sheet-id": ParagraphId;
      "board-id": ParagraphId;
      "split-from": ParagraphId;
      "omitted?": boolean;
      "group-id": ParagraphId;
      tags: unknown;
      "strip-number": string;
    }
>;

export type Banner = Item<"banner", { "board-id": ParagraphId; content: RichText; "shoot-duration": number }>;

export type ComplexityFactor = "ext" | "night" | "cast" | "extra" | "fx" | "stunt";

/** The length in pages, and what each circumstance adds to the time that a page takes. */
export type ComplexityScore = Fields<Record<"pages" | ComplexityFactor, number>>;

/** One scene of one published version, or a scene made by hand. */
export type Sheet = Item<
  "sheet",
  Typed &
    Manual & {
      "scene-id": ParagraphId;
      "entry-id": ParagraphId;
      "script-id": string;
      "snapshot-id": string;
      "previous-sheet-id": ParagraphId;
      "scene-number": NumberRecord;
      "scene-heading": string;
      synopsis: string;
      /** What the breakdown said; a `script-day` that differs from it was typed. */
      "published-script-day": string;
      /** The shots that the script had for the scene. */
      "published-shots": readonly ParagraphId[];
      "scene-parts": Partial<SceneParts>;
      "scene-line-count": number;
      "complexity-score": ComplexityScore;
      "episode-number": number;
      "shot-list": Ids;
    }
>;

/** A published version of a script. */
export type Entry = Item<
  "snapshot",
  {
    description: string;
    "pushed-at": Date;
    sheets: Ids;
    "script-id": string;
    /** For whoever was given the schedule alone. */
    "script-title": string;
    "draft-id": string;
    "snapshot-id": string;
    /** The change of the draft that was published. */
    "change-id": number;
  }
>;

export type AvailabilityStatus = ":unknown" | ":tentative" | ":confirmed";

export type AddressInfo = Fields<{
  "place-id": string;
  text: string;
  latitude: number;
  longitude: number;
  /** Minutes east of UTC on the day the place was picked. */
  "tz-offset": number;
}>;

/** What the breakdown of one published version says of a resource. */
export type ResourceBreakdown = {
  readonly "scene-ids": ValueSet<ParagraphId>;
  readonly "tagging-ids"?: readonly ParagraphId[];
  /** Its name in that version. */
  readonly title?: string;
  /** The category of its element in that version. A scheduler may have given it another one. */
  readonly "tag-id"?: string;
};

export type Resource = Item<
  "resource",
  {
    content: RichText;
    "tag-id": string;
    "tag-kind": Keyword;
    "int-id": number;
    "unique-id": readonly [tagId: string, lowerCaseName: string];
    "availability-status": AvailabilityStatus;
    /** Without any the resource is always available. */
    "available-dates": readonly DateRange[];
    "held-days": ValueSet<IsoDate>;
    /** By the id of the entry. */
    snapshots: Dict<ParagraphId, ResourceBreakdown>;
    "linked-resources": ValueSet<ParagraphId>;
    /** The resources that it has taken the place of. Whoever still names one of them means this one. */
    "merged-ids": ValueSet<ParagraphId>;
    /** On the set that is reached, by the set that is left. */
    "moving-time": Dict<ParagraphId, number | null>;
    "address-info": AddressInfo;
    address: string;
    "contact-id": string;
    role: string;
    department: string;
    "call-at": RichText;
    "pickup-at": RichText;
    "hmw-at": RichText;
    "blk-rhs-at": RichText;
    remarks: RichText;
    quantity: number;
    description: RichText;
    images: Dict<string, boolean | { readonly "enabled?"?: boolean; readonly "script-id"?: string } | null>;
  }
>;

export type Group = Item<"group", { content: RichText; color: Keyword }>;

/** What stands in a board's order. */
export type Row = Day | Strip | Banner;

export type ScheduleItem = Board | Row | Sheet | Entry | Resource | Group | SavedView;

export type ScheduleLists = {
  readonly boards?: Ids;
  readonly resources?: Ids;
  readonly groups?: Ids;
  readonly "user-sheets"?: Ids;
  readonly "sheet-views"?: Ids;
  readonly "resource-views"?: Ids;
  readonly "default-views"?: Fields<{ sheet: ViewSettings }> | null;
};

export type ScheduleFormat = Fields<{
  settings: ScheduleSettings & Fields<{ "settings-done?": boolean; "day-setting": unknown }>;
  info: { readonly [key: string]: unknown };
  "key-contacts": readonly KeyContact[];
}>;

declare module "@model/document/paragraph" {
  interface Paragraph {
    readonly "board-order"?: Ids;
    readonly "inbox-order"?: Ids;
    readonly "board-views"?: Ids;
    readonly "dood-views"?: Ids;
    readonly "calendar-views"?: Ids;
  }
  interface Document {
    /** Only a schedule has it. */
    readonly schedule?: ScheduleLists;
    /** The published versions of each script, oldest first. The service alone writes them. */
    readonly scripts?: Dict<string, { readonly "entry-order": Ids }>;
  }
}

declare module "@model/document/document-format" {
  interface DocumentFormat {
    readonly schedule?: ScheduleFormat | null;
  }
}
