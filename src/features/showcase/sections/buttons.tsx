/*
 * Draws a table with a row for each kind of button and a column for each state. The states are
 * plain props, the rows are functions that draw a button from such props, and the component
 * crosses the two. A new state or kind therefore needs only one more entry in its list.
 */
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { ReactNode } from "react";

export const title = "Buttons";
export const place = 10;
/**
 * With the 7 of Fields this makes up the twelve columns of the page.
 */
export const columns = 5;

/**
 * Hover, pressed and focus are imitated by a class name, so they can be seen without a pointer or
 * keyboard. Loading and disabled are real props of the buttons.
 */
const states = [
  ["At rest", {}],
  ["Hover", { look: "is-hovered" }],
  ["Pressed", { look: "is-pressed" }],
  ["Focus", { look: "is-focused" }],
  ["Loading", { loading: true }],
  ["Disabled", { disabled: true }],
] as const;

type State = { readonly look?: string; readonly loading?: boolean; readonly disabled?: boolean };

/**
 * Each function takes look out of the state because the buttons accept a class under different
 * names, extraClass or className; the rest is spread as props. The link yields false for loading,
 * which React draws as an empty cell, and shows its hovered class for pressed.
 */
const rows: readonly (readonly [string, (state: State) => ReactNode])[] = [
  [
    "Primary",
    ({ look, ...state }) => (
      <PrimaryButton {...state} extraClass={look}>
        Save
      </PrimaryButton>
    ),
  ],
  [
    "Secondary",
    ({ look, ...state }) => (
      <SecondaryButton {...state} extraClass={look}>
        Later
      </SecondaryButton>
    ),
  ],
  [
    "Icon",
    ({ look, ...state }) => (
      <IconButton {...state} className={look} icon=":things/bell" size={20} onClick={() => {}} />
    ),
  ],
  [
    "Link",
    ({ look, loading, ...state }) =>
      !loading && (
        <LinkButton {...state} className={look === "is-pressed" ? "is-hovered" : look}>
          Show all
        </LinkButton>
      ),
  ],
];

/**
 * The draw functions are called directly and not mounted as components, so they must not use
 * hooks.
 */
export default function Buttons() {
  return (
    <table className="states">
      <thead>
        <tr>
          <td />
          {states.map(([name]) => (
            <th key={name}>{name}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(([name, draw]) => (
          <tr key={name}>
            <td>{name}</td>
            {states.map(([state, props]) => (
              <td key={state}>{draw(props)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
