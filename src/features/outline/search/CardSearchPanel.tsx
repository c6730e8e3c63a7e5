import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { optionId } from "@client/ui/lists/OptionList";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import type { Ids } from "@model/outline/outline";
import { Fragment, type KeyboardEvent, useEffect, useRef } from "react";
import { cardElementId } from "../cards/card-events";
import { CharacterFace, hueStyle, referencedIds } from "../cards/card-parts";
import { rowElementId } from "../contents/contents-events";
import type { Choice } from "./choices";
import { BOARD_FILTER_ID, type CardSearch, CONTENTS_FILTER_ID, SEARCH_INPUT_ID } from "./search-events";

const LIST_ID = "board-autocompleter-listbox";
const cancel = event(":cards/close-autocompleter", { "cancel-insert?": true });

function Hint({ search }: { readonly search: CardSearch }) {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  if (search.query !== "" && search.choices.length === 0)
    return text("board/nothing-found", "Nothing found for this search.");
  if (search.query !== "")
    return (
      <>
        <kbd>Enter ↵</kbd> {text("board/to-select", "to select/deselect")}
      </>
    );
  // A document has no storylines, characters or locations to create.
  if (search["note-link?"] || !(search["filter?"] || isDocument))
    return text("board/type-to-create", "Type to search or create new");
  return isDocument
    ? text("board/type-for-blocks", "Type to search for blocks")
    : text("board/type-for-elements", "Type to search for elements");
}

type OptionProps = {
  readonly choice: Choice;
  readonly index: number;
  readonly search: CardSearch;
  readonly connected: Ids;
};

function Option({ choice: { card, label }, index, search, connected }: OptionProps) {
  const { dispatch } = useApp();
  const row = useRef<HTMLDivElement>(null);
  const isActive = index === search.selection;
  const isConnected = card !== undefined && connected.includes(card.id);
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: "nearest" });
  }, [isActive]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the input handles the keys
    <div
      ref={row}
      id={optionId(LIST_ID, index)}
      role="option"
      tabIndex={-1}
      aria-selected={isConnected}
      className={classes("list-row", isActive && "is-selected board-autocompleter--active")}
      style={hueStyle(card?.color)}
      onClick={() => dispatch(event(":cards/autocompleter-choose", { selection: index }))}
    >
      {!card && <Icon icon=":ui/plus" size={16} noColor />}
      {card && !search["note-link?"] && (
        <span className="choice-mark">{isConnected && <Icon icon=":ui/check" size={12} noColor />}</span>
      )}
      {card?.kind === ":outline/character" && <CharacterFace character={card} />}
      <span className="choice-label truncate">{label}</span>
    </div>
  );
}

function Panel({ search }: { readonly search: CardSearch }) {
  const { dispatch, text } = useApp();
  const input = useRef<HTMLInputElement>(null);
  const isDocument = useQuery(":plumetta?");
  const isNarrow = useQuery(":window/narrow?");
  const filter = useQuery(":cards/filter-ids");
  const card = useQuery(":paragraph-raw", search["paragraph-id"] ?? "");
  const connected = search["filter?"] ? filter : search["note-link?"] ? [] : referencedIds(card);
  const placeholder = isDocument
    ? text("board/search-notes", "Search Notes...")
    : text("board/search-elements", "Search Elements...");
  // Whoever tags a card may type "#" before each name, as for the first.
  const nameIn = (typed: string) => (search["note-link?"] ? typed : typed.replace(/^#/, ""));
  const keyDown = (pressed: KeyboardEvent) => {
    const asked = {
      Escape: cancel,
      Enter: event(":cards/autocompleter-choose"),
      ArrowDown: event(":cards/move-autocompleter", { direction: ":down" }),
      ArrowUp: event(":cards/move-autocompleter", { direction: ":up" }),
    }[pressed.key];
    if (!asked) return;
    pressed.preventDefault();
    pressed.stopPropagation();
    dispatch(asked);
    // The panel stays open for the next one, whose name takes the place of this one's.
    if (pressed.key === "Enter") input.current?.select();
  };
  return (
    <div className="card-search">
      <div className="card-search-field">
        <input
          ref={input}
          id={SEARCH_INPUT_ID}
          className="bare-input"
          role="combobox"
          aria-expanded
          aria-controls={LIST_ID}
          aria-autocomplete="list"
          aria-activedescendant={search.choices.length > 0 ? optionId(LIST_ID, search.selection) : undefined}
          aria-label={placeholder}
          placeholder={placeholder}
          autoComplete="off"
          onChange={({ target }) =>
            dispatch(event(":cards/autocompleter-query", { query: nameIn(target.value) }))
          }
          onKeyDown={keyDown}
        />
        {search["filter?"] && (
          <LinkButton fontSize="f8" onClick={event(":cards/toggle-filter-ref", { "clear?": true })}>
            {text("board/clear-filters", "Clear filters")}
          </LinkButton>
        )}
        {isNarrow && <LinkButton onClick={cancel}>{text("cancel", "Cancel")}</LinkButton>}
      </div>
      <p className="card-search-note">
        <Hint search={search} />
      </p>
      <div
        id={LIST_ID}
        role="listbox"
        aria-label={placeholder}
        tabIndex={-1}
        onMouseDown={(press) => press.preventDefault()}
      >
        {search.choices.map((choice, index) => (
          <Fragment key={choice.card?.id ?? choice.label}>
            {choice.group && choice.group !== search.choices[index - 1]?.group && (
              <div role="presentation" className="card-search-note semibold">
                {choice.group}
              </div>
            )}
            <Option choice={choice} index={index} search={search} connected={connected} />
          </Fragment>
        ))}
      </div>
    </div>
  );
}

function anchorOf({ "paragraph-id": id, "sidebar?": isInSidebar }: CardSearch): Element | null {
  if (!id)
    return (
      document.getElementById(isInSidebar ? CONTENTS_FILTER_ID : BOARD_FILTER_ID) ??
      document.getElementById("board-page")
    );
  const card = document.getElementById(isInSidebar ? rowElementId(id) : cardElementId(id));
  return card?.querySelector("header:not(.column-header)") ?? card ?? document.activeElement;
}

/** The one open panel, at its caret, card or button. */
export function CardSearchPanel() {
  const search = useQuery(":cards/autocompleter");
  if (!search) return null;
  const { position } = search;
  const isOverToolbar = search["filter?"] && !search["sidebar?"];
  return (
    <Popover
      key={search["paragraph-id"]}
      open
      anchor={anchorOf(search)}
      contextMenuCoords={position}
      anchorCorner={isOverToolbar ? "top right" : "bottom left"}
      popoverCorner={isOverToolbar ? "bottom right" : "top left"}
      offset={[0, isOverToolbar ? -8 : 4]}
      autoFlip={!isOverToolbar}
      transitionClass=":none"
      shadowEvent={cancel}
    >
      <Panel search={search} />
    </Popover>
  );
}
