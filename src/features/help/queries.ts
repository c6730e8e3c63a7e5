/*
 * Declares three queries about tutorials and tours and answers each straight from a path below
 * `:edit`.
 */
import { pathQueries } from "@client/core/views/query-table/path-queries";

declare module "@client/core/views/queries" {
  interface Queries {
    ":tutorial": () => unknown;
    ":tour": () => unknown;
    ":tour/tutorial?": () => boolean | undefined;
  }
}

pathQueries({
  ":tutorial": [":edit", ":tutorial"],
  ":tour": [":edit", ":tour"],
  ":tour/tutorial?": [":edit", ":tour", ":tutorial?"],
});
