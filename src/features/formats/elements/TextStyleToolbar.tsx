/*
 * Offers joined buttons for alignment, letter case and text styles, usable together as a toolbar
 * or in parts. The buttons keep no state: what is pressed follows from the `format` passed in, and
 * a click only reports the change, so the caller must store it and pass the new format back.
 */
import { useApp } from "@client/core/views/view";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import type { Alignment, ElementFormat } from "@model/document/element-kinds";

type ButtonProps = {
  readonly label: string;
  /** Without one the label shows. */
  readonly icon?: IconId;
  readonly isOn: boolean;
  readonly onClick: () => void;
};

/**
 * The label always names the button for screen readers, also when an icon takes its place on
 * screen.
 */
const JoinedButton = ({ label, icon, isOn, onClick }: ButtonProps) => (
  <button type="button" aria-label={label} aria-pressed={isOn} onClick={onClick}>
    {icon ? <Icon icon={icon} size={14} noColor /> : label}
  </button>
);

const alignments = [
  [":left", "Left"],
  [":center", "Center"],
  [":right", "Right"],
] as const;

type AlignmentProps = { readonly format: ElementFormat; readonly onChoose: (align: Alignment) => void };

export function AlignmentButtons({ format, onChoose }: AlignmentProps) {
  const { text } = useApp();
  // A format without an alignment counts as left, so Left shows as pressed. Pressing the current
  // alignment reports nothing.
  const current = format.align ?? ":left";
  // The keyword without its colon builds both names: ":center" gives the icon
  // ":format/align-center" and the text key "element-menu/center".
  return (
    <div className="joined-buttons">
      {alignments.map(([align, label]) => (
        <JoinedButton
          key={align}
          icon={`:format/align-${align.slice(1)}`}
          label={text(`element-menu/${align.slice(1)}`, label)}
          isOn={align === current}
          onClick={() => align === current || onChoose(align)}
        />
      ))}
    </div>
  );
}

const styleFaces = {
  "bold?": [":format/b", "Bold"],
  "italic?": [":format/i", "Italic"],
  "underline?": [":format/u", "Underline"],
  "strike?": [":format/s", "Strikethrough"],
} as const;

type StyleProps<Style extends string> = {
  readonly styles: readonly Style[];
  /**
   * `NoInfer` makes `styles` alone decide the type parameter; `format` is checked against it and
   * cannot widen it.
   */
  readonly format: { readonly [Key in NoInfer<Style>]?: boolean | null };
  readonly onToggle: (style: Style) => void;
};

/**
 * Dropping the trailing question mark gives the text key, so "bold?" looks up "format/bold".
 */
export function StyleButtons<Style extends keyof typeof styleFaces>(props: StyleProps<Style>) {
  const { text } = useApp();
  return (
    <div className="joined-buttons">
      {props.styles.map((style) => (
        <JoinedButton
          key={style}
          icon={styleFaces[style][0]}
          label={text(`format/${style.slice(0, -1)}`, styleFaces[style][1])}
          isOn={Boolean(props.format[style])}
          onClick={() => props.onToggle(style)}
        />
      ))}
    </div>
  );
}

type Props = {
  readonly format: ElementFormat;
  readonly disabled?: boolean;
  /** Gets the one key that changes. */
  readonly onChange: (change: ElementFormat) => void;
};

export function TextStyleToolbar({ format, disabled, onChange }: Props) {
  const isUpper = Boolean(format["upper-case?"]);
  // Disabling the fieldset disables each button inside, so they need no flag of their own. The two
  // case buttons act as a pair, and the one already on does nothing. A style that is not set yet
  // toggles to true.
  return (
    <fieldset className="flex flex-wrap gap2p5" disabled={disabled}>
      <AlignmentButtons format={format} onChoose={(align) => onChange({ align })} />
      <div className="joined-buttons">
        <JoinedButton
          label="Aa"
          isOn={!isUpper}
          onClick={() => isUpper && onChange({ "upper-case?": false })}
        />
        <JoinedButton
          label="AA"
          isOn={isUpper}
          onClick={() => isUpper || onChange({ "upper-case?": true })}
        />
      </div>
      <StyleButtons
        styles={["bold?", "italic?", "underline?", "strike?"]}
        format={format}
        onToggle={(style) => onChange({ [style]: !format[style] })}
      />
    </fieldset>
  );
}
