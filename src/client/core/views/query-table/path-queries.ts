import type { Path } from "@model/data";
import { type QueryArguments, type QueryId, query } from "../queries";

type Table = {
  readonly [Id in QueryId]?: Path | ((...args: QueryArguments<Id>) => Path);
};

/** Registers queries that read one place of the state each. */
export function pathQueries(table: Table): void {
  for (const [id, path] of Object.entries(table)) {
    // Safe: the table gives each id a path with this id's own arguments.
    query(id as QueryId, (typeof path === "function" ? path : () => path) as never);
  }
}
