import type { Dict, Id, ValueSet } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";

export type TagId = Id<"production-tag">;
export type TagKind = ":tag/cast" | ":tag/set" | ":tag/crew" | ":tag/extra" | ":tag/stunt" | ":tag/fx";
export type BreakdownStatus = ":none" | ":tagged" | ":done";

/** A category of the breakdown. It belongs to a project, and all its scripts share it. */
export type ProductionTag = {
  readonly id: TagId;
  readonly label?: string;
  /** A colour of the palette. */
  readonly color?: `:${string}`;
  readonly kind?: TagKind;
  readonly "created-at"?: Date;
  readonly shortcut?: { readonly key?: string | null } | null;
  readonly "disabled?"?: boolean;
  readonly "hidden?"?: boolean;
};

/** What a project's info holds under `production`. */
export type ProjectProduction = {
  readonly tags?: Dict<TagId, ProductionTag>;
  /** May name tags that are gone. */
  readonly "tag-order"?: readonly TagId[];
  readonly "tags-created?"?: boolean;
};

export type MarkEntry = { readonly "paragraph-id": ParagraphId; readonly "original-text"?: string };

declare module "@model/document/paragraph" {
  interface Production {
    readonly taggings?: readonly ParagraphId[];
    readonly "shot-lists"?: readonly ParagraphId[];
  }
  interface Paragraph {
    readonly "shot-order"?: readonly ParagraphId[];
    readonly "breakdown-status"?: BreakdownStatus | null;
  }
}

/** A paragraph with the fields of its kind, where other kinds use the same names for other things. */
type ParagraphWith<Fields> = Omit<Paragraph, keyof Fields> & Fields;

/** An element of the breakdown: a role, a set, a prop. Its `content` is its title. */
export type Tagging = ParagraphWith<{
  readonly "tag-id"?: TagId;
  /** Only a note of where it was marked; the marks in the text are the truth. */
  readonly marks?: readonly MarkEntry[] | null;
  /** The scenes that it applies to as a whole. */
  readonly "scene-ids"?: ValueSet<ParagraphId> | null;
  /** What headings and cues call it, whatever its title and category are by now. */
  readonly "script-names"?: ValueSet<string> | null;
  readonly description?: RichText;
  readonly images?: Dict<string, true | { readonly "enabled?"?: boolean } | null> | null;
}>;

export type SceneHeading = ParagraphWith<{
  readonly "script-day"?: string | null;
  readonly synopsis?: string | null;
}>;

export type ShotImage = {
  readonly "image-id": string;
  readonly "script-id": string;
  readonly "dims-px"?: readonly [width: number, height: number];
};

/** Its `content` holds the notes. */
export type Shot = ParagraphWith<{
  readonly movement?: RichText;
  readonly equipment?: RichText;
  readonly "scene-id"?: ParagraphId | null;
  readonly "paragraph-ids"?: readonly ParagraphId[];
  readonly "shot-list-id"?: ParagraphId;
  /** Taggings of the cast; in a schedule, resources. */
  readonly subjects?: ValueSet<ParagraphId> | null;
  readonly "shot-type"?: string | null;
  readonly angle?: string | null;
  readonly images?: readonly ShotImage[] | null;
  readonly "main-image-id"?: string | null;
  readonly published?: PublishedShot | null;
}>;

/** What a script said of a shot, by the id that it has there, when a schedule last got a copy. */
export type PublishedShot = Pick<Shot, "id"> & Partial<Omit<Shot, "published">>;

/** In a schedule each sheet has its own. */
export type ShotList = ParagraphWith<{
  readonly "sheet-id"?: ParagraphId | null;
  readonly "scene-id"?: ParagraphId | null;
}>;

export const taggingsOrder = [":document", ":production", ":taggings"] as const satisfies OrderPath;
export const shotListsOrder = [":document", ":production", ":shot-lists"] as const satisfies OrderPath;
export const shotOrder = (listId: ParagraphId): OrderPath => [
  ":document",
  ":paragraphs",
  listId,
  ":shot-order",
];
