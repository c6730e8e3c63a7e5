/*
 * Draws a row of tabs in which the current one alone can be reached with Tab, and the arrow keys
 * move between neighbours.
 */
import type { KeyboardEvent } from "react";

type TabsProps<Id> = {
  readonly tabs: readonly (readonly [id: Id, label: string])[];
  readonly current: Id;
  readonly onPick: (id: Id) => void;
};

function step({ key, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const next = {
    ArrowLeft: currentTarget.previousElementSibling,
    ArrowRight: currentTarget.nextElementSibling,
  }[key];
  // Other keys give undefined and the row's ends give null; both stop here, so the arrows don't
  // wrap around.
  if (!(next instanceof HTMLElement)) return;
  next.focus();
  // The click runs the neighbour's own onClick, so onPick follows the focus.
  next.click();
}

export function Tabs<Id extends string>({ tabs, current, onPick }: TabsProps<Id>) {
  return (
    <div role="tablist" className="dialog-tabs report-tabs">
      {tabs.map(([id, label]) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === current}
          tabIndex={id === current ? 0 : -1}
          onClick={() => onPick(id)}
          onKeyDown={step}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
