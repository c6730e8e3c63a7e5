/** The articles of the help centre in their order. Each is a Markdown file of the service. */
export const helpArticles = [
  "first-steps",
  "keys",
  "display",
  "stash",
  "focus",
  "outline",
  "page",
  "notes",
  "projects",
  "sharing",
  "teams",
  "comments",
  "copies",
  "snapshots",
  "files",
  "offline",
  "assistant",
  "production",
] as const;

export type HelpArticle = (typeof helpArticles)[number];

/**
 * Where the service has the list of articles or one of them, for `:open-link` as its `backend-path`. A heading is
 * named as its address has it: "Element kinds" is "element-kinds".
 */
export const helpPath = (article?: HelpArticle, heading?: string): string =>
  `/help${article ? `/${article}` : ""}${heading ? `#${heading}` : ""}`;
