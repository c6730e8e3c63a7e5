import type { Hunspell, HunspellFactory } from "hunspell-asm";
import { loadModule } from "hunspell-asm/dist/cjs/index.js";

export type Dictionary = Pick<Hunspell, "spell" | "suggest" | "addWord" | "dispose">;
export type DictionaryFiles = { readonly aff: Uint8Array; readonly dic: Uint8Array };

/** Loaded once: each load adds a listener to the process. */
let factory: Promise<HunspellFactory> | undefined;

const LINE_FEED = 10;

/** Hunspell takes anything, and then finds every word wrong. A word list begins with the number of its lines. */
function isWhole({ aff, dic }: DictionaryFiles): boolean {
  const head = (file: Uint8Array) => new TextDecoder().decode(file.subarray(0, 64)).trimStart();
  const promised = Number.parseInt(head(dic), 10);
  const lines = dic.reduce((count, byte) => count + Number(byte === LINE_FEED), 0);
  return aff.length > 0 && !head(aff).startsWith("<") && promised > 0 && lines >= promised * 0.9;
}

/** Throws for files that are no dictionary. The caller disposes of it. */
export async function openDictionary(files: DictionaryFiles): Promise<Dictionary> {
  if (!isWhole(files)) throw new Error("The files are no whole dictionary");
  factory ??= loadModule({ timeout: 60_000 });
  const { mountBuffer, unmount, create } = await factory;
  const paths = [mountBuffer(files.aff, "index.aff"), mountBuffer(files.dic, "index.dic")] as const;
  try {
    return create(...paths);
  } finally {
    for (const path of paths) unmount(path);
  }
}
