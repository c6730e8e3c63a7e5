import type { Keyword } from "@model/data";
import { handlerOf } from "./events";

/** The keys that a source file adds to an interface which the features share. */
function declaredIn(source: string, name: string): readonly string[] {
  const ids: string[] = [];
  const starts = source.matchAll(new RegExp(`^ *(?:export )?interface ${name} (?:extends .*)?\\{`, "gm"));
  for (const { index, 0: start } of starts) {
    // A key stands right inside the interface; deeper ones belong to its value.
    let depth = 1;
    for (const [token, quoted, plain] of source
      .slice(index + start.length)
      .matchAll(/"([^"\s]+)"(?=\??:|\()|^ +(?:readonly )?([\w-]+)(?=\??:)|[{}]|\/\*[\s\S]*?\*\//gm)) {
      const id = quoted ?? plain;
      if (id && depth === 1) ids.push(id);
      else if (token === "{") depth += 1;
      else if (token === "}") depth -= 1;
      if (depth === 0) break;
    }
  }
  return ids;
}

/** All keys of such an interface, from the sources of this build. */
export function declaredKeys(name: string): readonly string[] {
  const sources = import.meta.glob<string>(["/src/**/*.{ts,tsx}", "!**/*.test.*", "!**/test-*"], {
    query: "?raw",
    import: "default",
    eager: true,
  });
  return [...new Set(Object.values(sources).flatMap((source) => declaredIn(source, name)))].sort();
}

/** Events that somebody declared and nobody handles. */
export const missingHandlers = (): readonly Keyword[] =>
  declaredKeys("Events")
    .map((id) => id as Keyword)
    .filter((id) => !handlerOf(id));
