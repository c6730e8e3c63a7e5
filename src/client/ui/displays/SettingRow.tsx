import { type ReactNode, useId } from "react";
import { Switch } from "../inputs/Switch";
import "./setting-row.css";

type Texts = { readonly label: ReactNode; readonly description?: ReactNode };

type SettingRowProps = Texts & {
  /** The control that the label names. A press on the label presses it, too. */
  readonly controlId?: string;
  /** The control. */
  readonly children?: ReactNode;
};

/** One row of a settings panel: the label on the left, the control on the right. Neighbours get a hairline. */
export const SettingRow = ({ label, description, controlId, children }: SettingRowProps) => (
  <div className="setting-row">
    <div className="setting-texts">
      {controlId ? <label htmlFor={controlId}>{label}</label> : <div>{label}</div>}
      {description && <p className="setting-description">{description}</p>}
    </div>
    {children && <div className="setting-control">{children}</div>}
  </div>
);

type SettingSwitchProps = Texts & {
  readonly on: boolean;
  readonly disabled?: boolean;
  readonly onClick: () => void;
};

export function SettingSwitch({ label, description, ...control }: SettingSwitchProps) {
  const id = useId();
  return (
    <SettingRow label={label} description={description} controlId={id}>
      <Switch {...control} id={id} />
    </SettingRow>
  );
}

/** Stands above a panel's rows, or above a part of them. Children go to its right end. */
export const SettingsHeading = ({ label, description, children }: Omit<SettingRowProps, "controlId">) => (
  <header className="settings-heading">
    <div className="setting-texts">
      <h3>{label}</h3>
      {description && <p className="setting-description">{description}</p>}
    </div>
    {children && <div className="setting-control">{children}</div>}
  </header>
);
