import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import { keywordOf } from "@model/data";
import { caseLanguage } from "@model/document/case-language";
import { paragraphById } from "@model/document/paragraph";
import { type RichTextKey, richTextKeys } from "@model/document/paragraph-parts";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { mergingChange } from "@model/operations/text/merged-text";
import { applyTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange, TextEdit } from "@model/operations/types";
import { namesakeOf, wordsOf } from "@model/outline/namesakes";
import { termChecker } from "@model/search/matching";
import { inCaseOf, replacementChange } from "@model/search/replacing";
import { allTexts, currentPlace, firstPositionIn, freshIndex, hitsIn } from "./search-index";
import {
  type Hit,
  type HitRecord,
  hitRecord,
  hitsPath,
  isNewestStep,
  REPLACE_TEXT,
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

/** What replacing does to one paragraph. */
type Replaced = {
  readonly id: string;
  readonly changes: readonly (readonly [key: RichTextKey, change: TextChange])[];
  readonly count: number;
  /** The hits that are left. */
  readonly record: HitRecord;
};

/** Gives the function that replaces chosen hits of one paragraph. Each is checked once more before it goes. */
function replacer(state: State, term: string, isMany: boolean) {
  const search = searchOf(state);
  const stands = termChecker(termOptions(search, term));
  const typed = String(uiSetting(state, REPLACE_TEXT) ?? "").replace(/[\r\n]+/g, " ");
  const textFor = (found: string) =>
    search["keep-replacement-case?"] ? typed : inCaseOf(found, typed, isMany, caseLanguage(state));

  return (id: string, chosen: readonly Hit[]): Replaced | undefined => {
    const paragraph = paragraphById(state, id);
    if (!paragraph) return undefined;
    const changes: (readonly [RichTextKey, TextChange])[] = [];
    const left: Partial<Record<RichTextKey, number[]>> = {};
    let after = paragraph;
    let count = 0;
    for (const key of richTextKeys(paragraph)) {
      const value = paragraph[key];
      if (!value) continue;
      // The last hit is changed first, so that the offsets of the others hold.
      const change: TextEdit[] = [];
      let shift = 0;
      for (const offset of hitRecord(state, id)?.["offsets-by-key"]?.[key] ?? []) {
        const end = offset + term.length;
        if (!chosen.some((hit) => hit.key === key && hit.offset === offset))
          left[key] = [...(left[key] ?? []), offset + shift];
        // A deleted paragraph is only shown; the document doesn't have it.
        else if (!paragraph.del && stands(value, offset)) {
          const text = textFor(value.t.slice(offset, end));
          change.unshift(...replacementChange(value, offset, end, text));
          shift += text.length - term.length;
          count += 1;
        }
      }
      if (change.length === 0) continue;
      changes.push([key, change]);
      after = { ...after, [key]: applyTextChange(value, change) };
    }
    return {
      id,
      changes,
      count,
      record: { "offsets-by-key": left, l: term.length, settled: allTexts(after) },
    };
  };
}

/** All in one event: when a guard refuses the edit, the hits stay as they are too. */
function replacingEffects(state: State, replaced: readonly Replaced[], isMany = false): Effects {
  const ids = new Set(replaced.map(({ id }) => id));
  const edits = replaced.flatMap(({ id, changes }) =>
    changes.flatMap(([key, change]): readonly DocumentOperation[] => {
      const heading = key === "title" ? namesakeOf(state, id) : undefined;
      // The name is written once, in the heading, and its block follows.
      if (heading && ids.has(heading.id)) return [];
      const title = paragraphById(state, id)?.title;
      const place =
        title && heading?.content && wordsOf(heading) === title.t
          ? {
              "paragraph-id": heading.id,
              field: ":content" as const,
              change: mergingChange(title.t, heading.content.t, applyTextChange(title, change).t),
            }
          : { "paragraph-id": id, field: keywordOf(key), change };
      const edit: DocumentOperation = [":change-content", place];
      return isMany && (!heading || place["paragraph-id"] === heading.id) ? doneEverywhere([edit]) : [edit];
    }),
  );
  return {
    "dispatch-first": [...clearSelection(state), event(":focus/blur")],
    ...(edits.length > 0 && { "document-ops": edits }),
    "apply-ops": [
      ...replaced.map(({ id, record }) => ({ p: hitsPath(id), set: record })),
      ...searchOps({ "stale?": true, current: null }),
    ],
  };
}

/** Pressed before the hits are there, it replaces once they are. */
const replacingLater = (state: State, pressed: SearchState["replace-next"]): Effects | undefined =>
  searchOf(state)["loading?"] ? { "apply-ops": searchOps({ "replace-next": pressed }) } : undefined;

/** Comments are other people's words: the button leads on to the next hit in the text. */
function passComments(index: SearchIndex | undefined): Effects | undefined {
  const next = index?.rows.find(({ parent }) => parent["container-type"] !== ":comments");
  if (!index || !next) return undefined;
  return {
    "apply-ops": searchOps({ selected: firstPositionIn(index, next.id) ?? 0, current: null }),
    "dispatch-after": [event(":search/next-result", { "stay?": true })],
  };
}

handle(":search/replace-one", ({ state }) => {
  const { term } = searchOf(state);
  const index = freshIndex(state);
  const place = index && currentPlace(state, index);
  if (place?.row.parent["container-type"] === ":comments") return passComments(index);
  const replaced = term && place && replacer(state, term, false)(place.hit.id, [place.hit]);
  if (!replaced) return replacingLater(state, ":search/replace-one");
  const effects = replacingEffects(state, [replaced]);
  return {
    ...effects,
    "apply-ops": [...(effects["apply-ops"] ?? []), ...searchOps({ selected: place.position })],
    "dispatch-after": [event(":search/next-result", { "stay?": true })],
  };
});

handle(":search/replace-all", ({ state }) => {
  const { term } = searchOf(state);
  const rows = freshIndex(state)?.rows;
  if (!term || !rows) return replacingLater(state, ":search/replace-all");
  const replace = replacer(state, term, true);
  // Comments are other people's words, and no paragraphs.
  const replaced = rows.flatMap(({ id }) => replace(id, hitsIn(state, id)) ?? []);
  if (replaced.length === 0) return;
  const count = replaced.reduce((sum, each) => sum + each.count, 0);
  return {
    ...replacingEffects(state, replaced, true),
    "dispatch-after": [event(":search/replaced", { count })],
  };
});

handle(":search/replaced", ({ state }, { count }) => {
  const step = count > 0 ? state.edit?.history?.undos?.at(-1)?.change : undefined;
  return {
    "apply-ops": [
      ...(searchOf(state)["active-tab"] ? [] : resetOps(state)),
      ...searchOps({ "replaced-count": count, "replace-step": step ?? null }),
    ],
    "dispatch-after": [event(":search/rebuild-index")],
  };
});

handle(":search/undo-replace-all", ({ state }) => {
  const { term, "last-term": last, "replace-step": step } = searchOf(state);
  if (!isNewestStep(step, state.edit?.history?.undos)) return;
  return { "dispatch-after": [event(":search/set-term", { term: term ?? last ?? "" }), event(":undo")] };
});
