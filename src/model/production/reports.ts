// The rows of the reports, for one script in a window and for all scripts of a series in the service.

import { compareNames, entries, lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { navigationItem, pageOf } from "@model/document/analysis/analysis-readers";
import { pageLabelAt } from "@model/document/analysis/page-label";
import { nameKey, speltDocument } from "@model/document/letter-case";
import type { PageSettings } from "@model/document/lines/headers-footers";
import { nameFinder } from "@model/document/names-in-text";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { characterList, characterStats } from "@model/document/screenplay/characters";
import { parseSceneHeading } from "@model/document/screenplay/scene-heading";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { scenesOf } from "./breakdown";
import { groupBy } from "./group-by";

export type SceneRow = {
  /** Its position, from 1. */
  readonly "scene-number": number;
  /** The number that it has in the script, if any. */
  readonly number: string;
  readonly title: string;
  readonly lines: number;
  readonly location: string;
  readonly ie: string;
  readonly "page-number": string;
  readonly characters: readonly string[];
  /** In the report of a series. */
  readonly script?: string;
};

type Group<Child> = {
  readonly name: string;
  readonly occurrences: number;
  readonly children: readonly Child[];
};

/** A location, its interior and exterior, and their scenes. */
export type LocationRow = Group<Group<SceneRow>>;

export type CastRow = {
  /** In lower case. */
  readonly character: string;
  readonly scenes: number;
  readonly "dialogue-scenes": number;
  readonly lines: number;
  readonly words: number;
};

/** Who has a cue, with their lines of dialogue. */
type Speaker = { readonly name: string; readonly lines: number };

export type Report = {
  readonly scenes: readonly SceneRow[];
  readonly locations: readonly LocationRow[];
  readonly cast: readonly CastRow[];
  readonly characters: readonly Speaker[];
};

const normalised = (text: string): string => text.trim().replace(/\s+/g, " ").toUpperCase();

type PageNumbering = PageSettings | null | undefined;

function sceneRows(document: Document, analysis: Analysis, pages: PageNumbering): readonly SceneRow[] {
  const format = lookup(document.format?.elements, ":scene");
  const speakers = [...entries(analysis.characters)].filter(([name]) => name.trim());
  return scenesOf(orderParagraphs({ document })).map(({ heading }, index) => {
    const parts = parseSceneHeading(heading.content?.t ?? "", format?.["times-of-day"] ?? undefined);
    const item =
      navigationItem(analysis, heading.id) ?? navigationItem(analysis, heading["beat-id"] ?? heading.id);
    return {
      "scene-number": index + 1,
      number: heading["scene-number"] ? formatSceneNumber(heading["scene-number"], format) : "",
      title: normalised(heading.content?.t ?? ""),
      lines: item?.["line-count"] ?? 0,
      location: normalised(parts["scene/location"]),
      ie: normalised(parts["scene/ie"]),
      "page-number": pageLabelAt(analysis, pageOf(analysis, heading.id) ?? 0, document.format, pages) ?? "",
      characters: speakers
        .flatMap(([name, report]) => (report["scene-ids"].has(heading.id) ? [name.toUpperCase()] : []))
        .sort(compareNames),
    };
  });
}

const grouped = (scenes: readonly SceneRow[], key: "location" | "ie"): readonly Group<SceneRow>[] =>
  Array.from(
    groupBy(scenes, (scene) => nameKey(scene[key])),
    ([, children]) => ({ name: children[0]![key], occurrences: children.length, children }),
  );

const locationRows = (scenes: readonly SceneRow[]): readonly LocationRow[] =>
  grouped(
    scenes.filter(({ location }) => location),
    "location",
  )
    .map((location) => ({ ...location, children: grouped(location.children, "ie") }))
    .sort((a, b) => b.occurrences - a.occurrences);

function castRows(document: Document, analysis: Analysis): readonly CastRow[] {
  const state = { document, edit: { analysis } };
  const findNames = nameFinder(characterList(state).map(({ name }) => name));
  const { cast } = characterStats(state, orderParagraphs(state), findNames);
  return Array.from(entries(cast), ([character, figures]) => ({
    ...figures,
    character,
    scenes: figures.scenes.size,
    "dialogue-scenes": figures["dialogue-scenes"].size,
  })).filter(({ character }) => character.trim());
}

function reportOf(
  scenes: readonly SceneRow[],
  cast: readonly CastRow[],
  speaks: (name: string) => boolean,
): Report {
  const byName = cast.toSorted((a, b) => compareNames(a.character, b.character));
  return {
    scenes,
    locations: locationRows(scenes),
    cast: byName.toSorted((a, b) => b.scenes - a.scenes),
    characters: byName
      .flatMap(({ character: name, lines }) => (speaks(name) ? [{ name, lines }] : []))
      .sort((a, b) => b.lines - a.lines),
  };
}

export function scriptReport(script: Document, analysis: Analysis, pages: PageNumbering): Report {
  const document = speltDocument(script);
  return reportOf(sceneRows(document, analysis, pages), castRows(document, analysis), (name) =>
    Boolean(lookup(analysis.characters, name)),
  );
}

const together = (a: CastRow, b: CastRow): CastRow => ({
  character: a.character,
  scenes: a.scenes + b.scenes,
  "dialogue-scenes": a["dialogue-scenes"] + b["dialogue-scenes"],
  lines: a.lines + b.lines,
  words: a.words + b.words,
});

/** The scenes of the scripts one after the other, and each character's figures added up. */
export function seriesReport(scripts: readonly (readonly [title: string, report: Report])[]): Report {
  const scenes = scripts.flatMap(([script, report]) => report.scenes.map((scene) => ({ ...scene, script })));
  const roles = groupBy(
    scripts.flatMap(([, { cast }]) => cast),
    ({ character }) => nameKey(character),
  );
  const speakers = new Set(
    scripts.flatMap(([, { characters }]) => characters.map(({ name }) => nameKey(name))),
  );
  return reportOf(
    scenes,
    Array.from(roles.values(), (rows) => rows.reduce(together)),
    (name) => speakers.has(nameKey(name)),
  );
}
