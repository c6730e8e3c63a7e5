import { dict, getIn } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import type { Field } from "@model/document/rich-text";
import type { OperationParams } from "@model/operations/types";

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
