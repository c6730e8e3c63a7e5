import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import type { Keyword } from "@model/data";
import { type AriaAttributes, type CSSProperties, type ReactNode, useRef, useState } from "react";
import { IconButton } from "../buttons/IconButton";
import { ColorPill } from "../displays/Pill";
import { Icon, type IconId } from "../icons/Icon";
import { useInstanceId } from "../instance";
import { OptionList, OptionRow, optionId } from "../lists/OptionList";
import { useListKeys } from "../lists/use-list-keys";
import { useOpen } from "../overlays/open-flag";
import { type AnchorReference, Popover } from "../overlays/Popover";
import type { Corner } from "../overlays/position";
import type { TooltipOptions } from "../overlays/Tooltip";

export type Chip = {
  readonly key: string;
  readonly label: string;
  /** Why it is red. */
  readonly problem?: TooltipOptions | undefined;
  /** Comes back into the field when the chip's button removes it. */
  readonly textToCorrect?: string | undefined;
  readonly onRemove: () => void;
};

type PickerRow = {
  readonly key: string;
  readonly content: ReactNode;
  /** False when nothing was added, so that the text stays. */
  readonly onPick: () => unknown;
};

/** What the screens may say about any picker. */
export type PickerOptions = AriaAttributes & {
  readonly popoverTarget?: AnchorReference | undefined;
  readonly contentStyle?: CSSProperties | undefined;
  /** It has the keyboard from the start: until a press or an arrow asks for its list, that would cover what is below. */
  readonly startsClosed?: boolean | undefined;
};

type MultiPickerProps = PickerOptions & {
  readonly inputId: string;
  readonly openFlag: Keyword;
  readonly icon: IconId;
  readonly iconClass?: string | undefined;
  readonly chips: readonly Chip[];
  readonly chipStyle?: CSSProperties;
  readonly text: string;
  readonly onText: (text: string) => void;
  /**
   * Takes the typed text itself and stands first. Without it no row is active after typing; while the text is unfit, the
   * keys pass it over.
   */
  readonly typedRow?: (PickerRow & { readonly isUnfit?: boolean }) | undefined;
  readonly rows: readonly PickerRow[];
  /** The rows are offered before anything is typed. */
  readonly offersAtOnce: boolean;
  readonly empty?: ReactNode;
  readonly placeholder: string;
  readonly inputSize?: number | undefined;
  readonly disabled?: boolean | undefined;
  /** True when it has added the text. */
  readonly onLeave?: () => boolean;
  readonly anchorPos?: Corner | undefined;
  readonly contentPos?: Corner | undefined;
};

export const ariaOf = (props: object): AriaAttributes =>
  Object.fromEntries(Object.entries(props).filter(([name]) => name.startsWith("aria-")));

/** Chips of what is chosen, a field after them, and under it the list of what else there is. */
export function MultiPicker(props: MultiPickerProps) {
  const { chips, disabled, inputId, openFlag: flag, rows, text, typedRow } = props;
  const { dispatch } = useApp();
  const frame = useRef<HTMLDivElement>(null);
  const listId = `${useInstanceId()}-listbox`;
  const [hasFocus, setFocus] = useState(false);
  const [isAsked, setAsked] = useState(!props.startsClosed);
  const counter = useState(0);
  const isOn = useOpen(flag);
  const isTyped = text !== "";
  const isShown =
    isOn && hasFocus && !disabled && (isTyped || (isAsked && props.offersAtOnce && rows.length > 0));
  const positions = isTyped ? [typedRow, ...rows] : rows;

  const focus = event(":ui.input/focus", { "element-id": inputId });
  // The row that the arrows had reached among other answers would be somebody else.
  const setText = (next: string) => {
    counter[1](0);
    props.onText(next);
  };
  const reset = (left = "") => {
    setText(left);
    dispatch(event(":ui/toggle-on-soon", { flag, "delay-ms": 50 }));
    dispatch(focus);
  };
  const pick = (row: PickerRow | undefined) => {
    if (row && row.onPick() !== false) reset();
  };
  const remove = (chip: Chip, left?: string) => {
    chip.onRemove();
    reset(left);
  };
  const keys = useListKeys({
    count: positions.length,
    // Nobody could take the text.
    first: isTyped && typedRow?.isUnfit && rows.length > 0 ? 1 : 0,
    counter,
    onChoose(position = 0, key) {
      // Nobody is added whom the writer hasn't seen.
      if (!isTyped && (!isShown || key.shiftKey)) return false;
      return pick(isShown ? positions[position] : typedRow);
    },
    onDismiss: () => isTyped && setText(""),
  });
  const active = isShown && keys.active !== undefined && positions[keys.active] ? keys.active : undefined;

  return (
    // biome-ignore lint/a11y: the field inside is what the keyboard reaches
    <div
      ref={frame}
      className="field-frame is-block"
      // A press beside the field or on a chip is no leaving.
      onMouseDown={(press) => {
        setAsked(true);
        if (!(press.target instanceof HTMLInputElement)) press.preventDefault();
      }}
      onClick={() => dispatch(focus)}
    >
      <span className={props.iconClass ?? "self-start pt1"}>
        <Icon icon={props.icon} size={16} color=":strong-muted" />
      </span>
      <div className="picker-chips">
        {chips.map((chip) => (
          <ChipView
            key={chip.key}
            chip={chip}
            style={props.chipStyle}
            onRemove={() => remove(chip, chip.textToCorrect)}
          />
        ))}
        <input
          aria-label={props.placeholder}
          {...ariaOf(props)}
          id={inputId}
          type="text"
          role="combobox"
          autoComplete="off"
          spellCheck={false}
          aria-autocomplete="list"
          aria-expanded={isShown}
          aria-controls={listId}
          aria-activedescendant={optionId(listId, active)}
          disabled={disabled}
          value={text}
          placeholder={chips.length === 0 ? props.placeholder : undefined}
          size={chips.length === 0 ? props.inputSize : Math.max(text.length + 2, 5)}
          onChange={(change) => {
            setText(change.target.value);
            if (!isOn) dispatch(event(":ui/toggle-on", { flag }));
          }}
          onFocus={() => {
            setFocus(true);
            dispatch(event(":ui/toggle-on-soon", { flag, "delay-ms": 300 }));
          }}
          onBlur={({ target }) => {
            setFocus(false);
            if (!isOnlyAway(target) && props.onLeave?.()) reset();
            dispatch(event(":ui/toggle-off-soon", { flag, "delay-ms": 50 }));
          }}
          onKeyDown={(key) => {
            // React hears nothing of it when a dialog that closes gives the keyboard back.
            setFocus(true);
            const last = chips.at(-1);
            if (!isAsked && !isTyped && /^Arrow(Up|Down)$/.test(key.key)) {
              key.preventDefault();
              setAsked(true);
              // Held down, it clears what was typed, and nobody who was chosen before.
            } else if (key.key === "Backspace" && !key.repeat && !isTyped && last) remove(last);
            else keys.onKeyDown(key);
          }}
        />
      </div>
      <Popover
        open={isShown}
        anchor={props.popoverTarget ?? frame}
        anchorCorner={props.anchorPos ?? "bottom left"}
        popoverCorner={props.contentPos ?? "top left"}
        matchWidth
        fitAbove
        preventOverflow
      >
        <OptionList
          ref={keys.listRef}
          id={listId}
          label={props["aria-label"] ?? props.placeholder}
          style={props.contentStyle}
        >
          {positions.map(
            (row, position) =>
              row && (
                <OptionRow
                  key={row.key}
                  listId={listId}
                  position={position}
                  isActive={position === active}
                  onPick={() => pick(row)}
                >
                  {row.content}
                </OptionRow>
              ),
          )}
          {rows.length === 0 && props.empty && <div className="list-note">{props.empty}</div>}
        </OptionList>
      </Popover>
    </div>
  );
}

type ChipProps = {
  readonly chip: Chip;
  readonly style: CSSProperties | undefined;
  readonly onRemove: () => void;
};

function ChipView({ chip, style, onRemove }: ChipProps) {
  const { text } = useApp();
  const { label, problem } = chip;
  return (
    <ColorPill
      color={problem ? "red" : "gray"}
      className="br-pill pl2 pr1 h1p5 mw-100"
      fontClass="medium"
      style={style}
      tooltipOpts={problem}
    >
      <span className="truncate">{label}</span>
      <IconButton
        icon=":ui/close"
        size={12}
        noFrame
        color={problem && ":red-ink"}
        className="pa2px br-100"
        aria-label={text("select/remove", "Remove %1", [label])}
        onClick={onRemove}
      />
    </ColorPill>
  );
}
