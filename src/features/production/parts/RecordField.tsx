/*
 * Shows one field of a tagging or shot as rich text, read from the record by its id, and decides
 * what Enter and Escape do there. The key handler returns false for a key it has dealt with and
 * true for one it leaves to the field.
 */
import { useQuery } from "@client/core/views/view";
import type { KeyHandler } from "@client/richtext/field-props";
import { RichTextField } from "@client/richtext/RichTextField";
import { classes } from "@client/ui/styles/colors";
import type { Keyword } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";

type Props = {
  readonly id: ParagraphId;
  readonly orderPath: OrderPath;
  readonly field: Keyword;
  readonly placeholder: string;
  readonly isMultiline?: boolean;
  readonly className?: string;
  /** Enter in a field of one line. */
  readonly onEnter?: (field: HTMLElement) => void;
  readonly onEscape?: (field: HTMLElement) => void;
};

/** A text of a tagging or shot. No key here splits or joins records, and it may be shown in several places at once. */
export function RecordField({ id, field, className, onEnter, onEscape, ...props }: Props) {
  const record = useQuery(":paragraph-raw", id);
  const mayWrite = useQuery(":write-access?");
  // Covers a record that is deleted while its field is shown. Hooks must stay above this return,
  // so that each render calls the same ones.
  if (!record?.kind) return null;
  const onKey: KeyHandler = (chord, _, view) => {
    if (onEscape && chord === "Escape") {
      onEscape(view.dom);
      return false;
    }
    // Testing the end of the chord also catches Enter with modifier keys, so none of these reaches
    // a field of one line. Without onEnter the field just loses focus.
    if (props.isMultiline || !chord.endsWith("Enter")) return true;
    if (onEnter) onEnter(view.dom);
    else view.dom.blur();
    return false;
  };
  return (
    <div className={classes("record-field", className)}>
      <RichTextField
        {...props}
        paragraphId={id}
        field={field}
        content={fieldValue(record, field)}
        docKind={record.kind === ":production/shot" ? ":shot-list-description" : ":production-tagging"}
        disableKeys={!mayWrite}
        onKey={onKey}
      />
    </div>
  );
}
