import type { EnvInfo } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { KeyChord } from "@client/ui/inputs/key-chord";
import type { Keyword } from "@model/data";
import { existsIn } from "./applicable-commands";
import type { CommandEntry } from "./command-entry";
import { allEntries } from "./command-groups";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The keys of the entry with this id, on this platform. */
    ":commands/shortcut": (shortcutId: Keyword) => KeyChord | undefined;
  }
}

export function keyCaptions(entry: CommandEntry): KeyChord | undefined {
  const key = entry["key-label"] ?? entry.key;
  if (!key) return undefined;
  const { "mod?": mod, "meta?": meta, "ctrl?": ctrl, "shift?": shift, "alt?": alt } = entry;
  return { key, "mod?": mod, "meta?": meta, "ctrl?": ctrl, "shift?": shift, "alt?": alt };
}

query(":commands/shortcut", (id) => ({
  inputs: [question(":env-info")],
  derive: (environment: EnvInfo | undefined) => {
    const entry = allEntries.find((each) => each["shortcut-id"] === id && existsIn(environment, each));
    return entry && keyCaptions(entry);
  },
  "check-equals?": true,
}));
