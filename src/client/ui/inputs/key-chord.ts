/** The keys of a shortcut. */
export type KeyChord = {
  /** The name that key events give. */
  readonly key?: string;
  /** The command key: Meta on Apple's systems, Control elsewhere. */
  readonly "mod?"?: boolean;
  readonly "ctrl?"?: boolean;
  readonly "alt?"?: boolean;
  readonly "shift?"?: boolean;
  readonly "meta?"?: boolean;
  /** Another command has the same keys. */
  readonly "duplicate?"?: boolean;
};

const keyLabels: Readonly<Record<string, string>> = {
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowRight: "→",
  ArrowLeft: "←",
  Enter: "↵",
  Escape: "Esc",
  Backspace: "⌫",
  Delete: "Del",
  Tab: "⇥",
};

/** One label for each key of a chord, the modifiers first. Words stand for them where keys carry words. */
export function keyLabelParts(hasWords: boolean, chord: KeyChord): string[] {
  const parts: string[] = [];
  if (chord["alt?"]) parts.push(hasWords ? "Alt" : "⌥");
  if (chord["shift?"]) parts.push("⇧");
  // With words the command key is Control itself.
  if (chord["ctrl?"] && !(hasWords && chord["mod?"])) parts.push(hasWords ? "Ctrl" : "⌃");
  if (chord["mod?"] || chord["meta?"]) parts.push(hasWords ? "Ctrl" : "⌘");
  if (chord.key) parts.push(keyLabels[chord.key] ?? chord.key.toUpperCase());
  return parts;
}
