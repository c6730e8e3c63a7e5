import { useApp } from "@client/core/views/view";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { useKeptPlace, usePlaceName } from "@client/ui/kept-places";
import { themeColor } from "@client/ui/styles/colors";
import { keywordOf } from "@model/data";
import { useState } from "react";
import { shadeOf } from "../tags/TagLabel";
import { CharacterRow, genderOf } from "./CharacterRow";
import type { ReportedCharacter } from "./state";

type OfCharacters = { readonly characters: readonly ReportedCharacter[] };

const linesOf = (characters: readonly ReportedCharacter[]): number =>
  characters.reduce((sum, { lines }) => sum + lines, 0);
const fillOf = (color: string | undefined) => shadeOf(color && keywordOf(themeColor(color)), 60);

const FEW_LINES = 10;

function LinesChart({ characters }: OfCharacters) {
  const { text } = useApp();
  const bars = [
    ...characters
      .filter(({ lines }) => lines > FEW_LINES)
      .map(({ name, lines, color }) => ({
        label: name.toUpperCase(),
        lines,
        fill: color ? fillOf(color) : "var(--primary-40)",
      })),
    {
      label: text("reports/few-lines", "characters with under 10 lines"),
      lines: linesOf(characters.filter(({ lines }) => lines <= FEW_LINES)),
      fill: fillOf("gray"),
    },
  ];
  const most = Math.max(1, ...bars.map(({ lines }) => lines));
  return (
    <section>
      <h3>{text("reports/lines-per-character", "Lines per character")}</h3>
      <dl className="bar-chart">
        {bars.map(({ label, lines, fill }) => (
          <div key={label}>
            <dt className="truncate">{label}</dt>
            <dd>
              <svg aria-hidden="true" width={`${(lines / most) * 88}%`} height="14">
                <rect width="100%" height="14" rx="3" fill={fill} />
              </svg>
              {lines}
            </dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

const usualGenders = ["female", "male", "unspecified"];
const genderColors = ["red", "blue", "green", "orange", "violet", "teal", "pink", "yellow", "cyan", "lime"];

const gendersAmong = (characters: readonly ReportedCharacter[]): readonly string[] => [
  ...new Set([...usualGenders, ...characters.map(genderOf).sort()]),
];

type Slice = { readonly gender: string; readonly color: string; readonly value: number };

/** Each slice is a dash in the stroke of one circle, as wide as the circle's diameter. */
function Pie({ slices, label }: { readonly slices: readonly Slice[]; readonly label: string }) {
  const sum = (some: readonly Slice[]) => some.reduce((total, { value }) => total + value, 0);
  const total = sum(slices) || 1;
  return (
    <svg role="img" aria-label={label} className="pie" viewBox="-200 -200 400 400">
      <circle r="200" fill="var(--ui-off)" />
      {slices.map(({ gender, color, value }, index) => (
        <circle
          key={gender}
          r="100"
          fill="none"
          strokeWidth="200"
          stroke={fillOf(color)}
          pathLength={total}
          strokeDasharray={`${value} ${total}`}
          strokeDashoffset={-sum(slices.slice(0, index))}
          transform="rotate(-90)"
        />
      ))}
    </svg>
  );
}

function GenderChart({ characters }: OfCharacters) {
  const { text } = useApp();
  const [countsCharacters, setCountsCharacters] = useState(false);
  const [hidden, setHidden] = useState<readonly string[]>([]);
  const slices = gendersAmong(characters).map((gender, index): Slice => {
    const own = characters.filter((character) => genderOf(character) === gender);
    return {
      gender,
      color: genderColors[index % genderColors.length]!,
      value: countsCharacters ? own.length : linesOf(own),
    };
  });
  const label = countsCharacters
    ? text("reports/number-of-characters", "number of characters")
    : text("reports/number-of-lines", "number of lines");
  const toggle = (gender: string) =>
    setHidden(hidden.includes(gender) ? hidden.filter((other) => other !== gender) : [...hidden, gender]);
  return (
    <section>
      <div className="flex-bc">
        <h3>{text("reports/gender", "Gender")}</h3>
        <SegmentedGrid
          aria-label={text("reports/count-by", "Count by")}
          items={[
            { label: text("reports/by-characters", "characters"), value: true },
            { label: text("reports/by-lines", "lines"), value: false },
          ]}
          active={countsCharacters}
          onChange={setCountsCharacters}
        />
      </div>
      <div className="gender-chart">
        <Pie slices={slices.filter(({ gender }) => !hidden.includes(gender))} label={label} />
        <fieldset>
          <legend>{label}</legend>
          {slices.map(({ gender, color, value }) => (
            // biome-ignore lint/a11y/noLabelWithoutControl: the box is a button
            <label key={gender} className="production-row">
              <Checkbox
                color={`${color}-70`}
                status={hidden.includes(gender) ? ":unchecked" : ":checked"}
                onClick={() => toggle(gender)}
              />
              <span className="flex-g1">{text(`gender/${gender}`, gender)}</span>
              <b>{value}</b>
            </label>
          ))}
        </fieldset>
      </div>
    </section>
  );
}

export function CharactersReport({ characters, isBible }: OfCharacters & { readonly isBible: boolean }) {
  const genders = gendersAmong(characters);
  const place = useKeptPlace(usePlaceName("reports :characters"));
  return (
    <div className="modal-body characters-report">
      <ul ref={place} className="modal-side">
        {characters.map((character) => (
          <CharacterRow
            key={character.name}
            character={character}
            genders={genders}
            isForeign={isBible && !character.id}
          />
        ))}
      </ul>
      <div className="report-charts">
        <LinesChart characters={characters} />
        <GenderChart characters={characters} />
      </div>
    </div>
  );
}
