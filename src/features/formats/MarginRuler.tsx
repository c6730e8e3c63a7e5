import { useApp, useQuery } from "@client/core/views/view";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import type { ElementFormat } from "@model/document/element-kinds";
import type { CSSProperties } from "react";

/** Nothing where the step can't be taken. */
type Step = (() => void) | false | undefined;
export type Steps = { readonly inc?: Step; readonly dec?: Step };

const PAGE_CHARACTERS = 85;
const NARROWEST = 30;
const RIGHT_LIMIT = 64;

export const inches = (count: number): string => `${count.toFixed(2)}"`;

/** The steps for a kind or a paragraph. An indent step leaves the right edge where it is. */
export function elementSteps(indent: number, width: number, write: (format: ElementFormat) => void) {
  const shift = (by: number) => () => write({ indent: indent + by, "max-chars": width - by });
  const widen = (by: number) => () => write({ "max-chars": width + by });
  return {
    left: { inc: width > NARROWEST && shift(1), dec: indent > 0 && width < 999 && shift(-1) },
    right: { inc: indent + width < RIGHT_LIMIT && widen(1), dec: width > NARROWEST && widen(-1) },
  };
}

/** The widths of the three blocks of a page's line, in characters, for the style sheet. */
export function blockWidths(before: number, width: number): CSSProperties {
  const widths = { "--before": before, "--width": width, "--after": PAGE_CHARACTERS - before - width };
  return Object.fromEntries(Object.entries(widths).map(([name, value]) => [name, Math.max(0, value)]));
}

type StepProps = { readonly icon: IconId; readonly label: string; readonly step: Step };

export function StepButton({ icon, label, step }: StepProps) {
  const mayWrite = useQuery(":write-access?");
  return (
    <button
      type="button"
      className="ruler-step"
      aria-label={label}
      // A disabled button would drop the focus at the last step.
      aria-disabled={!step || !mayWrite}
      onClick={step && mayWrite ? step : undefined}
    >
      <Icon icon={icon} size={12} noColor />
    </button>
  );
}

type Props = {
  readonly indent?: number;
  readonly width: number;
  /** Of a page. */
  readonly lines?: number;
  readonly left: Steps;
  readonly right: Steps;
  readonly reset?: Step;
};

/** The line of a page, a kind or a paragraph: margin, text and margin, with arrows that move their borders. */
export function MarginRuler({ indent = 0, width, lines, left, right, reset }: Props) {
  const { text } = useApp();
  const before = useQuery(":document/format").page["margin-left"] + indent;
  const [toLeft, toRight] = [":phosphor/caret-left", ":phosphor/caret-right"] as const;
  return (
    <div className="margin-ruler" style={blockWidths(before, width)}>
      <div className="is-margin">
        <span>{inches(before / 10)}</span>
        <StepButton icon={toRight} label={text("ruler/more-left", "Widen the left margin")} step={left.inc} />
      </div>
      <div className="is-text">
        <StepButton icon={toLeft} label={text("ruler/less-left", "Narrow the left margin")} step={left.dec} />
        <span>
          {reset && <StepButton icon=":ui/close" label={text("ruler/reset", "Reset margins")} step={reset} />}
          <span>
            {inches(width / 10)} / {width}{" "}
            <span className="ruler-unit">{text("characters", "characters")}</span>
            {lines !== undefined && <br />}
            {lines !== undefined && `${lines} ${lines === 1 ? text("line", "line") : text("lines", "lines")}`}
          </span>
        </span>
        <StepButton icon={toRight} label={text("ruler/wider", "Widen the text")} step={right.inc} />
      </div>
      <div className="is-margin">
        <StepButton icon={toLeft} label={text("ruler/narrower", "Narrow the text")} step={right.dec} />
        <span>{inches((PAGE_CHARACTERS - before - width) / 10)}</span>
      </div>
    </div>
  );
}
