// The dictionaries stay plain files in their packages, each with its licence: several are under the GPL.
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { dictionaryPackages, languageTag } from "@model/spelling/dictionaries";

const names = ["index.aff", "index.dic", "license"];

/** Where a file such as "en-GB/index.aff" lies; nothing for one that no package has. */
export function packagedFile(path: string): string | undefined {
  // Both parts are taken from our own lists, so nothing that was asked for becomes a path.
  for (const [locale, packageName] of dictionaryPackages)
    for (const name of names)
      if (path === `${languageTag(locale)}/${name}`)
        return join(dirname(createRequire(import.meta.url).resolve(packageName)), name);
  return undefined;
}
