import type { Keyword } from "../data";
import type { KeyChord } from "../ui/key-chord";

declare module "../core/queries" {
  interface Queries {
    /** The keys that a command has at the moment. */
    ":commands/shortcut": (shortcutId: Keyword) => KeyChord | undefined;
  }
}
