import { useApp } from "@client/core/views/view";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { SegmentedChoice } from "@client/ui/pickers/Select";
import type { PageFormat } from "@model/document/document-format";
import type { CSSProperties } from "react";
import { inches, MarginRuler, StepButton } from "../MarginRuler";
import { changesBelow, useFormat } from "../use-format";

/** `room` counts the lines below the top margin, at six to the inch. */
const papers = [
  { value: ":letter", label: "Letter", room: 60, lines: 54 },
  { value: ":a4", label: "A4", room: 64, lines: 58 },
] as const;

const margins = [10, 12.5, 15];

/** The paper with its margins, as a sketch in which they are moved. */
export function PagePane() {
  const { text } = useApp();
  const { format, disabled, change } = useFormat();
  const { type, lines, "margin-left": margin, "max-chars": width } = format.page;
  const paper = papers.find(({ value }) => value === type) ?? papers[0];
  const write = (page: Partial<PageFormat>) => change(...changesBelow([":page"], page));
  const moveMargin = (by: number) => {
    const to = margins.includes(margin) ? margins[margins.indexOf(margin) + by] : undefined;
    if (to === undefined) return undefined;
    const widened = width + margin - to;
    return widened >= 1 && widened <= 1000 && (() => write({ "margin-left": to, "max-chars": widened }));
  };
  const setLines = (count: number) => () => write({ lines: count });
  const choosePaper = (value: unknown) => {
    const chosen = papers.find((each) => each.value === value);
    if (chosen && chosen !== paper && !disabled) write({ type: chosen.value, lines: chosen.lines });
  };
  const label = text("format/paper-size", "Paper size");
  // Safe: the types of React don't know the variables of style sheets.
  const heights = { "--lines": Math.min(lines, 64) - 45, "--below": paper.room - lines } as CSSProperties;
  return (
    <>
      <SettingRow label={label}>
        <fieldset className="setting-choice" disabled={disabled}>
          <SegmentedChoice aria-label={label} entries={papers} active={paper.value} onClick={choosePaper} />
        </fieldset>
      </SettingRow>
      <div className="format-paper page-sketch" style={heights}>
        <div className="is-top">1"</div>
        <MarginRuler
          width={width}
          lines={lines}
          left={{ inc: moveMargin(1), dec: moveMargin(-1) }}
          right={{
            inc: width < 63 && (() => write({ "max-chars": width + 1 })),
            dec: width > 50 && (() => write({ "max-chars": width - 1 })),
          }}
        />
        <div className="is-bottom">
          <StepButton
            icon=":phosphor/caret-down"
            label={text("ruler/more-lines", "Add a line")}
            step={lines <= paper.lines + 2 && setLines(lines + 1)}
          />
          {inches((paper.room - lines) / 6)}
          <StepButton
            icon=":phosphor/caret-up"
            label={text("ruler/fewer-lines", "Remove a line")}
            step={lines >= paper.lines - 2 && setLines(lines - 1)}
          />
          <StepButton
            icon=":phosphor/arrow-counter-clockwise"
            label={text("ruler/reset-lines", "Reset the lines")}
            step={lines !== paper.lines && setLines(paper.lines)}
          />
        </div>
      </div>
    </>
  );
}
