/*
 * Joins the skill groups into one list and decides which of them a window offers. The list is
 * built once on import, each skill marked with its category, and both the lookup by id and the
 * offer read it. Views ask through the query `:skills/offered`, while code that holds a state
 * calls `offeredSkills`; both end in `offeredTo`, so they follow one rule.
 */
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { getIn, type Keyword } from "@model/data";
import type { Skill, SkillGroup } from "./skill";
import { blocks } from "./table/blocks";
import { challenge } from "./table/challenge";
import { collaborationGroup } from "./table/collaboration";
import { drafts } from "./table/drafts";
import { gettingStarted } from "./table/getting-started";
import { notes } from "./table/notes";
import { productivity } from "./table/productivity";

/** By category, in the order of the Skill Center. */
export const skillCategories = {
  ":getting-started": gettingStarted,
  ":productivity": productivity,
  ":blocks": blocks,
  ":notes": notes,
  ":collaboration": collaborationGroup,
  ":drafts": drafts,
  ":kest-month": challenge,
} as const satisfies Readonly<Record<Keyword, SkillGroup>>;

export type Category = keyof typeof skillCategories;
export type OfferedSkill = Skill & { readonly category: Category };

// Safe: the keys are those of the literal above.
const categories = Object.keys(skillCategories) as Category[];

/**
 * The entries are copies with a category added, so they are not the same objects as those in the
 * groups.
 */
const allSkills: readonly OfferedSkill[] = categories.flatMap((category) =>
  skillCategories[category].skills.map((skill) => ({ ...skill, category })),
);

export const skillTable: readonly Skill[] = allSkills;

/**
 * The first match in category order wins; an unknown id gives undefined.
 */
export const skillById = (id: Keyword): Skill | undefined => skillTable.find((skill) => skill.id === id);

declare module "@client/core/views/queries" {
  interface Queries {
    ":current-draft/kest-month?": () => boolean | undefined;
    /** What the window teaches: documents have their own skills, a draft of the challenge those of its story. */
    ":skills/offered": () => readonly OfferedSkill[];
  }
}

/**
 * Shared by the query and by `offeredSkills`, so that both read the same flag.
 */
const challengeFlag = [":edit", ":draft", ":info", ":kest-month?"] as const;

/**
 * Each flag opens its own part: with both set all skills are offered, with neither none.
 */
const offeredTo = (isDocument: boolean, isChallenge: boolean): readonly OfferedSkill[] =>
  allSkills.filter(({ category }) => (category === ":kest-month" ? isChallenge : isDocument));

query(":current-draft/kest-month?", () => challengeFlag);
query(":skills/offered", () => ({
  inputs: [question(":plumetta?"), question(":current-draft/kest-month?")],
  // The parameters follow the order of `inputs`. A draft without the flag counts as no challenge.
  derive: (isDocument: boolean, isChallenge?: boolean) => offeredTo(isDocument, Boolean(isChallenge)),
}));

export const offeredSkills = (state: State): readonly OfferedSkill[] =>
  offeredTo(isDocumentFlavour(state), Boolean(getIn(state, challengeFlag)));
