/*
 * Lists the contacts of the current project that match a search, with a tick for each chosen one.
 * The search text lives in the app's state, where the field writes it and the next render reads it
 * to narrow the list. The choice belongs to the caller: clicks only call `onAdd` or `onRemove`,
 * and ticks follow the `chosen` that comes back. The button above the list acts on the shown
 * contacts alone, so those hidden by the search keep their state.
 */
import type { CSSProperties } from "react";
import { useApp, useQuery } from "../core/view";
import { LinkButton } from "./buttons";
import { Checkbox } from "./Checkbox";
import {
  type Candidate,
  CandidateView,
  entryKey,
  matchingCandidates,
  type PeopleProps,
  useCandidates,
} from "./people";
import { TextInput } from "./TextInput";

const inputId = "contacts-list-input";
const searchKey = [":select/contacts-list", inputId, ":input"];

/** Everybody whom the current project knows, to be ticked. */
export function ContactsList(props: PeopleProps & { readonly contentStyle?: CSSProperties }) {
  const { chosen, onAdd, onRemove } = props;
  const { text } = useApp();
  const search = String(useQuery(":ui/setting-value", searchKey) ?? "");
  const shown = matchingCandidates(search, useCandidates(useQuery(":project/current-id")));
  // Compared by key, since an entry in `chosen` need not be the same object as the candidate's.
  const chosenKeys = new Set(chosen.map(entryKey));
  const isChosen = ({ entry }: Candidate) => chosenKeys.has(entryKey(entry));
  // `every` is true for an empty list, so without the length check the button would offer to
  // unselect when nothing is found.
  const areAllChosen = shown.length > 0 && shown.every(isChosen);
  // Goes by the choice as of this render. The button relies on that: with one of three chosen it
  // passes on only the other two, which are added; with all three chosen it passes on all, and
  // each is removed.
  const toggle = (candidate: Candidate) => (isChosen(candidate) ? onRemove : onAdd)(candidate.entry);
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
        role="listbox"
        aria-multiselectable
        aria-label={text("select/contacts", "Contacts")}
        tabIndex={-1}
        className="overflow-y-auto f7"
        style={{ maxHeight: "12rem", ...props.contentStyle }}
      >
        {shown.length === 0 && <div className="list-note">{text("select/no-contacts", "No contacts")}</div>}
        {shown.map((candidate) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the box is what the keyboard reaches
          <div
            key={entryKey(candidate.entry)}
            role="option"
            tabIndex={-1}
            aria-selected={isChosen(candidate)}
            className="list-row"
            onClick={() => toggle(candidate)}
          >
            <Checkbox
              status={isChosen(candidate) ? ":checked" : ":unchecked"}
              size="0.875rem"
              aria-label={candidate.name}
            />
            <CandidateView candidate={candidate} />
          </div>
        ))}
      </div>
    </div>
  );
}
