import { withEntry } from "@client/core/channels/backend-request";
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import type { FieldProps, TextChangeHandler } from "./field-props";
import { RichTextField } from "./RichTextField";

type InputChange = { readonly "prev-rt": RichText; readonly rt: RichText };

type RichTextInputProps = Pick<FieldProps, "field" | "placeholder" | "disableKeys" | "onKey" | "focusPos"> & {
  /** Commands reach the input under this id. */
  readonly id: ParagraphId;
  readonly orderPath: OrderPath;
  readonly content?: RichText;
  readonly docKind?: Keyword;
  /** An event gets the change added to its payload. Without either, the id is a paragraph's and is edited. */
  readonly onTextChange?: AppEvent | ((change: InputChange) => void);
};

/** Formatted text outside the page, such as a comment or a question. */
export function RichTextInput({
  id,
  content = emptyRichText,
  docKind = ":research-question",
  onTextChange,
  ...rest
}: RichTextInputProps) {
  const { dispatch } = useApp();
  const changed: TextChangeHandler = (_, change, before) => {
    try {
      const rt = applyTextChange(before, change);
      if (typeof onTextChange === "function") onTextChange({ "prev-rt": before, rt });
      else if (onTextChange?.[0] === ":change-content") dispatch(withEntry(onTextChange, ":change", change));
      else if (onTextChange) dispatch(withEntry(withEntry(onTextChange, ":prev-rt", before), ":rt", rt));
    } catch (error) {
      const report = { "error-msg": "PM-on-text-change--richtext-input", "error-obj": error };
      dispatch(event(":errored", { "clear-doc?": true, report }));
    }
  };
  return (
    <div className="w-100">
      <RichTextField
        {...rest}
        paragraphId={id}
        content={content}
        docKind={docKind}
        isMultiline
        // The next key comes back to the text, and no co-writer's edit takes the keyboard there.
        onFocus={() => dispatch(event(":focus/blur", { "scrolled?": true }))}
        onTextChange={onTextChange && changed}
      />
    </div>
  );
}
