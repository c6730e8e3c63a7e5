import type { DocumentOperation, OperationKind } from "./types";

const placed = [
  "paragraphs",
  "path",
  "paragraph-id",
  "field",
  "after-paragraph-id",
  "gone-above",
  "gone-below",
  "dual-texts",
];

/** The keys of each kind that hold more than a flag or a name. */
const ownKeys: Readonly<Record<OperationKind, readonly string[]>> = {
  ":start-with": ["document"],
  ":no-op": [],
  ":insert-paragraphs-after": placed,
  ":remove-paragraphs-after": placed,
  ":paragraphs/move": ["paragraph-ids", "from-path", "to-path", "from-id", "to-id"],
  ":set-fields": ["paragraph-id", "to", "from", "unset"],
  ":change-content": ["paragraph-id", "field", "change", "merged-from", "other-field"],
  ":transfer": ["text", "from", "to"],
  ":hand-over": ["field", "value", "from", "to"],
  ":exchange": ["path", "after-paragraph-id", "old", "fresh"],
  ":split": ["paragraph-id", "paragraph", "deletion", "order-path"],
  ":merge": ["base-id", "paragraph", "insertion", "order-path"],
  ":cards/add": ["paragraph"],
  ":cards/remove": ["paragraph"],
};

/**
 * The operation as it is stored and sent: beside the keys of its kind only flags and names stay. Events carry
 * more, such as an editor's steps or follow-up events, which nobody else may get.
 */
export function withOwnParams([kind, params]: DocumentOperation): DocumentOperation {
  const kept = Object.entries(params).filter(
    ([name, value]) =>
      name !== "remote?" &&
      value !== undefined &&
      (value === null || ownKeys[kind].includes(name) || !["object", "function"].includes(typeof value)),
  );
  const own = Object.fromEntries(kept);
  if (kind === ":no-op" && params.exchange)
    own["exchange"] = withOwnParams([":exchange", params.exchange])[1];
  // Safe: the keys of the kind are all still there.
  return [kind, own] as unknown as DocumentOperation;
}
