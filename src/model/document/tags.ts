import type { RichText } from "./rich-text";

type Tag = { readonly "tag-id": string; readonly content?: RichText };

/** The form in which names of tags are compared. */
export const normaliseTagName = (name: string | null | undefined): string | undefined =>
  name?.trim().toLowerCase();

export function findTagByName<T extends Tag>(
  tags: readonly T[],
  name: string | null | undefined,
): T | undefined {
  const wanted = normaliseTagName(name);
  return wanted === undefined ? undefined : tags.find((tag) => normaliseTagName(tag.content?.t) === wanted);
}

export const tagIdAndName = (tag: Tag): readonly [id: string, name: string | undefined] => [
  tag["tag-id"],
  normaliseTagName(tag.content?.t),
];
