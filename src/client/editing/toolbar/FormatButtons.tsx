import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useKeysOfText } from "@client/ui/overlays/Menu";
import { Popover } from "@client/ui/overlays/Popover";
import { PalettePicker } from "@client/ui/pickers/ColorPicker";
import type { Color } from "@client/ui/styles/colors";
import { useRef } from "react";
import { colorFormat, menuFlags } from "../format-events";
import { LinkMenu } from "./LinkMenu";
import { Bar, Separator, Tool } from "./Tool";

const styles = [
  { mark: "b", key: "format/bold", label: "Bold" },
  { mark: "i", key: "format/italic", label: "Italic" },
  { mark: "u", key: "format/underline", label: "Underline" },
  { mark: "s", key: "format/strike", label: "Strikethrough" },
  { mark: "upper-case", key: "format/upper-case", label: "Upper case" },
] as const;

const COLOR_TARGET = ":text-format/color-target";

const useColorTarget = () =>
  useQuery(":ui/set", COLOR_TARGET) === ":text-color" ? "text-color" : "highlight";

/** The colours for a highlight or for the letters, whichever was asked for. */
export function ColorPalette() {
  const { dispatch } = useApp();
  const target = useColorTarget();
  const present = useQuery(":tfm/formats")?.[target];
  const apply = (color?: Color) => {
    dispatch(colorFormat(target, color));
    dispatch(event(":ui/toggle-off", { flag: menuFlags.colors }));
  };
  return (
    <PalettePicker
      horizontal
      noShift
      noTopMargin
      className="format-palette"
      style={{}}
      color={typeof present === "string" ? present : null}
      onPick={apply}
    />
  );
}

function OpenPalette() {
  const { dispatch } = useApp();
  const panel = useRef<HTMLDivElement>(null);
  useKeysOfText(panel, () => dispatch(event(":ui/toggle-off", { flag: menuFlags.colors })));
  return (
    <div ref={panel}>
      <Bar>
        <ColorPalette />
      </Bar>
    </div>
  );
}

type Props = {
  readonly noUpperCase?: boolean;
  /** The palette opens over the buttons; the bubble shows it in their place instead. */
  readonly withPalette?: boolean;
};

export function FormatButtons({ noUpperCase, withPalette }: Props) {
  const { text } = useApp();
  const formats = useQuery(":tfm/formats");
  const isMacro = useQuery(":selection/macro?");
  const isMobile = useQuery(":system/ios?");
  const hasText = useQuery(":tfm/has-text?");
  const length = useQuery(":tfm/length");
  const isPaletteOpen = Boolean(useQuery(":ui/toggled?", menuFlags.colors));
  const isLinkMenuOpen = Boolean(useQuery(":ui/toggled?", menuFlags.link));
  const target = useColorTarget();
  const colorButton = useRef<HTMLButtonElement>(null);
  const linkButton = useRef<HTMLButtonElement>(null);
  const hasLink = hasText && Boolean(formats?.link || formats?.["paragraph-link"]);

  const colorTool = (mark: "highlight" | "text-color", label: string) => {
    const color = hasText && formats?.[mark];
    const isOpen = isPaletteOpen && target === mark;
    return (
      <Tool
        ref={mark === "highlight" ? colorButton : undefined}
        icon={`:format/${mark}`}
        label={label}
        color={typeof color === "string" ? `${color}-60` : undefined}
        active={isOpen}
        aria-expanded={isOpen}
        disabled={!hasText}
        onClick={[
          event(":ui/set-value", { setting: COLOR_TARGET, value: `:${mark}` }),
          event(":ui/toggle-on", { flag: menuFlags.colors }),
        ]}
      />
    );
  };
  return (
    <>
      {styles
        .filter(({ mark }) => !noUpperCase || mark !== "upper-case")
        .map(({ mark, key, label }) => (
          <Tool
            key={mark}
            icon={`:format/${mark}`}
            label={text(key, label)}
            shortcut={`:${key}`}
            active={hasText && Boolean(formats?.[mark])}
            disabled={!hasText}
            onClick={event(":focus/format", { format: [`:${mark}`] })}
          />
        ))}
      {colorTool("highlight", text("format/highlight-text", "Highlight text"))}
      {colorTool("text-color", text("format/text-color", "Text color"))}
      {!(isMobile && isMacro) && (
        <>
          <Separator />
          <Tool
            ref={linkButton}
            icon=":format/link"
            label={text("format/add-link", "Add external link")}
            active={hasLink || isLinkMenuOpen}
            aria-expanded={isLinkMenuOpen}
            disabled={!hasText || isMacro || !(length || hasLink)}
            onClick={event(":ui/toggle", { flag: menuFlags.link })}
          />
        </>
      )}
      {withPalette && (
        <Popover
          open={menuFlags.colors}
          anchor={colorButton}
          anchorCorner="top center"
          popoverCorner="bottom center"
          offset={[0, -8]}
          autoFlip
          shadow
        >
          <OpenPalette />
        </Popover>
      )}
      <Popover
        open={menuFlags.link}
        anchor={linkButton}
        anchorCorner="top right"
        popoverCorner="bottom right"
        offset={[0, -8]}
        autoFlip={withPalette}
        transitionClass=":none"
        shadow
      >
        <Bar>
          <LinkMenu />
        </Bar>
      </Popover>
    </>
  );
}
