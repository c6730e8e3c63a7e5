import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useFieldDecorations } from "@client/page/paragraphs/link-colors";
import { RichTextField } from "@client/richtext/RichTextField";
import { StaticText } from "@client/richtext/StaticText";
import { offsetAtPoint } from "@client/richtext/text-offsets";
import type { Keyword } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { MouseEvent } from "react";

type Props = {
  readonly paragraph: Paragraph;
  readonly field: Keyword;
  readonly orderPath: OrderPath;
  readonly label: string;
  readonly placeholder?: string;
  readonly docKind?: Keyword;
  /** What keys do in place of their usual work; null for nothing. */
  readonly keys: Readonly<Record<string, AppEvent | null>>;
  readonly isReadOnly?: boolean;
  /** An editor also without the caret. */
  readonly staysLive?: boolean;
};

/** A field that stands alone: a note's title, a footnote's text, the words around a citation. */
export function NoteField(props: Props) {
  const { paragraph, field, orderPath, keys, docKind = ":note" } = props;
  const { id } = paragraph;
  const { dispatch } = useApp();
  const surface = useQuery(":page/surface");
  const position = useQuery(":focus-pos", id);
  // A position that names no field counts as ":content". So a bare position puts the caret in the
  // ":content" field of this paragraph and not in its ":title".
  const hasCaret = Boolean(position) && (position?.field ?? ":content") === field;
  const shown = {
    content: fieldValue(paragraph, field),
    paragraphId: id,
    field,
    placeholder: props.placeholder,
    decorations: useFieldDecorations(paragraph, field),
  };
  // This return has to stay below the hooks, the one inside "shown" included, because React needs
  // the same hooks on every render.
  if (props.isReadOnly || !surface.isEditable) return <StaticText {...shown} />;
  if (!hasCaret && !props.staysLive) {
    const takeCaret = (press: MouseEvent) => {
      // Without this the browser would also focus the box, and onFocus would send the caret to the
      // end instead of the pressed spot.
      press.preventDefault();
      // Only ":content" is measured against the pressed point; another field sends no offset.
      const offset = field === ":content" ? offsetAtPoint(press.clientX, press.clientY, id) : undefined;
      dispatch(event(":focus/set", { "paragraph-id": id, "order-path": orderPath, field, offset }));
    };
    // Focus that comes by keyboard has no point to measure, so the caret goes to the end.
    const atEnd = event(":focus/set", {
      "paragraph-id": id,
      "order-path": orderPath,
      field,
      offset: ":end",
    });
    return (
      // biome-ignore lint/a11y/useSemanticElements: its text has styles
      <div
        className="note-field"
        role="textbox"
        aria-label={props.label}
        tabIndex={0}
        onFocus={() => dispatch(atEnd)}
        onMouseDown={takeCaret}
      >
        <StaticText {...shown} />
      </div>
    );
  }
  return (
    <div className="note-field">
      <RichTextField
        {...shown}
        label={props.label}
        orderPath={orderPath}
        docKind={docKind}
        focusPos={hasCaret ? position : undefined}
        smartQuotes={surface.smartQuotes}
        autoCapitalize={docKind !== ":affix" && surface.capitalizes}
        onKey={(chord) => {
          // True leaves the key to the editor, false withholds it. With { Tab: someEvent, Enter:
          // null }, Tab dispatches and gives false, Enter just gives false, and any other chord
          // gives true. Testing the value alone would confuse null with a missing key.
          if (!Object.hasOwn(keys, chord)) return true;
          if (keys[chord]) dispatch(keys[chord]);
          return false;
        }}
      />
    </div>
  );
}
