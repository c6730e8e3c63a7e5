import { event } from "../core/events";
import { useApp, useQuery } from "../core/view";
import { lookup } from "../data";
import { type Collaborator, effectiveCollab } from "../drafts/collaborators";
import { Avatar } from "../ui/Avatar";
import { type Action, useAction } from "../ui/action";
import { classes } from "../ui/colors";
import { FilterField } from "../ui/FilterField";
import { fuzzySearch } from "../ui/fuzzy";
import { Icon } from "../ui/Icon";
import { useInstanceId } from "../ui/instance";
import { optionId } from "../ui/OptionList";
import { displayName } from "../ui/people";
import { useAnswers } from "../ui/use-answers";
import { useListKeys } from "../ui/use-list-keys";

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
