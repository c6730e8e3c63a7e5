import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import { productionTags } from "@features/production/tags/tag-queries";
import { keywordOf } from "@model/data";
import { orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { keptCueName } from "@model/document/paragraph-text";
import type { RichText } from "@model/document/rich-text";
import { scriptLanguage } from "@model/document/script-language";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { applyTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { hasBlockColumns, type Operations } from "@model/outline/beat-ops";
import { listPath, setFieldOps } from "@model/outline/cards";
import { headingOf } from "@model/outline/namesakes";
import { renamedElementsOps } from "@model/production/renamed-elements";
import { termFinder } from "@model/search/matching";
import { inCaseOf, replacementChange } from "@model/search/replacing";
import { currentPlace, firstPositionIn, freshIndex } from "./search-index";
import {
  type Hit,
  hitsPath,
  isNewestStep,
  newestStep,
  REPLACE_TEXT,
  type Row,
  resetOps,
  type SearchIndex,
  type SearchState,
  searchOf,
  searchOps,
  termOptions,
} from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** So many hits were replaced by the newest step of the history. */
    ":search/replaced": { readonly count: number };
    ":search/undo-replace-all": null;
  }
}

/** Replaces one hit, or all in these paragraphs. In one event: when a guard refuses the edit, the hits stay as they are too. */
function replacing(state: State, term: string, ids: ReadonlySet<string>, only?: Hit) {
  const search = searchOf(state);
  const options = termOptions(search, term);
  const find = termFinder(options);
  const typed = String(uiSetting(state, REPLACE_TEXT) ?? "").replace(/[\r\n]+/g, " ");
  const textFor = (found: string) =>
    search["keep-replacement-case?"] ? typed : inCaseOf(found, term, typed, !only, scriptLanguage(state));
  const written = new Set(options.written);
  /** The last hit is changed first, so that the offsets of the others hold. */
  const changeOf = (value: RichText, offsets: readonly number[]): TextChange =>
    offsets.toReversed().flatMap((offset) => {
      const end = offset + term.length;
      const text = textFor(value.t.slice(offset, end));
      written.add(text);
      return replacementChange(value, offset, end, text);
    });
  const replaced: Paragraph[] = [];
  const edits: DocumentOperation[] = [];
  let count = 0;
  const hasNewCues =
    !only &&
    Array.from(ids).some((id) => [":character", ":dual"].includes(paragraphById(state, id)?.kind ?? ""));
  for (const id of ids) {
    const paragraph = paragraphById(state, id);
    const found = find(paragraph);
    if (!paragraph) continue;
    if (!found) {
      // Since it was searched, its words have become a replacement: "Internet" for "internet".
      replaced.push(paragraph);
      continue;
    }
    let after = paragraph;
    for (const key of richTextKeys(paragraph)) {
      const value = paragraph[key];
      const offsets = found[key]?.filter((offset) => !only || (only.key === key && only.offset === offset));
      if (!value || !offsets?.length) continue;
      const change = changeOf(value, offsets);
      count += offsets.length;
      after = { ...after, [key]: applyTextChange(value, change) };
      const edit: Operations = [[":change-content", { "paragraph-id": id, field: keywordOf(key), change }]];
      const heading = key === "title" && hasBlockColumns(state) ? headingOf(state, id) : undefined;
      // The name of a block is written once: its title follows the heading, and the heading what is typed on the card.
      if (!heading) edits.push(...(only ? edit : doneEverywhere(edit)));
      else if (!ids.has(heading.id)) edits.push(...edit);
    }
    replaced.push(after);
    const cueName =
      paragraph.kind === ":outline/character" && !hasNewCues
        ? keptCueName(paragraph, after, state.edit?.analysis?.characters)
        : undefined;
    if (cueName) edits.push(...setFieldOps(paragraph, ":script-name", cueName));
  }
  // By its script name a card finds the cues, which have another one now.
  for (const card of hasNewCues ? orderParagraphs(state, listPath("characters")) : []) {
    const title = { t: card["script-name"] ?? "" };
    const change = changeOf(title, find({ kind: card.kind, title })?.title ?? []);
    if (change.length > 0) edits.push(...setFieldOps(card, ":script-name", applyTextChange(title, change).t));
  }
  // Nor would the breakdown know them. A set may also be that of another episode.
  if (hasNewCues) {
    const cast = productionTags(state).filter(({ kind }) => kind === ":tag/cast");
    edits.push(...renamedElementsOps(state, applyDocumentOperations(state, edits), cast, new Set()));
  }
  const findLeft = termFinder({ ...options, written: [...written] });
  const effects: Effects = {
    "dispatch-first": [...clearSelection(state), event(":focus/blur")],
    ...(edits.length > 0 && { "document-ops": edits }),
    "apply-ops": [
      ...replaced.map((after) => ({
        p: hitsPath(after.id),
        set: { "offsets-by-key": findLeft(after), l: term.length },
      })),
      ...searchOps({ "stale?": true, current: null, written: [...written] }),
      ...(search.written?.length ? [] : searchOps({ "step-before": newestStep(state) })),
    ],
  };
  return { effects, count };
}

/** Pressed before the hits are there, it replaces once they are. */
const replacingLater = (state: State, pressed: SearchState["replace-next"]): Effects | undefined =>
  searchOf(state)["loading?"] ? { "apply-ops": searchOps({ "replace-next": pressed }) } : undefined;

/** Comments are other people's words, so is what a source says, and deleted text is only shown. */
const isReplaceable = (state: State, { id, parent }: Row): boolean =>
  !parent["fixed?"] && !paragraphById(state, id)?.del;

/** Leads on from a hit that stays. */
function passFixed(state: State, { rows }: SearchIndex, at: Row): Effects | undefined {
  const place = rows.indexOf(at);
  const next = [...rows.slice(place), ...rows.slice(0, place)].find((row) => isReplaceable(state, row));
  if (!next) return undefined;
  return {
    "apply-ops": searchOps({ selected: firstPositionIn({ rows }, next.id) ?? 0, current: null }),
    "dispatch-after": [event(":search/next-result", { "stay?": true })],
  };
}

handle(":search/replace-one", ({ state }) => {
  const { term } = searchOf(state);
  const index = freshIndex(state);
  const place = index && currentPlace(state, index);
  if (!term || !place) return replacingLater(state, ":search/replace-one");
  if (!isReplaceable(state, place.row)) return passFixed(state, index, place.row);
  const { effects } = replacing(state, term, new Set([place.hit.id]), place.hit);
  return {
    ...effects,
    "apply-ops": [...(effects["apply-ops"] ?? []), ...searchOps({ selected: place.position })],
    "dispatch-after": [event(":search/next-result", { "stay?": true })],
  };
});

handle(":search/replace-all", ({ state }) => {
  const { term } = searchOf(state);
  const rows = freshIndex(state)?.rows.filter((row) => isReplaceable(state, row));
  if (!term || !rows) return replacingLater(state, ":search/replace-all");
  if (rows.length === 0) return;
  const { effects, count } = replacing(state, term, new Set(rows.map(({ id }) => id)));
  return { ...effects, "dispatch-after": [event(":search/replaced", { count })] };
});

handle(":search/replaced", ({ state }, { count }) => {
  const step = count > 0 ? newestStep(state) : null;
  return {
    "apply-ops": [
      ...(searchOf(state)["active-tab"] ? [] : resetOps(state)),
      ...searchOps({ "replaced-count": count, "replace-step": step }),
    ],
    "dispatch-after": [event(":search/rebuild-index")],
  };
});

handle(":search/undo-replace-all", ({ state }) => {
  const { term, "last-term": last, "replace-step": step } = searchOf(state);
  if (!isNewestStep(step, state.edit?.history?.undos)) return;
  return { "dispatch-after": [event(":search/set-term", { term: term ?? last ?? "" }), event(":undo")] };
});
