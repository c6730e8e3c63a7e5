/*
 * Shows a filter field above a short list of people and reports which one was picked. The typed
 * filter and the active row live in the app's state, so each keystroke dispatches an event and the
 * queries bring the new rows back. Mouse and keyboard both end in `onSelect`. Who is selected
 * belongs to the caller: the list only marks it and changes nothing itself.
 */
import type { ReactNode } from "react";
import { event } from "../core/events";
import { useApp, useQuery } from "../core/view";
import { type Action, useAction } from "./action";
import { classes } from "./colors";
import { fuzzySearch } from "./fuzzy";
import { Icon } from "./Icon";
import { useFocusOnce } from "./instance";
import { useListKeys } from "./use-list-keys";

export type CollaboratorChoice = {
  readonly accountId: string;
  readonly name: string;
  /** The face and name, as lists of people draw them. */
  readonly row: ReactNode;
};

type CollaboratorSelectProps = {
  /** One for each account, as sharing tells them. */
  readonly collaborators: readonly CollaboratorChoice[];
  /**
   * Read again on each render, so it must give its ids every time; an iterator that is used up
   * would leave no row marked.
   */
  readonly selected: Iterable<string>;
  /**
   * Called for rows that are already selected too, so the caller decides whether that takes the
   * person out again.
   */
  readonly onSelect: (accountId: string) => void;
  readonly onDismiss: Action<void>;
};

/**
 * In pixels. The list is at most 128 high, so about three and a half rows show and the cut one
 * hints at more.
 */
const ROW = 36;
/**
 * Fixed keys, so two of these lists open at once would share their filter and active row.
 */
const queryKey = ":collab-select/query";
const indexKey = ":collab-select/index";

/** Picks people out of those who share a draft. */
export function CollaboratorSelect({
  collaborators,
  selected,
  onSelect,
  onDismiss,
}: CollaboratorSelectProps) {
  const { dispatch, text } = useApp();
  const run = useAction();
  const focusOnce = useFocusOnce<HTMLInputElement>({ preventScroll: true });
  const stored = useQuery(":ui/setting-value", queryKey);
  const counter = Number(useQuery(":ui/setting-value", indexKey) ?? 0);
  // Trimmed for the search only, while the field keeps its spaces. A filter of nothing but spaces
  // shows everybody.
  const query = typeof stored === "string" ? stored.trim() : "";
  const rows = query
    ? fuzzySearch(query, collaborators, ({ name }) => name).map(({ item }) => item)
    : collaborators;
  const chosen = new Set(selected);
  // Positions count within the filtered `rows`, the same list that is drawn, so the key press
  // picks the person who is highlighted. Without a position nothing is chosen.
  const keys = useListKeys({
    count: rows.length,
    counter: [counter, (value) => dispatch(event(":ui/set-value", { setting: indexKey, value }))],
    onChoose: (position) => (position === undefined ? undefined : onSelect(rows[position]!.accountId)),
    onDismiss: () => run(onDismiss, undefined),
  });
  return (
    <div className="filter-list">
      <label className="filter-field">
        <Icon icon=":sidebar/search" color=":muted" size={16} />
        <input
          ref={focusOnce}
          type="text"
          defaultValue={typeof stored === "string" ? stored : ""}
          aria-label={text("ui/filter", "Filter")}
          placeholder="Filter..."
          autoComplete="off"
          onChange={(change) =>
            dispatch(event(":ui/set-value", { setting: queryKey, value: change.target.value }))
          }
          onKeyDown={keys.onKeyDown}
        />
      </label>
      <div ref={keys.listRef} className="overflow-y-auto" style={{ maxHeight: 128 }}>
        {rows.map(({ accountId, row }, index) => (
          <button
            key={accountId}
            data-row={index}
            type="button"
            aria-pressed={chosen.has(accountId)}
            className={classes(
              "list-row",
              chosen.has(accountId) && "is-selected",
              index === keys.active && "bg-light-ui-off",
            )}
            style={{ height: ROW }}
            onClick={() => onSelect(accountId)}
          >
            <span className="flex-g1">{row}</span>
            {chosen.has(accountId) && <Icon icon=":connection/ok" size={16} color=":primary" />}
          </button>
        ))}
      </div>
    </div>
  );
}
