import type { App } from "@client/core/views/view";
import type { Paragraph } from "@model/document/paragraph";
import { startsAct } from "@model/outline/cards";
import type { BoardColumn } from "@model/outline/season";

type Kind = {
  readonly "season?": boolean;
  /** The column is a block of a document, and its first beat the title. */
  readonly "block?": boolean;
};

/** What stands in place of a name that nobody has given. */
export function columnPlaceholder(
  text: App["text"],
  { episode }: BoardColumn,
  head: Paragraph | undefined,
  kind: Kind,
): string {
  if (kind["block?"]) return text("board/untitled-column", "Untitled column");
  if (episode) return text("untitled", "Untitled");
  if (kind["season?"]) return text("board/first-episode", "First episode");
  return startsAct(head)
    ? text("board/new-act-placeholder", "New act")
    : text("board/first-act-placeholder", "First act");
}

export const columnName = (
  text: App["text"],
  column: BoardColumn,
  head: Paragraph | undefined,
  kind: Kind,
): string =>
  (kind["block?"] ? head?.title?.t : (column.episode?.title ?? head?.["act-name"])) ||
  columnPlaceholder(text, column, head, kind);
