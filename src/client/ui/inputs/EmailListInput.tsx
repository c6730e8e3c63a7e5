import { event } from "@client/core/loop/events";
import { emailsIn } from "@client/core/views/email";
import { useApp, useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import type { DragEvent, ReactNode } from "react";
import { type Action, useAction } from "../buttons/action";
import { PrimaryButton } from "../buttons/buttons";
import { keepDrag, staysInside } from "../lists/drags";
import { classes } from "../styles/colors";
import { TextArea, type TextAreaOptions, textAreaId } from "./TextArea";

type EmailListInputProps = {
  /** The interface value that holds the text. */
  readonly setting: Keyword;
  /** Of the button. */
  readonly label: ReactNode;
  readonly onSubmit: Action<void>;
  readonly id?: string;
  readonly hint?: ReactNode;
  readonly hintId?: string;
  readonly disabled?: boolean;
  readonly fileHoverFlag?: Keyword;
  readonly "aria-label"?: string;
  readonly placeholder?: string;
  readonly textareaOpts?: TextAreaOptions;
  readonly className?: string;
};

const isText = (file: File) => file.type.startsWith("text/") || /\.(txt|csv|tsv)$/i.test(file.name);

/** Many addresses at once: typed, pasted or read from dropped text files. */
export function EmailListInput(props: EmailListInputProps) {
  const { disabled, hint, setting } = props;
  const { dispatch, text } = useApp();
  const run = useAction();
  const id = props.textareaOpts?.id ?? props.id ?? `email-${textAreaId(setting)}`;
  const hintId = props.hintId ?? `${id}-hint`;
  const hoverKey = props.fileHoverFlag ?? `:ui.email-textarea.file-hover/${id}`;
  const isFileOver = Boolean(useQuery(":ui/setting-value", hoverKey));
  const submit = () => disabled || run(props.onSubmit, undefined);
  // Safe: this view gives the id to its text area.
  const field = () => document.getElementById(id) as HTMLTextAreaElement | null;

  const mark = (drag: DragEvent, value: boolean) => {
    keepDrag(drag);
    if (value !== isFileOver) dispatch(event(":ui/set-value", { setting: hoverKey, value }));
  };
  const add = async (files: readonly File[]) => {
    const texts = await Promise.allSettled(files.filter(isText).map((file) => file.text()));
    const found = texts.flatMap((read) => (read.status === "fulfilled" ? emailsIn(read.value) : []));
    const element = field();
    if (!element) return;
    if (found.length === 0) {
      const message = text("ui/no-emails-in-file", "No email addresses were found in this file.");
      return dispatch(event(":notifications/show", { kind: ":warn", message, "disappear-after": 3000 }));
    }
    // What was typed before stays.
    const value = [element.value.trim(), ...new Set(found)].filter(Boolean).join("\n");
    element.value = value;
    element.style.height = `${element.scrollHeight}px`;
    dispatch(event(":ui/set-value", { setting, value }));
  };

  return (
    // biome-ignore lint/a11y: the text area inside is what the keyboard reaches
    <div
      className={classes(
        "field-frame is-block flex-col items-stretch gap2 pv2",
        isFileOver && "is-file-over",
        props.className,
      )}
      onClick={({ target }) => target instanceof Element && !target.closest("button") && field()?.focus()}
      onDragEnter={(drag) => mark(drag, !disabled)}
      onDragOver={(drag) => mark(drag, !disabled)}
      onDragLeave={(drag) => mark(drag, isFileOver && staysInside(drag))}
      onDrop={(drop) => {
        mark(drop, false);
        if (!disabled && drop.dataTransfer.files.length > 0) void add([...drop.dataTransfer.files]);
      }}
    >
      <TextArea
        target={setting}
        id={id}
        aria-label={props["aria-label"] ?? text("ui/enter-email", "Enter email")}
        aria-describedby={hint ? hintId : undefined}
        autoComplete="off"
        spellCheck={false}
        data-1p-ignore="true"
        placeholder={props.placeholder ?? text("ui/enter-email", "Enter email")}
        disabled={disabled}
        keymap={{ "M-Enter": submit }}
        {...props.textareaOpts}
      />
      <div className="flex-bc gap3">
        <span id={hintId} className="f8 strong-muted">
          {hint}
        </span>
        <PrimaryButton small disabled={disabled} onClick={submit}>
          {props.label}
        </PrimaryButton>
      </div>
    </div>
  );
}
