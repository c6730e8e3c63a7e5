/*
 * Shows keyboard shortcuts, as a row of key caps or as text. ShortcutHint takes a chord or a
 * command's id; for an id the present chord is looked up first, and both ways end in ShortcutKeys,
 * which turns the chord into labels and draws the caps. ShortcutKeysLabel stands apart: its caller
 * names the key and the modifiers, and it writes them in the manner of the platform.
 */
import { isApplePlatform } from "@client/core/start/environment";
import { useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import { type KeyChord, keyLabelParts } from "../inputs/key-chord";
import { type Color, classes, themeColor } from "../styles/colors";

type ShortcutKeysProps = {
  readonly chord: KeyChord;
  readonly small?: boolean;
  readonly large?: boolean;
  readonly keyBg?: string;
  readonly inverse?: boolean;
  readonly color?: Color | undefined;
  readonly active?: boolean;
};

/** The keys of a shortcut, one cap for each. */
export function ShortcutKeys({ chord, small, large, keyBg, inverse, color, active }: ShortcutKeysProps) {
  const ground = keyBg ?? (inverse ? "bg-gray-90" : "bg-gray-10");
  // A given colour wins over `active`, and `active` over `inverse`. The ground behind follows
  // neither `color` nor `active`, so `inverse` still darkens it.
  const ink = color ? themeColor(color) : active ? "primary" : inverse ? "gray-20" : "gray-70";
  return (
    <span
      className={classes("key-caps", small && "is-small", large && "is-large", chord["duplicate?"] && "o-50")}
    >
      {keyLabelParts(!isApplePlatform, chord).map((label) => (
        <kbd key={label} className={classes("key-cap sans", ground, ink)}>
          {label}
        </kbd>
      ))}
    </span>
  );
}

type HintProps = Omit<ShortcutKeysProps, "chord"> & { readonly shortcut: KeyChord | Keyword };

/** The keys of a chord, or those that a command has at the moment. */
export const ShortcutHint = ({ shortcut, ...options }: HintProps) =>
  typeof shortcut === "string" ? (
    <CommandKeys id={shortcut} {...options} />
  ) : (
    <ShortcutKeys chord={shortcut} {...options} />
  );

/**
 * The query is a hook and is needed for ids only, hence a component of its own. A command without
 * a chord draws nothing.
 */
function CommandKeys({ id, ...options }: Omit<ShortcutKeysProps, "chord"> & { readonly id: Keyword }) {
  const chord = useQuery(":commands/shortcut", id);
  return chord ? <ShortcutKeys chord={chord} {...options} /> : null;
}

type LabelProps = {
  readonly children: string;
  readonly hidden?: boolean;
  readonly modClass?: string;
  readonly keyClass?: string;
  /**
   * Lets a long key take the room it needs; otherwise it gets 0.75em, about one letter.
   */
  readonly noFixedWidth?: boolean;
  /**
   * Writes the spelled-out form on Apple platforms as well, for Shift and Alt as much as for Ctrl.
   */
  readonly forceControl?: boolean;
  readonly forcePlus?: boolean;
  readonly noMod?: boolean;
  readonly shift?: boolean;
  readonly alt?: boolean;
};

/** A shortcut as text, for the tables of shortcuts. */
export function ShortcutKeysLabel(props: LabelProps) {
  const { noMod, shift, alt } = props;
  // With `shift`, Apple platforms get "⌘⇧" and others "Ctrl + Shift + ". `forcePlus` counts only
  // where ⌘ is written, since the other form has its plus signs already. The spaces at the end
  // survive through the `pre-wrap` class.
  const modifiers =
    isApplePlatform && !props.forceControl
      ? `${noMod ? "" : `⌘${props.forcePlus ? " +" : ""}`}${shift ? "⇧" : ""}${alt ? "⌥ " : ""}`
      : `${noMod ? "" : "Ctrl + "}${shift ? "Shift + " : ""}${alt ? "Alt + " : ""}`;
  return (
    <span className={classes("flex-cc", props.hidden && "o-0")}>
      <span className={classes("pre-wrap", props.modClass)}>{modifiers}</span>
      <span
        className={props.keyClass}
        style={props.noFixedWidth ? undefined : { paddingLeft: 2, width: "0.75em" }}
      >
        {props.children}
      </span>
    </span>
  );
}
