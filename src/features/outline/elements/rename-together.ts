import { followEvents, isReplay, localOps } from "@client/core/loop/guards";
import { isMergeTopic } from "@client/core/state/accessors";
import { sourceNameOps } from "@model/notes/source-names";
import { namesakeOps } from "@model/outline/namesakes";
import { keptNameOps } from "@model/production/taggings";

followEvents(({ state, event: handled }, effects) => {
  const operations = localOps(effects);
  if (operations.length === 0 || isMergeTopic(state) || isReplay(handled)) return effects;
  const added = [
    ...namesakeOps(state, operations),
    ...keptNameOps(state, operations),
    ...sourceNameOps(state, operations),
  ];
  // The writer's own stays the last one: there the caret is, also after an undo.
  return added.length === 0 ? effects : { ...effects, "document-ops": [...added, ...operations] };
});
