import type { DocumentOperation, TextChange } from "../types";
import { isInsert } from "./text-change";

const marked = (change: TextChange): TextChange =>
  change.map((edit) => (isInsert(edit) ? { ...edit, m: { ...edit.m, ins: true } } : edit));

/**
 * The operation as a window and its analyzer apply it while changes are marked. It is sent without the marks; a writer's
 * name is none of them.
 */
export function withChangeMarks(operation: DocumentOperation): DocumentOperation {
  const [kind, params] = operation;
  switch (kind) {
    case ":change-content":
      if (params["undo?"] || params["skip-changemarks?"]) return operation;
      return [kind, { ...params, change: marked(params.change) }];
    case ":merge":
      return params.insertion ? [kind, { ...params, insertion: marked(params.insertion) }] : operation;
    case ":insert-paragraphs-after":
      // What was cut has only moved, and old text comes back by an undo or for somebody who writes in it.
      return params["cut?"] || params["undo?"] || params["revived?"]
        ? operation
        : [kind, { ...params, paragraphs: params.paragraphs.map((each) => ({ ...each, ins: true })) }];
    case ":split":
      return [kind, { ...params, paragraph: { ...params.paragraph, ins: true } }];
    default:
      return operation;
  }
}
