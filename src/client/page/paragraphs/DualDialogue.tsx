import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import { wrappedText } from "@model/document/lines/paragraph-lines";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { dialogueNumberText } from "@model/document/screenplay/scene-number";
import { type FieldOptions, ParagraphField } from "./ParagraphField";

type Props = FieldOptions & { readonly orderPath: OrderPath; readonly paragraph: Paragraph };

const sides = [
  { cue: ":character", speech: ":content", suffix: "" },
  { cue: ":right-character", speech: ":right-content", suffix: "r" },
] as const;

/** Two speeches side by side, each under its cue. */
export function DualDialogue(props: Props) {
  const number = dialogueNumberText(props.paragraph);
  return (
    <div className="paragraph-columns">
      {sides.map(({ cue, speech, suffix }) => (
        <div key={cue} data-field-area={speech}>
          <div className="dual-cue" data-field-area={cue}>
            <span className="dual-number">{number && number + suffix}</span>
            <ParagraphField {...props} field={cue} />
          </div>
          <ParagraphField {...props} field={speech} isMultiline />
        </div>
      ))}
    </div>
  );
}

const isLeftLonger = (paragraph: Props["paragraph"]): boolean =>
  wrappedText(paragraph, { "columns?": true }) === paragraph.content;

/** Picture and sound of an advert. */
export const Columns = ({ pages, ...props }: Props & { readonly pages?: readonly PageEntry[] }) => (
  <div className="paragraph-columns">
    <div data-field-area=":content">
      {/* Where the right column decides the height, the breaks are no places in this text. */}
      <ParagraphField {...props} pages={isLeftLonger(props.paragraph) ? pages : undefined} />
    </div>
    <div data-field-area=":right-content">
      <ParagraphField {...props} field=":right-content" />
    </div>
  </div>
);
