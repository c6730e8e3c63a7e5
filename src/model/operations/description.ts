import { equal, type Keyword, keys, nameOf } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import type { DocumentOperation } from "./types";

const nouns: readonly (readonly [path: OrderPath, noun: string])[] = [
  [[":document", ":notes"], "note"],
  [[":document", ":outline", ":beats"], "beat"],
  [[":document", ":outline", ":plots"], "storyline"],
  [[":document", ":outline", ":characters"], "character"],
  [[":document", ":outline", ":locations"], "location"],
];

const opPathNoun = (path: OrderPath | null | undefined): string =>
  nouns.find(([known]) => equal(known, path))?.[1] ?? "paragraph";

const counted = (path: OrderPath | undefined, count: number): string =>
  `${opPathNoun(path)}${count > 1 ? "s" : ""}`;

/** What the operation did, for lists of changes. */
export function description([kind, params]: DocumentOperation): string {
  switch (kind) {
    case ":insert-paragraphs-after":
      return `${params["paste?"] ? "Pasted" : "Inserted"} ${counted(params.path, params.paragraphs.length)}`;
    case ":remove-paragraphs-after":
      return `Removed ${counted(params.path, params.paragraphs.length)}`;
    case ":paragraphs/move":
      return `Moved ${counted(params["from-path"], params["paragraph-ids"].length)}`;
    case ":set-fields": {
      if (!params["paragraph-id"]) return "Edited document";
      const fields: readonly Field[] = [...keys(params.to), ...(params.unset ?? [])];
      const names = (field: Keyword) => fields.includes(field);
      if (names(":kind")) return "Edited formatting";
      return names(":act-name") ? "Edited act title" : "Edited paragraph";
    }
    case ":change-content":
      return params.field === ":title" ? "Edited title" : "Edited paragraph";
    case ":split":
      return "Inserted linebreak";
    case ":merge":
      return "Removed linebreak";
    default:
      return nameOf(kind);
  }
}

/** Each kind of change once: beside "Removed paragraphs" nobody needs "Removed paragraph". */
export function descriptions(operations: readonly DocumentOperation[]): readonly string[] {
  const found = new Set(operations.map(description));
  return [...found].filter((words) => !found.has(`${words}s`));
}
