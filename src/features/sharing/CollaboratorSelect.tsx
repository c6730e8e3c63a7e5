import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { type Action, useAction } from "@client/ui/buttons/action";
import { Avatar } from "@client/ui/displays/Avatar";
import { displayName } from "@client/ui/displays/people";
import { Icon } from "@client/ui/icons/Icon";
import { FilterField } from "@client/ui/inputs/FilterField";
import { useInstanceId } from "@client/ui/instance";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { optionId } from "@client/ui/lists/OptionList";
import { useListKeys } from "@client/ui/lists/use-list-keys";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { type Collaborator, effectiveCollab } from "@features/drafts/collaborators";
import { lookup } from "@model/data";
import { useEffect, useRef } from "react";

type CollaboratorSelectProps = {
  readonly collaboratorIds: readonly string[];
  /** Ids of accounts. */
  readonly selected: Iterable<string>;
  readonly onSelect: (accountId: string) => void;
  readonly onDismiss: Action<void>;
};

const queryKey = ":collab-select/query";
const indexKey = ":collab-select/index";

/** One face for each account, however many shares it holds. */
function usePeople(collaboratorIds: readonly string[]) {
  const all = useQuery(":collaborators/all");
  // Safe: the service keeps whole records there.
  const records = collaboratorIds.flatMap((id) => (lookup(all, id) as Collaborator | undefined) ?? []);
  const accountIds = [...new Set(records.flatMap((record) => record["account-id"] ?? []))];
  const accounts = useAnswers(":account-info", accountIds);
  return accountIds.map((id, index) => ({
    ...accounts[index],
    id,
    name: displayName(accounts[index]),
    color: effectiveCollab(records.filter((record) => record["account-id"] === id))?.info?.color,
  }));
}

/** Picks people out of those who share a draft. */
export function CollaboratorSelect(props: CollaboratorSelectProps) {
  const { onSelect } = props;
  const { dispatch, text } = useApp();
  const run = useAction();
  const listId = `${useInstanceId()}-listbox`;
  const query = String(useQuery(":ui/setting-value", queryKey) ?? "");
  const counter = Number(useQuery(":ui/setting-value", indexKey) ?? 0);
  const people = usePeople(props.collaboratorIds);
  const rows = query.trim() ? fuzzySearch(query, people, ({ name }) => name).map(({ item }) => item) : people;
  const chosen = new Set(props.selected);
  // The next one must not start with this text.
  const reset = useRef(() => dispatch(event(":ui/reset-values", { settings: [queryKey, indexKey] })));
  useEffect(() => reset.current, []);
  const keys = useListKeys({
    count: rows.length,
    counter: [counter, (value) => dispatch(event(":ui/set-value", { setting: indexKey, value }))],
    onChoose: (position) => (position === undefined ? undefined : onSelect(rows[position]!.id)),
    onDismiss: () => run(props.onDismiss, undefined),
  });
  return (
    <div className="filter-list">
      <FilterField
        listId={listId}
        activeId={optionId(listId, keys.active)}
        defaultValue={query}
        onText={(value) => dispatch(event(":ui/set-value", { setting: queryKey, value }))}
        onKeyDown={keys.onKeyDown}
      />
      <div
        ref={keys.listRef}
        id={listId}
        role="listbox"
        tabIndex={-1}
        aria-multiselectable
        aria-label={text("collab/collaborators", "Collaborators")}
        className="overflow-y-auto"
        style={{ maxHeight: 128 }}
        onMouseDown={(press) => press.preventDefault()}
      >
        {rows.map((person, position) => (
          <button
            key={person.id}
            id={optionId(listId, position)}
            data-row={position}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={chosen.has(person.id)}
            className={classes(
              "list-row",
              chosen.has(person.id) && "is-selected",
              position === keys.active && "is-reached",
            )}
            style={{ height: 36 }}
            onClick={() => onSelect(person.id)}
          >
            <span className="flex" aria-hidden>
              <Avatar member={person} size={1.5} />
            </span>
            <span className="flex-g1 truncate">{person.name}</span>
            {chosen.has(person.id) && <Icon icon=":connection/ok" size={16} color=":primary" />}
          </button>
        ))}
      </div>
    </div>
  );
}
