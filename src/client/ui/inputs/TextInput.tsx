import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { AriaAttributes, KeyboardEvent, ReactNode } from "react";
import { type Action, useAction } from "../buttons/action";
import { Icon, type IconId } from "../icons/Icon";
import { type Setting, valueElementId } from "../interface-state";
import { classes } from "../styles/colors";
import { type FrameProps, frameClasses } from "./field-frame";
import { convertInput } from "./inputs";

type TextInputProps = FrameProps &
  Pick<
    AriaAttributes,
    "aria-label" | "aria-labelledby" | "aria-describedby" | "aria-invalid" | "aria-required"
  > & {
    /** The interface value that holds what is entered. */
    readonly setting: Setting;
    readonly id?: string | undefined;
    readonly type?: string | undefined;
    readonly label?: ReactNode;
    readonly icon?: IconId | undefined;
    readonly placeholder?: string | undefined;
    readonly size?: number | undefined;
    readonly step?: number | string | undefined;
    readonly disabled?: boolean | undefined;
    readonly required?: boolean | undefined;
    /** The first text; later the field keeps what it holds, whatever the value becomes. */
    readonly defaultValue?: string | number | undefined;
    readonly autocompleteOff?: boolean | undefined;
    readonly right?: boolean | undefined;
    readonly onKeyDown?: ((key: KeyboardEvent<HTMLInputElement>) => void) | undefined;
    /** A function gets the value; an event is dispatched as it is. */
    readonly onBlur?: Action<unknown> | undefined;
    readonly onValueChange?: Action<unknown> | undefined;
    readonly className?: string | undefined;
  };

/** A field of one line that keeps its value in the interface state. */
export function TextInput(props: TextInputProps) {
  const { icon, label, setting, type = "text" } = props;
  const { dispatch } = useApp();
  const run = useAction();
  const id = props.id ?? valueElementId(setting);
  const kind = type.replace(/^:/, "");
  return (
    <>
      {label && (
        <label className="field-label" htmlFor={id}>
          {label}
        </label>
      )}
      {/* biome-ignore lint/a11y: the field inside is what the keyboard reaches */}
      <div
        className={frameClasses(props)}
        onClick={() => dispatch(event(":ui.input/focus", { "element-id": id }))}
      >
        {icon && <Icon icon={icon} size={16} color=":text" />}
        <input
          id={id}
          type={kind}
          placeholder={props.placeholder}
          size={props.size}
          step={props.step}
          disabled={props.disabled}
          required={props.required}
          defaultValue={props.defaultValue}
          autoComplete={props.autocompleteOff ? "off" : undefined}
          aria-label={props["aria-label"]}
          aria-labelledby={props["aria-labelledby"]}
          aria-describedby={props["aria-describedby"]}
          aria-invalid={props["aria-invalid"]}
          aria-required={props["aria-required"]}
          className={classes(props.bare && "bare-input", props.right && "tr", props.className)}
          onKeyDown={props.onKeyDown}
          onChange={(change) => {
            const value = convertInput(kind, change.target.value);
            const secret = kind === "password" ? { type: "password" } : {};
            dispatch(event(":ui/set-value", { setting, value, ...secret }));
            run(props.onValueChange, value);
          }}
          onBlur={(blur) => run(props.onBlur, convertInput(kind, blur.target.value))}
        />
      </div>
    </>
  );
}
