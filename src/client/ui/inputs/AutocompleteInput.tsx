import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { getIn, type Keyword, nameOf, print } from "@model/data";
import { useRef, useState } from "react";
import { type FieldPath, type FuzzyRow, textAt } from "../lists/fuzzy-searches";
import { OptionList, OptionRow, optionId } from "../lists/OptionList";
import { useListKeys } from "../lists/use-list-keys";
import { type Flag, useOpen } from "../overlays/open-flag";
import { Popover } from "../overlays/Popover";
import { ariaOf, type PickerOptions } from "../pickers/MultiPicker";
import { classes } from "../styles/colors";

type AutocompleteInputProps<Item> = PickerOptions & {
  /** The search that the caller has started. */
  readonly fuzzyId: Keyword | readonly unknown[];
  /** Gets what is typed, or the item that was chosen. */
  readonly onChange: (value: Item | { readonly value: string }) => void;
  readonly inputId?: string;
  readonly openFlag?: Flag;
  readonly field?: FieldPath;
  readonly keyFn?: Keyword | ((item: Item) => string);
  readonly placeholder?: string;
  readonly defaultValue?: string;
  readonly className?: string;
  readonly matchWidth?: boolean;
};

/** A field for any text that suggests the likely ones. */
export function AutocompleteInput<Item extends { readonly value?: string }>(
  props: AutocompleteInputProps<Item>,
) {
  const { field = ":label", fuzzyId, keyFn = ":id", onChange } = props;
  const { dispatch, text } = useApp();
  const frame = useRef<HTMLDivElement>(null);
  const [hasFocus, setFocus] = useState(false);
  const id =
    props.inputId ?? `autocomplete-input-${typeof fuzzyId === "string" ? nameOf(fuzzyId) : print(fuzzyId)}`;
  const listId = `${id}-listbox`;
  const flag = props.openFlag ?? [":autocomplete-input/open?", fuzzyId];
  const isOn = useOpen(flag);
  // Safe: whoever opened the search gave it these items.
  const found = (useQuery(":fuzzy/results", fuzzyId) ?? []) as readonly FuzzyRow<Item>[];
  const isTypedOut = found.length === 1 && found[0]?.score === 1;
  const items = isTypedOut ? [] : found.map(({ item }) => item);
  const isShown = isOn && hasFocus && items.length > 0;

  const choose = (item: Item) => {
    onChange(item);
    dispatch(
      event(":ui.input/set-value", { "element-id": id, "value-text": item.value ?? "", "focus?": true }),
    );
    dispatch(event(":ui/toggle-off", { flag }));
  };
  const keys = useListKeys({
    count: items.length,
    onChoose: (position = 0) => isShown && choose(items[position]!),
    onDismiss: (key) => key.currentTarget.blur(),
  });
  const active = isShown ? keys.active : undefined;

  return (
    // biome-ignore lint/a11y: the field inside is what the keyboard reaches
    <div
      ref={frame}
      className={classes("field-frame is-block", props.className)}
      onClick={() => dispatch(event(":ui.input/focus", { "element-id": id }))}
    >
      <input
        {...ariaOf(props)}
        id={id}
        type="text"
        role="combobox"
        autoComplete="off"
        aria-autocomplete="list"
        aria-controls={listId}
        aria-expanded={isShown}
        aria-activedescendant={optionId(listId, active)}
        placeholder={props.placeholder ?? text("ui/type-to-search", "Type to search...")}
        defaultValue={props.defaultValue}
        onFocus={() => {
          setFocus(true);
          dispatch(event(":ui/toggle-on-soon", { flag, "delay-ms": 300 }));
        }}
        onBlur={() => {
          setFocus(false);
          dispatch(event(":ui/toggle-off-soon", { flag, "delay-ms": 50 }));
        }}
        onChange={({ target: { value } }) => {
          dispatch(event(":fuzzy/set-query", { "fuzzy-id": fuzzyId, query: value }));
          onChange({ value });
          if (!isOn) dispatch(event(":ui/toggle-on-soon", { flag, "delay-ms": 50 }));
        }}
        onKeyDown={keys.onKeyDown}
      />
      <Popover
        open={isShown}
        anchor={props.popoverTarget ?? frame}
        anchorCorner="bottom left"
        popoverCorner="top left"
        matchWidth={props.matchWidth ?? true}
        fitAbove
        preventOverflow
      >
        <OptionList ref={keys.listRef} id={listId} label={props["aria-label"]} style={props.contentStyle}>
          {items.map((item, position) => (
            <OptionRow
              key={typeof keyFn === "function" ? keyFn(item) : String(getIn(item, [keyFn]) ?? position)}
              listId={listId}
              position={position}
              isActive={position === active}
              onPick={() => choose(item)}
            >
              <span className="truncate">{textAt(item, field)}</span>
            </OptionRow>
          ))}
        </OptionList>
      </Popover>
    </div>
  );
}
