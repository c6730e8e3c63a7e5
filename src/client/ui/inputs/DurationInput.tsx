import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { clockText, minutesBehindPoint } from "@model/document/dates";
import { type FocusEvent, type KeyboardEvent, useRef } from "react";
import { type Action, useAction } from "../buttons/action";
import { type Setting, valueElementId } from "../interface-state";
import { classes } from "../styles/colors";
import { type FrameProps, frameClasses } from "./field-frame";
import { convertInput } from "./inputs";

type DurationInputProps = FrameProps & {
  readonly setting: Setting;
  /** In minutes. */
  readonly defaultValue?: number | undefined;
  /** "23:59:00" for a length within a day. */
  readonly maxTime?: string | undefined;
  readonly disabled?: boolean | undefined;
  readonly onKeyDown?: ((key: KeyboardEvent<HTMLElement>) => void) | undefined;
  readonly className?: string | undefined;
  readonly onValueChange?: Action<unknown> | undefined;
  readonly onBlur?: Action<unknown> | undefined;
  readonly "aria-label"?: string | undefined;
};

/** A length as hours and minutes. Going from one to the other leaves nothing; an emptied field shows what still holds. */
export function DurationInput(props: DurationInputProps) {
  const { defaultValue = 0, disabled, maxTime = "99:59:00", onBlur, setting } = props;
  const { dispatch, text } = useApp();
  const run = useAction();
  /** What was entered since the keyboard came. */
  const latest = useRef<{ readonly value: number | undefined }>(undefined);
  /**
   * How the keyboard came to the minutes: the digits went on by themselves, so that "130" is half past one, or a point or
   * comma led there, and "1.5" is, too.
   */
  const way = useRef<"in-one-go" | "by-point">(undefined);
  const id = valueElementId(setting);
  const [hours = "00", minutes = "00"] = clockText(defaultValue).split(":");
  const most = convertInput("time", maxTime) as number;

  const numberIn = (digits: string) =>
    way.current === "by-point" ? minutesBehindPoint(digits) : Number(digits);

  const change = (frame: HTMLElement) => {
    const [hourField, minuteField] = frame.querySelectorAll("input");
    const entered = [hourField!.value.trim(), minuteField!.value.trim()];
    const inOneGo = way.current === "in-one-go" ? /^(\d)(\d\d)$/.exec(entered.join("")) : null;
    const texts = inOneGo?.slice(1) ?? entered;
    const minutes = Number(texts[0]) * 60 + Math.min(numberIn(texts[1]!), 59);
    // Whoever empties the hours of "10:00" has entered nothing, not a length of nothing.
    const isEmpty = minutes === 0 && texts.includes("");
    const value = isEmpty ? undefined : Math.min(minutes, most);
    latest.current = { value };
    dispatch(event(":ui/set-value", { setting, value }));
    run(props.onValueChange, value);
  };
  const leave = (blur: FocusEvent<HTMLElement>) => {
    const isInside = blur.relatedTarget?.parentElement === blur.target.parentElement;
    if (isInside || !latest.current || isOnlyAway(blur.target)) return;
    const { value } = latest.current;
    latest.current = undefined;
    const shown = clockText(value ?? defaultValue).split(":");
    for (const [index, input] of blur.currentTarget.querySelectorAll("input").entries())
      input.value = shown[index]!;
    if (value !== undefined) run(onBlur, value);
  };
  const field = (part: "hours" | "minutes", digits: string, max: number) => (
    <input
      id={part === "hours" ? id : undefined}
      type="text"
      inputMode="numeric"
      maxLength={2}
      placeholder="00"
      defaultValue={digits}
      disabled={disabled}
      aria-label={part === "hours" ? text("ui/hours", "Hours") : text("ui/minutes", "Minutes")}
      className="tc w2c"
      onFocus={({ target }) => target.select()}
      onChange={(typed) => {
        const { parentElement: frame, value } = typed.target;
        const entered = value.replace(/\D/g, "");
        const isPartOfHour = part === "minutes" && way.current === "by-point";
        const isOver = Number(entered) > max && !isPartOfHour;
        // "1030", "9:30" and "930" can be typed in one go.
        const [first = "", ...next] = part === "hours" && isOver ? entered : [isOver ? String(max) : entered];
        typed.target.value = first;
        if (part === "hours" && /^(\d\d|\d\D|[.,:])$/.test(value)) {
          const minutes = frame!.querySelectorAll("input")[1]!;
          minutes.focus();
          way.current = "in-one-go";
          if (next.length > 0) {
            minutes.value = next.join("");
            minutes.setSelectionRange(next.length, next.length);
          }
        }
        const [sign] = /\D/.exec(value) ?? [];
        if (sign) way.current = sign === "." || sign === "," ? "by-point" : undefined;
        change(frame!);
      }}
      onKeyDown={(key) => {
        const by = { ArrowUp: 1, ArrowDown: -1 }[key.key];
        if (!by) return;
        key.preventDefault();
        const input = key.currentTarget;
        input.value = String(Math.min(Math.max(numberIn(input.value) + by, 0), max)).padStart(2, "0");
        change(input.parentElement!);
      }}
      onBlur={({ target }) => {
        if (isOnlyAway(target)) return;
        if (target.value) target.value = String(numberIn(target.value)).padStart(2, "0");
        way.current = undefined;
      }}
    />
  );
  return (
    // biome-ignore lint/a11y: it groups the two fields
    <div
      role="group"
      aria-label={props["aria-label"]}
      className={classes(frameClasses(props), "duration-picker", props.className)}
      onBlur={leave}
      onKeyDown={props.onKeyDown}
    >
      {field("hours", hours, Math.floor(most / 60))}
      <span>:</span>
      {field("minutes", minutes, 59)}
    </div>
  );
}
