// Holds the import rules of docs/architecture.md.
import { posix } from "node:path";
import { expect, test } from "vitest";

const model = ["data", "document", "operations"];

/** Each may import those before it. */
const foundation = [
  ...model,
  ..."core ui richtext editing selection clipboard page sync analyzer shell".split(" "),
];

/** They have no window, and take only these files of the client. */
const processes = ["service", "desktop-host"];
const sharedWithProcesses = ["core/build", "core/realtime-protocol"];

const sources = import.meta.glob<string>(["./*/**/*.{ts,tsx}", "!**/*.test.*", "!**/test-*"], {
  query: "?raw",
  import: "default",
  eager: true,
});

const folderOf = (path: string) => path.split("/")[0]!;

/** What is left of the imports when the types are gone. */
const imports = Object.entries(sources).flatMap(([path, source]) => {
  const file = posix.normalize(path);
  const statements = source.matchAll(
    /^(?:import|export) (?!type )(?:[^;"]* from )?"(.+)";|\bimport\("(.+?)"\)/gm,
  );
  return Array.from(statements, ([, named, loaded]) => {
    const name = named ?? loaded!;
    const isPackage = !name.startsWith(".");
    const target = isPackage ? name : posix.join(posix.dirname(file), name);
    return { file, target, isPackage, from: folderOf(file), to: folderOf(target) };
  }).filter(({ from, to, isPackage }) => isPackage || (from !== to && to !== "assets"));
});

type Import = (typeof imports)[number];

const listed = (isWrong: (each: Import) => boolean) =>
  imports.filter(isWrong).map(({ file, target }) => `${file} imports ${target}`);

const placesView = ({ file, target }: Import) => file.endsWith("/client.ts") && target.endsWith("/places");

test("a folder of the foundation imports only those before it", () => {
  const wrong = listed((each) => {
    const place = foundation.indexOf(each.from);
    return (
      place >= 0 && !each.isPackage && !foundation.slice(0, place).includes(each.to) && !placesView(each)
    );
  });
  expect(wrong).toEqual([]);
});

test("no features import each other in a circle", () => {
  const between = imports.filter((each) => !each.isPackage && !foundation.includes(each.from));
  const reachedFrom = (start: string) => {
    const reached = new Set([start]);
    for (const folder of reached) for (const { from, to } of between) if (from === folder) reached.add(to);
    return reached;
  };
  expect(listed((each) => between.includes(each) && reachedFrom(each.to).has(each.from))).toEqual([]);
});

test("the model needs neither a browser nor Node", () => {
  const wrong = listed(
    ({ from, target, isPackage }) => model.includes(from) && isPackage && target !== "immutable",
  );
  expect(wrong).toEqual([]);
});

test("the other processes share only the model with the client", () => {
  const wrong = listed(({ from, to, target, isPackage }) => {
    if (!processes.includes(from)) return processes.includes(to);
    return isPackage
      ? /^(react|prosemirror)/.test(target)
      : !model.includes(to) && !sharedWithProcesses.includes(target);
  });
  expect(wrong).toEqual([]);
});
