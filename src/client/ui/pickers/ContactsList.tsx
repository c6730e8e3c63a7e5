/*
 * Shows the project's contacts as a searchable checklist. The search text lives in the interface
 * state and narrows the candidates; the ticks come from the caller's `chosen`, compared by entry
 * key. A click, a key or the button for all goes through the same toggle, which calls `onAdd` or
 * `onRemove` and keeps no selection of its own.
 */
import { useApp, useQuery } from "@client/core/views/view";
import type { CSSProperties } from "react";
import { LinkButton } from "../buttons/buttons";
import {
  type Candidate,
  CandidateView,
  entryKey,
  matchingCandidates,
  type PeopleProps,
  useCandidates,
} from "../displays/people";
import { CheckMark } from "../inputs/Checkbox";
import { TextInput } from "../inputs/TextInput";
import { optionId } from "../lists/OptionList";
import { useListKeys } from "../lists/use-list-keys";
import { classes } from "../styles/colors";

const inputId = "contacts-list-input";
const listId = `${inputId}-listbox`;
/**
 * The field writes under this key and the list reads from it, so both must use the same one.
 */
const searchKey = [":select/contacts-list", inputId, ":input"];

/** Everybody whom the current project knows, to be ticked. */
export function ContactsList(props: PeopleProps & { readonly contentStyle?: CSSProperties }) {
  const { chosen, onAdd, onRemove } = props;
  const { text } = useApp();
  // A setting that was never written counts as an empty search.
  const search = String(useQuery(":ui/setting-value", searchKey) ?? "");
  const shown = matchingCandidates(search, useCandidates(useQuery(":project/current-id")));
  const chosenKeys = new Set(chosen.map(entryKey));
  const isChosen = ({ entry }: Candidate) => chosenKeys.has(entryKey(entry));
  // `every` is true for an empty list, hence the check of the length. With 5 shown and 2 of them
  // ticked, the button toggles the other 3; with all 5 ticked it toggles all 5. People hidden by
  // the search stay as they are.
  const areAllChosen = shown.length > 0 && shown.every(isChosen);
  // Chooses the callback by the present state, so calling it on a ticked candidate removes it.
  const toggle = (candidate: Candidate) => (isChosen(candidate) ? onRemove : onAdd)(candidate.entry);
  const keys = useListKeys({ count: shown.length });
  // Undefined when no row is reached or the position lies beyond a list that the search has
  // shortened.
  const active = keys.active === undefined ? undefined : shown[keys.active];
  const placeholder = text("select/search-contacts", "Search contacts...");
  return (
    <div className="flex-col gap2">
      <TextInput
        setting={searchKey}
        id={inputId}
        icon=":sidebar/search"
        defaultValue={search}
        placeholder={placeholder}
        aria-label={placeholder}
        autocompleteOff
        wrapperClass="w-100"
      />
      <LinkButton
        fontSize="f7"
        className="self-start ml2"
        disabled={shown.length === 0}
        onClick={() => shown.filter((candidate) => areAllChosen || !isChosen(candidate)).forEach(toggle)}
      >
        {areAllChosen ? text("select/unselect-all", "Unselect all") : text("select/select-all", "Select all")}
      </LinkButton>
      <div
        ref={keys.listRef}
        id={listId}
        role="listbox"
        aria-multiselectable
        aria-label={text("select/contacts", "Contacts")}
        aria-activedescendant={optionId(listId, keys.active)}
        tabIndex={0}
        onKeyDown={(key) => {
          // The arrows and other keys belong to the shared list handling; Space and Enter tick
          // here.
          if (key.key !== " " && key.key !== "Enter") return keys.onKeyDown(key);
          // Space would otherwise scroll the list.
          key.preventDefault();
          if (active) toggle(active);
        }}
        className="checklist overflow-y-auto f7"
        style={{ maxHeight: "12rem", ...props.contentStyle }}
      >
        {shown.length === 0 && <div className="list-note">{text("select/no-contacts", "No contacts")}</div>}
        {shown.map((candidate, position) => (
          // biome-ignore lint/a11y: the list has the focus and handles the keys
          <div
            key={entryKey(candidate.entry)}
            id={optionId(listId, position)}
            data-row={position}
            role="option"
            aria-selected={isChosen(candidate)}
            className={classes("list-row", candidate === active && "is-reached")}
            onClick={() => {
              // Moves the keyboard's place to the clicked row, so that the arrows go on from
              // there.
              keys.setActive(position);
              toggle(candidate);
            }}
          >
            <CheckMark status={isChosen(candidate) ? ":checked" : ":unchecked"} size="0.875rem" />
            <CandidateView candidate={candidate} />
          </div>
        ))}
      </div>
    </div>
  );
}
