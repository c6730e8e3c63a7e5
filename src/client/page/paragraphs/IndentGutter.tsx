import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { classes } from "@client/ui/styles/colors";
import { dict } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { dialogueNumberText } from "@model/document/screenplay/scene-number";
import type { SyntheticEvent } from "react";

const keep = (pointer: SyntheticEvent) => pointer.stopPropagation();

const ListNumber = ({ id, "list-order": order = 1 }: Paragraph) =>
  `${useQuery(":analysis/paragraph", id)?.["list-order"] ?? order}.`;

function Check({ paragraph, isReadOnly }: Omit<Props, "width" | "lineHeight">) {
  const { dispatch, text } = useApp();
  const was = paragraph["checked?"];
  const checked = (value: boolean | undefined) => dict<Field, unknown>([[":checked?", value ?? null]]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the caret where it is
    <span className="inline-flex" onMouseDown={(press) => press.preventDefault()} onMouseUp={keep}>
      <Checkbox
        size="0.9em"
        status={was ? ":checked" : ":unchecked"}
        disabled={isReadOnly}
        aria-label={text("page/done", "Done")}
        onClick={() =>
          dispatch(
            event(":set-fields", { "paragraph-id": paragraph.id, from: checked(was), to: checked(!was) }),
          )
        }
      />
    </span>
  );
}

function DialogueNumber({ paragraph, isReadOnly }: Omit<Props, "width" | "lineHeight">) {
  const { dispatch, text } = useApp();
  const number = dialogueNumberText(paragraph);
  if (!number || isReadOnly) return number;
  return (
    <input
      key={number}
      className="dialogue-number"
      aria-label={text("page/dialogue-number", "Dialogue number")}
      defaultValue={number}
      onMouseDown={keep}
      onMouseUp={keep}
      onKeyDown={(key) => key.key === "Enter" && key.currentTarget.blur()}
      onBlur={({ target }) => {
        const { value } = target;
        if (value !== number && !isOnlyAway(target))
          dispatch(event(":scenes/change-dialog-number", { "paragraph-id": paragraph.id, value }));
      }}
    />
  );
}

type Props = {
  readonly paragraph: Paragraph;
  readonly isReadOnly: boolean | undefined;
  /** In pixels. */
  readonly width: number;
  readonly lineHeight: string | number | undefined;
};

/** The room left of an indented text, with its bullet, number or check box. */
export function IndentGutter({ width, lineHeight, ...props }: Props) {
  const { kind } = props.paragraph;
  return (
    <div
      className={classes("paragraph-indent", kind === ":list-check" && "is-check")}
      style={{ width, height: lineHeight, lineHeight }}
    >
      {kind === ":list" && "•"}
      {kind === ":list-numbered" && <ListNumber {...props.paragraph} />}
      {kind === ":list-check" && <Check {...props} />}
      {kind === ":character" && <DialogueNumber {...props} />}
    </div>
  );
}
