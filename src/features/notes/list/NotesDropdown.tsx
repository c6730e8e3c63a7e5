import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { useFocusOnce } from "@client/ui/instance";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import type { Paragraph } from "@model/document/paragraph";
import { useRef, useState } from "react";
import { BIBLE_ICON, useNoteKind } from "../note-kinds";
import { noIds, SearchField, Title } from "../parts";
import type { NoteLocation } from "../state";
import { type Entry, isNoteEntry, matching } from "./arrange";
import { EntryIcon } from "./NoteRow";
import { useEntries } from "./use-entries";

const MOST_RECENT = 5;
const MOST_FOUND = 50;

const flagOf = (location: NoteLocation) => [":nav-history/open?", location];

function Choices({ location, note }: Props) {
  const { dispatch, text } = useApp();
  const [query, setQuery] = useState("");
  const focusOnce = useFocusOnce<HTMLInputElement>({ preventScroll: true });
  const entries = useEntries().filter(isNoteEntry);
  const visited = new Set([note?.id, ...(useQuery(":notes/history", location) ?? noIds).toReversed()]);
  const recent = [...visited]
    .flatMap((id) => entries.find(({ item }) => item.id === id) ?? [])
    .slice(0, MOST_RECENT);
  const others = matching(
    query,
    query.trim() ? entries : entries.filter((entry) => !recent.includes(entry)),
  ).slice(0, MOST_FOUND);
  const choose = ({ item }: Entry) => {
    dispatch(event(":ui/toggle-off", { flag: flagOf(location) }));
    dispatch(event(":notes/select", { id: item.id, "research?": location === ":research" }));
  };
  const row = (entry: Entry) => (
    <button key={entry.item.id} type="button" className="note-row-main" onClick={() => choose(entry)}>
      <EntryIcon entry={entry} />
      <Title title={entry.title} indexes={entry.indexes} />
    </button>
  );
  return (
    <div className="notes-dropdown">
      <h3>{text("notes/recently-open", "Recently Open")}</h3>
      {recent.map(row)}
      <SearchField
        ref={focusOnce}
        id="notes-dropdown-search"
        value={query}
        onText={setQuery}
        onKeyDown={({ key }) => key === "Enter" && others[0] && choose(others[0])}
      />
      {others.map(row)}
      {others.length === 0 && <p>{text("notes/no-more", "No more notes found.")}</p>}
    </div>
  );
}

type Props = { readonly location: NoteLocation; readonly note: Paragraph | undefined };

/** Names the open note, and offers the others. */
export function NotesDropdown(props: Props) {
  const { location, note } = props;
  const { dispatch, text } = useApp();
  const trigger = useRef<HTMLButtonElement>(null);
  const flag = flagOf(location);
  const { icon } = useNoteKind(note);
  const isBible = useQuery(":paragraph/kind", note?.id) === undefined && note !== undefined;
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className="note-heading"
        aria-expanded={useOpen(flag)}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      >
        <Icon icon={isBible ? BIBLE_ICON : icon} size={14} noColor />
        <Title title={note ? (note.title?.t ?? "") : text("choose-one", "Choose one")} />
        <Icon icon=":caret/down" size={10} noColor />
      </button>
      <Popover
        open={flag}
        anchor={trigger}
        anchorCorner="bottom left"
        popoverCorner="top left"
        shadow
        autoFlip
        preventOverflow
      >
        <Choices {...props} />
      </Popover>
    </>
  );
}
