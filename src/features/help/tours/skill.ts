// What a skill is made of, and short forms to write one down.
import type { AppEvent, EventId } from "@client/core/loop/events";
import { event } from "@client/core/loop/events";
import type { Translation } from "@client/core/views/translation";
import type { IconId } from "@client/ui/icons/Icon";
import type { KeyChord } from "@client/ui/inputs/key-chord";
import type { CursorGuide } from "@client/ui/interface-state";
import type { Keyword } from "@model/data";
import type { HelpArticle } from "@model/help/articles";

export type CardItem =
  /** A sentence or two. A screen or a key has its name in `*`, which makes italics. */
  | readonly [":info", string]
  /** That of the control which the card asks for. */
  | readonly [":icon", IconId]
  | readonly [":type", string]
  | readonly [":cta", { readonly label: string; readonly event: AppEvent }]
  | readonly [":shortcut", KeyChord];

export type Card = {
  readonly "card-items": readonly CardItem[];
  /** What ends the card once it has been handled. Without one a button of the card does. */
  readonly event?: AppEvent;
  /** "Skip Step" leaves the event out, since it would change what the writer has chosen. */
  readonly "skip-only-advances?"?: boolean;
  readonly cursor?: CursorGuide;
  /** They bring the window into the state that the card expects. */
  readonly "prep-events"?: readonly AppEvent[];
};

type Common = {
  readonly id: Keyword;
  readonly label: string;
  readonly subtitle?: string;
  /** In seconds. */
  readonly time?: number;
  readonly "search-terms"?: string;
  /** Handling one of these is proof enough, with or without a tour. */
  readonly "completed-by"?: readonly EventId[];
  /** Skills that are acquired before this one is offered. */
  readonly prerequisites?: readonly Keyword[];
};

export type Tour = Common & {
  readonly clicks?: number;
  readonly intro?: Card;
  readonly steps: readonly Card[];
};

type VideoSkill = Common & {
  readonly video: { readonly id: string; readonly title: string };
  /** What is read in place of the video where the service has none. */
  readonly article: readonly [name: HelpArticle, heading?: string];
  /** Its description stands open until it is acquired. */
  readonly "expanded?"?: boolean;
};

export type Skill = Tour | VideoSkill;

export const isVideo = (skill: Skill): skill is VideoSkill => "video" in skill;

export type SkillGroup = {
  readonly label: string;
  readonly icon: IconId;
  readonly color: "violet" | "orange" | "teal" | "yellow" | "pink" | "blue" | "green";
  readonly skills: readonly Skill[];
};

export const info = (line: string): CardItem => [":info", line];
export const icon = (id: IconId): CardItem => [":icon", id];

/** A button that leads to the next card. */
export const onward = (label: string): CardItem => [
  ":cta",
  { label, event: event(":skills/next-step", { "force?": true }) },
];

/** Points at an element; `dir` says on which side of its middle the pointer lies. */
export const at = (
  id: string,
  ...dir: readonly (":top" | ":bottom" | ":left" | ":right")[]
): CursorGuide => ({
  "element-id": id,
  ...(dir.length > 0 && { dir }),
});

export const look = (id: string): CursorGuide => ({ "element-id": id, kind: ":eye" });

/** What the lessons say, in the writer's language. A text is its own key. */
export const lessonText = (text: Translation["text"], english: string): string =>
  text(`lessons/${english}`, english);
