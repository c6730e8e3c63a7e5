import type { CSSProperties } from "react";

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
  // Safe: the types of React don't know the variables of style sheets.
  const place = { "--count": items.length, "--chosen": selected } as CSSProperties;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own
    <div role="group" {...labels} className="segmented-grid">
      <span className="highlight" style={place} />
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
