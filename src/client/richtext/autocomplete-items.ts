import { getIn, type Path, setIn } from "@model/data";

export type NewItem = { readonly "create-new": true; readonly id: ":create-new" };

type Options = { readonly path?: Path; readonly "create-new?"?: boolean; readonly "create-noun"?: string };

/** The items whose text holds the query, and last an offer to create one when none is called exactly that. */
export function filterAutocompleteItems<Item extends object>(
  items: readonly Item[],
  typed: string | null | undefined,
  { path = [":title", ":t"], "create-new?": offersNew, "create-noun": noun = "" }: Options = {},
): readonly (Item | NewItem)[] {
  const query = typed ?? "";
  const textOf = (item: Item) => String(getIn(item, path) ?? "");
  const found = items.filter((item) => textOf(item).toLowerCase().includes(query.toLowerCase()));
  if (!offersNew || query === "" || found.some((item) => textOf(item) === query)) return found;
  const offer: NewItem = { "create-new": true, id: ":create-new" };
  return [...found, setIn(offer, path, `Create ${noun} '${query}'`) as NewItem];
}
