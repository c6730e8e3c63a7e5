import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useEscape } from "@client/ui/overlays/escape";
import type { Paragraph } from "@model/document/paragraph";
import { storyValue } from "@model/outline/cards";
import { useLayoutEffect, useRef } from "react";
import { CardField } from "../cards/CardField";
import { hueStyle, referencedIds, useWriterFollows } from "../cards/card-parts";

type Props = { readonly beat: Paragraph; readonly lines: readonly Paragraph[] };

function Entries({
  beat,
  lines,
  title,
  removes,
}: Props & { readonly title: string; readonly removes: boolean }) {
  const { dispatch, text } = useApp();
  if (lines.length === 0) return null;
  const toggle = (line: Paragraph) =>
    dispatch(
      event(":outline.arc/toggle-story-value", {
        "beat-id": beat.id,
        "line-id": line.id,
        "remove?": removes,
      }),
    );
  return (
    <>
      <h3>{title}</h3>
      {lines.map((line) => (
        <button key={line.id} type="button" style={hueStyle(line.color)} onClick={() => toggle(line)}>
          <svg width={12} height={13} aria-hidden="true">
            {referencedIds(beat).includes(line.id) && <circle className="halo" cx={6} cy={7} r={6} />}
            <circle cx={6} cy={7} r={4} />
          </svg>
          <span className="truncate">{line.title?.t || text("board.plots/title", "Untitled storyline")}</span>
        </button>
      ))}
    </>
  );
}

/** Renames a beat of the arc, and adds and removes its values. */
export function ArcBeatEditor({ beat, lines }: Props) {
  const { dispatch, text } = useApp();
  const frame = useRef<HTMLDivElement>(null);
  useEscape(true, () => dispatch(event(":outline.arc/click")));
  useWriterFollows(beat.id, Boolean(useQuery(":focus-pos", beat.id)));
  // The drawing reaches beyond the view, and so may the room beside a beat.
  // `void`: browsers answer with a promise, which React would call as the clean-up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each beat has its own place
  useLayoutEffect(
    () => void frame.current?.scrollIntoView({ block: "nearest", inline: "nearest" }),
    [beat.id],
  );
  return (
    <div ref={frame} className="arc-editor dark-mode">
      <CardField
        card={beat}
        field=":title"
        className="arc-title"
        placeholder={text("arc/beat-title", "Title of the beat")}
        isEditable
        isAlone
      />
      <Entries
        beat={beat}
        lines={lines.filter(({ id }) => Math.abs(storyValue(beat, id) ?? 0) < 5)}
        title={text("arc/add-value", "Add story value")}
        removes={false}
      />
      <Entries
        beat={beat}
        lines={lines.filter(({ id }) => storyValue(beat, id) !== undefined)}
        title={text("arc/remove-value", "Remove story value")}
        removes
      />
    </div>
  );
}
