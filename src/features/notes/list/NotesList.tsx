import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { ShortcutHint } from "@client/ui/displays/ShortcutKeys";
import { Icon } from "@client/ui/icons/Icon";
import { usePlaceName } from "@client/ui/kept-places";
import { OrderableItem } from "@client/ui/lists/OrderableList";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { orderEntries } from "@client/ui/overlays/move-entries";
import type { ParagraphId } from "@model/document/rich-text";
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { useDrops } from "../panel/use-drops";
import { KindChips, SearchField, Spinner } from "../parts";
import { useTextSetting } from "../state";
import { arrange, type Entry, entryAt, type Group, isNoteEntry } from "./arrange";
import { LIST_ID, listSettings, SEARCH_ID } from "./list-events";
import { NoteRow } from "./NoteRow";
import { useEntries } from "./use-entries";

const keyOf = (row: Entry | Group): string => ("item" in row ? row.item.id : `group ${row.kind.id}`);

const reorder = (after: ParagraphId | null, id: ParagraphId) =>
  event(":notes/reorder-in-sidebar", { "note-id": id, "after-id": after });

/** A note moves only inside its group, whose heading stands for the first place. */
const Movable = (props: { groupId: string; id: ParagraphId | null; children: ReactNode }) => (
  <OrderableItem
    listId={[":notes", props.groupId]}
    itemId={props.id}
    onDrop={reorder}
    indicator={<div className="drop-line" />}
  >
    {props.children}
  </OrderableItem>
);

function GroupHeading({ kind, isOpen }: Group) {
  const { dispatch, text } = useApp();
  const toggle = () => dispatch(event(":notes/toggle-filter-group", { "group-id": kind.id }));
  return (
    <Movable groupId={kind.id} id={null}>
      <button type="button" className="note-group" aria-expanded={isOpen} onClick={toggle}>
        <span className="truncate">
          {kind.name || <em>{text("notes/deleted-category", "deleted category")}</em>}
        </span>
        <Icon icon={isOpen ? ":caret/down" : ":caret/right"} size={10} noColor />
      </button>
    </Movable>
  );
}

function FootnotesRow() {
  const { dispatch, text } = useApp();
  const isOpen = useQuery(":notes/selected") === ":footnote";
  if (!useQuery(":footnotes/ids")?.length) return null;
  return (
    <div className={isOpen ? "note-row is-open" : "note-row"}>
      <button
        type="button"
        className="note-row-main"
        onClick={() => dispatch(event(":notes/select", { id: ":footnote" }))}
      >
        <Icon icon=":format/footnote" size={16} color=":muted" />
        {text("footnotes", "Footnotes")}
      </button>
    </div>
  );
}

type FootProps = { isEmpty: boolean; hiddenCount: number; query: string; showsKeys: boolean };

function ListFoot({ isEmpty, hiddenCount, query, showsKeys }: FootProps) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const showAll = [event(":notes.list/reset-filter"), event(":ui.input/focus", { "element-id": SEARCH_ID })];
  const more = hiddenCount > 0 && (
    <span className="notes-offer">
      <LinkButton removeDecorations onClick={showAll}>
        {text("notes/show-more", "Show %1 more", [hiddenCount])}
      </LinkButton>
      {showsKeys && <ShortcutHint shortcut=":notes.list/reset" small />}
    </span>
  );
  if (!isEmpty) return more;
  return (
    <EmptyState icon=":sidebar/note" title={text("notes/none", "No notes.")}>
      {more}
      {mayWrite && (
        <span className="notes-offer">
          <LinkButton fontSize="f7" color=":primary" onClick={event(":notes.list/create-from-search-input")}>
            {query
              ? text("notes/create-named", 'Create "%1"', [query])
              : text("notes/create-one", "Create one")}
          </LinkButton>
          {showsKeys && <ShortcutHint shortcut=":notes.list/create" small />}
        </span>
      )}
    </EmptyState>
  );
}

export function NotesList() {
  const { dispatch, text } = useApp();
  const entries = useEntries();
  const categories = useQuery(":notes/shown-categories");
  const collapsed = useQuery(":notes/collapsed-groups");
  const briefId = useQuery(":notes/brief-id");
  const importing = useQuery(":notes/importing") ?? [];
  const mayWrite = Boolean(useQuery(":write-access?"));
  const query = useTextSetting(listSettings.query);
  const chip = useTextSetting(listSettings.chip);
  const cursor = useQuery(":ui/setting-value", listSettings.cursor);
  const placeName = usePlaceName("notes");
  const [isSearching, setIsSearching] = useState(false);
  const { isOver, handlers } = useDrops({ takesFiles: useQuery(":plumetta?") && mayWrite });
  const { rows, shown, hiddenCount } = useMemo(
    () => arrange(entries, categories, { query, chip, collapsed, briefId }),
    [entries, categories, query, chip, collapsed, briefId],
  );
  const highlighted = isSearching && typeof cursor === "number" ? entryAt(shown, cursor) : undefined;
  const index = highlighted ? rows.indexOf(highlighted) : -1;
  useEffect(() => {
    if (index >= 0) dispatch(event(":notes.list/reveal", { index }));
  }, [dispatch, index]);

  const rowView = (_: number, row: Entry | Group) => {
    if (!("item" in row)) return <GroupHeading {...row} />;
    const { id } = row.item;
    const isHighlighted = row === highlighted;
    if (query || row.isBible || !mayWrite) return <NoteRow entry={row} isHighlighted={isHighlighted} />;
    const group = rows.flatMap((each) =>
      "item" in each && isNoteEntry(each) && !each.isBible && each.kind.id === row.kind.id
        ? each.item.id
        : [],
    );
    const moves = isNoteEntry(row) ? orderEntries(text, id, group, (after) => reorder(after, id)) : [];
    return (
      <Movable groupId={row.kind.id} id={id}>
        <NoteRow entry={row} isHighlighted={isHighlighted} moves={moves} />
      </Movable>
    );
  };
  const header = (
    <>
      {!query && <FootnotesRow />}
      {isOver && (
        <div className="notes-drop-banner">
          <Icon icon=":arrow/down" size={16} noColor />
          {text("notes/drop-to-upload", "Drop to upload")}
        </div>
      )}
      {importing.map(({ id, name }) => (
        <div key={id} className="note-row-main">
          <Spinner />
          <span className="truncate">{name}</span>
        </div>
      ))}
    </>
  );
  const isEmpty = rows.length === 0 && importing.length === 0;
  return (
    <div className="notes-list" {...handlers}>
      <div className="notes-filter">
        <SearchField
          id={SEARCH_ID}
          value={query}
          onText={(typed) => dispatch(event(":notes/apply-filters", { query: typed }))}
          onFocus={() => setIsSearching(true)}
          onBlur={() => {
            setIsSearching(false);
            dispatch(event(":ui/set-value", { setting: listSettings.cursor, value: null }));
          }}
        />
        <KindChips
          kinds={entries.filter(isNoteEntry).map(({ kind }) => kind)}
          categories={categories}
          chosen={chip}
          onChoose={(id) => dispatch(event(":notes/toggle-filter-group", { "group-id": id, "chip?": true }))}
        />
      </div>
      <WindowedList
        refId={LIST_ID}
        placeName={placeName}
        items={rows}
        itemKey={keyOf}
        itemView={rowView}
        estimatedHeight={32}
        header={header}
        footer={
          <ListFoot
            isEmpty={isEmpty}
            hiddenCount={hiddenCount}
            query={query.trim()}
            showsKeys={isSearching}
          />
        }
      />
    </div>
  );
}
