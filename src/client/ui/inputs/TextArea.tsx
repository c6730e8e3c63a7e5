import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import {
  type AriaAttributes,
  type ChangeEvent,
  type CSSProperties,
  type KeyboardEvent,
  useLayoutEffect,
  useRef,
} from "react";
import { type Receiver, withEntries } from "../buttons/action";
import { focusWhenShown } from "../instance";
import type { Setting } from "../interface-state";
import { classes } from "../styles/colors";

export type KeyHandler = Receiver<[key: KeyboardEvent, field: HTMLTextAreaElement, resize: () => void]>;

export type TextAreaOptions = Pick<AriaAttributes, "aria-label" | "aria-labelledby" | "aria-describedby"> & {
  /** The first text; later the field keeps what it holds. */
  readonly defaultValue?: string | undefined;
  readonly placeholder?: string | undefined;
  /** While an answer is awaited. The field keeps the keyboard: without it the next keys would land in the script. */
  readonly disabled?: boolean | undefined;
  readonly keepColorWhenDisabled?: boolean | undefined;
  /** With the frame of a field. */
  readonly styled?: boolean | undefined;
  /** The interface value that is told the height. */
  readonly heightSetting?: Setting | undefined;
  readonly disableResize?: boolean | undefined;
  readonly id?: string | undefined;
  readonly noAutoFocus?: boolean | undefined;
  /** By chords such as "M-Enter"; the first that fits wins, and modifiers that it doesn't name don't matter. */
  readonly keymap?: Readonly<Record<string, KeyHandler>> | undefined;
  readonly style?: CSSProperties | undefined;
  readonly className?: string | undefined;
  readonly autoComplete?: string | undefined;
  readonly spellCheck?: boolean | undefined;
  readonly maxLength?: number | undefined;
  readonly "data-1p-ignore"?: string | undefined;
};

type TextAreaProps = TextAreaOptions & {
  /** The interface value that holds the text, an event that gets it as `input-value`, or a function. */
  readonly target: Keyword | Receiver<[change: ChangeEvent<HTMLTextAreaElement>]>;
};

/** By it events find the text area of an interface value: "textarea-team--emails". */
export const textAreaId = (key: Keyword): string =>
  `textarea-${key.includes("/") ? key.slice(1).replace("/", "--") : `--${key.slice(1)}`}`;

function fits(chord: string, key: KeyboardEvent): boolean {
  const [, modifiers = "", name] = /^((?:[CMS]-)*)(.+)$/.exec(chord) ?? [];
  return (
    name === key.key &&
    (!modifiers.includes("C") || key.ctrlKey) &&
    (!modifiers.includes("M") || key.metaKey || key.ctrlKey) &&
    (!modifiers.includes("S") || key.shiftKey)
  );
}

/** While the height is measured, the field is low, and what it scrolls in would lose its place. Gives the way back. */
function placesAround(field: HTMLElement): () => void {
  const places: (readonly [HTMLElement, number])[] = [];
  for (let around = field.parentElement; around; around = around.parentElement)
    if (around.scrollTop > 0) places.push([around, around.scrollTop]);
  return () => {
    for (const [around, top] of places) around.scrollTop = top;
  };
}

/** A field of several lines that is as high as its text. */
export function TextArea(props: TextAreaProps) {
  const { target, defaultValue, keepColorWhenDisabled, styled, heightSetting, disableResize, ...rest } =
    props;
  const { noAutoFocus, keymap = {}, className, id, disabled, ...attributes } = rest;
  const { dispatch } = useApp();
  const field = useRef<HTMLTextAreaElement>(null);
  const setting = typeof target === "string" ? target : undefined;
  const stored = useQuery(":ui/setting-value", setting ?? ":none");
  const initial = useRef(defaultValue ?? (typeof stored === "string" ? stored : undefined));

  const resize = () => {
    const element = field.current;
    if (!element) return;
    const keepPlaces = placesAround(element);
    element.style.height = "auto";
    if (disableResize) return;
    const height = element.scrollHeight + element.offsetHeight - element.clientHeight;
    // In a dialog that is still closed there is nothing to measure.
    if (height === 0) return;
    element.style.height = `${height}px`;
    keepPlaces();
    if (heightSetting) dispatch(event(":ui/set-value", { setting: heightSetting, value: height }));
  };
  const latestResize = useRef(resize);
  latestResize.current = resize;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the focus is taken once
  useLayoutEffect(() => {
    const element = field.current!;
    if (!noAutoFocus) focusWhenShown(element);
    // Lines break elsewhere at another width.
    let width = -1;
    let frame = 0;
    const sizes = new ResizeObserver(() => {
      if (element.clientWidth !== width) frame = requestAnimationFrame(() => latestResize.current());
      width = element.clientWidth;
    });
    sizes.observe(element);
    resize();
    return () => {
      sizes.disconnect();
      cancelAnimationFrame(frame);
    };
  }, []);

  return (
    <textarea
      {...attributes}
      ref={field}
      id={id ?? (setting && textAreaId(setting))}
      readOnly={disabled}
      aria-disabled={disabled}
      rows={disableResize ? undefined : 1}
      defaultValue={initial.current}
      className={classes(
        "text-area",
        styled ? "field" : "bare-input",
        disableResize && "overflow-y-auto",
        disabled && (keepColorWhenDisabled ? "text-text" : "muted"),
        className,
      )}
      onChange={(change) => {
        const { value } = change.target;
        resize();
        if (typeof target === "function") target(change);
        else if (typeof target === "string") dispatch(event(":ui/set-value", { setting: target, value }));
        else dispatch(withEntries(target, { "input-value": value }));
      }}
      onKeyDown={(key) => {
        if (disabled) return;
        const handler = Object.entries(keymap).find(([chord]) => fits(chord, key))?.[1];
        if (!handler) return;
        key.preventDefault();
        key.stopPropagation();
        if (typeof handler === "function") handler(key, key.currentTarget, resize);
        else dispatch(handler);
      }}
    />
  );
}
