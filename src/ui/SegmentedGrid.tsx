import { useLayoutEffect, useRef, useState } from "react";

type Item<Value> = { readonly label: string; readonly value: Value };

type SegmentedGridProps<Value> = {
  readonly items: readonly Item<Value>[];
  readonly active: Value | undefined;
  readonly onChange: (value: Value) => void;
  readonly "aria-label"?: string;
};

/** One of a few, with the chosen one raised from its track. */
export function SegmentedGrid<Value>({ items, active, onChange, ...labels }: SegmentedGridProps<Value>) {
  const selected = Math.max(
    items.findIndex(({ value }) => value === active),
    0,
  );
  const grid = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);

  // Columns are as wide as the widest label, which changes when the fonts arrive.
  useLayoutEffect(() => {
    const element = grid.current!;
    const sizes = new ResizeObserver(() => {
      const buttons = Array.from(element.querySelectorAll("button"), (button) => button.offsetWidth);
      setWidth(Math.max(0, ...buttons));
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, []);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own
    <div ref={grid} role="group" {...labels} className="segmented-grid">
      <span className="highlight" style={{ left: `calc(0.125rem + ${width * selected}px)`, width }} />
      {items.map(({ label, value }, index) => (
        <button
          key={label}
          type="button"
          aria-pressed={index === selected}
          onClick={(click) => {
            if (value === active) return;
            click.stopPropagation();
            onChange(value);
          }}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
