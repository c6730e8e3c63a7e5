import { type Dict, values } from "@model/data";

export type NoteCategory = {
  readonly id: string;
  readonly name?: string;
  readonly icon?: `:${string}`;
  readonly "created-at"?: Date;
};

/**
 * The oldest first. Safe: the service checks their shape. Of a deleted one the window keeps null, and a late rename leaves
 * a record without an id.
 */
export const sortedCategories = (
  ...stored: readonly (Dict<string, unknown> | undefined)[]
): readonly NoteCategory[] =>
  (stored.flatMap((each) => [...values(each)]) as readonly (NoteCategory | null)[])
    .flatMap((category) => (category?.id ? [category] : []))
    .sort((a, b) => (a["created-at"]?.getTime() ?? 0) - (b["created-at"]?.getTime() ?? 0));
