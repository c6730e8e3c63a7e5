import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { stepListOf } from "@client/shell/palette-steps";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import { keyCaptions } from "../shortcut-query";
import { type PaletteRow, paletteResults } from "./results";
import { PALETTE_FLAG } from "./state";
import "./palette.css";

const LIST_ID = "command-results";
const rowId = (idx: number) => `command-result-${idx}`;

type RowProps = { readonly row: PaletteRow; readonly idx: number; readonly isSelected: boolean };

function Row({ row, idx, isSelected }: RowProps) {
  const { dispatch } = useApp();
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (isSelected) element.current?.scrollIntoView({ block: "nearest" });
  }, [isSelected]);
  const chord = keyCaptions(row);
  return (
    // biome-ignore lint/a11y: the field has the keyboard and names the selected row
    <div
      ref={element}
      id={rowId(idx)}
      role="option"
      aria-selected={isSelected}
      className="palette-row"
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => dispatch(event(":commands.palette/run-index", { idx }))}
    >
      <span className="palette-icon">
        {row.icon && <Icon icon={row.icon} size={row["icon-size"] ?? 20} noColor />}
      </span>
      <span className="truncate">{row.descs[0]}</span>
      {row["matched-desc"] && <small className="truncate">{row["matched-desc"]}</small>}
      {chord && <ShortcutKeys chord={{ ...chord, "duplicate?": row["dimmed?"] }} active={isSelected} />}
    </div>
  );
}

/** From the middle of the window to that of the page, which the sidebars push aside. */
function wayToPage(): number {
  const page = document.getElementById(PAGE_CONTAINER_ID)?.getBoundingClientRect();
  return page?.width ? page.left + page.width / 2 - window.innerWidth / 2 : 0;
}

function useWayToPage(): number {
  const [way, setWay] = useState(wayToPage);
  useEffect(() => {
    const page = document.getElementById(PAGE_CONTAINER_ID);
    const observer = new ResizeObserver(() => setWay(wayToPage()));
    if (page) observer.observe(page);
    return () => observer.disconnect();
  }, []);
  return way;
}

function Palette() {
  const { dispatch, text } = useApp();
  const state = useQuery(":state");
  const { query = "", selected = 0, step, "loading?": isFetching } = state.commands ?? {};
  const rows = paletteResults({ state, text });
  const isLoading = isFetching || (rows.length === 0 && step && stepListOf(step)?.isLoading?.(state));
  const shift = useWayToPage();
  const input = useRef<HTMLInputElement>(null);
  // Opened again while it fades, the dialog is shown before its content is back.
  useLayoutEffect(() => input.current?.focus(), []);
  const leaveStep = (pressed: KeyboardEvent) => {
    if (pressed.key !== "Backspace" || query !== "" || !step) return;
    pressed.preventDefault();
    dispatch(event(":commands.palette/reset"));
  };
  return (
    <div className="command-palette" style={{ translate: `${shift}px` }}>
      <div className="palette-head">
        {step && <span className="palette-chip">{step.label}</span>}
        <input
          ref={input}
          id="command-input"
          className="bare-input"
          type="text"
          role="combobox"
          aria-expanded
          aria-autocomplete="list"
          aria-controls={LIST_ID}
          aria-activedescendant={rows[selected] && rowId(selected)}
          aria-label={step?.placeholder ?? text("commands/search-label", "Search commands")}
          placeholder={step?.placeholder ?? text("commands/search", "Search commands...")}
          autoComplete="off"
          spellCheck={false}
          value={query}
          onChange={({ target }) => dispatch(event(":commands.palette/set-query", { query: target.value }))}
          onKeyDown={leaveStep}
        />
        <IconButton
          icon=":ui/close"
          size={18}
          tooltip={text("close", "Close")}
          onClick={event(":commands.palette/close")}
        />
      </div>
      {isLoading ? (
        <div className="palette-list is-loading" role="status">
          <LoadingDots />
          {text("commands/loading", "Loading...")}
        </div>
      ) : (
        <div
          id={LIST_ID}
          role="listbox"
          aria-label={text("commands/list", "Commands")}
          className="palette-list"
        >
          {rows.length === 0 && (
            <p className="muted pa3">{text("support/empty-search", "No results found.")}</p>
          )}
          {rows.map((row, idx) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a row is known by its position
            <Row key={idx} row={row} idx={idx} isSelected={idx === selected} />
          ))}
        </div>
      )}
    </div>
  );
}

export const CommandPalette = () => (useOpen(PALETTE_FLAG) ? <Palette /> : null);
