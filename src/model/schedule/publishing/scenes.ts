import { lookup } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { navigationItem, tempSceneNumbersOf } from "@model/document/analysis/analysis-readers";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { caseLanguage } from "@model/document/case-language";
import { capitalsOf } from "@model/document/letter-case";
import { type Document, type NumberRecord, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";
import { pageCountOfLines } from "@model/document/screenplay/page-eighths";
import { type Breakdown, productionTagCounts, type TagCounts } from "@model/production/breakdown";
import { type ProductionTag, type SceneHeading, type Shot, shotListsOrder } from "@model/production/types";
import { idsOf } from "../document";
import type { ComplexityScore, Sheet } from "../types";
import { timeOfDayClass } from "../values";

/** A scene of the script: what its sheet says of it, and the shots that were planned for it. */
export type PublishedScene = {
  readonly id: ParagraphId;
  readonly fields: Omit<Sheet, "id" | "kind">;
  readonly shots: readonly Shot[];
};

const LARGE_CAST = 5;

function complexityScore(lines: number, parts: Sheet["scene-parts"], counts: TagCounts): ComplexityScore {
  const place = parts?.["scene/ie-kind"];
  return {
    pages: pageCountOfLines(lines),
    ...((place === "ext" || place === "i/e") && { ext: 0.1 }),
    ...(timeOfDayClass(parts?.["scene/time-of-day"]) === ":night" && { night: 0.25 }),
    ...((counts.cast ?? 0) >= LARGE_CAST && { cast: 0.2 }),
    ...(counts.extra ? { extra: 0.25 } : {}),
    ...(counts.fx ? { fx: 0.5 } : {}),
    ...(counts.stunt ? { stunt: 0.5 } : {}),
  };
}

function shotsByScene(
  document: Document,
  breakdown: Breakdown,
): ReadonlyMap<ParagraphId | undefined, readonly Shot[]> {
  const ids = orderParagraphs({ document }, shotListsOrder).flatMap((list) => list["shot-order"] ?? []);
  // Safe: a shot list holds only shots.
  const shots = orderParagraphs({ document }, null, ids) as readonly Shot[];
  const byScene = new Map<ParagraphId | undefined, Shot[]>();
  for (const shot of shots) {
    const linked = shot["paragraph-ids"]?.map((id) => breakdown["scene-of"].get(id)).find(Boolean);
    const sceneId = linked ?? shot["scene-id"] ?? undefined;
    byScene.set(sceneId, [...(byScene.get(sceneId) ?? []), shot]);
  }
  return byScene;
}

const hasWords = (document: Document, ids: readonly ParagraphId[]): boolean =>
  orderParagraphs({ document }, null, ids).some((paragraph) =>
    richTextKeys(paragraph).some((key) => paragraph[key]?.t.trim()),
  );

/** A schedule doesn't know the script's style, so the number brings it along. */
function shownNumber(document: Document, number: NumberRecord | undefined): NumberRecord | undefined {
  const style = lookup(document.format?.elements, ":scene")?.["numbers-format"];
  const isLettersFirst = style === ":pre-sub";
  return !number?.sub?.length || !style || isLettersFirst === Boolean(number["letters-first?"])
    ? number
    : { ...number, "letters-first?": isLettersFirst };
}

/**
 * The scenes that aren't omitted, measured as they are printed. The board puts an empty heading into the script for
 * each beat that isn't written yet; there is nothing to shoot.
 */
export function publishedScenes(
  document: Document,
  tags: readonly ProductionTag[],
  breakdown: Breakdown,
): readonly PublishedScene[] {
  const analysis = mergeAnalysis(null, analyseDocument({ document }, { "analyzer?": true }));
  const numbers = tempSceneNumbersOf(analysis);
  const shots = shotsByScene(document, breakdown);
  const language = caseLanguage({ document });
  const written = Array.from(breakdown["nav-items"]).filter(
    ([id, scene]) => shots.has(id) || hasWords(document, scene["paragraph-ids"]),
  );
  return written.map(([id]) => {
    const heading: SceneHeading = paragraphById({ document }, id)!;
    // A scene that heads a beat is listed under that beat.
    const item = navigationItem(analysis, id) ?? navigationItem(analysis, heading["beat-id"] ?? id);
    const lines = item?.["line-count"] ?? 0;
    const parts = lookup(analysis.paragraphs, id)?.parts;
    const fields = {
      "scene-id": id,
      "scene-number": shownNumber(document, heading["scene-number"] ?? lookup(numbers, id)),
      // A schedule has no text that would tell the language.
      "scene-heading": language ? capitalsOf(heading, language) : (heading.content?.t ?? ""),
      synopsis: heading.synopsis ?? "",
      "published-script-day": heading["script-day"] || undefined,
      "published-shots": idsOf(shots.get(id) ?? []),
      "scene-parts": parts,
      "scene-line-count": lines,
      "complexity-score": complexityScore(lines, parts, productionTagCounts(tags, breakdown, id)),
    };
    return { id, fields, shots: shots.get(id) ?? [] };
  });
}
