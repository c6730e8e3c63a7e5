import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { analysisForParagraph, isDocumentFlavour } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { caretEffects, currentOrder, focusedId, focusPosition } from "@client/editing/focus/focus-ops";
import { isTranslation } from "@client/editing/focus/text-place";
import { formOf } from "@client/ui/forms";
import { equal, type Keyword, lookup } from "@model/data";
import { childOrder, mainOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import {
  addReferencesOps,
  footnotesPath,
  newFootnoteOps,
  orphanedFootnoteIds,
  removeReferenceOps,
  zoteroReference,
} from "@model/notes/footnotes";
import { removeEachOps } from "@model/notes/note-ops";

type OfFootnote = { readonly "footnote-id": ParagraphId };
type OfReference = OfFootnote & { readonly "reference-id": ParagraphId };

declare module "@client/ui/forms" {
  interface Forms {
    /** With a footnote it adds to that one; else it inserts one at the caret. */
    ":references/search": Partial<OfFootnote>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens the reference search. */
    ":footnotes/request": Partial<OfFootnote>;
    ":footnotes/close-search": null;
    /** At the caret, unless a place is named. With `footnote-id` it is one more marker of that footnote. */
    ":footnotes/insert": Partial<OfFootnote> & {
      readonly "paragraph-id"?: ParagraphId;
      readonly position?: number;
      readonly "zotero-keys"?: readonly string[];
      readonly references?: readonly Paragraph[];
      /** Goes into the text before the marker. */
      readonly "cite-text"?: string;
      /** Of an annotation. */
      readonly content?: string;
      readonly "from-command?"?: boolean;
    };
    ":footnotes/insert-in-line": Events[":footnotes/insert"];
    ":footnotes/find-orphans": null;
    ":footnotes/delete-orphans": null;
    ":notes/go-to-footnote-ref": OfFootnote & { readonly index?: number };
    ":references/add": OfFootnote & {
      readonly "zotero-keys"?: readonly string[];
      readonly references?: readonly Paragraph[];
    };
    ":references/remove": OfReference;
    ":references/next-field": OfReference & { readonly field: Keyword; readonly "previous?"?: boolean };
    ":references/commit-fields": null;
  }
}

const form = ":references/search";

/** The end of what is selected. While the search has the keyboard, the place that the caret left follows every edit. */
function caretPlace(state: State) {
  const focused = focusedId(state);
  const blurred = state.edit?.selection?.blurred;
  const position = focused ? focusPosition(state, focused) : blurred?.pos;
  const { field, offset, length = 0, anchor, head } = position ?? {};
  const end = typeof offset === "number" ? offset + length : undefined;
  const id = focused ?? blurred?.["paragraph-id"];
  // The markers stand in the original: this one at its end, while writing goes on in the translation.
  if (isTranslation({ field })) return { id, back: { field, offset: end ?? ":end" } } as const;
  return {
    id,
    offset: anchor !== undefined && head !== undefined ? Math.max(anchor, head) : end,
  };
}

const takesFootnotes = (state: State, id: ParagraphId | undefined): boolean =>
  isDocumentFlavour(state) && id !== undefined && orderIds(state).includes(id);

/** A co-writer has deleted the line of the caret. As with the next letter, what is put in there brings a line back. */
function isInGap(state: State): boolean {
  const gap = focusedId(state) ? undefined : state.edit?.selection?.blurred?.gap;
  return isDocumentFlavour(state) && gap !== undefined && !gap.within && equal(gap.path, mainOrder);
}

const onlyInMainDocument = ({ text }: HandlerContext): Effects => ({
  dispatch: [
    event(":notifications/flash", {
      emoji: "⛔",
      message: text("footnotes/only-main", "Only in main document"),
    }),
  ],
});

handle(":footnotes/request", (context, value = {}) => {
  const { state } = context;
  if (!value["footnote-id"] && !takesFootnotes(state, caretPlace(state).id) && !isInGap(state))
    return onlyInMainDocument(context);
  return {
    "dispatch-after": [
      event(":text-format-menu/close"),
      event(":focus/blur"),
      event(":forms/set", { form, value }),
    ],
  };
});

handle(":footnotes/close-search", ({ state }) => ({
  "dispatch-after": eventList(
    event(":forms/reset", { form }),
    !formOf(state, form)?.["footnote-id"] && event(":focus/restore"),
  ),
}));

const referencesTo = (state: State, keys: readonly string[] = []): readonly Paragraph[] =>
  keys.flatMap((key) => lookup(state["zotero/items"], key) ?? []).map((item) => zoteroReference(item));

/**
 * A citation asks for the style that the document lacks. A notice does, and not the settings at once: who types on
 * behind the citation would do so in their dialog, and those words would be gone.
 */
const styleEvents = ({ state, text }: HandlerContext, references: readonly Paragraph[]) =>
  references.length > 0 && !state.document?.format?.citations?.style
    ? [
        event(":notifications/show", {
          "notification-id": ":citations/style-prompt",
          kind: ":info",
          message: text("citations/choose-title", "Choose a citation style for this script"),
          button: {
            label: text("choose", "Choose"),
            events: [
              event(":ui/toggle-on", { flag: ":citations/style-prompt?" }),
              event(":settings/open", { tab: ":document/layout", "open?": true }),
            ],
            "ok?": true,
          },
        }),
      ]
    : [];

handle(":footnotes/insert", (context, request) =>
  !request["paragraph-id"] && isInGap(context.state)
    ? {
        "dispatch-first": [event(":focus/write-on")],
        "dispatch-after": [event(":footnotes/insert-in-line", request)],
      }
    : insertFootnote(context, request),
);

handle(":footnotes/insert-in-line", insertFootnote);

function insertFootnote(context: HandlerContext, request: Events[":footnotes/insert"]): Effects {
  const { state } = context;
  const place = request["paragraph-id"]
    ? { id: request["paragraph-id"], offset: request.position, back: undefined }
    : caretPlace(state);
  const paragraph = paragraphById(state, place.id);
  const close = { "dispatch-first": [event(":forms/reset", { form })] };
  if (!paragraph || !takesFootnotes(state, paragraph.id)) return { ...close, ...onlyInMainDocument(context) };
  const references = request.references ?? referencesTo(state, request["zotero-keys"]);
  const reused = paragraphById(state, request["footnote-id"]);
  const footnote = reused ? { id: reused.id, ops: [] } : newFootnoteOps(references, request.content);
  const text = paragraph.content?.t ?? "";
  const caret = Math.min(place.offset ?? text.length, text.length);
  const words = request["cite-text"] ?? "";
  const isBeforeWord = /^[\p{L}\p{N}\p{Ps}\p{Pi}"]/u.test(text.slice(caret));
  // A citation brings a space of its own. The one that was typed before it is left for a word behind it.
  const isCitation = references.length > 0 || Boolean(reused?.["reference/kind"]);
  const isBehindSpace = isCitation && !words && text[caret - 1] === " ";
  const at = isBehindSpace ? caret - 1 : caret;
  const change = [
    ...(isBehindSpace && !isBeforeWord ? [{ p: at, d: " " }] : []),
    ...(words && isBeforeWord ? [{ p: at, i: " " }] : []),
    { p: at, i: "*", m: { footnote: footnote.id } },
    ...(words ? [{ p: at, i: words }] : []),
  ];
  return mergeEffects(
    close,
    {
      "dispatch-first": [event(":selection/clear")],
      "document-ops": [...footnote.ops, [":change-content", { "paragraph-id": paragraph.id, change }]],
      dispatch: styleEvents(context, references),
    },
    caretEffects(state, mainOrder, paragraph.id, place.back ?? { offset: at + words.length + 1 }),
  );
}

handle(":references/add", ({ state }, { "footnote-id": id, "zotero-keys": keys, ...request }) => {
  const footnote = paragraphById(state, id);
  const references = request.references ?? referencesTo(state, keys);
  return {
    "document-ops": footnote ? addReferencesOps(state, footnote, references) : [],
    "dispatch-after": [event(":forms/reset", { form })],
  };
});

handle(":references/remove", ({ state }, { "footnote-id": id, "reference-id": referenceId }) => {
  const footnote = paragraphById(state, id);
  return (
    footnote && {
      "dispatch-first": focusedId(state) === referenceId ? [event(":focus/unset")] : [],
      "document-ops": removeReferenceOps(state, footnote, referenceId),
    }
  );
});

const affixes = [":prefix", ":locator", ":suffix"] as const;

handle(
  ":references/next-field",
  ({ state }, { "footnote-id": footnoteId, "reference-id": id, field, ...how }) => {
    const path = childOrder(footnoteId);
    const places = orderIds(state, path).flatMap((reference) =>
      affixes.map((affix) => [reference, affix] as const),
    );
    const index = places.findIndex((place) => equal(place, [id, field]));
    const next = places.at((index + (how["previous?"] ? -1 : 1)) % places.length);
    return next && caretEffects(state, path, next[0], { field: next[1], offset: ":end" });
  },
);

handle(":footnotes/find-orphans", ({ state }) => {
  const ids = orphanedFootnoteIds(state);
  const isKnown = equal(ids, state.edit?.notes?.["orphan-ids"]);
  return { "apply-ops": isKnown ? [] : [setAt([":edit", ":notes", ":orphan-ids"], ids)] };
});

handle(":footnotes/delete-orphans", ({ state }) => ({
  "document-ops": removeEachOps(state, footnotesPath, orphanedFootnoteIds(state)),
}));

function goToMarker(
  state: State,
  id: ParagraphId,
  index: number,
  edge: "start" | "end",
): Effects | undefined {
  const holder = paragraphById(state, analysisForParagraph(state, id)?.["parent-pids"]?.[index]);
  const marker = holder?.content?.ms?.find(({ marks }) => marks.footnote === id);
  if (!holder || !marker) return;
  const place = { "paragraph-id": holder.id, "order-path": mainOrder };
  return {
    dispatch: [event(":focus/scroll-to", place), event(":focus/set", { ...place, offset: marker[edge] })],
  };
}

handle(":notes/go-to-footnote-ref", ({ state }, { "footnote-id": id, index = 0 }) =>
  goToMarker(state, id, index, "start"),
);

// Writing goes on behind the footnote's marker.
handle(":references/commit-fields", ({ state }) => {
  const path = currentOrder(state);
  // The parts of a reference stand in the order of its footnote. Safe: that place holds an id.
  const id = equal(path, footnotesPath) ? focusedId(state) : (path[2] as ParagraphId);
  return (id && goToMarker(state, id, 0, "end")) || { "dispatch-after": [event(":focus/blur")] };
});
