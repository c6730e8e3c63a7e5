import type { AppEvent } from "@client/core/loop/events";
import { followEvents, isReplay, localOps } from "@client/core/loop/guards";
import { isMergeTopic } from "@client/core/state/accessors";
import { cardNoteNameOps } from "@model/notes/card-notes";
import { sourceNameOps } from "@model/notes/cited-works";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import { staysOps, takesBackOps } from "@model/outline/beat-ops";
import { namesakeOps } from "@model/outline/namesakes";
import { keptNameOps } from "@model/production/taggings";

/** It says itself in which act and sequence a card is. */
const isBoardDrop = ([id]: AppEvent): boolean =>
  id === ":board/drop-beat" || id === ":board/drop-beat-in-column";

followEvents(({ state, text, event: handled }, effects) => {
  const operations = localOps(effects);
  if (operations.length === 0 || isMergeTopic(state) || isReplay(handled)) return effects;
  const names = namesakeOps(state, operations);
  const added = [
    ...keptNameOps(state, operations),
    ...sourceNameOps(state, operations),
    ...cardNoteNameOps(state, [...operations, ...names], text),
    ...staysOps(state, operations),
    ...(isBoardDrop(handled)
      ? []
      : takesBackOps(state, operations, () =>
          (state.edit?.history?.undos ?? []).flatMap(({ change }) => change),
        )),
  ];
  if (names.length + added.length === 0) return effects;
  // The writer's own typing stays the last one: there the caret is, also after an undo.
  const edited = opsParagraphIds(operations);
  const isTyped =
    operations.every(([kind]) => kind === ":change-content") &&
    ![...opsParagraphIds(names)].some((id) => edited.has(id));
  const all = isTyped ? [...names, ...added, ...operations] : [...added, ...operations, ...names];
  return { ...effects, "document-ops": all };
});
