import { useApp } from "@client/core/views/view";
import { displayName } from "@client/ui/displays/people";
import { Autocompleter } from "@client/ui/inputs/Autocompleter";
import { useAnswers } from "@client/ui/use-answers";
import { compareNames } from "@model/data";
import { AccountFace } from "../thread/parts";

type Props = {
  readonly accountIds: readonly string[];
  readonly above?: boolean;
  readonly isSorted?: boolean;
  readonly onSelect: (accountId: string) => void;
  readonly onDismiss: () => void;
};

/** Picks one of these accounts by name; those that haven't loaded are left out. */
export function AccountList({ accountIds, above, isSorted, onSelect, onDismiss }: Props) {
  const { text } = useApp();
  const known = useAnswers(":account-info", accountIds).flatMap((account) =>
    account?.id ? [{ id: account.id, name: displayName(account) }] : [],
  );
  return (
    <Autocompleter
      choices={isSorted ? known.toSorted((a, b) => compareNames(a.name, b.name)) : known}
      itemPath=":name"
      itemRenderFn={({ id, name }) => (
        <span className="flex-c gap2">
          <span aria-hidden className="flex">
            <AccountFace id={id} size={1.25} />
          </span>
          <span className="truncate">{name}</span>
        </span>
      )}
      pluralNoun={text("comments/collaborators-noun", "collaborators")}
      single
      above={above}
      onSelect={({ id }) => onSelect(id)}
      onDismiss={onDismiss}
    />
  );
}
