import type { AppEvent } from "@client/core/loop/events";
import type { PlatformName } from "@client/core/start/environment";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import type { Keyword } from "@model/data";
import type { FlavourId } from "@model/product/build";
import type { FeatureFlag } from "@model/product/feature-flags";
import type { CommandContext } from "./contexts";

export type Modifiers = {
  readonly "meta?"?: boolean;
  readonly "ctrl?"?: boolean;
  readonly "shift?"?: boolean;
  readonly "alt?"?: boolean;
};

type Keys = Modifiers & {
  readonly key?: string;
  /** What is shown for it. */
  readonly "key-label"?: string;
  /** Meta on Apple's systems, Control elsewhere. */
  readonly "mod?"?: boolean;
};

type InputId = "command-input" | "search-input" | "replace-input" | "notes-list-search";

/** A shortcut, an offer of the palette, or both. */
export type CommandEntry = Keys & {
  /** Milliseconds that the key has to stay down. */
  readonly "hold-count"?: number;
  /** One of them must be active. */
  readonly contexts?: readonly CommandContext[];
  readonly "required-contexts"?: readonly CommandContext[];
  readonly "excluded-contexts"?: readonly CommandContext[];
  /** Text inputs keep their keys, except for the entries that name them. */
  readonly "from-inputs"?: readonly InputId[] | ":all";
  readonly "only-from-inputs"?: readonly InputId[];
  /** Also from inputs that show what the draft has, with nothing typed besides. */
  readonly "from-stored?"?: boolean;
  /** Only while nothing has the keyboard. */
  readonly "on-body?"?: boolean;
  /** Without any event the key is only kept from the browser. */
  readonly event?: AppEvent | ((state: State) => AppEvent | undefined);
  /** They run in order; the first one is what the entry is for, and the others run if they have a handler. */
  readonly events?: readonly AppEvent[];
  readonly icon?: Keyword;
  readonly "icon-size"?: number;
  /** The first one names the entry; the palette searches all. */
  readonly descs?: readonly string[];
  readonly "descs-fn"?: (query: string, text: Text) => string;
  readonly label?: string;
  /** Buttons and menu items show the keys of the entry with their id. */
  readonly "shortcut-id"?: Keyword;
  /** Left out of the list of shortcuts. */
  readonly "hide?"?: boolean;
  readonly "dim-in-contexts"?: readonly CommandContext[];
  readonly "dimmed?"?: boolean;
  readonly "match-fn"?: (state: State) => unknown;
  readonly "feature-flag"?: FeatureFlag;
  readonly apps?: readonly FlavourId[];
  readonly "excluded-apps"?: readonly FlavourId[];
  readonly platforms?: readonly PlatformName[];
  readonly "desktop?"?: boolean;
  readonly "web-only?"?: boolean;
  /** Closing the palette doesn't put the caret back. */
  readonly "no-focus-recovery?"?: boolean;
};

export type CommandGroup = { readonly name: string; readonly entries: readonly CommandEntry[] };

const modifiersOf = (names: readonly string[]): Keys =>
  Object.fromEntries(names.map((name) => [`${name.toLowerCase()}?`, true]));

/** The keys of "Mod+Shift+z". */
export function keys(chord: string): Keys {
  const names = chord.split("+");
  return { key: names.pop(), ...modifiersOf(names) };
}

/** With Option a key of Apple's writes a sign, so what has only Alt elsewhere has other keys there. */
export const forApple = { platforms: [":mac", ":ios"] } as const;
export const notForApple = { platforms: [":win", ":android", ":other"] } as const;

export function eventsOf(state: State, entry: CommandEntry): readonly AppEvent[] {
  const own = typeof entry.event === "function" ? entry.event(state) : entry.event;
  return [...(own ? [own] : []), ...(entry.events ?? [])];
}
