// What the sheet shows: the copy with its marks, or the merged result.

import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isUiToggled } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import { dict } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { markedBranch, type SubdocId } from "@model/merge/comparison";
import { mergedDocument } from "@model/merge/merge";
import { chosenStrategy, comparisonOf, reviewOf, touchesBoard } from "./review";
import { BOARD, MODE, mergeChanges, mergeOf } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":merge/show-comparison": null;
    ":merge/show-preview": null;
    ":merge/follow-board": null;
    /** Anything but `close?` alone opens it, or builds it anew. */
    ":merge/toggle-preview": { readonly "open?"?: boolean; readonly "close?"?: boolean };
    ":merge/set-active-subdoc": { readonly "subdoc-id": SubdocId };
    ":merge/set-mode": { readonly mode: ":split" | ":combined" };
    ":merge/toggle-inline-deletions": null;
  }
}

function showing(document: Document, withDeletions?: Document): Effects {
  return {
    "apply-ops": [
      setAt([":document"], document),
      setAt([":edit", ":diff"], { document: withDeletions }),
      ...mergeChanges({ preview: { "active?": !withDeletions } }),
    ],
    "dispatch-after": [
      event(":document/update-doc-infos"),
      event(":layout/recalculate-view-font"),
      event(":analyzer/init-order-path", { "load-draft?": true }),
    ],
  };
}

handle(":merge/show-comparison", ({ state }) => {
  const { versions } = mergeOf(state);
  if (!versions) return;
  const marked = (hidesDeleted: boolean): Document => ({
    ...versions.branch,
    paragraphs: markedBranch(versions, comparisonOf(versions), hidesDeleted),
  });
  return showing(marked(true), marked(false));
});

handle(":merge/show-preview", ({ state, newId }) => {
  const { versions, decisions = dict() } = mergeOf(state);
  return versions && showing(mergedDocument(versions, decisions, chosenStrategy(state), newId));
});

handle(":merge/toggle-preview", (_, { "open?": opens, "close?": closes }) => ({
  "dispatch-after":
    closes && !opens
      ? [event(":merge/show-comparison")]
      : [event(":focus/blur"), event(":merge/take-typing"), event(":merge/show-preview")],
}));

handle(":merge/set-mode", (_, { mode }) => ({
  "dispatch-after": [
    event(":ui/set-value", { setting: MODE, value: mode }),
    event(":layout/recalculate-format"),
  ],
}));

handle(":merge/set-active-subdoc", ({ state }, { "subdoc-id": id }) => {
  const { versions } = mergeOf(state);
  if (!versions) return;
  const isEdited = id && id !== ":board" && comparisonOf(versions).subdocs.get(id)?.kind === ":change";
  return {
    // The tools belong to a text that leaves the screen.
    "dispatch-first": [event(":focus/blur"), event(":focus/unset")],
    "apply-ops": mergeChanges({ "subdoc-id": id, "active-id": null }),
    dispatch: [event(id === ":board" ? ":ui/toggle-on" : ":ui/toggle-off", { flag: BOARD })],
    // The preview has one column in any mode, and closes to this text.
    "dispatch-after": [event(":merge/set-mode", { mode: isEdited ? ":split" : ":combined" })],
  };
});

// The navigation bar's views choose between the text and the board as well.
afterChangesOf([[":edit", ":ui", ":toggles", BOARD]], event(":merge/follow-board"));

handle(":merge/follow-board", ({ state }) => {
  const merge = mergeOf(state);
  const isBoard = isUiToggled(state, BOARD);
  const review = reviewOf(merge);
  if (!review || isBoard === (merge["subdoc-id"] === ":board")) return;
  // A key opens the board as well, also where the copy has changed nothing on it.
  if (isBoard && !touchesBoard(review)) return { dispatch: [event(":ui/toggle-off", { flag: BOARD })] };
  return {
    "dispatch-after": [event(":merge/set-active-subdoc", { "subdoc-id": isBoard ? ":board" : null })],
  };
});

handle(":merge/toggle-inline-deletions", ({ state }) => {
  const p = [":merge", mergeOf(state).id ?? "", ":hover-deletes?"];
  return { dispatch: [event(":settings/set", { p, v: !accountSetting(state, p) })] };
});
