// Where a note opens, and where the caret goes in it.

import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { topic } from "@client/core/routes/topics";
import { bibleDraftId, isDocumentFlavour, isMergeTopic, isNarrowWindow } from "@client/core/state/accessors";
import { leavingResearch, viewInAddress } from "@client/core/state/editor-view";
import type { UrlTarget } from "@client/core/state/initial-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { caretEffects, takesCaret } from "@client/editing/focus/focus-ops";
import { openHeldTexts } from "@client/editing/focus/holders";
import { isSeen } from "@client/ui/seen";
import { getIn, type Keyword, lookup, ValueSet } from "@model/data";
import { childOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { footnotesPath } from "@model/notes/footnotes";
import { bodyOf, emptyLine, noteById, notesPath, noteTitled, readmeId } from "@model/notes/note-ops";
import type { PathOperation } from "@model/operations/types";
import { leaveNoteEffects, noteParam } from "./leaving";
import {
  briefId,
  briefNotice,
  knownParagraph,
  mayWrite,
  type NoteLocation,
  researchNoteId,
  type ShownId,
  selectedId,
} from "./state";

type Focusing = {
  /** `:title`, `:title-end`, `:content` or `:none`. */
  readonly focus?: Keyword;
  readonly "focus-paragraph-id"?: ParagraphId;
};

type Selecting = Focusing & {
  readonly id?: ShownId | null;
  readonly "no-history?"?: boolean;
  readonly "right-side?"?: boolean;
  readonly "research?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens a note, or the footnotes; no id closes what is open beside the script. */
    ":notes/select": Selecting;
    ":notes/set-focus": Focusing & { readonly id: ShownId };
    /** The note is no longer shown; it opens at this paragraph again. */
    ":notes/left-at": { readonly id: ParagraphId; readonly "paragraph-id": ParagraphId | null };
    ":notes/focus-end": { readonly id: ParagraphId };
    ":notes.nav/step": { readonly dir?: ":back" | ":forward"; readonly location: NoteLocation };
    /** Opens what a paragraph link leads to. */
    ":notes/open-note-or-card-note": { readonly "card-or-note-id": ParagraphId };
    ":notes/open-bible-note": { readonly id: ParagraphId };
    /** Opens what the address names, else the draft's brief or its README. */
    ":notes/draft-opened": Pick<UrlTarget, "note-id"> & {
      /** The note is only where the writer was in another draft. */
      readonly "brief-first?"?: boolean;
    };
    /** Closes the panels whose note has gone. */
    ":notes/follow-list": null;
    /** The pointer drags the edge of the view beside the page. */
    ":notes/resize-start": { readonly x: number };
    ":notes/resizing": { readonly x: number };
    ":notes/resize-stop": null;
  }
}

openHeldTexts((state, order, id) => {
  const holder = order[1] === ":paragraphs" ? String(order[2]) : id;
  const isIn = (path: OrderPath) => holder && orderIds(state, path).includes(holder);
  const shown = isIn(notesPath) ? holder : isIn(footnotesPath) ? ":footnote" : undefined;
  return shown ? [event(":notes/select", { id: shown, focus: ":none", "no-history?": true })] : undefined;
});

const setSelected = (id: ShownId | null) => event(":ui/set-value", { setting: ":notes/selected", value: id });

const inAddress = (id: ShownId | null): Effects => ({ "set-url-params": { params: [noteParam(id)] } });

function closeSidePanel(state: State): Effects {
  const id = selectedId(state);
  return mergeEffects(
    // Of a title that has gone with its note no caret is left.
    id ? leaveNoteEffects(state, (left = id) => id === ":footnote" || left === id) : {},
    inAddress(null),
    {
      "dispatch-after": [setSelected(null), event(":aux-view/set-mode", { mode: ":notes", "close?": true })],
    },
  );
}

type Place = "side" | "research" | "materials";

function placeFor(state: State, id: ShownId, request: Selecting): Place {
  const isResearching = state.edit?.["research-mode"]?.["open?"];
  if (request["right-side?"] || id === ":footnote") return "side";
  if (request["research?"] || (isResearching && (researchNoteId(state) ?? id) === id)) return "research";
  return isResearching && isDocumentFlavour(state) ? "materials" : "side";
}

function historyOps(state: State, location: NoteLocation, id: ParagraphId): readonly PathOperation[] {
  const history = lookup(state.edit?.notes?.["nav-history"], location) ?? [];
  const cursor = lookup(state.edit?.notes?.["nav-cursor"], location) ?? -1;
  if (history[cursor] === id) return [];
  return [
    setAt([":edit", ":notes", ":nav-history", location], [...history.slice(0, cursor + 1), id]),
    setAt([":edit", ":notes", ":nav-cursor", location], cursor + 1),
  ];
}

function sidePanelEffects(state: State, id: ShownId, request: Selecting): Effects {
  const isResearching = state.edit?.["research-mode"]?.["open?"];
  const leavesResearch = isResearching && (request["right-side?"] || isDocumentFlavour(state));
  const room = isNarrowWindow(state)
    ? request.focus === ":none"
      ? []
      : [event(":ui/set-value", { setting: ":mobile/editor-tab", value: ":notes" })]
    : [event(":aux-view/set-mode", { mode: ":notes" })];
  const replaced = selectedId(state);
  return mergeEffects(
    replaced && replaced !== id
      ? leaveNoteEffects(state, (left) => replaced === ":footnote" || left === replaced)
      : {},
    { "dispatch-first": leavesResearch ? [leavingResearch(state)] : [] },
    isResearching && !leavesResearch ? {} : inAddress(id),
    { "dispatch-after": [setSelected(id), ...room] },
  );
}

function placeEffects(state: State, id: ShownId, place: Place, request: Selecting): Effects {
  if (place === "side") return sidePanelEffects(state, id, request);
  if (place === "materials")
    return { "dispatch-after": [event(":research-mode/append-to-session", { "note-id": id })] };
  return {
    "dispatch-first": selectedId(state) === id ? [event(":notes/select", { id: null })] : [],
    "apply-ops": [setAt([":edit", ":research-mode"], { "open?": true, "note-id": id })],
    "dispatch-after": [event(":focus-mode/toggle", { "turn-off?": true })],
    "set-url-params": { params: [{ p: "view", v: viewInAddress[":research"] }, noteParam(id)] },
  };
}

handle(":notes/select", ({ state, text }, request) => {
  const { id, focus, "focus-paragraph-id": paragraphId } = request;
  if (!id) return closeSidePanel(state);
  if (isMergeTopic(state)) {
    const message = text("notes/not-in-merge", "Notes open in the draft, not in its merge.");
    return { dispatch: [briefNotice(message, { kind: ":info" })] };
  }
  if (id !== ":footnote" && !knownParagraph(state, id)) return;
  const place = placeFor(state, id, request);
  const isRecorded = id !== ":footnote" && place !== "materials" && !request["no-history?"];
  const reveal = paragraphId && [
    event(":paragraphs/flash-class", {
      "delay-ms": 500,
      class: ["bg-gray-10"],
      "paragraph-ids": [paragraphId],
    }),
    event(":ui/scroll-to-selector", { selector: `#p${paragraphId}`, block: "center" }),
  ];
  return mergeEffects(placeEffects(state, id, place, request), {
    "apply-ops": [
      ...(isRecorded ? historyOps(state, place === "research" ? ":research" : ":left-sidebar", id) : []),
      ...(paragraphId ? [setAt([":edit", ":note-place"], paragraphId)] : []),
    ],
    // At once, not when the panel has slid in: what is typed next belongs into the note.
    "dispatch-after": eventList(
      noteById(state, id) && event(":analyzer/init-order-path", { "order-path": childOrder(id) }),
      event(":notes/set-focus", { id, focus, "focus-paragraph-id": paragraphId }),
      noteById(state, id) && event(":spellcheck/init", { "order-path": childOrder(id) }),
    ),
    dispatch: reveal || [],
  });
});

handle(":notes/set-focus", ({ state }, { id, focus, "focus-paragraph-id": named }) => {
  if (focus === ":none" || !mayWrite(state) || id === briefId(state)) return;
  const cleared = { "dispatch-first": [event(":selection/clear")] };
  if (id === ":footnote") {
    const footnote = paragraphById(state, named);
    if (!footnote || footnote["reference/kind"]) return;
    return mergeEffects(cleared, caretEffects(state, footnotesPath, footnote.id, { offset: ":end" }));
  }
  const note = noteById(state, id);
  if (!note) return;
  const body = bodyOf(state, id).filter(takesCaret);
  const find = (line: ParagraphId | null | undefined) =>
    line && body.find((paragraph) => paragraph.id === line);
  // Where the note was left; anywhere else the caret would take the view along.
  const left =
    !named && focus !== ":title" && focus !== ":content" && find(lookup(state.edit?.notes?.places, id));
  if (left) return mergeEffects(cleared, caretEffects(state, childOrder(id), left.id, { offset: 0 }));
  if (focus === ":title" || focus === ":title-end") {
    const range =
      focus === ":title" ? { offset: 0, length: note.title?.t.length ?? 0 } : { offset: ":end" as const };
    return mergeEffects(cleared, caretEffects(state, notesPath, id, { field: ":title", ...range }));
  }
  const target = find(named) || body[0];
  return target && mergeEffects(cleared, caretEffects(state, childOrder(id), target.id, { offset: ":end" }));
});

handle(":notes/left-at", (_, { id, "paragraph-id": top }) => ({
  "apply-ops": [setAt([":edit", ":notes", ":places", id], top)],
}));

handle(":notes/focus-end", ({ state }, { id }) => {
  if (!mayWrite(state) || !noteById(state, id)) return;
  const path = childOrder(id);
  const last = paragraphById(state, orderIds(state, path).at(-1));
  const line = { path, "after-paragraph-id": last?.id ?? null, paragraphs: [emptyLine()] };
  return {
    "dispatch-after": [
      last && takesCaret(last)
        ? event(":focus/set", { "order-path": path })
        : event(":insert-paragraphs-after", line),
    ],
  };
});

handle(":notes.nav/step", ({ state }, { dir, location }) => {
  const history = lookup(state.edit?.notes?.["nav-history"], location) ?? [];
  const cursor = (lookup(state.edit?.notes?.["nav-cursor"], location) ?? 0) + (dir === ":back" ? -1 : 1);
  const index = Math.max(0, Math.min(cursor, history.length - 1));
  const id = history[index];
  return {
    "apply-ops": id ? [setAt([":edit", ":notes", ":nav-cursor", location], index)] : [],
    "dispatch-after": [
      event(":notes/select", { id, "research?": location === ":research", "no-history?": true }),
    ],
  };
});

function isExcluded(state: State, id: ParagraphId): boolean {
  const excluded = getIn(state.edit?.draft?.info?.["excerpt-config"], [":excluded-notes"]);
  return (Array.isArray(excluded) || excluded instanceof ValueSet) && [...excluded].includes(id);
}

handle(":notes/open-note-or-card-note", ({ state, text }, { "card-or-note-id": id }) => {
  const item = knownParagraph(state, id);
  if (item?.kind === ":document/note") return { "dispatch-after": [event(":notes/select", { id })] };
  if (item) return { "dispatch-after": [event(":outline/open-card-note", { "card-id": id })] };
  const message = isExcluded(state, id)
    ? text("notes/excluded", "Referenced note/block was excluded from branch copy.")
    : text("notes/deleted", "Referenced note/block has since been deleted.");
  return { dispatch: [briefNotice(message, { kind: ":warn" })] };
});

handle(":notes/open-bible-note", ({ state }, { id }) => {
  const draftId = bibleDraftId(state);
  if (!draftId) return;
  const target = {
    topic: topic(":drafts", draftId),
    "new-window?": true,
    "url-query": `?view=board&note-id=${id}`,
  };
  return { dispatch: [event(":transition", target)] };
});

/** On until the account has read what a brief is. */
export const BRIEF_HINT = ":notes/first-brief?";

function briefEvents(state: State, id: ParagraphId): readonly AppEvent[] {
  const item = [":briefing-notes", id];
  return [
    ...(isSeen(state, item) ? [] : [event(":ui/mark-seen", { item })]),
    ...(isSeen(state, BRIEF_HINT) ? [] : [event(":ui/toggle-on", { flag: BRIEF_HINT })]),
  ];
}

/** What a copy of one beat holds beside the text. */
function noteOfCopiedBeat(state: State) {
  const beat = paragraphById(state, state.edit?.draft?.info?.["excerpt-config"]?.["focus-beat-id"]);
  const [id, ...others] = orderIds(state, notesPath);
  return beat && others.length === 0 && id === beat["note-id"] ? noteById(state, id) : undefined;
}

handle(":notes/draft-opened", ({ state }, { "note-id": asked, "brief-first?": isBriefFirst }) => {
  const isForeign = state.edit?.draft?.["created-by"] !== state["current-account"]?.id;
  const brief = isForeign ? noteById(state, briefId(state)) : undefined;
  const named = brief && isBriefFirst ? undefined : asked;
  const adopted =
    !readmeId(state) && mayWrite(state) && !state.edit?.["pending-import?"] && noteTitled(state, "readme");
  const readme = noteById(state, readmeId(state)) ?? (adopted || undefined);
  const id =
    named === ":footnote"
      ? named
      : (noteById(state, named) ?? brief ?? noteOfCopiedBeat(state) ?? readme)?.id;
  const isResearch = state.edit?.["research-mode"]?.["open?"];
  return {
    ...(isResearch && { "stay-in-entry": true }),
    "dispatch-after": eventList(
      setSelected(null),
      adopted && event(":notes/set-readme", { "note-id": adopted.id }),
      isResearch
        ? event(":research-mode/open", { "note-id": noteById(state, named)?.id })
        : id && event(":notes/select", { id, focus: ":none" }),
      ...(brief ? briefEvents(state, brief.id) : []),
      isDocumentFlavour(state) && event(":zotero/check-connection"),
    ),
    dispatch: [event(":settings/notes-shown")],
  };
});

handle(":notes/follow-list", ({ state }) => {
  const [selected, researched] = [selectedId(state), researchNoteId(state)];
  const isGone = (id: unknown) => typeof id === "string" && id !== ":footnote" && !knownParagraph(state, id);
  if (!state.document) return;
  return mergeEffects(leaveNoteEffects(state, isGone), {
    "apply-ops": isGone(researched) ? [setAt([":edit", ":research-mode", ":note-id"], null)] : [],
    "dispatch-after": isGone(selected) ? [event(":notes/select", { id: null })] : [],
  });
});
afterChangesOf([notesPath], event(":notes/follow-list"));

const resizing = (x: number | null): readonly PathOperation[] => [
  setAt([":edit", ":aux-view", ":resizing?"], x !== null),
  setAt([":edit", ":aux-view", ":resize-start-x"], x),
];

handle(":notes/resize-start", (_, { x }) => ({ "apply-ops": resizing(x) }));
handle(":notes/resizing", (_, { x }) => ({ dispatch: [event(":layout/recalculate-format", { x })] }));
handle(":notes/resize-stop", ({ state }) => ({
  "apply-ops": resizing(null),
  dispatch: [
    event(":settings/set-local", { p: [":layout", ":aux-view-ratio"], v: state.edit?.["aux-view"]?.ratio }),
  ],
}));
