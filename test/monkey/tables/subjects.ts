// What a table of meetings is made of. A feature adds a row to a subject, or a subject of its own to `meeting.ts`.
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import type { Flavour } from "../../../scripts/flavours.js";
import type { Given } from "../../writer";
import type { Hands, TextField } from "./pair";

/** A draft made for one case, and what in it the case is about. */
export type Scene = {
  readonly lines: readonly Given[];
  readonly ops?: readonly DocumentOperation[];
  /** The line or card to which the place belongs, and where that stands. */
  readonly line: ParagraphId;
  readonly order: OrderPath;
  /** Where the first writer types, between `before` and `behind`. */
  readonly field: TextField & {
    /** Where that isn't the line's own order. */
    readonly order?: OrderPath;
  };
  readonly before: string;
  readonly behind: string;
  /** Brings the place to the screen, where it isn't on the page. */
  readonly show?: (window: Hands) => Promise<unknown>;
  /** Whoever does something to it has to see it, too. */
  readonly "inside?"?: boolean;
};

export type Place = {
  readonly name: string;
  readonly flavour?: Flavour;
  readonly scene: (flavour: Flavour) => Scene;
};

/** What a co-writer does to the very thing in which somebody is writing. */
export type Deed = {
  readonly name: string;
  readonly flavour?: Flavour;
  readonly concerns?: (scene: Scene) => boolean;
  /** What the document needs for it. */
  readonly given?: (scene: Scene) => readonly DocumentOperation[];
  /** The co-writer has to see the text itself, also beside the page. */
  readonly "inside?"?: boolean;
  /** It may well do nothing there. */
  readonly "idle?"?: boolean;
  /** What was written in an empty line belongs to another one then, or to an alternate. */
  readonly "joins?"?: boolean;
  /** Whose letters it deletes and brings back: they are the co-writer's from then on, and an undo leaves them. */
  readonly restores?: "the writer's" | "a third one's";
  readonly act: (hands: Hands, scene: Scene) => Promise<unknown>;
};

/** Places and all that can happen to each of them. */
export type Subject = { readonly places: readonly Place[]; readonly deeds: readonly Deed[] };
