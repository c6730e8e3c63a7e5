import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { RichText } from "@model/document/rich-text";
import { type ReactNode, useEffect, useRef } from "react";
import { Icon } from "../icons/Icon";
import { useFocusOnce, useInstanceId } from "../instance";
import { filterAutocompleteItems } from "../lists/autocomplete-items";
import { type FieldPath, textAt } from "../lists/fuzzy-searches";
import { useListKeys } from "../lists/use-list-keys";
import { type Color, classes, themeColor } from "../styles/colors";
import { CheckMark } from "./Checkbox";
import { FilterField } from "./FilterField";

export type Choice = {
  readonly id: string;
  readonly title?: RichText;
  readonly color?: Color | null;
  /** Drawn at the end of the row. */
  readonly "side-buttons"?: (option: {
    readonly isActive: boolean;
    readonly dismiss: () => void;
  }) => ReactNode;
};

type AutocompleterProps<Item extends Choice> = {
  readonly choices: readonly Item[];
  /** Where a choice has its text, when not in its title. */
  readonly itemPath?: FieldPath | undefined;
  readonly itemRenderFn?: ((choice: Item) => ReactNode) | undefined;
  readonly onSelect: (choice: Item) => void;
  readonly createNew?: boolean | undefined;
  readonly createNoun?: string | undefined;
  readonly onCreate?: ((text: string) => void) | undefined;
  readonly onDismiss: () => void;
  /** It closes after a choice. */
  readonly single?: boolean | undefined;
  /** Those that are chosen already. */
  readonly activeIds?: { has(id: Item["id"]): boolean } | undefined;
  readonly pluralNoun?: string | undefined;
  readonly listboxId?: string | undefined;
  /** The field is at the bottom and the list grows upwards from it. */
  readonly above?: boolean | undefined;
  readonly hideInput?: boolean | undefined;
};

const queryKey = ":ui.autocompleter/query";
const indexKey = ":ui.autocompleter/index";

/** Picks one or several of some choices by typing, or makes a new one out of the text. */
export function Autocompleter<Item extends Choice>(props: AutocompleterProps<Item>) {
  const { above, activeIds, choices, createNoun, hideInput, itemPath = ":title", pluralNoun, single } = props;
  const { dispatch, text } = useApp();
  const focusOnce = useFocusOnce<HTMLElement>({ preventScroll: true });
  const ownId = useInstanceId();
  const listboxId = props.listboxId ?? `${ownId}-listbox`;
  const query = String(useQuery(":ui/setting-value", queryKey) ?? "");
  const counter = Number(useQuery(":ui/setting-value", indexKey) ?? 0);
  const rows = filterAutocompleteItems(choices, query, {
    text,
    path: itemPath,
    "create-new?": props.createNew,
    "create-noun": createNoun,
  });
  const hasActive = rows.some(({ id }) => activeIds?.has(id));

  const reset = () => dispatch(event(":ui/reset-values", { settings: [queryKey, indexKey] }));
  // A click beside it closes it too, and the next one must not start with this text.
  const latestReset = useRef(reset);
  useEffect(() => latestReset.current, []);
  const close = () => {
    reset();
    props.onDismiss();
  };
  const choose = (row: (typeof rows)[number]) => {
    if ("create-new" in row) {
      props.onCreate?.(query);
      reset();
    } else props.onSelect(row);
    if (single) close();
  };
  const keys = useListKeys({
    count: rows.length,
    isReversed: above,
    counter: [counter, (value) => dispatch(event(":ui/set-value", { setting: indexKey, value }))],
    onChoose: (position) => (position === undefined ? undefined : choose(rows[position]!)),
    onDismiss: close,
  });

  const emptyHint =
    query === "" && props.createNew
      ? `${text("board/type-to-add-new", "Type to add new ")} ${createNoun ?? text("board/item", "item")}`
      : pluralNoun
        ? text("board/no-noun-found", "No %1 found for this search", [pluralNoun])
        : text("board/empty-choices", "Nothing found for this search.");
  const placeholder = text("search-noun-ellipsis", "Search %1...", [pluralNoun ?? ""]);
  const activeId = keys.active === undefined ? undefined : `list-box-${keys.active}`;
  const direction = above ? "column-reverse" : "column";
  return (
    <div className="filter-list flex relative z1000" style={{ width: 272, flexDirection: direction }}>
      {!hideInput && (
        <FilterField
          id="autocompleter-input"
          isBelow={above}
          listId={listboxId}
          activeId={activeId}
          aria-label={placeholder}
          placeholder={placeholder}
          value={query}
          onText={(value) => dispatch(event(":ui/set-value", { setting: queryKey, value }))}
          onKeyDown={(key) => {
            if (key.key !== "Backspace" || query !== "") return keys.onKeyDown(key);
            // The focus goes back to a text, where the key would delete a letter.
            key.preventDefault();
            close();
          }}
        />
      )}
      {!hideInput && (
        <div className="list-note flex-c gap1">
          {rows.length === 0 ? (
            emptyHint
          ) : (
            <>
              <span className="medium">Enter</span>
              <Icon icon=":ui/return" size={12} color=":muted" />
              {text("board/to-select-deselect", "to select/deselect")}
            </>
          )}
        </div>
      )}
      <div
        ref={(list) => {
          keys.listRef.current = list;
          // Without a field the list takes the keys itself.
          if (hideInput) focusOnce(list);
        }}
        id={listboxId}
        role="listbox"
        tabIndex={hideInput ? 0 : -1}
        aria-label={pluralNoun}
        aria-activedescendant={hideInput ? activeId : undefined}
        onKeyDown={hideInput ? keys.onKeyDown : undefined}
        aria-multiselectable={!single}
        className="flex overflow-y-auto"
        style={{ maxHeight: "43vh", flexDirection: direction }}
      >
        {rows.map((row, position) => {
          const choice = "create-new" in row ? undefined : row;
          const isActive = Boolean(choice && activeIds?.has(choice.id));
          const color = choice?.color ?? undefined;
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field handles the keys
            <div
              key={row.id}
              id={`list-box-${position}`}
              data-row={position}
              role="option"
              tabIndex={-1}
              aria-selected={isActive}
              className={classes(
                "list-row flex-n",
                position === keys.active && "is-selected board-autocompleter--active",
              )}
              onMouseDown={(press) => press.preventDefault()}
              onClick={(click) => {
                click.stopPropagation();
                choose(row);
              }}
            >
              {single ? (
                hasActive && (
                  <span className="w1 flex-n">
                    {isActive && <Icon icon=":phosphor/check" size={16} color=":primary" />}
                  </span>
                )
              ) : choice ? (
                <CheckMark status={isActive ? ":checked" : ":unchecked"} color={color} size="1rem" />
              ) : (
                <Icon icon=":ui/plus" size={16} color=":primary" />
              )}
              <span className={classes("flex-g1 truncate", color && `${themeColor(color)}-50`)}>
                {(choice && props.itemRenderFn?.(choice)) ?? textAt(row, itemPath)}
              </span>
              {choice?.["side-buttons"]?.({ isActive, dismiss: close })}
            </div>
          );
        })}
      </div>
    </div>
  );
}
