// The rows that the panels about formats are made of.
import type { Text } from "@client/core/views/translation";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { Switch } from "@client/ui/inputs/Switch";
import { Select } from "@client/ui/pickers/Select";
import { equal } from "@model/data";
import type { ElementFormat } from "@model/document/element-kinds";
import { type ReactNode, useId } from "react";

/**
 * Values are compared with `equal`, by content and not by identity, so an entry may carry a value
 * that is built anew on each render.
 */
export type Choice<Value> = { readonly label: ReactNode; readonly value: Value };

type ChoiceProps<Value> = {
  readonly label: string;
  readonly entries: readonly Choice<Value>[];
  readonly value: Value | undefined;
  /** For a stored value that isn't offered, and for none. */
  readonly otherLabel?: ReactNode;
  readonly disabled?: boolean;
  /** Not called for the present value. */
  readonly onChoose: (value: Value) => void;
};

/**
 * A stored value that no entry offers leaves the select without an active entry, and its text
 * comes from `otherLabel` or from the value itself. With `spacingChoices` a stored 3 matches none
 * of 0, 1, 1.5, 2 and the page break, so the label is "3". Undefined and null become an empty
 * label, not the word "undefined".
 */
export function ChoiceSelect<Value>({ label, entries, value, otherLabel, ...props }: ChoiceProps<Value>) {
  const isOffered = entries.some((entry) => equal(entry.value, value));
  return (
    <Select
      aria-label={label}
      align=":right"
      entries={entries}
      activeValue={isOffered ? value : undefined}
      activeLabel={otherLabel ?? String(value ?? "")}
      disabled={props.disabled}
      // Safe: one of the entries comes back.
      onSelect={(chosen) => equal(chosen.value, value) || props.onChoose(chosen.value as Value)}
    />
  );
}

/** Children stand before the select. */
export const SelectRow = <Value,>({
  children,
  ...select
}: ChoiceProps<Value> & { readonly children?: ReactNode }) => (
  <SettingRow label={select.label}>
    {children}
    <ChoiceSelect {...select} />
  </SettingRow>
);

type NamedSwitchProps = {
  readonly label: string;
  readonly on: boolean;
  /**
   * Off stands first, because NamedSwitch picks index 0 or 1 by `on`.
   */
  readonly names: readonly [off: string, on: string];
  readonly disabled?: boolean;
  readonly onClick: () => void;
  readonly id?: string;
};

/** A switch with a word for how it stands. */
export const NamedSwitch = ({ label, names, ...control }: NamedSwitchProps) => (
  <>
    <span className="muted f7">{names[control.on ? 1 : 0]}</span>
    <Switch {...control} aria-label={label} />
  </>
);

export const NamedSwitchRow = (props: NamedSwitchProps & { readonly description?: string }) => {
  // The description belongs to the row alone; left in `control` it would be spread on into the
  // switch.
  const { description, ...control } = props;
  // Ties the row's label to the switch. It is passed after the spread, so it wins over an `id`
  // from the caller.
  const id = useId();
  return (
    <SettingRow label={control.label} description={description} controlId={id}>
      <NamedSwitch {...control} id={id} />
    </SettingRow>
  );
};

/**
 * Made for `names`: a switch that is off reads "Hide", one that is on "Show". Without `as const`
 * it would be a plain array, which `names` doesn't accept as a pair.
 */
export const hideOrShow = (text: Text) => [text("hide", "Hide"), text("show", "Show")] as const;

export type Spacing = number | ":page-break";

/**
 * A page break wins over `top`: with both set, and `top` at 2, the result is still ":page-break".
 * A format with neither counts as 0 lines.
 */
export const spacingOf = (format: ElementFormat): Spacing =>
  format["page-break?"] ? ":page-break" : (format.top ?? 0);

export const spacingLabel = (text: Text, spacing: Spacing): string =>
  spacing === ":page-break"
    ? text("page-break", "page break")
    : `${spacing === 1.5 ? "1½" : spacing} ${spacing === 1 ? text("line", "line") : text("lines", "lines")}`;

export const spacingChoices = (text: Text): readonly Choice<Spacing>[] =>
  ([0, 1, 1.5, 2, ":page-break"] as const).map((value) => ({ value, label: spacingLabel(text, value) }));
