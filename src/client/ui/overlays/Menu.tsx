/*
 * Draws a list of entries as a menu, with an optional filter field, and opens further menus beside
 * the entries that have one. The query narrows the entries to rows, and those that can be chosen
 * are numbered for the keyboard. With a filter, the focus stays in the field and useListKeys moves
 * a mark through the rows; without one, usePanelKeys moves the focus itself. A submenu gets the
 * close function of the menu around it, so a choice deep inside closes the whole chain. Whether a
 * submenu is open is held in a flag made from the id of its row.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { isOfInputMethod, writesSign } from "@client/core/window/pressed-key";
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { type Action, useAction } from "../buttons/action";
import { useCopy } from "../buttons/CopyLinkButton";
import type { Cell } from "../cell";
import { ShortcutHint } from "../displays/ShortcutKeys";
import { BetaBadge, RadioMark } from "../displays/small-views";
import { Icon } from "../icons/Icon";
import { FilterField } from "../inputs/FilterField";
import { SwitchMark } from "../inputs/Switch";
import { useInstanceId } from "../instance";
import { useListKeys } from "../lists/use-list-keys";
import { classes, themeColor } from "../styles/colors";
import { closeLast } from "./escape";
import { isSeparator, type MenuItem, type MenuItems, matchingEntries, menuEntries } from "./menu-item";
import { type Flag, useOpen } from "./open-flag";
import { Popover } from "./Popover";

/**
 * A new option doesn't spread by itself: MenuButton hands on what menuKeys names, and a submenu
 * takes over what inherited lists, with its own menu-opts on top.
 */
export type MenuOptions = {
  readonly minWidth?: number | undefined;
  readonly width?: number | string | undefined;
  readonly maxWidth?: number | undefined;
  /** The entries from the last to the first, with the filter under them. */
  readonly reverse?: boolean | undefined;
  /**
   * Puts the filter in the menu and turns usePanelKeys off, since the field's keys go to
   * useListKeys instead.
   */
  readonly fuzzySearch?: boolean | undefined;
  readonly searchPlaceholder?: string | undefined;
  /**
   * Leaves out the blank place that entries without an icon otherwise get when another entry has
   * one.
   */
  readonly noForceLeftMargin?: boolean | undefined;
  /** Closes the menu; else the close target is set to false. */
  readonly shadowEvent?: Action<void> | undefined;
  /**
   * Filled along with the menu's own refs. An entry uses it to reach the rows of a submenu that is
   * already drawn.
   */
  readonly menuRef?: RefObject<HTMLDivElement | null> | undefined;
  readonly menuClass?: string | undefined;
  readonly nested?: boolean | undefined;
  /** The flag that the menu itself is open by; submenus keep it on. */
  readonly parentFlag?: Flag | undefined;
  readonly keepOpenOnClick?: boolean | undefined;
  readonly compact?: boolean | undefined;
  /**
   * Not used for this menu's own place; it goes to the popovers of its submenus.
   */
  readonly preventOverflow?: boolean | undefined;
  readonly "aria-label"?: string | undefined;
};

type MenuProps = MenuOptions & {
  readonly items: MenuItems;
  readonly closeTarget?: Cell<boolean> | undefined;
};

/** What the menu tells each of its entries. */
type EntryOptions = MenuOptions & {
  readonly close: () => void;
  readonly isSelected: boolean;
  readonly reserveIconSpace: boolean;
  readonly reserveRightMargin: boolean;
};

/**
 * A disabled or loading entry also gets aria-disabled, which keeps it out of entrySelector and so
 * out of reach of the arrows in a menu without a filter.
 */
const canRun = (item: MenuItem) => !item["disabled?"] && !item["loading?"];

/**
 * The result may be called for an entry without a copy-value, or with an empty one, and then does
 * nothing. The copying isn't awaited, so the entry's action and the closing go on at once.
 */
function useCopyValue(): (item: MenuItem) => void {
  const copy = useCopy();
  return ({ "copy-value": value, "clipboard-query": query, "clipboard-events": events }) => {
    if (value) void copy({ value, query, events });
  };
}

export function Menu(props: MenuProps) {
  const { items, closeTarget, ...options } = props;
  const { fuzzySearch: hasFilter, reverse = false, shadowEvent } = options;
  const run = useAction();
  const { text } = useApp();
  const copyValue = useCopyValue();
  // The effect that fills this has no dependencies and runs after each render. It settles because
  // setting an equal string doesn't lead to another round.
  const [activeId, setActiveId] = useState<string>();
  const [query, setQuery] = useState("");
  const [isFiltering, setFiltering] = useState(false);
  const panel = useRef<HTMLDivElement | null>(null);

  const entries = menuEntries(items);
  const shown = matchingEntries(query, entries);
  // Positions count in this list and not in the rows: a header, A, a separator and B give A 0 and
  // B 1, while the header and the separator get -1 from indexOf. Disabled entries are counted too,
  // and onChoose turns them away.
  const choices = shown.filter((item) => !isSeparator(item) && !item["header?"]);
  // In a submenu shadowEvent is the close of the menu around it, so the call climbs to the
  // outermost menu. With neither a shadowEvent nor a close target, nothing happens.
  const close = () => (shadowEvent ? run(shadowEvent, undefined) : closeTarget?.set(false));

  // Reversing turns round only the drawn rows; choices keeps its order, so a position can index it
  // directly in both cases.
  const keys = useListKeys<HTMLDivElement>({
    count: choices.length,
    isReversed: reverse,
    onDismiss: close,
    onChoose(position, key) {
      const item = position === undefined ? undefined : choices[position];
      // An entry with just a toggle or a submenu isn't run from here: the choice is ignored and
      // the menu stays open.
      if (!item || !(item["on-click"] || item["copy-value"]) || !canRun(item)) return;
      copyValue(item);
      run(item["on-click"], key);
      close();
    },
  });
  // The mark shows only while the field has the focus. It is compared by identity with the rows,
  // which works because choices holds the same objects as shown.
  const selected = isFiltering && keys.active !== undefined ? choices[keys.active] : undefined;
  // Each entry makes its own id.
  useEffect(() => setActiveId(panel.current?.querySelector(":scope > .is-selected")?.id));
  // A reversed menu begins at its lower end, also when it is too long to show whole.
  useEffect(() => {
    // Runs at the start and when reverse changes, but not when the query does, so typing doesn't
    // scroll the list from here.
    if (reverse) panel.current?.scrollTo({ top: panel.current.scrollHeight });
  }, [reverse]);
  const panelKeys = usePanelKeys(panel, {
    isOff: Boolean(hasFilter),
    isNested: Boolean(options.nested),
    close,
  });
  // Needed with a filter as well, for as long as the focus is still in the text. Once it is in the
  // field, it lies inside a menu and the listener leaves the keys alone.
  useKeysOfText(panel, close);

  // Losing the focus clears the mark but not the query, so the rows stay narrowed.
  const field = hasFilter && (
    <FilterField
      isBelow={reverse}
      activeId={activeId}
      placeholder={options.searchPlaceholder}
      onText={setQuery}
      onFocus={() => setFiltering(true)}
      onBlur={() => setFiltering(false)}
      onKeyDown={keys.onKeyDown}
    />
  );
  // This and the right margin are worked out from all the entries, not from the shown ones, so the
  // labels don't shift sideways while the query narrows the list.
  const reserveIconSpace =
    !options.noForceLeftMargin && entries.some((item) => item.icon !== undefined || item["select?"]);
  const reserveRightMargin = entries.some((item) => item.toggle !== undefined);
  // With the index as key, a row's id and its submenu flag belong to the place in the list: after
  // a change of the query, the same row may draw another entry.
  const rows = shown.map((item, index) => (
    <MenuItemView
      // biome-ignore lint/suspicious/noArrayIndexKey: entries have no other name that is theirs alone
      key={index}
      item={item}
      {...options}
      close={close}
      position={choices.indexOf(item)}
      isSelected={item === selected}
      reserveIconSpace={reserveIconSpace}
      reserveRightMargin={reserveRightMargin}
    />
  ));
  return (
    <div
      ref={(element) => {
        // React fills refs before the layout effects of the component run, so usePanelKeys finds
        // the panel at its first run. When the menu goes, the holders are set to null.
        panel.current = element;
        keys.listRef.current = element;
        if (options.menuRef) options.menuRef.current = element;
      }}
      role="menu"
      tabIndex={-1}
      aria-label={options["aria-label"]}
      className={classes(
        "menu",
        options.compact && "is-compact",
        options.nested && "is-nested",
        options.menuClass,
      )}
      style={{ minWidth: options.minWidth ?? 200, width: options.width, maxWidth: options.maxWidth }}
      onKeyDown={panelKeys}
      // A click between the entries is none on the row that the menu belongs to.
      onClick={(click) => click.stopPropagation()}
    >
      {!reverse && field}
      {reverse ? rows.reverse() : rows}
      {query && rows.length === 0 && (
        <div className="list-note">{text("ui/nothing-found", "Nothing found")}</div>
      )}
      {reverse && field}
    </div>
  );
}

/** Such as the search that an entry opens beside the menu: what opens later lies behind it in the page. */
const isOpenedFrom = (panel: Element | null, field: Element): boolean =>
  Boolean(
    panel &&
      field.closest(".overlay-layer") &&
      panel.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING,
  );

/**
 * A menu that was opened by pointer leaves the caret in the text. Escape closes it before the field hears the key, and
 * it goes when somebody writes on.
 */
export function useKeysOfText(panel: RefObject<HTMLElement | null>, close: () => void): void {
  // Keeps the close of the latest render, so the listener can stay on the window between renders
  // without calling an old one.
  const latest = useRef(close);
  latest.current = close;
  useEffect(() => {
    // A menu that is drawn as part of the page is not closed by writing elsewhere.
    if (!panel.current?.closest(".overlay-layer")) return;
    const hear = (key: globalThis.KeyboardEvent) => {
      const { activeElement: active } = document;
      // Leaves the key alone if something has already taken it, if the menu is inert, or if the
      // focus is in nothing that can be edited.
      if (key.defaultPrevented || panel.current?.closest("[inert]") || !active?.matches(":read-write"))
        return;
      if (active.closest('[role="menu"]') || isOpenedFrom(panel.current, active)) return;
      // Apart from Escape, the key isn't held back here: Backspace closes the menu and still
      // deletes in the text.
      if (key.key === "Escape") closeLast(key);
      else if (writesSign(key) || isOfInputMethod(key) || /^(Enter|Backspace|Delete)$/.test(key.key))
        latest.current();
    };
    window.addEventListener("keydown", hear, { capture: true });
    return () => window.removeEventListener("keydown", hear, { capture: true });
  }, [panel]);
}

/**
 * Takes in menuitem and menuitemcheckbox, but no headers, separators or disabled entries. Only
 * direct children of the panel count, so the rows of a submenu are never mixed in.
 */
const entrySelector = ':scope > [role^="menuitem"]:not([aria-disabled="true"])';

type PanelKeys = { readonly isOff: boolean; readonly isNested: boolean; readonly close: () => void };

/**
 * The keys of a menu without a filter. Opened by key, it takes the focus at once; opened by pointer, it leaves
 * the focus in the text until somebody presses an arrow.
 */
export function usePanelKeys(
  panel: RefObject<HTMLElement | null>,
  { isOff, isNested, close }: PanelKeys,
): (key: KeyboardEvent) => void {
  // Read from the page at each call, in the order drawn, so ArrowDown goes down in a reversed menu
  // too and filtered or newly disabled rows need no bookkeeping.
  const entries = () => Array.from(panel.current?.querySelectorAll<HTMLElement>(entrySelector) ?? []);
  // Negative positions count from the end, so -1 is the last entry. In an empty menu nothing takes
  // the focus.
  const focusEntry = (position: number) => entries().at(position)?.focus({ preventScroll: false });
  const latest = useRef(focusEntry);
  latest.current = focusEntry;

  useLayoutEffect(() => {
    // A menu that is part of the page waits until somebody comes to it.
    if (isOff || !panel.current?.closest(".overlay-layer")) return;
    // A row on which ArrowRight was pressed counts as an opener too; that is how a submenu gets
    // the focus when it is drawn only after the key.
    const opener = document.activeElement;
    // A moment later, when the popover around it shows.
    if (opener?.matches('button:focus-visible, [aria-haspopup="menu"]:focus-visible')) {
      queueMicrotask(() => latest.current(0));
    }
    // A submenu is entered from its row, so it doesn't listen for arrows pressed out in the page.
    if (isNested) return;
    const reach = (key: globalThis.KeyboardEvent) => {
      if (panel.current?.closest("[inert]")) return;
      // Once the focus is in a menu, the handler returned below moves it; without this check the
      // arrow would jump back to the first or last entry.
      if (key.defaultPrevented || document.activeElement?.closest('[role="menu"]')) return;
      if (key.key !== "ArrowDown" && key.key !== "ArrowUp") return;
      key.preventDefault();
      key.stopPropagation();
      latest.current(key.key === "ArrowDown" ? 0 : -1);
    };
    // Before the editor, which would move the caret.
    window.addEventListener("keydown", reach, { capture: true });
    return () => window.removeEventListener("keydown", reach, { capture: true });
  }, [isOff, isNested, panel]);

  return (key) => {
    if (isOff) return;
    const all = entries();
    const current = all.indexOf(document.activeElement as HTMLElement);
    // With three entries, ArrowDown on the last gives (2 + 1) % 3 = 0, and ArrowUp on the first
    // gives 3 - 1 = 2. If none has the focus, current is -1, and the two give 0 and 2. In an empty
    // menu ArrowDown gives NaN, which finds no entry.
    const target = {
      ArrowDown: (current + 1) % all.length,
      ArrowUp: (current <= 0 ? all.length : current) - 1,
      Home: 0,
      End: -1,
    }[key.key];
    if (target !== undefined) focusEntry(target);
    else if (key.key === "Tab") close();
    else return;
    // Tab comes here as well, so it closes the menu without moving the focus on. Stopping the key
    // keeps it from the handlers of a menu around this one.
    key.preventDefault();
    key.stopPropagation();
  };
}

type ViewProps = EntryOptions & {
  readonly item: MenuItem;
  /** Among the entries that the arrows go through. */
  readonly position: number;
};

/**
 * Separators are split off before any hook runs. If the query puts an entry where a separator was,
 * React makes a new EntryView instead of finding a different number of hooks.
 */
function MenuItemView({ item, ...options }: ViewProps) {
  if (isSeparator(item)) return <hr className="menu-separator bn" />;
  return <EntryView item={item} {...options} />;
}

/**
 * The submenu is a child of the row in React's tree, so its keys and clicks bubble up to the row's
 * handlers wherever it is drawn. Several checks below exist for that.
 */
function EntryView({ item, position, ...options }: ViewProps) {
  const { close, isSelected, keepOpenOnClick, parentFlag } = options;
  const { dispatch } = useApp();
  const run = useAction();
  const copyValue = useCopyValue();
  const id = useInstanceId();
  const element = useRef<HTMLDivElement>(null);
  const submenu = useRef<HTMLDivElement>(null);
  const flag: Flag = [":nested-popover", id];
  const { popover, toggle } = item;
  const onClick = item["on-click"];
  // Hooks can't be left out for entries without a submenu, so those ask about false instead of a
  // flag.
  const isOpen = useOpen(popover ? flag : false);
  const isHeader = item["header?"];
  const hasAction = Boolean(onClick || toggle || popover || item["copy-value"]);

  const parent = parentFlag === undefined ? {} : { "parent-flag": parentFlag };
  const open = () => dispatch(event(":ui/popover-on", { flag, ...parent }));
  const hover = () => item["on-hover"] && dispatch(item["on-hover"]);

  // The menu may close with a submenu still open in it, and nobody leaves an entry that is gone.
  const isHeldOpen = useRef(isOpen);
  isHeldOpen.current = isOpen;
  useEffect(
    () => () => {
      // This cleanup outlives many renders, so it reads the ref; isOpen would still be the value
      // from the render that made it.
      if (isHeldOpen.current) dispatch(event(":ui/toggle-off", { flag: [":nested-popover", id] }));
    },
    [dispatch, id],
  );

  const click = (press: MouseEvent) => {
    press.stopPropagation();
    // Opening a submenu or flipping a switch leaves the menu open. The call comes before canRun,
    // so closing doesn't depend on whether the entry may run.
    if (!popover && !toggle && !keepOpenOnClick) close();
    if (!canRun(item)) return;
    copyValue(item);
    // An on-click wins over a toggle, and a toggle over a submenu. A submenu beside an on-click
    // still opens by hovering or by ArrowRight.
    if (onClick) run(onClick, press);
    else if (toggle) toggle();
    else if (popover) open();
  };
  const press = (key: KeyboardEvent) => {
    // Keys pressed inside the submenu bubble through here; without this, Enter on one of its rows
    // could click this row too.
    if (key.target !== element.current) return;
    if (key.key === " " || key.key === "Enter") {
      key.preventDefault();
      key.stopPropagation();
      // Goes through the click handler, so key and pointer follow the same rules for closing,
      // copying and running.
      element.current?.click();
    } else if (key.key === "ArrowRight" && popover && canRun(item)) {
      key.preventDefault();
      key.stopPropagation();
      open();
      // One that the pointer has opened is there already.
      submenu.current?.querySelector<HTMLElement>(entrySelector)?.focus();
    }
  };
  /** From inside the submenu: back to this entry. */
  const leaveSubmenu = (key: KeyboardEvent) => {
    // In a field the arrow moves the caret.
    const isBack = key.key === "ArrowLeft" && !(key.target instanceof HTMLInputElement);
    if (!isBack && key.key !== "Escape") return;
    key.preventDefault();
    // Keeps Escape from the menus around, so just this submenu closes.
    key.stopPropagation();
    dispatch(event(":ui/toggle-off", { flag }));
    // Puts the focus back on the row, so the next arrow goes on from here.
    element.current?.focus();
  };

  return (
    // biome-ignore lint/a11y: the role depends on what the entry does
    <div
      ref={element}
      id={id}
      data-row={position}
      role={isHeader ? "presentation" : toggle ? "menuitemcheckbox" : "menuitem"}
      aria-checked={toggle ? Boolean(item["active?"]) : undefined}
      aria-current={(!toggle && (item["active?"] || item.icon === ":ui/check")) || undefined}
      aria-disabled={canRun(item) ? undefined : true}
      aria-haspopup={popover ? "menu" : undefined}
      aria-expanded={popover ? isOpen : undefined}
      tabIndex={isHeader ? undefined : -1}
      title={typeof item.label === "string" && !isHeader ? item.label : undefined}
      style={{ anchorName: `--${id}` } as CSSProperties}
      className={classes(
        "menu-item",
        isHeader && "menu-head",
        options.compact && "is-compact",
        hasAction && "has-action",
        isSelected && "is-selected",
        isOpen && "is-open",
        item["label-color"] && themeColor(item["label-color"]),
        item.class,
      )}
      // The filter of its submenu may have the keyboard already.
      onMouseDown={(down) => down.preventDefault()}
      onClick={isHeader ? (press) => press.stopPropagation() : click}
      onKeyDown={press}
      onContextMenu={(press) => press.stopPropagation()}
      onPointerEnter={({ pointerType }) => {
        // A finger also causes enter and leave events: a tap would open the submenu, and lifting
        // the finger would ask for it to close. Touch opens it by the click alone.
        if (pointerType !== "mouse") return;
        hover();
        if (popover && canRun(item)) open();
      }}
      onPointerLeave={({ pointerType }) => {
        if (pointerType !== "mouse") return;
        hover();
        // React counts the submenu as part of the row, so moving the mouse straight onto it
        // doesn't come here.
        if (popover) dispatch(event(":ui/popover-off-soon", { flag, ...parent }));
      }}
    >
      {!isHeader && <EntryIcon item={item} isReserved={options.reserveIconSpace} />}
      <span className="flex-g1" style={{ maxWidth: options.maxWidth }}>
        <EntryLabel item={item} reserveRightMargin={options.reserveRightMargin} />
        {item.description && (
          <span className={classes("description", item["description-class"])}>{item.description}</span>
        )}
      </span>
      {popover && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the submenu inside
        <span className="contents" onKeyDown={leaveSubmenu}>
          <Popover
            open={flag}
            anchor={element}
            anchorCorner={item["popover-anchor"] ?? "top right"}
            popoverCorner="top left"
            flag={flag}
            parentId={id}
            transitionClass=":none"
            renderDelay={50}
            autoFlip
            sideAttached
            flipHorizontalAttach
            preventOverflow={options.preventOverflow}
          >
            {typeof popover === "function" ? (
              popover()
            ) : (
              <Menu
                {...inherited(options)}
                {...popover["menu-opts"]}
                items={popover.items}
                menuRef={submenu}
                shadowEvent={close}
                parentFlag={flag}
                nested
              />
            )}
          </Popover>
        </span>
      )}
    </div>
  );
}

/** What a submenu takes over from the menu around it. */
const inherited = ({ compact, keepOpenOnClick, maxWidth, preventOverflow }: EntryOptions): MenuOptions => ({
  compact,
  keepOpenOnClick,
  maxWidth,
  preventOverflow,
});

/**
 * The first that applies is drawn: the spinner, the radio mark, the icon, then the blank place. A
 * loading entry therefore hides its own icon.
 */
function EntryIcon({ item, isReserved }: { readonly item: MenuItem; readonly isReserved: boolean }) {
  const size = item["icon-size"] ?? 16;
  // Sizes are given in sixteenths of a rem: 16 gives 1rem and 20 gives 1.25rem. Only the blank
  // place uses this width.
  const width = { width: `${size / 16}rem` };
  if (item["loading?"]) {
    return (
      <span className="flex-cc flex-n spin">
        <Icon icon=":ui/spinner" color=":strong-muted" size={16} />
      </span>
    );
  }
  if (item["select?"]) return <RadioMark on={Boolean(item["active?"])} />;
  if (item.icon) {
    const isIdle = !item["on-click"] && !item.popover;
    const variant = item["icon-variant"];
    // An entry that can be used takes its icon-color, else its label-color, else the muted one.
    const color = isIdle ? ":muted" : (item["icon-color"] ?? (item["label-color"] || ":muted"));
    return <Icon icon={item.icon} size={size} color={color} {...(variant ? { variant } : {})} />;
  }
  return isReserved ? <span className="flex-n" style={width} /> : null;
}

function EntryLabel({
  item,
  reserveRightMargin,
}: {
  item: MenuItem;
  reserveRightMargin: boolean;
}): ReactNode {
  const { popover, toggle } = item;
  // Greys the label of a disabled entry and of one that does nothing. Headers do nothing either,
  // but are left out where the class is set.
  const isIdle = item["disabled?"] || !(toggle || item["on-click"] || popover || item["copy-value"]);
  // A submenu given as a function has no options to read a colour from.
  const caretColor = typeof popover === "object" ? popover["icon-color"] : undefined;
  const shortcut = item["shortcut-id"] ?? item.shortcut;
  return (
    <span
      className={classes("label-row", isIdle && !item["header?"] && "text-strong-muted", item["label-class"])}
    >
      <span className="truncate">{item.label}</span>
      {item["beta?"] && <BetaBadge />}
      {(shortcut || toggle || popover || reserveRightMargin) && (
        <span className="row-end gap2">
          {shortcut && <ShortcutHint shortcut={shortcut} />}
          {toggle ? (
            <SwitchMark on={Boolean(item["active?"])} disabled={item["disabled?"]} />
          ) : popover ? (
            <Icon icon=":caret/right" size={14} color={caretColor ?? ":strong-muted"} />
          ) : (
            reserveRightMargin && !shortcut && <span className="w2" />
          )}
        </span>
      )}
    </span>
  );
}
