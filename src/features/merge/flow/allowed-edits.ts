/*
 * Guards what may be edited while a merge topic is open. It looks at the local operations among an
 * event's effects and either passes the effects on or refuses them with a notice. Outside the
 * merge view any operation is refused; within it, the checks for lost changes and for changed
 * order follow.
 */
import { localOps, refuse, refuseEdits } from "@client/core/loop/guards";
import { isChannelConnected, isMergeTopic, isMergeView } from "@client/core/state/accessors";
import type { Keyword } from "@model/data";
import type { DocumentOperation } from "@model/operations/types";

const orderChanges: ReadonlySet<Keyword> = new Set([
  ":remove-paragraphs-after",
  ":paragraphs/move",
  ":merge",
  ":split",
  ":insert-paragraphs-after",
]);

/** The merge view compares paragraph by paragraph: texts may change there, their order may not. */
refuseEdits(({ state, text, event: handled }, effects) => {
  if (!isMergeTopic(state)) return effects;
  const operations = localOps(effects);
  if (!isMergeView(state) && operations.length > 0)
    return refuse(effects, {
      kind: ":error",
      message: text("guards/preview", "The preview can't be edited"),
      "disappear-after": 5000,
    });
  // This view has no outbox, and only text changes have a way to the service.
  const isLost = ([kind]: DocumentOperation) =>
    !orderChanges.has(kind) && (kind !== ":change-content" || !isChannelConnected(state));
  // One such operation refuses the whole batch. Order changes are left out of `isLost` to reach
  // their own message: while connected, `:change-content` with `:split` passes here and is refused
  // below.
  if (operations.some(isLost)) {
    const message = text(
      "guards/merge-text",
      "Only text can be changed in merge view, and only while connected",
    );
    return refuse(effects, { kind: ":error", message, "disappear-after": 5000 });
  }
  return operations.some(([kind]) => orderChanges.has(kind))
    ? refuse(effects, {
        kind: ":error",
        message: text("guards/merge-order", "Can't add/remove paragraphs in merge view"),
        "disappear-after": 5000,
        report: { "error-msg": "merge--paragraph-order-change", event: handled, ops: operations },
      })
    : effects;
});
