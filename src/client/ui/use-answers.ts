import { type Answer, type QueryArguments, type QueryId, question } from "@client/core/views/queries";
import { useApp } from "@client/core/views/view";
import { useCallback, useRef, useSyncExternalStore } from "react";

/** The answers of one query for each of several arguments, in their order. */
export function useAnswers<Id extends QueryId>(
  id: Id,
  subjects: readonly QueryArguments<Id>[0][],
): readonly Answer<Id>[] {
  const { subscribe } = useApp();
  // Safe: the query takes this one argument.
  const references = useSameItems()(
    subjects.map((subject) => subscribe(question(id, ...([subject] as unknown as QueryArguments<Id>)))),
  );
  const sameAnswers = useSameItems();
  const watch = useCallback(
    (changed: () => void) => {
      const ends = references.map((reference) => reference.watch(changed));
      return () => {
        for (const end of ends) end();
      };
    },
    [references],
  );
  return useSyncExternalStore(watch, () =>
    sameAnswers(references.map((reference) => reference.get() as Answer<Id>)),
  );
}

/** Gives the last list again for as long as a new one holds the same items. */
function useSameItems(): <Item>(items: readonly Item[]) => readonly Item[] {
  const last = useRef<readonly unknown[]>([]);
  return <Item>(items: readonly Item[]) => {
    const isSame =
      items.length === last.current.length && items.every((item, at) => item === last.current[at]);
    if (!isSame) last.current = items;
    return last.current as readonly Item[];
  };
}
