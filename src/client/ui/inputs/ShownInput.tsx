import { type InputHTMLAttributes, type TextareaHTMLAttributes, useRef } from "react";
import { useShownText } from "./use-shown-text";

type Shown<Attributes> = Omit<Attributes, "value" | "defaultValue"> & { readonly value: string };

/** An input whose value may change while somebody is in it: React alone would move the caret to the end. */
export function ShownInput({ value, ...input }: Shown<InputHTMLAttributes<HTMLInputElement>>) {
  const field = useRef<HTMLInputElement>(null);
  useShownText(field, value);
  // The default is also what Safari puts back when the writer returns to the page.
  return <input autoComplete="off" {...input} ref={field} defaultValue={value} />;
}

export function ShownTextArea({ value, ...area }: Shown<TextareaHTMLAttributes<HTMLTextAreaElement>>) {
  const field = useRef<HTMLTextAreaElement>(null);
  useShownText(field, value);
  return <textarea {...area} ref={field} defaultValue={value} />;
}
