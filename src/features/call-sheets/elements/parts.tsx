import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { Icon } from "@client/ui/icons/Icon";
import { ShownTextArea } from "@client/ui/inputs/ShownInput";
import { classes } from "@client/ui/styles/colors";
import { type SheetNode, typedText } from "@model/call-sheets/tree";
import { type CSSProperties, type ReactNode, useState } from "react";
import { useEditor } from "../queries";
import { useSheet } from "./sheet-context";

const MOST_LETTERS = 20_000;

type FieldProps = {
  readonly value: string | undefined;
  /** Shown while the value is empty, until somebody types. */
  readonly fallback?: string | undefined;
  readonly placeholder?: string;
  readonly label?: string;
  readonly className?: string | undefined;
  /** Without it the text can't be changed. */
  readonly onType?: ((text: string) => void) | undefined;
};

/** A text area while it can be typed in, else plain text. Both break their lines alike. */
export function SheetField({ value, fallback, placeholder = "...", label, className, onType }: FieldProps) {
  const { isEditable } = useSheet();
  const [isTyping, setIsTyping] = useState(false);
  const shown = value || (isTyping ? "" : (fallback ?? ""));
  if (!isEditable || !onType) return <div className={classes("sheet-field", className)}>{shown}</div>;
  return (
    <div className={classes("sheet-field", className)} data-text={shown || placeholder}>
      <ShownTextArea
        rows={1}
        value={shown}
        placeholder={placeholder}
        aria-label={label ?? placeholder}
        maxLength={MOST_LETTERS}
        onChange={({ target }) => {
          setIsTyping(true);
          onType(target.value);
        }}
        onBlur={({ target }) => setIsTyping(isOnlyAway(target) && isTyping)}
        onKeyDown={(key) => {
          if (key.key !== "Escape") return;
          // It leaves the text, not the whole sheet.
          key.preventDefault();
          key.stopPropagation();
          key.currentTarget.blur();
        }}
      />
    </div>
  );
}

type NodeFieldProps = Omit<FieldProps, "value" | "onType"> & {
  readonly node: SheetNode;
  readonly name: string;
};

/** One of the texts that a node keeps. */
export function NodeField({ node, name, ...field }: NodeFieldProps) {
  const { dispatch } = useApp();
  return (
    <SheetField
      {...field}
      value={typedText(node.props.custom, name)}
      onType={(t) => dispatch(event(":schedule.call-sheet/type", { "node-id": node.id, key: name, t }))}
    />
  );
}

/** By these the designer finds the node of whatever is pressed, focused or dragged. Tab passes by rows, to their cells. */
export function useNodeAttributes(node: SheetNode | undefined, className?: string) {
  const { isEditable } = useSheet();
  const isSelected = useEditor(
    (editor) => isEditable && node !== undefined && editor?.["selected-id"] === node.id,
  );
  if (!node || !isEditable) return { className };
  return {
    className: classes(className, isSelected && "is-selected"),
    "data-node-id": node.id,
    tabIndex: -1,
  };
}

/** Fields need the mouse for their text, so every element can be dragged by this. */
export function Grip() {
  if (!useSheet().isEditable) return null;
  return (
    <span className="sheet-grip" draggable>
      <Icon icon=":phosphor/dots-six-vertical" size={14} color=":muted" />
    </span>
  );
}

type BlockProps = {
  readonly node: SheetNode;
  readonly className?: string;
  readonly style?: CSSProperties;
  /** It has no field, so it is dragged wherever it is taken. */
  readonly isPlain?: boolean;
  readonly children?: ReactNode;
};

export function Block({ node, className, style, isPlain, children }: BlockProps) {
  const { isEditable } = useSheet();
  return (
    <div
      {...useNodeAttributes(node, classes("sheet-block", className))}
      tabIndex={isEditable ? 0 : undefined}
      style={style}
      draggable={(isEditable && isPlain) || undefined}
    >
      {children}
      <Grip />
    </div>
  );
}
