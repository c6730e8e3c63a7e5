import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { ShownInput } from "@client/ui/inputs/ShownInput";
import { classes } from "@client/ui/styles/colors";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import type { OfResource } from "../resources/parts";
import { useMayWrite } from "../views/use-item";

const PAUSE_MS = 300;

/** A chosen suggestion brings its place along. What is typed and left is stored without one. */
export function AddressInput({ resource: { id, address } }: OfResource) {
  const { dispatch, text } = useApp();
  const listId = useId();
  const mayWrite = useMayWrite();
  const [typed, setTyped] = useState<string>();
  const [highlighted, setHighlighted] = useState(0);
  const unstored = useRef<string>(undefined);
  const search = useQuery(":autocompleter.maps/search");
  const results = (typed !== undefined && search?.["input-id"] === id && search.results) || [];
  const [store] = useState(() => (value = unstored.current, placeId?: string) => {
    unstored.current = undefined;
    setTyped(undefined);
    setHighlighted(0);
    if (value !== undefined)
      dispatch(event(":schedule/set-address", { "resource-id": id, value, "place-id": placeId }));
    dispatch(event(":autocompleter.maps/close"));
  });
  useEffect(() => () => store(), [store]);
  useEffect(() => {
    if (typed === undefined) return;
    const timer = setTimeout(
      () => dispatch(event(":autocompleter.maps/search", { "input-id": id, query: typed })),
      PAUSE_MS,
    );
    return () => clearTimeout(timer);
  }, [dispatch, id, typed]);

  const onKeyDown = (pressed: KeyboardEvent<HTMLInputElement>) => {
    const { key } = pressed;
    const chosen = results[highlighted];
    if (key === "ArrowDown") setHighlighted(Math.max(0, Math.min(highlighted + 1, results.length - 1)));
    else if (key === "ArrowUp") setHighlighted(Math.max(highlighted - 1, 0));
    // Suggestions for an earlier text take nothing from the one that stands there.
    else if (chosen && search?.query === typed && (key === "Enter" || key === "Tab"))
      store(chosen.description, chosen["place-id"]);
    else if (key === "Enter" || key === "Escape") pressed.currentTarget.blur();
    else return;
    pressed.preventDefault();
  };
  return (
    <div className="address-input">
      <ShownInput
        id="location-address-input"
        className="bare-input schedule-input"
        role="combobox"
        autoComplete="off"
        aria-label={text("schedule/address", "Address")}
        aria-expanded={results.length > 0}
        aria-controls={listId}
        aria-activedescendant={results[highlighted] && `${listId}-${highlighted}`}
        placeholder={text("schedule/address-placeholder", "Street address, city, state, zip")}
        readOnly={!mayWrite}
        value={typed ?? address ?? ""}
        onChange={({ target: { value } }) => {
          unstored.current = value;
          setTyped(value);
        }}
        onBlur={() => store()}
        onKeyDown={onKeyDown}
      />
      {search && !search.results && <LoadingDots small />}
      {address && mayWrite && (
        <IconButton
          icon=":ui/close"
          size={12}
          small
          tooltip={text("clear", "Clear")}
          onClick={() => store("")}
        />
      )}
      <div
        id={listId}
        role="listbox"
        hidden={results.length === 0}
        onMouseDown={(press) => press.preventDefault()}
      >
        {results.map(({ description, "place-id": placeId }, k) => (
          <button
            key={placeId}
            id={`${listId}-${k}`}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={k === highlighted}
            className={classes("list-row", k === highlighted && "bg-light-ui-off")}
            onMouseEnter={() => setHighlighted(k)}
            onClick={() => store(description, placeId)}
          >
            {description}
          </button>
        ))}
      </div>
    </div>
  );
}
