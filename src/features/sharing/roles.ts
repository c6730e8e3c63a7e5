import type { App } from "@client/core/views/view";
import type { Level, Role } from "@model/sharing/roles";

type Text = App["text"];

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
    default:
      return "?";
  }
}

export function roleDescription(text: Text, role: Role): string | undefined {
  if (role === "owner") return text("roles/owner-description", "Owns the script");
  return role === "admin" ? text("roles/admin-description", "Can edit and invite collaborators") : undefined;
}

export function shareTargetLabel(text: Text, level: Level): string {
  if (level["project-id"]) return text("share/project", "Project");
  return level["script-id"] ? text("share/script", "Script") : text("share/draft", "Draft");
}

/** For the question whether somebody loses their access: their unpublished copies are seen by nobody else. */
export const unmergedInfo = (text: Text, copies: number) =>
  copies > 0 && {
    info: text(
      "share/unmerged",
      "Branch copies with work that is not merged: %1. Only the owner of the script can open them afterwards.",
      [copies],
    ),
    "info-kind": ":warn" as const,
  };
