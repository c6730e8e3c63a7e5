import type { Effects } from "@client/core/loop/effects";
import { type Events, handle } from "@client/core/loop/events";
import { isMergeTopic } from "@client/core/state/accessors";
import { opensAtTheTop } from "@client/core/state/reading-position";
import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import { viewFontOf } from "@client/core/views/view-format";
import { getIn, type Path } from "@model/data";
import type { EditorInfo } from "@model/document/lines/paragraph-lines";
import { type Document, mainOrder } from "@model/document/paragraph";
import { analyzerCommand } from "./messages";

declare module "@client/core/loop/events" {
  interface Events {
    /** The analyzer gets the bare document, and waits for an edit. */
    ":dev/reset-analyzer-state": null;
    /** Whether the analyzer's copy is still equal to what it should be. */
    ":dev/compare-analyzer-state": null;
  }
}

/** Safe as long as the type named here is what the feature that owns the place writes there. */
const at = <Value>(state: State, ...path: Path): Value | undefined =>
  (getIn(state, path) ?? undefined) as Value | undefined;

const isSetTo = (state: State, ...path: Path): boolean =>
  Boolean(at(state, ":current-account", ":settings", ...path));

const trackingBaseId = (state: State) => state.edit?.draft?.["tracking-base-id"] ?? undefined;

/** Whether deleted text stands in the page, and so takes lines. A draft has a document with it only then. */
function showsDeletions(state: State): boolean {
  const draftId = state.topic?.[1];
  if (typeof draftId !== "string") return false;
  return !isMergeTopic(state) || !isSetTo(state, ":merge", draftId, ":hover-deletes?");
}

/** How this window shows the text, as settings of the format. */
function viewOf(state: State) {
  const font = viewFontOf(state);
  const page = state.edit?.["view-format"];
  const isNarrow = Boolean(page?.["narrow?"]);
  const isDocument = state["env-info"]?.app === "plumetta";
  const hasShortLines = isNarrow && (isDocument || Boolean(page?.["no-squish?"]));
  const editorInfo: EditorInfo = {
    font: font.font,
    "measure?": font["proportional?"],
    "max-chars": hasShortLines ? page?.["narrow-max-chars"] : undefined,
    "conflict-ratio": page?.page["conflict-ratio"],
    "squish-ratio": page?.["squish-ratio"] ?? 1,
    "translation-below?": !page?.["holds-two?"],
  };
  return {
    "editor-info": editorInfo,
    "short-breaks?": isNarrow || isSetTo(state, ":view", ":condensed?"),
    "no-page-breaks?": isDocument || hasShortLines,
  };
}

const bibleCommand = (state: State) =>
  analyzerCommand(":analyzer/bible", { bible: { document: at(state, ":edit", ":bible", ":document") } });

/** What of the open draft the analyzer gets, with how this window shows it. */
function analysedDocument(state: State, asked?: Document) {
  const given = asked ?? state.edit?.analysis?.document;
  const comparison = !given && showsDeletions(state) ? state.edit?.diff?.document : undefined;
  const document = given ?? comparison ?? state.document;
  if (!document) return undefined;
  const view = viewOf(state);
  return { view, comparison, document: { ...document, format: { ...document.format, ...view } } };
}

function loadDraft(state: State, payload: Events[":analyzer/init-order-path"]): Effects | undefined {
  const analysed = analysedDocument(state, payload.document);
  if (!analysed) return undefined;
  const { view, comparison, document } = analysed;
  const load = analyzerCommand(":analyzer/load-draft", {
    document,
    draft: { "tracking-base-id": trackingBaseId(state) },
    "doc-infos": state["doc-infos"],
    "init?": true,
    "first-pages?": !state.edit?.analysis?.reported && opensAtTheTop(state, state.document),
    "order-path": mainOrder,
    "editor-info": view["editor-info"],
    "translation-id": shownTranslationId(state),
    "temp-scene-numbers?": isSetTo(state, ":show-unassigned-scene-numbers?"),
    "diff-paragraphs?": comparison !== undefined,
    // Differences are of use only to a window that still has what they differ from.
    "no-clean?": Boolean(payload["no-clean?"] && state.edit?.analysis?.reported),
  });
  return { analyzer: [bibleCommand(state), load] };
}

handle(":analyzer/init-order-path", ({ state }, payload) => {
  if (payload["load-draft?"]) return loadDraft(state, payload);
  const { "order-path": path = mainOrder, "editor-info": editorInfo } = payload;
  const order = { "order-path": path, "editor-info": editorInfo };
  return { analyzer: [analyzerCommand(":analyzer/init-order-path", order)] };
});

handle(":analyzer/bible", ({ state }) => ({ analyzer: [bibleCommand(state)] }));

handle(":dev/reset-analyzer-state", ({ state: { document } }) => ({
  analyzer: document ? [analyzerCommand(":analyzer/load-draft", { document })] : [],
}));

handle(":dev/compare-analyzer-state", ({ state }) => {
  const analysed = analysedDocument(state);
  return analysed && { analyzer: [analyzerCommand(":analyzer.dev/compare", analysed.document)] };
});
