import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { getIn, isTruthy, type Keyword } from "@model/data";
import type { RichText } from "@model/document/rich-text";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import { type Action, useAction } from "../buttons/action";
import { IconButton } from "../buttons/IconButton";
import { RichTextLine } from "../displays/RichTextLine";
import { Icon, type IconId } from "../icons/Icon";
import { FilterField } from "../inputs/FilterField";
import { useInstanceId } from "../instance";
import { classes } from "../styles/colors";
import type { FuzzyOptions } from "./fuzzy";
import { type FieldPath, type FuzzyRow, fuzzySearchItems, textAt, valueAt } from "./fuzzy-searches";
import { optionId } from "./OptionList";
import { useListKeys } from "./use-list-keys";

type ListOptions<Item> = {
  /** The key or path of the text that is shown; the item itself without one. */
  readonly field?: FieldPath | undefined;
  readonly createNoun?: string | undefined;
  readonly onSelect: (item: Item) => void;
  readonly onCreate?: ((item: { readonly label: string }) => void) | undefined;
  /** Closes the list: with the chosen item, or without one on Escape. */
  readonly onDismiss: (item?: Item) => void;
  readonly noDismissOnSelect?: boolean | undefined;
  readonly highlightMatches?: boolean | undefined;
  readonly richtext?: boolean | undefined;
  readonly placeholder?: string | undefined;
  readonly width?: number | undefined;
  readonly maxHeight?: number | string | undefined;
  readonly lineClamp?: number | undefined;
  readonly large?: boolean | undefined;
  readonly itemClass?: string | undefined;
};

export type FuzzyListProps<Item> = ListOptions<Item> & {
  readonly items: readonly Item[];
  readonly searchKey?: FieldPath | undefined;
  readonly fuzzyOpts?: FuzzyOptions | undefined;
  /** The most rows while something is typed, the one for a new item included. */
  readonly maxResults?: number | undefined;
  /** The most rows before that. */
  readonly initialLimit?: number | undefined;
  readonly createNew?: boolean | undefined;
};

/** The row that makes a new item out of what was typed. */
const newRow = { "create-new": true } as const;
type Row<Item> = FuzzyRow<Item> | typeof newRow;

export function fuzzyRows<Item>(
  query: string,
  props: Omit<FuzzyListProps<Item>, "onSelect" | "onDismiss">,
): Row<Item>[] {
  const { createNew, field, initialLimit, items, maxResults } = props;
  const isBlank = query.trim() === "";
  // Spaces are a name too, though nothing to search for.
  const offersNew = Boolean(createNew) && query !== "";
  const limit = maxResults === undefined ? undefined : maxResults - (offersNew ? 1 : 0);
  const rows: FuzzyRow<Item>[] = isBlank
    ? items
        .filter((item) => field === undefined || isTruthy(valueAt(item, field)))
        .slice(0, initialLimit ?? limit)
        .map((item) => ({ item }))
    : fuzzySearchItems(query, props.searchKey ?? field, items, {
        ...props.fuzzyOpts,
        ...(limit === undefined ? {} : { limit }),
      });
  return offersNew ? [...rows, newRow] : rows;
}

type FilterOptions = Pick<FuzzyListProps<unknown>, "field" | "searchKey" | "fuzzyOpts" | "createNew"> & {
  /** The row for a new item counts too. */
  readonly limit?: number | undefined;
};

/** The rows for a list that suggests while one types: there the one for a new item comes first. */
export function autocompleteFilter<Item>(
  query: string,
  options: FilterOptions,
  items: readonly Item[],
): Row<Item>[] {
  const rows = fuzzyRows(query, { ...options, items, maxResults: options.limit });
  return rows.at(-1) === newRow ? [newRow, ...rows.slice(0, -1)] : rows;
}

/** A field over the items that match it, for panels in which one picks something. */
export function FuzzyList<Item>(props: FuzzyListProps<Item>) {
  const { initialLimit, items } = props;
  const { text } = useApp();
  const [query, setQuery] = useState("");
  const isBlank = query.trim() === "";
  const isCut = isBlank && initialLimit !== undefined && initialLimit < items.length;
  return (
    <RowList
      {...props}
      rows={fuzzyRows(query, props)}
      query={query}
      onQuery={setQuery}
      keyOf={(item, index) => String(getIn(item, [":id"]) ?? index)}
      // Where one can write something new, an empty list has nothing to tell yet.
      empty={isBlank && props.createNew ? undefined : text("ui/nothing-found", "Nothing found")}
      footer={
        isCut && (
          <div className="list-note">{text("fuzzy/search-to-show", "Search to show more results.")}</div>
        )
      }
    />
  );
}

type RemoteFuzzyListProps<Item> = ListOptions<Item> & {
  readonly fuzzyId: Keyword | readonly unknown[];
  /** Takes a key for itself when it returns true. */
  readonly onKeyDown?: ((key: string) => boolean | undefined) | undefined;
  readonly iconFirst?: boolean | undefined;
  readonly searching?: boolean | undefined;
};

/** The same list for a search that runs outside the view. */
export function RemoteFuzzyList<Item>(props: RemoteFuzzyListProps<Item>) {
  const { fuzzyId, onKeyDown, searching } = props;
  const { dispatch, text } = useApp();
  const [query, setQuery] = useState("");
  // Safe: whoever opened the search gave it these items.
  const rows = (useQuery(":fuzzy/results", fuzzyId) ?? []) as readonly FuzzyRow<Item>[];
  return (
    <RowList
      {...props}
      rows={rows}
      query={query}
      onQuery={(typed) => {
        setQuery(typed);
        dispatch(event(":fuzzy/set-query", { "fuzzy-id": fuzzyId, query: typed }));
      }}
      takesKey={onKeyDown}
      keyOf={(item, index) => String(getIn(item, [":fuzzy/key"]) ?? `${index} ${textAt(item, props.field)}`)}
      empty={
        searching ? (
          <span className="loader dib" role="status" aria-label={text("ui/loading", "Loading")} />
        ) : (
          text("ui/nothing-found", "Nothing found")
        )
      }
    />
  );
}

type RowListProps<Item> = ListOptions<Item> & {
  readonly rows: readonly Row<Item>[];
  readonly query: string;
  readonly onQuery: (query: string) => void;
  readonly keyOf: (item: Item, index: number) => string;
  readonly takesKey?: ((key: string) => boolean | undefined) | undefined;
  readonly iconFirst?: boolean | undefined;
  readonly empty: ReactNode;
  readonly footer?: ReactNode;
};

const stop = (event: { stopPropagation(): void }) => event.stopPropagation();

const iconOf = (item: unknown) => getIn(item, [":fuzzy/icon"]) as IconId | undefined;

function RowList<Item>(props: RowListProps<Item>) {
  const { large, query, rows, takesKey, width = 200 } = props;
  const { text } = useApp();
  const choose = (row: Row<Item>) => {
    const isNew = "create-new" in row;
    if (!props.noDismissOnSelect) props.onDismiss(isNew ? undefined : row.item);
    if (isNew) props.onCreate?.({ label: query });
    else props.onSelect(row.item);
  };
  const keys = useListKeys<HTMLDivElement>({
    count: rows.length,
    onDismiss: () => props.onDismiss(),
    onChoose(position) {
      const row = position === undefined ? undefined : rows[position];
      if (row) choose(row);
    },
  });
  const listId = `${useInstanceId()}-listbox`;
  const onKeyDown = (key: KeyboardEvent<HTMLElement>) => {
    if (takesKey?.(key.key)) {
      key.preventDefault();
      key.stopPropagation();
    } else keys.onKeyDown(key);
  };
  const rowClass = classes("list-row", large && "pv2", props.itemClass);
  return (
    // biome-ignore lint/a11y: it only keeps clicks from travelling on
    <div className="filter-list" style={{ width, maxWidth: width }} onClick={stop} onMouseDown={stop}>
      <FilterField
        listId={listId}
        activeId={optionId(listId, keys.active)}
        placeholder={props.placeholder ?? text("ui/type-to-filter", "Type to filter...")}
        onText={props.onQuery}
        onKeyDown={onKeyDown}
      />
      <div
        ref={keys.listRef}
        id={listId}
        role="listbox"
        tabIndex={-1}
        aria-label={text("ui/results", "Results")}
        // The field keeps the keys, also in a list that stays open after a choice.
        onMouseDown={(press) => press.preventDefault()}
        className="overflow-y-auto"
        style={{ maxHeight: props.maxHeight ?? 300 }}
      >
        {rows.map((row, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the field handles the keys
          <div
            key={"create-new" in row ? "create-new" : props.keyOf(row.item, index)}
            id={optionId(listId, index)}
            data-row={index}
            role="option"
            tabIndex={-1}
            aria-selected={index === keys.active}
            aria-current={("item" in row && iconOf(row.item) === ":ui/check") || undefined}
            className={classes(rowClass, index === keys.active && "is-selected")}
            onClick={() => choose(row)}
          >
            {"create-new" in row ? (
              <>
                <Icon icon=":ui/plus" size={16} noColor />
                <span className="truncate">
                  {text("ui/create-new", "Create new %1: '%2'", [props.createNoun ?? "", query])}
                </span>
              </>
            ) : (
              <ItemView row={row} {...props} />
            )}
          </div>
        ))}
        {rows.length === 0 && props.empty && <div className="list-note tc">{props.empty}</div>}
      </div>
      {props.footer}
    </div>
  );
}

type ItemAction = { readonly "on-click": Action<void>; readonly icon: IconId };

function ItemView<Item>({
  row,
  ...props
}: ListOptions<Item> & { row: FuzzyRow<Item>; iconFirst?: boolean | undefined }) {
  const run = useAction();
  const { item } = row;
  const clamp = `line-clamp-${props.lineClamp ?? (props.large ? 2 : 1)}`;
  const icon = iconOf(item);
  const subtext = getIn(item, [":subtext"]) as ReactNode;
  const action = getIn(item, [":action"]) as ItemAction | undefined;
  const drawing = icon && <Icon icon={icon} size={16} noColor />;
  return (
    <>
      {props.iconFirst && drawing}
      <span className="flex-g1">
        <span className={clamp}>
          <ItemText row={row} {...props} />
        </span>
        {subtext && <span className="description">{subtext}</span>}
      </span>
      {!props.iconFirst && drawing}
      {action && (
        <IconButton
          icon={action.icon}
          size={16}
          small
          hoverColor=":primary"
          onClick={() => run(action["on-click"], undefined)}
        />
      )}
    </>
  );
}

const LEAD = 32;

/** The text with its matched letters marked, from a little before the first of them. */
export function matchRuns(text: string, indexes: readonly number[]): readonly (readonly [string, boolean])[] {
  const from = Math.max((indexes[0] ?? 0) - LEAD, 0);
  const matched = new Set(indexes);
  const runs: [string, boolean][] = from > 0 ? [["...", false]] : [];
  for (let index = from; index < text.length; index++) {
    const isMatch = matched.has(index);
    const last = runs.at(-1);
    if (last && last[1] === isMatch) last[0] += text[index];
    else runs.push([text[index]!, isMatch]);
  }
  return runs;
}

function ItemText<Item>({
  row,
  field,
  highlightMatches,
  richtext,
}: ListOptions<Item> & { row: FuzzyRow<Item> }) {
  const shown = textAt(row.item, field);
  if (highlightMatches && row.indexes?.length && shown !== undefined) {
    return matchRuns(shown, row.indexes).map(([text, isMatch], index) =>
      // biome-ignore lint/suspicious/noArrayIndexKey: the runs of a text have no other name
      isMatch ? <b key={index}>{text}</b> : text,
    );
  }
  const value = valueAt(row.item, field);
  if (richtext) {
    // The field names the rich text or the letters in it.
    const holder =
      typeof value === "object" ? value : valueAt(row.item, Array.isArray(field) ? field.slice(0, -1) : []);
    // Safe: the caller says that rich text stands there.
    if (textAt(holder, ":t") !== undefined) return <RichTextLine value={holder as RichText} />;
  }
  return shown ?? String(value ?? "");
}
