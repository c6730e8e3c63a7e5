import { useApp } from "@client/core/views/view";
import { equal } from "@model/data";
import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { type Action, useAction } from "../buttons/action";
import { Icon, type IconId } from "../icons/Icon";
import { FilterField } from "../inputs/FilterField";
import { useInstanceId } from "../instance";
import { isSeparator, matchingEntries } from "../overlays/menu-item";
import { type Color, classes, themeColor } from "../styles/colors";
import { fold } from "./fuzzy";
import { useListKeys } from "./use-list-keys";

export type SelectEntry = {
  /** `":separator"` is a line. */
  readonly label: ReactNode;
  readonly value?: unknown;
  readonly icon?: IconId | undefined;
  readonly "icon-size"?: number;
  readonly color?: Color;
  readonly description?: ReactNode;
  readonly "description-class"?: string;
  readonly "disabled?"?: boolean;
  /** Done in place of what the list does with a choice. */
  readonly "on-click"?: Action<void>;
  readonly "active?"?: boolean;
  readonly key?: string;
  readonly id?: string;
  readonly style?: CSSProperties;
  readonly class?: string;
};

export type ListboxProps = {
  readonly entries: readonly SelectEntry[];
  readonly id?: string | undefined;
  readonly listboxId?: string | undefined;
  readonly activeValue?: unknown;
  readonly noneLabel?: ReactNode;
  readonly onSelect?: ((entry: SelectEntry) => void) | undefined;
  /** With it the first row clears the choice. */
  readonly onClear?: (() => void) | undefined;
  readonly title?: ReactNode;
  readonly fuzzySearch?: boolean | undefined;
  readonly searchPlaceholder?: string | undefined;
  readonly compact?: boolean | undefined;
  readonly fontSize?: string | undefined;
  readonly minWidth?: number | undefined;
  readonly width?: number | string | undefined;
  readonly matchWidth?: boolean | undefined;
  readonly justifyEnd?: boolean | undefined;
  readonly iconSize?: number | undefined;
  readonly "aria-label"?: string | undefined;
};

const isCurrent = (entry: SelectEntry, value: unknown) =>
  Boolean(entry["active?"]) || (value !== undefined && !isSeparator(entry) && equal(entry.value, value));

/** The id of a list that several elements refer to. */
export const listboxIdOf = ({ id, listboxId }: Pick<ListboxProps, "id" | "listboxId">): string =>
  listboxId ?? `${id ?? "selection"}-listbox`;

/**
 * The list of a select. A click in it travels on to whatever opened it, which closes it that way; a key that
 * chooses or dismisses clicks the panel for the same reason.
 */
export function Listbox(props: ListboxProps) {
  const { activeValue, compact, entries, fontSize = "f7", onClear } = props;
  const { text } = useApp();
  const run = useAction();
  const [query, setQuery] = useState("");
  const [isFiltering, setFiltering] = useState(false);
  const panel = useRef<HTMLDivElement | null>(null);
  const own = useInstanceId();
  const listboxId = listboxIdOf({ id: props.id ?? own, listboxId: props.listboxId });

  const shown = matchingEntries(query, entries);
  const choices = shown.filter((entry) => !isSeparator(entry));
  const close = () => panel.current?.click();

  const choose = (entry: SelectEntry) => {
    if (entry["disabled?"]) return;
    if (entry["on-click"]) run(entry["on-click"], undefined);
    else props.onSelect?.(entry);
  };
  // The row that clears stands first, so the arrows reach it after the last entry.
  const clearing = onClear && query.trim() === "" ? choices.length : undefined;
  const keys = useListKeys<HTMLDivElement>({
    count: choices.length + (clearing === undefined ? 0 : 1),
    onDismiss: close,
    onChoose(position) {
      if (position === undefined) return;
      if (position === clearing) onClear?.();
      else choose(choices[position]!);
      close();
    },
  });
  const active = isFiltering && keys.active !== undefined ? choices[keys.active] : undefined;
  const rowId = (entry: SelectEntry | undefined) => entry && `${listboxId}-option-${shown.indexOf(entry)}`;
  const isClearing = isFiltering && clearing !== undefined && keys.active === clearing;
  const clearingId = `${listboxId}-none`;

  // A long list opens at its current entry, once the popover has given it its height.
  useLayoutEffect(() => {
    if (props.fuzzySearch) return;
    const frame = requestAnimationFrame(() => {
      const row = panel.current?.querySelector<HTMLElement>('[aria-selected="true"]');
      if (row)
        panel.current?.scrollTo(0, row.offsetTop - (panel.current.clientHeight - row.offsetHeight) / 2);
    });
    return () => cancelAnimationFrame(frame);
  }, [props.fuzzySearch]);

  return (
    <div
      ref={(element) => {
        panel.current = element;
        keys.listRef.current = element;
      }}
      id={listboxId}
      role="listbox"
      tabIndex={-1}
      aria-label={typeof props.title === "string" ? props.title : props["aria-label"]}
      className={classes("listbox", compact && "is-compact", fontSize)}
      style={{ minWidth: props.matchWidth ? undefined : (props.minWidth ?? 256), width: props.width }}
      onKeyDown={props.fuzzySearch ? undefined : rowKeys(close)}
    >
      {props.fuzzySearch && (
        <FilterField
          listId={listboxId}
          activeId={isClearing ? clearingId : rowId(active)}
          placeholder={props.searchPlaceholder}
          onText={setQuery}
          onFocus={() => setFiltering(true)}
          onBlur={() => setFiltering(false)}
          onKeyDown={keys.onKeyDown}
        />
      )}
      {onClear && (
        <Row
          id={clearingId}
          position={clearing}
          isActive={isClearing}
          isSelected={false}
          justifyEnd={props.justifyEnd}
          onClick={onClear}
        >
          <span className="text-strong-muted">{props.noneLabel ?? text("ui/none", "None")}</span>
        </Row>
      )}
      {props.title && (
        <div className="menu-head" aria-hidden>
          {props.title}
        </div>
      )}
      {shown.map((entry, index) =>
        isSeparator(entry) ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line has no other name
          <hr key={`line ${index}`} className="menu-separator bn" aria-hidden />
        ) : (
          <Row
            key={entry.key ?? entry.id ?? index}
            id={rowId(entry)}
            position={choices.indexOf(entry)}
            entry={entry}
            isSelected={isCurrent(entry, activeValue)}
            isActive={entry === active}
            iconSize={props.iconSize}
            justifyEnd={props.justifyEnd}
            onClick={() => choose(entry)}
          >
            {entry.label}
          </Row>
        ),
      )}
    </div>
  );
}

const rowsOf = (list: Element) =>
  Array.from(list.querySelectorAll<HTMLElement>('[role="option"]:not([aria-disabled="true"])'));

const PAUSE_MS = 1000;
let typed = { text: "", at: 0 };

/** Letters lead to the row that begins with what is typed without a pause, or else to the first that has it. */
export function goToTyped(list: Element | null, pressed: KeyboardEvent): boolean {
  const { key, altKey, ctrlKey, metaKey, timeStamp: at } = pressed;
  if (!list || !/^\S$/u.test(key) || altKey || ctrlKey || metaKey) return false;
  typed = { text: (at - typed.at < PAUSE_MS ? typed.text : "") + fold(key), at };
  const rows = rowsOf(list).map((row) => [row, fold(row.textContent.trim())] as const);
  const found =
    rows.find(([, text]) => text.startsWith(typed.text)) ??
    rows.find(([, text]) => text.includes(typed.text));
  found?.[0].focus();
  return true;
}

/** The keys of a list without a filter, whose rows take the focus themselves. */
const rowKeys = (close: () => void) => (key: React.KeyboardEvent<HTMLElement>) => {
  const rows = rowsOf(key.currentTarget);
  const at = rows.indexOf(document.activeElement as HTMLElement);
  const next = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[key.key];
  if (next !== undefined) rows.at(next % rows.length)?.focus();
  else if ((key.key === "Enter" || key.key === " ") && at >= 0) rows[at]!.click();
  else if (key.key === "Tab" || key.key === "Escape") close();
  else if (!goToTyped(key.currentTarget, key.nativeEvent)) return;
  key.preventDefault();
  key.stopPropagation();
};

type RowProps = {
  readonly id?: string | undefined;
  readonly position?: number | undefined;
  readonly entry?: SelectEntry;
  readonly isSelected: boolean;
  readonly isActive?: boolean;
  readonly iconSize?: number | undefined;
  readonly justifyEnd?: boolean | undefined;
  readonly onClick: (click: MouseEvent) => void;
  readonly children: ReactNode;
};

function Row({ entry, iconSize = 16, isActive, isSelected, justifyEnd, ...row }: RowProps) {
  const isDisabled = Boolean(entry?.["disabled?"]);
  const ink = entry?.color && !isDisabled ? `${themeColor(entry.color)}-80` : undefined;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list handles the keys
    <div
      id={row.id}
      data-row={row.position}
      role="option"
      tabIndex={-1}
      aria-selected={isSelected}
      aria-disabled={isDisabled || undefined}
      className={classes(
        "list-row",
        isDisabled && "is-disabled",
        isActive && "is-selected",
        justifyEnd && "justify-end",
        entry?.class,
      )}
      style={entry?.style}
      onClick={row.onClick}
    >
      {entry?.icon && <Icon icon={entry.icon} size={iconSize} color={entry.color ?? ":muted"} />}
      <span className={classes("minw-0", !justifyEnd && "flex-g1")}>
        <span className={classes("db truncate", ink, isSelected && "medium primary")}>{row.children}</span>
        {entry?.description && (
          <span className={classes("description", entry["description-class"])}>{entry.description}</span>
        )}
      </span>
      {isSelected && <Icon icon=":ui/check" size={14} color=":primary" />}
    </div>
  );
}
