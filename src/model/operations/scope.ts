import { InvariantError } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "./types";

/** The paragraphs to which operations are restricted, in their order. */
export type Scope = readonly ParagraphId[];

const inScope = (scope: Scope, id: ParagraphId | null | undefined): boolean =>
  id !== null && id !== undefined && scope.includes(id);

/** The id inside the scope after which the kept paragraphs go, null for the front. */
function scopeAnchor(scope: Scope, ids: readonly ParagraphId[]): ParagraphId | null {
  const first = scope.findIndex((id) => ids.includes(id));
  return first > 0 ? scope[first - 1]! : null;
}

/** What of the operation concerns the paragraphs of the scope; null for nothing. */
export function scope(ids: Scope, operation: DocumentOperation): DocumentOperation | null {
  const [kind, params] = operation;
  switch (kind) {
    case ":start-with":
      throw new InvariantError("can't scope start-with");
    case ":insert-paragraphs-after": {
      const paragraphs = params.paragraphs.filter(({ id }) => inScope(ids, id));
      const kept = paragraphs.map(({ id }) => id);
      return paragraphs.length > 0
        ? [kind, { "after-paragraph-id": scopeAnchor(ids, kept), paragraphs }]
        : null;
    }
    case ":remove-paragraphs-after": {
      const paragraphs = params.paragraphs.filter(({ id }) => inScope(ids, id));
      return paragraphs.length > 0 ? [kind, { paragraphs }] : null;
    }
    case ":paragraphs/move": {
      const to = inScope(ids, params["to-id"]) ? params["to-id"] : null;
      const moved = params["paragraph-ids"].filter((id) => inScope(ids, id));
      return to || moved.length > 0 ? [kind, { ...params, "to-id": to, "paragraph-ids": moved }] : null;
    }
    case ":set-fields":
    case ":change-content":
      return inScope(ids, params["paragraph-id"]) ? operation : null;
    case ":split": {
      const { paragraph, deletion } = params;
      const hasNew = inScope(ids, paragraph.id);
      if (inScope(ids, params["paragraph-id"])) {
        return hasNew
          ? operation
          : [":change-content", { "paragraph-id": params["paragraph-id"], change: deletion }];
      }
      const anchor = scopeAnchor(ids, [paragraph.id]);
      return hasNew
        ? [":insert-paragraphs-after", { paragraphs: [paragraph], "after-paragraph-id": anchor }]
        : null;
    }
    case ":merge":
      return inScope(ids, params["base-id"])
        ? [":change-content", { "paragraph-id": params["base-id"], change: params.insertion ?? [] }]
        : null;
    case ":cards/add":
    case ":cards/remove":
      return inScope(ids, params.paragraph.id) ? operation : null;
    default:
      throw new InvariantError("This operation has no scope", { operation });
  }
}
