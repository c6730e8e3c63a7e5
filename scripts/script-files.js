import { gzipSync } from "node:zlib";

/** @typedef {import("rolldown").OutputChunk} Chunk */

/** @typedef {{ name: string, bytes: number, advice: string }} Limit of scripts with gzip */

/** @type {Limit} */
export const firstScreenLimit = {
  name: "The first screen",
  bytes: 400_000,
  advice: "Look for an import that leads from src/first-screen.ts to something that signing in doesn't need.",
};

/** @type {Limit} */
export const firstTextLimit = {
  name: "The text of a draft",
  bytes: 620_000,
  advice: "Move what a first look doesn't need from a feature's client.ts to its late.ts.",
};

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
  // One that others import at once as well counts as no entry.
  const importedLater = new Set(chunks.flatMap((chunk) => chunk.dynamicImports));
  const later = [analyzer, ...chunks.filter(({ fileName }) => importedLater.has(fileName))];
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

/** Throws when somebody would wait for too much. @param {readonly Chunk[]} awaited @param {Limit} limit */
export function checkSize(awaited, { name, bytes, advice }) {
  const chunks = [...new Set(awaited)];
  const size = chunks.reduce((sum, { code }) => sum + gzipSync(code).length, 0);
  const waits = `${name} waits for ${(size / 1000).toFixed(1)} kB of scripts with gzip; the limit is ${bytes / 1000} kB.`;
  if (size <= bytes && !process.env["SHOW_SIZES"]) return;
  /** @type {Map<string, number>} */
  const folders = new Map();
  for (const [id, { renderedLength }] of chunks.flatMap((chunk) => Object.entries(chunk.modules))) {
    const folder = /.*\/(src\/[^/]+\/[^/]+|node_modules\/[^/]+)/.exec(id.replaceAll("\\", "/"))?.[1] ?? id;
    folders.set(folder, (folders.get(folder) ?? 0) + renderedLength);
  }
  const largestFirst = [...folders]
    .sort((a, b) => b[1] - a[1])
    .map(([folder, length]) => `${folder} ${Math.round(length / 1000)}`);
  const reaches = `It reaches (kB of source): ${largestFirst.join(", ")}`;
  if (size > bytes) throw new Error(`${waits} ${advice} ${reaches}`);
  console.log(`${waits} ${reaches}`);
}
