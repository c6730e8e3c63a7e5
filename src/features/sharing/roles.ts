/*
 * Puts roles, share targets and the consequences of leaving into words. The functions read no
 * state: each gets the translating `text` function and plain values, so dialogs and prompts can
 * call them alike.
 */
import type { App } from "@client/core/views/view";
import { compareNames } from "@model/data";
import type { Level, Role } from "@model/sharing/roles";

type Text = App["text"];

/**
 * The roles a picker can offer. "owner" and "comment" are left out, though `roleLabel` has words
 * for both. `satisfies` checks the entries against `Role` and still keeps their literal types.
 */
export const givenRoles = ["admin", "author", "readonly"] as const satisfies readonly Role[];

export function roleLabel(text: Text, role: string | undefined): string {
  switch (role) {
    case "owner":
      return text("roles/owner", "Owner");
    case "admin":
      return text("roles/admin", "Admin");
    case "author":
      return text("roles/author", "Can edit");
    case "comment":
      return text("roles/comment", "Can comment");
    case "readonly":
      return text("roles/readonly", "Read only");
    // Catches undefined as well as any unfamiliar role, so that a label is never empty.
    default:
      return "?";
  }
}

export function roleDescription(text: Text, role: Role): string | undefined {
  if (role === "owner") return text("roles/owner-description", "Owns the script");
  return role === "admin" ? text("roles/admin-description", "Can edit and invite collaborators") : undefined;
}

/**
 * The widest level is tested first: with both a project id and a script id the target is called a
 * project.
 */
export function shareTargetLabel(text: Text, level: Level): string {
  if (level["project-id"]) return text("share/project", "Project");
  return level["script-id"] ? text("share/script", "Script") : text("share/draft", "Draft");
}

type Leaving = {
  /** Their unpublished copies with work that isn't merged, which nobody else sees. */
  readonly copies: number;
  /** The names of their own scripts in the project. */
  readonly owned: readonly string[];
  /** Of somebody else. */
  readonly name?: string;
};

const MOST_TITLES = 20;

function titleList(titles: readonly string[]): string {
  // With 23 titles the first 20 by name are listed and "… (+3)" follows; with exactly 20, `more`
  // is 0 and nothing is added. Sorting works on a copy, because `sort` would reorder the caller's
  // list.
  const more = titles.length - MOST_TITLES;
  const listed = [...titles].sort(compareNames).slice(0, MOST_TITLES).join(", ");
  return more > 0 ? `${listed}… (+${more})` : listed;
}

/** For the question whether somebody loses their access. */
export function leavingInfo(text: Text, { copies, owned, name }: Leaving) {
  const titles = titleList(owned);
  const losses = [
    copies > 0 &&
      text(
        "share/unmerged",
        "Branch copies with work that is not merged: %1. Only the owner of the script can open them afterwards.",
        [copies],
      ),
    owned.length > 0 &&
      (name === undefined
        ? text(
            "share/stay-owner",
            "You stay the owner of your scripts in this project: %1. Its members keep them, too.",
            [titles],
          )
        : text(
            "share/stays-owner",
            '%1 stays the owner of their scripts in this project, and can read and write there: %2. "Duplicate" gives the project a copy of its own, which they don\'t see.',
            [name, titles],
          )),
  ].filter((point) => point !== false);
  // Only the leaving of somebody else has a name, and it then stands first.
  const points = name ? [name, ...losses] : losses;
  // A single point goes out as a plain string, several as a list, none as undefined. The warning
  // depends on `losses`, so a name alone doesn't cause it.
  return {
    info: points.length > 1 ? points : points[0],
    ...(losses.length > 0 && { "info-kind": ":warn" as const }),
  };
}
