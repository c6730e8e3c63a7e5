/*
 * Narrows the offered skills by a search text and a category, both kept as interface settings. One
 * handler reads the two settings, works out the matching skills and stores them under a fixed
 * state path, which the query serves; the other empties that path and resets both settings. What
 * is stored is a snapshot, so the filter event has to be dispatched again after either setting
 * changes.
 */
import { event, handle } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import type { Translation } from "@client/core/views/translation";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { lessonText } from "../tours/skill";
import { type Category, type OfferedSkill, offeredSkills } from "../tours/skills";

declare module "@client/core/loop/events" {
  interface Events {
    /** Narrows the list to the search text and the category that are chosen. */
    ":sidebar.skills/filter": null;
    ":sidebar.skills/un-filter": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":skills/filter": () => SkillFilter | null | undefined;
  }
}

export type SkillFilter = {
  readonly "active?": boolean;
  readonly items: readonly OfferedSkill[];
  readonly category: Category | null;
};

export const searchText = ":sidebar.skills/search";
export const chosenCategory = ":sidebar.skills/category";

const filterPath = [":ui", ":skills", ":sidebar", ":filter"] as const;

query(":skills/filter", () => filterPath);

/**
 * Gives the search the label, the subtitle and each comma-separated term as texts of their own, so
 * terms of "a,b" add two. Missing or empty ones pass through without reaching lessonText.
 */
const wordsIn =
  (text: Translation["text"]) =>
  ({ label, subtitle, "search-terms": terms }: OfferedSkill): readonly (string | undefined)[] =>
    [label, subtitle, ...(terms?.split(",") ?? [])].map((words) => words && lessonText(text, words));

handle(":sidebar.skills/filter", ({ state, text }) => {
  const searched = String(uiSetting(state, searchText) ?? "").trim();
  // Safe: only the chips of the Skill Center write there.
  const category = (uiSetting(state, chosenCategory) ?? null) as Category | null;
  const inCategory = offeredSkills(state).filter((skill) => !category || skill.category === category);
  const found = searched
    ? new Set(fuzzySearch(searched, inCategory, wordsIn(text)).map(({ item }) => item))
    : undefined;
  const filter: SkillFilter = {
    "active?": true,
    // In the order of the list, so that the groups stay where they are.
    items: found ? inCategory.filter((skill) => found.has(skill)) : inCategory,
    category,
  };
  // With neither text nor category null is stored, so a reader can tell "not filtered" from a
  // search without matches, which stores a filter with empty items.
  return { "apply-ops": [setAt(filterPath, searched || category ? filter : null)] };
});

handle(":sidebar.skills/un-filter", () => ({
  "apply-ops": [setAt(filterPath, null)],
  dispatch: [event(":ui/reset-values", { settings: [searchText, chosenCategory], "inputs?": true })],
}));
