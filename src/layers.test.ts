// Holds the import rules of docs/architecture.md.
import { posix } from "node:path";
import { expect, test } from "vitest";

/** Each may import those before it. */
const clientFolders = "core ui richtext editing selection clipboard page sync analyzer shell"
  .split(" ")
  .map((name) => `client/${name}`);

/** What each part of the tree may import beside itself. */
const mayImport: Readonly<Record<string, readonly string[]>> = {
  model: [],
  engines: ["model", "assets"],
  client: ["model", "engines", "assets"],
  features: ["model", "engines", "client", "assets"],
  service: ["model", "engines"],
  "desktop-host": ["model", "engines"],
};

/** They need neither a browser nor Node. */
const purePackages = ["immutable", "@internationalized/date"];

/**
 * Read as raw text, so no module runs. Files that lie directly in src/ match no pattern, and tests
 * are left out, so the rules don't bind them.
 */
const sources = import.meta.glob<string>(["./*/**/*.{ts,tsx}", "!**/*.test.*", "!**/test-*"], {
  query: "?raw",
  import: "default",
  eager: true,
});

const partOf = (path: string) => path.split("/")[0]!;
/**
 * "client/core/a.ts" gives "client/core", but a file right inside a part, such as "client/a.ts",
 * is a folder of its own here.
 */
const folderOf = (path: string) => path.split("/").slice(0, 2).join("/");

/** The path under src/ that an import names; nothing for a package. */
function pathOf(name: string, file: string): string | undefined {
  if (name.startsWith(".")) return posix.join(posix.dirname(file), name);
  const aliased = name.slice(1);
  return name.startsWith("@") && (partOf(aliased) in mayImport || partOf(aliased) === "assets")
    ? aliased
    : undefined;
}

/** What is left of the imports when the types are gone. */
const imports = Object.entries(sources).flatMap(([path, source]) => {
  const file = posix.normalize(path);
  // The list of names may span lines, since [^;"]* also matches line breaks. Statements that begin
  // with "import type" or "export type" are skipped, but "import { type A }" still counts. The
  // second group catches import("…") unless typeof precedes it.
  const statements = source.matchAll(
    /^(?:import|export) (?!type )(?:[^;"]* from )?"(.+)";|(?<!typeof )\bimport\("(.+?)"\)/gm,
  );
  return Array.from(statements, ([, named, loaded]) => {
    const name = named ?? loaded!;
    return { file, name, target: pathOf(name, file) };
  });
});

const ofPackages = imports.filter(({ target }) => target === undefined);
const betweenFolders = imports.flatMap(({ file, name, target }) =>
  target === undefined || folderOf(file) === folderOf(target)
    ? []
    : [{ file, name, from: folderOf(file), to: folderOf(target) }],
);

type Import = { readonly file: string; readonly name: string };

const listed = (wrong: readonly Import[]) => wrong.map(({ file, name }) => `${file} imports ${name}`);

const placesView = ({ file, name }: Import) => file.endsWith("/client.ts") && name.endsWith("/places");

test("each part of the tree imports only what it stands on", () => {
  // A part without an entry in the table gets undefined here, so whatever it imports from another
  // part is listed.
  const wrong = betweenFolders.filter(
    ({ from, to }) => partOf(from) !== partOf(to) && !mayImport[partOf(from)]?.includes(partOf(to)),
  );
  expect(listed(wrong)).toEqual([]);
});

test("a folder of the client imports only those before it", () => {
  // A client folder missing from the list has index -1, so its imports of listed folders are
  // reported. Targets outside the client also have -1 and are left to the test above.
  const wrong = betweenFolders.filter(
    (each) =>
      partOf(each.from) === "client" &&
      clientFolders.indexOf(each.to) > clientFolders.indexOf(each.from) &&
      !placesView(each),
  );
  expect(listed(wrong)).toEqual([]);
});

test("no features import each other in a circle", () => {
  const between = betweenFolders.filter(({ to }) => partOf(to) === "features");
  const reachedFrom = (start: string) => {
    const reached = new Set([start]);
    // A Set visits what is added during its own loop, so this follows chains to their end, and
    // repeats add nothing. With a→b, b→c and c→a, b reaches a, so a→b is listed.
    for (const folder of reached) for (const { from, to } of between) if (from === folder) reached.add(to);
    return reached;
  };
  expect(listed(between.filter(({ from, to }) => reachedFrom(to).has(from)))).toEqual([]);
});

test("the model needs neither a browser nor Node", () => {
  const wrong = ofPackages.filter(
    ({ file, name }) => partOf(file) === "model" && !purePackages.includes(name),
  );
  expect(listed(wrong)).toEqual([]);
});

test("only a window has views", () => {
  const wrong = ofPackages.filter(
    ({ file, name }) => /^(react|prosemirror)/.test(name) && !["client", "features"].includes(partOf(file)),
  );
  expect(listed(wrong)).toEqual([]);
});

test("an import that leaves its folder uses an alias", () => {
  const wrong = betweenFolders.filter(
    ({ file, name }) => name.startsWith("..") && file.split("/").length > 2,
  );
  expect(listed(wrong)).toEqual([]);
});
