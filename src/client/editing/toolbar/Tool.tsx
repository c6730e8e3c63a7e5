import { IconButton, type IconButtonProps } from "@client/ui/buttons/IconButton";
import type { KeyChord } from "@client/ui/inputs/key-chord";
import { classes } from "@client/ui/styles/colors";
import type { Keyword } from "@model/data";
import { Children, Fragment, type HTMLAttributes, isValidElement, type ReactNode, type Ref } from "react";
import "./toolbar.css";

type ToolProps = Omit<IconButtonProps, "tooltip" | "label"> & {
  readonly label: string;
  /** The keys that the tooltip shows, or the command that has them. */
  readonly shortcut?: Keyword | KeyChord;
};

/** A button that acts on the text and leaves the caret in it. */
export function Tool({ label, shortcut, ...button }: ToolProps) {
  return (
    <IconButton
      keepFocus
      size={20}
      aria-label={typeof button.caption === "string" ? button.caption : label}
      tooltip={button["aria-expanded"] ? undefined : { label, shortcut, placement: ":top" }}
      {...button}
    />
  );
}

export const Separator = () => <span className="format-separator" />;

type BarProps = HTMLAttributes<HTMLDivElement> & { readonly ref?: Ref<HTMLDivElement> };

/** Keeps the keyboard, and so the selection, in the text; an input still takes it. */
export function keepCaret(press: React.MouseEvent): void {
  press.stopPropagation();
  if (!(press.target instanceof HTMLInputElement)) press.preventDefault();
}

/** The dark row of tools. Presses on it don't reach the page below. */
export function Bar({ className, ...rest }: BarProps) {
  return (
    // biome-ignore lint/a11y: it only keeps presses from travelling on
    <div
      className={classes("format-bar dark-mode", className)}
      onMouseDown={keepCaret}
      onMouseUp={(release) => release.stopPropagation()}
      onClick={(click) => click.stopPropagation()}
      {...rest}
    />
  );
}

/** Each child is a group of tools; a line parts those that are there. */
export const Groups = ({ children }: { readonly children: ReactNode }) =>
  Children.toArray(children).map((group, index) => (
    <Fragment key={isValidElement(group) ? group.key : index}>
      {index > 0 && <Separator />}
      {group}
    </Fragment>
  ));
