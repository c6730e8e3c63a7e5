import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { equal } from "@model/data";
import type { ReactNode } from "react";
import { RadioMark } from "../displays/small-views";
import { Icon } from "../icons/Icon";
import type { Flag } from "../overlays/open-flag";
import { classes } from "../styles/colors";
import { type Action, useAction } from "./action";

type CheckButtonProps = {
  readonly state: boolean | ":partial";
  readonly onClick: Action<void>;
  readonly label?: string;
  readonly size?: number;
  readonly borderless?: boolean;
  /** A class for the filled box. */
  readonly background?: string;
};

/** Whether something is on, off, or on in parts. */
export function CheckButton({ state, onClick, label, size = 18, borderless, background }: CheckButtonProps) {
  const run = useAction();
  const isFilled = state === true && !borderless;
  const box = `${size / 16}rem`;
  return (
    // biome-ignore lint/a11y/useSemanticElements: the box has a look and a third state of its own
    <button
      type="button"
      role="checkbox"
      aria-checked={state === ":partial" ? "mixed" : state}
      className="inline-flex items-center gap2 f7 br1"
      onClick={(click) => {
        click.preventDefault();
        click.stopPropagation();
        run(onClick, undefined);
      }}
    >
      <span
        className={classes(
          "checkbox",
          isFilled && "is-checked",
          borderless && "is-borderless",
          isFilled && background,
        )}
        style={{ width: box, height: box }}
      >
        {state !== false && (
          <Icon icon={state === ":partial" ? ":ui/line" : ":ui/check"} size={size - 5} noColor />
        )}
      </span>
      {label}
    </button>
  );
}

type Choice = { readonly value: unknown; readonly label: string; readonly description?: string };

type RadioGroupProps = {
  /** The interface value that holds the choice. */
  readonly setting: Flag;
  readonly default?: unknown;
  readonly choices: readonly Choice[];
  readonly "aria-label"?: string;
};

export function RadioGroup({ setting, default: initial, choices, ...labels }: RadioGroupProps) {
  const { dispatch } = useApp();
  const stored = useQuery(":ui/setting-value", setting);
  const choose = (value: unknown) => dispatch(event(":ui/set-value", { setting, value }));
  return <RadioChoices {...labels} choices={choices} current={stored ?? initial} onChoose={choose} />;
}

type RadioChoicesProps<Value> = {
  readonly choices: readonly {
    readonly value: Value;
    readonly label: ReactNode;
    readonly description?: ReactNode;
  }[];
  readonly current: Value;
  readonly onChoose: (value: Value) => void;
  readonly "aria-label"?: string;
};

/** The same for a value that is kept elsewhere. */
export function RadioChoices<Value>({
  choices,
  current,
  onChoose: choose,
  ...labels
}: RadioChoicesProps<Value>) {
  const chosen = choices.findIndex(({ value }) => equal(value, current));
  return (
    <div {...labels} role="radiogroup" className="flex-col gap2p5">
      {choices.map(({ value, label, description }, index) => (
        // biome-ignore lint/a11y/useSemanticElements: the mark has a look of its own
        <button
          key={String(value)}
          type="button"
          role="radio"
          aria-checked={index === chosen}
          // One stop for the Tab key; the arrows go on from there.
          tabIndex={index === Math.max(chosen, 0) ? 0 : -1}
          className="radio-choice"
          onClick={() => choose(value)}
          onKeyDown={(key) => {
            const by = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[key.key];
            if (!by) return;
            key.preventDefault();
            const next = (index + by + choices.length) % choices.length;
            choose(choices[next]!.value);
            (key.currentTarget.parentElement!.children[next] as HTMLElement).focus();
          }}
        >
          <RadioMark on={index === chosen} />
          <span>
            <span className="db medium">{label}</span>
            {description && <span className="db text-strong-muted">{description}</span>}
          </span>
        </button>
      ))}
    </div>
  );
}
