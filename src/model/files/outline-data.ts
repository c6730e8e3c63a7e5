// The board as a list for text and for paper.

import { lookup, setOf } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { navigationItem, pageOf } from "@model/document/analysis/analysis-readers";
import { pageLabelAt } from "@model/document/analysis/page-label";
import { caseLanguage } from "@model/document/case-language";
import { guessFlavor } from "@model/document/document-format";
import { capitalsOf } from "@model/document/letter-case";
import type { PageSettings } from "@model/document/lines/headers-footers";
import {
  type Document,
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import { characterLookupName, nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { sceneNumberIn } from "@model/document/screenplay/scene-number";
import { keysOn, startsAct } from "@model/outline/cards";
import { beatAndInboxOrder, beatOrder } from "@model/outline/outline";
import type { OutlineExportForm, OutlineSection, OutlineToggle } from "./export-form";

/**
 * What is switched off or missing is an empty string or list, so writers can skip it without
 * knowing the toggles. Only beats get an act and a sequence.
 */
export type OutlineEntry = {
  readonly act?: string | undefined;
  readonly sequence?: string | undefined;
  readonly title: string;
  readonly description: string;
  /** One line each. */
  readonly facts: readonly string[];
  readonly colors: readonly { readonly name: string; readonly color: string | undefined }[];
};

export type OutlineData = { readonly [Section in OutlineSection]: readonly OutlineEntry[] };

export const sectionTitles: Readonly<Record<OutlineSection, string>> = {
  plots: "Storylines",
  characters: "Characters",
  locations: "Locations",
  beats: "Beats",
  scenes: "Scenes",
};

/**
 * Shared by the presets and `wholeOutline`.
 */
const texts: readonly OutlineToggle[] = [":show-title", ":show-description"];

const treatmentExportOptions: readonly OutlineToggle[] = [
  ...texts,
  ":show-locations",
  ":show-chars-colors",
  ":show-page-count",
  ":show-page-number",
];

/**
 * Cards show nothing unless a second list is given. Scenes have no toggles in any preset, so
 * `outlineData` returns none for them.
 */
const toggles = (beats: readonly OutlineToggle[], cards: readonly OutlineToggle[] = []) => ({
  beats: setOf(beats),
  scenes: setOf<OutlineToggle>(),
  plots: setOf(cards),
  characters: setOf(cards),
  locations: setOf(cards),
});

export const outlinePresets = {
  ":treatment": toggles(treatmentExportOptions, texts),
  ":outline": toggles([...texts, ":show-chars-colors", ":show-page-count", ":show-page-number"]),
  ":basic-outline": toggles(texts),
} as const;

/** Every title and description, and nothing that needs the pages. */
export const wholeOutline: OutlineExportForm = { "section-toggles": toggles(texts, texts) };

/**
 * Whoever passes an analysis must pass page settings too, even if they are null, because page
 * labels depend on them. Without an analysis the outline can still be made, but has no page facts.
 */
type Source = { readonly document: Document } & (
  | { readonly analysis?: undefined }
  | {
      readonly analysis: Analysis;
      /** The script's. */
      readonly "page-settings": PageSettings | null | undefined;
    }
);
/**
 * Answers for one section; `outlineData` makes it from that section's toggles.
 */
type Shows = (toggle: OutlineToggle) => boolean;

/**
 * `||` and not `??`, so that an empty name becomes "Untitled" too.
 */
const titleOf = (card: Paragraph): string => nameOfBeat(card) || "Untitled";
/** Above the first card of an act, also of one without a name. A document's column is called by its first block. */
export const actHeading = (state: HoldsDocument, beat: Paragraph): string | undefined =>
  startsAct(beat) && guessFlavor(state) !== "plumetta" ? beat["act-name"] || "Unnamed" : undefined;
const colored = (card: Paragraph) => ({ name: titleOf(card), color: card.color });

/** Of a beat or a scene. A scene that is a beat's only one has no item of its own. */
function pageFacts(source: Source, { id, "beat-id": beatId }: Paragraph, shows: Shows): string[] {
  // The check also narrows the type, so that the page settings can be read below.
  if (!source.analysis) return [];
  const { document, analysis, "page-settings": settings } = source;
  // A beat's only scene is found through its beat. In a script where INT. A is alone in its beat,
  // both report the same page and length.
  const item = navigationItem(analysis, id) ?? navigationItem(analysis, beatId ?? id);
  if (!item) return [];
  // The page of the item's paragraph comes first; the item's own page is the fallback.
  const page = pageOf(analysis, item["paragraph-id"]) ?? item.page;
  const label = pageLabelAt(analysis, page, document.format, settings);
  // Both facts share one line, such as "Page 1, Length 1/8". A fact that is switched off is false
  // and drops out with its comma.
  const facts = [
    shows(":show-page-number") && label && `Page ${label}`,
    shows(":show-page-count") && `Length ${pageEighthsLabel(item["line-count"], { "ascii?": true })?.trim()}`,
  ];
  // The second filter turns an empty line into an empty list, which lets `outlineData` drop an
  // entry that has nothing else.
  return [facts.filter(Boolean).join(", ")].filter(Boolean);
}

/**
 * The whole entry of a storyline, character or location, and the base of a beat's.
 */
const cardEntry = (card: Paragraph, shows: Shows): OutlineEntry => ({
  title: shows(":show-title") ? titleOf(card) : "",
  description: shows(":show-description") ? (card.content?.t.trim() ?? "") : "",
  facts: [],
  colors: [],
});

function beatEntry(source: Source, beat: Paragraph, shows: Shows): OutlineEntry {
  // A beat's references mix cards of several kinds, so each call picks one. With the toggle off
  // nothing is looked up.
  const cards = (kind: string, toggle: OutlineToggle) =>
    shows(toggle)
      ? orderParagraphs(source, null, keysOn(beat.refs)).filter((card) => card.kind === kind)
      : [];
  // Gives one line, such as "Characters: Ann, Ben", or no line at all if no card was found.
  const named = (label: string, found: readonly Paragraph[]) =>
    found.length > 0 ? [`${label}: ${found.map(titleOf).join(", ")}`] : [];
  // The spread must stay first, as the facts and colors below replace its empty ones. Act and
  // sequence are set whatever the toggles say.
  return {
    ...cardEntry(beat, shows),
    act: actHeading(source, beat),
    sequence: beat.sequence?.name || undefined,
    facts: [
      ...named("Characters", cards(":outline/character", ":show-chars-names")),
      ...named("Locations", cards(":outline/location", ":show-locations")),
      ...pageFacts(source, beat, shows),
    ],
    colors: [
      ...cards(":outline/plot", ":show-storyline-colors"),
      ...cards(":outline/character", ":show-chars-colors"),
    ].map(colored),
  };
}

function sceneEntry(source: Source, scene: Paragraph, shows: Shows): OutlineEntry {
  const { document, analysis } = source;
  // Ends in a space so that it can stand right before the heading; a scene without a number gets
  // nothing.
  const number = scene["scene-number"] ? `${sceneNumberIn(source, scene["scene-number"])} ` : "";
  // Looks the card up under the name that the analysis has for it and asks whether this scene is
  // among that speaker's. Without an analysis nobody speaks, so the scene gets no colors.
  const speaks = (card: Paragraph) =>
    lookup(analysis?.characters, characterLookupName(card, analysis?.characters) ?? "")?.["scene-ids"].has(
      scene.id,
    );
  // Scenes have a toggle of their own here; beats go by `:show-chars-colors`.
  const cast = shows(":show-character-colors") ? (document.outline?.characters ?? []) : [];
  // The heading is written in capitals by the rules of the script's language. The description is
  // the preview from the analysis, so it stays empty without one.
  return {
    title: shows(":show-title") ? number + capitalsOf(scene, caseLanguage(source)) : "",
    description:
      (shows(":show-description") && lookup(analysis?.paragraphs, scene.id)?.["scene-preview"]) || "",
    facts: pageFacts(source, scene, shows),
    colors: orderParagraphs(source, null, cast).filter(speaks).map(colored),
  };
}

/**
 * Builds each section by the same steps: find its paragraphs, make entries by its toggles, drop
 * the empty ones. `withInbox` affects only the beats.
 */
export function outlineData(source: Source, form: OutlineExportForm, withInbox: boolean): OutlineData {
  const section = (
    name: OutlineSection,
    items: readonly Paragraph[],
    entryOf: (item: Paragraph, shows: Shows) => OutlineEntry,
  ) => {
    // A section is left out if it is hidden or has no toggle on. The hidden names begin with a
    // colon, the keys of the toggles don't.
    const on = form["section-toggles"]?.[name];
    if (form.hidden?.has(`:${name}`) || !on?.size) return [];
    // An act or a sequence alone doesn't keep an entry, so a beat that shows nothing else is
    // dropped with its act's heading.
    return items
      .map((item) => entryOf(item, (toggle) => on.has(toggle)))
      .filter(
        ({ title, description, facts, colors }) => title || description || facts.length || colors.length,
      );
  };
  // A document without an outline has no ids here, which gives empty sections.
  const listed = (ids: readonly ParagraphId[] = []) => orderParagraphs(source, null, ids);
  const { plots, characters, locations } = source.document.outline ?? {};
  const beats = listed((withInbox ? beatAndInboxOrder : beatOrder)(source));
  // Scenes come from the script and not from the board, so those that name no beat are listed too.
  const scenes = orderParagraphs(source).filter(({ kind }) => kind === ":scene");
  return {
    plots: section("plots", listed(plots), cardEntry),
    characters: section("characters", listed(characters), cardEntry),
    locations: section("locations", listed(locations), cardEntry),
    beats: section("beats", beats, (beat, shows) => beatEntry(source, beat, shows)),
    scenes: section("scenes", scenes, (scene, shows) => sceneEntry(source, scene, shows)),
  };
}

/** Those that hold something, in the order of writing. */
export const filledSections = (data: OutlineData) =>
  (["plots", "characters", "locations", "beats", "scenes"] as const)
    .map((name) => [sectionTitles[name], data[name]] as const)
    .filter(([, entries]) => entries.length > 0);
