import type { PlatformName } from "@client/core/start/environment";
import { countsShift } from "@client/core/window/pressed-key";
import { type Dict, dict } from "@model/data";
import type { CommandEntry, Modifiers } from "./command-entry";

/** The places in a list of entries, by their chord. Unlike the entries it is plain data, so the state can hold it. */
type ShortcutTable = Dict<string, readonly number[]>;

declare module "@client/core/state/state" {
  interface EnvInfo {
    readonly "shortcuts-table"?: ShortcutTable;
  }
}

/** What entries are looked up by. An extra modifier makes another chord. Capitals may come from Caps Lock. */
export const shortcutChord = (key: string, held: Modifiers): string =>
  `${held["meta?"] ? "M" : ""}${held["ctrl?"] ? "C" : ""}${held["shift?"] && countsShift(key) ? "S" : ""}${held["alt?"] ? "A" : ""} ${key.length === 1 ? key.toLowerCase() : key}`;

export function compileShortcutTable(
  entries: readonly CommandEntry[],
  platform: PlatformName | undefined,
): ShortcutTable {
  const modKey = platform === ":mac" || platform === ":ios" ? "meta?" : "ctrl?";
  const places = new Map<string, readonly number[]>();
  entries.forEach((entry, place) => {
    if (!entry.key) return;
    const chord = shortcutChord(entry.key, entry["mod?"] ? { ...entry, [modKey]: true } : entry);
    places.set(chord, [...(places.get(chord) ?? []), place]);
  });
  return dict([...places]);
}
