// Research mode: one note takes the place of the page, and its materials lie beside it.

import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { onTopic } from "@client/core/routes/topics";
import { isNarrowWindow, isUiToggled } from "@client/core/state/accessors";
import { editorView, viewInAddress } from "@client/core/state/editor-view";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { currentOrder, focusedId } from "@client/editing/focus/focus-ops";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { introductionTo } from "@features/help/videos/introductions";
import type { ParagraphId } from "@model/document/rich-text";
import { noteById } from "@model/notes/note-ops";
import { leaveNoteEffects, noteParam } from "../leaving";
import { knownParagraph, materialsPath, researchNoteId, selectedId, textsAt } from "../state";

type OfNote = { readonly "note-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    ":research-mode/open": Partial<OfNote> & {
      readonly "close-note?"?: boolean;
      readonly "clear-session?"?: boolean;
    };
    ":research-mode/exit": Events[":outline/hide-board"];
    /** A narrow window has no room for it: the note goes on in its tab. */
    ":research-mode/fit-window": null;
    ":research-mode/append-to-session": OfNote;
    ":research-mode/remove-from-session": OfNote;
    ":research-mode/clear-session": null;
    ":research-mode/start-block-picker": null;
  }
}

export const BLOCK_PICKER = closesWithScreen(":research-mode/block-picker?");

const materialsOf = (state: State): readonly ParagraphId[] =>
  textsAt(state["current-account"]?.settings, materialsPath(state.edit?.draft?.id));

const storeMaterials = (state: State, ids: readonly ParagraphId[]) =>
  event(":settings/set", { p: materialsPath(state.edit?.draft?.id), v: ids });

handle(":research-mode/open", ({ state }, request = {}) => {
  const closesNote = request["close-note?"];
  const id = request["note-id"] ?? (closesNote ? undefined : (researchNoteId(state) ?? selectedId(state)));
  const note = knownParagraph(state, id);
  if (isNarrowWindow(state))
    return { "dispatch-after": eventList(note && event(":notes/select", { id: note.id })) };
  return {
    "dispatch-first": eventList(
      editorView(state) === ":script" && event(":settings/keep-caret", {}),
      event(":selection/clear"),
      event(":focus/unset"),
      event(":outline/hide-board", { "keep-scroll?": true }),
    ),
    "apply-ops": [setAt([":edit", ":research-mode"], { "open?": true, "note-id": note?.id ?? null })],
    "set-url-params": {
      params: [{ p: "view", v: viewInAddress[":research"] }, noteParam(note?.id)],
    },
    "dispatch-after": eventList(
      // It tells of a paragraph that has gone from the screen, and takes the room of the list of notes.
      event(":history/open", { "close?": true }),
      request["clear-session?"] && storeMaterials(state, []),
      closesNote && event(":notes/select", { id: null }),
      note && event(":notes/select", { id: note.id, "research?": true }),
      // The writer is asked to pick one there.
      !note && event(":sidebar/set-tab", { tab: ":notes", "silent?": true }),
      introductionTo("research", state),
    ),
  };
});

handle(":research-mode/exit", ({ state }, how) => {
  if (!state.edit?.["research-mode"]?.["open?"]) return;
  const isOnBoard = isUiToggled(state, ":outline/board?");
  const view = isOnBoard ? [] : [{ p: "view", v: null }];
  return mergeEffects(leaveNoteEffects(state), {
    "apply-ops": [setAt([":edit", ":research-mode"], null)],
    "dispatch-after": [event(":layout/recalculate-format")],
    // The first is for who came from a note beside the page, the second for who came from the page itself.
    dispatch:
      isOnBoard || how?.["keep-scroll?"]
        ? []
        : [event(":focus/scroll-to-remembered"), event(":focus/restore"), event(":settings/back-to-caret")],
    "set-url-params": { params: [...view, noteParam(selectedId(state))] },
  });
});

onTopic(":drafts", { exit: () => ({ dispatch: [event(":research-mode/exit")] }) });

afterChangesOf([[":env-info", ":window", ":narrow?"]], event(":research-mode/fit-window"));

handle(":research-mode/fit-window", ({ state }) => {
  if (!isNarrowWindow(state) || !state.edit?.["research-mode"]?.["open?"]) return;
  // Who writes in one of the materials goes on in that.
  const written = noteById(state, String(currentOrder(state)[2] ?? focusedId(state)));
  const id = written?.id ?? researchNoteId(state);
  return {
    "dispatch-after": eventList(
      // Without a caret here, that of the page is still kept.
      focusedId(state) && event(":settings/keep-caret", {}),
      event(":research-mode/exit"),
      id && event(":notes/select", { id }),
    ),
  };
});

handle(":research-mode/append-to-session", ({ state }, { "note-id": id }) => {
  const ids = materialsOf(state).filter((other) => knownParagraph(state, other));
  const reveal = event(":ui/scroll-to-selector", { selector: `[id="${id}-editor"]`, block: "nearest" });
  return {
    "dispatch-after": ids.includes(id) ? [] : [storeMaterials(state, [...ids, id])],
    dispatch: [reveal],
  };
});

handle(":research-mode/remove-from-session", ({ state }, { "note-id": id }) =>
  mergeEffects(
    leaveNoteEffects(state, (left) => left === id),
    {
      "dispatch-after": [
        storeMaterials(
          state,
          materialsOf(state).filter((other) => other !== id),
        ),
      ],
    },
  ),
);

handle(":research-mode/clear-session", ({ state }) =>
  mergeEffects(
    leaveNoteEffects(state, (left) => left !== researchNoteId(state)),
    { "dispatch-after": [storeMaterials(state, [])] },
  ),
);

handle(":research-mode/start-block-picker", () => ({
  "dispatch-after": [event(":ui/toggle-on", { flag: BLOCK_PICKER })],
}));
