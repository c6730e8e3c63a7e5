import type { DragEvent, ReactNode } from "react";
import { type Color, classes, themeColor } from "../styles/colors";

export const BetaBadge = () => <span className="beta-badge">Beta</span>;

/** For places that are only as wide as two digits and a sign. */
export const shortCount = (count: number): string => (count > 99 ? "99+" : String(count));

/** How many there are of something, beside the icon of a button or at the end of a row. */
export const CountBubble = ({
  count,
  color = ":blue",
}: {
  readonly count: number | string;
  readonly color?: Color;
}) => {
  const name = themeColor(color);
  const look =
    name === "primary"
      ? "bg-primary on-primary"
      : name === "gray"
        ? "bg-ui-off muted"
        : `bg-${name}-10 ${name}-90`;
  return <span className={classes("count-bubble", look)}>{count}</span>;
};

/** The mark of one choice among others; the control around it says so to a screen reader. */
export const RadioMark = ({ on, disabled }: { readonly on: boolean; readonly disabled?: boolean }) => (
  <span className={classes("radio", on && "is-on", disabled && "is-disabled")} />
);

type CountProps = {
  readonly noun: string;
  readonly count: number | null | undefined;
  readonly zeroCaption?: string;
  readonly countClass?: string;
};

const pluralOf = (noun: string): string => (/[^aeiou]y$/.test(noun) ? `${noun.slice(0, -1)}ies` : `${noun}s`);

export const CountWithNoun = ({ noun, count, zeroCaption, countClass }: CountProps) => (
  <span>
    <span className={countClass}>{count || (zeroCaption ?? 0)}</span> {count === 1 ? noun : pluralOf(noun)}
  </span>
);

/** What is wrong with a form, in the order of its fields. */
export const FormErrorList = ({ errors }: { readonly errors: readonly string[] }) => (
  <div role="alert" className="error-ink f7">
    <ul className="pl2">
      {errors.map((error) => (
        <li key={error}>{error}</li>
      ))}
    </ul>
  </div>
);

type NamesProps = {
  readonly names: readonly string[];
  readonly maxShown?: number;
  readonly wrap?: boolean;
  readonly render?: (
    name: string,
    options: { readonly isLast: boolean; readonly wrap: boolean },
  ) => ReactNode;
};

const nameWithComma: NamesProps["render"] = (name, { isLast }) => (
  <span>
    {name}
    {isLast ? "" : ", "}
  </span>
);

/** Names in a row. A list that is cut short shows one more than `maxShown` and has no last name. */
export function InlineNameList({ names, maxShown, wrap = false, render = nameWithComma }: NamesProps) {
  const shown = maxShown === undefined ? names : names.slice(0, maxShown + 1);
  return (
    <span className={classes("ml1 pre-wrap", wrap ? "db" : "inline-flex")}>
      {shown.map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two people may have one name
        <span key={`${index} ${name}`}>{render?.(name, { isLast: index === names.length - 1, wrap })}</span>
      ))}
    </span>
  );
}

/** For the start of a drag: the pointer carries a copy of a part of the dragged element. */
export const dragCloneHandler =
  (selector: string, hideSelector?: string) =>
  (drag: DragEvent<HTMLElement>): void => {
    const source = drag.currentTarget;
    const part = source.querySelector(selector);
    if (!part) return;
    const clone = part.cloneNode(true) as HTMLElement;
    const box = source.getBoundingClientRect();
    if (hideSelector) {
      for (const element of clone.querySelectorAll<HTMLElement>(hideSelector)) element.style.display = "none";
    }
    Object.assign(clone.style, {
      position: "absolute",
      // Above the page, with all of it: the browser draws only what is in the page.
      top: `${-100 - part.clientHeight}px`,
      width: `${part.clientWidth}px`,
    });
    document.getElementById("drag-clone")?.remove();
    clone.id = "drag-clone";
    document.body.append(clone);
    drag.dataTransfer.setDragImage(clone, drag.clientX - box.left, drag.clientY - box.top);
    source.addEventListener("dragend", () => clone.remove(), { once: true });
  };
