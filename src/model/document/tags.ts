import { nameKey } from "./letter-case";
import type { RichText } from "./rich-text";

type Named = { readonly content?: RichText | null };

/** The form in which names of tags, elements and resources are compared. */
export function normaliseTagName(name: string): string;
export function normaliseTagName(name: string | null | undefined): string | undefined;
export function normaliseTagName(name: string | null | undefined): string | undefined {
  return name === null || name === undefined ? undefined : nameKey(name.trim());
}

export function findTagByName<T extends Named>(
  tags: readonly T[],
  name: string | null | undefined,
): T | undefined {
  const wanted = normaliseTagName(name);
  return wanted ? tags.find((tag) => normaliseTagName(tag.content?.t) === wanted) : undefined;
}

export const tagIdAndName = <TagId>(
  tag: Named & { readonly "tag-id": TagId },
): readonly [id: TagId, name: string | undefined] => [tag["tag-id"], normaliseTagName(tag.content?.t)];
