// The rows of the dialog. Each reads the form and writes one of its keys.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { BetaBadge } from "@client/ui/displays/small-views";
import { CheckMark } from "@client/ui/inputs/Checkbox";
import { Switch } from "@client/ui/inputs/Switch";
import type { SelectEntry } from "@client/ui/lists/Listbox";
import { Select } from "@client/ui/pickers/Select";
import type { ExportForm } from "@model/files/export-form";
import { createContext, type ReactNode, useContext, useId } from "react";

type Flag = Extract<keyof ExportForm, `${string}?`>;

type HeldForm = readonly [form: ExportForm, set: (options: ExportForm) => void];

/** Has the rows inside it show another form than the dialog's. */
export const OtherExportForm = createContext<HeldForm | undefined>(undefined);

export function useExportForm(): HeldForm {
  const { dispatch } = useApp();
  const form = useQuery(":scripts/export-form");
  return useContext(OtherExportForm) ?? [form, (options) => dispatch(event(":export-dialog/set", options))];
}

/** The text with what stands between double stars in bold. */
export const Emphasis = ({ children }: { readonly children: string }) =>
  children.split("**").map((piece, index) => (index % 2 === 1 ? <b key={piece}>{piece}</b> : piece));

type OptionProps = {
  readonly label: ReactNode;
  /** Of a switch, which a press on the label turns, too. */
  readonly controlId?: string;
  readonly children: ReactNode;
};

export const Option = ({ label, controlId, children }: OptionProps) => (
  <div className="export-option">
    <label htmlFor={controlId} className="flex-c gap2">
      {label}
    </label>
    {children}
  </div>
);

type CheckRowProps = { readonly isOn: boolean; readonly onClick: () => void; readonly children: ReactNode };

export const CheckRow = ({ isOn, onClick, children }: CheckRowProps) => (
  // biome-ignore lint/a11y/useSemanticElements: the whole row is the box
  <button type="button" role="checkbox" aria-checked={isOn} className="export-check" onClick={onClick}>
    <CheckMark status={isOn ? ":checked" : ":unchecked"} />
    {children}
  </button>
);

export function FlagCheck({ flag, children }: { readonly flag: Flag; readonly children: string }) {
  const [form, set] = useExportForm();
  return (
    <CheckRow isOn={Boolean(form[flag])} onClick={() => set({ [flag]: !form[flag] })}>
      {children}
    </CheckRow>
  );
}

export function FlagOption({
  flag,
  label,
  isBeta,
}: {
  readonly flag: Flag;
  readonly label: string;
  readonly isBeta?: boolean;
}) {
  const [form, set] = useExportForm();
  const id = useId();
  return (
    <Option
      controlId={id}
      label={
        <>
          {label}
          {isBeta && <BetaBadge />}
        </>
      }
    >
      <Switch
        id={id}
        aria-label={label}
        on={Boolean(form[flag])}
        onClick={() => set({ [flag]: !form[flag] })}
      />
    </Option>
  );
}

type ChoiceProps<Value> = {
  readonly label: string;
  readonly entries: readonly (SelectEntry & { readonly value: Value })[];
  readonly value: Value | null | undefined;
  readonly onChoose: (value: Value) => void;
  /** Stands for no value, or in place of the chosen entry's label. */
  readonly shown?: string | undefined;
  readonly isTitle?: boolean;
};

export const Choice = <Value,>({ label, entries, value, onChoose, shown, isTitle }: ChoiceProps<Value>) => (
  <Option label={isTitle ? <b>{label}</b> : label}>
    <Select
      aria-label={label}
      align=":right"
      className="export-control"
      entries={entries}
      activeValue={value}
      activeLabel={shown}
      // Safe: it is the value of one of the entries.
      onSelect={(entry) => onChoose(entry.value as Value)}
    />
  </Option>
);
