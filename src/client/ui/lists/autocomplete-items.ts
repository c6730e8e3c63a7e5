import type { Text } from "@client/core/views/translation";
import { setIn } from "@model/data";
import { fold } from "./fuzzy";
import { asPath, type FieldPath, textAt } from "./fuzzy-searches";

/** The offer to make an item out of what is typed. */
type NewItem = { readonly "create-new": true; readonly id: ":create-new" };

type Options = {
  readonly text: Text;
  readonly path?: FieldPath | undefined;
  readonly "create-new?"?: boolean | undefined;
  readonly "create-noun"?: string | undefined;
};

/** The items whose text holds the query, and last an offer to create one when none is called exactly that. */
export function filterAutocompleteItems<Item extends object>(
  items: readonly Item[],
  query: string,
  { text, path = [":title", ":t"], "create-new?": offersNew, "create-noun": noun = "" }: Options,
): readonly (Item | NewItem)[] {
  const textOf = (item: Item) => textAt(item, path) ?? "";
  const found = items.filter((item) => fold(textOf(item)).includes(fold(query)));
  if (!offersNew || query === "" || found.some((item) => textOf(item) === query)) return found;
  const offer: NewItem = { "create-new": true, id: ":create-new" };
  const name = text("board/create-noun", "Create %1 '%2'", [noun, query]);
  return [...found, setIn(offer, asPath(path), name) as NewItem];
}
