import type { Keyword } from "@model/data";
import { handlerOf } from "./events";

/** The event ids that a source file declares. */
function declaredEvents(source: string): readonly Keyword[] {
  const ids: Keyword[] = [];
  const starts = source.matchAll(/^ *interface Events (?:extends .*)?\{/gm);
  for (const { index, 0: start } of starts) {
    // An id stands right inside the interface; deeper keys belong to its payload.
    let depth = 1;
    for (const [token, id] of source
      .slice(index + start.length)
      .matchAll(/"(:[^"\s]+)"(?=:)|[{}]|\/\*[\s\S]*?\*\//g)) {
      if (id && depth === 1) ids.push(id as Keyword);
      else if (token === "{") depth += 1;
      else if (token === "}") depth -= 1;
      if (depth === 0) break;
    }
  }
  return ids;
}

/** Events that somebody declared and nobody handles, from the sources of this build. */
export function missingHandlers(): readonly Keyword[] {
  const sources = import.meta.glob<string>(["/src/**/*.{ts,tsx}", "!**/*.test.*", "!**/test-*"], {
    query: "?raw",
    import: "default",
    eager: true,
  });
  const declared = new Set(Object.values(sources).flatMap(declaredEvents));
  return [...declared].filter((id) => !handlerOf(id)).sort();
}
