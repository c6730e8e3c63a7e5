import { type ReactNode, useRef } from "react";
import { event } from "../core/events";
import { useApp, useQuery } from "../core/view";
import { type Action, useAction } from "./action";
import { classes } from "./colors";
import { fuzzySearch } from "./fuzzy";
import { Icon } from "./Icon";
import { useFocusOnce } from "./instance";

export type CollaboratorChoice = {
  readonly accountId: string;
  readonly name: string;
  /** The face and name, as lists of people draw them. */
  readonly row: ReactNode;
};

type CollaboratorSelectProps = {
  /** One for each account, as sharing tells them. */
  readonly collaborators: readonly CollaboratorChoice[];
  readonly selected: Iterable<string>;
  readonly onSelect: (accountId: string) => void;
  readonly onDismiss: Action<void>;
};

const ROW = 36;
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
  const list = useRef<HTMLDivElement>(null);
  const stored = useQuery(":ui/setting-value", queryKey);
  const counter = Number(useQuery(":ui/setting-value", indexKey) ?? 0);
  const query = typeof stored === "string" ? stored.trim() : "";
  const rows = query
    ? fuzzySearch(query, collaborators, ({ name }) => name).map(({ item }) => item)
    : collaborators;
  const count = rows.length;
  const at = (position: number) => (count === 0 ? 0 : ((position % count) + count) % count);
  const active = at(counter);
  const chosen = new Set(selected);

  const move = (by: 1 | -1) => {
    dispatch(event(by > 0 ? ":ui/inc" : ":ui/dec", { setting: indexKey }));
    if (list.current) list.current.scrollTop = ROW * at(active + by);
  };
  return (
    <div className="filter-list">
      <label className="filter-field">
        <Icon icon=":sidebar/search" color=":muted" size={16} />
        <input
          ref={focusOnce}
          type="text"
          defaultValue={typeof stored === "string" ? stored : ""}
          aria-label={text("ui/filter", "Filter")}
          autoComplete="off"
          onChange={(change) =>
            dispatch(event(":ui/set-value", { setting: queryKey, value: change.target.value }))
          }
          onKeyDown={(key) => {
            if (key.key === "Enter" || key.key === "Tab") {
              const row = rows[active];
              if (row) onSelect(row.accountId);
            } else if (key.key === "Escape") run(onDismiss, undefined);
            else if (key.key === "ArrowDown") move(1);
            else if (key.key === "ArrowUp") move(-1);
            else return;
            key.preventDefault();
            key.stopPropagation();
          }}
        />
      </label>
      <div ref={list} className="overflow-y-auto" style={{ maxHeight: 128 }}>
        {rows.map(({ accountId, row }, index) => (
          <button
            key={accountId}
            type="button"
            aria-pressed={chosen.has(accountId)}
            className={classes(
              "list-row",
              chosen.has(accountId) && "is-selected",
              index === active && "bg-light-ui-off",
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
