// The merge has no outbox, so what is typed into a line that has silently gone never arrives. It is looked for
// after the versions have been loaded anew.
import { event, handle } from "@client/core/loop/events";
import { isMergeView } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { lookup, values } from "@model/data";
import { fieldTextOps } from "@model/diff/reset";
import { differingTexts, textsOf } from "@model/merge/changes";
import { plainParagraph } from "@model/operations/text/strip-change-marks";
import { type MergeState, mergeChanges, mergeOf } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":merge/recover-typing": null;
  }
}

/** The paragraphs that were typed in since the copy was loaded, as the window has them. */
export function ownTyping(state: State): MergeState["own-typing"] {
  const { "own-typing": known, "loaded-branch": loaded, versions, "change-ids": ids } = mergeOf(state);
  if (!loaded || !versions) return known;
  const shown = isMergeView(state) ? state.document : versions.branch;
  const paragraphs = [...values(shown?.paragraphs)]
    .filter((paragraph) => paragraph?.id && paragraph !== lookup(loaded.paragraphs, paragraph.id))
    .map(plainParagraph)
    .filter((paragraph) => differingTexts(lookup(loaded.paragraphs, paragraph.id), paragraph).length > 0);
  return { paragraphs, "change-id": ids?.branch };
}

handle(":merge/recover-typing", ({ state, text }) => {
  const { "own-typing": typing, versions, "change-ids": ids } = mergeOf(state);
  if (!typing || !versions) return;
  const missing = typing.paragraphs.flatMap((typed) => {
    const stored = lookup(versions.branch.paragraphs, typed.id);
    return stored && differingTexts(stored, typed).length > 0 ? [{ stored, typed }] : [];
  });
  const forgetting = { "apply-ops": mergeChanges({ "own-typing": undefined }) };
  if (missing.length === 0) return forgetting;
  if (ids?.branch === typing["change-id"])
    return {
      ...forgetting,
      "document-ops": missing.flatMap(({ stored, typed }) => fieldTextOps(stored, typed)),
    };
  // The copy has gone on, and writing over it might take somebody else's words.
  const title = text("merge/typing-unsent", "The branch copy differs from what you last typed:");
  const message = missing.flatMap(({ typed }) => [...textsOf(typed).values()].map(({ t }) => t)).join("\n");
  return { ...forgetting, dispatch: [event(":notifications/show", { kind: ":warn", title, message })] };
});
