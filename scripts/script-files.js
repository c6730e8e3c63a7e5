import { gzipSync } from "node:zlib";

/** @typedef {import("rolldown").OutputChunk} Chunk */

/** Bytes with gzip. */
const FIRST_SCREEN_LIMIT = 400_000;

/**
 * A script with all that it imports at once, each after its own imports.
 * @param {Chunk} script @param {readonly Chunk[]} chunks
 */
export function withImports(script, chunks) {
  const seen = new Set();
  /** @param {Chunk} chunk @returns {Chunk[]} */
  const visit = (chunk) => {
    if (seen.has(chunk)) return [];
    seen.add(chunk);
    const imported = chunk.imports.flatMap((name) => chunks.filter(({ fileName }) => fileName === name));
    return [...imported.flatMap(visit), chunk];
  };
  return visit(script);
}

/** @param {readonly Chunk[]} chunks */
export const stylesOf = (chunks) => [
  ...new Set(chunks.flatMap((chunk) => [...(chunk.viteMetadata?.importedCss ?? [])])),
];

/**
 * The addresses that each later script needs, by its name, without those that are there before it.
 * @param {readonly Chunk[]} chunks @param {Record<"client" | "features" | "analyzer", Chunk>} scripts
 */
export function laterFiles(chunks, { client, features, analyzer }) {
  const later = [analyzer, ...chunks.filter((chunk) => chunk.isDynamicEntry)];
  return Object.fromEntries(
    later.map((script) => {
      const before = withImports(script === features ? client : features, chunks);
      const own = withImports(script, chunks).filter((chunk) => !before.includes(chunk));
      return [
        script.name,
        [...own.map(({ fileName }) => fileName), ...stylesOf(own)].map((file) => `/${file}`),
      ];
    }),
  );
}

/** Throws when the first screen would wait for too much. @param {readonly Chunk[]} first */
export function checkFirstScreen(first) {
  const size = first.reduce((sum, { code }) => sum + gzipSync(code).length, 0);
  if (size <= FIRST_SCREEN_LIMIT) return;
  /** @type {Map<string, number>} */
  const folders = new Map();
  for (const [id, { renderedLength }] of first.flatMap((chunk) => Object.entries(chunk.modules))) {
    const folder = /.*\/((?:src|node_modules)\/[^/]+)/.exec(id.replaceAll("\\", "/"))?.[1] ?? id;
    folders.set(folder, (folders.get(folder) ?? 0) + renderedLength);
  }
  const largestFirst = [...folders].sort((a, b) => b[1] - a[1]).map(([folder]) => folder);
  throw new Error(
    `The first screen waits for ${(size / 1000).toFixed(1)} kB of scripts with gzip; the limit is ${FIRST_SCREEN_LIMIT / 1000} kB. ` +
      `Look for an import that leads from src/first-screen.ts to something that signing in doesn't need. ` +
      `It reaches, largest first: ${largestFirst.join(", ")}`,
  );
}
