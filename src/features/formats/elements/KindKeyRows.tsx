/*
 * Draws the rows that bind keys to a kind and choose the kind that follows it. Current values come
 * from the `Kind` passed in or from a query, and each choice goes out as an event, so the rows
 * hold no state of their own.
 */
import { event } from "@client/core/loop/events";
import { isApplePlatform } from "@client/core/start/environment";
import { useApp, useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import { type Choice, SelectRow } from "../rows";
import type { Kind } from "./use-kinds";

/**
 * The dash means "no key" within the lists only; both rows turn it into null before they dispatch.
 */
const none = { label: "-", value: "-" } as const;
/**
 * Digit values are numbers from 0 to 9, not strings, as `:elements/bind-key` expects for "num".
 */
const digits: readonly Choice<number | "-">[] = [
  none,
  ...Array.from({ length: 10 }, (_, value) => ({ label: String(value), value })),
];
/**
 * Values are lower case and only the labels upper case: choosing "A" binds "a".
 */
const letters: readonly Choice<string>[] = [
  none,
  ...Array.from("abcdefghijklmnopqrstuvwxyz", (value) => ({ label: value.toUpperCase(), value })),
];

export function KindKeyRows({ edited, isSheet }: { readonly edited: Kind; readonly isSheet: boolean }) {
  const { dispatch, text } = useApp();
  const { kind, num, char } = edited;
  // The caption for a kind without a key. A bound character that is not in the letter list is
  // shown as itself instead.
  const unbound = isSheet ? "-" : text("none", "None");
  return (
    <>
      <SelectRow
        label={text("format/shortcut", "Shortcut")}
        entries={digits}
        value={num}
        otherLabel={unbound}
        onChoose={(key) =>
          dispatch(event(":elements/bind-key", { kind, by: "num", key: key === "-" ? null : key }))
        }
      >
        <span className="muted f7">{isApplePlatform ? "⌘ +" : "Ctrl + "}</span>
      </SelectRow>
      <SelectRow
        label={text("format/element-mode-shortcut", "Element mode shortcut")}
        entries={letters}
        value={char}
        otherLabel={char ?? unbound}
        onChoose={(key) =>
          dispatch(event(":elements/bind-key", { kind, by: "char", key: key === "-" ? null : key }))
        }
      />
    </>
  );
}

type NextKindProps = {
  readonly label: string;
  readonly kind: Keyword;
  readonly choices: readonly Pick<Kind, "kind" | "name">[];
};

/** What Enter brings after a paragraph of the kind. */
export function NextKindRow({ label, kind, choices }: NextKindProps) {
  const { dispatch } = useApp();
  return (
    <SelectRow
      label={label}
      entries={choices.map((choice) => ({ label: choice.name, value: choice.kind }))}
      value={useQuery(":elements/next-kind", kind)}
      otherLabel="-"
      onChoose={(next) => dispatch(event(":elements/set-next-kind", { kind, next }))}
    />
  );
}
