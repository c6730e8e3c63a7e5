import { useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { directionWithin } from "@model/document/direction";
import { columnBreaks } from "@model/document/lines/break-rows";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { dialogueNumberText } from "@model/document/screenplay/scene-number";
import { type FieldOptions, ParagraphField } from "./ParagraphField";

type Props = FieldOptions & {
  readonly orderPath: OrderPath;
  readonly paragraph: Paragraph;
  readonly pages?: readonly PageEntry[];
};

const noBreaks = [undefined, undefined] as const;

/** Where the columns go on overleaf; only those longer than a page do. */
function useColumnBreaks({ paragraph, pages }: Props) {
  const isBroken = pages?.some(({ offset }) => offset > 0);
  const lines = useQuery(":analysis/lines", isBroken ? paragraph.id : "");
  return isBroken && lines ? columnBreaks(paragraph, lines, pages!) : noBreaks;
}

const sides = [
  { cue: ":character", speech: ":content", suffix: "" },
  { cue: ":right-character", speech: ":right-content", suffix: "r" },
] as const;

/** Two speeches side by side, each under its cue. */
export function DualDialogue({ pages, ...props }: Props) {
  const number = dialogueNumberText(props.paragraph);
  const breaks = useColumnBreaks({ ...props, pages });
  return (
    <div className={classes("paragraph-columns", breaks[0] && "is-broken")}>
      {sides.map(({ cue, speech, suffix }, side) => (
        <div key={cue} data-field-area={speech}>
          <div
            className="dual-cue"
            data-field-area={cue}
            dir={directionWithin("", fieldValue(props.paragraph, cue).t)}
          >
            <span className="dual-number">{number && number + suffix}</span>
            <ParagraphField {...props} field={cue} />
          </div>
          <ParagraphField {...props} field={speech} pages={breaks[side]} isMultiline />
        </div>
      ))}
    </div>
  );
}

/** Picture and sound of an advert. */
export function Columns({ pages, ...props }: Props) {
  const [left, right] = useColumnBreaks({ ...props, pages });
  return (
    <div className={classes("paragraph-columns", left && "is-broken")}>
      <div data-field-area=":content">
        <ParagraphField {...props} pages={left} />
      </div>
      <div data-field-area=":right-content">
        <ParagraphField {...props} field=":right-content" pages={right} />
      </div>
    </div>
  );
}
