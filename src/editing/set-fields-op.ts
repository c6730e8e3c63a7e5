import { dict, getIn } from "../data";
import type { Paragraph } from "../document/paragraph";
import { fieldPath } from "../document/paragraph-text";
import type { Field } from "../document/rich-text";
import type { OperationParams } from "../operations/types";

/** Sets fields of a paragraph, and remembers what they were for undo. */
export const setFieldsOp = (
  paragraph: Paragraph,
  ...changes: readonly (readonly [field: Field, value: unknown])[]
): readonly [":set-fields", OperationParams[":set-fields"]] => [
  ":set-fields",
  {
    "paragraph-id": paragraph.id,
    from: dict<Field, unknown>(changes.map(([field]) => [field, getIn(paragraph, fieldPath(field)) ?? null])),
    to: dict<Field, unknown>(changes),
  },
];
